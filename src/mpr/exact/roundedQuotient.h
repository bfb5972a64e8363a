#pragma once

#include "mpr/exact/arithmetic.h"

/// Quotients of machine integers, rounded in any mode. The divisor is never 0.
namespace mpr {

/// A quotient as an even integer and a rest in quarters, between -7 and 7; both have the quotient's sign. Rounding the
/// rest rounds the whole: of a fraction, the modes only ask whether it is 0, below a half, a half or above it.
struct SplitQuotient {
    std::int64_t even, quarters;
};

/// `aTruncated` is aDividend / aDivisor, however the caller came by it.
inline SplitQuotient splitQuotient(std::int64_t aDividend, std::int64_t aDivisor, std::int64_t aTruncated)
{
    const auto magnitude = [](std::int64_t aValue) {
        return aValue < 0 ? -std::uint64_t(aValue) : std::uint64_t(aValue);
    };
    const std::uint64_t left = magnitude(aDividend - aTruncated * aDivisor), missing = magnitude(aDivisor) - left;
    const std::int64_t odd = aTruncated & 1;
    const std::int64_t quarters =
        4 * odd + std::int64_t(left != 0) + std::int64_t(left >= missing) + std::int64_t(left > missing);
    const std::int64_t sign = (aDividend ^ aDivisor) >> 63; // (x ^ sign) - sign negates without a branch
    return {aTruncated - ((odd ^ sign) - sign), (quarters ^ sign) - sign};
}

/// aDividend / aDivisor, for all values but the smallest integer by -1. The simplest rounding is floor, as in
/// `shiftRounded`: for that of a target's division ask `quotientRounding` first.
inline std::int64_t divideRounded(std::int64_t aDividend, std::int64_t aDivisor, fxpModeRounding aMode)
{
    const auto [even, quarters] = splitQuotient(aDividend, aDivisor, aDividend / aDivisor);
    return even + shiftRounded(quarters, 2, aMode);
}

/// How a division rounds: the simplest mode is what the target's integer division does, and an unknown one truncates.
inline fxpModeRounding quotientRounding(fxpModeRounding aMode, bool aHardwareRoundsToFloor)
{
    if (aMode == FXP_ROUND_SIMPLEST) return aHardwareRoundsToFloor ? FXP_ROUND_FLOOR : FXP_ROUND_ZERO;
    return aMode > FXP_ROUND_CONVERGENT ? FXP_ROUND_ZERO : aMode;
}

} // namespace mpr
