#pragma once

#include "mpr/exact/ExactValue.h"
#include "mpr/exact/arithmetic.h"

namespace mpr {

/// A quotient with two bits below its unit, ready for `shiftRounded`. The dividend counts half units of the quotient.
/// The last bit stands for whatever is left below the half: rounding asks for no more.
template <class Int> Int quotientInQuarters(Int const& aDividend, Int const& aDivisor)
{
    const Int halves = aDividend / aDivisor;
    const bool isNegative = (aDividend < 0) != (aDivisor < 0);
    return (halves << 1) + Int(halves * aDivisor == aDividend ? 0 : isNegative ? -1 : 1);
}

struct Quotient {
    Integer value;
    Event event = Event::none;
    /// The client hears of the event before the value is stored; otherwise the value comes first.
    bool eventComesFirst = false;
    /// How often a division bit by bit finds that the quotient doesn't fit: for each one above the word, for a rounding
    /// that turns it over, and for a negative result without a sign. At least 1 if the rounded quotient lies outside
    /// the type.
    int overflows = 0;
};

/// The quotient as a stored integer of `aType`. Whether it overflows is judged before it is rounded: -257/2 leaves a
/// signed byte, although towards zero -128 would fit. Anything by zero is the smallest value for a negative
/// dividend, otherwise the largest. The simplest rounding is what the target's integer division does.
Quotient divide(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aHardwareRoundsToFloor);

/// What `divide` gives for a divisor of zero. Only the word length and the signedness of `aType` count.
Quotient divideByZero(bool aIsDividendNegative, fxpDataTypeProp const& aType);

} // namespace mpr
