#pragma once

#include "fx1/fxp_util/lookup/PlainFormat.h"
#include "fx1/fxp_util/lookup/inputAddress.h"
#include "fx1/fxp_util/lookup/search.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

namespace lookup {

/// A vector of breakpoints for the plain loops. Its elements lie side by side in their containers. The searches take an
/// input that is not below the first breakpoint, and below the last one.
class PlainBreakpoints {
public:
    PlainBreakpoints(void const* aData, std::uint64_t aLast, fxpDataTypeProp const& aType)
        : format(aType), last(aLast), fData(static_cast<char const*>(aData))
    {
    }

    double operator[](std::uint64_t aIndex) const { return format.real(fData + aIndex * format.size); }
    std::int64_t stored(std::uint64_t aIndex) const { return format.stored(fData + aIndex * format.size); }

    std::uint64_t searchFrom(std::uint64_t aStart, double aInput, bool aIsLinear) const
    {
        return withKeys([&](auto const& aKeyOf, auto const& aPoint) {
            const auto isBelow = [&, key = aKeyOf(aInput)](std::uint64_t aProbe) { return key < aPoint(aProbe); };
            return aIsLinear ? linearSearch(last, aStart, isBelow) : binarySearch(last, aStart, isBelow);
        });
    }

    /// The binary search from the middle, for the element `aIndex` of an array. Calls come in the order of the
    /// elements: this one searches for the next few as well, which is much faster than one after the other.
    std::uint64_t searchElement(double aInput, ArrayView aIn, PlainFormat const& aInFormat, std::uint64_t aIndex)
    {
        if (aIndex >= fAheadEnd) {
            if (aIn.array.numElements - aIndex < kAhead) return searchFrom(last / 2, aInput, false);
            searchAhead(aIn, aInFormat, aIndex);
        }
        // An output that overlaps the input may have changed the element since.
        const std::uint64_t slot = aIndex + kAhead - fAheadEnd;
        return fAheadInputs[slot] == aInput ? fAheadResults[slot] : searchFrom(last / 2, aInput, false);
    }

    const PlainFormat format;
    const std::uint64_t last; ///< the index of the last breakpoint

private:
    static constexpr std::size_t kAhead = 16;

    template <class Value> Value element(std::uint64_t aIndex) const
    {
        return readUnaligned<Value>(fData + aIndex * sizeof(Value));
    }

    /// Returns `aUse(keyOf, point)`, for two functions that give machine numbers of one type: an input is below
    /// breakpoint k when `keyOf(input) < point(k)`.
    template <class Use> std::uint64_t withKeys(Use const& aUse) const
    {
        if (format.isDouble())
            return aUse([](double aInput) { return aInput; },
                        [&](std::uint64_t aIndex) { return element<double>(aIndex); });

        // Words are compared by their distances from the least value, which serves both signednesses.
        const std::uint32_t least = std::uint32_t(format.range.least),
                            mask = std::uint32_t(format.range.greatest) - least;
        const auto keyOf = [&](double aInput) {
            // An input is below a point of the grid exactly when its floor is. One that was read ahead may be any
            // double.
            const double scaled = std::abs(aInput * format.perUnit) < 0x1p32 ? aInput * format.perUnit : 0.0;
            const std::int64_t truncated = std::int64_t(scaled);
            return std::uint32_t(truncated - (scaled < double(truncated))) - least;
        };
        const auto useWords = [&]<class Word>(Word) {
            return aUse(keyOf, [&](std::uint64_t aIndex) { return (element<Word>(aIndex) - least) & mask; });
        };
        return format.size == 2   ? useWords(std::uint16_t{})
               : format.size == 4 ? useWords(std::uint32_t{})
                                  : useWords(std::uint8_t{});
    }

    [[gnu::noinline, gnu::flatten]] void searchAhead(ArrayView aIn, PlainFormat const& aInFormat, std::uint64_t aIndex)
    {
        for (std::size_t slot = 0; slot < kAhead; ++slot)
            fAheadInputs[slot] = aInFormat.real(inputAddress(aIn, aIndex + slot));
        fAheadEnd = withKeys([&](auto const& aKeyOf, auto const& aPoint) {
            decltype(aKeyOf(0.0)) keys[kAhead];
            std::ranges::transform(fAheadInputs, keys, aKeyOf);
            fAheadResults = binarySearches<kAhead>(
                last, last / 2, [&](std::size_t aSlot, std::uint64_t aProbe) { return keys[aSlot] < aPoint(aProbe); });
            return aIndex + kAhead;
        });
    }

    char const* const fData;
    std::uint64_t fAheadEnd = 0; ///< the index of the first element that has not been searched for
    std::array<double, kAhead> fAheadInputs;
    std::array<std::uint64_t, kAhead> fAheadResults;
};

} // namespace lookup
