#pragma once

#include "fx1/fxp_util/lookup/unlimitedSteps.h"

#include <algorithm>
#include <cstdint>

namespace lookup {

/// The term (y1 - y0) * (u - x0) / (x1 - x0) of a table lookup in fixed point, in the order that generated code takes:
/// the product first if 32 bits hold it, otherwise the fraction first. It works on stored integers and binary points:
/// the input must share its slope adjustment and bias with the breakpoints, and the table its slope adjustment with the
/// output. Every step rounds, and none is limited to a range.
class FixedInterpolation {
public:
    FixedInterpolation(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOut, fxpDataTypeProp const& aTable,
                       fxpDataTypeProp const& aIn, fxpDataTypeProp const& aBreakpoints, fxpModeRounding aRounding)
        : fRounding(castRounding(aRounding)), fDivisionRounding(divisionRounding(aBlock, aRounding)),
          fIsTableSigned(isSigned(aTable)), fBreakpointUp(std::int64_t{aBreakpoints.fixedExponent} - aIn.fixedExponent),
          fTableUp(std::int64_t{aTable.fixedExponent} - aOut.fixedExponent)
    {
        constexpr int kShortWord = 32;
        const int tableBits = aTable.wordLength, widthBits = aBreakpoints.wordLength;
        const int productLength = tableBits + std::max(widthBits, aIn.wordLength);
        const int fractionBits = std::max({aOut.wordLength, tableBits, widthBits, aIn.wordLength}) - 1;
        fIsProductFirst = productLength <= kShortWord && productLength + fTableUp - fBreakpointUp <= kShortWord;
        fQuotientUp = (fIsProductFirst ? fTableUp : fractionBits) - fBreakpointUp;
        fProductUp = fTableUp - fractionBits;

        const auto positive = [](std::int64_t aValue) { return std::max<std::int64_t>(aValue, 0); };
        const std::int64_t dividendBits =
            positive(widthBits + fBreakpointUp) + positive(fQuotientUp) + (fIsProductFirst ? tableBits + 1 : 0);
        const std::int64_t productBits = fIsProductFirst ? 0 : tableBits + fractionBits;
        fBits = std::max({dividendBits, widthBits + positive(-fQuotientUp), productBits + positive(fProductUp + 1)});
    }

    /// With x0 <= u < x1 in binary-point types, the magnitude of every step fits in this many bits, and that of the
    /// term in one bit less.
    std::int64_t bitsNeeded() const { return fBits; }

    /// The term in units of the output. The breakpoints differ.
    template <class Int> Int term(Int const& aY0, Int const& aY1, Int const& aU, Int const& aX0, Int const& aX1) const
    {
        // Where an unsigned table falls, the magnitude of the term is rounded and then negated.
        const Int sign = 1 - 2 * int(!fIsTableSigned & (aY1 < aY0));
        const Int rise = (aY1 - aY0) * sign, run = aU - mpr::rescale(aX0, fBreakpointUp, fRounding), width = aX1 - aX0;
        // Rounding x0 down to the grid of a coarser input can make u - x0 longer than x1 - x0, which is its limit.
        if (fBreakpointUp < 0 && run >= mpr::rescale(width, fBreakpointUp, FXP_ROUND_CEIL))
            return mpr::rescale(rise, fTableUp, fIsProductFirst ? fDivisionRounding : fRounding) * sign;
        const Int quotient = scaledQuotient(fIsProductFirst ? rise * run : run, width, fQuotientUp, fDivisionRounding);
        return (fIsProductFirst ? quotient : mpr::rescale(rise * quotient, fProductUp, fRounding)) * sign;
    }

private:
    fxpModeRounding fRounding, fDivisionRounding;
    bool fIsTableSigned, fIsProductFirst;
    std::int64_t fBreakpointUp, fTableUp, fQuotientUp, fProductUp; ///< powers of two that bring each step to its grid
    std::int64_t fBits;
};

/// (u - x0) / (x1 - x0) * (y1 - y0) + y0, with each step in the precision of `Calc`.
template <class Calc> double interpolateFloating(double aY0, double aY1, double aU, double aX0, double aX1)
{
    return (Calc(aU) - Calc(aX0)) / (Calc(aX1) - Calc(aX0)) * (Calc(aY1) - Calc(aY0)) + Calc(aY0);
}

} // namespace lookup
