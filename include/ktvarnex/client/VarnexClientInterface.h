#pragma once

#include <ktplatform/diagnostic.h>
#include <ktplatform/options.h>
#include <ktvarnex/client/FxpEvent.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

class fxpProdHardware;

namespace DatatypeRules {

/// Which floating type an operation on half values gives.
enum class CustomFloatOutputTypeRule : std::int32_t { Rule0 = 0, Rule1 = 1, Rule2 = 2 };

} // namespace DatatypeRules

/// Whom an operation asks for its settings and tells about wraps, saturations and divisions by zero. Threads may share
/// one client: its flags and sets are atomic. Hardware, settings and the largest word length are set before it is
/// shared.
///
/// Derive from it, say how the four handlers, the hardware and `clone` look, and override what differs.
class KTVARNEX_API VarnexClientInterface {
public:
    VarnexClientInterface() = default;
    VarnexClientInterface& operator=(VarnexClientInterface const&) = delete;

    virtual std::unique_ptr<FxpEventResolveStrategies> createResolveStrategies();
    virtual ~VarnexClientInterface();
    virtual char const* getClassName() const;
    virtual bool isNullClient() const;

    virtual void handleOverflowWrap() = 0;
    virtual void handleSaturationToMin() = 0;
    virtual void handleSaturationToMax() = 0;
    virtual void handleDivisionByZero() = 0;
    virtual void handleScaledDoublePotentialOverflow();
    /// Hears of every net slope and net bias that was quantised: the stored words, their type, the ideal value, and
    /// whether it is a slope. Also from worker threads.
    virtual void reportNetScalingDiagnostic(unsigned long const* aStored, fxpDataTypeProp const& aType, double aIdeal,
                                            bool aIsSlope) const;

    /// Null when the client has none.
    virtual fxpProdHardware const* getProductionHardware() const = 0;
    virtual std::u16string getUStrIdentifier() const;
    virtual FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const;
    virtual DatatypeRules::CustomFloatOutputTypeRule getCustomFloatOutputTypeRule() const;
    virtual bool getSupportStrictSingle() const;
    virtual bool getSupportStrictHalf() const;
    virtual bool getUseFloatMulNetSlope() const;
    virtual void initMaxSupportedWordLength();
    virtual FixPtDataTypeOverride getNetDataTypeOverride(FixPtDataTypeOverride aOverride) const;
    virtual FixPtDataTypeOverrideAppliesTo getNetDataTypeOverrideAppliesTo(FixPtDataTypeOverrideAppliesTo aScope) const;

    /// Consumes a diagnostic by setting its pointer to null. What it leaves goes back to the operation, which stops.
    virtual void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel);
    virtual tssvDiagnosticImpl* releaseFatalError();
    /// The caller owns the copy. It keeps what has been reported and suppressed.
    virtual VarnexClientInterface* clone() const = 0;

    /// While it is set, wraps and saturations pass without handler, count or report.
    virtual bool getWrapSaturationDisableStatus() const;
    virtual void setWrapSaturationDisableStatus(bool aDisable);
    virtual std::u16string getInstrumentationIdentifier() const;
    virtual FxpEventReportStrategies* getDiagnosticEventReportStrategies();

    /// Operations stop and return null while the client holds an error.
    bool getHoldErrorFlag() const { return fHoldError.load(std::memory_order_relaxed); }
    void setHoldErrorFlag() { fHoldError.store(true, std::memory_order_relaxed); }
    void resetHoldErrorFlag() { fHoldError.store(false, std::memory_order_relaxed); }

    unsigned int getMaxSupportedWordLength() const { return fMaxSupportedWordLength; }
    DatatypeRules::CustomFloatOutputTypeRule defaultCustomFloatOutputTypeRule() const;

    /// Made on first use and kept.
    FxpEventResolveStrategies const& getDiagnosticEventResolveStrategies();
    /// Null when there is nothing to stop for.
    tssvDiagnosticImpl* reportDiagnosticEvent(FxpEvent const& aEvent);

protected:
    /// Everything but the resolve strategies: a copy makes its own.
    VarnexClientInterface(VarnexClientInterface const& aOther);
    void setMaxSupportedWordLength(unsigned int aWordLength) { fMaxSupportedWordLength = aWordLength; }

private:
    std::atomic<bool> fHoldError = false;
    std::atomic<bool> fWrapSaturationDisabled = false;
    FxpEventSuppressor fSuppressor;
    std::atomic<FxpEventResolveStrategies const*> fResolve = nullptr; ///< owned
    std::mutex fResolveMutex;
    unsigned int fMaxSupportedWordLength = FXP_MAX_BITS;
};

namespace VARNEX {

/// The only road by which a diagnostic reaches a client. What comes back stops the operation; without a client nothing
/// is made and null comes back.
KTVARNEX_API tssvDiagnosticImpl* ReportDiagnostics(VarnexClientInterface* aClient, tssvDiagnosticImpl*& aDiagnostic,
                                                   BDErrorValue const& aLevel);
KTVARNEX_API tssvDiagnosticImpl*
ReportDiagnostics(VarnexClientInterface* aClient, resource_core::BaseMsgID const& aMessage, BDErrorValue const& aLevel);
KTVARNEX_API tssvDiagnosticImpl* ReportDiagnosticError(VarnexClientInterface* aClient,
                                                       resource_core::BaseMsgID const& aMessage);
KTVARNEX_API tssvDiagnosticImpl* ReportDiagnosticWarning(VarnexClientInterface* aClient,
                                                         resource_core::BaseMsgID const& aMessage);
KTVARNEX_API tssvDiagnosticImpl* ReportDiagnosticError(VarnexClientInterface* aClient,
                                                       tssvDiagnosticImpl*& aDiagnostic);
KTVARNEX_API tssvDiagnosticImpl* ReportDiagnosticWarning(VarnexClientInterface* aClient,
                                                         tssvDiagnosticImpl*& aDiagnostic);

} // namespace VARNEX
