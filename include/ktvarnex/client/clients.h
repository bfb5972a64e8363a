#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpProdHardware.h>

#include <atomic>
#include <utility>

/// Ready-made clients for computations that have no block behind them. None of them turns an event into a diagnostic.

/// Ignores all events and has no hardware. Pass it where a client is required and you have none.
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
    /// Returns a client in its initial state, not a copy.
    FxpClientNull* clone() const override { return new FxpClientNull; }
};

/// Returns `FxpClientNull::getInstance()`, which the whole process shares.
KTVARNEX_API VarnexClientInterface& getNullClient();

namespace ktvarnex {

/// A base for clients that have hardware and ignore all events unless they override a handler.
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

/// Ignores all events. Its default hardware is an ASIC, so that no native integer width limits the types chosen for it.
class KTVARNEX_API FxpClientFullPrecision : public ktvarnex::FxpIdleClient {
public:
    FxpClientFullPrecision() : ktvarnex::FxpIdleClient(fxpProdHardware::getASICTypeHardware()) {}
    explicit FxpClientFullPrecision(fxpProdHardware const& aHardware) : ktvarnex::FxpIdleClient(aHardware) {}
    char const* getClassName() const override { return "FxpClientFullPrecision"; }
    FxpClientFullPrecision* clone() const override { return new FxpClientFullPrecision(*this); }
};

/// Records whether any value has saturated since the last reset. Despite the name of `getOverFlowOccurred`, a wrap does
/// not set the flag.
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

/// The client of the host language: it ignores all events, and its hardware is the machine that the library runs on.
class KTVARNEX_API FxpClientCalvaneHost : public ktvarnex::FxpIdleClient {
public:
    FxpClientCalvaneHost() : ktvarnex::FxpIdleClient(fxpProdHardware::getCalvaneHost()) {}
    static FxpClientCalvaneHost& getInstance();
    char const* getClassName() const override { return "FxpClientCalvaneHost"; }
    /// Returns a client in its initial state, not a copy.
    FxpClientCalvaneHost* clone() const override { return new FxpClientCalvaneHost; }
};
