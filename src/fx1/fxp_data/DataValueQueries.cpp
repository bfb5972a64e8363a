#include "client/clientQueries.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/ExactValue.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/scaledComparison.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>

namespace FXP {

using namespace TessarilFixedPoint::data;

namespace {

/// Whether the bias is finite and the slope adjustment positive and finite. A type made from a raw record is unchecked.
bool hasValidScaling(fxpDataTypeProp const& aType)
{
    return std::isfinite(aType.bias) && std::isfinite(aType.slopeAdjustmentFactor) && aType.slopeAdjustmentFactor > 0.0;
}

/// Whether a double holds the value exactly. If a decimal slope made it inexact within the allowance, the double must
/// also convert back to the same stored integer.
bool isExactDouble(DataValue const& aValue)
{
    fxpDataTypeProp type = aValue.getDataType().getFxpDataTypeProp();
    if (!isFixedPoint(type)) return true;
    const double bias = type.bias;
    type.bias = 0.0;
    const double number = fhpConvertFat2RwvDbl(&aValue.getFatVal(), &type);
    if (!std::isfinite(number + bias) || !hasValidScaling(type)) return false;
    if (mpr::compareScaled(storedInteger(aValue.getFatVal(), type), type, number) != 0) return false;
    for (const int rounding : {FXP_ROUND_CEIL, FXP_ROUND_FLOOR}) {
        DataStorage back;
        fhpConvertRwvDbl2Fat(nullptr, &back, &type, number, rounding, FXP_OVERFLOW_WRAP);
        if (loadBits(back) != loadBits(aValue.getFatVal())) return false;
    }
    if (bias == 0.0) return true;
    const Integer sum = add(mpr::exactFloat(number), mpr::exactFloat(bias)).value;
    return sum.sign() == 0 || sum.length() - sum.trailingZeros() <= kDoubleFormat.mantissaBits;
}

bool isExactSingle(DataValue const& aValue)
{
    fxpDataTypeProp const& type = aValue.getDataType().getFxpDataTypeProp();
    if (isSingleOrHalf(type)) return true;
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

/// Whether `aOutType`, which has the same slope adjustment and bias as `aInType`, holds the value exactly.
bool isStoredIn(DataStorage const& aValue, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    DataStorage cast;
    fhpFsoConvertFat2FatRad(nullptr, &cast, &aOutType, aValue, &aInType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE);
    return fxp_FAT_ValueCompareBinPt(&aValue, &aInType, &cast, &aOutType) == 0;
}

bool floatFits(double aNumber, fxpDataTypeProp const& aOutType)
{
    if (!std::isfinite(aNumber) || !hasValidScaling(aOutType)) return false;
    // A cast and its inverse can't decide this, because they round their constants.
    return mpr::compareScaled(mpr::nearestStored(mpr::exactFloat(aNumber), aOutType), aOutType, aNumber) == 0;
}

bool fixedFits(DataStorage const& aValue, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    if (sameSlopeAndBias(aInType, aOutType)) return isStoredIn(aValue, aInType, aOutType);
    if (!hasValidScaling(aInType) || !hasValidScaling(aOutType)) return false;

    // A fine binary word has a value beside every decimal: 7.1 lies very close to a multiple of 2^-50. The word holds a
    // decimal only if that needs no such low bits, as 7.5 does. So its fraction bits more than 4 places below the
    // decimal's own unit, and all bits up to 6 places above the rounding errors, are left out. The first rule leaves
    // whole numbers alone: under the slope 33.3, 10 stands for the odd 333. The second must not reach beyond the unit,
    // or odd whole numbers would be refused, unless the errors exceed the unit themselves.
    fxpDataTypeProp outType = aOutType;
    const double noise = mpr::scalingNoise(aInType, fhpConvertFat2RwvDbl(&aValue, &aInType));
    if (noise != 0.0 && isFixedPoint(aOutType) && !mpr::hasDecimals(aOutType)) {
        // A slope or a noise beyond the exponents of doubles is 0 or infinite, and `std::ilogb` gives a limit of `int`.
        const auto exponentOf = [](double aNumber) { return std::clamp(std::ilogb(aNumber), -1100, 1100); };
        const int slopeBit = exponentOf(totalSlope(aInType)), noiseBit = exponentOf(noise);
        const int highest = noiseBit < slopeBit ? slopeBit + 1 : noiseBit + 6;
        const int lowestBit = std::clamp(noiseBit + 6, std::min(slopeBit - 4, 0), highest);
        const int mostUnused = std::max(storedLength(aOutType) - isSigned(aOutType) - 1, 0);
        const int unused = std::clamp(lowestBit - aOutType.fixedExponent, 0, mostUnused);
        outType.wordLength -= unused;
        outType.fixedExponent += unused;
    }
    return mpr::compareScaled(storedInteger(aValue, aInType), aInType,
                              mpr::nearestStored(exactValue(aValue, aInType), outType), outType) == 0;
}

/// Whether an operation succeeded. Discards its diagnostic if it didn't.
bool succeeded(tssvDiagnosticImpl* aDiagnostic)
{
    const bool isStopped = aDiagnostic != nullptr;
    tssvDiscardDiagnostic(aDiagnostic);
    return !isStopped;
}

/// Resets the client's counts of wraps and saturations and casts the value into `aOutType`, so that the counts show the
/// events of these casts. Returns false when the client answers with a diagnostic.
bool reportTrialCasts(fxpBlockProperties* aBlock, DataStorage const& aValue, fxpDataTypeProp const& aInType,
                      fxpDataTypeProp const& aOutType)
{
    fxpLogStruct_tag& log = *aBlock->getFxpClientProp()->getFxpLogs();
    log.overflows = log.saturations = 0;
    const auto cast = [&](decltype(&fhpFsoConvertFat2Fat) aCast, DataStorage& aOut, fxpDataTypeProp const& aTo,
                          DataStorage const& aIn, fxpDataTypeProp const& aFrom, int aRounding) {
        return succeeded(aCast(aBlock, &aOut, &aTo, aIn, &aFrom, aRounding, FXP_OVERFLOW_SATURATE));
    };
    DataStorage there, back;
    if (!isFloating(aInType))
        return fxpDataTypeCoversDataTypeSameSlope(&aOutType, &aInType) == 1 ||
               (cast(fhpFsoConvertFat2Fat, there, aOutType, aValue, aInType, FXP_ROUND_CEIL) &&
                cast(fhpFsoConvertFat2Fat, there, aOutType, aValue, aInType, FXP_ROUND_FLOOR));

    // A floating value is cast as fixed point, without the output's slope adjustment and bias, and back again.
    const double number = (aValue.FltPt - aOutType.bias) / aOutType.slopeAdjustmentFactor;
    if (!std::isfinite(number)) return true;
    const DataValue fixed = DataValue::canonicalFixpt(number);
    fxpDataTypeProp const& type = fixed.getDataType().getFxpDataTypeProp();
    return cast(fhpFsoConvertFat2FatRad, there, aOutType, fixed.getFatVal(), type, FXP_ROUND_CEIL) &&
           cast(fhpFsoConvertFat2FatRad, back, type, there, aOutType, FXP_ROUND_CEIL);
}

/// Whether the value is a whole number.
bool isWhole(DataValue const& aValue)
{
    fxpDataTypeProp const& type = aValue.getDataType().getFxpDataTypeProp();
    if (!isFixedPoint(type)) {
        const double number = aValue.toDouble();
        return std::isfinite(number) && fxpFloor(number) == number;
    }
    if (!hasValidScaling(type)) return false;
    const mpr::ExactValue exact = exactValue(aValue.getFatVal(), type);
    if (exact.value.sign() == 0) return true;
    // Beyond all integer types the value is taken as it is.
    if (isBinaryPoint(type) || exact.type.fixedExponent + exact.value.length() >= FXP_MAX_BITS)
        return exact.type.fixedExponent + exact.value.trailingZeros() >= 0;
    // A decimal slope or bias is rounded, so that the value 100 misses the integer by a rounding error.
    return aValue.fitsIn(DataType::intT(exact.value.sign() < 0, FXP_MAX_BITS), nullptr);
}

/// Returns k for the power of two 2^k that is nearest to a positive fixed-point value.
int nearestLog2(DataValue const& aValue)
{
    const mpr::ExactValue exact = exactValue(aValue.getFatVal(), aValue.getDataType().getFxpDataTypeProp());
    // Times 1.5, a value just below a power of two reaches the top bit of that power.
    return int((exact.value + (exact.value >> 1)).length() - 1 + exact.type.fixedExponent);
}

/// Calls `aAsk` with the exact fixed-point form of a scaled double. Returns `aOtherwise` when a message is thrown, as
/// it is for a value that is not finite.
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
    fxpDataTypeProp in = record(), out = checkedRecord(aType);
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
    const bool hasOwnClient = clientOf(aBlock) != nullptr && aBlock != getDefaultBlockProperties();
    if (hasOwnClient && !reportTrialCasts(aBlock, fStorage, in, out)) return false;
    return isFloating(in) ? floatFits(toDouble(), out) : fixedFits(fStorage, in, out);
}

bool DataValue::fitsIn(DataType const& aType, MathControl&) const { return fitsIn(aType, nullptr); }

int DataValue::compareToZero(fxpBlockProperties*) const
{
    if (fType.isTrueFixpt() && hasValidScaling(record()))
        return mpr::signOfScaled(storedInteger(fStorage, record()), record());
    const double number = toDouble();
    return (number > 0.0) - (number < 0.0);
}

bool DataValue::isNaN() const { return fType.hasNaNs() && std::isnan(toDouble()); }
bool DataValue::isInf() const { return fType.hasInfs() && std::isinf(toDouble()); }

bool DataValue::isInteger() const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [](DataValue const& aFixpt) { return aFixpt.isInteger(); });
    if (isWhole(*this)) return true;
    const double bias = record().bias;
    const bool hasFraction = !std::isfinite(bias) || (fxpFloor(bias) != bias && hasValidScaling(record()));
    if (hasFraction && !isExactDouble(*this)) raise<DTBiasNotZero>();
    return false;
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
    return isWhole(DataValue(half, fStorage));
}

bool DataValue::isPower2(fxpBlockProperties* aBlock) const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [&](DataValue const& aFixpt) { return aFixpt.isPower2(aBlock); });
    if (compareToZero(aBlock) != 1) return false;
    if (fType.isTrueFixpt()) {
        if (isBinaryPoint(record())) return chunkIsPowerOfTwo(&fStorage);
        // A single bit holds only 0 and this power of two.
        return hasValidScaling(record()) && fitsIn(DataType::fixptT(false, 1, 1.0, nearestLog2(*this), 0.0), nullptr);
    }
    int exponent;
    const double number = toDouble();
    return std::isfinite(number) && fxpFrexp(number, &exponent) == 0.5;
}

int DataValue::log2Value(fxpBlockProperties* aBlock) const
{
    if (!isPower2(aBlock)) raise<DTNotPower2>();
    if (isScaledDouble(record())) return toFixpt().log2Value(aBlock);
    if (fType.isTrueFixpt())
        return isBinaryPoint(record()) ? chunkLog2IfPowerOfTwo(&fStorage) + record().fixedExponent : nearestLog2(*this);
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
    if (!isNegative(aBlock)) return false;
    const DataValue magnitude = abs(aControl);
    // The magnitude of the smallest value may have saturated, so the stored integer decides where it can.
    if (fType.isTrueFixpt() && record().fixedExponent == 0 && record().bias == 0.0)
        return loadStored(fStorage, record()) == -1;
    return magnitude.floorLog2Value() == 0;
}

} // namespace FXP
