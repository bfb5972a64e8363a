/*
 * Checks the output and accumulator types of the older sum rules, for the block rule and for four
 * fi rules. The block rule depends on the target: on the micro the two types are separate unless
 * they are tied, on the ASIC they are computed as one. It keeps types that are known already,
 * whereas the full-precision fi rule replaces them. Most tests build a sum, ask for one type and
 * then look at what the other has become, so the order of the calls is part of what is tested.
 */
#include <ktvarnex/UnifiedDatatypeRules/SumRules/legacySumRules.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <gtest/gtest.h>

namespace RuleTest {
namespace {

using Texts = std::vector<std::string>;

SumRuleInterface sumBlockOf(std::vector<Signal> const& aInputs, fxpProdHardware const& aHardware = micro32())
{
    return sumOf(aInputs, SumRuleLegacySumBlock::getInstance(), aHardware);
}

TEST(SumRuleLegacySumBlock, TypesOutputAndAccumulatorForEachTarget)
{
    const struct {
        // The exact accumulator adds the bits needed to count the addends: 100 elements need 7, so
        // s16 becomes s23, and two inputs need one. A subtraction makes an unsigned accumulator
        // signed. Biases are summed with their signs, 3 - 1 = 2, or multiplied by the count, 4 *
        // 0.5 = 2.
        std::vector<Signal> inputs;
        fxpDataTypeProp output, accumulator, bothOnAsic;
    } cases[] = {
        {{in(s(16), kPlus), in(s(16), kPlus)}, s(16), s(32), s(17)},
        {{in(u(8), kPlus), in(u(8), kPlus)}, u(8), u(32), u(9)},
        {{in(u(8), kPlus), in(u(8), kMinus)}, u(8), s(32), s(9)},
        {{in(s(16, -4), kPlus, {10, 10})}, s(16, -4), s(32, -4), s(23, -4)},
        // The output takes a boolean as a byte, the accumulator as one bit.
        {{in(kBooleanType, kPlus), in(kBooleanType, kPlus)}, u(8), u(32), u(2)},
        {{in(s(8, 0, 1.0, 3.0), kPlus), in(s(8, 0, 1.0, 1.0), kMinus)},
         s(8, 0, 1.0, 2.0),
         s(32, 0, 1.0, 2.0),
         s(9, 0, 1.0, 2.0)},
        {{in(u(8, 0, 1.0, 0.5), kPlus, {4})}, u(8, 0, 1.0, 2.0), u(32, 0, 1.0, 2.0), u(10, 0, 1.0, 2.0)},
        {{in(s(8, 0, 1.0, 3.0), kPlus), in(kDoubleType, kPlus)}, kDoubleType, kDoubleType, kDoubleType},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(&row - cases);
        SumRuleInterface sum = sumBlockOf(row.inputs);
        EXPECT_EQ(outputOf(sum), textOf(row.output));
        // This has to be read before the accumulator is asked for. It shows that an untied output
        // on the micro is typed without working out the accumulator.
        EXPECT_FALSE(sum.isAccumulatorTypeKnown());
        EXPECT_EQ(accumulatorOf(sum), textOf(row.accumulator));
        EXPECT_TRUE(sum.getAccumulatorAnalysis() == SumAccumulatorAnalysis::FullPrecision);

        // A fresh sum is needed, because types computed above would be kept and would hide the
        // effect of the tie.
        SumRuleInterface tied = sumBlockOf(row.inputs);
        tied.setIsOutDtViaSameAsAccum(true);
        EXPECT_EQ(outputOf(tied), textOf(row.accumulator));

        SumRuleInterface onAsic = sumBlockOf(row.inputs, asic());
        EXPECT_EQ(accumulatorOf(onAsic), textOf(row.bothOnAsic));
        // The output is read without being computed. It is there because computing the accumulator
        // on an ASIC sets both types, even with no tie requested.
        EXPECT_EQ(describe(onAsic.getOutputType()), textOf(row.bothOnAsic));
    }
}

TEST(SumRuleLegacySumBlock, OutsideFixedPointModeOnlyEqualIntegersGrowOnAnAsic)
{
    const struct {
        // Two equal integers of 16 bits gain one bit for the carry. An equal pair with a fraction
        // and a pair of different widths keep the type of the wider or common input.
        fxpDataTypeProp first, second, expected;
    } cases[] = {{s(16), s(16), s(17)}, {s(16, -2), s(16, -2), s(16, -2)}, {s(16), s(8), s(16)}};
    for (auto const& row : cases) {
        SumRuleInterface sum = sumBlockOf({in(row.first, kPlus), in(row.second, kPlus)}, asic());
        sum.setIsInFixedPointMode(false);
        sum.setIsOutDtViaSameAsAccum(true);
        EXPECT_EQ(outputOf(sum), textOf(row.expected));
    }
}

TEST(SumRuleLegacySumBlock, TellsWhenTheAccumulatorDiscardsBits)
{
    // Two 32-bit inputs need 33 bits for an exact sum, but the accumulator stays at 32 on this
    // target, so the analysis has to report the lost bit.
    SumRuleInterface sum = sumBlockOf({in(s(32), kPlus), in(s(32), kPlus)});
    EXPECT_EQ(accumulatorOf(sum), "s32 e0");
    EXPECT_TRUE(sum.getAccumulatorAnalysis() == SumAccumulatorAnalysis::BitsDiscarded);
}

TEST(SumRuleLegacySumBlock, KeepsTypesThatAreKnownAlready)
{
    SumRuleInterface sum = sumBlockOf({in(s(16), kPlus), in(s(16), kPlus)}, asic());
    // On an ASIC the accumulator would normally write its s17 into the output too. A type that was
    // set beforehand has to survive both computations.
    sum.setOutputType(s(4));
    EXPECT_EQ(accumulatorOf(sum), "s17 e0");
    EXPECT_EQ(outputOf(sum), "s4 e0");

    // Clearing the output makes it open to computation again, and it then takes over the
    // accumulator type that is already known, not the exact s17.
    sum.setOutputType({});
    sum.setAccumulatorType(s(40));
    EXPECT_EQ(outputOf(sum), "s40 e0");
    EXPECT_EQ(accumulatorOf(sum), "s40 e0");
}

TEST(SumRuleLegacySumBlock, AskingForTheAccumulatorFirstKeepsATiedOutputEqualToIt)
{
    // An unsigned 128-bit input that is subtracted three times needs a sign and further bits,
    // which takes it beyond 128. The test compares the two types with each other, so it holds
    // whatever type results.
    SumRuleInterface sum = sumBlockOf({in(u(128), kMinus, {3})}, asic());
    const std::string accumulator = accumulatorOf(sum);
    EXPECT_EQ(describe(sum.getOutputType()), accumulator);
}

TEST(SumRuleLegacySumBlock, WaitsForTypesAndRefusesOtherGaps)
{
    // The sum is taken by value, so types computed here do not reach the caller's object.
    // Otherwise the later steps of this test would find types that are known already.
    const auto outcomes = [](SumRuleInterface aSum) { return Texts{outputOf(aSum), accumulatorOf(aSum)}; };
    EXPECT_EQ(outcomes(sumBlockOf({})), (Texts{"unknown", "unknown"}));
    SumRuleInterface waiting = sumBlockOf({in(s(8), kPlus), in(kUnknown, kPlus)});
    EXPECT_EQ(outcomes(waiting), (Texts{"unknown", "unknown"}));
    // Setting the output by hand settles that type, while the accumulator goes on waiting for the
    // unknown input.
    waiting.setOutputType(s(8));
    EXPECT_EQ(outcomes(waiting), (Texts{"s8 e0", "unknown"}));

    // A missing type is something to wait for, but a missing sign is an error. It affects the
    // accumulator alone, as the untied output does not need the signs.
    EXPECT_EQ(outcomes(sumBlockOf({in(s(8), kPlus), in(s(8), kTimes)})), (Texts{"s8 e0", "refused"}));
    SumRuleInterface sum = sumBlockOf({in(s(8), kPlus)});
    // Without the operation choices the accumulator cannot be worked out, but the output can.
    // Taking away the client as well removes the target, and then both are refused.
    sum.setOperationChoices({});
    EXPECT_EQ(outcomes(sum), (Texts{"s8 e0", "refused"}));
    sum.setClient(std::shared_ptr<VarnexClientInterface>());
    EXPECT_EQ(outcomes(sum), (Texts{"refused", "refused"}));
}

TEST(SumRuleLegacySumBlock, KeepsNoOutputWhenTheAccumulatorThatItMustEqualIsRefused)
{
    SumRuleInterface sum = sumBlockOf({in(s(16), kPlus), in(s(16), kNoOperator)}, asic());
    EXPECT_EQ(outputOf(sum), "refused");
    // The second input now has a sign, so the sum can be typed. Had the refused attempt left an
    // output behind, that type would be kept and s17 would not appear.
    sum.addInput(1, 2, s(16), kPlus, {1}, false, false);
    EXPECT_EQ(outputOf(sum), "s17 e0");
}

/// The answers of the four rules: full precision, keep LSB, keep MSB, specify precision. Output and accumulator must
/// get the same answer from the same archetype.
Texts fiTypesOf(SumRuleInterface const& aSum, SignalType const& aArchetype = s(12, -3))
{
    const std::shared_ptr<SumRuleBase> rules[] = {
        std::make_shared<SumRuleLegacyFullPrecisionFi>(), std::make_shared<SumRuleLegacyKeepLSBFi>(),
        std::make_shared<SumRuleLegacyKeepMSBFi>(), std::make_shared<SumRuleLegacySpecifyPrecisionFi>()};
    Texts types;
    for (auto const& rule : rules) {
        SumRuleInterface output = aSum;
        output.setRule(rule);
        // The copy is made before any archetype is set, so each of the two sums carries only the
        // archetype of its own result.
        SumRuleInterface accumulator = output;
        output.setOutputArchetype(aArchetype);
        accumulator.setAccumulatorArchetype(aArchetype);
        types.push_back(outputOf(output));
        EXPECT_EQ(accumulatorOf(accumulator), types.back());
    }
    return types;
}

TEST(SumRuleLegacyFi, AddsInAllFourModes)
{
    const auto all = [](std::string const& aText) { return Texts(4, aText); };
    const std::string slope = "fixed:fi:mathModeSlopeBiasNotDefined(Sum)";
    // The inputs are aligned before the carry is added: s16 e-4 with s8 e6 spans 18 bits from e-4
    // upwards, plus one gives s19. Keeping the MSB in 12 bits then gives -4 + 19 - 12 = 3. The
    // count is rounded up to a power of two, so 1024 elements add 10 bits and 1025 add 11.
    const struct {
        std::vector<Signal> inputs;
        Texts expected;
        // The policy matters where a double meets fixed point. Under the fixed-point policy the
        // double gives no type of its own but still counts as an addend, hence u17 from a u16.
        FixedOpFloatingYields policy = FixedOpFloatingYields::FloatingPoint;
    } cases[] = {
        {{in(s(16), kPlus)}, {"s16 e0", "s12 e0", "s12 e4", "s12 e-3"}},
        {{in(u(8, 1), kPlus, {32, 32})}, {"u18 e1", "u12 e1", "u12 e7", "u12 e-3"}},
        {{in(u(8, 1), kPlus, {1025})}, {"u19 e1", "u12 e1", "u12 e8", "u12 e-3"}},
        {{in(u(8), kPlus), in(s(8), kMinus)}, {"s10 e0", "s12 e0", "s12 e-2", "s12 e-3"}},
        {{in(s(16, -4), kPlus), in(s(8, 6), kPlus)}, {"s19 e-4", "s12 e-4", "s12 e3", "s12 e-3"}},
        {{in(u(300), kPlus), in(u(8, -2), kPlus)}, {"u303 e-2", "u12 e-2", "u12 e289", "u12 e-3"}},
        {{in(s(8, 1 << 30), kPlus), in(s(8, -(1 << 30)), kPlus)}, {"refused", "refused", "refused", "s12 e-3"}},
        {{in(s(16), kPlus), in(scaledDouble(s(16)), kPlus)},
         {"s17 e0 mode 1", "s12 e0 mode 1", "s12 e5 mode 1", "s12 e-3 mode 1"}},
        {{in(kDoubleType, kPlus), in(u(16), kPlus)},
         {"u17 e0", "u12 e0", "u12 e5", "u12 e-3"},
         FixedOpFloatingYields::FixedPoint},
        {{in(u(16), kPlus), in(kDoubleType, kPlus)}, all(textOf(kDoubleType))},
        {{in(kDoubleType, kPlus), in(kSingleType, kPlus)}, all(textOf(kSingleType))},
        {{in(kSingleType, kPlus, {9})}, all(textOf(kSingleType))},
        {{in(s(8), kPlus), in(kUnknown, kPlus)}, all("unknown")},
        // The first input with a fault decides the error, and any of them comes before a wrong count.
        {{in(kHalfType, kPlus), in(kBooleanType, kPlus)}, all("fixed:fi:unsupportedFloat16Math")},
        {{in(s(8), kPlus), in(s(8), kPlus), in(kBooleanType, kPlus)}, all("fixed:fi:unsupportedBooleanMath")},
        {{in(s(8), kPlus), in(s(8), kPlus), in(s(8), kPlus)}, all("fixed:fi:legacyArithmeticRule1or2inputs(sum)")},
        {{}, all("fixed:fi:legacyArithmeticRule1or2inputs(sum)")},
        {{in(s(8), kPlus), in(s(8, 0, 1.0, 1.5), kPlus)}, {slope, slope, slope, "s12 e-3"}},
    };
    for (auto const& row : cases) {
        SumRuleInterface sum = sumOf(row.inputs);
        sum.setFixedOpFloatingYields(row.policy);
        EXPECT_EQ(fiTypesOf(sum), row.expected) << "row " << &row - cases;
    }
}

TEST(SumRuleLegacyFi, ChecksTheWordLengthOfTheResultOnly)
{
    SumRuleInterface sum = sumOf({in(s(16), kPlus), in(s(16), kPlus)});
    sum.setMaxSumWordLength(16);
    const std::string full = "fixed:fi:maxSumWordLengthExceeded(16, 17)",
                      wide = "fixed:fi:maxSumWordLengthExceeded(16, 32)",
                      narrow = "fixed:numerictype:invalidMinWordLengthCodegen";
    // The exact sum has 17 bits, one over the limit. Keeping the LSB or MSB still passes, because
    // the archetype has already brought the result down to 16 bits; keeping the MSB gives exponent
    // 17 - 16 = 1.
    EXPECT_EQ(fiTypesOf(sum, s(16)), (Texts{full, "s16 e0", "s16 e1", "s16 e0"}));
    EXPECT_EQ(fiTypesOf(sum, s(32)), (Texts{full, wide, wide, wide}));
    // The result takes its sign from the inputs, so a width of 1 becomes s1. Keeping the LSB or
    // MSB refuses that as too short, while specifying the precision lets it through.
    EXPECT_EQ(fiTypesOf(sum, u(1)), (Texts{full, narrow, narrow, "s1 e0"}));
    // Full precision does not look at the archetype, so an unknown one changes nothing there; the
    // other three modes cannot do without it.
    EXPECT_EQ(fiTypesOf(sum, kUnknown), (Texts{full, "refused", "refused", "refused"}));
}

TEST(SumRuleLegacyFi, ASumOverADimensionThatTheInputLacksKeepsItsType)
{
    SumRuleInterface sum = sumOf({in(u(8), kPlus, {4, 1})});
    sum.setSumOver(SumOver::SpecifiedDimension);
    sum.setDimensionToSumOverOneBasedIndex(2);
    // The last answer is that of the rule with specified precision. Dimension 2 exists, though its
    // size is one, so the archetype applies; dimension 3 does not exist, nothing is summed, and
    // the input type passes unchanged.
    EXPECT_EQ(fiTypesOf(sum).back(), "u12 e-3");
    sum.setDimensionToSumOverOneBasedIndex(3);
    EXPECT_EQ(fiTypesOf(sum).back(), "u8 e0");
}

TEST(SumRuleLegacyFi, FullPrecisionReplacesBothTypesAtOnce)
{
    SumRuleInterface sum = sumOf({in(s(8), kPlus, {3})}, std::make_shared<SumRuleLegacyFullPrecisionFi>());
    // Unlike the block rule, this one overwrites types that are set. Three addends need two more
    // bits, so s8 becomes s10, and one computation writes both types.
    sum.setOutputType(s(4));
    sum.setAccumulatorType(s(4));
    EXPECT_EQ(outputOf(sum), "s10 e0");
    EXPECT_EQ(describe(sum.getAccumulatorType()), "s10 e0");

    sum.addInput(1, 2, kUnknown, kPlus, {1}, false, false);
    // With an unknown input the earlier results stay as they are. The static function below has no
    // earlier result to return and refuses.
    EXPECT_EQ(outputOf(sum), "s10 e0");
    EXPECT_EQ(outcomeOf([&] { return SumRuleLegacyFullPrecisionFi::ComputeType(&sum); }), "refused");
}

} // namespace
} // namespace RuleTest
