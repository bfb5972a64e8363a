/*
 * Multiplies, divides and inverts fat values through plan objects, and answers two questions about
 * scaling: how a slope splits into mantissa and exponent, and whether a product stays within fixed
 * word lengths. For arithmetic, a plan is prepared from the types and modes, then applied to the
 * values only if there is no diagnostic and the block holds no error. Each plan lives for a single
 * call.
 */
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"
#include "ownNames.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>

// Multiply and divide share this body, since the operation is fixed when the plan is built. A null
// return does not prove that *aOut was written, because the block may hold an error from the
// preparation.
static tssvDiagnosticImpl* combine(ProductPlan::Operation aOperation, fxpBlockProperties* aBlock,
                                   fxpScalarOversized* aOut, fxpDataTypeProp const* aOutType,
                                   fxpScalarOversized const& aFirst, fxpDataTypeProp const* aFirstType,
                                   fxpScalarOversized const& aSecond, fxpDataTypeProp const* aSecondType, int aRounding,
                                   int aOverflow)
{
    ProductPlan plan(aOperation);
    tssvDiagnosticImpl* const diagnostic =
        plan.prepare(aBlock, *aOutType, *aFirstType, *aSecondType, aRounding, aOverflow);
    return diagnostic != nullptr || holdsError(aBlock) ? diagnostic : plan.apply(*aOut, aFirst, aSecond);
}

// The operands are copies and reach the plan by reference, so *aOut may be the same object as
// either of the caller's operands.
tssvDiagnosticImpl* fhpFsoMultiply(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                   fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                   fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                   fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow)
{
    return combine(ProductPlan::Operation::multiply, aBlock, aOut, aOutType, aFirst, aFirstType, aSecond, aSecondType,
                   aRounding, aOverflow);
}

tssvDiagnosticImpl* fhpFsoDivide(fxpBlockProperties* aBlock, fxpScalarOversized* aOut, fxpDataTypeProp const* aOutType,
                                 fxpScalarOversized aFirst, fxpDataTypeProp const* aFirstType,
                                 fxpScalarOversized aSecond, fxpDataTypeProp const* aSecondType, int aRounding,
                                 int aOverflow)
{
    return combine(ProductPlan::Operation::divide, aBlock, aOut, aOutType, aFirst, aFirstType, aSecond, aSecondType,
                   aRounding, aOverflow);
}

tssvDiagnosticImpl* fhpBestPrecisionQuantizeParts(fxpBlockProperties* aBlock, fxpDataTypeProp aType, double aValue,
                                                  double* aMantissa, int* aExponent)
{
    *aMantissa = aValue;
    *aExponent = 0;
    if (aValue == 1.0) return nullptr;
    // While the switch is 0, the reciprocal is first rounded to what aType can hold, and the split
    // starts from the inverse of that. For an unsigned 8-bit type and aValue 3, 0.3333 gets
    // exponent -9 and the stored integer 171, so the value continues as 512 / 171, about 2.994.
    // Zero is kept out because it has no reciprocal.
    if (aValue != 0.0 && TSFEAT_BetterSlopeQuantization->value() == 0) {
        const double reciprocal = 1.0 / aValue;
        // aType is a by-value copy, so the caller's type keeps its scaling. Bias and slope factor
        // are reset first, so that the exponent is chosen for a plain binary-point type.
        aType.bias = 0.0;
        aType.slopeAdjustmentFactor = 1.0;
        aType.fixedExponent = fxpBestPrecisionExponent(reciprocal, &aType);
        fxpScalarOversized quantized;
        fhpConvertRwvDbl2Fat(nullptr, &quantized, &aType, reciprocal, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        tssvDiagnosticImpl* const diagnostic =
            fhpFsoDiagnoseAndReportNetScaling(aBlock, &quantized, &aType, FXP_NET_SLOPE, reciprocal);
        // On this exit the outputs still hold the unsplit aValue and exponent 0.
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        // If the reciprocal was held as zero, the mantissa becomes 0.0 instead of an infinity, and
        // the zero check at the end catches it.
        const double held = fhpConvertFat2RwvDbl(&quantized, &aType);
        *aMantissa = held == 0.0 ? 0.0 : 1.0 / held;
    }
    // The split sees only the magnitude, and the sign is put back afterwards, so a negative aValue
    // keeps a negative mantissa.
    double magnitude = std::fabs(*aMantissa);
    splitSlope(magnitude, *aExponent);
    *aMantissa = std::copysign(magnitude, *aMantissa);
    if (*aMantissa != 0.0) return nullptr;
    return FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, "fxpZeroValueError"});
}

// Answers 1 only if every test passes: no bias, no floating type, a matching slope, equal
// signedness, a product of at most 63 bits, a friendly conversion to the output type, and the
// 32-bit rule at the end.
int fxpMultiplyIsExpressionFriendly(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                    fxpDataTypeProp const* aFirstType, fxpDataTypeProp const* aSecondType,
                                    int aRounding, int aOverflow)
{
    constexpr int kLongestProduct = 63, kWord = 32;
    const double slope = aFirstType->slopeAdjustmentFactor * aSecondType->slopeAdjustmentFactor;
    for (fxpDataTypeProp const* const type : {aOutType, aFirstType, aSecondType})
        if (type->bias != 0.0 || isFloating(*type)) return 0;
    // The comparison is exact, with one factor of two allowed because it can move into the
    // exponent: 1.5 * 1.5 = 2.25 matches an output factor of 1.125.
    if (slope != aOutType->slopeAdjustmentFactor && slope != 2.0 * aOutType->slopeAdjustmentFactor) return 0;

    // The full product needs the sum of the word lengths and of the exponents: 16 bits at exponent
    // -8 times 16 bits at -4 gives 32 bits at -12.
    fxpDataTypeProp product = makeFixedPoint(isSigned(*aFirstType) || isSigned(*aSecondType),
                                             aFirstType->wordLength + aSecondType->wordLength,
                                             aFirstType->fixedExponent + aSecondType->fixedExponent, slope);
    tssvDiagnosticImpl* const diagnostic = fxpSlopeNormalize(aBlock, &product);
    // The outcome is saved before the diagnostic is given up, and a failure here simply answers 0.
    const bool hasFailed = diagnostic != nullptr || holdsError(aBlock);
    discard(diagnostic);
    if (hasFailed || product.wordLength > kLongestProduct || isSigned(*aFirstType) != isSigned(*aSecondType) ||
        isSigned(*aFirstType) != isSigned(*aOutType) ||
        !fxpConversionIsExpressionFriendly(aBlock, aOutType, &product, aRounding, aOverflow))
        return 0;
    // A product wider than 32 bits passes if the output has no bits coarser-grained than needed:
    // its lowest bit is not above the product's, and its top lies within the product's low 32
    // bits. For a 40-bit product at exponent -4 and a 24-bit output at -6, -6 + 24 + 4 = 22, so it
    // passes.
    return product.wordLength <= kWord ||
           (product.fixedExponent >= aOutType->fixedExponent &&
            aOutType->fixedExponent + aOutType->wordLength - product.fixedExponent <= kWord);
}

tssvDiagnosticImpl* fhpFsoReciprocal(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                     fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                     fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    ReciprocalPlan plan;
    tssvDiagnosticImpl* const diagnostic = plan.prepare(aBlock, *aOutType, *aInType, aRounding, aOverflow);
    // As in `combine`, an error held by the block stops the work even when the diagnostic is null,
    // and *aOut is then not written.
    return diagnostic != nullptr || holdsError(aBlock) ? diagnostic : plan.apply(*aOut, aIn);
}
