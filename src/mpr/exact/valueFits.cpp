#include <ktvarnex/mpr/exact/valueFits.h>

#include "mpr/exact/arithmetic.h"
#include "mpr/exact/element.h"
#include "ownNames.h"

#include <limits>

using namespace mpr;

namespace {

/// Whether a floating type has numbers from a highest bit of 2^aTop down to a lowest one of 2^aBottom. A scaled
/// double holds a double.
bool isInFormat(std::int64_t aTop, std::int64_t aBottom, fxpDataTypeProp const& aType)
{
    if (isHalf(aType)) return aTop <= 15 && aBottom >= -24 && aTop - aBottom < 11;
    if (isSingleMode(aType)) return aTop <= 127 && aBottom >= -149 && aTop - aBottom < 24;
    return aTop <= 1023 && aBottom >= -1074 && aTop - aBottom < 53;
}

bool fits(ExactValue aValue, fxpDataTypeProp const& aType)
{
    if (aType.bias != 0.0) aValue = subtract(aValue, exactFloat(aType.bias));
    if (aValue.value.sign() == 0) return true;

    // The slope adjustment has fewer factors of two than are added here: only its odd part decides.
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

/// The real-world value, still without the bias, of the last number on one side.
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
    if (!isFinite(element)) return isDoubleMode(*aType) || isSingleMode(*aType) || isScaledDouble(*aType);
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
