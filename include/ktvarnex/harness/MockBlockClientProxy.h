/*
 * Lets a test hand its own client to code that takes a block, and read the outcome from that
 * client afterwards. Each forwarding method is a single virtual call on the shared wrapped client,
 * with arguments and result passed through unaltered. Events and diagnostics therefore end up in
 * the wrapped object, while hardware and override queries are answered by it.
 */
#pragma once

#include <ktvarnex/client/fxpClientProp.h>
#include <ktvarnex/export.h>

#include <memory>
#include <string>

namespace DatatypeRules {

/// Adapts any client to `fxpClientProp`, the only kind that a block's properties accept. It forwards the operations
/// listed here. The proxy has its own log, flags, diagnostic settings, half-precision settings and maximum word length.
class KTVARNEX_API MockBlockClientProxy : public fxpClientProp {
public:
    /// Throws `std::invalid_argument` for null.
    explicit MockBlockClientProxy(std::shared_ptr<VarnexClientInterface> aClient);

    // Gives the wrapped class's name, so a proxy around FxpClientInternalTest can't be told apart
    // by name.
    char const* getClassName() const override { return fClient->getClassName(); }
    bool isNullClient() const override { return fClient->isNullClient(); }
    // With a wrapped FxpClientInternalTest, three wraps reported here raise its fWraps by 3; the
    // proxy keeps no count.
    void handleOverflowWrap() override { fClient->handleOverflowWrap(); }
    void handleSaturationToMin() override { fClient->handleSaturationToMin(); }
    void handleSaturationToMax() override { fClient->handleSaturationToMax(); }
    void handleDivisionByZero() override { fClient->handleDivisionByZero(); }
    void handleScaledDoublePotentialOverflow() override { fClient->handleScaledDoublePotentialOverflow(); }
    void reportNetScalingDiagnostic(unsigned long const* aStored, fxpDataTypeProp const& aType, double aIdeal,
                                    bool aIsSlope) const override
    {
        fClient->reportNetScalingDiagnostic(aStored, aType, aIdeal, aIsSlope);
    }
    // The pointer is borrowed from the wrapped client, so the caller must not free it.
    fxpProdHardware const* getProductionHardware() const override { return fClient->getProductionHardware(); }
    std::u16string getUStrIdentifier() const override { return fClient->getUStrIdentifier(); }
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
    {
        return fClient->getNetSlopeCorrectionMethod();
    }
    bool getSupportStrictSingle() const override { return fClient->getSupportStrictSingle(); }
    bool getUseFloatMulNetSlope() const override { return fClient->getUseFloatMulNetSlope(); }
    FixPtDataTypeOverride getNetDataTypeOverride(FixPtDataTypeOverride aOverride) const override
    {
        return fClient->getNetDataTypeOverride(aOverride);
    }
    FixPtDataTypeOverrideAppliesTo getNetDataTypeOverrideAppliesTo(FixPtDataTypeOverrideAppliesTo aScope) const override
    {
        return fClient->getNetDataTypeOverrideAppliesTo(aScope);
    }
    // The pointer goes on by reference, so if the wrapped client changes it, the caller sees the
    // change.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
    {
        fClient->handleDiagnostic(aDiagnostic, aLevel);
    }
    tssvDiagnosticImpl* releaseFatalError() override { return fClient->releaseFatalError(); }
    std::u16string getInstrumentationIdentifier() const override { return fClient->getInstrumentationIdentifier(); }

    // Answered here without asking the wrapped client, unlike releaseFatalError.
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    /// The copy forwards to the same client.
    MockBlockClientProxy* clone() const override { return new MockBlockClientProxy(*this); }

private:
    // Never null after construction, which is why the methods call through it unchecked. Shared
    // ownership keeps the client alive until the last proxy copy is gone.
    std::shared_ptr<VarnexClientInterface> fClient;
};

} // namespace DatatypeRules
