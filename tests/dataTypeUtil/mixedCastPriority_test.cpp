/*
 * Checks the lowest floating-point precision in which a cast between a floating and another type,
 * with slope and bias, still gives the right result. The first test asks for the priority
 * directly, with each row tried under strict and loose singles and halves. The second reaches the
 * same choice through the rule object, which first judges the input alone and then combines it
 * with the output.
 */
#include "dataTypeUtil/promotionSteps.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/fx1/fxp_util/scalar/mixedCastRule.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

using namespace DatatypeRules;

namespace {

constexpr fxpDataTypeProp signedInteger(int aWordLength) { return makeFixedPoint(true, aWordLength); }

struct Case {
    char const* name;
    fxpDataTypeProp in, out;
    // The adjustment is given apart from the slope: 1.0 leaves no product to round, while 1.5 or
    // 1.25 makes one.
    double slope, adjustment, bias;
    FloatPriority expected;
};

TEST(MixedCastPriority, IsTheLowestThatKeepsTheResult)
{
    using enum FloatPriority;
    // Halves are strict for the rows' expected values; the end of the loop body overrides this for
    // one check at a time.
    const TsScopedValue strictHalf(*TSFEAT_FxpUseStrictHalf, 1);
    for (Case const& row : {
             // Without a bias, s(32) may go to a single, but u(128) can exceed the largest one. A
             // bias has to be added exactly: s(25) has 24 bits beside its sign, as many as a
             // single, and s(26) has one too many. For halves the same border lies between s(12)
             // and s(13), at 11 bits. Slopes must be representable too: 2^16 is above 65504, 2^-20
             // is still a subnormal half, and 2^-26 would round to zero.
             Case{"long integer", signedInteger(32), kSingleType, 1.0, 1.0, 0.0, Single},
             {"128 bits without a sign", makeFixedPoint(false, 128), kSingleType, 1.0, 1.0, 0.0, Double},
             {"a bias beside 24 bits", signedInteger(25), kSingleType, 1.0, 1.0, 0.5, Single},
             {"a bias beside 25 bits", signedInteger(26), kSingleType, 1.0, 1.0, 0.5, Double},
             {"a bias that no single holds", kSingleType, signedInteger(8), 1.0, 1.0, 0.1, Double},
             {"a bias after a rounded product", kSingleType, signedInteger(8), 1.5, 1.5, 1.0, Double},
             {"the smallest slope of singles", kSingleType, signedInteger(8), 0x1p-126, 1.0, 0.0, Single},
             {"a slope below", kSingleType, signedInteger(8), 1e-40, 1.0, 0.0, Double},
             {"a slope above", kSingleType, signedInteger(8), 0x1p128, 1.0, 0.0, Double},

             {"a half decides alone", kHalfType, signedInteger(32), 1.0, 1.0, 0.0, Half},
             {"an integer doesn't", signedInteger(8), kSingleType, 1.0, 1.0, 0.0, Single},
             {"integer and half", signedInteger(8), kHalfType, 1.0, 1.0, 0.0, Half},
             {"boolean and half", kBooleanType, kHalfType, 1.0, 1.0, 0.0, Half},
             {"an integer above halves", makeFixedPoint(false, 16), kHalfType, 1.0, 1.0, 0.0, Single},
             {"a slope above halves", kHalfType, signedInteger(8), 0x1p16, 1.0, 0.0, Single},
             {"a subnormal slope", kHalfType, signedInteger(8), 0x1p-20, 1.0, 0.0, Half},
             {"a slope that vanishes", kHalfType, signedInteger(8), 0x1p-26, 1.0, 0.0, Single},
             {"half a last bit off", kHalfType, signedInteger(8), 0x1.4p-16 + 0x1p-26, 1.25, 0.0, Half},
             {"more than that off", kHalfType, signedInteger(8), 0x1.4p-16 + 0x1.8p-26, 1.25, 0.0, Single},
             {"half with a bias", kHalfType, signedInteger(8), 2.0, 1.0, 1.0, Half},
             {"half with a bias above halves", kHalfType, signedInteger(8), 2.0, 1.0, 70000.0, Single},
             {"half with a bias after a product", kHalfType, signedInteger(8), 1.5, 1.5, 1.0, Double},
             {"a bias beside 11 bits", signedInteger(12), kHalfType, 1.0, 1.0, 1.0, Half},
             {"a bias beside 12 bits", signedInteger(13), kHalfType, 1.0, 1.0, 1.0, Single},
         }) {
        const CastScaling loose = {row.slope, row.adjustment, row.bias, false};
        const CastScaling strict = {row.slope, row.adjustment, row.bias, true};
        EXPECT_EQ(mixedCastPriority(row.in, row.out, loose), row.expected) << row.name;
        // Strict singles cap the answer: a row that needs a double gets a single, and the others
        // stay as they are.
        EXPECT_EQ(mixedCastPriority(row.in, row.out, strict), row.expected == Double ? Single : row.expected)
            << row.name << ", strict single";

        // Declared after the checks above, which need strict halves, and inside the loop body, so
        // it ends with the row. Loose halves raise only the rows that expect a half.
        const TsScopedValue looseHalf(*TSFEAT_FxpUseStrictHalf, 0);
        EXPECT_EQ(mixedCastPriority(row.in, row.out, loose), row.expected == Half ? Single : row.expected)
            << row.name << ", loose half";
    }
}

TEST(MixedCastPriority, ServesTheRuleOfOneCast)
{
    using enum FloatPriority;
    constexpr auto kYes = FXP_DTRULE_FLOATPT_YES, kNo = FXP_DTRULE_FLOATPT_NO;
    const TsScopedValue strictHalf(*TSFEAT_FxpUseStrictHalf, 1);
    const struct {
        char const* name;
        fxpDataTypeProp in, out;
        bool strictSingle;
        // The input's result may already depend on the whole cast. For s(32) with bias 0.5, 31
        // bits beside the sign are too many for a single, so the input alone gives a double, or a
        // single if that is the cap; whether floating point is wanted comes only from the half on
        // the other side.
        FloatPromotion ofInput, ofCast;
    } cases[] = {
        {"a double", kDoubleType, signedInteger(8), true, {Double, kYes}, {Double, kYes}},
        {"a scaled double", makeType(FXP_MODE_SCALED_DOUBLE, true, 8), kHalfType, true, {Double, kYes}, {Double, kYes}},
        {"into a double", signedInteger(8), kDoubleType, false, {Half, kNo}, {Double, kYes}},
        {"into a half", signedInteger(8), kHalfType, false, {Half, kNo}, {Half, kYes}},
        {"a long word's bias", makeFixedPoint(true, 32, 0, 1.0, 0.5), kHalfType, false, {Double, kNo}, {Double, kYes}},
        {"the same, strictly", makeFixedPoint(true, 32, 0, 1.0, 0.5), kHalfType, true, {Single, kNo}, {Single, kYes}},
    };
    for (auto const& row : cases) {
        // The output type comes before the input type here, the reverse of the order in the table.
        const auto rule = makeFloatingPointPromotionMixedCastRule({row.out, row.in, false, row.strictSingle});
        const FloatPromotion in = rule->resultForType(nullptr, row.in);
        EXPECT_EQ(in, row.ofInput) << row.name;
        // The input's result is passed on as the first operand, and the output's is worked out by
        // the same rule object, without a client in either step.
        EXPECT_EQ(rule->combineResults(nullptr, in, rule->resultForType(nullptr, row.out)), row.ofCast) << row.name;
    }
    // A double exceeds singles by its mode alone: slope, adjustment and bias are neutral here.
    EXPECT_TRUE(typeExceedsSingle(kDoubleType, 1.0, 1.0, 0.0));
}

} // namespace
