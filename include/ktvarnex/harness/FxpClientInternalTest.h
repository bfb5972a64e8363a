#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpProdHardware.h>

#include <atomic>
#include <memory>

/// A client for tests: it counts what it hears, and its word lengths have no practical end. Copies share the hardware.
class KTVARNEX_API FxpClientInternalTest : public VarnexClientInterface {
public:
    /// A microprocessor with integers of 8, 16, 32 and 64 bits that divides towards zero.
    FxpClientInternalTest();
    explicit FxpClientInternalTest(std::shared_ptr<fxpProdHardware> aHardware);
    FxpClientInternalTest(FxpClientInternalTest const& aOther);

    char const* getClassName() const override { return "FxpClientInternalTest"; }
    void handleOverflowWrap() override { ++fWraps; }
    void handleSaturationToMin() override { ++fSaturationsToMin; }
    void handleSaturationToMax() override { ++fSaturationsToMax; }
    void handleDivisionByZero() override { ++fDivisionsByZero; }
    fxpProdHardware const* getProductionHardware() const override { return fHardware.get(); }
    void initMaxSupportedWordLength() override { setMaxSupportedWordLength(65535); }
    FxpClientInternalTest* clone() const override { return new FxpClientInternalTest(*this); }

    std::atomic<unsigned int> fWraps = 0;
    std::atomic<unsigned int> fSaturationsToMin = 0;
    std::atomic<unsigned int> fSaturationsToMax = 0;
    std::atomic<unsigned int> fDivisionsByZero = 0;

private:
    std::shared_ptr<fxpProdHardware> fHardware;
};
