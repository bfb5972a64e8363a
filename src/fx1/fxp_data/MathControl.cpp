/*
 * Keeps a private block whose client counts wraps, saturations and divisions by zero, and passes
 * new events on to a logger. A snapshot of the three counts marks what is already known, so a
 * report compares the current counts with it. Operations run on the block first, and
 * `reportMathEvents` afterwards tells the logger what they caused.
 */
#include <ktvarnex/fx1/fxp_data/MathControl.h>

#include <ktplatform/text.h>
#include <ktvarnex/client/internalClients.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>

namespace FXP {

int MathMode::toString(char* aBuffer, std::size_t aSize) const
{
    static constexpr char const* kRoundings[] = {"zero",     "nearest", "ceiling",    "floor",
                                                 "simplest", "round",   "convergent", "unknown"};
    static constexpr char const* kOverflows[] = {"wrap", "saturate", "unknown"};
    // Values past the named ones share the last entry, so a rounding of 7 or more prints
    // "unknown".
    return utSNprintf(aBuffer, aSize, "{rounding='%s' overflow='%s'}", kRoundings[rounding < 7 ? rounding : 7],
                      kOverflows[overflow < 2 ? overflow : 2]);
}

MathLogger::~MathLogger() = default;
void MathLogger::logOverflow() {}
void MathLogger::logSaturation() {}
void MathLogger::logDivideByZero() {}

MathLogger MathControl::defaultMathLogger;

MathControl::MathControl(fxpClientProp const* aClient, MathMode const& aMode, MathLogger* aLogger) : fMode(aMode)
{
    if (aClient != nullptr)
        fBlock->setFxpClientProp(aClient->clone());
    else
        fxpBlockProp_SetInternalCalc(fBlock.get());
    // The default block ignores wraps and saturations because all threads share it. This private clone must count them.
    if (aClient == DataValue::getDefaultBlockProperties()->getFxpClientProp())
        fBlock->getFxpClientProp()->setWrapSaturationDisableStatus(false);
    setMathLogger(aLogger);
    // Whatever counts the client starts with are taken as known, so the logger hears only of later
    // events.
    makePreviousOverflowLogsMatchCurrent();
}

void MathControl::makePreviousOverflowLogsMatchCurrent()
{
    fxpLogStruct_tag const& log = getCurrentOverflowLogs();
    fOverflows = log.overflows;
    fSaturations = log.saturations;
    fDivisionsByZero = log.divisionsByZero;
}

// Counts and snapshot must be reset together. With a snapshot left at 3, the next three events
// would go unreported.
void MathControl::clearOverflowLogs()
{
    fxpLogStruct_tag& log = *fBlock->getFxpClientProp()->getFxpLogs();
    log.overflows = log.saturations = log.divisionsByZero = 0;
    makePreviousOverflowLogsMatchCurrent();
}

// Makes at most one call per kind, however many events occurred: a count that rose from 2 to 5
// gives a single call.
void MathControl::reportMathEvents()
{
    fxpLogStruct_tag const& log = getCurrentOverflowLogs();
    // The snapshot is updated one kind at a time: if the logger throws, the kinds not yet reported stay new.
    const auto tell = [&](std::uint32_t& aKnown, std::uint32_t aCount, void (MathLogger::*aEvent)()) {
        if (aCount <= aKnown) return;
        aKnown = aCount;
        (fLogger->*aEvent)();
    };
    tell(fOverflows, log.overflows, &MathLogger::logOverflow);
    tell(fSaturations, log.saturations, &MathLogger::logSaturation);
    tell(fDivisionsByZero, log.divisionsByZero, &MathLogger::logDivideByZero);
}

} // namespace FXP
