/*
 * Checks the parts of a sum that do not depend on a particular rule: how many addends there are,
 * which dimension is summed, whether the sum works in fixed point, and what a reset leaves behind.
 * The number of addends follows from the dimensions of a single input or from the number of
 * inputs. Settings are made on the interface first, and the derived answers are read afterwards.
 * Computing a type needs a rule, and without one it is refused.
 */
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleInterface.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <ktvarnex/UnifiedDatatypeRules/SumRules/legacySumRules.h>

#include <gtest/gtest.h>

namespace RuleTest {
namespace {

using boost::none;
using foundation::core::except::IException;

TEST(SumRuleInterface, CountsTheAddendsOfASingleInput)
{
    // Zero can mark a refusal because the smallest count in the table is 1. The shifts need an
    // unsigned long of 64 bits.
    constexpr unsigned long kRefused = 0, k2To32 = 1UL << 32, k2To63 = 1UL << 63;
    // Sizes of one and unknown sizes are passed over when the leading dimension is sought, so {1,
    // none, 5, 2} gives 5. In a product an unknown size counts as one. A dimension of size zero
    // gives a single addend, even where the other sizes would overflow. Counts end at 2^63 - 1,
    // and a specified dimension needs an index of at least 1.
    const struct {
        SignalDimensions dimensions;
        unsigned long addends;
        boost::optional<SumOver> over = {};
        boost::optional<unsigned long> dimension = {};
    } cases[] = {
        {{3, 4}, 12},
        {{3, 4}, 12, SumOver::AllDimensions, 1},
        {{1, none, 5, 2}, 5, SumOver::LeadingDimension},
        {{1, 1}, 1, SumOver::LeadingDimension},
        {{3, 4}, 4, SumOver::SpecifiedDimension, 2},
        {{3, 4}, 1, SumOver::SpecifiedDimension, 3},
        {{4, none}, 4},
        {{4, none}, 1, SumOver::SpecifiedDimension, 2},
        {{}, 1},
        {{none}, 1},
        {{5, 0}, 1, SumOver::LeadingDimension},
        {{3, 4}, kRefused, SumOver::SpecifiedDimension},
        {{3, 4}, kRefused, SumOver::SpecifiedDimension, 0},
        {{k2To63 - 1}, k2To63 - 1},
        {{k2To63}, kRefused, SumOver::LeadingDimension},
        {{k2To32, k2To32}, kRefused}, // the product wraps to 0 in 64 bits
        {{k2To32, k2To32}, k2To32, SumOver::LeadingDimension},
        {{k2To63, k2To63, k2To63, 0}, 1},
    };
    for (auto const& row : cases) {
        SumRuleInterface sum = sumOf({in(s(8), kPlus, row.dimensions)});
        sum.setSumOver(row.over);
        // The index matters only for a specified dimension; summing over all dimensions gives 12
        // for {3, 4} with or without it.
        sum.setDimensionToSumOverOneBasedIndex(row.dimension);
        SCOPED_TRACE(&row - cases);
        if (row.addends == kRefused)
            EXPECT_THROW(sum.getNumberOfAddends(), IException);
        else
            EXPECT_EQ(sum.getNumberOfAddends(), row.addends);
    }
}

TEST(SumRuleInterface, SeveralInputsAreOneAddendEach)
{
    // The nine elements of an input do not count once there are several inputs. The multiplied
    // input has no sign but is still an addend.
    const SumRuleInterface sum = sumOf({in(s(8), kPlus, {9}), in(s(8), kMinus, {9}), in(s(8), kTimes, {9})});
    EXPECT_EQ(sum.getNumberOfAddends(), 3U);
    EXPECT_TRUE((sum.getSigns() == std::vector<boost::optional<fxpSign>>{FXP_SIGN_PLUS, FXP_SIGN_MINUS, none}));
    // A sum without inputs reports one addend, not zero.
    EXPECT_EQ(SumRuleInterface().getNumberOfAddends(), 1U);
}

TEST(SumRuleInterface, StoresTheDimensionFromEveryKindOfIndex)
{
    SumRuleInterface sum;
    // The value 99 shows that nothing is stored; the indices set in this test are all smaller.
    const auto stored = [&] { return sum.getDimensionToSumOverOneBasedIndex().value_or(99); };
    sum.setDimensionToSumOverZeroBasedIndex(0);
    EXPECT_EQ(stored(), 1U);
    sum.setDimensionToSumOverZeroBasedIndex(4UL);
    EXPECT_EQ(stored(), 5U);
    sum.setDimensionToSumOverZeroBasedIndex(boost::make_optional(6UL));
    EXPECT_EQ(stored(), 7U);
    sum.setDimensionToSumOverOneBasedIndex(3);
    EXPECT_TRUE(sum.getDimensionToSumOverZeroBasedIndex() == 2UL);
    // An empty index clears the dimension and leaves the choice of dimensions unset, unlike the
    // negative index below.
    sum.setDimensionToSumOverZeroBasedIndex(none);
    EXPECT_FALSE(sum.getDimensionToSumOverZeroBasedIndex() || sum.getSumOver());

    // A dimension is stored first, so that the next line has something to clear. The index -1
    // stands for all dimensions: it removes the stored index and sets the choice to match.
    sum.setDimensionToSumOverOneBasedIndex(3UL);
    sum.setDimensionToSumOverZeroBasedIndex(-1);
    EXPECT_EQ(stored(), 99U);
    EXPECT_TRUE(sum.getSumOver() == SumOver::AllDimensions);
}

TEST(SumRuleInterface, ThePolicySettlesAMixOfFixedAndFloatingPoint)
{
    // A mix needs a known fixed-point input next to a floating one. The policy decides just that
    // case: s16 with a double turns to fixed point, an unknown type with a double does not.
    // Booleans and scaled doubles count as fixed point, and so do two unknown types.
    const struct {
        SignalType first, second;
        bool byDefault, preferringFixedPoint;
    } cases[] = {
        {s(16), kDoubleType, false, true}, {kHalfType, kSingleType, false, false},
        {kUnknown, s(8), true, true},      {kUnknown, kDoubleType, false, false},
        {kUnknown, kUnknown, true, true},  {kBooleanType, scaledDouble(s(8)), true, true},
    };
    for (auto const& row : cases) {
        SumRuleInterface sum = sumOf({in(row.first, kPlus), in(row.second, kPlus)});
        SCOPED_TRACE(&row - cases);
        EXPECT_EQ(sum.isInFixedPointMode(), row.byDefault);
        sum.setFixedOpFloatingYields(FixedOpFloatingYields::FixedPoint);
        EXPECT_EQ(sum.isInFixedPointMode(), row.preferringFixedPoint);
        // The explicit mode is set to the opposite of the derived one, so the answer cannot come
        // from the types by accident.
        sum.setIsInFixedPointMode(!row.preferringFixedPoint);
        EXPECT_EQ(sum.isInFixedPointMode(), !row.preferringFixedPoint);
    }
}

TEST(SumRuleInterface, ResetForgetsTheChoicesAndKeepsTheResults)
{
    SumRuleInterface sum = sumOf({in(s(8), kPlus, {4})}, SumRuleLegacySumBlock::getInstance());
    sum.setSumOver(SumOver::SpecifiedDimension);
    sum.setDimensionToSumOverOneBasedIndex(1);
    sum.setOutputArchetype(s(8));
    sum.setAccumulatorArchetype(s(8));
    sum.setIsInFixedPointMode(true);
    // Tying the output to the accumulator makes the single computation below fill in both types
    // and the analysis, which the last check needs.
    sum.setIsOutDtViaSameAsAccum(true);
    sum.setMaxSumWordLength(32);
    sum.computeOutputType();
    // The reset has to come after the computation, since the test is about results that survive
    // it. The rule, the word length limit and the tie survive as well.
    sum.reset();

    EXPECT_FALSE(sum.getSumOver() || sum.getDimensionToSumOverOneBasedIndex() || sum.getOutputArchetype() ||
                 sum.getAccumulatorArchetype() || sum.getOperationChoices());
    EXPECT_TRUE(indeterminate(sum.getIsInFixedPointMode()));
    EXPECT_TRUE(sum.getRule() && sum.isOutputTypeKnown() && sum.isAccumulatorTypeKnown() &&
                sum.getAccumulatorAnalysis() && sum.getMaxSumWordLength() && bool(sum.getIsOutDtViaSameAsAccum()));
}

TEST(SumRuleInterface, RefusesToComputeWithoutARule)
{
    SumRuleInterface sum = sumOf({in(s(8), kPlus)});
    // Both computations are tried, as each of them has to notice the absent rule by itself.
    EXPECT_EQ(outputOf(sum), "refused");
    EXPECT_EQ(accumulatorOf(sum), "refused");
}

TEST(SumRuleInterface, BoundsTheWordLengthOfScaledTypes)
{
    // The limit applies to fixed-point types and to scaled doubles, which are measured by their
    // word length, but not to a true double. At the lower end a signed type needs two bits and an
    // unsigned one needs one. The numbers in the message are the limit and the length found.
    const struct {
        fxpDataTypeProp type;
        std::string error = "";
    } cases[] = {
        {s(32)},
        {s(33), "fixed:fi:maxSumWordLengthExceeded(32, 33)"},
        {scaledDouble(s(40)), "fixed:fi:maxSumWordLengthExceeded(32, 40)"},
        {kDoubleType},
        {s(2)},
        {s(1), "fixed:numerictype:invalidMinWordLengthCodegen"},
        {u(1)},
        {u(0), "fixed:numerictype:invalidMinWordLength"},
    };
    SumRuleInterface sum;
    sum.setMaxSumWordLength(32);
    // The comma makes the lambda return the checked type, so a type that passes shows up as its
    // own text and a type that fails as the error.
    for (auto const& row : cases)
        EXPECT_EQ(outcomeOf([&] { return sum.sumWordLengthOutOfBoundsThrows(row.type), row.type; }),
                  row.error.empty() ? textOf(row.type) : row.error);
}

} // namespace
} // namespace RuleTest
