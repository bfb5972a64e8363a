/*
 * Gives the base client its default answers and routes its numeric events through a pair of
 * strategies. An event enters at reportDiagnosticEvent, which passes the client, its suppressor
 * and its resolve strategies to a report strategy, here the one that never reports. The resolve
 * strategies are made on first use by createResolveStrategies and call back into the client's
 * handlers. The free functions in VARNEX take another path: they hand a diagnostic, ready or made
 * from a message ID, to the client's handleDiagnostic with an error or warning level.
 */
#include <ktvarnex/client/VarnexClientInterface.h>

#include "client/runTimeReport.h"
#include "ownNames.h"

#include <ktvarnex/tools/featureGetters.h>

using DatatypeRules::CustomFloatOutputTypeRule;

namespace {

/// Calls the client's handlers and never asks for a report.
class FxpEventCoreResolveStrategies final : public FxpEventResolveStrategies {
public:
    explicit FxpEventCoreResolveStrategies(VarnexClientInterface& aClient) : fClient(aClient) {}

private:
    FxpEventResolution call(void (VarnexClientInterface::*aHandler)()) const
    {
        (fClient.*aHandler)();
        return kSilent;
    }
    // The flag goes unread here and in the overrides below, so the handler runs for each event
    // that gets this far.
    FxpEventResolution resolveWrapOnOverflow(bool) const override
    {
        return call(&VarnexClientInterface::handleOverflowWrap);
    }
    FxpEventResolution resolveSaturationToMin(bool) const override
    {
        return call(&VarnexClientInterface::handleSaturationToMin);
    }
    FxpEventResolution resolveSaturationToMax(bool) const override
    {
        return call(&VarnexClientInterface::handleSaturationToMax);
    }
    FxpEventResolution resolveDivisionByZero(bool) const override
    {
        return call(&VarnexClientInterface::handleDivisionByZero);
    }
    // The three net-scaling events have no handler in this class, so they end here without any
    // effect on the client.
    FxpEventResolution resolveNetScalingPrecisionLoss(bool) const override { return kSilent; }
    FxpEventResolution resolveNetScalingOverflow(bool) const override { return kSilent; }
    FxpEventResolution resolveNetScalingUnderflow(bool) const override { return kSilent; }

    // A plain reference is enough, because the client itself keeps this object in fResolve.
    VarnexClientInterface& fClient;
};

} // namespace

// The resolve strategies are left out on purpose: they hold a reference to the client they were
// made for, so the copy has to make its own at its first event. The atomic flags are loaded one by
// one because an atomic can't be copied.
VarnexClientInterface::VarnexClientInterface(VarnexClientInterface const& aOther)
    : fHoldError(aOther.fHoldError.load()), fWrapSaturationDisabled(aOther.fWrapSaturationDisabled.load()),
      fSuppressor(aOther.fSuppressor), fMaxSupportedWordLength(aOther.fMaxSupportedWordLength)
{
}

VarnexClientInterface::~VarnexClientInterface() = default;

std::unique_ptr<FxpEventResolveStrategies> VarnexClientInterface::createResolveStrategies()
{
    return std::make_unique<FxpEventCoreResolveStrategies>(*this);
}

char const* VarnexClientInterface::getClassName() const { return "VarnexClientInterface"; }
bool VarnexClientInterface::isNullClient() const { return false; }
void VarnexClientInterface::handleScaledDoublePotentialOverflow() {}
void VarnexClientInterface::reportNetScalingDiagnostic(unsigned long const*, fxpDataTypeProp const&, double, bool) const
{
}
std::u16string VarnexClientInterface::getUStrIdentifier() const { return tssvGetEmptyUString(); }
std::u16string VarnexClientInterface::getInstrumentationIdentifier() const { return tssvGetEmptyUString(); }
FxpUseDivisionForNetSlopeComputation VarnexClientInterface::getNetSlopeCorrectionMethod() const { return {}; }
bool VarnexClientInterface::getSupportStrictSingle() const { return false; }
bool VarnexClientInterface::getSupportStrictHalf() const { return fxpGetFeature_StrictHalfMath(); }
bool VarnexClientInterface::getUseFloatMulNetSlope() const { return false; }
void VarnexClientInterface::initMaxSupportedWordLength() { setMaxSupportedWordLength(FXP_MAX_BITS); }
tssvDiagnosticImpl* VarnexClientInterface::releaseFatalError() { return nullptr; }

CustomFloatOutputTypeRule VarnexClientInterface::getCustomFloatOutputTypeRule() const
{
    return defaultCustomFloatOutputTypeRule();
}
// Strict half support wins over the client's half-operation setting: the rule is then built from 2
// and the setting isn't read.
CustomFloatOutputTypeRule VarnexClientInterface::defaultCustomFloatOutputTypeRule() const
{
    return CustomFloatOutputTypeRule(getSupportStrictHalf() ? 2 : getHalfOperationOutputTypeRule());
}

FixPtDataTypeOverride VarnexClientInterface::getNetDataTypeOverride(FixPtDataTypeOverride aOverride) const
{
    return aOverride;
}
FixPtDataTypeOverrideAppliesTo
VarnexClientInterface::getNetDataTypeOverrideAppliesTo(FixPtDataTypeOverrideAppliesTo aScope) const
{
    return aScope;
}

void VarnexClientInterface::handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel)
{
    tssvHandleDiagnostic(aDiagnostic, aLevel, {});
}

bool VarnexClientInterface::getWrapSaturationDisableStatus() const
{
    return fWrapSaturationDisabled.load(std::memory_order_relaxed);
}

void VarnexClientInterface::setWrapSaturationDisableStatus(bool aDisable)
{
    // Relaxed order keeps the flag itself whole for a reader in another thread, but orders nothing
    // around it. A reader that sees the new flag can't conclude that the suppressor below has
    // changed too.
    fWrapSaturationDisabled.store(aDisable, std::memory_order_relaxed);
    for (const FxpEventKind kind : {FXP_EVENT_WRAP, FXP_EVENT_SATURATE_TO_MAX})
        aDisable ? fSuppressor.suppress(kind) : fSuppressor.unsuppress(kind);
}

FxpEventReportStrategies* VarnexClientInterface::getDiagnosticEventReportStrategies()
{
    return FxpEventReportStrategiesFactory::getNeverReportStrategy();
}

FxpEventResolveStrategies const& VarnexClientInterface::getDiagnosticEventResolveStrategies()
{
    // Creation waits until the first event because a call from the constructor couldn't reach a
    // derived class's createResolveStrategies. Threads that arrive together wait for one creation,
    // and if it throws, the flag stays unset and the next call tries again.
    std::call_once(fResolveIsMade, [&] { fResolve = createResolveStrategies(); });
    return *fResolve;
}

tssvDiagnosticImpl* VarnexClientInterface::reportDiagnosticEvent(FxpEvent const& aEvent)
{
    return getDiagnosticEventReportStrategies()->report(this, fSuppressor, getDiagnosticEventResolveStrategies(),
                                                        aEvent);
}

namespace VARNEX {

// With a null client the diagnostic is left untouched and stays with the caller. The handler gets
// the pointer by reference and the result is read after it, so a handler that sets the pointer to
// null makes this return null.
tssvDiagnosticImpl* ReportDiagnostics(VarnexClientInterface* aClient, tssvDiagnosticImpl*& aDiagnostic,
                                      BDErrorValue const& aLevel)
{
    if (aClient == nullptr || aDiagnostic == nullptr) return nullptr;
    aClient->handleDiagnostic(aDiagnostic, aLevel);
    return aDiagnostic;
}

tssvDiagnosticImpl* ReportDiagnostics(VarnexClientInterface* aClient, resource_core::BaseMsgID const& aMessage,
                                      BDErrorValue const& aLevel)
{
    // Tested before the diagnostic is created, since without a client nothing would take it over.
    if (aClient == nullptr) return nullptr;
    // The named variable is needed: the overload that takes a diagnostic wants a reference to a
    // pointer, which a temporary can't bind to.
    tssvDiagnosticImpl* diagnostic = tssvCreateDiagnosticFromMessageID(aMessage);
    return ReportDiagnostics(aClient, diagnostic, aLevel);
}

tssvDiagnosticImpl* ReportDiagnosticError(VarnexClientInterface* aClient, resource_core::BaseMsgID const& aMessage)
{
    return ReportDiagnostics(aClient, aMessage, BDErrorValue::Error);
}
tssvDiagnosticImpl* ReportDiagnosticWarning(VarnexClientInterface* aClient, resource_core::BaseMsgID const& aMessage)
{
    return ReportDiagnostics(aClient, aMessage, BDErrorValue::Warning);
}
tssvDiagnosticImpl* ReportDiagnosticError(VarnexClientInterface* aClient, tssvDiagnosticImpl*& aDiagnostic)
{
    return ReportDiagnostics(aClient, aDiagnostic, BDErrorValue::Error);
}
tssvDiagnosticImpl* ReportDiagnosticWarning(VarnexClientInterface* aClient, tssvDiagnosticImpl*& aDiagnostic)
{
    return ReportDiagnostics(aClient, aDiagnostic, BDErrorValue::Warning);
}

} // namespace VARNEX
