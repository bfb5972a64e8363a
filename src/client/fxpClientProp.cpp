/*
 * Makes a block's client count numeric events in its log and decide at which level to report them.
 * Wraps, saturations and divisions by zero are counted and take their level from a setting of the
 * client; net-scaling events take theirs from the type table and aren't counted here. The client
 * pairs these resolve strategies with the report-once strategy. A separate function wraps a
 * diagnostic in one that names the client, and throws it.
 */
#include <ktvarnex/client/fxpClientProp.h>

#include "client/clientQueries.h"
#include "client/runTimeReport.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/utilMessages.h>

using TSTypeSys::DataTypeTable;

namespace {

/// Counts events in the block's log. The diagnostic level comes from the client or, for constants, from the
/// environment's type table.
class FxpEventBlockResolveStrategies final : public FxpEventResolveStrategies {
public:
    explicit FxpEventBlockResolveStrategies(fxpClientProp& aClient) : fClient(aClient) {}

private:
    FxpEventResolution resolve(RunTimeReport const& aReport, bool aAlreadyReported,
                               void (VarnexClientInterface::*aHandler)() = nullptr) const
    {
        // Counting comes before the tests below, so silent and already reported events are counted
        // as well.
        countEvent(fClient, aReport);
        if (aHandler != nullptr) (fClient.*aHandler)();

        // An event that was already reported is treated like setting 0, and 0 returns before a
        // claim is tried.
        const int setting = aAlreadyReported ? 0 : (fClient.*aReport.setting)();
        // A lookup holds the claim during a step in which it expects the event.
        if (setting == 0 || !fxpClientProp::ReportClaim(fClient, aReport.reportSwitch.report).isHeld()) return kSilent;
        // The second value is true just for setting 1 during parameter initialization; setting 2
        // gives false even then.
        return {BDErrorValue(setting), setting == 1 && fClient.getDoingParameterInit()};
    }

    FxpEventResolution resolve(int (DataTypeTable::*aLevel)() const, bool aAlreadyReported) const
    {
        // The table isn't looked up for a repeated event or during parameter initialization. Both
        // cases, like a missing table, end in level 0.
        DataTypeTable const* const table =
            aAlreadyReported || fClient.getDoingParameterInit() ? nullptr : dataTypeTableOf(&fClient);
        const int level = table == nullptr ? 0 : (table->*aLevel)();
        return {BDErrorValue(level), level == 0};
    }

    FxpEventResolution resolveWrapOnOverflow(bool aAlreadyReported) const override
    {
        // No handler is passed, so a wrap is counted and given a level but calls nothing on the
        // client. Division by zero does the same, while the saturations pass one.
        return resolve(kOverflowReport, aAlreadyReported);
    }
    FxpEventResolution resolveSaturationToMin(bool aAlreadyReported) const override
    {
        return resolve(kSaturationReport, aAlreadyReported, &VarnexClientInterface::handleSaturationToMin);
    }
    FxpEventResolution resolveSaturationToMax(bool aAlreadyReported) const override
    {
        return resolve(kSaturationReport, aAlreadyReported, &VarnexClientInterface::handleSaturationToMax);
    }
    FxpEventResolution resolveDivisionByZero(bool aAlreadyReported) const override
    {
        return resolve(kDivisionByZeroReport, aAlreadyReported);
    }
    FxpEventResolution resolveNetScalingPrecisionLoss(bool aAlreadyReported) const override
    {
        return resolve(&DataTypeTable::getFixptConstPrecisionLossDiagnostic, aAlreadyReported);
    }
    FxpEventResolution resolveNetScalingOverflow(bool aAlreadyReported) const override
    {
        return resolve(&DataTypeTable::getFixptConstOverflowDiagnostic, aAlreadyReported);
    }
    FxpEventResolution resolveNetScalingUnderflow(bool aAlreadyReported) const override
    {
        return resolve(&DataTypeTable::getFixptConstUnderflowDiagnostic, aAlreadyReported);
    }

    fxpClientProp& fClient;
};

} // namespace

std::unique_ptr<FxpEventResolveStrategies> fxpClientProp::createResolveStrategies()
{
    return std::make_unique<FxpEventBlockResolveStrategies>(*this);
}

// Drops the diagnostic whatever its level is, so those sent through ReportDiagnostics to a block's
// client end here.
void fxpClientProp::handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&)
{
    tssvDiscardDiagnostic(aDiagnostic);
}

FxpEventReportStrategies* fxpClientProp::getDiagnosticEventReportStrategies()
{
    return FxpEventReportStrategiesFactory::getReportOnceStrategy();
}

void fxpClientUtilErrorWrapThrow(VarnexClientInterface* aClient, tssvDiagnosticImpl*& aDiagnostic)
{
    tssvDiagnosticImpl* const wrapper = tssvCreateDiagnosticFromMessageID(
        {kUtilComponent, "fxpClient_ErrorEncountered", std::string(aClient->getClassName())});
    // The cause hangs on the wrapper's last item, which is index 0 if it has one item. A
    // diagnostic without items is left out, and the wrapper is thrown alone.
    if (tssvGetNumItemsInDiagnostic(aDiagnostic) > 0)
        tssvAddCauseToDiagnosticItem(wrapper, tssvGetNumItemsInDiagnostic(wrapper) - 1, aDiagnostic);
    tssvThrowIExceptionFromDiagnostic(wrapper, nullptr);
    // Reached only if the call above returns instead of throwing.
    foundation::core::diag::terminate("a diagnostic throws", __FILE__, __LINE__, __func__);
}
