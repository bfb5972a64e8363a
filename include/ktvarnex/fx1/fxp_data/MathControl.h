#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstddef>
#include <cstdint>
#include <memory>

namespace FXP {

/// How a computation rounds, and what it does with a value beyond its type.
struct KTVARNEX_API MathMode {
    MathMode(int aRounding, int aOverflow) : rounding(std::uint8_t(aRounding)), overflow(std::uint8_t(aOverflow)) {}

    /// Writes as `snprintf` does, and returns the same.
    int toString(char* aBuffer, std::size_t aSize) const;

    std::uint8_t rounding; ///< an `fxpModeRounding`
    std::uint8_t overflow; ///< an `fxpModeOverflow`
};

/// Derive from it to hear what happened in an operation: each kind of event once.
class KTVARNEX_API MathLogger {
public:
    virtual ~MathLogger();
    virtual void logOverflow();
    virtual void logSaturation();
    virtual void logDivideByZero();
};

/// What an operation on values needs besides them: modes, a client of its own, and a logger. It belongs to one thread
/// at a time; copies share the client.
class KTVARNEX_API MathControl {
public:
    MathControl() : MathControl(MathMode(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)) {}
    /// No target limits it.
    explicit MathControl(MathMode const& aMode) : MathControl(nullptr, aMode, nullptr) {}
    /// Works with a copy of the client, which itself hears of nothing. Without a client no target limits it, and
    /// without a logger nobody hears.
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

    fxpLogStruct_tag const& getCurrentOverflowLogs() const { return *fBlock->getFxpClientProp()->getFxpLogs(); }
    void makePreviousOverflowLogsMatchCurrent();
    bool isNewOverflow() const { return fOverflows < getCurrentOverflowLogs().overflows; }
    bool isNewSaturation() const { return fSaturations < getCurrentOverflowLogs().saturations; }
    bool isNewDivisionByZero() const { return fDivisionsByZero < getCurrentOverflowLogs().divisionsByZero; }
    void clearOverflowLogs();
    /// Tells the logger of what is new, and forgets it.
    void reportMathEvents();

    static MathLogger defaultMathLogger; ///< hears nothing

private:
    MathMode fMode;
    MathLogger* fLogger = &defaultMathLogger;
    std::shared_ptr<fxpBlockProperties> fBlock = std::make_shared<fxpBlockProperties>();
    std::uint32_t fOverflows = 0, fSaturations = 0, fDivisionsByZero = 0; ///< what the logger knows of
};

} // namespace FXP
