#pragma once

#include "fx1/fxp_util/loops/lanes.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "util/exactMath.h"

#include <cstdint>

namespace lookup {

/// How the plain loops read and write elements: doubles, and binary-point types of up to 32 bits, which this folder
/// calls words. A double holds every value of these types exactly. Making a format costs a few instructions, so a call
/// for one element can afford it.
class PlainFormat {
public:
    static bool isWord(fxpDataTypeProp const& aType)
    {
        return isFixedPoint(aType) && isBinaryPoint(aType) && aType.wordLength >= 1 && aType.wordLength <= 32 &&
               aType.fixedExponent >= -kLargestExponent && aType.fixedExponent <= kLargestExponent;
    }
    static bool suits(fxpDataTypeProp const& aType)
    {
        return isWord(aType) || (isDoubleMode(aType) && hasNoScaling(aType));
    }

    /// Returns the size of an element in bytes. `suits(aType)` must hold.
    static unsigned int sizeOf(fxpDataTypeProp const& aType)
    {
        return isDoubleMode(aType) ? 8 : aType.wordLength <= 8 ? 1 : aType.wordLength <= 16 ? 2 : 4;
    }

    /// `suits(aType)` must hold. The overflow mode is only passed on to `range`.
    explicit PlainFormat(fxpDataTypeProp const& aType, fxpModeOverflow aOverflow = FXP_OVERFLOW_SATURATE)
        : size(sizeOf(aType))
    {
        if (isDouble()) return;
        exponent = aType.fixedExponent;
        unit = fxpScalbn(exponent, 1.0);
        perUnit = fxpScalbn(-exponent, 1.0);
        range = {aType, aOverflow};
    }

    bool isDouble() const { return size == sizeof(double); }

    /// The stored integer of a word. Bits above the word length are ignored.
    std::int64_t stored(char const* aElement) const
    {
        return range.wrap(size == 2   ? readUnaligned<std::uint16_t>(aElement)
                          : size == 4 ? readUnaligned<std::uint32_t>(aElement)
                                      : readUnaligned<std::uint8_t>(aElement));
    }
    /// The real-world value of any element.
    double real(char const* aElement) const
    {
        return isDouble() ? readUnaligned<double>(aElement) : double(stored(aElement)) * unit;
    }
    /// Whether a word holds a stored integer.
    bool holds(std::int64_t aStored) const { return aStored >= range.least && aStored <= range.greatest; }
    /// Writes a stored integer that the word holds.
    void writeStored(char* aElement, std::int64_t aStored) const
    {
        writeContainer(aElement, 8 * int(size), Uint128(aStored));
    }

    unsigned int size; ///< of an element, in bytes
    int exponent = 0;
    double unit = 1.0, perUnit = 1.0; ///< 2^exponent and its reciprocal
    LaneRange range;                  ///< of a word

private:
    /// Far inside the range of doubles, so that products and quotients of such values neither overflow nor underflow.
    static constexpr int kLargestExponent = 256;
};

} // namespace lookup
