/*
 * Turns the inputs of a data type rule into readable text, mostly as lines of a label, a colon and
 * a value. Mock_TsBlock::toString() drives the block report: it takes the lines of the concrete
 * block from toString_hook(), then adds the hardware, the override settings and a section for each
 * input port. Coded values become words through wordFor(), so its word lists must follow the order
 * of the codes. The results are returned by value and no state is kept between calls.
 */
#include <ktvarnex/harness/ruleInputText.h>

#include <ktvarnex/harness/mockBlocks.h>
#include <ktvarnex/type_basic/dataTypeText.h>

#include <algorithm>
#include <initializer_list>

/// The words stand in the order of the codes, from 0. The last one also serves every code outside the list.
template <class Code> static std::string wordFor(Code aCode, std::initializer_list<char const*> aWords)
{
    // A negative code becomes a huge std::size_t and so ends at the last word too. With three
    // words, code 1 gives the second and code 7 the third. The list must have at least one word,
    // or the subtraction wraps around.
    return std::data(aWords)[std::min(std::size_t(aCode), aWords.size() - 1)];
}

// The parentheses make a std::string first; without them, the label and the separator would be two
// pointers, which can't be added.
static std::string line(char const* aLabel, std::string const& aText) { return aLabel + (": " + aText) + "\n"; }

std::string getStringFromSignalRange(DatatypeRules::SignalRange const& aRange)
{
    return aRange ? aRange->toString() : "Unset Range";
}

std::string getStringFromProdHardware(fxpProdHardware const& aHardware)
{
    std::string text = "Production Hardware:\n";
    text += line("HW Device Type", wordFor(aHardware.getHWDeviceType(), {"Micro", "ASIC", "Unknown"}));
    // The pointer to the word lengths is followed only for hardware that isn't an ASIC, which must
    // therefore have them.
    if (!aHardware.isHWDeviceTypeASIC()) {
        HWIntegerWordLengths const& model = *aHardware.getHWIntegerWordlengths();
        std::string widths;
        for (auto width = model.beginElementIterator(); width != model.endElementIterator(); ++width)
            widths += std::to_string(*width) + ", ";
        text += line("Hardware Word Lengths", "{ " + widths + " }");
    }
    return text + line("Hardware Rounding", wordFor(aHardware.getHWIntDivRndMode(), {"zero", "floor", "unknown"}));
}

namespace DatatypeRules {

// For an indeterminate value both tests fail, as its negation is indeterminate too.
static std::string triStateText(boost::tribool aValue) { return aValue ? "true" : !aValue ? "false" : "indeterminate"; }

static std::string operatorText(PortOperator const& aOperator)
{
    if (aOperator == FXP_SIGN_PLUS) return "PLUS";
    if (aOperator == FXP_SIGN_MINUS) return "MINUS";
    if (aOperator == MulDivOperator::MULTIPLY) return "MULTIPLY";
    return aOperator == MulDivOperator::DIVIDE ? "DIVIDE" : "N/A";
}

static std::string signalText(Signal const& aSignal)
{
    std::string lengths;
    // Lengths 2 and 3 give "2, 3, ", a separator after each; an unknown length keeps its place as
    // "N/A".
    for (auto const& length : aSignal.Dimensions()) lengths += (length ? std::to_string(*length) : "N/A") + ", ";

    return getStringFromSignalType(aSignal.DataType()) + line("PortOperator", operatorText(aSignal.Operator())) +
           line("SignalDimensions", "{ " + lengths + "}") + line("IsComplex", triStateText(aSignal.IsComplex())) +
           line("IsVariableSize", triStateText(aSignal.IsVariableSize()));
}

std::string Mock_TsBlock::toString() const
{
    std::string text =
        "Mock Block Attributes:\n\n" + line("Instance Type", getName()) + toString_hook() + "\nCommon Attributes:\n";
    if (fxpProdHardware const* hardware = fClient->getProductionHardware())
        text += getStringFromProdHardware(*hardware);
    text +=
        line("DTO Version",
             wordFor(fOverride, {"Local", "ScaledDoubles", "TrueDoubles", "TrueSingles", "Off", "Ignore", "Unknown"}));
    text += line("DTO Applies To", wordFor(fOverrideAppliesTo, {"NumericTypes", "FloatingPoint", "FixedPoint"}));
    for (unsigned long port = 0; port < fInputs.size(); ++port)
        text += "\nPort " + std::to_string(port) + ":\n" + signalText(fInputs[port]);
    return text;
}

std::string Mock_ProductBlock::toString_hook() const { return line("NeedsReorder", triStateText(fNeedsReorder)); }

std::string Mock_GainBlock::toString_hook() const
{
    return line("Gain Value", fValue->toString()) + line("Gain Min", fMinimum->toString()) +
           line("Gain Max", fMaximum->toString());
}

} // namespace DatatypeRules
