#pragma once

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

/// Stored integers in a caller's buffer, which need not be aligned. Up to 128 bits the container is the smallest of
/// 1, 2, 4, 8 or 16 bytes. A longer fixed-point word lies in 64-bit chunks, the least significant one first.

/// Whether the stored integer is too long for a machine integer and for a fat value.
inline bool hasLongWord(fxpDataTypeProp const& aType) { return isFixedPoint(aType) && aType.wordLength > FXP_MAX_BITS; }

/// Whether the type is one of int8 to uint64: an unscaled integer that fills its container.
inline bool isBuiltinInteger(fxpDataTypeProp const& aType)
{
    const int bits = aType.wordLength;
    return isFixedPoint(aType) && hasNoScaling(aType) && (bits == 8 || bits == 16 || bits == 32 || bits == 64);
}

/// The number of 64-bit chunks that hold the stored integer.
inline std::size_t chunkCount(fxpDataTypeProp const& aType) { return std::size_t((storedLength(aType) - 1) / 64) + 1; }

template <class Word> Word readUnaligned(void const* aData)
{
    Word word;
    std::memcpy(&word, aData, sizeof word);
    return word;
}

template <class Word> void writeUnaligned(void* aData, Word aWord) { std::memcpy(aData, &aWord, sizeof aWord); }

/// The size of the container of a word of at most 128 bits.
constexpr std::size_t containerSize(int aWordLength) { return std::bit_ceil((std::size_t(aWordLength) + 7) / 8); }

/// Reads a whole container of at most 16 bytes, including the bits above the word length.
inline Uint128 readContainer(void const* aData, int aWordLength)
{
    if (aWordLength <= 8) return readUnaligned<std::uint8_t>(aData);
    if (aWordLength <= 16) return readUnaligned<std::uint16_t>(aData);
    if (aWordLength <= 32) return readUnaligned<std::uint32_t>(aData);
    if (aWordLength <= 64) return readUnaligned<std::uint64_t>(aData);
    return readUnaligned<Uint128>(aData);
}

inline void writeContainer(void* aData, int aWordLength, Uint128 aBits)
{
    if (aWordLength <= 8) return writeUnaligned(aData, std::uint8_t(aBits));
    if (aWordLength <= 16) return writeUnaligned(aData, std::uint16_t(aBits));
    if (aWordLength <= 32) return writeUnaligned(aData, std::uint32_t(aBits));
    if (aWordLength <= 64) return writeUnaligned(aData, std::uint64_t(aBits));
    writeUnaligned(aData, aBits);
}

/// Keeps the `aLength` lowest bits and fills the others with the sign, or with zeros.
inline Int128 extendWord(Uint128 aBits, int aLength, bool aIsSigned)
{
    return aIsSigned ? signExtend(aBits, aLength) : Int128(aBits & lowBits(aLength));
}

/// The stored integer of a fixed-point type of at most 128 bits. Bits above the word length are ignored.
inline Int128 readStored(void const* aData, fxpDataTypeProp const& aType)
{
    return extendWord(readContainer(aData, aType.wordLength), fatLength(aType), isSigned(aType));
}

/// Returns a thin value of any type as a fat one. Where two nanoseconds count, `fhpReformatThin2Fat` saves a copy.
inline fxpScalarOversized readFat(void const* aData, fxpDataTypeProp const& aType)
{
    fxpScalarOversized value;
    fhpReformatThin2Fat(&value, &aType, aData);
    return value;
}
