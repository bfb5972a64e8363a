/*
 * Computes reciprocals by Newton's method, e = e * (2 - m * e), on a magnitude scaled into [0.5,
 * 1). Floating inputs are inverted in a chosen floating precision, other inputs on stored integers
 * with plans that are prepared once per call. Both ways feed one loop that reads an element,
 * inverts it, stores the result and logs it. That loop does not stop at a diagnostic; it hands
 * back only the last one.
 */
#include <ktvarnex/fx1/fxp_util/arrays/newtonRaphson.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cmath>
#include <limits>

namespace {

// Splits the magnitude into m * 2^exponent and approaches 1/m from 1.0; the relative error squares
// with each step. For 6, m is 0.75 and the exponent 3: the estimates are 1, 1.25 and 1.328125, and
// two steps give 1.328125 / 8 = 0.166015625. With no iterations the result is just 2^-exponent
// with the input's sign.
template <class Calc> Calc reciprocalOf(Calc aValue, unsigned int aIterations)
{
    const double value = asDouble(aValue);
    // Negative zero compares equal to 0.0 and so gives positive infinity too; either infinity
    // gives positive 0. A NaN passes both tests and stays NaN.
    if (value == 0.0) return toCalc<Calc>(std::numeric_limits<double>::infinity());
    if (std::isinf(value)) return toCalc<Calc>(0.0);
    int exponent = 0;
    const Calc mantissa = toCalc<Calc>(std::frexp(std::fabs(value), &exponent)), two = toCalc<Calc>(2.0);
    Calc estimate = toCalc<Calc>(1.0);
    for (unsigned int step = 0; step < aIterations; ++step) estimate = estimate * (two - mantissa * estimate);
    const Calc result = toCalc<Calc>(std::ldexp(asDouble(estimate), -exponent));
    return value < 0.0 ? -result : result;
}

/// The precision in which a floating input is inverted.
fxpDataTypeProp calcTypeOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aOutType,
                           fxpDataTypeProp const& aInType)
{
    // A single input is inverted in single even for a double output, while a half input follows a
    // double output up to double.
    if (isDoubleOrScaledDouble(aInType) || (isHalf(aInType) && isDoubleOrScaledDouble(aOutType))) return kDoubleType;
    const auto allowsHalf = [&](fxpDataTypeProp const& aType) {
        return DatatypeRules::promotionOf(aClient, aType).priority == FloatPriority::Half;
    };
    // Half precision needs the client's strict support and both types' consent; otherwise the work
    // is done in single.
    return clientSupportsStrictHalf(aClient) && allowsHalf(aInType) && allowsHalf(aOutType) ? kHalfType : kSingleType;
}

/// Newton's method on stored integers. The magnitude is normalized to a fraction in [0.5, 1), inverted, and scaled
/// back.
class FixedReciprocal {
public:
    // The fraction type has all its bits after the binary point, for a range of [0, 1); the work
    // type keeps two bits before it, for [0, 4), so that 1/m, at most 2, and the constant 2 fit.
    // With 8 bits, 1.0 is stored as 64 and 2.0 as 128. The references to both types must outlive
    // the object.
    FixedReciprocal(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                    fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOutType(aOutType), fInType(aInType), fRounding(int(aChoices.rounding)),
          fOverflow(int(aChoices.overflow)),
          fFractionType(makeFixedPoint(false, aInType.wordLength, -aInType.wordLength)),
          fWorkType(makeFixedPoint(false, aInType.wordLength, 2 - aInType.wordLength)), fOne(quantized(1.0)),
          fTwo(quantized(2.0))
    {
        discard(fProduct.prepare(aBlock, fWorkType, fWorkType, fFractionType, fRounding, fOverflow));
        discard(fRefinement.prepare(aBlock, fWorkType, fWorkType, fWorkType, fRounding, fOverflow));
        discard(fSum.prepare(aBlock, fWorkType, fWorkType, fRounding, fOverflow));
    }

    /// Returns the diagnostic of the final negation; those of all other steps are dropped.
    tssvDiagnosticImpl* apply(fxpScalarOversized& aResult, fxpScalarOversized aValue, unsigned int aIterations) const
    {
        // The magnitude is formed in the input's own type, so the most negative value, which has
        // no positive counterpart there, goes by fOverflow.
        const bool isNegative = fxp_FAT_IsNegative(&aValue, &fInType);
        if (isNegative) discard(fhpFsoUnaryMinus(fBlock, &aValue, &fInType, fOverflow, true));

        const bool isZero = loadBits(aValue) == 0;
        const int sign = isSigned(fInType);
        // fsoNormalize takes its type by pointer, so it gets a copy and fFractionType stays fit
        // for the next element.
        fxpDataTypeProp fraction = fFractionType;
        int scale = fInType.fixedExponent;
        // Keeps value = fraction * 2^scale. An unsigned 8-bit integer 6 is shifted left by 5 to
        // 192, read as 192/256 = 0.75, and scale becomes 8 - 5 = 3. A zero has no leading one to
        // normalize, so its scale comes from the exponent alone.
        if (!isZero)
            scale += fInType.wordLength - fsoNormalize(&aValue, &fraction);
        else if (sign != 0 ? scale <= 1 : scale < 0)
            ++scale;

        fxpScalarOversized estimate = fOne;
        for (unsigned int step = 0; step < aIterations; ++step) {
            // The subtraction works in place, so the correction restarts from 2 in each step. For
            // a zero input the product is 0 and the estimate doubles: 1, 2, then 4, which the work
            // type can't hold and fOverflow decides.
            fxpScalarOversized product = {}, correction = fTwo;
            discard(fProduct.apply(product, estimate, aValue));
            discard(fSum.subtract(correction, product));
            discard(fRefinement.apply(estimate, estimate, correction));
        }
        fxpDataTypeProp type = moveBinaryPoint(estimate, scale, aIterations == 1 && isZero);
        // This only relabels the word with the input's signedness; the stored bits stay the same
        // until the cast below.
        type.isSigned = std::uint32_t(sign);
        castTo(aResult, fOutType, estimate, type);
        // The sign returns only after the cast, so this negation is bound by the output type's
        // range.
        return isNegative ? fhpFsoUnaryMinus(fBlock, &aResult, &fOutType, fOverflow, true) : nullptr;
    }

private:
    fxpScalarOversized quantized(double aValue) const
    {
        fxpScalarOversized value = {};
        discard(fhpConvertRwvDbl2Fat(fBlock, &value, &fWorkType, aValue, fRounding, fOverflow));
        return value;
    }
    void castTo(fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType, fxpScalarOversized const& aIn,
                fxpDataTypeProp const& aInType) const
    {
        discard(fhpFsoConvertFat2Fat(fBlock, &aOut, &aOutType, aIn, &aInType, fRounding, fOverflow));
    }
    /// Divides the estimate by 2^aScale and returns its new type.
    fxpDataTypeProp moveBinaryPoint(fxpScalarOversized& aEstimate, int aScale, bool aIsFirstOfZero) const
    {
        const int length = fInType.wordLength, sign = isSigned(fInType);
        fxpDataTypeProp from = fWorkType, to = fWorkType;
        if (aScale <= 0) {
            // Dividing by 2^aScale here is just a new exponent on the same bits. The target
            // exponent puts the reciprocal of the input's smallest step on the highest bit below a
            // sign bit: for unsigned 8 bits with exponent -8, the target exponent is 1 and the
            // reciprocal 256 is stored as 128.
            from.fixedExponent = 2 - length - aScale;
            to.fixedExponent = sign + 1 - fInType.fixedExponent - length;
        } else {
            // Lowering the exponent by one does one halving without losing a bit, so the shift is
            // one shorter. For the unsigned 8-bit 6 after one iteration, 1.25 is stored as 80; a
            // shift by 2 gives 20, and 20 * 2^-7 = 0.15625 = 1.25 / 8.
            if (-fInType.fixedExponent < 1 - sign) {
                --aScale;
                from.fixedExponent = to.fixedExponent = 1 - length;
            }
            // The estimate is 2.0 here, stored as the top bit alone. A signed word can't hold
            // that, so the cast below settles it by fOverflow and no shift is made.
            if (aIsFirstOfZero && aScale == 1 && sign == 1)
                to.isSigned = 1;
            else
                chunkShiftRightArith(&aEstimate, &to, aScale);
        }
        castTo(aEstimate, to, aEstimate, from);
        return to;
    }

    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const &fOutType, &fInType;
    const int fRounding, fOverflow;
    // fOne and fTwo are quantized with the work type, rounding and overflow during construction,
    // so they must stay declared after those.
    const fxpDataTypeProp fFractionType, fWorkType;
    const fxpScalarOversized fOne, fTwo;
    ProductPlan fProduct{ProductPlan::Operation::multiply}, fRefinement{ProductPlan::Operation::multiply};
    SumPlan fSum;
};

} // namespace

tssvDiagnosticImpl* fxpNRReciprocal(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                    void const* aIn, fxpArrayProp_tag const* aInArray,
                                    fxpOperationChoices const* aChoices, unsigned int aIterations)
{
    fxpDataTypeProp const &outType = *aOutArray->dataType, &inType = *aInArray->dataType;
    throwFailedCheck(aBlock, "fxpSqrt_inputoutputmismatchsize", differsInSize(*aInArray, aOutArray->numElements));
    throwFailedCheck(aBlock, "fxpCordic_complexinputnotsupported", aOutArray->isComplex != 0);
    throwFailedCheck(aBlock, "fxpCordic_complexinputnotsupported", aInArray->isComplex != 0);
    throwFailedCheck(aBlock, "fxpCordic_slopebiasscaledinputnotsupported", !isBinaryPoint(outType));
    throwFailedCheck(aBlock, "fxpCordic_slopebiasscaledinputnotsupported", !isBinaryPoint(inType));

    // Calls `aInvert(result, input)` for all elements and returns the last element's diagnostic.
    const auto invertAll = [&](auto const& aInvert) {
        tssvDiagnosticImpl* last = nullptr;
        ElementReader reader(aIn, *aInArray);
        for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
            reader.next();
            fxpScalarOversized value = {};
            // Drops the previous element's diagnostic before the pointer is overwritten, so that
            // at most one is left to return.
            discard(last);
            last = aInvert(value, reader.real);
            fhpReformatFat2Thin(outputAddress(aOut, *aOutArray, index), &value, &outType);
            fxpLogUpdateMinMax(aBlock, &value, &outType);
        }
        return last;
    };
    if (!isFloating(inType)) {
        const FixedReciprocal fixed(aBlock, outType, inType, *aChoices);
        return invertAll([&](fxpScalarOversized& aResult, fxpScalarOversized const& aValue) {
            return fixed.apply(aResult, aValue, aIterations);
        });
    }
    // The parameter carries only its type, by which withCalcType selects the precision.
    const auto invertIn = [&]<class Calc>(Calc) {
        return invertAll([&](fxpScalarOversized& aResult, fxpScalarOversized const& aValue) {
            const double result = asDouble(reciprocalOf(fatToRealWorld<Calc>(aValue, inType), aIterations));
            // Rounding happens twice, first to the calculation type and then to the output's. The
            // diagnostic of this quantization is dropped, so the floating way returns null.
            discard(fhpConvertRwvDbl2Fat(aBlock, &aResult, &outType, result, int(aChoices->rounding),
                                         int(aChoices->overflow)));
            return static_cast<tssvDiagnosticImpl*>(nullptr);
        });
    };
    return withCalcType(calcTypeOf(clientOf(aBlock), outType, inType), invertIn);
}
