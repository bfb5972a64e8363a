/*
 * Reduces the scaling of a cast to a net slope and bias on the stored input, and applies them in
 * double, single or half precision.
 */
#include "fx1/fxp_util/scalar/floatingCast.h"

#include "dataTypeUtil/netTypes.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>

void fxpCastGetNetNominalDatatypes(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                   fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType)
{
    auto [ratio, exponent, bias] = fxpCastGetNetNominalDatatypes_StepOne(aNetInType, aNetOutType, aOutType, aInType);
    const bool isTrivial = ratio == 1.0 && exponent == 0 && bias == 0.0;
    // This must use the constants as they were before `splitSlope` changes them. The word length
    // is kept, so a single becomes a scaled double of the same size.
    if (!isTrivial && isDoubleOrSingle(*aNetInType))
        *aNetInType = makeType(FXP_MODE_SCALED_DOUBLE, true, aNetInType->wordLength);
    splitSlope(ratio, exponent);
    aNetInType->slopeAdjustmentFactor = ratio;
    aNetInType->fixedExponent = exponent;
    aNetInType->bias = bias;
}

DatatypeRules::CastScaling castScalingOf(CastMixFloatFixptRealization const& aCast)
{
    return {aCast.ApproachNetSlope(), aCast.ApproachNetSlopeAdjustment(), aCast.ApproachNetBias(),
            aCast.useStrictSingle()};
}

template <class Calc> Calc applyCastRealization(Calc aStored, CastMixFloatFixptRealization const& aCast)
{
    const Calc slope = toCalc<Calc>(aCast.ApproachNetSlope()), bias = toCalc<Calc>(aCast.ApproachNetBias());
    const bool isZero = aStored == Calc{}; // handled apart: 0 times an infinite slope would be NaN
    if (isZero && bias == Calc{}) return aStored;
    // The bias is added before the division but after the multiplication: a stored 3 with slope
    // 0.5 and bias 1 gives 8 here and 2.5 below.
    if (aCast.UseDivApproach()) return (aStored + bias) / slope;
    return isZero ? bias : aStored * slope + bias;
}
// The template's body is visible only in this source file, so `scaleInput` in the header links
// against these three instances.
template double applyCastRealization(double, CastMixFloatFixptRealization const&);
template float applyCastRealization(float, CastMixFloatFixptRealization const&);
template half_t applyCastRealization(half_t, CastMixFloatFixptRealization const&);
