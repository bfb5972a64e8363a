/*
 * Adds to, sums up or negates arrays on the road of lanes, a batch of elements at a time. Each
 * entry point first plans the cast of its terms into the output's type, and returns an empty
 * outcome with the output still untouched if the types or arrays don't suit lanes. Otherwise it
 * hands runLanes or runInStep a function that loads the terms, casts and logs them, and combines
 * them with the totals of the batch. Elements that need care one by one go through the caller's
 * element function.
 */
#include "fx1/fxp_util/loops/laneArithmetic.h"

#include "fx1/fxp_util/loops/laneSteps.h"

using namespace laneSteps;

namespace {

/// Plans the cast of a term into the type of an output that receives a sum of `aTerms`. False when it doesn't suit
/// lanes.
bool planTermCast(LaneCast& aCast, UnaryOperands const& aOperands, std::uint64_t aTerms)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &in = *aOperands.inArray.dataType;
    // One unit of the input is 2^up units of the output. With the exponents -4 and -6, up is 2 and
    // the stored 5 becomes 20; the other way round it is -2 and two bits are rounded away.
    const std::int64_t up = std::int64_t{in.fixedExponent} - out.fixedExponent;
    // The size of the terms is judged after the shift, in units of the output: 7 bits moved up by
    // 2 count as 9. Floating types need no map, because their cast just rounds to the precision of
    // the range.
    const bool suits = fitsLanes(in) ? sameSlopeAndBias(out, in) && holdsSums(out, magnitudeBits(in) + up, aTerms) &&
                                           aCast.setShift(magnitudeBits(in), up, aOperands.choices.rounding)
                                     : fitsFloatingLanes(out) && fitsFloatingLanes(in);
    if (suits) aCast.range = {out, aOperands.choices.overflow};
    return suits;
}

/// The terms of a sum: input elements, cast into the type of the output.
class TermCaster {
public:
    TermCaster(UnaryOperands const& aOperands, LaneCast const& aCast)
        : fCast(aCast), fLoggingType(*aOperands.outArray.loggingDataType),
          fChangesNothing(extends(*aOperands.outArray.dataType, *aOperands.inArray.dataType))
    {
    }
    void load(LaneBatch& aBatch, Lane* aReal, Lane* aImaginary, Elements const& aIn) const
    {
        aIn.load(aBatch, aReal, aImaginary);
        cast(aBatch, aReal);
        if (aIn.isComplex()) cast(aBatch, aImaginary);
    }

private:
    void cast(LaneBatch& aBatch, Lane* aLanes) const
    {
        if (!fChangesNothing) aBatch.cast(aLanes, fCast);
        aBatch.log(aLanes, fLoggingType);
    }

    LaneCast const& fCast;
    fxpDataTypeProp const& fLoggingType;
    const bool fChangesNothing;
};

} // namespace

FastOutcome accumulateFast(UnaryOperands const& aOperands, bool aIsSubtracted, ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    const ArrayView outView = {aOperands.out, outArray}, inView = {aOperands.in, inArray};
    LaneCast cast;
    if (!planTermCast(cast, aOperands, kAnyTotal) || !suitsLanes(block, outView, {inView}, Logged::steps)) return {};

    const Elements out(aOperands.out, outArray), in(aOperands.in, inArray);
    const TermCaster caster(aOperands, cast);
    const Adder adder = {cast.range, *outArray.loggingDataType, in.isComplex(), aIsSubtracted};
    const bool isRepeated = inArray.numElements != outArray.numElements;
    std::uint64_t start = 0;
    Lane real = 0, imaginary = 0; // the parts of the term, if it is repeated
    if (isRepeated) {
        // It is cast only once. If the client hears of that, or logs it, the first element takes the element road.
        LaneBatch once(block, LaneBatch::Duty::marks, 0, 1);
        caster.load(once, &real, &imaginary, in);
        // A wrap or saturation in this cast belongs to element 0 alone. The element function
        // reports it there, start becomes 1, and the lanes below reuse the cast parts without a
        // further report.
        if (once.marks() != nullptr || logsValues(block)) {
            tssvDiagnosticImpl* const diagnostic = aElement(start++);
            if (diagnostic != nullptr || holdsError(block)) return diagnostic;
        }
    } else if (!logsValues(block)) {
        start = accumulateLeadingBlocks(aOperands.out, outArray, inView, aIsSubtracted);
    }
    // This runs a second time for elements that are logged. It finds the same totals again,
    // because runLanes writes a piece after its log and the old totals are still in place.
    const auto compute = [&](LaneBatch& aBatch) {
        Values terms;
        if (isRepeated) {
            std::fill_n(terms.real, aBatch.count, real);
            if (in.isComplex()) std::fill_n(terms.imaginary, aBatch.count, imaginary);
        } else {
            caster.load(aBatch, terms.real, terms.imaginary, in);
        }
        out.load(aBatch, aBatch.real, aBatch.imaginary);
        adder.add(aBatch, terms);
    };
    return runLanes(block, out.real, out.isComplex(), outArray.numElements, compute, aElement, start);
}

FastOutcome sumRunsFast(UnaryOperands const& aOperands, CollapseShape const& aShape, Summation aSummation,
                        ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    const auto [inner, length, outer, isRowMajor] = aShape;
    LaneCast cast;
    if (!planTermCast(cast, aOperands, aSummation.startsAnew ? length : kAnyTotal) || length == 0 ||
        (inArray.numElements != inner * length * outer && inArray.numElements != 1) ||
        !suitsLanes(block, {aOperands.out, outArray}, {{aOperands.in, inArray}}, Logged::steps, Reading::anyOrder))
        return {};

    const Elements out(aOperands.out, outArray), in(aOperands.in, inArray);
    Runs runs = {in.reordered(1, inner, inner * length), in.reordered(inner)};
    if (isRowMajor && inArray.numElements != 1) {
        // Row by row through a matrix is a folded sequence; through more dimensions it is not.
        if (inArray.numDimensions < 1 || inArray.numDimensions > 2) return {};
        // Elements lie column by column, so a row takes steps of rows and the next row begins one
        // element later: a matrix of 2 by 3 is read as 0, 2, 4, 1, 3, 5.
        const std::uint64_t rows = inArray.dimensions[0],
                            columns = inArray.numDimensions == 2 ? inArray.dimensions[1] : 1;
        if (rows * columns != length) return {};
        runs.firstRun = in.reordered(rows, columns, 1);
    }
    const TermCaster caster(aOperands, cast);
    const Adder adder = {cast.range, *outArray.loggingDataType, in.isComplex(), aSummation.isSubtracted};
    const bool areRunsPacked = runs.firstRun.real.step == inArray.elementSize && runs.firstRun.real.lineLength == 0;
    // Stored machine integers can be summed as they are only where nothing would happen to a term
    // on its way: no cast, no change of sign, no log and no gap between neighbours.
    const bool sumsMachineIntegers = areRunsPacked && !aSummation.isSubtracted && !logsValues(block) &&
                                     holdsMachineIntegers({aOperands.in, inArray}) &&
                                     extends(*outArray.dataType, *inArray.dataType);
    const Reduction<1> reduction = {{runs}, length, adder, aSummation.startsAnew, sumsMachineIntegers};
    const auto compute = [&](LaneBatch& aBatch) {
        // A real input brings no imaginary terms, so the imaginary part of a new complex total has
        // to be set and logged here, or it would stay undefined.
        if (!aSummation.startsAnew) {
            out.load(aBatch, aBatch.real, aBatch.imaginary);
        } else if (out.isComplex() && !in.isComplex()) {
            setZero(aBatch, aBatch.imaginary);
            aBatch.log(aBatch.imaginary, *outArray.loggingDataType);
        }
        reduction.addTo(aBatch, [&](auto&&... aArguments) { caster.load(aArguments...); });
    };
    return runLanes(block, out.real, out.isComplex(), std::min(inner * outer, outArray.numElements), compute, aElement);
}

FastOutcome negateFast(UnaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    if (inArray.numElements != outArray.numElements) return {}; // the element road negates a repeated value only once
    LaneCast cast;
    if (!planTermCast(cast, aOperands, 1) ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray}, {{aOperands.in, inArray}}, Logged::oneValue))
        return {};

    const Elements in(aOperands.in, inArray);
    const auto compute = [&](LaneBatch& aBatch) {
        // The cast comes first, since rounding isn't symmetric: 1.5 rounded down and negated is
        // -1, but negated and rounded down it is -2. The negation can then leave the range again,
        // as -128 does in 8 signed bits, and gets its own fit before the log.
        const auto negate = [&](Lane* aLanes) {
            if (!extends(*outArray.dataType, *inArray.dataType)) aBatch.cast(aLanes, cast);
            aBatch.negate(aLanes, cast.range);
            aBatch.log(aLanes, *outArray.loggingDataType);
        };
        in.load(aBatch, aBatch.real, aBatch.imaginary);
        negate(aBatch.real);
        if (in.isComplex()) negate(aBatch.imaginary);
    };
    return runInStep(aOperands.block, aOperands.out, outArray, in.isComplex(), compute, aElement);
}
