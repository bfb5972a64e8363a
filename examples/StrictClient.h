#pragma once

#include <ktvarnex/client/fxpClientProp.h>

/// A client that lets a wrong argument stop an operation. Without a client, or with one that doesn't override
/// `handleDiagnostic`, the operation computes on and reports no error. Wraps and saturations are only counted.
class StrictClient : public fxpClientProp {
public:
    explicit StrictClient(fxpProdHardware const& aTarget) { setProductionHardware(aTarget); }

    StrictClient* clone() const override { return new StrictClient(*this); }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    /// Discards warnings and leaves errors to the caller.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
    {
        VarnexClientInterface::handleDiagnostic(aDiagnostic, aLevel);
    }
};
