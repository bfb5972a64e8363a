/*
 * Tests the state behind a datatype rule: its inputs, its client and the attributes object that
 * holds the inputs. Inputs come from overridden initial values, which are asked for when needed,
 * or from calls that set one at a time. Attributes can have several owners, so the tests also look
 * at an old object after the rule has let go of it.
 */
#include <ktvarnex/UnifiedDatatypeRules/DatatypeRuleBaseInterface.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <gtest/gtest.h>

namespace RuleTest {
namespace {

using boost::indeterminate;

/// Attributes that answer from their own state, as a block's do.
struct OwnInputs final : CommonAttributes_SetterBase {
    // The counter is mutable because this const method must record that it was asked.
    std::vector<SignalType> inputTypes_initialValue() const override { return ++calls, std::vector<SignalType>{type}; }
    std::vector<SignalDimensions> inputSizes_initialValue() const override { return {{4}}; }
    std::vector<PortOperator> inputOperators_initialValue() const override { return {kMinus}; }
    std::vector<SignalRange> inputRanges_initialValue() const override { return {FixptRange(1L, 2L)}; }
    std::vector<boost::tribool> inputComplexities_initialValue() const override { return {true}; }
    std::vector<boost::tribool> inputHasVariableDimensions_initialValue() const override { return {false}; }

    SignalType type = s(8);
    mutable int calls = 0;
};

TEST(CommonAttributes, AskForTheInitialInputsOnceAndACopyAsksItself)
{
    // The copy is taken before anything has been asked, so it must answer from its own state: its
    // u4 shows up and the original's counter stays 0.
    OwnInputs original;
    OwnInputs copy = original;
    copy.type = u(4);
    EXPECT_TRUE(copy.getPortProperties() == portsOf({{u(4), kMinus, {4}, true, false, FixptRange(1L, 2L)}}));
    EXPECT_EQ(original.calls, 0);

    // Setting input 1 of 2 keeps the initial s8 as input 0. Later reads reuse it, so the counter
    // stops at 1.
    original.setInput(2, 1, in(s(16), kPlus));
    EXPECT_EQ(describe(original.getPortProperties()[0].DataType()), "s8 e0");
    EXPECT_EQ(original.getNumberOfInputs(), 2U);
    EXPECT_EQ(original.calls, 1);
}

TEST(DatatypeRuleBaseInterface, TakesInputsInAnyOrder)
{
    SumRuleInterface sum;
    EXPECT_FALSE(sum.inputTypesAreKnown());
    EXPECT_TRUE(bool(!sum.getAnyInputHasVariableDimensions()));

    // The index comes before the count here: input 1 of 3, with an empty entry on both sides.
    // Those unknown neighbours make the answer about variable dimensions indeterminate.
    sum.addInput(1, 3, s(8), kMinus, {2, 3}, true, false);
    EXPECT_TRUE(sum.getInputProperties() == portsOf({{}, {s(8), kMinus, {2, 3}, true, false, {}}, {}}));
    EXPECT_TRUE(indeterminate(sum.getAnyInputHasVariableDimensions()));

    // A count of 1 doesn't shrink the list. One input known to vary settles the question, although
    // input 0 is still unknown.
    sum.addInput(2, 1, u(4), kPlus, {1}, false, true);
    EXPECT_TRUE(bool(sum.getAnyInputHasVariableDimensions()));
    EXPECT_FALSE(sum.inputTypesAreKnown());
    sum.addInput(0, 1, kDoubleType, kPlus, {1}, false, false);
    EXPECT_TRUE(sum.inputTypesAreKnown());

    EXPECT_EQ(describe(sum.getInputTypes().at(2)), "u4 e0");
    EXPECT_TRUE(isEqual(sum.getInputSizes().at(1), {2, 3}));
    EXPECT_TRUE(bool(sum.getInputComplexities().at(1) && !sum.getInputHasVariableDimensions().at(1)));
}

TEST(DatatypeRuleBaseInterface, ClonesARawClientAndSharesASharedOne)
{
    const auto client = std::make_shared<TargetClient>(asic());
    SumRuleInterface sum;
    sum.setClient(client);
    EXPECT_EQ(sum.getClient(), client);
    // A raw pointer carries no ownership, so the rule keeps a clone with the same hardware. A null
    // one leaves no client.
    sum.setClient(client.get());
    EXPECT_NE(sum.getClient(), client);
    EXPECT_TRUE(sum.getClient()->getProductionHardware()->isHWDeviceTypeASIC());
    sum.setClient(static_cast<VarnexClientInterface const*>(nullptr));
    EXPECT_EQ(sum.getClient(), nullptr);
}

TEST(DatatypeRuleBaseInterface, ResetLeavesSharedAttributesToTheirOtherOwners)
{
    SumRuleInterface sum = sumOf({in(s(8), kPlus)});
    sum.setFixedOpFloatingYields(FixedOpFloatingYields::FixedPoint);
    const auto old = sum.getCommonAttributes();
    old->setDTOSettings(FixPtDataTypeOverride::TrueSingles, FixPtDataTypeOverrideAppliesTo::FixedPoint);
    // The rule gets new attributes instead of clearing the shared ones, so old keeps its input and
    // its override.
    sum.reset();

    EXPECT_EQ(sum.getNumberOfInputs(), 0U);
    EXPECT_EQ(sum.getClient(), nullptr);
    EXPECT_EQ(sum.getFixedOpFloatingYields(), FixedOpFloatingYields::FloatingPoint);
    EXPECT_EQ(sum.getCommonAttributes()->getDTOSetting(), FixPtDataTypeOverride::Local);
    EXPECT_EQ(old->getNumberOfInputs(), 1U);
    EXPECT_EQ(old->getDTOAppliesTo(), FixPtDataTypeOverrideAppliesTo::FixedPoint);
}

} // namespace
} // namespace RuleTest
