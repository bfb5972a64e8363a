/*
 * Checks the output types that the older product rules give, for the block rule and for four fi
 * rules. Inputs go into a product block, a rule types the block, and the outcome is compared as
 * text, so that types and errors fit in the same tables. The block tests cover the choice of
 * operands, the squaring of a single input, and the effect of target and override. The fi tests
 * run four rules over the same block and compare the four answers in a fixed order.
 */
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <ktvarnex/client/clients.h>

#include <gtest/gtest.h>

namespace RuleTest {
namespace {

std::string blockTypeOf(ProductBlock const& aBlock)
{
    return outcomeOf([&] { return aBlock.typeBy(ProductRuleLegacyProductBlock::getInstance()); });
}

TEST(ProductRuleLegacyProductBlock, ChoosesItsOperandsByTheOperators)
{
    // The operands differ in width, sign and exponent, so that each combination has a text of its
    // own. The default target keeps odd widths such as 10, which lets the exact result show.
    constexpr fxpDataTypeProp a = s(10, -8), b = u(6, -1), c = s(20, 3), truth = kBooleanType;
    // A product adds widths and exponents: 10 + 6 = 16 and -8 - 1 = -9. A quotient subtracts
    // exponents: -8 + 1 = -7 for a over b, -1 + 8 = 7 for b over a. The reciprocal fits a
    // numerator of one held in ten signed bits, where e-8 is the finest exponent that reaches one,
    // so -8 + 8 = 0.
    const std::string aTimesB = "s16 e-9", aOverB = "s10 e-7", bOverA = "s10 e7", overA = "s10 e0";
    // The first two operands left after skipping and swapping decide the type, so an unknown third
    // input does no harm while an unknown second one makes the result unknown. Two slopes of 1.5
    // multiply to 2.25, which is normalized to 1.125 with exponent 1, and the biases do not reach
    // the result. The 130-bit quotient loses two low bits, hence e2, and 65 + 64 = 129 bits is one
    // too many for a product.
    const struct {
        std::vector<Signal> inputs;
        std::string expected;
        boost::tribool needsReorder = boost::indeterminate;
    } cases[] = {
        {{}, "unknown"},
        {{in(a, kOver)}, overA, true},
        {{in(a, kOver), in(b, kTimes)}, bOverA},
        {{in(a, kOver), in(kUnknown, kTimes)}, "unknown"},
        {{in(a, kOver), in(kUnknown, kTimes)}, overA, false},
        {{in(a, kOver), in(b, kOver)}, overA},
        {{in(a, kTimes), in(b, kOver)}, aOverB},
        {{in(a, kTimes), in(b, kOver)}, bOverA, true},
        {{in(a, kTimes), in(b, kNoOperator)}, aOverB},
        {{in(a, kNoOperator), in(b, kNoOperator)}, bOverA},
        {{in(a, kNoOperator), in(b, kTimes)}, aTimesB},
        {{in(a, kTimes), in(b, kTimes), in(kUnknown, kTimes)}, aTimesB},
        {{in(a, kTimes), in(kUnknown, kTimes), in(b, kTimes)}, "unknown"},
        {{in(kUnknown, kTimes), in(a, kTimes)}, "unknown"},
        // Boolean-like inputs are skipped, unless an input divides.
        {{in(truth, kTimes), in(a, kTimes), in(u(1), kTimes), in(b, kTimes), in(c, kTimes)}, aTimesB},
        {{in(truth, kTimes), in(a, kTimes), in(b, kTimes), in(c, kOver)}, textOf(a)},
        {{in(truth, kTimes), in(u(1), kTimes), in(c, kTimes)}, textOf(c)},
        {{in(truth, kTimes), in(truth, kTimes)}, "u2 e0"},
        {{in(a, kTimes), in(kSingleType, kTimes)}, textOf(kSingleType)},
        {{in(s(8, 0, 1.5, 2.0), kTimes), in(s(8, 0, 1.5, 3.0), kTimes)}, textOf(s(16, 1, 1.125))},
        // A quotient of more than 128 bits keeps the most significant ones; a product of that length is an error.
        {{in(s(130), kTimes), in(s(8), kOver)}, "s128 e2"},
        {{in(s(64), kTimes), in(s(64), kTimes)}, "s128 e0"},
        {{in(s(65), kTimes), in(s(64), kTimes)}, "TessarilFixedPoint:util:IllegalFixedPointDataType_too_many_bits()"},
    };
    for (auto const& row : cases) {
        ProductBlock block(row.inputs);
        // An indeterminate flag leaves the order to the block. The flag has to be set before the
        // type is asked for, since it changes which operand divides.
        block.needsReorder = row.needsReorder;
        EXPECT_EQ(blockTypeOf(block), row.expected) << "row " << &row - cases;
    }
}

// A lone multiplied input stands for a product over its elements, so its type is multiplied by
// itself: s10 e-2 becomes s20 e-4. It counts as a scalar when its known dimensions are all one and
// the composite width is 0 or 1; an unknown dimension is treated as possibly larger.
TEST(ProductRuleLegacyProductBlock, SquaresTheTypeOfASingleInputUnlessItIsAScalar)
{
    const struct {
        fxpDataTypeProp type;
        SignalDimensions dimensions;
        unsigned long width;
        fxpDataTypeProp expected;
    } cases[] = {
        {s(10, -2), {1, 1}, 1, s(10, -2)}, {s(10, -2), {1}, 0, s(10, -2)},           {s(10, -2), {1}, 4, s(20, -4)},
        {s(10, -2), {1, 3}, 1, s(20, -4)}, {s(10, -2), {boost::none}, 1, s(20, -4)}, {kSingleType, {3}, 3, kSingleType},
    };
    for (auto const& row : cases) {
        ProductBlock block({in(row.type, kTimes, row.dimensions)});
        block.compositeWidth = row.width;
        EXPECT_EQ(blockTypeOf(block), textOf(row.expected)) << "row " << &row - cases;
    }
}

TEST(ProductRuleLegacyProductBlock, FollowsTheTargetAndTheOverride)
{
    // The exact product needs 20 bits and goes into s32, the quotient keeps the 10 bits of its
    // numerator and goes into s16. For the reciprocal, one fits into u8 at e-7 at the finest, and
    // the divisor has exponent 0.
    const ProductBlock product({in(s(10), kTimes), in(s(10), kTimes)}, micro32());
    const ProductBlock quotient({in(s(10), kTimes), in(s(10), kOver)}, micro32());
    const ProductBlock reciprocal({in(u(8), kOver)}, micro32());
    const auto types = [&] {
        return std::vector{blockTypeOf(product), blockTypeOf(quotient), blockTypeOf(reciprocal)};
    };
    const auto changeAll = [&](auto aChange) {
        // The blocks are const, but the attributes they point to are not, so a change made here is
        // seen by the next call of types. The steps below therefore build on each other and must
        // keep their order.
        for (ProductBlock const* const block : {&product, &quotient, &reciprocal}) aChange(*block->common);
    };
    using Texts = std::vector<std::string>;
    EXPECT_EQ(types(), (Texts{"s32 e0", "s16 e0", "u8 e-7"}));

    changeAll([](auto& aCommon) {
        aCommon.setDTOSettings(FixPtDataTypeOverride::ScaledDoubles, FixPtDataTypeOverrideAppliesTo::NumericTypes);
        aCommon.setClient(&getNullClient());
    });
    EXPECT_EQ(types(), (Texts{"s32 e0 mode 1", "s16 e0 mode 1", "u8 e-7 mode 1"})) << "the host is the target";

    // Without a client the target is unknown, so product and quotient are refused. The reciprocal
    // still gets its type, though without the override mode.
    changeAll([](auto& aCommon) { aCommon.setClient(std::shared_ptr<VarnexClientInterface>()); });
    EXPECT_EQ(types(), (Texts{"refused", "refused", "u8 e-7"}));
}

/// The answers of the four rules: full precision, keep LSB, keep MSB, specify precision.
std::vector<std::string> fiTypesOf(ProductBlock const& aBlock)
{
    // The expected lists below follow the order of this array, so a rule inserted or moved here
    // changes the meaning of every table row.
    const std::shared_ptr<ProductRuleBase> rules[] = {
        ProductRuleLegacyFullPrecisionFiElementwiseReal::getInstance(),
        ProductRuleLegacyKeepLSBFiElementwiseReal::getInstance(),
        ProductRuleLegacyKeepMSBFiElementwiseReal::getInstance(),
        ProductRuleLegacySpecifyPrecisionFiElementwiseReal::getInstance(),
    };
    std::vector<std::string> types;
    // Each rule gets its own call of outcomeOf, so that an error in one of them becomes text and
    // the others still answer.
    for (auto const& rule : rules) types.push_back(outcomeOf([&] { return aBlock.typeBy(rule); }));
    return types;
}

TEST(ProductRuleLegacyFi, MultipliesInAllFourModes)
{
    const std::string single = textOf(kSingleType), twice = textOf(kDoubleType);
    const std::string boolean = "fixed:fi:unsupportedBooleanMath", half = "fixed:fi:unsupportedFloat16Math",
                      mixed = "fixed:fi:unsupportedFiMixedMath",
                      slope = "fixed:fi:mathModeSlopeBiasNotDefined(Product)";
    // For u8 e-4 times s16 e-8 the full product is s24 e-12. Keeping the LSB holds e-12 in 10
    // bits, keeping the MSB raises the exponent by 24 - 10 = 14 to e2. Exponents must fit an int:
    // twice 2^30 is refused, and 2147483647 survives until keeping the MSB would add 6. Specifying
    // the precision avoids this arithmetic and also accepts mixed types, halves, booleans, slopes
    // and biases.
    const struct {
        SignalType first, second;
        std::vector<std::string> expected;
        FixedOpFloatingYields policy = FixedOpFloatingYields::FloatingPoint;
    } cases[] = {
        {u(8, -4), s(16, -8), {"s24 e-12", "s10 e-12", "s10 e2", "s10 e-3"}},
        {u(4), u(3), {"u7 e0", "u10 e0", "u10 e-3", "u10 e-3"}},
        {s(300), u(200), {"s500 e0", "s10 e0", "s10 e490", "s10 e-3"}},
        {s(8, 1 << 30), s(8, 1 << 30), {"refused", "refused", "refused", "s10 e-3"}},
        {s(8, 2147483647), s(8), {"s16 e2147483647", "s10 e2147483647", "refused", "s10 e-3"}},
        {s(8), scaledDouble(s(8)), {"s16 e0 mode 1", "s10 e0 mode 1", "s10 e6 mode 1", "s10 e-3 mode 1"}},
        {kSingleType, kSingleType, {single, single, single, single}},
        {s(8), kUnknown, {"unknown", "unknown", "unknown", "unknown"}},
        {kDoubleType, kSingleType, {mixed, mixed, mixed, single}},
        {kSingleType, kDoubleType, {mixed, mixed, mixed, single}, FixedOpFloatingYields::FixedPoint},
        {u(8), kDoubleType, {mixed, mixed, mixed, twice}},
        {kDoubleType, u(8), {mixed, mixed, mixed, "u10 e-3"}, FixedOpFloatingYields::FixedPoint},
        {kHalfType, kBooleanType, {boolean, boolean, boolean, textOf(kHalfType)}},
        {kDoubleType, kHalfType, {half, half, half, twice}},
        {u(8), u(8, 0, 1.5), {slope, slope, slope, "u10 e-3"}},
        {s(8, 0, 1.0, 2.0), u(8), {slope, slope, slope, "s10 e-3"}},
    };
    for (auto const& row : cases) {
        ProductBlock block({in(row.first, kTimes), in(row.second, kTimes)});
        // Width and exponent come from the archetype, but its sign does not: two unsigned inputs
        // give u10 although the archetype is signed.
        block.archetype = s(10, -3);
        block.common->setFixedOpFloatingYields(row.policy);
        EXPECT_EQ(fiTypesOf(block), row.expected) << "row " << &row - cases;
    }
}

TEST(ProductRuleLegacyFi, CopesWithoutAnArchetypeOrASecondInput)
{
    // Without an archetype, keeping the LSB or MSB falls back to the full 8 + 8 = 16 bits.
    // Specifying the precision has nothing to fall back on and stays unknown.
    EXPECT_EQ(fiTypesOf(ProductBlock({in(s(8), kTimes), in(s(8), kTimes)})),
              (std::vector<std::string>{"s16 e0", "s16 e0", "s16 e0", "unknown"}));
    ProductBlock alone({in(s(8), kTimes)});
    alone.archetype = s(10);
    // A single input leaves the type unknown in all four modes, even with an archetype at hand.
    EXPECT_EQ(fiTypesOf(alone), std::vector<std::string>(4, "unknown"));
}

} // namespace
} // namespace RuleTest
