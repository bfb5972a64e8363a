#include <ktvarnex/type_basic/ScalingBase.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <limits>
#include <sstream>

namespace VARNEX {
namespace {

using Fraction = ScalingBase::Fraction;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Scaling, HoldsItsSlopeNormalised)
{
    const struct {
        NormalizedScaling scaling;
        double slopeAdjustment;
        int fixedExponent;
    } kCases[] = {
        {{3.0, 0, 0.0}, 1.5, 1},
        {{0.3, -4, 0.0}, 1.2, -6},
        {{0x1p-1060, 0, 0.0}, 1.0, -1060},
        {{-2.0, 5, 0.0}, -2.0, 5}, // a negative slope adjustment is not normalized
        {{kInfinity, 5, 0.0}, kInfinity, 5},
        {{0.375, 0.0}, 1.5, -2},
        {{-3.0, 0.0}, -1.5, 1}, // a total slope is split whatever its sign
    };
    for (const auto& [scaling, slopeAdjustment, fixedExponent] : kCases) {
        EXPECT_EQ(scaling.SlopeAdjustmentFactor(), slopeAdjustment) << scaling;
        EXPECT_EQ(scaling.FixedExponent(), fixedExponent) << scaling;
    }
}

TEST(Scaling, KnowsItsSlopesAsFractions)
{
    const NormalizedScaling both(1.5, -3, 7.0);
    EXPECT_EQ(both.SlopeAdjustRationalApproximation(), Fraction(3, 2));
    EXPECT_EQ(both.TotalSlopeRationalApproximation(), Fraction(3, 16));
    EXPECT_TRUE(both.slopeSupportsRationalApproximation());

    EXPECT_EQ(NormalizedScaling(0x1p63, 0.0).TotalSlopeRationalApproximation(), Fraction(1ull << 63, 1));
    for (const int exponent : {64, -64, 1100, -1100}) { // just beyond 64 bits, and beyond a double
        const NormalizedScaling one(1.0, exponent, 0.0);
        EXPECT_FALSE(one.slopeSupportsRationalApproximation()) << exponent;
        const NormalizedScaling copy = one;
        EXPECT_FALSE(copy.TotalSlopeRationalApproximation()) << exponent;
        EXPECT_EQ(copy.SlopeAdjustRationalApproximation(), Fraction(1, 1)) << exponent;
    }
}

TEST(Scaling, OfATypeIsItsSlopeAndBiasAlone)
{
    const NormalizedScaling scaling(makeFixedPoint(true, 16, -3, 1.25, 0.1));
    EXPECT_TRUE(scaling == NormalizedScaling(makeType(FXP_MODE_SCALED_DOUBLE, false, 8, -3, 1.25, 0.1)));
    EXPECT_FALSE(scaling == NormalizedScaling(1.25, -3, 0.2));
    EXPECT_FALSE(scaling == NormalizedScaling(1.25, -2, 0.1));
    EXPECT_FALSE(scaling == NormalizedScaling(1.5, -3, 0.1));

    std::ostringstream text;
    text << scaling;
    EXPECT_EQ(text.str(), "Normalized Scaling:\nSlope Adjust: 1.25\nFixed Exponent: -3\nBias: 0.10000000000000001\n");
}

TEST(Scaling, IsABinaryPointWithoutSlopeAdjustmentAndBias)
{
    EXPECT_TRUE(NormalizedScaling(4.0, -3, -0.0).isBinaryPoint());
    EXPECT_FALSE(NormalizedScaling(3.0, 0, 0.0).isBinaryPoint());
    EXPECT_FALSE(NormalizedScaling(1.0, 0, std::numeric_limits<double>::quiet_NaN()).isBinaryPoint());
}

} // namespace
} // namespace VARNEX
