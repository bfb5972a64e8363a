/*
 * Checks four full-precision rules for sums and four for products, first against tables of exact
 * type texts, then against thousands of random inputs. Inputs and hardware go into a sum or a
 * ProductBlock, a rule picked by its index works out the type, and the answer is mostly compared
 * as text. The index carries the meaning, so the order in rulesOf and the columns of the tables
 * must change together. A sum keeps its results once computed, which is why the tables build a
 * fresh one for each rule.
 */
#include "UnifiedDatatypeRules/ruleInputs.h"
#include "platform/brokenInvariant.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleFullPrecisionFactory.h>
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleFullPrecisionFactory.h>

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>

using namespace RuleTest;

namespace {

/// The order of the four rules in all tables: range and then precision, each limited by hardware and then by inputs.
template <class Factory> auto rulesOf()
{
    return std::array{Factory::getTSFullPrecision_KeepRange_HWLimited(),
                      Factory::getTSFullPrecision_KeepRange_InputLimited(),
                      Factory::getTSFullPrecision_KeepPrecision_HWLimited(),
                      Factory::getTSFullPrecision_KeepPrecision_InputLimited()};
}
auto sumRules() { return rulesOf<SumRuleFullPrecisionFactory>(); }
auto productRules() { return rulesOf<ProductRuleFullPrecisionFactory>(); }

struct RuleCase {
    std::vector<Signal> inputs;
    fxpProdHardware hardware;
    std::array<char const*, 4> expected;
};

std::string productOutcome(ProductBlock const& aBlock, std::size_t aRule = 0)
{
    return outcomeOf([&] { return aBlock.typeBy(productRules()[aRule]); });
}

} // namespace

TEST(FullPrecisionRules, TypeSumsForAMicroprocessorAndAnAsic)
{
    // Two s16 words need 17 bits. The asic takes s17 and the microprocessor widens to s32, while a
    // rule limited to the inputs' 16 bits either raises the exponent from -4 to -3 to keep the
    // range or stays at -4 and gives up the top bit. The 2 by 3 input is summed over its six
    // elements, which takes three more bits, hence e3 within 32 bits.
    const Signal word = in(s(16, -4), kPlus), wide = in(u(128, 0, 1.0, 3), kPlus);
    const RuleCase kCases[] = {
        {{word, word}, micro32(), {"s32 e-4", "s16 e-3", "s32 e-4", "s16 e-4"}},
        {{word, word}, asic(), {"s17 e-4", "s16 e-3", "s17 e-4", "s16 e-4"}},
        {{in(s(32), kPlus, {2, 3})}, micro32(), {"s32 e3", "s32 e3", "s32 e0", "s32 e0"}},
        {{wide, wide}, asic(), {"u128 e2 *1 +6", "u128 e2 *1 +6", "u128 e0 *1 +6", "u128 e0 *1 +6"}},
    };
    for (const auto& [inputs, hardware, expected] : kCases)
        for (std::size_t rule = 0; rule < 4; ++rule) {
            SumRuleInterface sum = sumOf(inputs, sumRules()[rule], hardware);
            EXPECT_EQ(accumulatorOf(sum), expected[rule]) << "rule " << rule;
            // The output is read without being computed, so asking for the accumulator must have
            // set it as well.
            EXPECT_EQ(describe(sum.getOutputType()), expected[rule]) << "rule " << rule;
        }
}

TEST(FullPrecisionRules, TypeProductsForAMicroprocessorAndAnAsic)
{
    // The exact product of two s12 e-4 words is s24 e-8; held to 12 bits with its range kept, it
    // loses 12 low bits and becomes e4. Dividing by u8 gives s20 e-12, but the third rule answers
    // with the dividend's own s12 e-4.
    const Signal word = in(s(12, -4), kTimes), divisor = in(u(8), kOver), wide = in(u(100), kTimes);
    const RuleCase kCases[] = {
        {{word, word}, micro32(), {"s32 e-8", "s12 e4", "s32 e-8", "s12 e-8"}},
        {{word, word}, asic(), {"s24 e-8", "s12 e4", "s24 e-8", "s12 e-8"}},
        {{word, divisor}, asic(), {"s20 e-12", "s12 e-4", "s12 e-4", "s12 e-12"}},
        {{wide, wide}, micro32(), {"u128 e73", "u100 e101", "u128 e0", "u100 e0"}},
    };
    for (const auto& [inputs, hardware, expected] : kCases)
        for (std::size_t rule = 0; rule < 4; ++rule)
            EXPECT_EQ(productOutcome(ProductBlock(inputs, hardware), rule), expected[rule]) << "rule " << rule;
}

TEST(FullPrecisionRules, ABiasedProductIsLeftToTheProductBlock)
{
    // Rule 1 holds an unbiased product to the length of its inputs, here 16 bits. The bias of 0.5
    // makes it answer as the legacy product block does, with 32.
    const ProductBlock block({in(s(16), kTimes), in(s(16, 0, 1.0, 0.5), kTimes)}, micro32());
    EXPECT_EQ(productOutcome(block, 1), describe(block.typeBy(ProductRuleLegacyProductBlock::getInstance())));
    EXPECT_EQ(block.typeBy(productRules()[1])->wordLength, 32) << "no limiter";
}

TEST(FullPrecisionRules, WaitForTypesKeepKnownResultsAndApplyTheOverride)
{
    SumRuleInterface sum = sumOf({in(s(8), kPlus), in(kUnknown, kNoOperator)}, sumRules()[0]);
    EXPECT_EQ(outputOf(sum), "unknown");
    EXPECT_EQ(accumulatorOf(sum), "unknown");
    // Filling in the second input makes the types known. The output set by hand then decides the
    // accumulator, u3, which survives both the clearing of the output and the override, while the
    // cleared output is computed anew as a double.
    sum.addInput(1, 2, s(8), kPlus, {1}, false, false);
    sum.setOutputType(u(3));
    EXPECT_EQ(accumulatorOf(sum), "u3 e0");
    sum.setOutputType({});
    sum.getCommonAttributes()->setDTOSettings(FixPtDataTypeOverride::TrueDoubles,
                                              FixPtDataTypeOverrideAppliesTo::NumericTypes);
    EXPECT_EQ(accumulatorOf(sum), "u3 e0");
    EXPECT_EQ(outputOf(sum), textOf(kDoubleType));

    const ProductBlock block({in(s(8), kTimes), in(kUnknown, kTimes)});
    EXPECT_EQ(productOutcome(block), "unknown");
    block.common->setInput(2, 1, in(s(8), kTimes));
    block.common->setDTOSettings(FixPtDataTypeOverride::ScaledDoubles, FixPtDataTypeOverrideAppliesTo::NumericTypes);
    EXPECT_EQ(productOutcome(block), "s16 e0 mode 1");
}

TEST(FullPrecisionRules, AreSharedAndNamed)
{
    EXPECT_EQ(sumRules(), sumRules());
    EXPECT_EQ(productRules(), productRules());
    EXPECT_TRUE(sumRules()[2]->getName() == u"SumRuleFullPrecision");
    EXPECT_TRUE(productRules()[2]->getName() == u"ProductRuleTSNetScaling");
    EXPECT_TRUE(productRules()[3]->getName() == u"ProductRuleFullPrecision");
}

TEST(FullPrecisionRules, RefuseWhatTheyCannotHandle)
{
    const double nan = std::nan("");
    // The second input spoils an otherwise good sum: a missing or foreign operator, a slope or
    // bias that is not a number, or an extreme exponent. The refusal must also leave the output
    // type unset.
    for (Signal const& second : {in(s(8), kNoOperator), in(s(8), kTimes), in(s(8, 0, nan), kPlus),
                                 in(s(8, 0, 1.0, nan), kPlus), in(s(8, 2'000'000'000), kPlus)}) {
        SumRuleInterface sum = sumOf({in(s(8), kPlus), second}, sumRules()[0]);
        EXPECT_EQ(accumulatorOf(sum), "refused");
        EXPECT_FALSE(sum.isOutputTypeKnown());
    }

    // The common denominator of these slopes is beyond the doubles.
    std::vector<Signal> unrelated;
    for (int index = 1; index < 100; ++index) unrelated.push_back(in(s(8, 0, std::sqrt(1 + index / 101.0)), kPlus));
    SumRuleInterface sum = sumOf(unrelated, sumRules()[0]);
    EXPECT_EQ(outputOf(sum), "refused");

    for (Signal const& second : {in(s(8), kNoOperator), in(s(8), kMinus), in(s(8, 0, 0.0), kOver)})
        EXPECT_EQ(productOutcome(ProductBlock({in(s(8), kTimes), second})), "refused");

    // Next to a 2 by 3 operand, the other one must be a two-dimensional matrix with 3 rows and a
    // known, nonzero number of columns; these entries each break that.
    for (SignalDimensions const& dimensions :
         std::vector<SignalDimensions>{{}, {3, boost::none}, {3, 0}, {2, 3}, {2}, {3, 1, 1}}) {
        ProductBlock block({in(s(8), kTimes, {2, 3}), in(s(8), kTimes, dimensions)});
        block.isMatrix = true;
        EXPECT_EQ(productOutcome(block), "refused") << dimensions.size() << " dimensions";
    }

    ProductBlock collapsing({in(s(8), kTimes)});
    collapsing.compositeWidth = 1024;
    EXPECT_EQ(productOutcome(collapsing), "refused");
}

TEST(FullPrecisionRules, AnswerRandomInputsWithAUsableTypeOrARefusal)
{
    std::mt19937_64 random(3);
    const auto pick = [&]<class Choice>(std::initializer_list<Choice> aChoices) {
        return aChoices.begin()[random() % aChoices.size()];
    };
    const auto randomInput = [&](bool aIsSum) {
        // Exponents run from -spread to spread - 1, and the widest spread reaches powers of two
        // that no double can hold.
        const int spread = pick({1, 10, 10, 200, 1500}), any = 1 + int(random() % 128);
        fxpDataTypeProp type =
            makeFixedPoint(random() % 2, pick({1, 2, 8, 64, 127, 128, any, any}), int(random() % (2 * spread)) - spread,
                           pick({1.0, 1.0, 1.0, 1.5, 1.6, std::sqrt(2.0)}));
        if (random() % (aIsSum ? 3 : 20) == 0) type.bias = pick({3.0, -0.1, 1e40, -1e300});
        if (random() % 10 == 0) type.mode = FXP_MODE_SCALED_DOUBLE;
        Signal input = in(type, aIsSum ? pick({kPlus, kMinus}) : pick({kTimes, kOver}),
                          {pick({2UL, 2UL, 2UL, 2UL, 0UL, 1UL << 60}), 2});
        if (random() % 15 == 0) input.setType(pick({kUnknown, {kBooleanType}, {kBooleanType}, {kHalfType}}));
        if (random() % 40 == 0) input.setOperator(pick({kNoOperator, kMinus, kOver}));
        input.setIsComplex(pick({boost::tribool(false), {false}, {true}, {boost::indeterminate}}));
        // Gives one end of a range as a real-world value of the fixed-point type drawn above, even
        // if the input has since received another type. A stored zero returns the bias directly,
        // because zero times a slope that overflowed to infinity is not a number. The ends are
        // drawn separately, so they can come in the wrong order.
        const auto end = [&] {
            const double stored = std::ldexp(pick({0.0, 1.0, -1.0, 0.7}), int(random() % unsigned(type.wordLength)));
            return stored == 0.0 ? type.bias : stored * totalSlope(type) + type.bias;
        };
        if (random() % 2 == 0) input.setRange(end(), end());
        return input;
    };

    // Turns a broken invariant into an exception that the catch below does not take, so it fails
    // the test.
    const InvariantsThrow guard;
    int types = 0;
    for (int round = 0; round < 6000; ++round) {
        const bool isSum = round % 2 == 0;
        std::vector<Signal> inputs(pick({0UL, 1UL, 1UL, 2UL, 2UL, 2UL, 2UL, 3UL, 4UL}));
        for (Signal& input : inputs) input = randomInput(isSum);
        ProductBlock block(inputs, pick({micro32(), micro64(), asic()}));
        block.isMatrix = random() % 4 == 0;
        block.compositeWidth = pick({0UL, 1UL, 2UL, 3UL, 9UL, 9UL, 1023UL, 1024UL});
        // The sum is built in product rounds too, since its inputTypesAreKnown also tells whether
        // the product must have a type.
        SumRuleInterface sum = sumOf(inputs, sumRules()[random() % 4], pick({micro32(), asic()}));
        try {
            if (isSum) sum.computeOutputType();
            const SignalType type = isSum ? sum.getOutputType() : block.typeBy(productRules()[random() % 4]);
            ASSERT_EQ(type.has_value(), sum.inputTypesAreKnown()) << round;
            ASSERT_TRUE(!type || (type->wordLength >= 1 && type->wordLength <= FXP_MAX_BITS)) << round;
            types += type.has_value();
        } catch (foundation::core::except::IException const&) { // NOLINT(bugprone-empty-catch): a refusal is an answer
        }
    }
    // Without this floor the loop could pass on refusals alone; more than two thirds of the 6000
    // rounds must yield a type.
    EXPECT_GT(types, 4000);
}
