/*
 * Fills mock blocks through their setters and checks what their getters then hand to the sum and
 * value rules. Ports go in by addInput() and setInput() and come out as parallel lists, where one
 * index means one port in each list. PortProperties or MockGainAttributes carries them to a rule,
 * whose output type is compared as text. A block needs a client from its construction on, and the
 * proxy tests check which calls reach that client.
 */
#include <ktvarnex/harness/mockBlocks.h>

#include "UnifiedDatatypeRules/ruleInputs.h"
#include "harness/arrayText.h"

#include <ktvarnex/UnifiedDatatypeRules/SumRules/legacySumRules.h>
#include <ktvarnex/UnifiedDatatypeRules/valueRules.h>
#include <ktvarnex/harness/MockBlockClientProxy.h>
#include <ktvarnex/harness/sampleFixtures.h>

#include <gtest/gtest.h>

#include <stdexcept>

namespace RuleTest {
namespace {

using Complex = std::complex<double>;

std::shared_ptr<FxpClientInternalTest> newClient() { return std::make_shared<FxpClientInternalTest>(); }

TEST(MockBlocks, ListTheirInputsInTheOrderOfThePorts)
{
    Mock_ProductBlock block(newClient());
    EXPECT_TRUE(block.getInputTypes().empty());

    // An explicit range narrower than the 0 to 255 of the type, so that the range check below can
    // tell the two apart.
    Signal limited = in(u(8), kMinus);
    limited.setRange(2, 5);
    block.addInput(s(8, -4), kTimes, {2, 3}, true, false);
    // There is one port so far, so setting port 2 also creates port 1 as a filler: unknown type,
    // no operator, one dimension and indeterminate flags. The next addInput() then appends port 3.
    block.setInput(2, limited);
    block.addInput(kUnknown, kOver, {}, false, true);

    std::vector<std::string> types;
    for (SignalType const& type : block.getInputTypes()) types.push_back(describe(type));
    EXPECT_EQ(types, (std::vector<std::string>{"s8 e-4", "unknown", "u8 e0", "unknown"}));
    EXPECT_EQ(block.getInputOperators(), (std::vector{kTimes, kNoOperator, kMinus, kOver}));
    EXPECT_TRUE(block.getInputSizes() == (std::vector<SignalDimensions>{{2, 3}, SignalDimensions(1), {1}, {}}));

    const auto isComplex = block.getInputComplexities(), isVariable = block.getInputHasVariableDimensions();
    // The flags have three states. The conversion to bool yields true for a definite true alone,
    // so an indeterminate flag at port 0 or 3 fails the check.
    EXPECT_TRUE(bool(isComplex.at(0) && indeterminate(isComplex.at(1)) && !isComplex.at(3)));
    EXPECT_TRUE(bool(!isVariable.at(0) && indeterminate(isVariable.at(1)) && isVariable.at(3)));

    const std::vector<SignalRange> ranges = block.getInputRanges();
    // No range was set for this port, so it follows from the type: s8 with exponent -4 spans -128
    // / 16 = -8 to 127 / 16 = 7.9375.
    EXPECT_TRUE(ranges.at(0).value().toString().starts_with("FixptRange: [-8.000000, 7.937500]")) << "the full range";
    EXPECT_FALSE(ranges.at(1));
    EXPECT_TRUE(ranges.at(2).value().toString().starts_with("FixptRange: [2.000000, 5.000000]"));
}

TEST(MockBlocks, ShowALongInputToARuleForAnyWordLength)
{
    Mock_GenericBlock block(newClient(), FixPtDataTypeOverride::Local, FixPtDataTypeOverrideAppliesTo::NumericTypes,
                            FixedOpFloatingYields::FloatingPoint);
    // The two lengths stand on either side of the limit: a 128-bit input still reports a range, a
    // 129-bit input has none.
    for (const int wordLength : {128, 129}) block.addInput(u(wordLength), kPlus, {1}, false, false);
    const std::vector<SignalRange> ranges = block.getInputRanges();
    EXPECT_TRUE(ranges.at(0));
    EXPECT_FALSE(ranges.at(1));

    const PortProperties inputs(block.getInputTypes(), block.getInputOperators(), ranges, block.getInputSizes(),
                                block.getInputComplexities(), block.getInputHasVariableDimensions());
    // The rule has to manage without the second range. 129 bits are the wider input and the sum
    // needs one more for the carry, hence 130.
    SumRuleInterface sum = sumOf({inputs[0], inputs[1]}, std::make_shared<SumRuleLegacyFullPrecisionFi>());
    EXPECT_EQ(outputOf(sum), "u130 e0");
}

TEST(MockBlocks, NeedAClientAndKeepTheFirstInTheirProperties)
{
    EXPECT_THROW(Mock_GainBlock(nullptr), std::invalid_argument);
    EXPECT_THROW(MockBlockClientProxy(nullptr), std::invalid_argument);

    const auto first = newClient(), second = newClient();
    Mock_GainBlock block(first);
    block.setClient(second);
    // A refused client must not disturb the block, so the next line still finds the second one.
    EXPECT_THROW(block.setClient(nullptr), std::invalid_argument);
    EXPECT_EQ(block.getClient(), second);
    // The properties stay bound to the client given at construction. After setClient() the block
    // and its properties can therefore answer for different clients.
    EXPECT_EQ(block.getBlockProperties().getFxpClientProp()->getProductionHardware(), first->getProductionHardware());
}

/// Answers every question differently from a proxy's defaults.
struct ContraryClient : ErrorReportingClient {
    bool isNullClient() const override { return true; }
    bool getSupportStrictSingle() const override { return true; }
    bool getUseFloatMulNetSlope() const override { return true; }
    // Negates the inherited answer, so the result differs from it whatever that is. The proxy test
    // uses this to show that the question does not reach the client.
    bool getSupportStrictHalf() const override { return !ErrorReportingClient::getSupportStrictHalf(); }
    std::u16string getInstrumentationIdentifier() const override { return u"logged"; }
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
    {
        return FxpUseDivisionForNetSlopeComputation::AnyFraction;
    }
    // The requested override is ignored, so the fixed answer can be recognised whatever the caller
    // passes.
    FixPtDataTypeOverride getNetDataTypeOverride(FixPtDataTypeOverride) const override
    {
        return FixPtDataTypeOverride::TrueSingles;
    }
    FixPtDataTypeOverrideAppliesTo getNetDataTypeOverrideAppliesTo(FixPtDataTypeOverrideAppliesTo) const override
    {
        return FixPtDataTypeOverrideAppliesTo::FixedPoint;
    }
    void handleScaledDoublePotentialOverflow() override { heard += "scaled "; }
    void reportNetScalingDiagnostic(unsigned long const*, fxpDataTypeProp const&, double, bool aIsSlope) const override
    {
        heard += aIsSlope ? "slope " : "bias ";
    }
    // The comma notes the call first and then returns null, so the caller gets no error to own.
    tssvDiagnosticImpl* releaseFatalError() override { return heard += "released", nullptr; }

    // The calls in the order they arrived, one word each. It is mutable because
    // reportNetScalingDiagnostic() and others of its kind are const.
    mutable std::string heard;
};

TEST(MockBlockClientProxy, ItsCloneForwardsEventsAndQuestionsToTheSameClient)
{
    const auto client = std::make_shared<ContraryClient>();
    // The temporary proxy dies at the end of this statement, so the clone must hold the client
    // itself. The caller owns the clone, here through the unique_ptr.
    const std::unique_ptr<fxpClientProp> proxy(MockBlockClientProxy(client).clone());

    proxy->handleOverflowWrap();
    // Each event is sent a different number of times, so that a call forwarded to the wrong
    // counter shows up in the comparison with 1, 2, 3, 4.
    for (int count = 0; count < 2; ++count) proxy->handleSaturationToMin();
    for (int count = 0; count < 3; ++count) proxy->handleSaturationToMax();
    for (int count = 0; count < 4; ++count) proxy->handleDivisionByZero();
    EXPECT_EQ((std::vector<unsigned>{client->fWraps, client->fSaturationsToMin, client->fSaturationsToMax,
                                     client->fDivisionsByZero}),
              (std::vector<unsigned>{1, 2, 3, 4}));
    proxy->handleScaledDoublePotentialOverflow();
    proxy->reportNetScalingDiagnostic(nullptr, s(8), 0.1, true);
    proxy->releaseFatalError();
    EXPECT_EQ(client->heard, "scaled slope released");

    EXPECT_STREQ(proxy->getClassName(), "FxpClientInternalTest");
    EXPECT_EQ(proxy->getUStrIdentifier(), u"ErrorReportingClient");
    EXPECT_EQ(proxy->getInstrumentationIdentifier(), u"logged");
    EXPECT_TRUE(proxy->isNullClient() && proxy->getSupportStrictSingle() && proxy->getUseFloatMulNetSlope());
    EXPECT_EQ(proxy->getNetSlopeCorrectionMethod(), FxpUseDivisionForNetSlopeComputation::AnyFraction);
    EXPECT_EQ(proxy->getNetDataTypeOverride({}), FixPtDataTypeOverride::TrueSingles);
    EXPECT_EQ(proxy->getNetDataTypeOverrideAppliesTo({}), FixPtDataTypeOverrideAppliesTo::FixedPoint);
    EXPECT_NE(proxy->getSupportStrictHalf(), client->getSupportStrictHalf()) << "not forwarded";

    // A block's client would discard the error. The environment leaves it to the caller.
    tssvDiagnosticImpl* diagnostic = tssvCreateDiagnosticFromMessageID({"test", "error"});
    proxy->handleDiagnostic(diagnostic, BDErrorValue::Error);
    // The diagnostic still belongs to the test after the call, and this temporary owner frees it.
    // Had the proxy freed it too, it would be deleted twice.
    EXPECT_NE(std::unique_ptr<tssvDiagnosticImpl>(diagnostic), nullptr);
}

// Joins the value, the minimum and the maximum, so a check of one setter also shows that the other
// two parameters kept their contents.
std::string parametersOf(Mock_ProductBase const& aBlock)
{
    return arrayText(aBlock.getParameterValue()) + " | " + arrayText(aBlock.getParameterValueMin()) + " | " +
           arrayText(aBlock.getParameterValueMax());
}

TEST(MockBlocks, EachGainSetterReplacesOneParameter)
{
    Mock_GainBlock gain(newClient());
    // The generic parameter keeps the type of the argument, so each call below picks the overload
    // for that type. The comma sets the value before the block is read.
    const auto afterValue = [&](auto const& aValue) { return gain.setGainParameterValue(aValue), parametersOf(gain); };
    EXPECT_EQ(parametersOf(gain), "null | null | null");
    EXPECT_EQ(afterValue(2.0), "1x1 2 | null | null");
    EXPECT_EQ(afterValue(std::vector{1.0, 2.0}), "2x1 1 2 | null | null");
    EXPECT_EQ(afterValue(std::vector<std::vector<double>>{{1, 2}}), "1x2 1 2 | null | null");
    EXPECT_EQ(afterValue(Complex(1, -1)), "1x1 complex 1 -1 | null | null");
    EXPECT_EQ(afterValue(std::vector<Complex>{1, 2}), "2x1 complex 1 0 2 0 | null | null");
    EXPECT_EQ(afterValue(std::vector<std::vector<Complex>>(1, std::vector<Complex>(2))),
              "1x2 complex 0 0 0 0 | null | null");
    // The int value stays in the block for the checks of the bounds below, which must leave it
    // alone.
    EXPECT_EQ(afterValue(3), "1x1 class12 3 | null | null");

    const auto afterBounds = [&](auto const& aBound) {
        // The minimum gets the negated bound, so that swapped setters would be noticed.
        gain.setGainParameterValueMin(-aBound);
        gain.setGainParameterValueMax(aBound);
        return parametersOf(gain);
    };
    EXPECT_EQ(afterBounds(0.5), "1x1 class12 3 | 1x1 -0.5 | 1x1 0.5");
    EXPECT_EQ(afterBounds(Complex(1, 2)), "1x1 class12 3 | 1x1 complex -1 -2 | 1x1 complex 1 2");
    EXPECT_EQ(afterBounds(4), "1x1 class12 3 | 1x1 class12 -4 | 1x1 class12 4");
}

TEST(MockBlocks, ProductsAndGainsIgnoreEachOthersSetters)
{
    Mock_ProductBlock product(newClient());
    Mock_GainBlock gain(newClient());
    // Going through the base pointer makes both kinds of setter callable on both blocks. The one
    // that does not apply is silently without effect.
    for (Mock_ProductBase* block : std::vector<Mock_ProductBase*>{&product, &gain}) {
        // True for a definite false alone, so the flag starts out as false and not as
        // indeterminate.
        EXPECT_TRUE(bool(!block->getNeedsReorder()));
        block->setNeedsReorder(true);
        block->setGainParameterValue(2.0);
    }
    EXPECT_TRUE(bool(product.getNeedsReorder() && !gain.getNeedsReorder()));
    EXPECT_EQ(parametersOf(product), "null | null | null");
    EXPECT_EQ(parametersOf(gain), "1x1 2 | null | null");
}

/// Shows a mock block to a value rule.
struct MockGainAttributes final : ValueRuleAttributes {
    explicit MockGainAttributes(Mock_GainBlock const& aBlock) : block(aBlock) {}
    std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const override
    {
        // Built anew from the block at each call, so changes to ports, client or override reach
        // the next evaluation of a rule.
        const auto common = getBaseInterfaceAttributesImpl_Instance(block.getPortProperties());
        common->setClient(block.getClient());
        common->setDTOSettings(block.getDTOSetting(), block.getDTOAppliesTo());
        return common;
    }
    fxpBlockProperties const& getBlockProperties() const override { return block.getBlockProperties(); }
    cxArrayPtr getParameterValue() const override { return block.getParameterValue(); }
    cxArrayPtr getParameterValueMin() const override { return block.getParameterValueMin(); }
    cxArrayPtr getParameterValueMax() const override { return block.getParameterValueMax(); }

    // A reference, not a copy: the block has to outlive this object.
    Mock_GainBlock const& block;
};

TEST(MockBlocks, AGainBlockDrivesAValueRule)
{
    Mock_GainBlock gain(newClient());
    // Makes a new rule and new attributes for each call but refers to the one block, so the
    // setters between the checks take effect.
    const auto type = [&] { return describe(ValueRuleLegacyGainBlock().getOutputType(MockGainAttributes(gain))); };
    EXPECT_EQ(gain.getFixedOpFloatingYields(), FixedOpFloatingYields::FloatingPoint);

    gain.addInput(s(16), kTimes, {1}, false, false);
    // The largest magnitude, 3, decides: two integer bits and the sign leave 16 - 3 = 13 fraction
    // bits.
    gain.setGainParameterValue(std::vector<std::vector<double>>{{0.5, -1.25}, {3}});
    EXPECT_EQ(type(), "s16 e-13") << "3 needs two bits beside the sign";
    // The maximum counts beside the value: 100 takes seven bits and the sign, which leaves 16 - 8
    // = 8 fraction bits.
    gain.setGainParameterValueMax(100.0);
    EXPECT_EQ(type(), "s16 e-8") << "100 needs seven";

    gain.setDTOSettings(FixPtDataTypeOverride::TrueSingles, FixPtDataTypeOverrideAppliesTo::FixedPoint);
    EXPECT_EQ(type(), textOf(kSingleType));
    // The input is fixed-point, so an override for floating-point types passes it by and the
    // earlier result returns.
    gain.setDTOSettings(FixPtDataTypeOverride::TrueSingles, FixPtDataTypeOverrideAppliesTo::FloatingPoint);
    EXPECT_EQ(type(), "s16 e-8");
}

} // namespace
} // namespace RuleTest
