/*
 * Checks how a cast between floating and fixed point is planned and then carried out. Building the
 * cast from an output and an input type settles whether it multiplies or divides, with which net
 * slope and bias, and in which floating format. Some tests read these choices back, while others
 * run a value through applyCastRealization, where the stored integer stands as a floating number.
 * The strict-half switch is set before the casts it affects are built and stays set until the test
 * ends.
 */
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "ownNames.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8);

// A stored integer q stands for q * aSlopeAdjustment * 2^aExponent + aBias, so int16(2, 1.5, 3.0)
// stands for 6q + 3.
constexpr fxpDataTypeProp int16(int aExponent, double aSlopeAdjustment = 1.0, double aBias = 0.0)
{
    return makeFixedPoint(true, 16, aExponent, aSlopeAdjustment, aBias);
}

// Where `divides` is true, `slope` is the divisor and the bias is added before dividing. Otherwise
// the bias is added after multiplying. So (u - 3) / 6 is either {true, 6, -3} or {false, 1/6,
// -0.5}.
struct Approach {
    bool divides;
    double slope;
    double bias;
    fxpModeDataType calculation;
};

void expectApproach(CastMixFloatFixptRealization const& aCast, Approach const& aExpected)
{
    EXPECT_EQ(aCast.UseDivApproach(), aExpected.divides);
    EXPECT_EQ(aCast.ApproachNetSlope(), aExpected.slope);
    EXPECT_EQ(aCast.ApproachNetBias(), aExpected.bias);
    EXPECT_EQ(aCast.pFxpDtpCalc()->mode, aExpected.calculation);
}

TEST(CastMixFloatFixptRealization, DividesWhereTheNetSlopeLeavesTheFormat)
{
    constexpr auto kDouble = FXP_MODE_DOUBLE, kSingle = FXP_MODE_SINGLE, kHalf = FXP_MODE_HALF;
    const fxpDataTypeProp scaledDouble = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 600);
    // A double reaches 2^1023, a single 2^127 and a half 2^15. One power further, the plan divides
    // by the reciprocal, which is still exact as a subnormal number. Loose math moves to a wider
    // format instead. For 2^200 in strict single the reciprocal would vanish too, so that row
    // keeps multiplying.
    struct {
        char const* name;
        fxpDataTypeProp out, in;
        Approach loose, strict; ///< without and with strict single and half math
    } const cases[] = {
        {"double", int16(-10), kDoubleType, {false, 0x1p10, 0, kDouble}, {false, 0x1p10, 0, kDouble}},
        {"double, 1023", int16(-1023), kDoubleType, {false, 0x1p1023, 0, kDouble}, {false, 0x1p1023, 0, kDouble}},
        {"double, 1024", int16(-1024), kDoubleType, {true, 0x1p-1024, 0, kDouble}, {true, 0x1p-1024, 0, kDouble}},
        {"scaled double", int16(-424), scaledDouble, {true, 0x1p-1024, 0, kDouble}, {true, 0x1p-1024, 0, kDouble}},
        {"single, 126", int16(-126), kSingleType, {false, 0x1p126, 0, kSingle}, {false, 0x1p126, 0, kSingle}},
        {"single, 130", int16(-130), kSingleType, {false, 0x1p130, 0, kDouble}, {true, 0x1p-130, 0, kSingle}},
        {"half, 15", int16(-15), kHalfType, {false, 0x1p15, 0, kSingle}, {false, 0x1p15, 0, kHalf}},
        {"half, 16", int16(-16), kHalfType, {false, 0x1p16, 0, kSingle}, {true, 0x1p-16, 0, kHalf}},
        {"into single", kSingleType, int16(200), {false, 0x1p200, 0, kDouble}, {false, 0x1p200, 0, kSingle}},
        {"boolean", kHalfType, kBooleanType, {false, 1, 0, kSingle}, {false, 1, 0, kHalf}},
        {"bias", int16(1, 1, 3), kSingleType, {false, 0.5, -1.5, kSingle}, {false, 0.5, -1.5, kSingle}},
    };
    for (auto const& row : cases)
        for (const bool isStrict : {false, true}) {
            SCOPED_TRACE(testing::Message() << row.name << ", strict " << isStrict);
            // Strict half comes from this switch, but strict single from the last constructor
            // argument, so both must follow isStrict.
            const TsScopedValue strictHalf(*TSFEAT_FxpUseStrictHalf, isStrict);
            const CastMixFloatFixptRealization cast(row.out, row.in, false, isStrict);
            expectApproach(cast, isStrict ? row.strict : row.loose);
            // This exponent describes the multiplying form even where the cast divides: the row
            // "double, 1024" gives 1024 although its divisor is 2^-1024.
            EXPECT_EQ(cast.getNormalNetFixedExponent(), row.in.fixedExponent - row.out.fixedExponent);
            EXPECT_TRUE(cast.ApproachNetSlopeIsExactPow2());
            EXPECT_TRUE(sameType(*cast.pFxpDtpYNet(), makeType(row.out.mode, isSigned(row.out), row.out.wordLength)));
        }
}

TEST(CastMixFloatFixptRealization, DividesByANicerSlopeUnlessTheClientMultiplies)
{
    const fxpDataTypeProp out = int16(2, 1.5, 3.0); // y = (u - 3) / 6
    // The third argument makes the client insist on multiplying. Dividing by 6 is exact, while 1/6
    // has to be rounded in binary.
    const CastMixFloatFixptRealization divides(out, kDoubleType, false, true);
    const CastMixFloatFixptRealization multiplies(out, kDoubleType, true, true);
    expectApproach(divides, {true, 6.0, -3.0, FXP_MODE_DOUBLE});
    expectApproach(multiplies, {false, 1.0 / 1.5 / 4.0, -0.5, FXP_MODE_DOUBLE});
    // The net slope 1/6 is split as 4/3 * 2^-3.
    EXPECT_EQ(multiplies.ApproachNetSlopeAdjustment(), 2.0 / 1.5); // brought into [1, 2)
    EXPECT_EQ(multiplies.ApproachNetFixedExponent(), -3);
    EXPECT_EQ(divides.getNormalNetFixedExponent(), -3);
    EXPECT_EQ(applyCastRealization(33.0, divides), 5.0);

    // Both types have a slope adjustment, so dividing has no advantage.
    const fxpDataTypeProp sloped = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 0, 1.25);
    EXPECT_FALSE(CastMixFloatFixptRealization(out, sloped, false, true).UseDivApproach());
    // Here y = 6u + 3, so the multiplier is already the exact number and a division would need
    // 1/6.
    EXPECT_FALSE(CastMixFloatFixptRealization(kDoubleType, out, false, true).UseDivApproach());
}

TEST(CastMixFloatFixptRealization, KeepsZeroWhateverTheSlope)
{
    // In strict single 2^130 becomes infinite, and zero times infinity would be NaN. Zero must
    // still give zero, or just the bias.
    const CastMixFloatFixptRealization huge(kSingleType, int16(130), false, true);
    const CastMixFloatFixptRealization hugeWithBias(kSingleType, int16(130, 1.0, 5.0), false, true);
    // Neither 2^1100 nor its reciprocal is a usable double, so zero would become NaN by
    // multiplying and by dividing alike.
    const CastMixFloatFixptRealization tiny(int16(-1100), kDoubleType, false, true);
    EXPECT_EQ(applyCastRealization(0.0f, huge), 0.0f);
    EXPECT_EQ(applyCastRealization(1.0f, huge), float(kInfinity));
    EXPECT_EQ(applyCastRealization(0.0f, hugeWithBias), 5.0f);
    EXPECT_EQ(applyCastRealization(0.0, tiny), 0.0);
    EXPECT_EQ(applyCastRealization(-1.0, tiny), -kInfinity);
    // Comparing with == can't tell -0.0 from 0.0, hence the look at the sign bit.
    EXPECT_TRUE(std::signbit(applyCastRealization(-0.0, tiny)));
    EXPECT_TRUE(std::signbit(applyCastRealization(-0.0f, huge)));
}

TEST(CastMixFloatFixptRealization, RoundsEachStepInItsOwnFormat)
{
    // 3 * 16777215 is 50331645, and singles lie 4 apart there.
    const CastMixFloatFixptRealization biased(kSingleType, int16(1, 1.5, 1.0), false, true);
    // The product rounds to 50331644, and adding 1 rounds back to the same number. A single
    // rounding at the end would meet a tie at 50331646 and give 50331648.
    EXPECT_EQ(applyCastRealization(16777215.0f, biased), 50331644.0f);
    EXPECT_EQ(applyCastRealization(16777215.0, biased), 50331646.0);

    // Must precede the casts below, which are built as temporaries inside the checks. In the last
    // one 6141 rounds to 6140 and adding 1 leaves 6140, whereas one rounding of 6142 would give
    // 6144.
    const TsScopedValue strictHalf(*TSFEAT_FxpUseStrictHalf, 1);
    const half_t one = toCalc<half_t>(1.0), odd = toCalc<half_t>(2047.0);
    EXPECT_EQ(asDouble(applyCastRealization(one, {int16(0, 1.5), kHalfType, false, true})),
              0x555p-11); // 2/3 in 11 bits
    // 3 * 2047 is 6141, and halves lie 4 apart there.
    EXPECT_EQ(asDouble(applyCastRealization(odd, {kHalfType, int16(1, 1.5, 1.0), false, true})), 6140.0);
}

TEST(CastMixFloatFixptRealization, NetTypesKeepTheInputOnlyWhenNothingIsScaled)
{
    const fxpDataTypeProp scaled = int16(3, 1.5, 24.0);
    const auto netInput = [](fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType) {
        fxpDataTypeProp in, out;
        fxpCastGetNetNominalDatatypes(&in, &out, &aOutType, &aInType);
        return in;
    };
    // Equal scaling on both sides cancels out, which leaves the plain 16-bit integer.
    EXPECT_TRUE(sameType(netInput(scaled, scaled), int16(0)));
    EXPECT_TRUE(sameType(netInput(kInt8, kSingleType), kSingleType));
    EXPECT_TRUE(sameType(netInput(scaled, kSingleType), // 1/12, -2
                         makeType(FXP_MODE_SCALED_DOUBLE, true, 32, -4, 2.0 / 1.5, -2.0)));
    // A boolean input counts as an unsigned 8-bit integer, and halving for the output's exponent
    // gives the -1.
    EXPECT_TRUE(sameType(netInput(int16(1), kBooleanType), makeFixedPoint(false, 8, -1)));
}

} // namespace
