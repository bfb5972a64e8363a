#pragma once

#include "mpr/exact/arithmetic.h"

/// Quotients of machine integers, rounded in any mode. The divisor is never 0.
namespace mpr {

/// What a truncating division leaves, in quarters of the divisor and with the sign of the quotient: 0 for nothing, 2
/// for exactly a half, 1 and 3 for anything below and above it. No rounding mode needs to know more.
inline std::int64_t remainderInQuarters(std::int64_t aRemainder, std::int64_t aDivisor)
{
    const auto magnitude = [](std::int64_t aValue) {
        return aValue < 0 ? -std::uint64_t(aValue) : std::uint64_t(aValue);
    };
    const std::uint64_t left = magnitude(aRemainder), missing = magnitude(aDivisor) - left;
    const std::int64_t quarters =
        std::int64_t(left != 0) + std::int64_t(left >= missing) + std::int64_t(left > missing);
    return (aRemainder ^ aDivisor) < 0 ? -quarters : quarters;
}

/// aDividend / aDivisor, for all values but the smallest integer by -1. The simplest rounding is floor, as in
/// `shiftRounded`: for that of a target's division ask `quotientRounding` first.
inline std::int64_t divideRounded(std::int64_t aDividend, std::int64_t aDivisor, fxpModeRounding aMode)
{
    // The last bit of the quotient is rounded together with the remainder, for the sake of ties to even.
    const std::int64_t truncated = aDividend / aDivisor, lastBit = truncated % 2;
    const std::int64_t quarters = 4 * lastBit + remainderInQuarters(aDividend % aDivisor, aDivisor);
    return truncated - lastBit + shiftRounded(quarters, 2, aMode);
}

/// How a division rounds: the simplest mode is what the target's integer division does, and an unknown one truncates.
inline fxpModeRounding quotientRounding(fxpModeRounding aMode, bool aHardwareRoundsToFloor)
{
    if (aMode == FXP_ROUND_SIMPLEST) return aHardwareRoundsToFloor ? FXP_ROUND_FLOOR : FXP_ROUND_ZERO;
    return aMode > FXP_ROUND_CONVERGENT ? FXP_ROUND_ZERO : aMode;
}

} // namespace mpr
