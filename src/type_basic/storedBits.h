#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

/// Bit operations on stored integers, done in machine integers. Word lengths range from 1 to 128.

constexpr Uint128 lowBits(int aWordLength) { return ~Uint128{0} >> (128 - aWordLength); }

constexpr std::int64_t signExtend(std::uint64_t aBits, int aWordLength)
{
    return std::int64_t(aBits << (64 - aWordLength)) >> (64 - aWordLength);
}
constexpr Int128 signExtend(Uint128 aBits, int aWordLength)
{
    return Int128(aBits << (128 - aWordLength)) >> (128 - aWordLength);
}

/// Returns the position of the most significant set bit, or -1 for 0.
constexpr int topBit(Uint128 aBits)
{
    const std::uint64_t high = std::uint64_t(aBits >> 64);
    return high != 0 ? 127 - std::countl_zero(high) : 63 - std::countl_zero(std::uint64_t(aBits));
}

/// Returns the width of a machine integer in bits.
template <class Int> constexpr int bitsOf(Int) { return 8 * sizeof(Int); }

/// Compares aFirst * 2^aUp with aSecond: 1, 0 or -1.
template <class Int> int compareBinaryPoints(Int aFirst, std::int64_t aUp, Int aSecond)
{
    if (aUp < 0) return -compareBinaryPoints(aSecond, -aUp, aFirst);

    // A shift of this size is undefined. The second value is then less than one unit of the first, so only its sign
    // counts.
    if (aUp >= bitsOf(aSecond)) return compareBinaryPoints(aFirst, 1, Int((aSecond > 0) - (aSecond < 0)));

    // The bits shifted out decide only when the remaining bits are equal.
    const Int floor = aSecond >> aUp;
    if (aFirst != floor) return aFirst > floor ? 1 : -1;
    return floor << aUp == aSecond ? 0 : -1;
}

/// Returns the length of the stored integer. A boolean has one bit, whatever its record says. An illegal word of no
/// bits counts as one bit too, because no operation refuses it.
inline int storedLength(fxpDataTypeProp const& aType) { return isBoolean(aType) ? 1 : std::max(aType.wordLength, 1); }

/// Returns the length of the stored integer in a fat value, which holds only the lowest 128 bits of a longer word.
inline int fatLength(fxpDataTypeProp const& aType) { return std::min(storedLength(aType), FXP_MAX_BITS); }

/// The bits of a word without its sign. No stored integer of the type has a magnitude above 2 to this power.
inline int magnitudeBits(fxpDataTypeProp const& aType) { return aType.wordLength - isSigned(aType); }

/// The exponent of the bit just above a type's largest value, slope adjustment and bias aside.
inline std::int64_t magnitudeTop(fxpDataTypeProp const& aType)
{
    return std::int64_t{aType.fixedExponent} + magnitudeBits(aType);
}

/// Returns the type with at most 128 bits. A longer word gives up its least significant bits.
inline fxpDataTypeProp limitedToMaxBits(fxpDataTypeProp aType)
{
    if (aType.wordLength <= FXP_MAX_BITS) return aType;
    aType.fixedExponent += aType.wordLength - FXP_MAX_BITS;
    aType.wordLength = FXP_MAX_BITS;
    return aType;
}

/// The absolute value, which is exact for the smallest integer too.
constexpr std::uint64_t magnitude(std::int64_t aValue)
{
    return aValue < 0 ? -std::uint64_t(aValue) : std::uint64_t(aValue);
}
constexpr Uint128 magnitude(Int128 aValue) { return aValue < 0 ? -Uint128(aValue) : Uint128(aValue); }

inline Uint128 loadBits(fxpScalarOversized const& aValue)
{
    Uint128 bits;
    std::memcpy(&bits, &aValue, sizeof bits);
    return bits;
}

/// Stores `aBits`, masked to the word length.
inline void storeBits(fxpScalarOversized& aValue, fxpDataTypeProp const& aType, Uint128 aBits)
{
    aBits &= lowBits(fatLength(aType));
    std::memcpy(&aValue, &aBits, sizeof aBits);
}

// Operations on the stored integer of a fat value. Results are masked to the word length.

inline bool chunkIsMsbSet(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType)
{
    return (loadBits(*aValue) >> (fatLength(*aType) - 1) & 1) != 0;
}

inline bool isStoredNegative(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return isSigned(aType) && chunkIsMsbSet(&aValue, &aType);
}

/// Sets the bit of weight 2^aWeight under the type's fixed exponent, if the word has such a bit.
inline void chunkSetBitOfWeight(fxpScalarOversized* aValue, fxpDataTypeProp const* aType, int aWeight)
{
    const std::int64_t bit = std::int64_t{aWeight} - aType->fixedExponent;
    if (bit >= 0 && bit < fatLength(*aType)) storeBits(*aValue, *aType, loadBits(*aValue) | Uint128{1} << bit);
}

inline void chunkIncrement(fxpScalarOversized* aValue, fxpDataTypeProp const* aType)
{
    storeBits(*aValue, *aType, loadBits(*aValue) + 1);
}

inline void chunkShiftLeft(fxpScalarOversized* aValue, fxpDataTypeProp const* aType, int aCount)
{
    storeBits(*aValue, *aType, aCount < 128 ? loadBits(*aValue) << aCount : 0);
}

/// A logical shift: fills with zeros, also for a negative value.
inline void chunkShiftRight(fxpScalarOversized* aValue, fxpDataTypeProp const* aType, int aCount)
{
    storeBits(*aValue, *aType, aCount < 128 ? loadBits(*aValue) >> aCount : 0);
}

/// An arithmetic shift: fills with the sign bit. A negative count shifts left.
inline void chunkShiftRightArith(fxpScalarOversized* aValue, fxpDataTypeProp const* aType, int aCount)
{
    if (aCount < 0) return chunkShiftLeft(aValue, aType, aCount > -128 ? -aCount : 128);
    if (!isStoredNegative(*aValue, *aType)) return chunkShiftRight(aValue, aType, aCount);
    storeBits(*aValue, *aType, signExtend(loadBits(*aValue), fatLength(*aType)) >> (aCount < 128 ? aCount : 127));
}

/// Whether exactly one bit is set; the sign bit counts like any other.
inline bool chunkIsPowerOfTwo(fxpScalarOversized const* aValue)
{
    const Uint128 bits = loadBits(*aValue);
    return bits != 0 && (bits & (bits - 1)) == 0;
}

/// Returns the position of the only set bit, or -1 when there is not exactly one.
inline int chunkLog2IfPowerOfTwo(fxpScalarOversized const* aValue)
{
    return chunkIsPowerOfTwo(aValue) ? topBit(loadBits(*aValue)) : -1;
}

/// Compares the real-world values of two stored integers whose types share slope adjustment and bias: 1, 0 or -1.
int fxp_FAT_ValueCompareBinPt(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType);
