/*
 * Checks the number of overflows that divide reports for wrapping quotients. The reference,
 * countedBitByBit(), performs a long division on magnitudes, then applies the sign, the wrapping
 * and the rounding step, counting misfits on the way. The test compares both over small operands,
 * which it also shifts far up to exercise long numbers.
 */
#include "mpr/exact/divide.h"

#include "ownNames.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

using namespace mpr;

namespace {

/// Divides bit by bit, as a target without a divider does, and counts how often the wrapped quotient doesn't fit.
int countedBitByBit(int aDividend, int aDivisor, fxpDataTypeProp const& aType, fxpModeRounding aRounding)
{
    const int length = aType.wordLength, signBit = length - 1, magnitudeBits = length - isSigned(aType);
    const bool isNegative = (aDividend < 0) != (aDivisor < 0);
    const int divisor = std::abs(aDivisor);
    int rest = std::abs(aDividend), quotient = 0, count = 0;
    for (int bit = 12; bit >= 0; --bit) {
        if (rest < divisor << bit) continue;
        const bool isLast = rest == divisor << bit;
        // A quotient bit beyond the magnitude bits is an overflow, except where a negative
        // quotient ends exactly on the sign bit. In four signed bits, 8 / 1 counts one, but -8 / 1
        // counts none, since -8 fits.
        count += bit >= magnitudeBits && !(isSigned(aType) && isNegative && isLast && bit == signBit);
        quotient |= 1 << bit;
        rest -= divisor << bit;
    }

    const auto wrapped = [&](int aValue) {
        const int low = aValue & ((1 << length) - 1);
        return isSigned(aType) && low >> signBit != 0 ? low - (1 << length) : low;
    };
    const int half = 2 * rest - divisor; // its sign compares the fraction with a half
    int step = 0;
    // The step acts on the signed quotient, which is truncated towards zero. Ceiling therefore
    // leaves negative quotients alone, and floor leaves positive ones.
    switch (aRounding) {
    case FXP_ROUND_CEIL: step = rest != 0 && !isNegative; break;
    case FXP_ROUND_FLOOR: step = -(rest != 0 && isNegative); break;
    case FXP_ROUND_NEAR: step = isNegative ? -(half > 0) : half >= 0; break;
    case FXP_ROUND_NEAR_CV: step = isNegative ? -(half >= 0) : half >= 0; break;
    case FXP_ROUND_CONVERGENT:
        step = half > 0 || (half == 0 && quotient % 2 == 1);
        if (isNegative) step = -step;
        break;
    default: break;
    }
    const int before = wrapped(isNegative ? -quotient : quotient), after = wrapped(before + step);
    // The step is added to the wrapped quotient and can overflow again: 15 / 2 rounded up in four
    // signed bits goes from 7 to -8.
    count += after != before + step;
    count += isNegative && !isSigned(aType) && after != 0;
    // Guarantees at least one overflow when the final value differs from the exact rounded
    // quotient.
    return std::max(count, int(after != (isNegative ? -quotient : quotient) + step));
}

// Gives the operands exponent 0. Its eight bits don't limit them: the test passes 140 and values
// shifted by 140 bits.
const fxpDataTypeProp kInteger = makeFixedPoint(true, 8);

TEST(DivideOverflows, AreCountedAsADivisionBitByBitMeetsThem)
{
    for (const auto& type : {makeFixedPoint(true, 1), makeFixedPoint(true, 4), makeFixedPoint(false, 3)})
        for (int rounding = 0; rounding < 7; ++rounding)
            for (int dividend = -140; dividend <= 140; ++dividend)
                for (int divisor = -6; divisor <= 6; ++divisor) {
                    if (divisor == 0) continue;
                    const auto mode = fxpModeRounding(rounding);
                    const int expected = countedBitByBit(dividend, divisor, type, mode);
                    // Shifted by 140 bits, both operands are too long for machine integers.
                    for (const int up : {0, 140})
                        ASSERT_EQ(divide({Integer(dividend) << up, kInteger}, {Integer(divisor) << up, kInteger}, type,
                                         mode, FXP_OVERFLOW_WRAP, false)
                                      .overflows,
                                  expected)
                            << dividend << "/" << divisor << ", " << type.wordLength << " bits, rounding " << rounding;
                }
}

} // namespace
