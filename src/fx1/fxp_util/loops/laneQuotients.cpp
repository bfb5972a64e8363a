/*
 * Divides real or complex arrays by real ones, and a constant by real arrays for reciprocals, in
 * lanes. Both entry points need a `LaneDivision`, either for doubles or for stored integers;
 * `integerDivision` builds the latter with shifts that make the integer quotient come out in units
 * of the output. Without a plan, or when the arrays or the log don't suit lanes, they return an
 * empty outcome before writing. Otherwise a lambda divides and logs one batch at a time under
 * `runInStep`.
 */
#include "fx1/fxp_util/loops/laneArithmetic.h"

#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/loops/laneSteps.h"
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"
#include "mpr/exact/roundedQuotient.h"

using namespace laneSteps;

namespace {

/// Plans the division of magnitudes up to 2^aBits, times 2^aUp, by the stored integers of a type. Nothing when a lane
/// would be too short.
std::optional<LaneDivision> integerDivision(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOut, int aBits,
                                            std::int64_t aUp, fxpDataTypeProp const& aDivisor,
                                            fxpOperationChoices const& aChoices)
{
    // With a divisor that is four times as large as any dividend, a still larger one changes no rounding.
    const std::int64_t dividendUp = std::max<std::int64_t>(aUp, 0),
                       divisorUp = std::clamp<std::int64_t>(-aUp, 0, aBits + 2);
    // Only one side is shifted. With 15 bits, a shift of 4 makes the dividend 19 bits long, and
    // one of -40 moves the divisor up by just 17.
    const std::int64_t bits = std::max(aBits + dividendUp, magnitudeBits(aDivisor) + divisorUp);
    if (bits > kLaneBits) return {};

    // The narrowing to `int` loses nothing, as the check above also bounds both shifts.
    LaneDivision division = {&aOut, {aOut, aChoices.overflow}, int(dividendUp), int(divisorUp)};
    // The simplest rounding leaves the choice to the hardware, so its division mode decides
    // whether quotients round down.
    const bool floors = aChoices.rounding == FXP_ROUND_SIMPLEST &&
                        hardwareOf(clientOrNullClient(aBlock)).getHWIntDivRndMode() == HW_ROUND_FLOOR;
    division.rounding.setRounding(2, mpr::quotientRounding(aChoices.rounding, floors));
    division.fitsDoubles = bits <= LaneDivision::kBitsInDoubles;
    return division;
}

// Plans the quotients of two inputs in the type of the output. Nothing when the types mix floating
// and fixed point, have a bias, or leave a net slope that isn't a mere shift.
std::optional<LaneDivision> laneDivision(BinaryOperands const& aOperands)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &first = *aOperands.firstArray.dataType,
                          &second = *aOperands.secondArray.dataType;
    if (fitsFloatingLanes(out) && fitsFloatingLanes(first) && fitsFloatingLanes(second))
        return LaneDivision{.outType = &out,
                            .range = {out, aOperands.choices.overflow},
                            .keepsNaNs = aOperands.firstArray.isComplex != 0};
    if (!fitsLanesUnbiased(out) || !fitsLanesUnbiased(first) || !fitsLanesUnbiased(second)) return {};
    const auto netExponent =
        exponentOfNetSlope(out.slopeAdjustmentFactor * second.slopeAdjustmentFactor / first.slopeAdjustmentFactor, out);
    if (!netExponent) return {};
    // How far the dividend must move up for the quotient to be in units of the output. Exponents
    // of -10, -4 and -8 for dividend, divisor and output give 2, so the stored integers 100 and 16
    // yield 400 / 16 = 25.
    const std::int64_t up = std::int64_t{first.fixedExponent} - *netExponent - second.fixedExponent - out.fixedExponent;
    return integerDivision(aOperands.block, out, magnitudeBits(first), up, second, aOperands.choices);
}

/// A purely real or purely imaginary floating dividend gives 0 in the other part, even for a divisor of 0 or NaN.
void setZeroParts(LaneBatch& aQuotients, Values const& aDividends)
{
    for (std::size_t lane = 0; lane < aQuotients.count; ++lane) {
        // The comparison also holds for -0.0. For a dividend of 0 + 0i only the imaginary part is
        // set, and the real part keeps its quotient, such as NaN for a divisor of 0.
        if (std::bit_cast<double>(aDividends.imaginary[lane]) == 0.0)
            aQuotients.imaginary[lane] = 0;
        else if (std::bit_cast<double>(aDividends.real[lane]) == 0.0)
            aQuotients.real[lane] = 0;
    }
}

} // namespace

// Divides element by element. Dividends may be complex, but divisors must be real, so each part is
// divided on its own.
FastOutcome divideFast(BinaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    const auto division = laneDivision(aOperands);
    if (!division || secondArray.isComplex != 0 ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray},
                    {{aOperands.first, firstArray}, {aOperands.second, secondArray}}, Logged::oneValue))
        return {};

    const Elements first(aOperands.first, firstArray), second(aOperands.second, secondArray);
    const auto compute = [&](LaneBatch& aBatch) {
        Values dividends;
        alignas(64) Lanes divisors;
        first.load(aBatch, dividends.real, dividends.imaginary);
        aBatch.load(divisors, second.real);
        aBatch.divide(aBatch.real, dividends.real, divisors, *division);
        if (first.isComplex()) aBatch.divide(aBatch.imaginary, dividends.imaginary, divisors, *division);
        // Comes after both divisions, which would overwrite the zeros, and before the log, which
        // must show the final values.
        if (first.isComplex() && division->range.isFloating()) setZeroParts(aBatch, dividends);
        aBatch.log(aBatch.real, *outArray.loggingDataType);
        if (first.isComplex()) aBatch.log(aBatch.imaginary, *outArray.loggingDataType);
    };
    return runInStep(aOperands.block, aOperands.out, outArray, first.isComplex(), compute, aElement);
}

// Divides one constant by each input element: 1.0 for floating types, or the dividend from the
// plan's plain form for fixed-point ones. If neither case applies, `division` stays empty and the
// call is refused.
FastOutcome reciprocalsFast(UnaryOperands const& aOperands, ReciprocalPlan const& aPlan, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    fxpDataTypeProp const &type = *outArray.dataType, &inType = *inArray.dataType;
    std::optional<LaneDivision> division;
    Lane dividend = 0;
    if (fitsFloatingLanes(type) && fitsFloatingLanes(inType)) {
        division = {&type, {type, aOperands.choices.overflow}};
        // Lanes carry a double as its bit pattern, so a numeric conversion would give the wrong
        // dividend.
        dividend = std::bit_cast<Lane>(1.0);
    } else if (const auto plain = aPlan.plainForm(); plain && fitsLanes(type) && fitsLanes(inType)) {
        // The plain form has no place for the sign that a negative slope gives the constant.
        if (!(type.slopeAdjustmentFactor * inType.slopeAdjustmentFactor > 0.0)) return {};
        // The smallest power of two that reaches the dividend. Subtracting 1 first keeps exact
        // powers from taking a bit too many: 8 needs 3 bits, 9 needs 4.
        const int bits = plain->dividend == 0 ? 0 : topBit(plain->dividend - 1) + 1;
        division = integerDivision(aOperands.block, type, bits, plain->exponent, inType, aOperands.choices);
        dividend = Lane(plain->dividend);
    }
    if (!division || inArray.isComplex != 0 ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray}, {{aOperands.in, inArray}}, Logged::oneValue))
        return {};

    const auto compute = [&](LaneBatch& aBatch) {
        alignas(64) Lanes dividends, divisors;
        std::fill_n(dividends, aBatch.count, dividend);
        aBatch.load(divisors, realParts(aOperands.in, inArray));
        aBatch.divide(aBatch.real, dividends, divisors, *division);
        aBatch.log(aBatch.real, *outArray.loggingDataType);
    };
    // The results are real, so `runInStep` fills the imaginary parts of a complex output with 0.
    return runInStep(aOperands.block, aOperands.out, outArray, false, compute, aElement);
}
