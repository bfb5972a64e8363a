/*
 * Chooses the types and slope corrections for fixed-point operations, using the target hardware of
 * the block where word lengths matter. One group of methods picks types: those around a negation,
 * the shortest type that holds given values, and the exponent that gives a fixed word length its
 * best precision. The other group computes the factor left over when slope adjustments don't
 * cancel, and reduces it to nothing, a shift or a stored multiplier. These correction methods
 * return a diagnostic, where null means success, so a caller must test it before using the
 * correction.
 */
#include <ktvarnex/fx1/fxp_data/DataTypeRule.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_data/raise.h"
#include "mpr/exact/ExactValue.h"
#include "ownNames.h"
#include "util/exactMath.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/dataTypeUtil/operationTypes.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_util/arrays/blockInputs.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace FXP {

using namespace TessarilFixedPoint::data;

DataTypeRule::~DataTypeRule() = default;

fxpProdHardware const& DataTypeRule::hardware() const { return hardwareOf(clientOrNullClient(fBlock.get())); }

DataType DataTypeRule::currentTargetIntT() const
{
    return DataType::signedT(int(hardware().getHWIntegerWordlengths()->getBitsPerNominalInteger()));
}

DataType DataTypeRule::promoteToContainer(DataType aType, bool aKeepsRange) const
{
    fxpDataTypeProp container = aType.container(fBlock.get()).getFxpDataTypeProp();
    // The added bits go below the old ones, so the upper end stays in place. 12 bits at exponent
    // -4 in a 16-bit container get exponent -4 + 12 - 16 = -8, and both types reach up to bit 8.
    // Without this the exponent stays and the range grows.
    if (aKeepsRange) container.fixedExponent += aType.wordLength() - container.wordLength;
    return container;
}

void DataTypeRule::uminus(DataType const& aInType, DataType const& aOutType, DataType& aInput, DataType& aBetween,
                          DataType& aOutput) const
{
    using namespace DatatypeRules;
    const fxpDataTypeProp in = aInType.getFxpDataTypeProp(), out = aOutType.getFxpDataTypeProp();
    // The early returns below rely on these defaults. Only the end of the method replaces them
    // with types whose biases have been moved.
    aInput = in;
    aOutput = out;
    VarnexClientInterface const* const client = clientOf(fBlock.get());
    const FloatPromotion promotion =
        combineForOperation(client, operationPromotionOf(client, in), operationPromotionOf(client, out));
    // Floating point is settled before any fixed-point rule, and the input and output types then
    // keep their biases.
    if (promotion.needPromoteToFloat()) {
        aBetween = floatingType(promotion.priority);
        return;
    }
    // The negation of true is -1, which needs a signed type.
    if (isBoolean(in)) {
        aBetween = currentTargetIntT();
        return;
    }
    // A biased value can have another sign than its stored integer, so that integer needs a signed type.
    fxpDataTypeProp between = in.bias == 0.0 ? in : limitedToMaxBits(mpr::getNegationType(in));
    if (hardware().isHWDeviceTypeMicropcessor()) {
        HWIntegerWordLengths& model = *hardware().getHWIntegerWordlengths();
        const int length = between.wordLength;
        // A length that takes several words is promoted with the block's own container rule. A
        // shorter one takes the container length that the hardware model gives for integers.
        if (model.isMultiWord(unsigned(length))) {
            between = DataType(between).container(fBlock.get()).getFxpDataTypeProp();
        } else {
            between.wordLength = int(model.getContainerWordLength(unsigned(length), HW_CONTAINER_FROM_INT));
            // With at least one bit more, a signed type holds all values of the unsigned one and
            // their negations: 255 from 8 bits becomes -255 in 16. An unsigned type that already
            // fills its container stays unsigned.
            if (between.wordLength > length) between.isSigned = 1;
        }
    }
    between.bias = 0.0;
    aBetween = between;
    // A boolean output can't take over the input's bias, so both ends keep their types.
    if (isBoolean(out)) return;
    fxpDataTypeProp input = in, output = out;
    input.bias = 0.0;
    // The negation now works without biases, and the output's bias makes up for it. With input
    // bias 3 and output bias 1, the value 5 enters as 2 and is negated to -2. Stored under bias 4
    // that is a scaled part of -6, which reads as -5 under the real bias 1.
    output.bias = in.bias + out.bias;
    aInput = input;
    aOutput = output;
}

// Finds the highest and the lowest bit that the nonzero values use and makes a type that spans
// them. Returns whether this type holds all the values exactly. The type is set even when the
// answer is false.
bool DataTypeRule::fullFxpPrecision(double const* aValues, unsigned long aCount, bool aAllowsLonger, bool aToContainer,
                                    DataType& aType) const
{
    HWIntegerWordLengths const& model = *hardware().getHWIntegerWordlengths();
    bool hasNegative = false, isExact = true;
    int top = std::numeric_limits<int>::min(), lowest = std::numeric_limits<int>::max();
    for (double const* value = aValues; value != aValues + aCount; ++value) {
        // A zero fits in any type and must not move either end.
        if (*value == 0.0) continue;
        // The answer is then false, but the value still takes part in the search below.
        if (!std::isfinite(*value)) isExact = false;
        if (*value < 0.0) hasNegative = true;
        const DataType shortest = DataValue::canonicalFixpt(*value).fixptShrinkWordLength().getDataType();
        // For 2.5 and 7 the shortest signed types have 4 bits at exponent -1 and 4 bits at
        // exponent 0. So `top` is 4, `lowest` is -1, and the length becomes 4 + 1 - 1 = 4 without
        // a sign: unsigned 4 bits at exponent -1, which reach 7.5.
        top = std::max(top, shortest.fixedExponent() + shortest.wordLength());
        lowest = std::min(lowest, shortest.fixedExponent());
    }
    // The starting values are still in place, so there were no values or only zeros.
    if (top < lowest) {
        aType = DataType::unsignedT(aToContainer ? int(model.getBitsPerSmallestInteger()) : 1);
        return true;
    }
    // `top` includes a sign bit, which an unsigned type doesn't need.
    const int length = top - lowest - !hasNegative;
    const int longest =
        aAllowsLonger || hardware().isHWDeviceTypeASIC() ? FXP_MAX_BITS : int(model.getBitsPerLargestInteger());
    // Bits beyond the limit are dropped at the low end, which keeps the range and gives up
    // precision. A length of 40 with a limit of 32 raises the exponent by 8, and the method
    // returns false.
    const int excess = std::max(length - longest, 0);
    aType = makeFixedPoint(hasNegative, length - excess, lowest + excess);
    // Keeping the range puts the extra bits below the lowest one, so the values remain exact.
    if (aToContainer) aType = promoteToContainer(aType, true);
    return isExact && excess == 0;
}

// Changes only the exponent of `aType`; word length and signedness stay as the caller set them.
// Double, single and other true floating-point types are left alone.
void DataTypeRule::bestPrecision(double const* aValues, unsigned long aCount, DataType& aType)
{
    if (aType.isTrueFloat()) return;
    fxpDataTypeProp type = aType.getFxpDataTypeProp();
    if (!isBinaryPoint(type)) raise<InvalidTypeforBestPrecision>();
    // Without a value the search below would leave the exponent at its starting minimum.
    if (aCount == 0) raise<InvalidNumber>();

    double const* const end = aValues + aCount;
    // The largest exponent wins, because a smaller one would not leave enough range for the value
    // that asked for it.
    type.fixedExponent = std::numeric_limits<int>::min();
    for (double const* value = aValues; value != end; ++value)
        type.fixedExponent = std::max(type.fixedExponent, fxpBestPrecisionExponent(*value, &type));
    if (isFixedPoint(type)) {
        // Drop the fraction bits that are zero in all quantized values.
        constexpr fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
        constexpr int kNone = std::numeric_limits<int>::max();
        int lowest = kNone;
        for (double const* value = aValues; value != end; ++value) {
            const double quantized = fxpScQuantize(nullptr, *value, &type, &kChoices);
            // A zero has no lowest bit. If all values quantize to zero, the exponent found above
            // stays.
            if (quantized == 0.0) continue;
            const DataValue stored = DataValue::canonicalFixpt(quantized).removeTrailingZeros();
            lowest = std::min(lowest, stored.getDataType().fixedExponent());
        }
        // The exponent is only ever raised here, and not past 0. For 1.5 and 3 in signed 8 bits it
        // starts at -5; the lowest bit in use is 2^-1, so it becomes -1. If all values were
        // multiples of 4, it would stop at 0.
        if (lowest != kNone) type.fixedExponent = std::max(type.fixedExponent, std::min(lowest, 0));
    }
    aType = type;
}

/// Whether the correction is of the kind `None`.
static bool isUncorrected(bool aSkips, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aFirst,
                          fxpDataTypeProp const& aSecond)
{
    return aSkips || isDoubleOrSingle(aOutType) || aOutType.bias != 0.0 || aFirst.bias != 0.0 || aSecond.bias != 0.0;
}
static bool isUncorrected(bool aSkips, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType)
{
    // With both adjustments at 1 the factor is exactly 1, so the kind stays `None`. The dot
    // product has no such shortcut and reports `One` in that case.
    return isUncorrected(aSkips, aOutType, aInType, aInType) ||
           (aInType.slopeAdjustmentFactor == 1.0 && aOutType.slopeAdjustmentFactor == 1.0);
}

/// Sets the kind and the shift of a correction whose value already holds `aFactor` in `aType`.
static void classify(double aFactor, fxpDataTypeProp& aType, FractionCorrection& aCorrection)
{
    int exponent;
    // The fraction lies from 0.5 up to 1, and is 0.5 only for a power of two. The factor 4 is 0.5
    // * 2^3 and gives shift 2; 0.25 is 0.5 * 2^-1 and gives shift -2.
    if (fxpFrexp(aFactor, &exponent) != 0.5) {
        aCorrection.kind = FractionCorrection::Multiplier;
        fxpRemoveTrailingZeros(aCorrection.value, &aType);
        return;
    }
    aCorrection.shift = exponent - 1;
    aCorrection.kind = aCorrection.shift == 0 ? FractionCorrection::One : FractionCorrection::PowerOfTwo;
}

tssvDiagnosticImpl* DataTypeRule::dotProductFractionCorrection(bool aSkips, fxpDataTypeProp const* aOutType,
                                                               fxpDataTypeProp const* aFirstType,
                                                               fxpDataTypeProp const* aSecondType,
                                                               FractionCorrection* aCorrection,
                                                               fxpDataTypeProp* aCorrectionType)
{
    *aCorrection = {};
    if (isUncorrected(aSkips, *aOutType, *aFirstType, *aSecondType)) return nullptr;
    // Only the slope adjustments enter the factor, not the fixed exponents, which are powers of
    // two. Adjustments of 1.5 and 1.5 with an output of 1.125 give 2, a correction by the shift 1.
    const double factor =
        aFirstType->slopeAdjustmentFactor * aSecondType->slopeAdjustmentFactor / aOutType->slopeAdjustmentFactor;
    // A factor of 1 leaves `*aCorrectionType` as the caller passed it.
    if (factor != 1.0) {
        fxpDataTypeProp& type = *aCorrectionType = *aOutType;
        type.slopeAdjustmentFactor = 1.0;
        type.fixedExponent = fxpBestPrecisionExponent(factor, &type);
        fxpScalarOversized value;
        tssvDiagnosticImpl* const diagnostic =
            fhpConvertRwvDbl2Fat(fBlock.get(), &value, &type, factor, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        if (diagnostic != nullptr) return diagnostic;
        fhpReformatFat2Thin(aCorrection->value, &value, &type);
    }
    // The kind follows the ideal factor here, even though the stored value was rounded to the
    // type.
    classify(factor, *aCorrectionType, *aCorrection);
    return nullptr;
}

/// Quantizes a factor into the correction's type, and classifies the quantized value rather than the ideal one.
static tssvDiagnosticImpl* quantize(fxpBlockProperties* aBlock, double aFactor, FractionCorrection& aCorrection)
{
    fxpDataTypeProp& type = aCorrection.type;
    type.fixedExponent = fxpBestPrecisionExponent(aFactor, &type);
    tssvDiagnosticImpl* const diagnostic =
        fxpScNetScalingCastAndDiagnostic(aBlock, aCorrection.value, &type, aFactor, true);
    if (diagnostic != nullptr) return diagnostic;
    classify(fxpScGetRealWorldValue(nullptr, aCorrection.value, &type), type, aCorrection);
    // The sign is the opposite of the one that the dot product reports: a factor of 0.5 gives
    // shift 1 here and -1 there.
    aCorrection.shift = -aCorrection.shift;
    return nullptr;
}

tssvDiagnosticImpl* DataTypeRule::getFractionCorrectionForReciprocal(bool aSkips, fxpDataTypeProp const& aInType,
                                                                     fxpDataTypeProp const& aOutType,
                                                                     FractionCorrection& aCorrection)
{
    aCorrection = {};
    if (isUncorrected(aSkips, aOutType, aInType)) return nullptr;
    // The factor is positive, so an unsigned type of the output's length spends no bit on a sign.
    // Its exponent is set in quantize.
    aCorrection.type = makeFixedPoint(false, aOutType.wordLength);
    return quantize(fBlock.get(), 1.0 / aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor, aCorrection);
}

tssvDiagnosticImpl* DataTypeRule::getFractionCorrectionForSquare(bool aSkips, fxpDataTypeProp const& aInType,
                                                                 fxpDataTypeProp const& aOutType, MathMode const& aMode,
                                                                 FractionCorrection& aCorrection)
{
    aCorrection = {};
    if (isUncorrected(aSkips, aOutType, aInType)) return nullptr;
    const double factor =
        aInType.slopeAdjustmentFactor * aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor;

    // No correction applies when the target realizes the net slope by an integer division.
    fxpDataTypeProp net = aOutType, product, in = aInType;
    // The input adjustments are already part of the factor and must not count twice.
    in.slopeAdjustmentFactor = 1.0;
    // The net type holds the inverse of the factor, since dividing by that inverse multiplies by
    // the factor.
    tssvDiagnosticImpl* const diagnostic =
        fxpDataTypeSetScalingNorm(fBlock.get(), &net, 1.0 / factor, aOutType.fixedExponent, 0.0);
    if (diagnostic != nullptr) return diagnostic;
    bool divides;
    fxpDataTypePropMulUseIntDivNetSlope(fBlock.get(), &net, &product, &in, &in, &divides, aMode.rounding);
    if (divides) return nullptr;

    aCorrection.type = aOutType;
    aCorrection.type.slopeAdjustmentFactor = 1.0;
    return quantize(fBlock.get(), factor, aCorrection);
}

/// Returns a signed type of the input's word length with `aIntegerBits` integer bits, including the sign. Double and
/// single stay as they are, and a scaled double becomes a double.
static fxpDataTypeProp polarType(fxpDataTypeProp const& aInType, int aIntegerBits)
{
    if (isScaledDouble(aInType)) return kDoubleType;
    if (isDoubleOrSingle(aInType)) return aInType;
    // The sign counts as an integer bit. 16 bits with one integer bit get exponent -15 and cover
    // -1 up to just below 1; with two they get exponent -14 and cover -2 up to just below 2.
    return makeFixedPoint(true, aInType.wordLength, aIntegerBits - aInType.wordLength);
}
void DataTypeRule::GetMagAng2CmpxKFactorDTypeProp(fxpDataTypeProp const* aInType, fxpDataTypeProp& aOutType) const
{
    aOutType = polarType(*aInType, 1);
}
void DataTypeRule::GetMagAng2CmpxLutDTypeProp(fxpDataTypeProp const* aInType, fxpDataTypeProp& aOutType) const
{
    aOutType = polarType(*aInType, 2);
}

} // namespace FXP
