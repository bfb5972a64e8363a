/*
 * Turns events of the fixed-point arithmetic into counts, handler calls and diagnostics. For a
 * block, the client is looked up first; then the feature switch decides whether the client's
 * reportDiagnosticEvent takes the whole event or the steps here count it, call a handler and send
 * at most one message. Code without a block goes through raiseEvent, which throws instead of
 * returning. Losses in constants follow the same two roads, but take their level from the type
 * table.
 */
#include <ktvarnex/client/reporting.h>

#include "client/clientQueries.h"
#include "client/raiseEvent.h"
#include "client/runTimeReport.h"
#include "ownNames.h"
#include "util/diagnosticResults.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <cmath>

using TSTypeSys::DataTypeTable;

// Reads the switch at each call, so a change takes effect with the next event.
static bool eventsAreShared() { return TSFEAT_FxpSharedDiagnosticReport->value() != 0; }

/// With the switch "FxpSharedDiagnosticReport" off: sends the message if its report is enabled, then disables it.
static tssvDiagnosticImpl* reportOnce(fxpClientProp& aClient, FxpEvent const& aEvent, ReportSwitch const& aSwitch,
                                      int aLevel)
{
    // This look needs no claim, so a loop that goes on overflowing after its message leaves here
    // cheaply.
    if (!(aClient.*aSwitch.isEnabled)()) return nullptr;
    // The claim lives until the function returns and so spans the second look, the sending and the
    // disabling. A thread that doesn't get it sends nothing and doesn't wait for a later try.
    const fxpClientProp::ReportClaim claim(aClient, aSwitch.report);
    // Another thread may have sent the message and disabled the report between the first look and the claim.
    if (!claim.isHeld() || !(aClient.*aSwitch.isEnabled)()) return nullptr;

    tssvDiagnosticImpl* diagnostic = aEvent.getDiagnostic();
    // The report is disabled after this call whether or not a diagnostic comes back. A thousand
    // overflows in a row thus give one message, until something enables the report again.
    tssvDiagnosticImpl* const result = VARNEX::ReportDiagnostics(&aClient, diagnostic, BDErrorValue(aLevel));
    (aClient.*aSwitch.disable)();
    return result;
}

static tssvDiagnosticImpl* reportWithoutEvent(fxpClientProp& aClient, FxpEvent const& aEvent,
                                              RunTimeReport const& aReport)
{
    // Comes before the counting, so a silenced wrap or saturation leaves no trace in the log
    // either. Division by zero isn't silenceable and passes.
    if (aReport.isSilenceable && aClient.getWrapSaturationDisableStatus()) return nullptr;
    countEvent(aClient, aReport);
    // Runs whatever the level is, and even if the message was sent long ago. Of the three reports
    // only saturation has a handler.
    if (aReport.handler != nullptr) (aClient.*aReport.handler)();

    const int level = (aClient.*aReport.setting)();
    // Only level 1 is held back while parameters are initialised. A saturation at level 1 is then
    // neither counted nor sent, though its handler has run; at level 2 it is still uncounted but
    // goes on to reportOnce.
    if (level == 1 && aClient.getDoingParameterInit()) return nullptr;
    return reportOnce(aClient, aEvent, aReport.reportSwitch, level);
}

// Event sets the type that is built for the client, aReport the steps of the road without sharing.
// Both must describe the same kind of event. On the shared road aReport is not used, so this code
// does no counting there.
template <class Event> static tssvDiagnosticImpl* report(fxpBlockProperties* aBlock, RunTimeReport const& aReport)
{
    fxpClientProp* const client = clientOf(aBlock);
    if (client == nullptr) return nullptr;
    const Event event(*client);
    return eventsAreShared() ? client->reportDiagnosticEvent(event) : reportWithoutEvent(*client, event, aReport);
}

tssvDiagnosticImpl* FixPt_ReportOverflow(fxpBlockProperties* aBlock)
{
    return report<FxpWrapEvent>(aBlock, kOverflowReport);
}
// "To minimum" stands for a saturation at either end, as the comment of `fxpClientProp` tells its users.
tssvDiagnosticImpl* FixPt_ReportSaturation(fxpBlockProperties* aBlock)
{
    return report<FxpSaturateToMinEvent>(aBlock, kSaturationReport);
}
tssvDiagnosticImpl* FixPt_ReportDivisionByZero(fxpBlockProperties* aBlock)
{
    return report<FxpDivisionByZeroEvent>(aBlock, kDivisionByZeroReport);
}

tssvDiagnosticImpl* FixPt_ReportDiagnosticWarning(fxpBlockProperties* aBlock, resource_core::BaseMsgID const& aMessage)
{
    return VARNEX::ReportDiagnosticWarning(clientOf(aBlock), aMessage);
}
tssvDiagnosticImpl* FixPt_ReportDiagnosticError(fxpBlockProperties* aBlock, resource_core::BaseMsgID const& aMessage)
{
    return VARNEX::ReportDiagnosticError(clientOf(aBlock), aMessage);
}

// Counts without any message or handler. The silence status isn't consulted here, so these
// functions count a wrap that reportWithoutEvent would drop; parameter initialisation still
// suppresses the count.
static void count(fxpBlockProperties* aBlock, RunTimeReport const& aReport)
{
    if (fxpClientProp* const client = clientOf(aBlock)) countEvent(*client, aReport);
}
void FixPt_CountOverflow(fxpBlockProperties* aBlock) { count(aBlock, kOverflowReport); }
void FixPt_CountSaturation(fxpBlockProperties* aBlock) { count(aBlock, kSaturationReport); }
void FixPt_CountDivisionByZero(fxpBlockProperties* aBlock) { count(aBlock, kDivisionByZeroReport); }

bool FixPt_LogOverflowSetupValid(fxpBlockProperties* aBlock)
{
    fxpClientProp const* const client = clientOf(aBlock);
    return client != nullptr && client->isLogOverflowSetupValid();
}

bool FixPt_OverflowsOrSaturationsPosCount(fxpBlockProperties* aBlock)
{
    // Must come first, because the next line dereferences the client and its log unchecked.
    if (!FixPt_LogOverflowSetupValid(aBlock)) return false;
    fxpLogStruct_tag const& log = *aBlock->getFxpClientProp()->getFxpLogs();
    // Divisions by zero don't matter here: a log with three of them and nothing else gives false.
    return log.overflows > 0 || log.saturations > 0;
}

// Unlike the block reports, this touches neither the log nor the report switches itself.
void raiseEvent(VarnexClientInterface& aClient, mpr::Event aEvent)
{
    // Pairs each event type with its handler. The handlers return nothing, so on that road it is
    // up to the handler whether the operation stops; only the shared road has a diagnostic to
    // throw.
    const auto raise = [&]<class Event>(Event const& aRaised, void (VarnexClientInterface::*aHandler)()) {
        if (eventsAreShared())
            throwIfAny(aClient.reportDiagnosticEvent(aRaised));
        else
            (aClient.*aHandler)();
    };
    switch (aEvent) {
    case mpr::Event::none: return;
    case mpr::Event::wrap: return raise(FxpWrapEvent(aClient), &VarnexClientInterface::handleOverflowWrap);
    case mpr::Event::saturateToMin:
        return raise(FxpSaturateToMinEvent(aClient), &VarnexClientInterface::handleSaturationToMin);
    case mpr::Event::saturateToMax:
        return raise(FxpSaturateToMaxEvent(aClient), &VarnexClientInterface::handleSaturationToMax);
    case mpr::Event::divisionByZero:
        return raise(FxpDivisionByZeroEvent(aClient), &VarnexClientInterface::handleDivisionByZero);
    }
}

std::u16string originTextOf(VarnexClientInterface const& aClient)
{
    const std::u16string name = aClient.getUStrIdentifier();
    if (name.empty()) return tssvGetEmptyUString();
    return tssvGetMessageFromMessageIDAsUString(TessarilFixedPoint::util::fxpThisOriginatedFrom(name), true);
}

/// What differs between the three reports about constants: overflow, underflow and precision loss.
struct ConstantReport {
    // 0 turns the report off; another value becomes the BDErrorValue of the message on the road
    // without sharing.
    int (DataTypeTable::*level)() const;
    ReportSwitch reportSwitch;
};

static constexpr ConstantReport kPrecisionLossReport = {
    &DataTypeTable::getFixptConstPrecisionLossDiagnostic,
    {&fxpClientProp::isReportFixptConstPrecisionLossDiagnosticEnabled,
     &fxpClientProp::disableReportFixptConstPrecisionLossDiagnostic, fxpClientProp::kConstPrecisionLoss},
};
static constexpr ConstantReport kConstantOverflowReport = {
    &DataTypeTable::getFixptConstOverflowDiagnostic,
    {&fxpClientProp::isReportFixptConstOverflowDiagnosticEnabled,
     &fxpClientProp::disableReportFixptConstOverflowDiagnostic, fxpClientProp::kConstOverflow},
};
static constexpr ConstantReport kUnderflowReport = {
    &DataTypeTable::getFixptConstUnderflowDiagnostic,
    {&fxpClientProp::isReportFixptConstUnderflowDiagnosticEnabled,
     &fxpClientProp::disableReportFixptConstUnderflowDiagnostic, fxpClientProp::kConstUnderflow},
};

tssvDiagnosticImpl* reportNetScaling(fxpBlockProperties* aBlock, FxpConversionLoss aLoss, double aQuantized,
                                     double aIdeal, FxpDiagnosticType aWhat)
{
    fxpClientProp* const client = clientOf(aBlock);
    DataTypeTable const* const table = dataTypeTableOf(client);
    // The test of the table stands in for a test of the client, which is dereferenced below. It
    // relies on dataTypeTableOf giving null when there is no client.
    if (table == nullptr || aLoss == FXP_LOSS_NONE) return nullptr;
    const auto send = [&](ConstantReport const& aReport, FxpEvent const& aEvent) -> tssvDiagnosticImpl* {
        // Read before the road is chosen, so level 0 silences the shared road too, although that
        // road isn't given the level.
        const int level = (table->*aReport.level)();
        if (level == 0) return nullptr;
        if (eventsAreShared()) return client->reportDiagnosticEvent(aEvent);
        // Parameter initialisation suppresses every level here, whereas reportWithoutEvent holds
        // back only level 1. The shared road has already returned and isn't affected.
        return client->getDoingParameterInit() ? nullptr : reportOnce(*client, aEvent, aReport.reportSwitch, level);
    };
    if (aLoss == FXP_LOSS_OVERFLOW)
        return send(kConstantOverflowReport, FxpNetScalingDiagnosticOverflow(*client, aQuantized, aIdeal, aWhat));
    // If precision losses are reported, an underflow is reported as one of them.
    if (aLoss == FXP_LOSS_UNDERFLOW && table->getFixptConstPrecisionLossDiagnostic() == 0)
        return send(kUnderflowReport, FxpNetScalingDiagnosticUnderflow(*client, aQuantized, aIdeal, aWhat));
    // Also takes underflows while precision losses are reported. With precision level 1 and
    // underflow level 2, an underflow is sent as a precision loss at level 1; with precision level
    // 0 it goes out above as an underflow at level 2.
    return send(kPrecisionLossReport, FxpNetScalingDiagnosticPrecisionLoss(*client, aQuantized, aIdeal, aWhat));
}
