/*
 * Computes a reciprocal as one division of a constant by the input. For fixed-point types,
 * planning folds the slopes and exponents of both types into the constant and plans the division
 * on unscaled types; only a bias needs a cast before or after it. Applying reports the constant's
 * loss for each value before it divides.
 */
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/NetScalingConstant.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cmath>
#include <vector>

/// Chooses the type of the dividend among the target's integers. A power of two gets the shortest one that holds it;
/// any other value gets the longest, with the best precision.
static fxpDataTypeProp constantType(fxpBlockProperties* aBlock, double aIdeal, bool aIsSigned)
{
    std::vector<int> widths;
    collectHardwareIntegerWordLengths(aBlock, nullptr, widths);
    const int longest = widths.back();
    int exponent;
    // `frexp` returns a fraction in [0.5, 1) for a positive value, so exactly 0.5 marks the power
    // of two 2^(exponent - 1).
    if (std::frexp(aIdeal, &exponent) != 0.5) {
        fxpDataTypeProp type = makeFixedPoint(aIsSigned, longest);
        type.fixedExponent = fxpBestPrecisionExponent(aIdeal, &type);
        return type;
    }
    const int power = exponent - 1;
    if (power < 1) return makeFixedPoint(aIsSigned, widths.front(), power);
    // A sign bit leaves one bit less: 2^7 fits 8 unsigned bits, but not 8 signed ones.
    for (const int width : widths)
        if (power < width - aIsSigned) return makeFixedPoint(aIsSigned, width);
    // Puts the single one bit just below the sign, if any: 2^40 in 32 signed bits gets exponent 10
    // and is stored as 2^30.
    return makeFixedPoint(aIsSigned, longest, power - longest + aIsSigned + 1);
}

tssvDiagnosticImpl* ReciprocalPlan::prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                            fxpDataTypeProp const& aInType, int aRounding, int aOverflow)
{
    fBlock = aBlock;
    fOutType = aOutType;
    if (isFloating(aOutType) || isFloating(aInType)) {
        constexpr fxpDataTypeProp kTwoBits = makeFixedPoint(false, 2);
        storeBits(fConstant, kTwoBits, 1);
        return fDivision.prepare(aBlock, aOutType, kTwoBits, aInType, aRounding, aOverflow);
    }
    fxpDataTypeProp out = aOutType, in = aInType;
    tssvDiagnosticImpl* diagnostic = nullptr;
    if (in.bias != 0.0) diagnostic = prepareRadixCast(aBlock, in, fInCast, false, aRounding, aOverflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    if (out.bias != 0.0) diagnostic = prepareRadixCast(aBlock, out, fOutCast, true, aRounding, aOverflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    // Solving out = 1 / in for the stored output leaves this constant over the stored input. With
    // slopes of 1 and exponents of -8 and -4 it is 2^12, so a stored 32 (2.0) gives 128 (0.5).
    const double ideal =
        std::ldexp(1.0 / (out.slopeAdjustmentFactor * in.slopeAdjustmentFactor), -out.fixedExponent - in.fixedExponent);
    const fxpDataTypeProp type = constantType(aBlock, ideal, isSigned(in));
    fhpConvertRwvDbl2Fat(nullptr, &fConstant, &type, ideal, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    fConstantExponent = type.fixedExponent;
    fExamined = examineNetScaling(aBlock, fConstant, type, ideal);
    // The constant already holds the slopes and exponents, so the division must not apply them
    // again.
    return fDivision.prepare(aBlock, withoutScaling(out), type, withoutScaling(in), aRounding, aOverflow);
}

tssvDiagnosticImpl* ReciprocalPlan::apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const
{
    fxpScalarOversized in = aIn, out = {};
    tssvDiagnosticImpl* diagnostic = fInCast ? castDivisor(*fInCast, in) : nullptr;
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    diagnostic = fExamined.report(fBlock, FXP_NET_SLOPE);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    if (!fOutCast) return fDivision.apply(aOut, fConstant, in);
    // As in ProductPlan, a division by zero stores the output's own limit and skips the cast.
    if (loadBits(in) == 0)
        return storeQuotient(fBlock, aOut, fOutType, mpr::divideByZero(false, fOutType), FXP_OVERFLOW_SATURATE);
    diagnostic = fDivision.apply(out, fConstant, in);
    return diagnostic != nullptr || holdsError(fBlock) ? diagnostic : fOutCast->apply(aOut, out);
}

std::optional<PlainReciprocal> ReciprocalPlan::plainForm() const
{
    // An inexact constant still passes if the block reports none, because `examineNetScaling` then
    // returns no loss.
    if (fInCast || fOutCast || fExamined.loss != FXP_LOSS_NONE) return {};
    return PlainReciprocal{loadBits(fConstant), fConstantExponent};
}
