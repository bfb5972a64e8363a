#include <ktplatform/half.h>

#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstring>

using namespace half_scalar;
using namespace half_scalar::impl;

namespace {

// The compiler's own half type is a second implementation to compare with.
std::uint16_t bitsOf(_Float16 aValue) { return std::bit_cast<std::uint16_t>(aValue); }

TEST(Half, WidensEveryPatternExactly)
{
    for (unsigned bits = 0; bits < 0x10000; ++bits) {
        const half_t half{std::uint16_t(bits)};
        const float expected = float(std::bit_cast<_Float16>(half.bits));
        const float value = convertHalfToSingle(half);
        if (std::isnan(expected)) {
            EXPECT_TRUE(std::isnan(value)) << bits;
        } else {
            EXPECT_EQ(std::bit_cast<std::uint32_t>(value), std::bit_cast<std::uint32_t>(expected)) << bits;
            EXPECT_EQ(convertSingleToHalf(value).bits, bits);
            EXPECT_EQ(convertDoubleToHalf(value).bits, bits);
        }
    }
}

TEST(Half, RoundsOnceToTheNearest)
{
    // Around every half, the ties between two neighbours and their closest doubles on both sides.
    for (unsigned bits = 0; bits < 0x7C00; ++bits) {
        const double low = convertHalfToDouble({std::uint16_t(bits)});
        const double high = bits == 0x7BFF ? 65536.0 : convertHalfToDouble({std::uint16_t(bits + 1)});
        const double tie = (low + high) / 2;
        for (const double value : {std::nextafter(tie, 0), tie, std::nextafter(tie, 1e9)}) {
            EXPECT_EQ(convertDoubleToHalf(value).bits, bitsOf(_Float16(value))) << value;
            EXPECT_EQ(convertDoubleToHalf(-value).bits, bitsOf(_Float16(-value))) << -value;
            EXPECT_EQ(convertSingleToHalf(float(value)).bits, bitsOf(_Float16(float(value)))) << value;
        }
    }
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
    EXPECT_EQ((one / half_t{0x4200}).bits, bitsOf(_Float16(1) / _Float16(3)));
}

} // namespace
