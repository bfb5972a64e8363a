/*
 * Fits, casts and compares stored integers, using 128-bit machine arithmetic where the operands or
 * the type allow it and `Integer` otherwise.
 */
#include "mpr/exact/arithmetic.h"

#include "ownNames.h"
#include "type_basic/storedBits.h"

namespace mpr {

Fitted<Integer> fit(Integer const& aValue, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
{
    const Integer min = minStored<Integer>(aType), max = maxStored<Integer>(aType);
    if (aValue >= min && aValue <= max) return {aValue};
    if (aOverflow != FXP_OVERFLOW_WRAP)
        return aValue < min ? Fitted<Integer>{min, Event::saturateToMin} : Fitted<Integer>{max, Event::saturateToMax};
    const int length = storedLength(aType);
    // Subtracts the multiple of 2^length that brings the value into range; the shift rounds to
    // floor, so this works on both sides. With 8 signed bits, 200 would lose 256 and become -56.
    if (length > bitsOf(Int128{})) return {aValue - ((aValue - min) >> length << length), Event::wrap};
    // The lowest 128 bits decide the wrapped result. Their own event is dropped, because they may
    // fit alone, as the 5 in 2^128 + 5 does.
    const Int128 wrapped = fit(aValue.lowBits128(), aType, aOverflow).value;
    return {Integer::ofStored(wrapped, isSigned(aType)), Event::wrap};
}

Fitted<Int128> castLong(Int128 aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo,
                        fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    // Read as signed, an unsigned value with its top bit set would be rounded and saturated as a
    // negative one.
    return isSigned(aFrom) ? castAs(aStored, aFrom, aTo, aRounding, aOverflow)
                           : castAs(Uint128(aStored), aFrom, aTo, aRounding, aOverflow);
}

int compare(Integer const& aFirst, std::int64_t aFirstExponent, Integer const& aSecond, std::int64_t aSecondExponent)
{
    const std::int64_t up = aFirstExponent - aSecondExponent;
    if (aFirst.isShort() && aSecond.isShort()) return compareBinaryPoints(aFirst.asShort(), up, aSecond.asShort());
    return compareBinaryPoints(aFirst, up, aSecond);
}

} // namespace mpr
