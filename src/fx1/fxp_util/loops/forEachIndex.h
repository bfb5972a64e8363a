#pragma once

#include "fx1/fxp_util/loops/PlainRuns.h"
#include "util/parallelFor.h"

#include <algorithm>

/// Processes `aCount` elements, on several threads if they are enough to repay the 10 µs that a parallel loop costs.
/// With `aInOrder` it keeps to the caller's thread. Only an exception stops it.
///
/// `aRuns`, if not empty, converts from `aIn` to `aOut` the elements that raise no event. `aElement(index)` handles all
/// others. That takes 10 to 20 ns an element, and ten times as long with `aHasLongWords`, which are words of more than
/// 128 bits.
template <class Element>
void forEachIndex(std::size_t aCount, bool aInOrder, bool aHasLongWords, Element const& aElement,
                  PlainRuns const& aRuns = {}, char const* aIn = nullptr, char* aOut = nullptr)
{
    const auto convert = [&](tbb::blocked_range<std::size_t> const& aRange) {
        if (!aRuns) {
            for (std::size_t index = aRange.begin(); index != aRange.end(); ++index) aElement(index);
            return;
        }
        for (std::size_t start = aRange.begin(); start < aRange.end(); start += PlainRuns::kBlock)
            aRuns.convert(aIn + start * aRuns.inSize(), aOut + start * aRuns.outSize(),
                          std::min(aRange.end() - start, PlainRuns::kBlock), [&](std::size_t aIndex) {
                              aElement(start + aIndex);
                              return true;
                          });
    };
    const std::size_t worthIt = aRuns ? 100'000 : aHasLongWords ? 128 : 2048, grain = aRuns ? PlainRuns::kBlock : 1;
    if (aInOrder || aCount < worthIt) return convert({0, aCount});
    parallelFor(aCount, grain, convert);
}
