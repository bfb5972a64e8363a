#pragma once

#include "mpr/exact/Integer.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <utility>

/// The basic steps of arithmetic on stored integers: rounding, fitting a value into a type, and aligning binary points.
/// The rest of the library calls these instead of writing them again. They ignore slope adjustments and biases.
///
/// Stored integers are held in machine integers of 64 or 128 bits, longer intermediate results in `Integer`.
namespace mpr {

/// What a step did with a value outside its type's range. The caller reports it to the client.
enum class Event { none, wrap, saturateToMin, saturateToMax, divisionByZero };

template <class Int> struct Fitted {
    Int value;
    Event event = Event::none;
};

/// Drops the `aCount` least significant bits and rounds what remains. The simplest rounding is floor.
template <class Int> Int shiftRounded(Int const& aValue, std::int64_t aCount, fxpModeRounding aMode)
{
    if (aCount == 0) return aValue;
    // The result is less than a half in magnitude, so it rounds as a quarter of the same sign does.
    if (aCount > bitsOf(aValue)) return shiftRounded(Int((aValue > 0) - (aValue < 0)), 2, aMode);

    const Int halves = aValue >> (aCount - 1), floor = halves >> 1;
    const int half = int(halves & 1), more = halves << (aCount - 1) != aValue, negative = aValue < 0;
    int up = 0;
    switch (aMode) { // the cases avoid branches on the value, which would be mispredicted
    case FXP_ROUND_ZERO: up = negative & (half | more); break;
    case FXP_ROUND_NEAR: up = half; break;
    case FXP_ROUND_CEIL: up = half | more; break;
    case FXP_ROUND_FLOOR:
    case FXP_ROUND_SIMPLEST: break;
    case FXP_ROUND_NEAR_CV: up = half & (more | !negative); break;
    case FXP_ROUND_CONVERGENT:
    default: up = half & (more | int(floor & 1)); break;
    }
    return floor + Int(up);
}

/// Returns aValue * 2^aUp, rounded if `aUp` is negative. `Int` must be long enough for the result.
template <class Int> Int rescale(Int const& aValue, std::int64_t aUp, fxpModeRounding aMode)
{
    return aUp >= 0 ? aValue << aUp : shiftRounded(aValue, -aUp, aMode);
}

/// Returns the length of a stored integer that is held in `Int`. Only an `Integer` holds more than a fat value.
template <class Int> int lengthIn(fxpDataTypeProp const& aType)
{
    return std::is_same_v<Int, Integer> ? storedLength(aType) : fatLength(aType);
}

/// The smallest and the largest stored integer of a type.
template <class Int> Int minStored(fxpDataTypeProp const& aType)
{
    return isSigned(aType) ? Int(-1) << (lengthIn<Int>(aType) - 1) : Int(0);
}
template <class Int> Int maxStored(fxpDataTypeProp const& aType)
{
    return ~(Int(-1) << (lengthIn<Int>(aType) - 1) << !isSigned(aType));
}

/// Wraps or saturates aValue * 2^aUp to the range of a type. `Stored` has the type's signedness and the size of `Int`,
/// and must be at least as wide as the type.
template <class Stored, class Int>
Fitted<Int128> fitAs(Int aValue, int aUp, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
{
    // The value fits if wrapping it and undoing the shift gives it back.
    const int spare = bitsOf(aValue) - fatLength(aType);
    const Stored wrapped = Stored(Stored(aValue) << aUp << spare) >> spare;
    if (Int(wrapped >> aUp) == aValue && (wrapped < 0) == (aValue < 0)) return {Int128(wrapped)};

    if (aOverflow == FXP_OVERFLOW_WRAP) return {Int128(wrapped), Event::wrap};
    return aValue < 0 ? Fitted<Int128>{Int128(minStored<Stored>(aType)), Event::saturateToMin}
                      : Fitted<Int128>{Int128(maxStored<Stored>(aType)), Event::saturateToMax};
}
/// Like `std::make_signed` and `std::make_unsigned`, which don't accept 128-bit integers in strict C++.
template <class Int> using SignedAs = std::conditional_t<sizeof(Int) == sizeof(Int128), Int128, std::int64_t>;
template <class Int> using UnsignedAs = std::conditional_t<sizeof(Int) == sizeof(Int128), Uint128, std::uint64_t>;

template <class Int>
Fitted<Int128> fitShifted(Int aValue, int aUp, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
{
    static_assert(sizeof(Int) >= sizeof(std::int64_t));
    return isSigned(aType) ? fitAs<SignedAs<Int>>(aValue, aUp, aType, aOverflow)
                           : fitAs<UnsignedAs<Int>>(aValue, aUp, aType, aOverflow);
}

/// Wraps or saturates an integer to the range of a type. The smallest and the largest value raise no event.
inline Fitted<Int128> fit(Int128 aValue, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
{
    return fitShifted(aValue, 0, aType, aOverflow);
}
Fitted<Integer> fit(Integer const& aValue, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow);

/// `cast` in the machine integer `Int`, which is wide enough for both types and has the signedness of `aFrom`.
template <class Int>
Fitted<Int128> castAs(Int aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                      fxpModeOverflow aOverflow)
{
    std::int64_t up = std::int64_t{aFrom.fixedExponent} - aTo.fixedExponent;
    if (up < 0) {
        aStored = shiftRounded(aStored, -up, aRounding);
        up = 0;
    } else if (up >= bitsOf(aStored)) {
        // The shift exceeds the machine word. Substitute a value of the same sign that overflows to the same bits, all
        // zero, under a short shift.
        aStored = Int((aStored > 0) - (aStored < 0)) << (bitsOf(aStored) - 2);
        up = 2;
    }
    return fitShifted(aStored, int(up), aTo, aOverflow);
}
Fitted<Int128> castLong(Int128 aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo,
                        fxpModeRounding aRounding, fxpModeOverflow aOverflow);

/// Casts a stored integer, sign- or zero-extended as its type says, between types of at most 128 bits. It rounds if
/// bits are dropped, then wraps or saturates.
inline Fitted<Int128> cast(Int128 aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo,
                           fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    if (std::max(aFrom.wordLength, aTo.wordLength) > 64) return castLong(aStored, aFrom, aTo, aRounding, aOverflow);
    return isSigned(aFrom) ? castAs(std::int64_t(aStored), aFrom, aTo, aRounding, aOverflow)
                           : castAs(std::uint64_t(aStored), aFrom, aTo, aRounding, aOverflow);
}

/// Compares two values, each an integer times a power of two: 1, 0 or -1.
int compare(Integer const& aFirst, std::int64_t aFirstExponent, Integer const& aSecond, std::int64_t aSecondExponent);

} // namespace mpr
