#pragma once

#include "mpr/Integer.h"
#include "type_basic/dataType.h"
#include "type_basic/modes.h"

#include <algorithm>
#include <cstdint>
#include <type_traits>

/// The steps of exact arithmetic on stored integers. Here, and nowhere else, bits are rounded away, values are
/// fitted into a type, and binary points are aligned.
///
/// Each rule is written once, for machine integers of 64 and of 128 bits and for `Integer`, which has no end; the
/// functions at the end choose the shortest that holds every step. Slope adjustments and biases are the callers'.
namespace mpr {

/// What happened to a value that its type doesn't hold.
enum class Event { none, wrap, saturateToMin, saturateToMax, divisionByZero };

constexpr bool isOdd(Int128 aValue) { return (aValue & 1) != 0; }
inline bool isOdd(Integer const& aValue) { return aValue.isOdd(); }

template <class Int> struct Fitted {
    Int value;
    Event event = Event::none;
};

/// Drops the `aCount` lowest bits and rounds what remains. The dropped bits need no sign: they are the distance
/// above the floor. Machine integers have room for the carry when they hold one bit more than the value.
template <class Int> Int shiftRounded(Int const& aValue, int aCount, fxpModeRounding aMode)
{
    if (aCount == 0) return aValue;

    const Int floor = aValue >> aCount;
    const Int above = aValue - (floor << aCount);
    const Int half = Int{1} << (aCount - 1);

    bool up = false;
    switch (aMode) {
    case FXP_ROUND_ZERO: up = aValue < 0 && above != 0; break;
    case FXP_ROUND_NEAR: up = above >= half; break;
    case FXP_ROUND_CEIL: up = above != 0; break;
    case FXP_ROUND_NEAR_CV: up = above > half || (above == half && aValue >= 0); break;
    case FXP_ROUND_CONVERGENT: up = above > half || (above == half && isOdd(floor)); break;
    case FXP_ROUND_FLOOR:
    case FXP_ROUND_SIMPLEST: break;
    }
    return floor + Int(up);
}

/// The smallest and the largest stored integer of a type.
template <class Int> Int minStored(fxpDataTypeProp const& aType)
{
    return isSigned(aType) ? Int{-1} << (storedLength(aType) - 1) : Int{0};
}
template <class Int> Int maxStored(fxpDataTypeProp const& aType)
{
    return ~(Int{-1} << (storedLength(aType) - isSigned(aType)));
}

/// Keeps the lowest bits of the type's word length.
template <class Int> Int wrap(Int const& aValue, fxpDataTypeProp const& aType)
{
    const int length = storedLength(aType);
    const Int low = aValue - ((aValue >> length) << length);
    return low > maxStored<Int>(aType) ? low + (Int{-1} << length) : low;
}

/// Brings an integer into the range of a type. A value at the border fits.
template <class Int> Fitted<Int> fit(Int const& aValue, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
{
    const Int min = minStored<Int>(aType), max = maxStored<Int>(aType);
    if (aValue >= min && aValue <= max) return {aValue};
    if (aOverflow == FXP_OVERFLOW_WRAP) return {wrap(aValue, aType), Event::wrap};
    return aValue < min ? Fitted<Int>{min, Event::saturateToMin} : Fitted<Int>{max, Event::saturateToMax};
}

/// The cast of a stored integer (sign- or zero-extended as its type says) from one binary point to another: rounded
/// when bits are dropped, then fitted.
inline Fitted<Int128> cast(Int128 aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo,
                           fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    // One bit more than the word has room for a sign. Past these limits a longer shift changes nothing any more.
    const int fromLength = storedLength(aFrom) + !isSigned(aFrom), toLength = storedLength(aTo) + !isSigned(aTo);
    const std::int64_t distance = std::int64_t{aFrom.fixedExponent} - aTo.fixedExponent;
    const int up = int(std::clamp<std::int64_t>(distance, -fromLength - 1, toLength));

    const auto run = [&]<class Int>(Int const& aValue) {
        return fit(up >= 0 ? aValue << up : shiftRounded(aValue, -up, aRounding), aTo, aOverflow);
    };
    const int needed = std::max({fromLength + std::max(up, 0), toLength, 1 - up});
    if (needed <= 64) {
        const auto [value, event] = run(std::int64_t(aStored));
        return {value, event};
    }
    if (needed <= 128) return run(aStored);
    const auto [value, event] = run(Integer::ofStored(aStored, isSigned(aFrom)));
    return {value.lowBits128(), event};
}

/// Compares two values, each an integer times a power of two: 1, 0 or -1.
int compare(Integer const& aFirst, std::int64_t aFirstExponent, Integer const& aSecond, std::int64_t aSecondExponent);

} // namespace mpr
