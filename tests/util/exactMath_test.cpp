/*
 * Pins the results of the scaling, splitting, flooring, logarithm and power functions to exact
 * expected doubles. Nearly all checks pass result and expectation through `bitsOf`, so an error of
 * one last bit, a lost minus sign or a different NaN fails. The tables mix ordinary values with
 * the ends of the double range, where results overflow, become subnormal or round to zero.
 */
#include "util/exactMath.h"

#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kLargest = std::numeric_limits<double>::max();
// The sign bit of this NaN is set. Because bits are compared, an invalid operation such as the
// logarithm of -1 must produce exactly this pattern, not just some NaN.
constexpr double kNaN = std::bit_cast<double>(0xFFF8000000000000);

/// Compares bit patterns, so that the sign of a zero and NaN count too.
std::uint64_t bitsOf(double aValue) { return std::bit_cast<std::uint64_t>(aValue); }

TEST(ExactMath, ScalesByPowersOfTwo)
{
    struct ScaleCase {
        int exponent;
        double value, expected;
    };
    // Results below the normal range must be rounded once, with ties to even: 2.5 * 2^-1074 lies
    // midway between 2 and 3 units of 2^-1074 and becomes 2 units, which is 2^-1073. Exponents
    // such as 2097 exceed what one double factor can hold, yet 2^-1074 * 2^2097 is the finite
    // 2^1023.
    for (const auto& [exponent, value, expected] : {
             ScaleCase{10, -1.5, -1536},
             {1024, 1, kInfinity},
             {1024, 0.5, 0x1p1023},
             {2098, 0x1p-1074, kInfinity},
             {2097, 0x1p-1074, 0x1p1023},
             {-1074, 1, 0x1p-1074},
             {-1075, 1, 0},
             {-1075, 0x1.8p0, 0x1p-1074},
             {-1074, 2.5, 0x1p-1073},
             {-1022, 0x1.4p-51, 0x1p-1073},
             {-1022, 0x1.8p-52, 0x1p-1073},
             {-2098, kLargest, 0x1p-1074},
             {-60000, -3, -0.0},
             {std::numeric_limits<int>::min(), kInfinity, kInfinity},
             {std::numeric_limits<int>::max(), -0.0, -0.0},
             {2000, kNaN, kNaN},
         }) {
        // Cleared for each case, since a library call sets errno on failure but does not reset it.
        // Overflow and underflow must leave it at 0.
        errno = 0;
        EXPECT_EQ(bitsOf(fxpScalbn(exponent, value)), bitsOf(expected)) << value << " * 2^" << exponent;
        EXPECT_EQ(errno, 0);
    }
}

TEST(ExactMath, SplitsAndFloors)
{
    struct SplitCase {
        double value, mantissa;
        int exponent;
    };
    for (const auto& [value, mantissa, exponent] : {
             SplitCase{8, 0.5, 4},
             {-0x1p-1074, -0.5, -1073},
             {-0.0, -0.0, 0},
             {-kInfinity, -kInfinity, 0},
             {kNaN, kNaN, 0},
         }) {
        // No case expects 99, so the check of `power` also proves that it is written for zero,
        // infinity and NaN.
        int power = 99;
        EXPECT_EQ(bitsOf(fxpFrexp(value, &power)), bitsOf(mantissa)) << value;
        EXPECT_EQ(power, exponent) << value;
    }
    EXPECT_EQ(bitsOf(fxpFloor(-0.0)), bitsOf(-0.0));
    // The result is below the range of a 32-bit int, so rounding by way of that type would fail
    // here.
    EXPECT_EQ(fxpFloor(-2147483648.5), -2147483649.0);
}

// The finite results come from an independent implementation of the same algorithm. The C library's own `log` and
// `pow` differ in the last bit of most of them.
TEST(ExactMath, LogarithmHasTheSameBitsEverywhere)
{
    const std::pair<double, double> cases[] = {
        {0x1.48p0, 0x1.fb9186d5e3e2ap-3},
        {0x1.58p2, 0x1.ae87badb2813cp0},
        {0x1.657p0, 0x1.55cb3b220f4dcp-2},
        {0x1.662p3, 0x1.3523829b1b5b4p1},
        {0x1.6a48p2, 0x1.bbc92173c69d6p0},
        {0x1.000006649e782p0, 0x1.992798ec20dbap-22},
        {0x1.000002e04bfaap40, 0x1.bb9d3c1991461p4},
        {0x3p-1074, -0x1.73abb4f301b42p9},
        {kLargest, 0x1.62e42fefa39efp9},
        {1, 0},
        {-0.0, -kInfinity},
        {-1, kNaN},
        {-kInfinity, kNaN},
        {kInfinity, kInfinity},
        {kNaN, kNaN},
    };
    for (const auto& [value, expected] : cases) EXPECT_EQ(bitsOf(fxpLog(value)), bitsOf(expected)) << value;
}

TEST(ExactMath, PowerHasTheSameBitsEverywhere)
{
    struct PowerCase {
        double base, exponent, expected;
    };
    // The exponent just above -1075 still rounds up to 2^-1074, while 4^-537.5 is exactly 2^-1075,
    // a tie that goes to zero. 2^53 - 1 is odd and keeps the sign of -1. Unlike `pow` of the C
    // library, NaN^0, 1^NaN and (-1)^infinity give NaN instead of 1.
    for (const auto& [base, exponent, expected] : {
             PowerCase{0x1.2cp0, 0x1.3p1, 0x1.751b4f8d70b42p0},
             {0x1.78p0, 0x1.04p3, 0x1.6b8e605533cecp4},
             {0x1.e4p0, -0x1.78p2, 0x1.8479a301fb488p-6},
             {0x374p-1074, -0x1.88p-1, 0x1.b9d79457bb05cp814},
             {0x1.a8p2, -0x1.4dp8, 0x1.84b17fa7d0da4p-909},
             {-71, 17, -0x1.75b0d4cd4969cp104},
             {0x1.000000001fp0, 0x1.14p34, 0x1.af8e00054bd2ap0},

             // Around the ends of the range.
             {2, 0x1.fffffffffffffp9, 0x1.ffffffffffd3ap1023},
             {-2, 1025, -kInfinity},
             {2, -0x1.0cbffffffffffp10, 0x1p-1074},
             {4, -537.5, 0},
             {-2, -1077, -0.0},
             {0.5, 0x1p70, 0},
             {1.5, 0x1p40, kInfinity},

             // Special cases, which need no logarithm.
             {3, -1, 1.0 / 3},
             {2, 0.5, 0x1.6a09e667f3bcdp0},
             {-0.0, 0.5, 0},
             {-0.0, -3, -kInfinity},
             {-kInfinity, 3, -kInfinity},
             {-kInfinity, -2, 0},
             {-1, 0x1p53 + 2, 1},
             {-1, 0x1p53 - 1, -1},
             {-1, 0.25, kNaN},
             {-8, 1.0 / 3, kNaN},
             {0.5, -kInfinity, kInfinity},
             {-2, -kInfinity, 0},
             {-1, kInfinity, kNaN},
             {5, -0.0, 1},
             {kNaN, 0, kNaN},
             {1, kNaN, kNaN},
         })
        EXPECT_EQ(bitsOf(fxpPow(base, exponent)), bitsOf(expected)) << base << " ^ " << exponent;
}

} // namespace
