#pragma once

#include "fx1/fxp_util/loops/fastRoads.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/forEachCpu.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <type_traits>

/// Plain loops compute in the machine type of a container, where the compiler can vectorise them. An operation writes
/// its formula once, for any `Value`:
///
///     withPlainType(type, [=]<class Value>(Plain<Value> aPlain) {
///         return computeAll(aCount, [=](std::size_t aIndex) { aPlain.write(aOut, aIndex, aPlain.read(aIn, aIndex));
///         });
///     });
///
/// The loop's function captures by value. A store into the output could change whatever is captured by reference, for
/// all the compiler knows.

/// Whether the stored integers of a type lie in a machine integer, those of 128 bits included.
inline bool isPlainInteger(fxpDataTypeProp const& aType)
{
    const int longest = isFixedPoint(aType) ? FXP_MAX_BITS : isBoolean(aType) && !isSigned(aType) ? 8 : 0;
    return aType.wordLength >= 1 && aType.wordLength <= longest;
}

inline bool isPlain(fxpDataTypeProp const& aType) { return isPlainInteger(aType) || fitsFloatingLanes(aType); }

/// Reads and writes the elements of a plain type as `Value`, a machine type of their container's size.
template <class Value> class Plain {
public:
    static constexpr bool kIsFloating = std::is_floating_point_v<Value>;
    /// Stored integers are added and negated in this type, where nothing is undefined.
    using Bits = std::make_unsigned_t<std::conditional_t<kIsFloating, int, Value>>;

    explicit Plain(fxpDataTypeProp const& aType)
        : fMask(kIsFloating ? 0 : Bits(Bits(-1) >> (bitsOf(Bits()) - storedLength(aType)))),
          fSign(isSigned(aType) ? fMask / 2 + 1 : 0)
    {
    }

    /// The magnitudes of the smallest and of the largest stored integer.
    Bits mostNegative() const { return fSign; }
    Bits mostPositive() const { return Bits(fMask - fSign); }

    /// Truncates to the word length and sign-extends through the container.
    Value wrap(Bits aBits) const { return Value(((aBits & fMask) ^ fSign) - fSign); }

    /// Gives what a fat value would hold: no bits above the word, and no signalling NaN of a single.
    Value read(void const* aData, std::size_t aIndex) const
    {
        const Value value = static_cast<Unaligned<Value> const*>(aData)[aIndex].value;
        constexpr std::uint32_t kQuiet = 1U << 22;
        if constexpr (std::is_same_v<Value, float>)
            return std::bit_cast<float>(std::bit_cast<std::uint32_t>(value) | (std::isnan(value) ? kQuiet : 0));
        else if constexpr (kIsFloating)
            return value;
        else
            return wrap(Bits(value));
    }
    void write(void* aData, std::size_t aIndex, Value aValue) const
    {
        static_cast<Unaligned<Value>*>(aData)[aIndex].value = aValue;
    }

private:
    Bits fMask, fSign;
};

/// Calls `aCall(Plain<Value>)` for a plain integer type. `Value` is unsigned, whatever the type is, unless `kIsSigned`.
template <bool kIsSigned = false, class Call> auto withPlainInteger(fxpDataTypeProp const& aType, Call const& aCall)
{
    if (aType.wordLength <= 8) return aCall(Plain<std::conditional_t<kIsSigned, std::int8_t, std::uint8_t>>(aType));
    if (aType.wordLength <= 16) return aCall(Plain<std::conditional_t<kIsSigned, std::int16_t, std::uint16_t>>(aType));
    if (aType.wordLength <= 32) return aCall(Plain<std::conditional_t<kIsSigned, std::int32_t, std::uint32_t>>(aType));
    if (aType.wordLength <= 64) return aCall(Plain<std::conditional_t<kIsSigned, std::int64_t, std::uint64_t>>(aType));
    return aCall(Plain<std::conditional_t<kIsSigned, Int128, Uint128>>(aType));
}

template <class Call> auto withPlainFloating(fxpDataTypeProp const& aType, Call const& aCall)
{
    return isDoubleMode(aType) ? aCall(Plain<double>(aType)) : aCall(Plain<float>(aType));
}

/// The same for any plain type, with a `Value` that has the order of the type's values.
template <class Call> auto withPlainType(fxpDataTypeProp const& aType, Call const& aCall)
{
    if (!isFixedPointOrBoolean(aType)) return withPlainFloating(aType, aCall);
    return isSigned(aType) ? withPlainInteger<true>(aType, aCall) : withPlainInteger(aType, aCall);
}

// The vectorised forms of the next two functions. They copy their function objects, which no store can change then.

template <class Compute> KTVARNEX_FOR_EACH_CPU static void loopOverAll(std::size_t aCount, Compute const& aCompute)
{
    const Compute compute = aCompute;
    for (std::size_t index = 0; index < aCount; ++index) compute(index);
}

template <class Overflows, class Compute>
KTVARNEX_FOR_EACH_CPU static std::size_t loopOverLeading(std::size_t aCount, Overflows const& aOverflows,
                                                         Compute const& aCompute)
{
    // The compiler can't vectorise a search that exits early, so each piece is searched to its end.
    constexpr std::size_t kPiece = 256;
    const Overflows overflows = aOverflows;
    const Compute compute = aCompute;
    for (std::size_t start = 0; start < aCount; start += kPiece) {
        std::size_t end = std::min(aCount, start + kPiece);
        std::uint8_t found = 0;
        for (std::size_t index = start; index < end; ++index) found |= std::uint8_t(overflows(index));
        if (found != 0)
            for (end = start; !overflows(end);) ++end;
        for (std::size_t index = start; index < end; ++index) compute(index);
        if (found != 0) return end;
    }
    return aCount;
}

/// Calls `aCompute(index)` for each index below the count, and returns the count. A single element, as a simulation has
/// at each time step, is computed inline, which is cheaper than calling the loop.
template <class Compute> std::size_t computeAll(std::size_t aCount, Compute const& aCompute)
{
    aCount == 1 ? aCompute(0) : loopOverAll(aCount, aCompute);
    return aCount;
}

/// The same up to the first index for which `aOverflows(index)` holds, which is returned.
template <class Overflows, class Compute>
std::size_t computeLeading(std::size_t aCount, Overflows const& aOverflows, Compute const& aCompute)
{
    if (aCount != 1) return loopOverLeading(aCount, aOverflows, aCompute);
    if (aOverflows(0)) return 0;
    aCompute(0);
    return 1;
}

/// Replaces the total by `aAdd(total, index)` for each index below the count.
template <class Total, class Add>
KTVARNEX_FOR_EACH_CPU static Total computeTotal(std::size_t aCount, Total aTotal, Add const& aAdd)
{
    for (std::size_t index = 0; index < aCount; ++index) aTotal = aAdd(aTotal, index);
    return aTotal;
}

/// Copies elements of a plain type as they would come through a fat value, and returns their count.
std::size_t copyPlain(void* aOut, void const* aIn, std::size_t aCount, fxpDataTypeProp const& aType);
