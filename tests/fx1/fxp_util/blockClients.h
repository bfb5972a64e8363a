#pragma once

#include "client/testClient.h"

/// Lets failed checks pass, as the library's own clients do.
struct LenientClient final : TestClient {
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        tssvDiscardDiagnostic(aDiagnostic);
    }
};

/// Stops an operation at a saturation: by holding an error, or by a diagnostic that it returns.
struct StoppingClient final : TestClient {
    explicit StoppingClient(bool aHolds, int aSaturation = 1) : fHolds(aHolds), fLeft(aSaturation) {}
    int getDiagnosticSetting_Saturation() const override { return fHolds || fLeft > 0 ? 0 : 2; }
    void handleSaturationToMin() override ///< hears of both ends
    {
        if (--fLeft == 0 && fHolds) setHoldErrorFlag();
    }
    const bool fHolds;
    int fLeft;
};
