/*
 * Decides whether a type holds a value exactly, and whether it reaches negative or positive values
 * at all. The test undoes the type's scaling in exact arithmetic: `fits` takes off the bias and
 * the slope adjustment, and `fitsStored` checks that the rest is a stored integer or floating
 * number of the type. Nothing is rounded on the way, so a remainder in the division means that the
 * value doesn't fit.
 */
#include "mpr/valueFits.h"

#include "mpr/arithmetic.h"
#include "mpr/element.h"

#include <limits>

using namespace mpr;

namespace {

/// Whether aValue * 2^aExponent is a number of a floating type.
bool fitsFloating(Integer const& aValue, std::int64_t aExponent, fxpDataTypeProp const& aType)
{
    // `bits` counts the leading one, `lowest` is the exponent of the smallest subnormal number and
    // `top` that of the largest finite one.
    struct Format {
        int bits, lowest, top;
    };
    const Format format = isHalf(aType)         ? Format{11, -24, 15}
                          : isSingleMode(aType) ? Format{24, -149, 127}
                                                : Format{53, -1074, 1023};
    const std::int64_t zeros = aValue.trailingZeros(), length = aValue.length();
    return length - zeros <= format.bits && aExponent + zeros >= format.lowest && aExponent + length - 1 <= format.top;
}

/// Whether aValue * 2^aExponent is a stored integer, or a stored floating number, of the type.
bool fitsStored(Integer const& aValue, std::int64_t aExponent, fxpDataTypeProp const& aType)
{
    if (aValue.sign() == 0) return true;
    if (isFloating(aType)) return fitsFloating(aValue, aExponent, aType);
    // Both limits come before the shift: the first ensures that a right shift drops only zeros,
    // the second keeps a left shift from building a huge integer. The length alone would let 200
    // into a signed 8-bit type, so `fit` has the last word.
    if (aExponent + aValue.trailingZeros() < 0 || aExponent + aValue.length() > aType.wordLength) return false;

    const Integer stored = aExponent < 0 ? aValue >> -aExponent : aValue << aExponent;
    return fit(stored, aType, FXP_OVERFLOW_WRAP).event == Event::none;
}

bool fits(ExactValue aValue, fxpDataTypeProp const& aType)
{
    if (aType.bias != 0.0) aValue = subtract(aValue, exactFloat(aType.bias));

    // A value that the slope adjustment divides leaves an integer; powers of two only move the point.
    const ExactValue slope = exactFloat(aType.slopeAdjustmentFactor);
    const std::int64_t zeros = slope.value.sign() == 0 ? 0 : slope.value.trailingZeros();
    // Under a slope adjustment of 1.25 and a fixed exponent of 0, 7.5 is 15 * 2^-1 and the divisor
    // is 5. That leaves 3 * 2^1, the stored integer 6.
    const Integer divisor = slope.value >> zeros;
    // A slope of zero gives a divisor of zero, and then only the bias itself fits.
    if (divisor.sign() == 0 || (aValue.value % divisor).sign() != 0) return aValue.value.sign() == 0;
    return fitsStored(aValue.value / divisor,
                      std::int64_t{aValue.type.fixedExponent} - slope.type.fixedExponent - zeros - aType.fixedExponent,
                      aType);
}

/// The sign of the value that a stored integer, or the largest double of that sign, stands for.
int signOfExtreme(int aSign, fxpDataTypeProp const& aType)
{
    if (isScaledDouble(aType)) {
        const double extreme = aSign * std::numeric_limits<double>::max();
        return sign(Element{&extreme, aType});
    }
    return scale(aSign < 0 ? minStored<Integer>(aType) : maxStored<Integer>(aType), aType).value.sign();
}

} // namespace

namespace VARNEX {

bool isValueFitInType(float aValue, fxpDataTypeProp const* aType)
{
    return isValueFitInType(&aValue, &kSingleType, aType);
}

bool isValueFitInType(double aValue, fxpDataTypeProp const* aType)
{
    return isValueFitInType(&aValue, &kDoubleType, aType);
}

bool isValueFitInType(void const* aElement, fxpDataTypeProp const* aElementType, fxpDataTypeProp const* aType)
{
    if (sameType(*aElementType, *aType)) return true;

    const Element element{aElement, *aElementType};
    if (!isFinite(element)) return isDoubleMode(*aType) || isSingleMode(*aType) || isScaledDouble(*aType);
    return fits(exactValue(element), *aType);
}

bool isFiniteNegativeFitInType(fxpDataTypeProp const* aType)
{
    if (aType->bias == 0.0) return isSigned(*aType);
    // With a bias, signedness isn't enough: signed 8-bit integers with a bias of 200 start at 72.
    // A negative bias is itself the value of stored zero.
    return aType->bias < 0.0 || signOfExtreme(-1, *aType) < 0;
}

bool isFinitePositiveFitInType(fxpDataTypeProp const* aType)
{
    return aType->bias >= 0.0 || signOfExtreme(1, *aType) > 0;
}

fxpDataTypeProp getFullPrecisionRadixTypeFromFixptType(fxpDataTypeProp const* aType)
{
    if (isBinaryPoint(*aType)) return *aType;

    fxpDataTypeProp type = *aType;
    // The type is built in the order of the scaling: the binary-point part, times the slope
    // adjustment, plus the bias.
    type.slopeAdjustmentFactor = 1.0;
    type.bias = 0.0;
    if (aType->slopeAdjustmentFactor != 1.0)
        type = getFullPrecisionProductType(getMinimalType(exactFloat(aType->slopeAdjustmentFactor)), type);
    return aType->bias == 0.0 ? type : getFullPrecisionSumType(type, getMinimalType(exactFloat(aType->bias)));
}

} // namespace VARNEX
