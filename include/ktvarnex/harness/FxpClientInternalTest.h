#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpProdHardware.h>

#include <atomic>
#include <memory>

/// A client for tests. It counts wraps, saturations and divisions by zero, and accepts word lengths of up to 65535
/// bits. Copies share the hardware description.
class KTVARNEX_API FxpClientInternalTest : public VarnexClientInterface {
public:
    /// The target is a microprocessor with integers of 8, 16, 32 and 64 bits whose division rounds towards zero.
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
