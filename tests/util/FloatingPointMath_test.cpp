/*
 * Checks conversions to and from half precision at subnormals, infinity, NaN and rounding limits.
 */
#include <ktvarnex/util/FloatingPointMath.h>

#include <gtest/gtest.h>

#include <cmath>

using namespace FloatingPointMath;

TEST(FloatingPointMath, ConvertsBothWidthsDirectly)
{
    EXPECT_EQ(half2single(0x0001), 0x1p-24f);
    EXPECT_EQ(half2double(0x83FF), -1023 * 0x1p-24);
    EXPECT_EQ(half2double(0xFC00), -HUGE_VAL);
    // 65504 is the largest finite half, so 65520 is the midpoint to 65536 and rounds to infinity.
    EXPECT_EQ(single2half(65519.99f), 0x7BFF);
    EXPECT_EQ(single2half(65520.0f), 0x7C00);
    EXPECT_EQ(single2half(-std::nanf("1")), 0xFE00);
    EXPECT_EQ(double2half(1 + 0x1p-11 + 0x1p-40), 0x3C01); // a detour through single would end at 0x3C00
}
