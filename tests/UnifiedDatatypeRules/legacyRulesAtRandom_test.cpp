/*
 * Feeds random inputs to the legacy product and sum rules and to two gain rules, and checks only
 * what must hold for any answer. Each test draws a block and its context from the fixture's
 * generator and passes the rules' calls through ask, which counts the types returned; TearDown
 * demands enough of them. googletest makes a new fixture for each test, so each starts from the
 * same seed and a count of zero. Adding or moving a draw changes the later inputs of that test.
 */
#include "UnifiedDatatypeRules/gainBlock.h"
#include "UnifiedDatatypeRules/ruleInputs.h"
#include "platform/brokenInvariant.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/legacySumRules.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

namespace RuleTest {
namespace {

/// For any input, a rule must return a type, return an empty one, or throw one of the library's messages.
class LegacyRulesAtRandom : public testing::Test {
protected:
    static constexpr int kRounds = 3000;

    // Both ends are included: between(-40, 40) draws from 81 values. aHigh must not be below aLow.
    int between(int aLow, int aHigh) { return aLow + int(fRandom() % unsigned(aHigh - aLow + 1)); }
    bool oneIn(int aCount) { return between(1, aCount) == 1; }
    // The list must not be empty. Repeating a value raises its odds, as the four twos among the
    // nine counts in anyInputs do.
    template <class Value> Value oneOf(std::initializer_list<Value> aValues)
    {
        return aValues.begin()[between(0, int(aValues.size()) - 1)];
    }

    SignalType anyType()
    {
        if (oneIn(6)) return oneOf<SignalType>({kUnknown, kBooleanType, kHalfType, kSingleType, kDoubleType, u(1)});
        // The zero word length is a placeholder that the next line replaces with 1 to 128.
        fxpDataTypeProp type = oneOf({s(0), s(0), u(0), u(0), scaledDouble(s(0))});
        type.wordLength = oneIn(2) ? between(1, 128) : oneOf({8, 16, 32, 64, 128});
        if (oneIn(2)) type.fixedExponent = oneIn(5) ? between(-1200, 1200) : between(-40, 40);
        if (oneIn(5)) type.slopeAdjustmentFactor = oneOf({1.5, 1.1, 1.999});
        if (oneIn(5)) type.bias = oneOf({3.0, -0.1, 1e-300, 1e300});
        return type;
    }

    std::vector<Signal> anyInputs(PortOperator aUsual, PortOperator aInverse)
    {
        std::vector<Signal> inputs(std::size_t(oneOf({0, 1, 1, 2, 2, 2, 2, 3, 5})));
        for (Signal& input : inputs) {
            input.setType(anyType());
            // One input in 20 may get an operator that does not suit the block, or none at all.
            input.setOperator(oneIn(20) ? oneOf({kNoOperator, kPlus, kOver}) : oneOf({aUsual, aInverse}));
            input.setDimensions(oneOf<SignalDimensions>({{1}, {}, {0}, {boost::none, 3}, {1, 7}, {5, 9}}));
            // The ends are drawn separately, so a reversed range such as 9 to 0 occurs too.
            if (oneIn(3)) input.setRange(oneOf({0.0, -5.0, 9.0}), oneOf({0.0, 5.0}));
        }
        return inputs;
    }

    fxpProdHardware anyTarget() { return oneOf({micro32(), micro64(), asic()}); }

    void varyContext(CommonAttributes_SetterBase& aCommon)
    {
        if (oneIn(4))
            aCommon.setDTOSettings(FixPtDataTypeOverride(between(0, 5)), FixPtDataTypeOverrideAppliesTo(between(0, 2)));
        aCommon.setFixedOpFloatingYields(FixedOpFloatingYields(between(0, 1)));
        if (oneIn(30)) aCommon.setClient(std::shared_ptr<VarnexClientInterface>());
    }

    /// Anything thrown that is not a message, such as a broken invariant, fails the test.
    template <class Function> void ask(Function aRule)
    {
        // The text is dropped, as only the catching of messages matters here. The count rises
        // after the rule has returned, so a refusal adds nothing.
        outcomeOf([&] {
            SignalType type = aRule();
            fAnswers += type.has_value();
            EXPECT_TRUE(!type || (type->wordLength >= 1 && type->slopeAdjustmentFactor >= 1.0 &&
                                  type->slopeAdjustmentFactor < 2.0))
                << describe(type);
            return type;
        });
    }

    // Products make 15000 calls, sums 30000 and gains 6000, so for gains more than half must give
    // a type.
    void TearDown() override { EXPECT_GT(fAnswers, kRounds) << "too few inputs got as far as a type"; }

private:
    const InvariantsThrow fGuard;
    std::mt19937 fRandom{7};
    int fAnswers = 0;
};

TEST_F(LegacyRulesAtRandom, Products)
{
    const std::shared_ptr<ProductRuleBase> rules[] = {
        ProductRuleLegacyProductBlock::getInstance(), ProductRuleLegacyFullPrecisionFiElementwiseReal::getInstance(),
        ProductRuleLegacyKeepLSBFiElementwiseReal::getInstance(),
        ProductRuleLegacyKeepMSBFiElementwiseReal::getInstance(),
        ProductRuleLegacySpecifyPrecisionFiElementwiseReal::getInstance()};
    for (int round = 0; round < kRounds; ++round) {
        ProductBlock block{anyInputs(kTimes, kOver), anyTarget()};
        varyContext(*block.common);
        block.needsReorder = oneOf<boost::tribool>({false, true, boost::indeterminate});
        block.compositeWidth = oneOf({0UL, 1UL, 2UL, ~0UL});
        block.archetype = anyType();
        for (auto const& rule : rules) ask([&] { return block.typeBy(rule); });
    }
}

TEST_F(LegacyRulesAtRandom, Sums)
{
    const std::shared_ptr<SumRuleBase> rules[] = {
        SumRuleLegacySumBlock::getInstance(), std::make_shared<SumRuleLegacyFullPrecisionFi>(),
        std::make_shared<SumRuleLegacyKeepLSBFi>(), std::make_shared<SumRuleLegacyKeepMSBFi>(),
        std::make_shared<SumRuleLegacySpecifyPrecisionFi>()};
    for (int round = 0; round < kRounds; ++round) {
        const std::vector<Signal> inputs = anyInputs(kPlus, kMinus);
        SumRuleInterface sum = sumOf(inputs, nullptr, anyTarget());
        varyContext(*sum.getCommonAttributes());
        sum.setOperationChoices(fxpOperationChoices{FXP_ROUND_FLOOR, fxpModeOverflow(between(0, 1)), 0});
        sum.setSumOver(SumOver(between(0, 2)));
        // The drawn inputs have at most two dimensions, so -1, 0 and 3 name none of them.
        sum.setDimensionToSumOverOneBasedIndex(between(-1, 3));
        sum.setIsOutDtViaSameAsAccum(oneIn(2));
        sum.setOutputArchetype(anyType());
        sum.setAccumulatorArchetype(anyType());
        for (auto const& rule : rules) {
            sum.setRule(rule);
            // The copies are taken before anything is computed, because a sum keeps known results
            // and the next rule would otherwise be handed them.
            SumRuleInterface outputFirst = sum, accumulatorFirst = sum;
            ask([&] { return outputFirst.computeOutputType(), outputFirst.getOutputType(); });
            ask([&] { return outputFirst.computeAccumulatorType(), outputFirst.getAccumulatorType(); });

            // It must not matter whether the output or the accumulator is computed first.
            ASSERT_EQ(accumulatorOf(accumulatorFirst), accumulatorOf(outputFirst)) << "round " << round;
            // outputFirst already went through both computations above, while accumulatorFirst has
            // only been asked for its accumulator and now works out the output. Refusals are
            // compared too, as message text.
            ASSERT_EQ(outputOf(accumulatorFirst), outputOf(outputFirst)) << "round " << round;
            ASSERT_TRUE(accumulatorFirst.getAccumulatorAnalysis() == outputFirst.getAccumulatorAnalysis()) << round;
        }
    }
}

TEST_F(LegacyRulesAtRandom, Gains)
{
    using Limits = std::numeric_limits<double>;
    const auto anyValues = [&] {
        std::vector<double> values(std::size_t(between(0, 3)));
        for (double& value : values) {
            value = between(-300, 300);
            // Scaling by up to 2^70 either way gives values beyond the 64-bit integers as well as
            // tiny fractions.
            if (oneIn(3)) value = std::ldexp(value, between(-70, 70));
            if (oneIn(10))
                value = oneOf({0.0, Limits::denorm_min(), Limits::max(), -Limits::infinity(), Limits::quiet_NaN()});
        }
        return values;
    };
    for (int round = 0; round < kRounds; ++round) {
        // Booleans get extra weight, as the legacy gain rule derives their word length from the
        // values instead of keeping the input's.
        GainBlock gain{oneIn(4) ? kBooleanType : anyType(), anyValues(), anyTarget()};
        varyContext(*gain.common);
        if (oneIn(3)) gain.minimum = rowOf(anyValues());
        if (oneIn(3)) gain.maximum = rowOf(anyValues());
        ask([&] { return gain.typeBy(ValueRuleLegacyGainBlock::getInstance()); });
        ask([&] { return gain.typeBy(ValueRulePreferInteger::getInstance()); });
    }
}

} // namespace
} // namespace RuleTest
