#pragma once

#include "fx1/fxp_util/lookup/PlainFormat.h"

#include <cstdint>

namespace lookup {

/// A vector of breakpoints for the plain loops. Its elements lie side by side in their containers.
class PlainBreakpoints {
public:
    PlainBreakpoints(void const* aData, fxpDataTypeProp const& aType)
        : format(aType), fData(static_cast<char const*>(aData))
    {
    }

    double operator[](std::uint64_t aIndex) const { return format.real(fData + aIndex * format.size); }
    std::int64_t stored(std::uint64_t aIndex) const { return format.stored(fData + aIndex * format.size); }

    /// Returns `aSearch(isBelow)`, where `isBelow(k)` compares the input with breakpoint k in the machine's own type.
    /// The input lies within the range of the breakpoints' type.
    template <class Search> std::uint64_t search(double aInput, Search const& aSearch) const
    {
        if (format.isDouble()) return aSearch([&](std::uint64_t aIndex) { return aInput < element<double>(aIndex); });

        // An input is below a point of the grid exactly when its floor is.
        const double scaled = aInput * format.perUnit;
        const std::int64_t truncated = std::int64_t(scaled), floor = truncated - (scaled < double(truncated));
        // Distances from the least value order both signednesses, and the mask drops the bits above the word.
        const std::uint32_t least = std::uint32_t(format.range.least), key = std::uint32_t(floor) - least;
        const std::uint32_t mask = std::uint32_t(format.range.greatest) - least;
        const auto searchWords = [&]<class Word>(Word) {
            return aSearch([&](std::uint64_t aIndex) { return key < ((element<Word>(aIndex) - least) & mask); });
        };
        return format.size == 2   ? searchWords(std::uint16_t{})
               : format.size == 4 ? searchWords(std::uint32_t{})
                                  : searchWords(std::uint8_t{});
    }

    const PlainFormat format;

private:
    template <class Value> Value element(std::uint64_t aIndex) const
    {
        return readUnaligned<Value>(fData + aIndex * sizeof(Value));
    }

    char const* const fData;
};

} // namespace lookup
