/*
 * Checks that stored integers and scaled doubles become half or single precision values, with a
 * rounding at each step where the steps are not exact.
 */
#include "castKernels/floatElements.h"

#include "fx1/fxp_util/scalar/calcType.h"
#include "ownNames.h"

#include <gtest/gtest.h>

namespace {

TEST(FloatElements, BecomeRealWorldValuesStepByStep)
{
    const auto toHalf = [](Int128 aStored, fxpDataTypeProp const& aType) {
        return asDouble(convertStored<half_t>(aStored, aType));
    };
    // The slope is 1.5 * 2 = 3, so -5 becomes -15, and the bias of 10 brings it back to -5.
    EXPECT_EQ(toHalf(-5, makeFixedPoint(true, 8, 1, 1.5, 10.0)), -5.0);
    // 2049 rounds to 2048, and so does 2048 + 1, whereas the exact sum 2050 would fit a half.
    EXPECT_EQ(toHalf(2049, makeFixedPoint(true, 16, 0, 1.0, 1.0)), 2048.0); // a tie, twice
    EXPECT_EQ(toHalf(Int128(-1) << 64, makeFixedPoint(true, 128, -60)), -16.0);
    EXPECT_EQ(convertStored<float>(-5, makeFixedPoint(true, 8, 1, 1.5, 10.0)), -5.0f);
    EXPECT_EQ(convertStored<float>(16777217, makeFixedPoint(true, 32, 0, 1.0, 1.0)), 16777216.0f);
    // The lower word rounds up to a half of the upper one's last bit.
    EXPECT_EQ(convertStored<float>((Int128(16777215) << 64) + (Int128(1) << 63) - 1024, makeFixedPoint(true, 128)),
              0x1p88f);
    EXPECT_EQ(convertStored<float>(Integer(-3) << 190, makeFixedPoint(true, 200, -191)), -1.5f);

    EXPECT_EQ(asDouble(convertDoubleToHalfValue(3.0, makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 1, 1.5, 1.0))), 10.0);
    EXPECT_EQ(asDouble(convertDoubleToHalfValue(0.1, kDoubleType)), 0x1.998p-4);
}

} // namespace
