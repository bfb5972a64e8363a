#include "client/clientQueries.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/ExactValue.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>

namespace FXP {

using namespace TessarilFixedPoint::data;

namespace {

constexpr int kMantissaBits = 53;

/// A record may hold anything.
bool hasScaling(fxpDataTypeProp const& aType)
{
    return std::isfinite(aType.bias) && std::isfinite(aType.slopeAdjustmentFactor) && aType.slopeAdjustmentFactor > 0.0;
}

/// Whether a double holds a value; one that the slope has rounded counts when it leads back to the same integer.
bool isExactDouble(DataValue const& aValue)
{
    fxpDataTypeProp type = aValue.getDataType().getFxpDataTypeProp();
    if (!isFixedPoint(type)) return true;
    const double bias = type.bias;
    type.bias = 0.0;
    const double number = fhpConvertFat2RwvDbl(&aValue.getFatVal(), &type);
    if (!std::isfinite(number + bias)) return false;
    for (const int rounding : {FXP_ROUND_CEIL, FXP_ROUND_FLOOR}) {
        DataStorage back;
        fhpConvertRwvDbl2Fat(nullptr, &back, &type, number, rounding, FXP_OVERFLOW_WRAP);
        if (loadBits(back) != loadBits(aValue.getFatVal())) return false;
    }
    if (bias == 0.0) return true;
    const Integer sum = add(mpr::exactFloat(number), mpr::exactFloat(bias)).value;
    return sum.sign() == 0 || sum.length() - sum.trailingZeros() <= kMantissaBits;
}

bool isExactSingle(DataValue const& aValue)
{
    fxpDataTypeProp const& type = aValue.getDataType().getFxpDataTypeProp();
    if (isSingleMode(type) || isHalf(type)) return true;
    const double number = aValue.toDouble();
    return isExactDouble(aValue) && (!std::isfinite(number) || double(float(number)) == number);
}

bool isExactHalf(DataValue const& aValue)
{
    using namespace half_scalar::impl;
    if (isHalf(aValue.getDataType().getFxpDataTypeProp())) return true;
    const double number = aValue.toDouble();
    return isExactSingle(aValue) &&
           (!std::isfinite(number) || convertHalfToDouble(convertDoubleToHalf(number)) == number);
}

/// Whether a stored integer is one of another type that differs in word length and fixed exponent alone.
bool isStoredIn(DataStorage const& aValue, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    DataStorage cast;
    fhpFsoConvertFat2FatRad(nullptr, &cast, &aOutType, aValue, &aInType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE);
    return fxp_FAT_ValueCompareBinPt(&aValue, &aInType, &cast, &aOutType) == 0;
}

/// At full precision a floating value must be whole units of the type.
bool floatFits(DataValue const& aValue, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    const double units = (aValue.toDouble() - aOutType.bias) / aOutType.slopeAdjustmentFactor;
    DataStorage stored;
    fxpDataTypeProp type;
    fhpQuantizeRwvDbl2FatBestPrecision(nullptr, &stored, &type, aInType.wordLength - int(aInType.exponentBits), units);
    return std::isfinite(units) && isStoredIn(stored, type, aOutType);
}

/// Between different slopes and biases no cast can tell: it rounds its constants, and finds values that aren't there.
bool fixedFits(DataValue const& aValue, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    const double slope = aOutType.slopeAdjustmentFactor, bias = aOutType.bias;
    if (sameSlopeAndBias(aInType, aOutType)) return isStoredIn(aValue.getFatVal(), aInType, aOutType);

    // Doubles round slopes like 0.1, so that 3 * 0.1 isn't 0.3. That counts as equal while it is far below a unit.
    const double number = aValue.toDouble();
    const double noise = (std::abs(number) + std::abs(aInType.bias) + std::abs(bias)) * 0x1p-50;
    if (noise < std::min(totalSlope(aInType), totalSlope(aOutType)) / 4.0) {
        DataStorage nearest;
        fhpConvertRwvDbl2Fat(nullptr, &nearest, &aOutType, number, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        return std::abs(fhpConvertFat2RwvDbl(&nearest, &aOutType) - number) <= noise;
    }

    if (!hasScaling(aInType) || !hasScaling(aOutType)) return false;
    const mpr::ExactValue unbiased = subtract(exactValue(aValue.getFatVal(), aInType), mpr::exactFloat(bias));
    const auto divide = [&](fxpModeRounding aRounding) {
        return mpr::divide(unbiased, mpr::exactFloat(slope), aOutType, aRounding, FXP_OVERFLOW_SATURATE, false);
    };
    const mpr::Quotient above = divide(FXP_ROUND_CEIL), below = divide(FXP_ROUND_FLOOR);
    return above.event == mpr::Event::none && below.event == mpr::Event::none && above.value == below.value;
}

/// Tells a client what happens to a value on its way into a type; its counts tell of nothing else then. False when it
/// stops that.
bool tellOfCasts(fxpBlockProperties* aBlock, DataStorage const& aValue, fxpDataTypeProp const& aInType,
                 fxpDataTypeProp const& aOutType)
{
    fxpLogStruct_tag& log = *aBlock->getFxpClientProp()->getFxpLogs();
    log.overflows = log.saturations = 0;
    if (fxpDataTypeCoversDataTypeSameSlope(&aOutType, &aInType) == 1) return true;
    for (const int rounding : {FXP_ROUND_CEIL, FXP_ROUND_FLOOR}) {
        DataStorage cast;
        tssvDiagnosticImpl* diagnostic =
            fhpFsoConvertFat2Fat(aBlock, &cast, &aOutType, aValue, &aInType, rounding, FXP_OVERFLOW_SATURATE);
        if (diagnostic != nullptr) {
            tssvDiscardDiagnostic(diagnostic);
            return false;
        }
        if (isFloating(aInType)) break;
    }
    return true;
}

/// What `aAsk` answers for the exact fixed-point form of a scaled double; `aOtherwise` when there is none.
template <class Answer, class Ask> Answer askFixpt(DataValue const& aValue, Answer aOtherwise, Ask const& aAsk)
{
    try {
        return aAsk(aValue.toFixpt());
    } catch (foundation::core::except::IException const&) {
        return aOtherwise;
    }
}

} // namespace

bool DataValue::fitsIn(DataType const& aType, fxpBlockProperties* aBlock) const
{
    fxpDataTypeProp in = record(), out = storable(aType);
    if (sameType(in, out)) return true;
    if (isScaledDouble(in))
        return askFixpt(*this, false, [&](DataValue const& aFixpt) { return aFixpt.fitsIn(aType, aBlock); });
    if (isScaledDouble(out)) {
        if (!sameSlopeAndBias(in, out)) return false;
        return askFixpt(*this, false, [&](DataValue const& aFixpt) {
            fxpDataTypeProp type = aFixpt.fType.binaryPart().getFxpDataTypeProp();
            return !__builtin_sub_overflow(type.fixedExponent, out.fixedExponent, &type.fixedExponent) &&
                   isExactDouble({type, aFixpt.fStorage});
        });
    }
    fxpChangeBooleanToUfix1(&in);
    fxpChangeBooleanToUfix1(&out);
    if (sameType(in, out)) return true;
    if (isDoubleMode(out)) return isExactDouble(*this);
    if (isSingleMode(out)) return isExactSingle(*this);
    if (isHalf(out)) return isExactHalf(*this);
    const bool isHeard = clientOf(aBlock) != nullptr && aBlock != getDefaultBlockProperties();
    if (isHeard && !tellOfCasts(aBlock, fStorage, in, out)) return false;
    return isFloating(in) ? floatFits(*this, in, out) : fixedFits(*this, in, out);
}

bool DataValue::fitsIn(DataType const& aType, MathControl&) const { return fitsIn(aType, nullptr); }

int DataValue::compareToZero(fxpBlockProperties*) const
{
    if (fType.isTrueFixpt())
        return fxp_FAT_IsZero(&fStorage, &record()) ? 0 : exactValue(fStorage, record()).value.sign();
    const double number = toDouble();
    return (number > 0.0) - (number < 0.0);
}

bool DataValue::isNaN() const { return fType.hasNaNs() && std::isnan(toDouble()); }
bool DataValue::isInf() const { return fType.hasInfs() && std::isinf(toDouble()); }

bool DataValue::isInteger() const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [](DataValue const& aFixpt) { return aFixpt.isInteger(); });
    if (isExactDouble(*this)) {
        const double number = toDouble();
        return std::isfinite(number) && fxpFloor(number) == number;
    }
    if (!std::isfinite(record().bias)) raise<DTBiasNotZero>();
    if (!hasScaling(record())) return false;
    if (fitsIn(DataType::intT(isSigned(), FXP_MAX_BITS), nullptr)) return true;
    const mpr::ExactValue exact = exactValue(fStorage, record());
    const bool isWhole = exact.value.sign() == 0 || exact.type.fixedExponent + exact.value.trailingZeros() >= 0;
    if (!isWhole && fxpFloor(record().bias) != record().bias) raise<DTBiasNotZero>();
    return isWhole;
}

bool DataValue::isEvenInteger() const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [](DataValue const& aFixpt) { return aFixpt.isEvenInteger(); });
    if (!isInteger()) return false;
    if (isBoolean(record())) raise<NotSupportBoolean>();
    if (fType.isTrueFloat()) return fxpFloor(toDouble() / 2.0) == toDouble() / 2.0;
    fxpDataTypeProp half = record();
    --half.fixedExponent;
    half.bias /= 2.0;
    return DataValue(half, fStorage).isInteger();
}

bool DataValue::isPower2(fxpBlockProperties* aBlock) const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [&](DataValue const& aFixpt) { return aFixpt.isPower2(aBlock); });
    if (compareToZero(aBlock) != 1) return false;
    if (fType.isTrueFixpt() && isBinaryPoint(record())) return chunkIsPowerOfTwo(&fStorage);
    int exponent;
    const double number = toDouble();
    return isExactDouble(*this) && std::isfinite(number) && fxpFrexp(number, &exponent) == 0.5;
}

int DataValue::log2Value(fxpBlockProperties* aBlock) const
{
    if (!isPower2(aBlock)) raise<DTNotPower2>();
    if (isScaledDouble(record())) return toFixpt().log2Value(aBlock);
    if (fType.isTrueFixpt() && isBinaryPoint(record()))
        return chunkLog2IfPowerOfTwo(&fStorage) + record().fixedExponent;
    int exponent;
    fxpFrexp(toDouble(), &exponent);
    return exponent - 1;
}

int DataValue::floorLog2Value() const
{
    const bool isPositive =
        fType.isTrueFixpt() && loadStored(fStorage, record()) != 0 && !isStoredNegative(fStorage, record());
    if (!isPositive || record().fixedExponent != 0) raise<fxpDefaultMsg>();
    return topBit(loadBits(fStorage));
}

bool DataValue::isNegativeOne(MathControl& aControl, fxpBlockProperties* aBlock) const
{
    return isNegative(aBlock) && abs(aControl).floorLog2Value() == 0;
}

} // namespace FXP
