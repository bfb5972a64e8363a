/*
 * Checks how the floating-point type of an operation is found from its operands. Each operand
 * yields a priority (half, single or double) and whether floating point is wanted at all; pairs of
 * these are then combined, once for a common type and once for an operation. The client supplies
 * the two settings that matter: its rule for halves and whether it computes in them strictly. The
 * last test checks the choice for a product or quotient of three types.
 */
#include <ktvarnex/dataTypeUtil/floatPromotion.h>

#include "dataTypeUtil/promotionSteps.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <utility>

using namespace DatatypeRules;

namespace {

constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8), kInt32 = makeFixedPoint(true, 32);
constexpr fxpDataTypeProp kScaledInt8 = makeType(FXP_MODE_SCALED_DOUBLE, true, 8);

struct HalfClient final : FxpIdleClient {
    HalfClient(int aRule, bool aStrictHalf)
        : FxpIdleClient(fxpProdHardware()), fRule(CustomFloatOutputTypeRule(aRule)), fStrictHalf(aStrictHalf)
    {
    }
    // These two overrides are what sets one client apart from another; the hardware is
    // default-constructed and the same for each.
    CustomFloatOutputTypeRule getCustomFloatOutputTypeRule() const override { return fRule; }
    bool getSupportStrictHalf() const override { return fStrictHalf; }
    HalfClient* clone() const override { return new HalfClient(*this); }

    const CustomFloatOutputTypeRule fRule;
    const bool fStrictHalf;
};

} // namespace

TEST(FloatPromotion, KnowsWhatHalfPrecisionHolds)
{
    // Halves with altered lengths show that the word length counts as well as the mode: 17 bits
    // exceed a half, 12 don't.
    fxpDataTypeProp longHalf = kHalfType, shortHalf = kHalfType;
    longHalf.wordLength = 17;
    shortHalf.wordLength = 12;
    struct {
        char const* name;
        fxpDataTypeProp type;
        // The largest half is 65504. So s(16), up to 32767, fits although a half can't hold all
        // its values exactly, while s16e1 reaches 65534 and doesn't. With a bias of 65000, eight
        // bits end at 65127 and fit; with 65500 they end at 65627. Range isn't the only test:
        // u16e-8 stays below 256 and still exceeds.
        bool exceeds;
    } const cases[] = {
        {"boolean", kBooleanType, false},
        {"half", kHalfType, false},
        {"half of 17 bits", longHalf, true},
        {"half of 12 bits", shortHalf, false},
        {"single", kSingleType, true},
        {"scaled double", kScaledInt8, true},
        {"s16", makeFixedPoint(true, 16), false},
        {"s16e1", makeFixedPoint(true, 16, 1), true},
        {"u16", makeFixedPoint(false, 16), true},
        {"u16e-8", makeFixedPoint(false, 16, -8), true},
        {"s8e8", makeFixedPoint(true, 8, 8), false},
        {"s8e8, slope 1.99", makeFixedPoint(true, 8, 8, 1.99), false}, // 64699
        {"u15, slope 1.999", makeFixedPoint(false, 15, 0, 1.9999), true},
        {"s8+65000", makeFixedPoint(true, 8, 0, 1.0, 65000.0), false},
        {"s8+65500", makeFixedPoint(true, 8, 0, 1.0, 65500.0), true},
        {"s8-65500", makeFixedPoint(true, 8, 0, 1.0, -65500.0), true},
    };
    for (auto const& [name, type, exceeds] : cases) EXPECT_EQ(typeExceedsHalf(type), exceeds) << name;
}

TEST(FloatPromotion, CombinesTwoTypes)
{
    using enum FloatPriority;
    constexpr auto kYes = FXP_DTRULE_FLOATPT_YES, kNo = FXP_DTRULE_FLOATPT_NO;
    struct {
        char const* name;
        fxpDataTypeProp first, second;
        int rule;
        bool strictHalf;
        // The common type ignores whether halves are strict, but an operation doesn't: with loose
        // halves it rises to single, even where no operand wants floating point. A scaled double
        // counts as fixed point for the common type and as a double for the operation.
        FloatPromotion common, operation;
    } const cases[] = {
        {"fixed", kInt8, kInt8, 2, true, {Half, kNo}, {Half, kNo}},
        {"fixed, loose half", kInt8, kInt8, 2, false, {Half, kNo}, {Single, kNo}},
        {"fixed and single", kInt8, kSingleType, 2, true, {Single, kYes}, {Single, kYes}},
        {"double and single", kDoubleType, kSingleType, 2, true, {Double, kYes}, {Double, kYes}},
        {"scaled double", kScaledInt8, kInt8, 1, true, {Half, kNo}, {Double, kYes}},
        {"half", kHalfType, kInt32, 2, true, {Half, kYes}, {Half, kYes}},
        {"half, loose", kHalfType, kInt32, 2, false, {Half, kYes}, {Single, kYes}},
        {"half where singles are wanted", kHalfType, kInt8, 0, true, {Single, kYes}, {Single, kYes}},
        {"half by range, narrow", kHalfType, kInt8, 1, true, {Half, kYes}, {Half, kYes}},
        {"half by range, wide", kHalfType, kInt32, 1, true, {Single, kYes}, {Single, kYes}},
    };
    for (auto const& row : cases) {
        const HalfClient client(row.rule, row.strictHalf);
        // Both orders must agree, since the result may not depend on which operand comes first.
        for (auto const& [first, second] : {std::pair(row.first, row.second), std::pair(row.second, row.first)}) {
            EXPECT_EQ(combine(promotionOf(&client, first), promotionOf(&client, second)), row.common) << row.name;
            EXPECT_EQ(combineForOperation(&client, operationPromotionOf(&client, first),
                                          operationPromotionOf(&client, second)),
                      row.operation)
                << row.name;
        }
    }
    // A fixed-point type needs no client: it asks for the lowest priority and doesn't want
    // floating point.
    EXPECT_EQ(promotionOf(nullptr, kInt32), (FloatPromotion{Half, kNo}));
}

TEST(FloatPromotion, ChoosesTheTypeOfMixedProducts)
{
    struct {
        char const* name;
        std::array<fxpDataTypeProp, 3> types;
        int rule;
        bool strictHalf;
        // A single has 24 significant bits, too few for s(32), so the product moves up to double
        // unless singles are strict. In the last row two steps follow each other: s(32) is beyond
        // the range of halves, which raises the half to a single, and then beyond the precision of
        // singles, which raises that to a double.
        fxpDataTypeProp expected, strictSingle;
    } const cases[] = {
        {"single holds all", {kSingleType, kHalfType, kInt8}, 2, true, kSingleType, kSingleType},
        {"single and wide", {kSingleType, kHalfType, kInt32}, 2, true, kDoubleType, kSingleType},
        {"double", {kDoubleType, kHalfType, kInt8}, 2, true, kDoubleType, kDoubleType},
        {"scaled double", {kScaledInt8, kSingleType, kInt8}, 2, true, kDoubleType, kDoubleType},
        {"half", {kHalfType, kHalfType, kInt32}, 2, true, kHalfType, kHalfType},
        {"half, loose", {kHalfType, kHalfType, kInt32}, 2, false, kSingleType, kSingleType},
        {"half by range, narrow", {kHalfType, kInt8, kInt8}, 1, true, kHalfType, kHalfType},
        {"half by range, wide", {kHalfType, kInt8, kInt32}, 1, true, kDoubleType, kSingleType},
    };
    for (auto const& row : cases)
        for (const bool isStrict : {false, true}) {
            const TsScopedValue strictSingle(*TSFEAT_StrictSingleMath, isStrict);
            const HalfClient client(row.rule, row.strictHalf);
            // The indices start sorted, as next_permutation must begin with the first order to
            // reach all six before it reports that none is left.
            std::array order = {0, 1, 2};
            do {
                const auto type = getMixedFloatMulDivOperationType(&client, row.types[order[0]], row.types[order[1]],
                                                                   row.types[order[2]]);
                EXPECT_TRUE(sameType(type, isStrict ? row.strictSingle : row.expected)) << row.name << isStrict;
            } while (std::ranges::next_permutation(order).found);
        }
}
