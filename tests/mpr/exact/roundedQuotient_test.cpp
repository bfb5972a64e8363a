/*
 * Holds divideRounded to the results of the general mpr::divide, in every rounding mode from
 * FXP_ROUND_ZERO to FXP_ROUND_CONVERGENT.
 */
#include "mpr/exact/roundedQuotient.h"

#include "mpr/exact/divide.h"

#include <gtest/gtest.h>

#include <vector>

TEST(DivideRounded, AgreesWithTheLongDivisionForSmallAndExtremeValues)
{
    std::vector<std::int64_t> values = {INT64_MIN};
    // Takes 0 to 12, the 13 largest values and 13 around half the largest, with their opposites.
    // Dividing the last group by the second gives quotients close to one half.
    for (std::int64_t step = 0; step <= 12; ++step)
        for (const std::int64_t value : {step, INT64_MAX - step, INT64_MAX / 2 - 6 + step})
            values.insert(values.end(), {value, -value});

    constexpr fxpDataTypeProp kType = makeFixedPoint(true, 64);
    for (const std::int64_t dividend : values)
        for (const std::int64_t divisor : values) {
            // Neither pair has a 64-bit quotient: INT64_MIN / -1 would be 2^63.
            if (divisor == 0 || (dividend == INT64_MIN && divisor == -1)) continue;
            for (unsigned index = FXP_ROUND_ZERO; index <= FXP_ROUND_CONVERGENT; ++index) {
                const fxpModeRounding mode = fxpModeRounding(index);
                const Integer expected =
                    mpr::divide({dividend, kType}, {divisor, kType}, kType, mode, FXP_OVERFLOW_WRAP, true).value;
                ASSERT_EQ(mpr::divideRounded(dividend, divisor, mode), std::int64_t(expected.asShort()))
                    << dividend << " / " << divisor << ", mode " << mode;
            }
        }
}
