#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

#include "dataTypeUtil/netTypes.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/castIntermediateType.h>
#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>

void fxpCastGetNetNominalDatatypes(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                   fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType)
{
    auto [ratio, exponent, bias] = fxpCastGetNetNominalDatatypes_StepOne(aNetInType, aNetOutType, aOutType, aInType);
    const bool isTrivial = ratio == 1.0 && exponent == 0 && bias == 0.0;
    if (!isTrivial && isDoubleOrSingle(*aNetInType))
        *aNetInType = makeType(FXP_MODE_SCALED_DOUBLE, true, aNetInType->wordLength);
    splitSlope(ratio, exponent);
    aNetInType->slopeAdjustmentFactor = ratio;
    aNetInType->fixedExponent = exponent;
    aNetInType->bias = bias;
}

/// Returns whether the net slope would overflow the input's floating-point format. The cast then divides by its
/// inverse.
static bool exceedsFormat(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType, bool aStrictSingle)
{
    const int exponent = aInType.fixedExponent - aOutType.fixedExponent;
    if (isDoubleOrScaledDouble(aInType) || isDoubleOrScaledDouble(aOutType)) return exponent >= 1024;
    if (isHalf(aInType) && clientSupportsStrictHalf(nullptr)) return exponent >= 16;
    return isFloating(aInType) && exponent >= (aStrictSingle ? 127 : 1024);
}

DatatypeRules::CastScaling castScalingOf(CastMixFloatFixptRealization const& aCast)
{
    return {aCast.ApproachNetSlope(), aCast.ApproachNetSlopeAdjustment(), aCast.ApproachNetBias(),
            aCast.useStrictSingle()};
}

static fxpDataTypeProp calculationType(CastMixFloatFixptRealization const& aCast)
{
    fxpDataTypeProp const &out = *aCast.pFxpDtpY(), &in = *aCast.pFxpDtpU();
    if (isDoubleOrScaledDouble(out) || isDoubleOrScaledDouble(in)) return kDoubleType;
    if (aCast.useStrictSingle() && (isSingleMode(out) || isSingleMode(in))) return kSingleType;
    return DatatypeRules::floatingType(DatatypeRules::mixedCastPriority(in, out, castScalingOf(aCast)));
}

CastMixFloatFixptRealization::CastMixFloatFixptRealization(fxpDataTypeProp const& aOutType,
                                                           fxpDataTypeProp const& aInType, bool aPrefersMultiplying,
                                                           bool aStrictSingle)
    : fOutType(aOutType), fInType(aInType), fStrictSingle(aStrictSingle)
{
    fxpCastGetNetNominalDatatypes(&fNetInType, &fNetOutType, &aOutType, &aInType);
    fNormalNetExponent = fNetInType.fixedExponent;

    const bool isNicerDivided = aOutType.slopeAdjustmentFactor != 1.0 && fNetInType.slopeAdjustmentFactor != 1.0 &&
                                aInType.slopeAdjustmentFactor == 1.0 && !aPrefersMultiplying;
    fDivides = isNicerDivided || exceedsFormat(aOutType, aInType, aStrictSingle);
    if (fDivides) {
        fxpDataTypeProp unused;
        fxpCastGetNetNominalDatatypes(&fNetInType, &unused, &aInType, &aOutType);
        fNetInType.bias = -fNetInType.bias;
    }
    fNetSlope = totalSlope(fNetInType);
    fCalcType = calculationType(*this);
}

template <class Calc> Calc applyCastRealization(Calc aStored, CastMixFloatFixptRealization const& aCast)
{
    const Calc slope = toCalc<Calc>(aCast.ApproachNetSlope()), bias = toCalc<Calc>(aCast.ApproachNetBias());
    const bool isZero = aStored == Calc{}; // handled apart: 0 times an infinite slope would be NaN
    if (isZero && bias == Calc{}) return aStored;
    if (aCast.UseDivApproach()) return (aStored + bias) / slope;
    return isZero ? bias : aStored * slope + bias;
}
template double applyCastRealization(double, CastMixFloatFixptRealization const&);
template float applyCastRealization(float, CastMixFloatFixptRealization const&);
template half_t applyCastRealization(half_t, CastMixFloatFixptRealization const&);
