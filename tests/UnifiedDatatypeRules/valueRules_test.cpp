/*
 * Pins down how gain values become types: which values count and in what order, how the legacy
 * gain rule scales them, and when the integer rule answers by itself. GainBlock supplies the input
 * type and the arrays, and two helpers turn each rule's answer into text. Where the integer rule
 * gives way, the expected text comes from asking the legacy rule about the same block.
 */
#include <ktvarnex/UnifiedDatatypeRules/valueRules.h>

#include "UnifiedDatatypeRules/gainBlock.h"
#include "platform/brokenInvariant.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace RuleTest {
namespace {

std::string gainTypeOf(GainBlock const& aGain)
{
    return outcomeOf([&] { return aGain.typeBy(ValueRuleLegacyGainBlock::getInstance()); });
}

std::string integerTypeOf(GainBlock const& aGain)
{
    return outcomeOf([&] { return aGain.typeBy(ValueRulePreferInteger::getInstance()); });
}

TEST(ValueRuleBase, ListsRealPartsThenImaginaryPartsThenBounds)
{
    GainBlock gain(s(16), {});
    // Complex data is interleaved, here 1+2i and 3-4i, so the real parts 1 and 3 come before the
    // imaginary parts 2 and -4. Only the first element of a bound counts: -7, not the lower -9.
    gain.values = cxArray_tag{{1, 2}, true, {1, 2, 3, -4}};
    gain.minimum = rowOf({-7, -8, -9});
    gain.maximum = rowOf({8});
    EXPECT_EQ(ValueRuleBase::paramValsToDblVect(gain), (std::vector<double>{1, 3, 2, -4, -7, 8}));

    gain.values = rowOf({5, 6});
    gain.minimum = rowOf({});
    EXPECT_EQ(ValueRuleBase::paramValsToDblVect(gain), (std::vector<double>{5, 6, 8})) << "an empty bound is absent";
    EXPECT_EQ(ValueRuleBase::paramValsToDblVect({gain.getParameterValue(), gain.getParameterValueMin(), nullptr}),
              (std::vector<double>{5, 6}));
}

TEST(ValueRuleBase, AnArrayOfTheWrongKindIsABrokenInvariant)
{
    const std::function<void(GainBlock&)> faults[] = {
        [](GainBlock& aGain) { aGain.values.reset(); },
        [](GainBlock& aGain) { aGain.values->classId = cxINT32_CLASS; },
        [](GainBlock& aGain) {
            aGain.minimum = cxArray_tag{{1, 1}, true, {1, 2}};
        },
        [](GainBlock& aGain) {
            // This array is empty too, but its class is still checked, so it does not pass as an
            // absent bound.
            aGain.maximum = cxArray_tag{{0, 0}, false, {}, cxCHAR_CLASS};
        },
    };
    const InvariantsThrow guard;
    for (auto const& fault : faults) {
        GainBlock gain(s(16), {1});
        fault(gain);
        EXPECT_THROW(gainTypeOf(gain), BrokenInvariant) << &fault - faults;
        EXPECT_THROW(integerTypeOf(gain), BrokenInvariant) << &fault - faults;
        gain.common->getEditablePortProperties().setDataType(0, kUnknown);
        EXPECT_EQ(gainTypeOf(gain), "unknown") << "the arrays are not read before the type is known";
        gain.common->setInputPortProperties({});
        EXPECT_EQ(integerTypeOf(gain), "unknown");
    }
}

TEST(ValueRuleLegacyGainBlock, MovesTheInputsBinaryPointOrHoldsTheGainOfABooleanExactly)
{
    // The input gives only its sign and length; its exponent, slope and bias do not matter. 0.75
    // is below 1 and leaves s16 15 fraction bits, while 5 needs three integer bits and leaves u10
    // seven.
    EXPECT_EQ(gainTypeOf({s(16, 3, 1.5, 2.0), {0.75}}), "s16 e-15");
    EXPECT_EQ(gainTypeOf({u(10), {0.75, 5}, asic()}), "u10 e-7");
    EXPECT_EQ(gainTypeOf({kSingleType, {0.75}}), textOf(kSingleType));
    // For a boolean the length comes from the values: 3 and -0.75 are 12 and -3 quarters, which
    // fit s5. On the microprocessor 3 alone gets 8 bits, stored as 192 at e-6.
    EXPECT_EQ(gainTypeOf({kBooleanType, {3, -0.75}, asic()}), "s5 e-2");
    EXPECT_EQ(gainTypeOf({kBooleanType, {3}}), "u8 e-6");
    EXPECT_EQ(gainTypeOf({kBooleanType, {0.1}}), "u32 e-35") << "cut to the target's longest integer";

    GainBlock bounded(s(16), {0.75});
    bounded.maximum = rowOf({100});
    EXPECT_EQ(gainTypeOf(bounded), "s16 e-8");
}

TEST(ValueRuleLegacyGainBlock, NeedsTheBlocksClient)
{
    for (fxpDataTypeProp const& input : {s(16), kBooleanType}) {
        GainBlock gain(input, {0.75});
        // The new properties have no client, and the one in the common attributes does not stand
        // in for it.
        gain.block = std::make_shared<fxpBlockProperties>();
        EXPECT_EQ(gainTypeOf(gain), "refused");
    }
}

TEST(ValueRulePreferInteger, TakesTheShortestHostIntegerOrGivesWay)
{
    // Doubles from 2 up to 4 are 2^-51 apart. Four such steps off an integer still count as that
    // integer and five do not; around zero the step is the smallest denormal.
    constexpr double kLastPlaceOf3 = 0x1p-51, kTiniest = std::numeric_limits<double>::denorm_min();
    const SignalType givesWay;
    // If the shortest length fits both signs, the input's sign decides: 127 gives s8 for an s16
    // input, 3 gives u8 for a u8 input. 128 takes u8 even for a signed input, as s8 cannot hold
    // it.
    const struct {
        fxpDataTypeProp input;
        std::vector<double> values;
        SignalType expected;
    } cases[] = {
        {s(16), {2, 127}, s(8)},
        {s(16), {2, 128}, u(8)},
        {s(16), {256}, s(16)},
        {u(8), {2, 3}, u(8)},
        {kBooleanType, {-128, 1}, s(8)},
        {u(64), {-129}, s(16)},
        {scaledDouble(s(32)), {70000}, s(32)},
        {s(8), {-0x1p63}, s(64)},
        {s(8), {0x1p63}, u(64)},
        {s(8), {-1, 0x1p63}, givesWay},
        {s(8), {0x1p64}, givesWay},
        {s(16), {-3 - 4 * kLastPlaceOf3}, s(8)},
        {s(16), {3 + 5 * kLastPlaceOf3}, givesWay},
        {u(16), {-4 * kTiniest}, u(8)},
        {s(16), {5 * kTiniest}, givesWay},
        {s(16), {2, 2.5}, givesWay},
        {s(16), {2, std::numeric_limits<double>::infinity()}, givesWay},
        {s(16), {2, std::numeric_limits<double>::quiet_NaN()}, givesWay},
        {s(16), {}, givesWay},
        {s(16, -4), {2}, givesWay},
        {s(16, 0, 1.0, 1.0), {2}, givesWay},
        {s(12), {2}, givesWay},
        {kHalfType, {2}, givesWay},
        {kDoubleType, {2}, kDoubleType},
    };
    for (auto const& row : cases) {
        const GainBlock gain(row.input, row.values, asic());
        EXPECT_EQ(integerTypeOf(gain), row.expected ? describe(row.expected) : gainTypeOf(gain))
            << "row " << &row - cases;
    }

    GainBlock bounded(u(16), {2, 3});
    bounded.minimum = rowOf({-1});
    EXPECT_EQ(integerTypeOf(bounded), "s8 e0");
}

TEST(ValueRules, OverrideAllButAFloatingTypeThatIntegersCouldNotReplace)
{
    const auto overridden = [](fxpDataTypeProp const& aInput) {
        GainBlock gain(aInput, {2});
        gain.common->setDTOSettings(FixPtDataTypeOverride::TrueSingles, FixPtDataTypeOverrideAppliesTo::NumericTypes);
        return gain;
    };
    EXPECT_EQ(gainTypeOf(overridden(kDoubleType)), textOf(kSingleType));
    EXPECT_EQ(integerTypeOf(overridden(s(16))), textOf(kSingleType));
    EXPECT_EQ(integerTypeOf(overridden(kDoubleType)), textOf(kDoubleType));
}

} // namespace
} // namespace RuleTest
