#include <ktvarnex/mpr/exact/valueFits.h>

#include "mpr/exact/arithmetic.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"

#include <limits>

using namespace mpr;

namespace {

/// Whether a floating format holds a value whose highest set bit is 2^aTop and whose lowest set bit is 2^aBottom.
bool isInFormat(std::int64_t aTop, std::int64_t aBottom, fxpDataTypeProp const& aType)
{
    FloatingFormat const& format = floatingFormat(aType);
    return aTop <= format.largestExponent && aBottom >= format.smallestExponent && aTop - aBottom < format.mantissaBits;
}

bool fits(ExactValue aValue, fxpDataTypeProp const& aType)
{
    if (aType.bias != 0.0) aValue = subtract(aValue, exactFloat(aType.bias));
    if (aValue.value.sign() == 0) return true;

    // Only the odd part of the slope's mantissa must divide the value. The mantissa has fewer than 53 trailing zeros,
    // so appending 53 to the value takes its factors of two out of the test.
    constexpr int kZeros = 53;
    const ExactValue slope = exactFloat(aType.slopeAdjustmentFactor);
    const Integer dividend = aValue.value << kZeros;
    if (slope.value.sign() == 0 || (dividend % slope.value).sign() != 0) return false;

    const Integer stored = dividend / slope.value;
    const std::int64_t exponent =
        std::int64_t{aValue.type.fixedExponent} - kZeros - slope.type.fixedExponent - aType.fixedExponent;
    const std::int64_t bottom = exponent + stored.trailingZeros();
    if (isFloating(aType)) return isInFormat(exponent + stored.length() - 1, bottom, aType);

    return bottom >= 0 && compare(stored, exponent, minStored<Integer>(aType), 0) >= 0 &&
           compare(stored, exponent, maxStored<Integer>(aType), 0) <= 0;
}

/// Returns the type's smallest (`aSign` -1) or largest (`aSign` 1) finite real-world value, without the bias.
ExactValue lastValue(int aSign, fxpDataTypeProp aType)
{
    aType.bias = 0.0;
    if (!isScaledDouble(aType)) return scale(aSign < 0 ? minStored<Integer>(aType) : maxStored<Integer>(aType), aType);
    const double last = aSign * std::numeric_limits<double>::max();
    return exactValue({&last, aType});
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
    if (!isFinite(element)) return isFloatingButNotHalf(*aType);
    return fits(exactValue(element), *aType);
}

bool isFiniteNegativeFitInType(fxpDataTypeProp const* aType)
{
    return aType->bias == 0.0 ? isSigned(*aType) : compare(lastValue(-1, *aType), exactFloat(-aType->bias)) < 0;
}

bool isFinitePositiveFitInType(fxpDataTypeProp const* aType)
{
    return aType->bias >= 0.0 || compare(lastValue(1, *aType), exactFloat(-aType->bias)) > 0;
}

fxpDataTypeProp getFullPrecisionRadixTypeFromFixptType(fxpDataTypeProp const* aType)
{
    fxpDataTypeProp type = toBinaryPoint(*aType);
    if (aType->slopeAdjustmentFactor != 1.0)
        type = getFullPrecisionProductType(getMinimalType(exactFloat(aType->slopeAdjustmentFactor)), type);
    return aType->bias == 0.0 ? type : getFullPrecisionSumType(type, getMinimalType(exactFloat(aType->bias)));
}

} // namespace VARNEX
