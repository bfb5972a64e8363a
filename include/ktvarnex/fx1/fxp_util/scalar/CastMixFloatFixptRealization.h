#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>

/// Describes how a cast between a floating-point type and any other type is computed. The stored input u (for a
/// fixed-point type, the stored integer) becomes the stored output by one of two approaches:
///     u * net slope + net bias    or    (u + net bias) / net slope
/// in double, single or half precision. The result is then quantized into the output type without its scaling. The
/// constructor takes all decisions; the object never changes afterwards.
class KTVARNEX_API CastMixFloatFixptRealization {
public:
    /// The cast divides when the output alone has a slope adjustment, unless `aPrefersMultiplying` is set (usually to
    /// the client's `getUseFloatMulNetSlope()`). It always divides when the net slope would overflow the input's
    /// format. With `aStrictSingle`, a cast with a single on one side and no double on the other is computed in single.
    CastMixFloatFixptRealization(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                                 bool aPrefersMultiplying, bool aStrictSingle);

    /// The output type (Y), the input type (U), the output type without scaling, and the type of the calculation.
    fxpDataTypeProp const* pFxpDtpY() const { return &fOutType; }
    fxpDataTypeProp const* pFxpDtpU() const { return &fInType; }
    fxpDataTypeProp const* pFxpDtpYNet() const { return &fNetOutType; }
    fxpDataTypeProp const* pFxpDtpCalc() const { return &fCalcType; }
    /// When both are false, the cast is computed in half precision.
    bool CalcUseDouble() const { return ktvarnex::isDoubleMode(fCalcType); }
    bool CalcUseSingle() const { return ktvarnex::isSingleMode(fCalcType); }
    bool UseDivApproach() const { return fDivides; }
    /// The constants of the chosen approach. The net slope is its adjustment * 2^(its fixed exponent).
    double ApproachNetSlope() const { return fNetSlope; }
    double ApproachNetSlopeAdjustment() const { return fNetInType.slopeAdjustmentFactor; }
    int ApproachNetFixedExponent() const { return fNetInType.fixedExponent; }
    double ApproachNetBias() const { return fNetInType.bias; }
    /// Returns the exponent of the net slope that multiplies, even if the cast divides.
    int getNormalNetFixedExponent() const { return fNormalNetExponent; }
    bool useStrictSingle() const { return fStrictSingle; }
    bool ApproachNetSlopeIsTrivial() const { return ApproachNetSlope() == 1.0; }
    bool ApproachNetSlopeIsExactPow2() const { return ApproachNetSlopeAdjustment() == 1.0; }

private:
    fxpDataTypeProp fOutType;
    fxpDataTypeProp fInType;
    fxpDataTypeProp fNetInType; ///< its scaling holds the constants of the chosen approach
    fxpDataTypeProp fNetOutType;
    fxpDataTypeProp fCalcType;
    double fNetSlope;
    int fNormalNetExponent;
    bool fDivides;
    bool fStrictSingle;
};
