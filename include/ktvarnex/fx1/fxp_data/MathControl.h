#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstddef>
#include <cstdint>
#include <memory>

/// The rounding and overflow modes of `DataValue` operations, and the means to learn whether one of them overflowed.

namespace FXP {

/// A rounding mode and an overflow mode.
struct KTVARNEX_API MathMode {
    MathMode(int aRounding, int aOverflow) : rounding(std::uint8_t(aRounding)), overflow(std::uint8_t(aOverflow)) {}

    /// Writes a text such as "{rounding='floor' overflow='wrap'}". The result is that of `snprintf`.
    int toString(char* aBuffer, std::size_t aSize) const;

    std::uint8_t rounding; ///< an `fxpModeRounding`
    std::uint8_t overflow; ///< an `fxpModeOverflow`
};

/// Derive from this class to be notified of events. One report calls each function at most once, however many events of
/// that kind occurred. `logOverflow` stands for a wrap. The base class ignores all events.
class KTVARNEX_API MathLogger {
public:
    virtual ~MathLogger();
    virtual void logOverflow();
    virtual void logSaturation();
    virtual void logDivideByZero();
};

/// The context of a `DataValue` operation: the modes, a private client that describes the target and counts events, and
/// a logger. It is not thread-safe, and copies of a control share its client.
class KTVARNEX_API MathControl {
public:
    /// Rounds to floor and wraps.
    MathControl() : MathControl(MathMode(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)) {}
    /// Computes without a target, so no hardware limits the word lengths.
    explicit MathControl(MathMode const& aMode) : MathControl(nullptr, aMode, nullptr) {}
    /// Works on a clone of the client; the original is never changed. A null client means no target, and a null logger
    /// ignores all events. The logger must outlive the control.
    MathControl(fxpClientProp const* aClient, MathMode const& aMode, MathLogger* aLogger);

    static MathControl createMathControl(fxpClientProp const* aClient, MathMode const& aMode, MathLogger* aLogger)
    {
        return {aClient, aMode, aLogger};
    }
    static MathControl createFullPrecisionMathControl(MathMode const& aMode) { return MathControl(aMode); }
    static MathControl createFullPrecisionFloorWrapMathControl() { return MathControl(); }
    static MathControl createFullPrecisionFloorSatMathControl()
    {
        return MathControl(MathMode(FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE));
    }
    static MathControl createFullPrecisionNearSatMathControl()
    {
        return MathControl(MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));
    }

    MathMode const& getMathMode() const { return fMode; }
    void setMathLogger(MathLogger* aLogger) { fLogger = aLogger != nullptr ? aLogger : &defaultMathLogger; }
    fxpBlockProperties& getBlockProperties() { return *fBlock; }
    fxpBlockProperties const& getBlockProperties() const { return *fBlock; }

    /// The client counts events, and the control keeps a snapshot of the counts. An event is new until the snapshot is
    /// updated, by `makePreviousOverflowLogsMatchCurrent` or by `reportMathEvents`. `DataValue` operations call the
    /// latter, so nothing is new after one: to learn whether it overflowed, compare the counts or use a logger.
    fxpLogStruct_tag const& getCurrentOverflowLogs() const { return *fBlock->getFxpClientProp()->getFxpLogs(); }
    void makePreviousOverflowLogsMatchCurrent();
    bool isNewOverflow() const { return fOverflows < getCurrentOverflowLogs().overflows; }
    bool isNewSaturation() const { return fSaturations < getCurrentOverflowLogs().saturations; }
    bool isNewDivisionByZero() const { return fDivisionsByZero < getCurrentOverflowLogs().divisionsByZero; }
    /// Resets the three counts and the snapshot to 0.
    void clearOverflowLogs();
    /// Calls the logger for each kind of event that is new, and updates the snapshot. `DataValue` operations call this
    /// themselves.
    void reportMathEvents();

    static MathLogger defaultMathLogger; ///< ignores all events

private:
    MathMode fMode;
    MathLogger* fLogger = &defaultMathLogger;
    std::shared_ptr<fxpBlockProperties> fBlock = std::make_shared<fxpBlockProperties>();
    std::uint32_t fOverflows = 0, fSaturations = 0, fDivisionsByZero = 0; ///< the snapshot
};

} // namespace FXP
