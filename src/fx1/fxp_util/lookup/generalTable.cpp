/*
 * Looks up a table for one input at a time, whether its types are fixed-point or floating. Once
 * `prepare` has succeeded on both classes, the axis loads an input with `read`, compares it with
 * the breakpoints and finds its bracket. The stage then turns the table values of that bracket
 * into an output value, by conversion or by interpolation. The axis keeps the current input as
 * state, so its answers hold only until the next `read`. Both classes pass the outcome of their
 * steps through `LoggedSteps`, and a false result tells the caller to stop.
 */
#include "fx1/fxp_util/lookup/generalTable.h"

#include "fx1/fxp_util/lookup/search.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"

namespace lookup {

GeneralAxis::GeneralAxis(TableRequest const&, Dimension const& aDimension, LoggedSteps& aSteps)
    : fSteps(aSteps), fIn(aDimension.in), fInType(aDimension.inType()),
      fBreakpoints(aDimension.breakpoints.data, aDimension.breakpoints.array.elementSize, aDimension.last(),
                   aDimension.breakpointType(), aDimension.breakpointType(), fInType)
{
}

// Builds only the plans that the request needs. The search key is rounded down because that keeps
// it in its bracket: among whole breakpoints, 2.75 becomes 2 and stays between 2 and 3, while
// rounding to nearest would make it 3 and move it to the next bracket.
bool GeneralAxis::prepare(TableRequest const& aRequest)
{
    fxpBlockProperties* const block = aRequest.block;
    fxpDataTypeProp const& type = fBreakpoints.type();
    // Two breakpoints leave nothing to search.
    if (fBreakpoints.last > 1 && fBreakpoints.needsCast() &&
        !fSteps(fToBreakpointType.emplace().prepare(block, type, fInType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE)))
        return false;
    // Only the nearest method measures distances. Where casts round the scaling, `isNearerToLow`
    // compares with the middle of the bracket and uses neither of the plans below.
    if (aRequest.method != Method::nearest || fBreakpoints.castsRoundScaling()) return true;
    const int rounding = int(aRequest.choices.rounding);
    const fxpDataTypeProp distanceType = withoutBias(fInType); // the biases of two values cancel
    return fSteps(fToInputType.emplace().prepare(block, fInType, type, rounding, int(aRequest.choices.overflow))) &&
           fSteps(fDistance.prepare(block, distanceType, distanceType, rounding, FXP_OVERFLOW_SATURATE));
}

bool GeneralAxis::search(std::uint64_t& aLow) const
{
    fxpScalarOversized key = fBreakpoints.keyOf(fInput);
    if (fToBreakpointType && !fSteps(fToBreakpointType->apply(key, key))) return false;
    aLow = binarySearch(fBreakpoints.last, fBreakpoints.last / 2,
                        [&](std::uint64_t aIndex) { return fBreakpoints.isBelow(key, aIndex); });
    return true;
}

// A tie counts as not nearer to the low breakpoint: an input of 3 between 2 and 4 has distances 1
// and 1, and the result is false.
bool GeneralAxis::isNearerToLow(Bracket const& aBracket, bool& aIsNearer) const
{
    if (fBreakpoints.castsRoundScaling()) {
        aIsNearer = fBreakpoints.compareWithMiddle(fInput, fBreakpoints[aBracket.low], fBreakpoints[aBracket.high],
                                                   fBreakpoints.type()) < 0;
        return true;
    }
    // Both distances are formed in the input's type, so the breakpoints are cast to it first.
    // `toLow` starts as the input and `toHigh` as the upper breakpoint, which makes both
    // differences positive inside the bracket.
    fxpScalarOversized low, toHigh, toLow = fInput;
    if (!fSteps(fToInputType->apply(low, fBreakpoints[aBracket.low])) ||
        !fSteps(fToInputType->apply(toHigh, fBreakpoints[aBracket.high])) ||
        !fSteps(fDistance.subtract(toHigh, fInput)) || !fSteps(fDistance.subtract(toLow, low)))
        return false;
    aIsNearer = fxp_FAT_ValueCompareSameDT(&toLow, &toHigh, &fInType) < 0;
    return true;
}

bool GeneralAxis::hasWidth(Bracket const& aBracket) const
{
    const fxpScalarOversized low = fBreakpoints[aBracket.low], high = fBreakpoints[aBracket.high];
    return fxp_FAT_ValueCompareSameDT(&low, &high, &fBreakpoints.type()) != 0;
}

double GeneralAxis::realInput(Bracket const& aBracket) const
{
    // Under different scalings the two doubles can have different rounding errors.
    if (fBreakpoints.castsRoundScaling())
        for (const std::uint64_t index : {aBracket.low, aBracket.high})
            if (isAt(index)) return real(index);
    return fhpConvertFat2RwvDbl(&fInput, &fInType);
}

// The request and the steps are kept by reference and must outlive the stage. One double or
// fixed-point type among the four is enough to rule out single precision.
GeneralStage::GeneralStage(TableRequest const& aRequest, fxpDataTypeProp const& aTableType, Dimension const& aDimension,
                           bool aIsFloating, LoggedSteps& aSteps)
    : fRequest(aRequest), fSteps(aSteps), fOutType(*aRequest.outArray.dataType), fTableType(aTableType),
      fIsFloating(aIsFloating),
      fIsSingle(isSingleOrHalf(fOutType) && isSingleOrHalf(aTableType) && isSingleOrHalf(aDimension.inType()) &&
                isSingleOrHalf(aDimension.breakpointType()))
{
    // Integer interpolation works on stored values, so it needs matching scalings within each
    // pair: input with breakpoints, and output with table.
    if (!aIsFloating && !differInSlopeOrBias(aDimension.inType(), aDimension.breakpointType()) &&
        fOutType.slopeAdjustmentFactor == aTableType.slopeAdjustmentFactor)
        fFixed.emplace(aRequest.block, fOutType, aTableType, aDimension.inType(), aDimension.breakpointType(),
                       aRequest.choices.rounding);
}

bool GeneralStage::prepare()
{
    return fSteps(fCast.prepare(fRequest.block, fOutType, fTableType, int(fRequest.choices.rounding),
                                int(fRequest.choices.overflow)));
}

bool GeneralStage::quantize(Value& aOut, double aValue) const
{
    return fSteps(storeRealWorldValue(fRequest.block, aOut, fOutType, aValue, int(fRequest.choices.rounding),
                                      int(fRequest.choices.overflow)),
                  aOut);
}

bool GeneralStage::interpolate(Value& aOut, Value const& aY0, Value const& aY1, GeneralAxis const& aAxis,
                               Bracket const& aBracket) const
{
    if (!fIsFloating) {
        // Equal table values need no slope, since each input of the bracket gives the same result.
        const Integer y0 = storedInteger(aY0, fTableType), y1 = storedInteger(aY1, fTableType);
        // An input on a breakpoint gives the table value there, without the rounding errors of a calculation in double.
        if (y0 == y1 || (!fFixed && aAxis.isAt(aBracket.low))) return convert(aOut, aY0);
        if (fFixed) {
            // Overflow is handled once, on the sum. With an 8-bit signed output, a start of 130
            // and a term of -10 give 120, whereas saturating the start to 127 first would give
            // 117.
            Integer start = y0;
            if (!fSteps(fCast.applyUnlimited(start))) return false;
            const Integer term =
                fFixed->term(y0, y1, aAxis.storedInput(), aAxis.stored(aBracket.low), aAxis.stored(aBracket.high));
            return fSteps(storeFitted(fRequest.block, aOut, fOutType, start + term, fRequest.choices.overflow), aOut);
        }
    }
    const auto inPrecision = fIsSingle ? interpolateFloating<float> : interpolateFloating<double>;
    return quantize(aOut, inPrecision(real(aY0), real(aY1), aAxis.realInput(aBracket), aAxis.real(aBracket.low),
                                      aAxis.real(aBracket.high)));
}

} // namespace lookup
