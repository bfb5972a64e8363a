#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

/// Searches for the interval i with bp[i] <= u < bp[i + 1], after the caller has found bp[0] <= u < bp[aLast].
/// `aIsBelow(k)` tells whether u < bp[k], and `aStart` is less than `aLast`. Whatever the answers are, so also for
/// unsorted breakpoints, the result is less than `aLast` and no breakpoint beyond it is asked for.
namespace lookup {

/// Among equal breakpoints the last one is found. `aStart` is the first probe.
template <class IsBelow> std::uint64_t binarySearch(std::uint64_t aLast, std::uint64_t aStart, IsBelow const& aIsBelow)
{
    // No branch depends on the data, which a processor can't predict. So the bounds move by masks, and there are always
    // as many probes as the worst case needs: one too many repeats the lower bound and changes nothing.
    std::uint64_t low = 0, high = aLast, probe = aStart;
    for (int left = std::bit_width(std::max(aStart, aLast - aStart) - 1); left >= 0; --left) {
        const std::uint64_t below = -std::uint64_t(aIsBelow(probe));
        low = probe ^ ((probe ^ low) & below);
        high ^= (probe ^ high) & below;
        probe = (low + high) / 2;
    }
    return low;
}

template <class IsBelow> std::uint64_t linearSearch(std::uint64_t aLast, std::uint64_t aStart, IsBelow const& aIsBelow)
{
    std::uint64_t index = aStart;
    while (index > 0 && aIsBelow(index)) --index;
    while (index + 1 < aLast && !aIsBelow(index + 1)) ++index;
    return index;
}

} // namespace lookup
