/*
 * Checks the 16-bit float against a second, independent reading of its format. Every one of the
 * 65536 patterns is widened and, unless it is a NaN, narrowed again; then the rounding is probed
 * at and beside each midpoint between neighbours. Arithmetic is checked for the sign of zero and
 * for one rounded quotient.
 */
#include <ktplatform/half.h>

#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <utility>

using namespace half_scalar;
using namespace half_scalar::impl;

namespace {

/// The value of a bit pattern by the definition of the format: a sign, 5 bits of exponent and 10 of fraction.
float valueOf(unsigned aBits)
{
    // 0x3C00 has exponent 15 and fraction 0, so it is 1024 * 2^-10 = 1. With exponent 0 the
    // implicit 1024 is absent: pattern 1 is 2^-24.
    const int exponent = int(aBits >> 10 & 31), fraction = int(aBits & 1023);
    const float magnitude = exponent == 31  ? (fraction == 0 ? INFINITY : NAN)
                            : exponent == 0 ? std::ldexp(float(fraction), -24)
                                            : std::ldexp(float(1024 + fraction), exponent - 25);
    return aBits >= 0x8000 ? -magnitude : magnitude;
}

TEST(Half, WidensEveryPatternExactly)
{
    for (unsigned bits = 0; bits < 0x10000; ++bits) {
        const half_t half{std::uint16_t(bits)};
        const float expected = valueOf(bits);
        const float value = convertHalfToSingle(half);
        if (std::isnan(expected)) {
            EXPECT_TRUE(std::isnan(value)) << bits;
        } else {
            // Comparing bits tells -0 from +0, which == would not.
            EXPECT_EQ(std::bit_cast<std::uint32_t>(value), std::bit_cast<std::uint32_t>(expected)) << bits;
            EXPECT_EQ(convertSingleToHalf(value).bits, bits);
            EXPECT_EQ(convertDoubleToHalf(value).bits, bits);
        }
    }
}

TEST(Half, RoundsOnceToTheNearest)
{
    // The tie between every two neighbours goes to the even one; the values next to it go to the nearer one.
    for (unsigned bits = 0; bits < 0x7C00; ++bits) {
        // The largest finite value, 65504, has no finite neighbour. 65536 stands in as the next
        // step, so the tie is 65520 and from there on the result is infinity.
        const float tie = (valueOf(bits) + (bits == 0x7BFF ? 65536.0F : valueOf(bits + 1))) / 2;
        // For an odd pattern bits + (bits & 1) is the even upper neighbour, for an even one the
        // pattern itself. Stepping towards the tie from the tie leaves it unchanged.
        const std::pair<float, unsigned> sides[] = {{0.0F, bits}, {tie, bits + (bits & 1)}, {INFINITY, bits + 1}};
        for (auto const& [towards, expected] : sides) {
            const double value = std::nextafter(double(tie), double(towards));
            EXPECT_EQ(convertDoubleToHalf(value).bits, expected) << value;
            EXPECT_EQ(convertDoubleToHalf(-value).bits, 0x8000 | expected) << -value;
            EXPECT_EQ(convertSingleToHalf(std::nextafter(tie, towards)).bits, expected) << value;
        }
    }
    // Just above the tie between 0x3C00 and 0x3C01. Going through float would drop 2^-40, leave an
    // exact tie and round down to 0x3C00.
    EXPECT_EQ(convertDoubleToHalf(1 + 0x1p-11 + 0x1p-40).bits, 0x3C01);
    EXPECT_EQ(convertDoubleToHalf(1e300).bits, 0x7C00);
    EXPECT_EQ(convertDoubleToHalf(-1e-300).bits, 0x8000);
    EXPECT_EQ(convertDoubleToHalf(std::nan("")).bits, 0x7E00);
}

TEST(Half, ArithmeticKeepsSignedZeros)
{
    const half_t zero{0}, minusZero{0x8000}, one{0x3C00};
    EXPECT_EQ((minusZero - zero).bits, 0x8000);
    EXPECT_EQ((zero - zero).bits, 0);
    EXPECT_EQ((-zero).bits, 0x8000);
    EXPECT_TRUE(zero == minusZero);
    EXPECT_EQ((one / half_t{0x4200}).bits, 0x3555); // a third
}

} // namespace
