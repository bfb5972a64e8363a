/*
 * Computes real-world values as stored number times power of two times slope, plus bias, in the
 * result's format.
 */
#include "castKernels/floatElements.h"

#include "fx1/fxp_util/scalar/calcType.h"
#include "ownNames.h"
#include "util/exactMath.h"

template <class Calc> Calc convertStored(Integer const& aStored, fxpDataTypeProp const& aType)
{
    // Stored 3 with exponent -1, slope 1 and bias 2 gives 3.5.
    return scaledInteger<Calc>(aStored, aType.fixedExponent) * toCalc<Calc>(aType.slopeAdjustmentFactor) +
           toCalc<Calc>(aType.bias);
}
template float convertStored(Integer const&, fxpDataTypeProp const&);
template half_t convertStored(Integer const&, fxpDataTypeProp const&);

half_t convertDoubleToHalfValue(double aStored, fxpDataTypeProp const& aType)
{
    if (isDoubleMode(aType)) return toCalc<half_t>(aStored);
    // Scaling precedes narrowing: 131072 exceeds the half range, but with exponent -4 it becomes
    // 8192.
    return toCalc<half_t>(fxpScalbn(aType.fixedExponent, aStored)) * toCalc<half_t>(aType.slopeAdjustmentFactor) +
           toCalc<half_t>(aType.bias);
}
