#pragma once

#include "ownNames.h"

#include <ktvarnex/client/clients.h>

/// A client that throws a message when it is asked for its hardware, and counts the errors that it is told of.
struct FailingClient final : FxpIdleClient {
    FailingClient() : FxpIdleClient(fxpProdHardware::getASICTypeHardware()) {}
    fxpProdHardware const* getProductionHardware() const override
    {
        tssvThrowIExceptionFromDiagnostic(tssvCreateDiagnosticFromMessageID({"Test", "NoHardware"}), nullptr);
        return nullptr;
    }
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
    {
        errors += aLevel == BDErrorValue::Error;
        if (absorbs) tssvDiscardDiagnostic(aDiagnostic);
    }
    FailingClient* clone() const override { return new FailingClient(*this); }

    bool absorbs = false;
    int errors = 0;
};
