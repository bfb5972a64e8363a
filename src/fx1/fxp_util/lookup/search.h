#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

/// Searches for the interval i with bp[i] <= u < bp[i + 1], after the caller has found bp[0] <= u < bp[aLast].
/// `aIsBelow(k)` tells whether u < bp[k], and `aStart` is less than `aLast`. Whatever the answers are, so also for
/// unsorted breakpoints, the result is less than `aLast` and no breakpoint beyond it is asked for.
namespace lookup {

/// Binary searches for several inputs side by side, so that the processor can overlap their probes. Here `aIsBelow`
/// takes the number of the input first.
///
/// No branch depends on the data, which a processor can't predict. So the bounds move by masks, and there are always as
/// many probes as the worst case needs: one too many repeats the lower bound and changes nothing.
template <std::size_t kCount, class IsBelow>
std::array<std::uint64_t, kCount> binarySearches(std::uint64_t aLast, std::uint64_t aStart, IsBelow const& aIsBelow)
{
    std::array<std::uint64_t, kCount> lows = {}, highs;
    highs.fill(aLast);
    const auto narrow = [&](std::size_t aInput, std::uint64_t aProbe) {
        const std::uint64_t below = -std::uint64_t(aIsBelow(aInput, aProbe));
        lows[aInput] = aProbe ^ ((aProbe ^ lows[aInput]) & below);
        highs[aInput] ^= (aProbe ^ highs[aInput]) & below;
    };
    for (std::size_t input = 0; input < kCount; ++input) narrow(input, aStart);
    for (int left = std::bit_width(std::max(aStart, aLast - aStart) - 1); left > 0; --left)
        for (std::size_t input = 0; input < kCount; ++input) narrow(input, (lows[input] + highs[input]) / 2);
    return lows;
}

/// Among equal breakpoints the last one is found. `aStart` is the first probe.
template <class IsBelow> std::uint64_t binarySearch(std::uint64_t aLast, std::uint64_t aStart, IsBelow const& aIsBelow)
{
    return binarySearches<1>(aLast, aStart, [&](std::size_t, std::uint64_t aProbe) { return aIsBelow(aProbe); })[0];
}

template <class IsBelow> std::uint64_t linearSearch(std::uint64_t aLast, std::uint64_t aStart, IsBelow const& aIsBelow)
{
    std::uint64_t index = aStart;
    while (index > 0 && aIsBelow(index)) --index;
    while (index + 1 < aLast && !aIsBelow(index + 1)) ++index;
    return index;
}

} // namespace lookup
