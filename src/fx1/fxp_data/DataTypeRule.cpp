#include "fx1/fxp_data/DataTypeRule.h"

#include "dataTypeUtil/floatPromotion.h"
#include "dataTypeUtil/operationTypes.h"
#include "dataTypeUtil/typeOperations.h"
#include "fx1/fxp_data/DataValue.h"
#include "fx1/fxp_data/raise.h"
#include "fx1/fxp_util/blockInputs.h"
#include "fx1/fxp_util/netScalingDiagnostics.h"
#include "fx1/fxp_util/realWorldValues.h"
#include "type_basic/thinValue.h"
#include "util/exactMath.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace FXP {

using namespace TessarilFixedPoint::data;

DataTypeRule::~DataTypeRule() = default;

fxpProdHardware const& DataTypeRule::hardware() const { return hardwareOf(clientOrNull(fBlock.get())); }

DataType DataTypeRule::currentTargetIntT() const
{
    return DataType::signedT(int(hardware().getHWIntegerWordlengths()->getBitsPerNominalInteger()));
}

DataType DataTypeRule::promoteToContainer(DataType aType, bool aKeepsRange) const
{
    fxpDataTypeProp container = aType.container(fBlock.get()).getFxpDataTypeProp();
    if (aKeepsRange) container.fixedExponent += aType.wordLength() - container.wordLength;
    return container;
}

void DataTypeRule::uminus(DataType const& aInType, DataType const& aOutType, DataType& aInput, DataType& aBetween,
                          DataType& aOutput) const
{
    using namespace DatatypeRules;
    const fxpDataTypeProp in = aInType.getFxpDataTypeProp(), out = aOutType.getFxpDataTypeProp();
    aInput = in;
    aOutput = out;
    VarnexClientInterface const* const client = clientOf(fBlock.get());
    const FloatPromotion promotion =
        combineForOperation(client, operationPromotionOf(client, in), operationPromotionOf(client, out));
    if (promotion.isFloating()) {
        aBetween = floatingType(promotion.priority);
        return;
    }
    if (isBoolean(in)) {
        aBetween = currentTargetIntT();
        return;
    }
    fxpDataTypeProp between = in;
    if (hardware().isHWDeviceTypeMicropcessor()) {
        HWIntegerWordLengths const& model = *hardware().getHWIntegerWordlengths();
        if (model.isMultiWord(unsigned(in.wordLength))) {
            between = aInType.container(fBlock.get()).getFxpDataTypeProp();
        } else {
            auto width = model.beginIntegerElementIterator();
            while (!(width == model.endElementIterator()) && int(*width) < in.wordLength) ++width;
            if (!(width == model.endElementIterator()) && int(*width) > in.wordLength) {
                between.wordLength = int(*width);
                between.isSigned = 1;
            }
        }
    }
    between.bias = 0.0;
    aBetween = between;
    if (isBoolean(out)) return;
    fxpDataTypeProp input = in, output = out;
    input.bias = 0.0;
    output.bias = in.bias + out.bias;
    aInput = input;
    aOutput = output;
}

static int bestExponent(double aValue, fxpDataTypeProp const& aType)
{
    const int exponent = fxpBestPrecisionExponent(aValue, &aType);
    return exponent < -2147483646 ? 0 : exponent;
}

bool DataTypeRule::fullFxpPrecision(double const* aValues, unsigned long aCount, bool aAllowsLonger, bool aToContainer,
                                    DataType& aType) const
{
    HWIntegerWordLengths const& model = *hardware().getHWIntegerWordlengths();
    double const* const end = aValues + aCount;
    const bool hasNegative = std::any_of(aValues, end, [](double aValue) { return aValue < 0.0; });
    fxpDataTypeProp type = makeFixedPoint(hasNegative, FXP_MAX_BITS);
    if (std::all_of(aValues, end, [](double aValue) { return aValue == 0.0; })) {
        type.wordLength = aToContainer ? int(model.getBitsPerSmallestInteger()) : 1;
        aType = type;
        return true;
    }
    int top = std::numeric_limits<int>::min(), lowest = std::numeric_limits<int>::max();
    for (double const* value = aValues; value != end; ++value) {
        if (*value == 0.0) continue;
        type.fixedExponent = bestExponent(*value, type);
        const DataValue quantized =
            DataValue::fromDouble(type, *value, MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));
        const fxpDataTypeProp shrunk = quantized.fixptShrinkWordLength().getDataType().getFxpDataTypeProp();
        top = std::max(top, shrunk.wordLength - 1 + shrunk.fixedExponent);
        lowest = std::min(lowest, shrunk.fixedExponent);
    }
    type.fixedExponent = lowest;
    type.wordLength = top - lowest + 1;
    const auto cutTo = [&](int aLongest) {
        const int excess = std::max(type.wordLength - aLongest, 0);
        type.wordLength -= excess;
        type.fixedExponent += excess;
        return excess != 0;
    };
    bool isExact = !cutTo(FXP_MAX_BITS);
    if (!hardware().isHWDeviceTypeASIC()) {
        if (!aAllowsLonger && cutTo(int(model.getBitsPerLargestInteger())))
            isExact = false;
        else if (aToContainer)
            type = promoteToContainer(type, true).getFxpDataTypeProp();
    }
    aType = type;
    return isExact;
}

void DataTypeRule::bestPrecision(double const* aValues, unsigned long aCount, DataType& aType)
{
    if (aType.isTrueFloat()) return;
    fxpDataTypeProp type = aType.getFxpDataTypeProp();
    if (!isBinaryPoint(type)) raise<InvalidTypeforBestPrecision>();
    if (aCount == 0) raise<InvalidNumber>();

    int exponent = std::numeric_limits<int>::min();
    for (unsigned long index = 0; index < aCount; ++index)
        exponent = std::max(exponent, bestExponent(aValues[index], type));
    type.fixedExponent = exponent;
    aType = type;
    if (!aType.isTrueFixpt()) return;

    constexpr fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    std::vector<double> quantized(aValues, aValues + aCount);
    for (double& value : quantized) value = fxpScQuantize(nullptr, value, &type, &kChoices);
    if (std::all_of(quantized.begin(), quantized.end(), [](double aValue) { return aValue == 0.0; })) return;
    for (; type.fixedExponent < 0; aType = type) {
        ++type.fixedExponent;
        for (const double value : quantized)
            if (fxpScQuantize(nullptr, value, &type, &kChoices) != value) return;
    }
}

/// Whether there is nothing to correct.
static bool isUncorrected(bool aSkips, fxpDataTypeProp const& aOutType,
                          std::initializer_list<fxpDataTypeProp const*> aTypes)
{
    return aSkips || isDoubleMode(aOutType) || isSingleMode(aOutType) || aOutType.bias != 0.0 ||
           std::any_of(aTypes.begin(), aTypes.end(), [](auto* aType) { return aType->bias != 0.0; });
}

/// Tells a power of two; 0 is 2^0.
static bool isPowerOfTwo(double aValue, int& aExponent)
{
    const bool isPower = fxpFrexp(aValue, &aExponent) == 0.5;
    --aExponent;
    return isPower;
}

tssvDiagnosticImpl* DataTypeRule::dotProductFractionCorrection(bool aSkips, fxpDataTypeProp const* aOutType,
                                                               fxpDataTypeProp const* aFirstType,
                                                               fxpDataTypeProp const* aSecondType,
                                                               FractionCorrection* aCorrection,
                                                               fxpDataTypeProp* aCorrectionType)
{
    *aCorrection = {};
    if (isUncorrected(aSkips, *aOutType, {aFirstType, aSecondType})) return nullptr;
    const double factor =
        aFirstType->slopeAdjustmentFactor * aSecondType->slopeAdjustmentFactor / aOutType->slopeAdjustmentFactor;
    if (factor == 1.0) {
        aCorrection->kind = FractionCorrection::One;
        return nullptr;
    }
    fxpDataTypeProp type = *aOutType;
    type.slopeAdjustmentFactor = 1.0;
    type.bias = 0.0;
    type.fixedExponent = fxpBestPrecisionExponent(factor, &type);
    *aCorrectionType = type;
    fxpScalarOversized value;
    tssvDiagnosticImpl* const diagnostic =
        fhpConvertRwvDbl2Fat(fBlock.get(), &value, &type, factor, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    if (diagnostic != nullptr) return diagnostic;
    fhpReformatFat2Thin(aCorrection->value, &value, &type);
    int shift;
    if (isPowerOfTwo(factor, shift)) {
        aCorrection->kind = FractionCorrection::PowerOfTwo;
        aCorrection->shift = shift;
    } else {
        aCorrection->kind = FractionCorrection::Multiplier;
        fxpRemoveTrailingZeros(aCorrection->value, aCorrectionType);
    }
    return nullptr;
}

/// Stores a factor in the correction's type; what that makes of it decides.
tssvDiagnosticImpl* DataTypeRule::quantize(double aValue, FractionCorrection& aCorrection) const
{
    aCorrection.type.fixedExponent = fxpBestPrecisionExponent(aValue, &aCorrection.type);
    tssvDiagnosticImpl* const diagnostic =
        fxpScNetScalingCastAndDiagnostic(fBlock.get(), aCorrection.value, &aCorrection.type, aValue, true);
    if (diagnostic != nullptr) return diagnostic;
    const double factor = fxpScGetRealWorldValue(nullptr, aCorrection.value, &aCorrection.type);
    int shift;
    if (factor == 1.0) {
        aCorrection.kind = FractionCorrection::One;
    } else if (isPowerOfTwo(factor, shift)) {
        aCorrection.kind = FractionCorrection::PowerOfTwo;
        aCorrection.shift = -shift;
    } else {
        aCorrection.kind = FractionCorrection::Multiplier;
        fxpRemoveTrailingZeros(aCorrection.value, &aCorrection.type);
    }
    return nullptr;
}

tssvDiagnosticImpl* DataTypeRule::getFractionCorrectionForReciprocal(bool aSkips, fxpDataTypeProp const& aInType,
                                                                     fxpDataTypeProp const& aOutType,
                                                                     FractionCorrection& aCorrection)
{
    aCorrection = {};
    if (isUncorrected(aSkips, aOutType, {&aInType}) ||
        (aInType.slopeAdjustmentFactor == 1.0 && aOutType.slopeAdjustmentFactor == 1.0))
        return nullptr;
    const double factor = 1.0 / aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor;
    if (factor == 1.0) {
        aCorrection.kind = FractionCorrection::One;
        return nullptr;
    }
    aCorrection.type = makeFixedPoint(false, aOutType.wordLength);
    return quantize(factor, aCorrection);
}

tssvDiagnosticImpl* DataTypeRule::getFractionCorrectionForSquare(bool aSkips, fxpDataTypeProp const& aInType,
                                                                 fxpDataTypeProp const& aOutType, MathMode const& aMode,
                                                                 FractionCorrection& aCorrection)
{
    aCorrection = {};
    if (isUncorrected(aSkips, aOutType, {&aInType}) ||
        (aInType.slopeAdjustmentFactor == 1.0 && aOutType.slopeAdjustmentFactor == 1.0))
        return nullptr;
    const double factor =
        aInType.slopeAdjustmentFactor * aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor;
    if (factor == 1.0) {
        aCorrection.kind = FractionCorrection::One;
        return nullptr;
    }
    // The target may rather divide by the net slope.
    fxpDataTypeProp net = isBoolean(aOutType) ? kUint8Type : aOutType, product = makeFixedPoint(true, 16), in = aInType;
    net.slopeAdjustmentFactor = 1.0 / factor;
    in.slopeAdjustmentFactor = 1.0;
    if (tssvDiagnosticImpl* const diagnostic = fxpSlopeNormalize(fBlock.get(), &net)) return diagnostic;
    bool divides;
    fxpDataTypePropMulUseIntDivNetSlope(fBlock.get(), &net, &product, &in, &in, &divides, aMode.rounding);
    if (divides) return nullptr;
    aCorrection.type = aOutType;
    aCorrection.type.slopeAdjustmentFactor = 1.0;
    return quantize(factor, aCorrection);
}

/// A signed fraction of the input's length with so many integer bits, sign included.
static fxpDataTypeProp polarType(fxpDataTypeProp const& aInType, int aIntegerBits)
{
    if (isScaledDouble(aInType)) return kDoubleType;
    if (isDoubleMode(aInType) || isSingleMode(aInType)) return aInType;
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
