/*
 * Finds the constant that stands in for the ratio of two types' slopes when stored integers are
 * converted from one type to the other. The constructor reduces both types to what matters for
 * this, and `answer` computes the result once on demand. `compute` picks a floating-point
 * constant, a plain 1 for a binary-point slope, a searched constant or the nearest one. Searches
 * work on a slope in [1, 2) and share a cache among all quantizers, so the remaining power of two
 * is applied afterwards. `absErrorFromIdeal` measures the result, and `toString` prints it as test
 * code.
 */
#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>

#include "dataTypeUtil/BoundedResultCache.h"
#include "dataTypeUtil/SlopeSearch.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "tools/slopeQuantizationBits.h"
#include "type_basic/storedBits.h"

#include <ktplatform/text.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataTypeText.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

namespace VARNEX {

/// Only searched constants are cached: the nearest one is computed as fast as it would be looked up.
static BoundedResultCache<QuantizedSlope> gSearchedSlopes;

/// The switches that a search reads, for the key of its result.
static std::uint64_t switchesOfSearch()
{
    // The clamp keeps this in the low byte, below the options. The result thus fits in 16 bits,
    // the room that the cache key leaves for it.
    const int scannedBits = std::clamp(TSFEAT_SlopeQuantization_NumBitsPerfect->value(), 0, 0xFF);
    return std::uint64_t(TSFEAT_BetterSlopeQuantization->value() & 0xFF) << 8 | std::uint64_t(scannedBits);
}

/// The binary exponent that brings the ratio into [1, 2), where the search works; -1 for an invalid ratio.
static int exponentOf(double aRatio) { return std::isfinite(aRatio) && aRatio != 0.0 ? std::ilogb(aRatio) : -1; }

// The initializers must read the slopes and biases of the arguments, because the body sets the
// members' biases to zero. Whether the biases differed survives only in `fBiasesDiffer`.
NetSlopeAdjustQuantizer::NetSlopeAdjustQuantizer(VarnexClientInterface const& aClient,
                                                 fxpDataTypeProp const& aInputType, fxpDataTypeProp const& aOutputType,
                                                 fxpModeRounding aRounding)
    : fInputType(aInputType), fOutputType(aOutputType), fOutputContainerType(aOutputType), fRounding(aRounding),
      fClient(aClient), fPow2Exponent(exponentOf(aInputType.slopeAdjustmentFactor / aOutputType.slopeAdjustmentFactor)),
      fBiasesDiffer(aInputType.bias != aOutputType.bias)
{
    if (isBoolean(fOutputContainerType)) fOutputContainerType = kUint8Type;
    // The wide container keeps the output's own length out of the search, so outputs of 8 and 16
    // bits with the same sign and scaling share a constant. `fOutputType` retains the real length
    // for the error measurement and the printed text.
    if (isFixedPoint(fOutputContainerType)) fOutputContainerType.wordLength = 64;
    fInputType.bias = fOutputType.bias = fOutputContainerType.bias = 0.0;
}

NetSlopeAdjustQuantizer::~NetSlopeAdjustQuantizer() = default;

QuantizedSlope const& NetSlopeAdjustQuantizer::answer() const
{
    // The result stays as it was first computed, even if a switch changes later. While `compute`
    // runs nothing is stored yet, so a nested call computes again.
    if (!fAnswer) fAnswer = compute();
    return *fAnswer;
}

static NormalizedScaling netSlopeOf(fxpDataTypeProp const& aInput, fxpDataTypeProp const& aOutput)
{
    // An input exponent of -4 and an output exponent of -2 give -2: a step of the stored input is
    // worth a quarter of an output step, apart from the slope ratio.
    return {aInput.slopeAdjustmentFactor / aOutput.slopeAdjustmentFactor, aInput.fixedExponent - aOutput.fixedExponent,
            0.0};
}

/// False if the net slope's exponent shifts the products out of 64 bits, or shifts all the input's bits away.
static bool shiftIsUseful(NormalizedScaling const& aNetSlope, fxpDataTypeProp const& aInput)
{
    const int exponent = aNetSlope.FixedExponent();
    // An input with 15 magnitude bits allows exponents from -14 to 61.
    return exponent <= 61 && (exponent >= 0 || -exponent <= magnitudeBits(aInput) - 1);
}

static bool isSearched(VarnexClientInterface const& aClient, NormalizedScaling const& aNetSlope,
                       fxpDataTypeProp const& aInput, bool aBiasesDiffer)
{
    using namespace SlopeQuantization;
    constexpr int kLongestInput = 31;
    const std::int32_t options = TSFEAT_BetterSlopeQuantization->value();
    const double slope = aNetSlope.TotalSlope();
    // The search also divides by the slope, so its reciprocal must be finite too. A null client is
    // turned away before the hardware is read.
    if (slope == 0.0 || !std::isfinite(slope) || !std::isfinite(1.0 / slope) || (options & kLevel) == 0 ||
        ((options & kSkipUnlikeBiases) != 0 && aBiasesDiffer) || aClient.isNullClient())
        return false;

    fxpProdHardware const& hardware = hardwareOf(aClient);
    HWIntegerWordLengths const& model = *hardware.getHWIntegerWordlengths();
    const int length = aInput.wordLength;
    // Inputs must fit in one machine word of a processor target and have 1 to 31 bits. The two
    // skip options narrow this further: with a largest integer of 32 bits, `kSkipLongInputs`
    // excludes inputs of 16 bits and more.
    return !hardware.isHWDeviceTypeASIC() && !model.isMultiWord(unsigned(length)) && length >= 1 &&
           length <= kLongestInput &&
           !((options & kSkipUnscannedInputs) != 0 && length > TSFEAT_SlopeQuantization_NumBitsPerfect->value()) &&
           !((options & kSkipLongInputs) != 0 && length >= int(model.getBitsPerLargestInteger() / 2)) &&
           shiftIsUseful(aNetSlope, aInput);
}

QuantizedSlope NetSlopeAdjustQuantizer::search(NormalizedScaling const& aNetSlope) const
{
    // The samples need the slope as a fraction, so without one only the nearest constant can be
    // given.
    if (!aNetSlope.slopeSupportsRationalApproximation())
        return nearestSlope(aNetSlope.SlopeAdjustmentFactor(), fInputType);
    // Limiting the inputs to those whose products fit the container keeps overflowing products
    // from influencing the choice.
    const auto [low, high] = getInputStoredIntegerRange(fInputType, fOutputContainerType, aNetSlope);
    ExaminedIntegers examined(aNetSlope, fRounding, low, high, 128);
    examined.addPow2Boundaries();
    return searchSlope(fClient, fInputType, std::move(examined));
}

QuantizedSlope NetSlopeAdjustQuantizer::compute() const
{
    fxpDataTypeProp const& input = fInputType;
    fxpDataTypeProp const& output = fOutputContainerType;
    const NormalizedScaling netSlope = netSlopeOf(input, output);
    const double slope = netSlope.SlopeAdjustmentFactor(), power = std::ldexp(1.0, fPow2Exponent);
    if (isFloating(input) || isFloating(output)) {
        fxpDataTypeProp type = kDoubleType;
        fxpDtRuleFloatPtStatus status;
        // If either side is a scaled double, the constant stays a double; otherwise the rule may
        // choose another type.
        if (!isScaledDouble(input) && !isScaledDouble(output))
            DatatypeRules::fxpDataTypeRuleFloatPriority(&fClient, type, &input, &output, &status);
        // The power is multiplied in here, since this path returns before the common scaling at
        // the end.
        return {type, mpr_quantize(getNullClient(), slope, type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE) * power};
    }
    if (netSlope.isBinaryPoint()) return {toStoredIntegerType(input), 1.0};

    QuantizedSlope result;
    if (isSearched(fClient, netSlope, input, fBiasesDiffer)) {
        // The result depends only on the stored integers and the net slope. The override field is in the key because
        // the result's type copies it. A boolean is not keyed as a byte: a constant for 0 and 1 may not suit a byte.
        fxpDataTypeProp scaledInput = input;
        // Putting the net slope in place of the input's scaling lets type pairs with equal net
        // slopes share an entry: exponents -4 and -2 match -10 and -8.
        scaledInput.fixedExponent = netSlope.FixedExponent();
        scaledInput.slopeAdjustmentFactor = slope;
        const std::uint64_t switches = switchesOfSearch();
        // The rounding mode lies below bit 16, the switches in bits 16 to 31 and the override
        // field from bit 32, so they do not overlap.
        const TypePairKey key(hardwareOf(fClient), scaledInput, toStoredIntegerType(output),
                              std::uint64_t{input.dtoMode} << 32 | switches << 16 | fRounding);
        if (const auto known = gSearchedSlopes.lookup(key)) {
            result = *known;
        } else {
            result = search(netSlope);
            // Another thread may have changed a switch while this one was searching.
            if (switchesOfSearch() == switches) gSearchedSlopes.insert(key, result);
            // `toString` calls `compute` again, which now finds the result in the cache.
            if ((TSTH_NetSlopeQuantizerDebugging->value() & 1) != 0) std::fputs(toString().c_str(), stdout);
        }
    } else {
        result = nearestSlope(slope, input);
    }
    // This must follow the cache access, because pairs that share an entry can differ in this
    // power. For a ratio of 0.75 the search sees 1.5 and the power is 0.5. Value and type exponent
    // change together, so the constant's stored integer stays the same.
    result.value *= power;
    result.type.fixedExponent += fPow2Exponent;
    return result;
}

bool NetSlopeAdjustQuantizer::operator==(NetSlopeAdjustQuantizer const& aOther) const
{
    // The simplest rounding counts as floor when quantizers are compared.
    const auto plain = [](fxpModeRounding aMode) { return aMode == FXP_ROUND_SIMPLEST ? FXP_ROUND_FLOOR : aMode; };
    fxpProdHardware const &hardware = hardwareOf(fClient), &others = hardwareOf(aOther.fClient);
    // The identity test also makes a quantizer equal to itself when its scaling contains a NaN,
    // which `sameType` does not match.
    return this == &aOther ||
           (sameType(fInputType, aOther.fInputType) && sameType(fOutputContainerType, aOther.fOutputContainerType) &&
            plain(fRounding) == plain(aOther.fRounding) &&
            hardware.getHWIntegerWordlengths()->isEqual(others.getHWIntegerWordlengths().get()) &&
            hardware.getHWIntDivRndMode() == others.getHWIntDivRndMode());
}

std::uint64_t NetSlopeAdjustQuantizer::absErrorFromIdeal() const
{
    constexpr std::size_t kPoints = 8192;
    const NormalizedScaling netSlope = netSlopeOf(fInputType, fOutputContainerType);
    // A result of 0 can also mean that the error could not be measured. The slope is tested first,
    // so a constant is not computed in vain.
    if (!netSlope.slopeSupportsRationalApproximation() || !shiftIsUseful(netSlope, fInputType) ||
        fInputType.wordLength > FXP_MAX_BITS || isFloating(Type()) || Type().wordLength > 64)
        return 0;
    // The constant is measured as a slope in [1, 2), so one below 1 needs more bits than its type has.
    if (magnitudeBits(Type()) - fPow2Exponent > 64) return 0;
    // Unlike the search, this uses the real output type, so only inputs whose products fit that
    // type count.
    const auto [low, high] = getInputStoredIntegerRange(fInputType, fOutputType, netSlope);
    const ExaminedIntegers examined(netSlope, fRounding, low, high, kPoints);
    // The answer's value already contains the power of two, so it is taken out of the exponent to
    // avoid counting it twice.
    return getMagnitudeErrorFromIdeal(examined, answer(), netSlope.FixedExponent() - fPow2Exponent, kWorstError);
}

static std::string argumentsOf(fxpDataTypeProp const& aType)
{
    char text[128];
    // Seventeen significant digits are enough to read a double back exactly.
    utSNprintf(text, sizeof text, "(%u, %d, %.17g, %d, %.17g)", aType.isSigned, aType.wordLength,
               aType.slopeAdjustmentFactor, aType.fixedExponent, aType.bias);
    return text;
}

static std::string clientLine(VarnexClientInterface const& aClient)
{
    if (aClient.isNullClient()) return "const VarnexClientInterface& client = FxpClientNull::getInstance();\n";
    HWIntegerWordLengths const& model = *hardwareOf(aClient).getHWIntegerWordlengths();
    std::string text = "FxpClientInternalTest client";
    // The separator starts as the opening bracket, so widths 8, 16 and 32 give "client(8, 16, 32
    // );".
    char const* before = "(";
    for (auto width = model.beginElementIterator(); !(width == model.endElementIterator()); ++width) {
        text += before + std::to_string(*width);
        before = ", ";
    }
    return text + " );\n";
}

// Builds the source of a test that repeats this quantization and expects the present result. The
// printed input and output types have a bias of 0, because the constructor cleared it.
std::string NetSlopeAdjustQuantizer::toString() const
{
    static const std::string dashes = std::string(76, '-') + '\n';
    const std::int32_t option = TSFEAT_BetterSlopeQuantization->value();
    char value[64];
    utSNprintf(value, sizeof value, "%.19g", Value());
    return "\n" + dashes + "Slope Adjust Quantization Type: " + getStringFromSignalType(Type()) +
           "Slope Adjust Quantized Value: " + value + "\n" + dashes + dashes +
           "KTTEST_F(testNetSlopeQuantization, TESTPOINT_NAME) {\n"
           "const fxpDataTypeProp inDtp" +
           argumentsOf(fInputType) + ";\nconst fxpDataTypeProp outDtp" + argumentsOf(fOutputType) +
           ";\nconst fxpModeRounding rndMode = " + getStringFromRoundMode(fRounding) + ";\n" + clientLine(fClient) +
           "const fxpDataTypeProp expQuantType" + argumentsOf(Type()) + ";\nconst double expQuantValue = " + value +
           ";\nNetSlopeAdjust_Expected expQuant(expQuantType, expQuantValue);\n"
           "EXPECT_TRUE(quantizationChecker(client, inDtp, outDtp, rndMode,FeatureTestUtil::FeatureStatus::" +
           (option == 0   ? "DISABLE"
            : option == 1 ? "ENABLE_NOMINAL_INT"
                          : "ENABLE_LARGEST_INT") +
           ", expQuant, 0));\n}\n" + dashes + dashes;
}

} // namespace VARNEX
