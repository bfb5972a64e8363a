/*
 * Computes 1 / sqrt(x) for the elements of an array. fxpRcpSqrt sends calls with a floating
 * intermediate type to writeFloatingRoots and the others to writeFixedReciprocalRoots, which
 * builds one Scheme with the normalization and the coefficients. Two roads share that Scheme:
 * ReciprocalRoot does one element and raises the reports, while LaneReciprocalRoots does runs and
 * stops before an element that would raise one. Both must take the same steps in the same order
 * with the same roundings, or an element's result would depend on the road it took.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/roots.h>

#include "fx1/fxp_util/elementwise/rootCall.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "fx1/fxp_util/scalar/LazyProduct.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/ExactValue.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <limits>

// In fixed point the input is written as x * 4^shift, with a fraction x from 1/4 to 1. A parabola gives a first guess y
// of 1 / sqrt(x), each iteration replaces it by y * (3 - x * y * y) / 2, and the result is y * 2^-shift.

using namespace FXP_FLAGS;

namespace {

/// How the inputs of a type become fractions.
struct Normalization {
    // Picks a word in which the stored integer, read as a fraction, is the input divided by a
    // power of 4. A signed 16-bit input with exponent -8 has 8 integer bits, so shift is 4. The
    // value 10, stored as 2560, becomes 2560 / 65536 = 0.0390625, and 0.0390625 * 4^4 is 10 again.
    explicit Normalization(fxpDataTypeProp const& aType)
    {
        const int length = aType.wordLength, exponent = aType.fixedExponent;
        const std::int64_t integerBits = std::int64_t{length} + exponent;
        const auto choose = [&](NormBranch aBranch, int aLength, std::int64_t aBitsShifted) {
            branch = aBranch;
            type = makeFixedPoint(false, aLength, -aLength);
            // The division is exact, since every branch passes an even number: an odd count of
            // integer bits is first moved up or down by one.
            shift = int(aBitsShifted / 2);
        };
        // The value has no integer bits, so the word is just widened at the top: 8 bits with
        // exponent -10 become 10 bits with the same exponent, and no shift is needed. An exponent
        // below -FXP_MAX_BITS would ask for too long a word and falls through to the other
        // branches.
        if (integerBits < 1 && exponent >= -FXP_MAX_BITS)
            choose(NORM_CAST, -exponent, 0);
        else if (integerBits % 2 == 0)
            choose(NORM_SAME_WORD, length, integerBits);
        else if (length < FXP_MAX_BITS)
            choose(NORM_LONGER_WORD, length + 1, integerBits + 1);
        else if (isSigned(aType))
            choose(NORM_DOUBLED, length, integerBits - 1);
        else if (integerBits < FXP_MAX_BITS - 1)
            choose(NORM_HALVED, length, integerBits + 1);
    }

    NormBranch branch = NORM_REFUSED;
    fxpDataTypeProp type = makeFixedPoint(false, 32, -32);
    int shift = 0;
};

tssvDiagnosticImpl* reportRefusal(fxpBlockProperties* aBlock)
{
    return FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, "fxpSqrt_outoffxprepresentationrange"});
}

/// How many pairs of leading zeros a fraction has: it takes as many factors of 4 to reach 1/4. It must not be 0.
int leadingZeroPairs(Uint128 aFraction, fxpDataTypeProp const& aType)
{
    // For the 16-bit fraction 2560 the top bit is 11, so there are (15 - 11) / 2 = 2 pairs.
    // Shifting left by 4 gives 40960 / 65536 = 0.625, which lies between 1/4 and 1. A single zero
    // left over is dropped by the integer division.
    return (aType.wordLength - 1 - topBit(aFraction)) / 2;
}

/// A coefficient of the first guess is held in the intermediate type's word, with just the integer bits that it needs.
struct Coefficient {
    static constexpr fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 2};

    Coefficient(double aValue, int aIntegerBits, fxpDataTypeProp const& aIntermediateType)
        : value(aValue), type(aIntermediateType)
    {
        // With 3 integer bits in a 32-bit word the exponent is -29, so all the remaining bits hold
        // the fraction.
        type.fixedExponent = aIntegerBits - type.wordLength;
    }
    double value;
    fxpDataTypeProp type;
};

/// What both roads know of a call.
struct Scheme {
    Scheme(RootCall const& aCall, fxpDataTypeProp const& aInType, unsigned int aIterations)
        : call(aCall), inType(aInType), type(aCall.intermediateType), normalization(aInType),
          quadratic(kGuessQuadratic, 2, type), linear(kGuessLinear, 3, type), constant(kGuessConstant, 3, type),
          iterations(aIterations)
    {
    }
    /// The type in which the last estimate is the result.
    fxpDataTypeProp resultType(int aZeroPairs) const
    {
        // Scaling the root changes only the exponent by which the bits are read, so nothing is
        // rounded before the cast to the output type. In the example of 10, shift is 4 and there
        // are 2 zero pairs: the estimate 1 / sqrt(0.625), about 1.265, is read with an exponent
        // lower by 2, as about 0.316.
        fxpDataTypeProp result = type;
        result.fixedExponent -= normalization.shift - aZeroPairs;
        return result;
    }

    // The members are initialised in this order, and the coefficients copy `type`, so it has to
    // stay ahead of them. The references point into the caller's RootCall, which must outlive the
    // scheme.
    RootCall const& call;
    fxpDataTypeProp const &inType, &type;
    const Normalization normalization;
    const Coefficient quadratic, linear, constant;
    const unsigned int iterations;
};

/// The element road: one positive value of any type.
class ReciprocalRoot {
public:
    ReciprocalRoot(Scheme const& aScheme, LoggedSteps& aStep)
        : fScheme(aScheme), fCall(aScheme.call), fType(aScheme.type), fFractionType(aScheme.normalization.type),
          fStep(aStep)
    {
    }

    /// Logs the root. If it can't be computed, `aRoot` is left unchanged. Returns false when the operation has to stop.
    bool find(fxpScalarOversized& aRoot, fxpScalarOversized aX)
    {
        // The refusal is raised for each element. If the operation may go on after it, the caller
        // writes the root it passed in.
        if (fScheme.normalization.branch == NORM_REFUSED) return fStep(reportRefusal(fCall.block));
        if (!makeFraction(aX)) return false;
        // This return also keeps the rule that leadingZeroPairs must not be given 0.
        if (loadBits(aX) == 0) return true; // a bias made the input positive
        const int zeroPairs = leadingZeroPairs(loadBits(aX), fFractionType);
        chunkShiftLeft(&aX, &fFractionType, 2 * zeroPairs);

        fxpScalarOversized y = {};
        if (!guess(y, aX)) return false;
        for (unsigned int step = 0; step < fScheme.iterations; ++step)
            if (!improve(y, aX)) return false;
        // The root is logged before the outcome of the cast is returned, so the log covers it even
        // when the cast stops the operation.
        const bool goesOn = cast(aRoot, fCall.outType, y, fScheme.resultType(zeroPairs), fCall.choices);
        fxpLogUpdateMinMax(fCall.block, &aRoot, &fCall.outType);
        return goesOn;
    }

private:
    // Turns the input into the bits of the fraction type. It relies on the input being positive,
    // as otherwise doubling could push out a set top bit.
    bool makeFraction(fxpScalarOversized& aValue)
    {
        fxpDataTypeProp const& inType = fScheme.inType;
        switch (fScheme.normalization.branch) {
        case NORM_CAST: return cast(aValue, fFractionType, aValue, inType, fCall.choices);
        case NORM_HALVED:
            // The cast to an exponent one higher halves the stored integer, and the result is then
            // read as a fraction of the same length.
            return cast(aValue, makeFixedPoint(false, FXP_MAX_BITS, inType.fixedExponent + 1), aValue, inType,
                        {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 2});
        case NORM_DOUBLED: chunkShiftLeft(&aValue, &fFractionType, 1); return true;
        // Here the stored integer is already the fraction's, and only the type by which it is read
        // changes.
        default: return true;
        }
    }
    // Evaluates the parabola as (quadratic * x - linear) * x + constant, with each step rounded
    // into the intermediate type. The coefficients are quantized anew for each element, so that a
    // report from them comes up each time.
    bool guess(fxpScalarOversized& aY, fxpScalarOversized const& aX)
    {
        const auto quantize = [&](Coefficient const& aCoefficient) {
            return fCall.quantized(aCoefficient.value, aCoefficient.type, Coefficient::kChoices);
        };
        const fxpScalarOversized quadratic = quantize(fScheme.quadratic), linear = quantize(fScheme.linear),
                                 constant = quantize(fScheme.constant);
        fxpBlockProperties* const block = fCall.block;
        const int rounding = fCall.rounding(), overflow = fCall.overflow();
        return fStep(fhpFsoMultiply(block, &aY, &fType, quadratic, &fScheme.quadratic.type, aX, &fFractionType,
                                    rounding, overflow)) &&
               fStep(fhpFsoAccumNeg(block, &aY, &fType, linear, &fScheme.linear.type, rounding, overflow)) &&
               multiply(fByFraction, aY, aY, fType, aX, fFractionType) &&
               fStep(fhpFsoAccumPos(block, &aY, &fType, constant, &fScheme.constant.type, rounding, overflow));
    }
    // One iteration: x * y, then that times y, then half of 3 minus it, then y times that factor.
    // For x = 0.25 and y = 1.9 the products are 0.475 and 0.9025, the factor is 1.04875 and the
    // new y is 1.992625, close to the exact 2.
    bool improve(fxpScalarOversized& aY, fxpScalarOversized const& aX)
    {
        fxpScalarOversized product = {};
        if (!multiply(fOfFraction, product, aX, fFractionType, aY, fType) ||
            !multiply(fProduct, product, product, fType, aY, fType))
            return false;
        fxpScalarOversized factor = fCall.quantized(3.0, fType);
        if (!fStep(fhpFsoAccumNeg(fCall.block, &factor, &fType, product, &fType, fCall.rounding(), fCall.overflow())))
            return false;
        // Halving the factor before the last multiplication keeps the product near y itself. The
        // shift rounds down, as does the one on the lanes.
        chunkShiftRightArith(&factor, &fType, 1);
        return multiply(fProduct, aY, aY, fType, factor, fType);
    }
    bool multiply(LazyProduct& aProduct, fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                  fxpDataTypeProp const& aFirstType, fxpScalarOversized const& aSecond,
                  fxpDataTypeProp const& aSecondType)
    {
        return fStep(aProduct.apply(fCall.block, aOut, fType, aFirst, aFirstType, aSecond, aSecondType,
                                    fCall.rounding(), fCall.overflow()));
    }
    bool cast(fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType, fxpScalarOversized const& aIn,
              fxpDataTypeProp const& aInType, fxpOperationChoices const& aChoices)
    {
        return fStep(fhpFsoConvertFat2Fat(fCall.block, &aOut, &aOutType, aIn, &aInType, int(aChoices.rounding),
                                          int(aChoices.overflow)));
    }

    Scheme const& fScheme;
    RootCall const& fCall;
    fxpDataTypeProp const &fType, &fFractionType;
    LoggedSteps& fStep;
    // Each product is used with a single pair of operand types throughout: intermediate by
    // fraction, fraction by intermediate, and intermediate by intermediate.
    LazyProduct fByFraction, fOfFraction, fProduct;
};

/// The same steps on lanes.
class LaneReciprocalRoots {
public:
    explicit LaneReciprocalRoots(Scheme const& aScheme) : fScheme(aScheme) {}

    /// False when the types don't suit lanes, or when a constant overflows, which has to be reported for every element.
    bool prepare()
    {
        fxpDataTypeProp const &type = fScheme.type, &fractionType = fScheme.normalization.type,
                              &outType = fScheme.call.outType;
        fxpOperationChoices const& choices = fScheme.call.choices;
        if (!fitsBinaryPointLanes(fScheme.inType) || !fitsBinaryPointLanes(outType)) return false;
        fFirstProduct = LaneProduct::of(type, fScheme.quadratic.type, fractionType, choices);
        fByFraction = LaneProduct::of(type, type, fractionType, choices);
        fProduct = LaneProduct::of(type, type, type, choices);
        if (!fFirstProduct || !fByFraction || !fProduct) return false;

        bool fits = true;
        // Collects the events of all constants in `fits`, so a single one that doesn't fit turns
        // the lanes down.
        const auto stored = [&](mpr::Fitted<Int128> aConstant) {
            fits = fits && aConstant.event == mpr::Event::none;
            return Lane(aConstant.value);
        };
        const auto quantize = [&](Coefficient const& aCoefficient) {
            return stored(mpr::castDouble(aCoefficient.value, aCoefficient.type, Coefficient::kChoices.rounding,
                                          Coefficient::kChoices.overflow));
        };
        // The linear and constant terms are rounded twice, first into their own type and then into
        // the intermediate type, as happens when the element road adds them. The quadratic one is
        // only multiplied and stays in its own type.
        const auto addend = [&](Coefficient const& aCoefficient) {
            return stored(mpr::cast(quantize(aCoefficient), aCoefficient.type, type, rounding(), choices.overflow));
        };
        fQuadratic = quantize(fScheme.quadratic);
        fLinear = addend(fScheme.linear);
        fConstant = addend(fScheme.constant);
        fThree = stored(mpr::castDouble(3.0, type, rounding(), choices.overflow));
        return fits;
    }

    /// Computes the roots of the inputs before the first one that raises a report, and returns their count.
    std::size_t find(Lane* aRoots, char const* aInputs, std::size_t aCount) const
    {
        fxpDataTypeProp const &inType = fScheme.inType, &fractionType = fScheme.normalization.type;
        alignas(64) Lanes x, zeroPairs, y, term, factor;
        loadLanes(x, {aInputs, &inType, fxpDataTypeProp_GetSize(&inType)}, 0, aCount);
        // An input of 0 or less needs a report, so the run ends before it. That also keeps 0 away
        // from leadingZeroPairs. If the first input is such a one, the count is 0 and the loops
        // below do nothing.
        aCount = std::size_t(std::find_if(x, x + aCount, [](Lane aInput) { return aInput <= 0; }) - x);
        // At these word lengths every normalisation keeps the stored integer.
        for (std::size_t lane = 0; lane < aCount; ++lane) {
            zeroPairs[lane] = leadingZeroPairs(std::uint64_t(x[lane]), fractionType);
            x[lane] <<= 2 * zeroPairs[lane];
        }

        // The batch only marks the lanes in which a step raises something. They are looked at
        // after the last step, so the arithmetic itself runs over all lanes without a stop.
        LaneBatch batch(nullptr, LaneBatch::Duty::marks, 0, aCount);
        LaneRange const& range = fProduct->cast.range;
        // fill_n returns the end of what it filled, so subtracting the count gives the start, and
        // the filled lanes can be passed on as an operand. `factor` serves as scratch space for
        // each constant in turn.
        const auto fill = [&](Lane* aLanes, Lane aValue) { return std::fill_n(aLanes, aCount, aValue) - aCount; };
        batch.multiply(term, fill(factor, fQuadratic), x, *fFirstProduct);
        batch.add(term, fill(factor, fLinear), range, true);
        batch.multiply(y, term, x, *fByFraction);
        batch.add(y, fill(factor, fConstant), range);
        for (unsigned int step = 0; step < fScheme.iterations; ++step) {
            batch.multiply(factor, y, x, *fByFraction);
            batch.multiply(term, factor, y, *fProduct);
            batch.add(fill(factor, fThree), term, range, true);
            for (std::size_t lane = 0; lane < aCount; ++lane) factor[lane] >>= 1;
            batch.multiply(term, y, factor, *fProduct);
            std::copy_n(term, aCount, y);
        }

        for (std::size_t lane = 0; lane < aCount; ++lane) {
            // The overflow mode doesn't matter here, because a root with an event is thrown away
            // and its lane ends the run.
            const auto [root, event] = mpr::cast(y[lane], fScheme.resultType(int(zeroPairs[lane])),
                                                 fScheme.call.outType, rounding(), FXP_OVERFLOW_WRAP);
            if (event != mpr::Event::none || (batch.marks() != nullptr && batch.marks()[lane] != 0)) return lane;
            aRoots[lane] = Lane(root);
        }
        return aCount;
    }

private:
    fxpModeRounding rounding() const { return castRounding(fScheme.call.rounding()); }

    Scheme const& fScheme;
    std::optional<LaneProduct> fFirstProduct, fByFraction, fProduct;
    Lane fQuadratic = 0, fLinear = 0, fConstant = 0, fThree = 0;
};

tssvDiagnosticImpl* writeFixedReciprocalRoots(RootCall const& aCall, unsigned int aIterations)
{
    // Floating inputs are read in the intermediate type, so everything below deals with fixed
    // point only. Both choices live in the call, and the reference stays valid as long as it does.
    fxpDataTypeProp const& inType = isFloating(aCall.inType) ? aCall.intermediateType : aCall.inType;
    const Scheme scheme(aCall, inType, aIterations);
    Operand in(aCall.block, aCall.in, aCall.inArray, inType, aCall.choices);
    LoggedSteps step(aCall.block, aCall.outType);

    ReciprocalRoot general(scheme, step);
    const auto rootElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex)) {
            tssvDiagnosticImpl* const diagnostic = in.readReal(aIndex);
            if (isFloating(aCall.inType) && !step(diagnostic)) return false;
        }
        // This zero is what gets written when a negative input is reported and the operation goes
        // on, or when find() leaves the root unchanged.
        fxpScalarOversized root = {};
        if (fxp_FAT_IsZero(&in.real, &inType)) {
            // A diagnostic stops the operation only after this element is written, and a held error doesn't stop it.
            step(FixPt_ReportDivisionByZero(aCall.block));
            root = aCall.quantized(std::numeric_limits<double>::infinity(), aCall.outType);
        } else if (!(fxp_FAT_IsNegative(&in.real, &inType) ? step(reportNegativeInput(aCall.block))
                                                           : general.find(root, in.real) && step(nullptr))) {
            return false;
        }
        fhpReformatFat2Thin(aCall.outAt(aIndex), &root, &aCall.outType);
        return step.diagnostic() == nullptr;
    };

    LaneReciprocalRoots lanes(scheme);
    // The elements of a run that follow an overflow are computed in vain. So runs start short, and are short again
    // after an overflow.
    constexpr std::size_t kShortestRun = 8;
    std::size_t longestRun = kShortestRun;
    const auto rootRun = [&](std::uint64_t aStart, std::size_t aCount) {
        alignas(64) Lanes roots;
        aCount = lanes.find(roots, in.run(), std::min(aCount, longestRun));
        // A run of 8 done in full allows 16 next, then more up to kLanes. If only 3 of 16 were
        // done, twice that is 6, and the limit returns to 8.
        longestRun = std::clamp(2 * aCount, kShortestRun, kLanes);
        // The roots have to be stored before logRun is called, as it is given the output address
        // and not the lanes.
        storeLanes(realParts(aCall.out, aCall.outArray), aStart, aCount, roots);
        return logRun(aCall.block, aCall.outAt(aStart), aCall.outArray, aCount);
    };
    // When this is false, rootElement computes the elements one by one. The runs are prepared only
    // if the lanes suit the types.
    const bool suitsLanes = lanes.prepare() && in.prepareRuns({aCall.out, aCall.outArray});
    walkElements(aCall.block, aCall.outArray.numElements, {&in}, suitsLanes, rootRun, rootElement);
    return step.diagnostic();
}

} // namespace

// Gives callers the normalization that the roots here use. The shift and the branch are set even
// when the type is refused, but aNormalizedType is then left alone. Otherwise only its word length
// and exponent are written, so its other properties remain the caller's.
tssvDiagnosticImpl* fxpNormalizationAssignment(fxpBlockProperties* aBlock, fxpDataTypeProp const* aInType,
                                               fxpDataTypeProp& aNormalizedType, int& aShift, NormBranch& aBranch)
{
    const Normalization normalization(*aInType);
    aShift = normalization.shift;
    aBranch = normalization.branch;
    if (aBranch == NORM_REFUSED) return reportRefusal(aBlock);
    aNormalizedType.wordLength = normalization.type.wordLength;
    aNormalizedType.fixedExponent = normalization.type.fixedExponent;
    return nullptr;
}

tssvDiagnosticImpl* fxpRcpSqrt(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                               void const* aIn, fxpArrayProp_tag const* aInArray,
                               fxpDataTypeProp const* aIntermediateType, fxpOperationChoices const* aChoices,
                               int aMethod, unsigned int aIterations)
{
    if (const auto stop = stopAtRootChecks(aBlock, *aOutArray, *aInArray)) return *stop;
    const RootCall call(aBlock, aOut, *aOutArray, aIn, *aInArray, *aIntermediateType, *aChoices);
    // The intermediate type decides the road, whatever the input type is. In fixed point aMethod
    // has no effect, and with 0 iterations the result is the first guess alone.
    if (!isFloating(*aIntermediateType)) return writeFixedReciprocalRoots(call, aIterations);
    return writeFloatingRoots(
        call, {aMethod == 0 ? FloatingRoot::reciprocal : FloatingRoot::iteratedReciprocal, aIterations});
}
