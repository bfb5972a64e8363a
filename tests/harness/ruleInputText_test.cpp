/*
 * Pins the text that describes mock blocks, production hardware and signal ranges. Whole texts are
 * compared where the layout matters, down to blank lines and trailing commas; elsewhere hasText()
 * looks for one part. Blocks are changed through their setters between the checks, so each text
 * shows the state at that moment.
 */
#include <ktvarnex/harness/ruleInputText.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <ktvarnex/harness/sampleFixtures.h>

#include <gtest/gtest.h>

namespace RuleTest {
namespace {

// Attaches the whole text of the block to the result, so a failed search shows what was there
// instead.
testing::AssertionResult hasText(Mock_TsBlock const& aBlock, std::string const& aPart)
{
    return testing::AssertionResult(aBlock.toString().find(aPart) != std::string::npos) << aBlock.toString();
}

TEST(RuleInputText, DescribesTheSampleBlock)
{
    // The comparison is exact, so a change to any separator or line break in the text has to be
    // repeated here.
    EXPECT_EQ(getMock_GenericBlock_Instance_plat64x()->toString(), R"(Mock Block Attributes:

Instance Type: Mock_GenericBlock

Common Attributes:
Production Hardware:
HW Device Type: Micro
Hardware Word Lengths: { 8, 16, 32, 64,  }
Hardware Rounding: zero
DTO Version: Local
DTO Applies To: NumericTypes

Port 0:
SignalType: fixpt(1, 24, 1, -12, 0)
PortOperator: PLUS
SignalDimensions: { 2, 3, }
IsComplex: true
IsVariableSize: false

Port 1:
SignalType: fixpt(0, 16, 1, -10, 0)
PortOperator: PLUS
SignalDimensions: { 4, 5, }
IsComplex: false
IsVariableSize: true

Port 2:
SignalType: DYNAMICALLY_TYPED
PortOperator: PLUS
SignalDimensions: { }
IsComplex: indeterminate
IsVariableSize: indeterminate
)");
}

TEST(RuleInputText, DescribesHardwareAndRanges)
{
    EXPECT_EQ(getStringFromProdHardware(fxpProdHardware::getASICTypeHardware(HW_ROUND_FLOOR)),
              "Production Hardware:\nHW Device Type: ASIC\nHardware Rounding: floor\n");
    // 7 has no name as a device type and the rounding is unset, so both print as unknown while the
    // widths still appear.
    EXPECT_EQ(getStringFromProdHardware({ProdHWDeviceType{7}, 16, 16, 16, 32, HW_ROUND_UNSET}),
              "Production Hardware:\nHW Device Type: Unknown\nHardware Word Lengths: { 16, 16, 16, 32,  }\n"
              "Hardware Rounding: unknown\n");

    EXPECT_EQ(getStringFromSignalRange({}), "Unset Range");
    // Four unsigned bits with exponent -1 reach 15 / 2 = 7.5.
    EXPECT_EQ(getStringFromSignalRange(in(u(4, -1), kPlus).Range()),
              "FixptRange: [0.000000, 7.500000] SignalType: fixpt(0, 4, 1, -1, 0)\n");
}

TEST(RuleInputText, NamesEveryOverrideAndOperator)
{
    const auto block = getMock_GenericBlock_Instance_plat64x();
    // One code feeds both enumerations. Codes 2, 3 and -1 show that an unnamed scope prints as
    // FixedPoint, while an unnamed version prints as Unknown. The rows for 4 to 6 end at the line
    // break and leave open what follows.
    const std::pair<int, char const*> overrides[] = {
        {1, "ScaledDoubles\nDTO Applies To: FloatingPoint"},
        {2, "TrueDoubles\nDTO Applies To: FixedPoint"},
        {3, "TrueSingles\nDTO Applies To: FixedPoint"},
        {4, "Off\n"},
        {5, "Ignore\n"},
        {6, "Unknown\n"},
        {-1, "Unknown\nDTO Applies To: FixedPoint"},
    };
    for (auto const& [code, text] : overrides) {
        block->setDTOSettings(FixPtDataTypeOverride(code), FixPtDataTypeOverrideAppliesTo(code));
        EXPECT_TRUE(hasText(*block, std::string("DTO Version: ") + text));
    }

    // The first pair fixes the element type that the bare braces after it convert to.
    for (auto const& [portOperator, text] :
         {std::pair{kMinus, "MINUS"}, {kTimes, "MULTIPLY"}, {kOver, "DIVIDE"}, {kNoOperator, "N/A"}}) {
        // Replaces port 0 in each round. A dimension of unknown size prints as N/A.
        block->setInput(0, in(s(8), portOperator, {boost::none, 4}));
        EXPECT_TRUE(hasText(*block, std::string("PortOperator: ") + text + "\nSignalDimensions: { N/A, 4, }\n"));
    }
}

TEST(RuleInputText, ProductsAndGainsAddTheirOwnLines)
{
    Mock_ProductBlock product(std::make_shared<FxpClientInternalTest>());
    product.setNeedsReorder(boost::indeterminate);
    EXPECT_TRUE(hasText(product, "Type: Mock_ProductBlock\nNeedsReorder: indeterminate\n\nCommon Attributes:\n"));

    Mock_GainBlock gain(std::make_shared<FxpClientNull>()); // a client without hardware
    gain.setGainParameterValue(2.0);
    gain.setGainParameterValueMax(3);
    // The text of a value begins with its own line break, while an unset bound stays on its line
    // as N/A. Without hardware, that whole section is left out.
    EXPECT_EQ(gain.toString(), "Mock Block Attributes:\n\nInstance Type: Mock_GainBlock\n"
                               "Gain Value: \n[\n2.000000\n]\nGain Min: N/A\nGain Max: \n[\n3.000000\n]\n\n"
                               "Common Attributes:\nDTO Version: Local\nDTO Applies To: NumericTypes\n");
}

} // namespace
} // namespace RuleTest
