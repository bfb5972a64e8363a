#pragma once

#include "mpr/exact/arithmetic.h"

/// Quotients of machine integers, rounded in any mode. The divisor is never 0.
namespace mpr {

/// A quotient split into an even integer and a remainder in quarters, from -7 to 7, both with the quotient's sign.
/// Rounding the remainder rounds the quotient, because a rounding mode only needs the sign, the parity, and whether the
/// fraction is 0, below a half, a half or above it.
struct SplitQuotient {
    std::int64_t even, quarters;
};

/// `aTruncated` must be aDividend / aDivisor; the caller may have a faster way to compute it.
inline SplitQuotient splitQuotient(std::int64_t aDividend, std::int64_t aDivisor, std::int64_t aTruncated)
{
    const std::uint64_t left = magnitude(aDividend - aTruncated * aDivisor), missing = magnitude(aDivisor) - left;
    const std::int64_t odd = aTruncated & 1;
    const std::int64_t quarters =
        4 * odd + std::int64_t(left != 0) + std::int64_t(left >= missing) + std::int64_t(left > missing);
    const std::int64_t sign = (aDividend ^ aDivisor) >> 63; // (x ^ sign) - sign negates without a branch
    return {aTruncated - ((odd ^ sign) - sign), (quarters ^ sign) - sign};
}

/// Returns aDividend / aDivisor, rounded; INT64_MIN / -1 is not allowed. The simplest rounding is floor, as in
/// `shiftRounded`. To round as a target's division does, pass the mode through `quotientRounding` first.
inline std::int64_t divideRounded(std::int64_t aDividend, std::int64_t aDivisor, fxpModeRounding aMode)
{
    const auto [even, quarters] = splitQuotient(aDividend, aDivisor, aDividend / aDivisor);
    return even + shiftRounded(quarters, 2, aMode);
}

/// Returns the mode in which a division rounds: simplest becomes the rounding of the target's integer division, and an
/// unknown mode rounds towards zero.
inline fxpModeRounding quotientRounding(fxpModeRounding aMode, bool aHardwareRoundsToFloor)
{
    if (aMode == FXP_ROUND_SIMPLEST) return aHardwareRoundsToFloor ? FXP_ROUND_FLOOR : FXP_ROUND_ZERO;
    return aMode > FXP_ROUND_CONVERGENT ? FXP_ROUND_ZERO : aMode;
}

} // namespace mpr
