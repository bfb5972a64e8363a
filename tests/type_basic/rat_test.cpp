/*
 * Checks the search for a short fraction near a positive number, and that it yields nothing for
 * other input. Numerator and denominator are doubles, so even 2^300 can be one of them.
 */
#include <ktvarnex/type_basic/rat.h>

#include "type_basic/ratSteps.h"

#include <gtest/gtest.h>

#include <limits>

namespace VARNEX {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Rat, FindsTheShortestFractionWithinTheTolerance)
{
    // The expected results fit a tolerance relative to the value: 22/7 is off by about 0.00126,
    // more than 0.001 but less than 0.001 * 3.14159.
    constexpr struct {
        double value, tolerance, numerator, denominator;
    } kCases[] = {
        {1.0, kRatTolerance, 1, 1},
        {1.5, kRatTolerance, 3, 2},
        {1.1, kRatTolerance, 11, 10},
        {2.0 / 3.0, kRatTolerance, 2, 3},
        {0.75, kRatTolerance, 3, 4}, // 1 + 1/-4: both parts come out negative
        {0x1p-300, kRatTolerance, 1, 0x1p300},
        {0x1p300, kRatTolerance, 0x1p300, 1},
        {0.1, 0.001, 1, 10},
        {3.14159265358979, 0.001, 22, 7},
        {2.0, 1.5, 0, 1}, // even zero is close enough
    };
    for (const auto& [value, tolerance, numerator, denominator] : kCases) {
        SCOPED_TRACE(value);
        const auto found = rat(value, tolerance);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->numerator, numerator);
        EXPECT_EQ(found->denominator, denominator);
    }
}

TEST(Rat, FindsNothingForWhatIsNotPositiveAndFinite)
{
    // With a tolerance of 2.0 almost any fraction would pass, so an empty result must come from
    // rejecting the value itself.
    for (const double value : {0.0, -1.0, kInfinity, std::numeric_limits<double>::quiet_NaN()})
        EXPECT_FALSE(rat(value, 2.0)) << value;
    // The reciprocal of this value overflows a double.
    EXPECT_FALSE(rat(std::numeric_limits<double>::denorm_min(), kRatTolerance));
}

} // namespace
} // namespace VARNEX
