#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/castIntermediateType.h>
#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>

/// Returns whether the net slope would overflow the input's floating-point format. The cast then divides by its
/// inverse.
static bool exceedsFormat(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType, bool aStrictSingle)
{
    const int exponent = aInType.fixedExponent - aOutType.fixedExponent;
    if (isDoubleOrScaledDouble(aInType) || isDoubleOrScaledDouble(aOutType)) return exponent >= 1024;
    if (isHalf(aInType) && clientSupportsStrictHalf(nullptr)) return exponent >= 16;
    return isFloating(aInType) && exponent >= (aStrictSingle ? 127 : 1024);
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
