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

/// The client: the object from which an operation reads its settings and target hardware, and to which it reports
/// wraps, saturations and divisions by zero. Ready-made clients are in `clients.h`; the array operations need the
/// derived `fxpClientProp`.

class fxpProdHardware;

namespace DatatypeRules {

/// Chooses between half and single for the result of an operation on halves: rule 0 gives single, rule 2 gives half,
/// and rule 1 gives half unless an operand's type exceeds the range of half.
enum class CustomFloatOutputTypeRule : std::int32_t { Rule0 = 0, Rule1 = 1, Rule2 = 2 };

} // namespace DatatypeRules

/// To write a client, implement the four event handlers, `getProductionHardware` and `clone`, and override the settings
/// that differ from the defaults.
///
/// Threads may share a client, and operations on large arrays call its handlers from worker threads, so the handlers
/// must be thread-safe. Set the hardware, the settings and the maximum word length before sharing it.
class KTVARNEX_API VarnexClientInterface {
public:
    VarnexClientInterface() = default;
    VarnexClientInterface& operator=(VarnexClientInterface const&) = delete;

    /// Called once, at the first event. The default strategies call the four handlers and never ask for a diagnostic.
    virtual std::unique_ptr<FxpEventResolveStrategies> createResolveStrategies();
    virtual ~VarnexClientInterface();
    virtual char const* getClassName() const;
    virtual bool isNullClient() const;

    /// The event handlers. They may throw; the exception reaches the caller of the operation.
    virtual void handleOverflowWrap() = 0;
    virtual void handleSaturationToMin() = 0;
    virtual void handleSaturationToMax() = 0;
    virtual void handleDivisionByZero() = 0;
    /// Called when a scaled double receives a value outside the range of its word length. The value is kept.
    virtual void handleScaledDoublePotentialOverflow();
    /// Casts of numbers call this for every net slope and net bias that they quantise, also from worker threads.
    /// `aStored` points to the constant's stored integer in at least two 64-bit chunks, the least significant one
    /// first. For a bias, `aIdeal` is its value before quantisation; for a slope, it is the quantised value. `aType` is
    /// the type cast into. A slope has a type of its own, and a bias can lie outside the range of `aType`.
    virtual void reportNetScalingDiagnostic(unsigned long const* aStored, fxpDataTypeProp const& aType, double aIdeal,
                                            bool aIsSlope) const;

    /// Returns the target that generated code will run on, or null. The client keeps ownership.
    virtual fxpProdHardware const* getProductionHardware() const = 0;
    /// Returns the name of the client in messages; empty by default.
    virtual std::u16string getUStrIdentifier() const;
    /// Whether a cast between fixed-point types may apply its net slope by integer division; never by default.
    virtual FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const;
    virtual DatatypeRules::CustomFloatOutputTypeRule getCustomFloatOutputTypeRule() const;
    virtual bool getSupportStrictSingle() const;
    virtual bool getSupportStrictHalf() const;
    /// If true, a cast from floating point multiplies by the reciprocal of the output's slope instead of dividing.
    virtual bool getUseFloatMulNetSlope() const;
    /// Sets the maximum word length; the default sets 128.
    virtual void initMaxSupportedWordLength();
    /// These two let a client replace the data-type override that a caller asks for. The defaults return the argument.
    virtual FixPtDataTypeOverride getNetDataTypeOverride(FixPtDataTypeOverride aOverride) const;
    virtual FixPtDataTypeOverrideAppliesTo getNetDataTypeOverrideAppliesTo(FixPtDataTypeOverrideAppliesTo aScope) const;

    /// Receives every diagnostic for this client. To let the operation continue, dispose of the diagnostic and set the
    /// pointer to null. A diagnostic left in the pointer stops the operation, which returns or throws it. The default
    /// consumes warnings and leaves errors.
    virtual void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel);
    /// For the environment's use: the library never calls it. The default returns null.
    virtual tssvDiagnosticImpl* releaseFatalError();
    /// Returns a copy, which the caller owns. The copy constructor keeps the hold-error flag and the sets of reported
    /// and suppressed events.
    virtual VarnexClientInterface* clone() const = 0;

    /// While the status is true, wraps and saturations are not counted, handled or reported. One exception: with the
    /// switch "FxpSharedDiagnosticReport" off, numbers still call the handlers. See
    /// `TemporarySilenceReportSatOverflow`.
    virtual bool getWrapSaturationDisableStatus() const;
    virtual void setWrapSaturationDisableStatus(bool aDisable);
    /// Returns the name under which the client's log is saved; empty by default.
    virtual std::u16string getInstrumentationIdentifier() const;
    /// The default is the strategy that never makes a diagnostic.
    virtual FxpEventReportStrategies* getDiagnosticEventReportStrategies();

    /// While the hold-error flag is set, most operations on a block stop early and return null. Others compute on, such
    /// as those of `logic.h` and `cordic.h`, and their results can be meaningless. The library only reads the flag; the
    /// client's owner sets and resets it.
    bool getHoldErrorFlag() const { return fHoldError.load(std::memory_order_relaxed); }
    void setHoldErrorFlag() { fHoldError.store(true, std::memory_order_relaxed); }
    void resetHoldErrorFlag() { fHoldError.store(false, std::memory_order_relaxed); }

    /// Returns the longest word that type selection may choose for this client; 128 by default.
    unsigned int getMaxSupportedWordLength() const { return fMaxSupportedWordLength; }
    /// Returns rule 2 under strict half, and otherwise the rule that the feature switch selects.
    DatatypeRules::CustomFloatOutputTypeRule defaultCustomFloatOutputTypeRule() const;

    /// Creates the strategies on the first call; the client owns them.
    FxpEventResolveStrategies const& getDiagnosticEventResolveStrategies();
    /// Passes an event through the client's strategies. Returns null, or a diagnostic that the caller then owns and
    /// that must stop the operation.
    tssvDiagnosticImpl* reportDiagnosticEvent(FxpEvent const& aEvent);

protected:
    /// Copies everything except the resolve strategies, which are bound to their client: the copy creates its own.
    VarnexClientInterface(VarnexClientInterface const& aOther);
    void setMaxSupportedWordLength(unsigned int aWordLength) { fMaxSupportedWordLength = aWordLength; }

private:
    std::atomic<bool> fHoldError = false;
    std::atomic<bool> fWrapSaturationDisabled = false;
    FxpEventSuppressor fSuppressor;
    std::once_flag fResolveIsMade;
    std::unique_ptr<FxpEventResolveStrategies const> fResolve;
    unsigned int fMaxSupportedWordLength = FXP_MAX_BITS;
};

namespace VARNEX {

/// Hands a diagnostic to the client's `handleDiagnostic`; every diagnostic of the library takes this way. Returns null
/// if the client consumed it. Otherwise the caller owns the result and must stop. With a null client these functions do
/// nothing and return null, and a diagnostic passed in remains the caller's.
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
