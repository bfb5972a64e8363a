#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <cstdint>

/// The bit positions that a fixed-point type occupies, apart from its slope adjustment and bias. The bit at position p
/// has the weight 2^p.
struct BitSpan {
    bool isSigned;
    std::int64_t msb; ///< the highest magnitude bit; it lies below `lsb` in a signed word of one bit
    std::int64_t lsb;

    static BitSpan of(fxpDataTypeProp const& aType)
    {
        const bool hasSign = ktvarnex::isSigned(aType);
        return {hasSign, std::int64_t{aType.fixedExponent} + aType.wordLength - 1 - hasSign, aType.fixedExponent};
    }

    /// The highest stored bit, which is the sign bit of a signed word.
    std::int64_t top() const { return msb + isSigned; }
    std::int64_t wordLength() const { return top() - lsb + 1; }

    /// Whether every value of the other span is a value of this one.
    bool holds(BitSpan const& aOther) const
    {
        return lsb <= aOther.lsb && msb >= aOther.msb && (isSigned || !aOther.isSigned);
    }

    /// The binary-point type with these bits.
    fxpDataTypeProp type() const { return makeFixedPoint(isSigned, int(wordLength()), int(lsb)); }
};

/// Whether the word length is 1 to 65535 and the fixed exponent within ±65535. The analyses refuse other types, so
/// that every type they derive still fits the fields of a type record.
inline bool hasAnalyzableSize(fxpDataTypeProp const& aType)
{
    constexpr int kLimit = 65535;
    return aType.wordLength >= 1 && aType.wordLength <= kLimit && aType.fixedExponent >= -kLimit &&
           aType.fixedExponent <= kLimit;
}
