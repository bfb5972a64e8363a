#pragma once

#include <ktplatform/half.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>

/// How a cast between a floating and any other type is computed. From the stored value u, which for a fixed-point type
/// is the stored integer, comes that of the output:
///     u * net slope + net bias    or    (u + net bias) / net slope
/// in double, single or half precision. The result is then quantized into the output type without its scaling.
class KTVARNEX_API CastMixFloatFixptRealization {
public:
    /// The third argument, usually the client's wish, avoids divisions that only look nicer.
    CastMixFloatFixptRealization(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                                 bool aPrefersMultiplying, bool aStrictSingle);

    fxpDataTypeProp const* pFxpDtpY() const { return &fOutType; }
    fxpDataTypeProp const* pFxpDtpU() const { return &fInType; }
    fxpDataTypeProp const* pFxpDtpYNet() const { return &fNetOutType; }
    fxpDataTypeProp const* pFxpDtpCalc() const { return &fCalcType; }
    bool CalcUseDouble() const { return ktvarnex::isDoubleMode(fCalcType); }
    bool CalcUseSingle() const { return ktvarnex::isSingleMode(fCalcType); }
    bool UseDivApproach() const { return fDivides; }
    double ApproachNetSlope() const { return fNetSlope; }
    double ApproachNetSlopeAdjustment() const { return fNetInType.slopeAdjustmentFactor; }
    int ApproachNetFixedExponent() const { return fNetInType.fixedExponent; }
    double ApproachNetBias() const { return fNetInType.bias; }
    /// That of the multiplying direction, whatever the approach.
    int getNormalNetFixedExponent() const { return fNormalNetExponent; }
    bool useStrictSingle() const { return fStrictSingle; }
    bool ApproachNetSlopeIsTrivial() const { return ApproachNetSlope() == 1.0; }
    bool ApproachNetSlopeIsExactPow2() const { return ApproachNetSlopeAdjustment() == 1.0; }

private:
    fxpDataTypeProp fOutType;
    fxpDataTypeProp fInType;
    fxpDataTypeProp fNetInType; ///< its scaling is the approach's net scaling
    fxpDataTypeProp fNetOutType;
    fxpDataTypeProp fCalcType;
    double fNetSlope;
    int fNormalNetExponent;
    bool fDivides;
    bool fStrictSingle;
};

KTVARNEX_API void applyCastRealizationHalf(half_t* aOut, half_t const& aIn, CastMixFloatFixptRealization const& aCast);
