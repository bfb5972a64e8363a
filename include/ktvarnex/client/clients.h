#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpProdHardware.h>

#include <atomic>
#include <utility>

/// Ready-made clients for computations that have no block behind them. They never make a message.

/// Hears nothing, and has no hardware: stands in for a client that isn't there.
class KTVARNEX_API FxpClientNull : public VarnexClientInterface {
public:
    FxpClientNull() = default;
    static FxpClientNull& getInstance();

    char const* getClassName() const override { return "FxpClientNull"; }
    bool isNullClient() const override { return true; }
    void handleOverflowWrap() override {}
    void handleSaturationToMin() override {}
    void handleSaturationToMax() override {}
    void handleDivisionByZero() override {}
    fxpProdHardware const* getProductionHardware() const override { return nullptr; }
    /// A new one: the flags aren't copied.
    FxpClientNull* clone() const override { return new FxpClientNull; }
};

/// The null client that everybody shares.
KTVARNEX_API VarnexClientInterface& getNullClient();

namespace ktvarnex {

/// Hears nothing, but has hardware.
class KTVARNEX_API FxpIdleClient : public VarnexClientInterface {
public:
    void handleOverflowWrap() override {}
    void handleSaturationToMin() override {}
    void handleSaturationToMax() override {}
    void handleDivisionByZero() override {}
    fxpProdHardware const* getProductionHardware() const override { return &fHardware; }

protected:
    explicit FxpIdleClient(fxpProdHardware aHardware) : fHardware(std::move(aHardware)) {}

private:
    fxpProdHardware fHardware;
};

} // namespace ktvarnex

/// No target's integers limit its types, unless it is given hardware.
class KTVARNEX_API FxpClientFullPrecision : public ktvarnex::FxpIdleClient {
public:
    FxpClientFullPrecision() : ktvarnex::FxpIdleClient(fxpProdHardware::getASICTypeHardware()) {}
    explicit FxpClientFullPrecision(fxpProdHardware const& aHardware) : ktvarnex::FxpIdleClient(aHardware) {}
    char const* getClassName() const override { return "FxpClientFullPrecision"; }
    FxpClientFullPrecision* clone() const override { return new FxpClientFullPrecision(*this); }
};

/// Remembers whether anything saturated.
class KTVARNEX_API FxpClientWithReporting : public ktvarnex::FxpIdleClient {
public:
    explicit FxpClientWithReporting(fxpProdHardware const& aHardware) : ktvarnex::FxpIdleClient(aHardware) {}
    FxpClientWithReporting(FxpClientWithReporting const& aOther)
        : ktvarnex::FxpIdleClient(aOther), fOccurred(aOther.getOverFlowOccurred())
    {
    }
    char const* getClassName() const override { return "FxpClientWithReporting"; }
    void handleSaturationToMin() override { fOccurred.store(true, std::memory_order_relaxed); }
    void handleSaturationToMax() override { fOccurred.store(true, std::memory_order_relaxed); }
    FxpClientWithReporting* clone() const override { return new FxpClientWithReporting(*this); }

    virtual bool getOverFlowOccurred() const { return fOccurred.load(std::memory_order_relaxed); }
    virtual void resetOverFlowOccurred() { fOccurred.store(false, std::memory_order_relaxed); }

private:
    std::atomic<bool> fOccurred = false;
};

/// The host language, whose hardware is this machine.
class KTVARNEX_API FxpClientCalvaneHost : public ktvarnex::FxpIdleClient {
public:
    FxpClientCalvaneHost() : ktvarnex::FxpIdleClient(fxpProdHardware::getCalvaneHost()) {}
    static FxpClientCalvaneHost& getInstance();
    char const* getClassName() const override { return "FxpClientCalvaneHost"; }
    /// A new one: the flags aren't copied.
    FxpClientCalvaneHost* clone() const override { return new FxpClientCalvaneHost; }
};
