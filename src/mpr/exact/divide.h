#pragma once

#include "mpr/exact/ExactValue.h"
#include "mpr/exact/arithmetic.h"

/// Division of exact values of any length into a fixed-point type.
namespace mpr {

/// Returns a quotient with two fraction bits, for `shiftRounded(…, 2, …)`. The caller passes twice the dividend, which
/// yields the first fraction bit; the second is a sticky bit, set if there is a remainder.
template <class Int> Int quotientInQuarters(Int const& aDividend, Int const& aDivisor)
{
    const Int halves = aDividend / aDivisor;
    const bool isNegative = (aDividend < 0) != (aDivisor < 0);
    return (halves << 1) + Int(halves * aDivisor == aDividend ? 0 : isNegative ? -1 : 1);
}

struct Quotient {
    Integer value;
    Event event = Event::none;
    /// If true, the caller raises the event before it stores the value; otherwise afterwards.
    bool eventComesFirst = false;
    /// The number of overflows that a bit-by-bit long division would report: one for each set bit above the word, one
    /// if rounding wraps, and one for a negative result in an unsigned type. At least 1 if the rounded quotient lies
    /// outside the type.
    int overflows = 0;
};

/// Returns the quotient as a stored integer of `aType`. Overflow is also tested before rounding: -257/2 overflows a
/// signed byte even when it rounds towards zero, to -128. Division by zero gives the type's minimum for a negative
/// dividend, otherwise its maximum. The simplest rounding is that of the target's integer division.
Quotient divide(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aHardwareRoundsToFloor);

/// Like `divide`, which ignores the slope adjustment and the bias of `aType`, but takes both into account. The divisor
/// must not be 0.
Quotient divideIntoScaled(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                          fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aHardwareRoundsToFloor);

/// The inverse of `scale`: returns the stored integer of a fixed-point type whose real-world value is nearest.
Integer nearestStored(ExactValue const& aValue, fxpDataTypeProp const& aType);

/// What `divide` gives for a divisor of zero. Only the word length and the signedness of `aType` count.
Quotient divideByZero(bool aIsDividendNegative, fxpDataTypeProp const& aType);

/// Returns `Quotient::overflows` for a quotient that the caller has computed itself, and found outside `aType` before
/// or after rounding. `aFloor` is the quotient rounded down. Values and type have at most 62 bits besides the sign.
int countOverflows(std::int64_t aFloor, bool aIsExact, std::int64_t aRounded, fxpDataTypeProp const& aType);

} // namespace mpr
