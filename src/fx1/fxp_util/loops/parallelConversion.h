#pragma once

#include "fx1/fxp_util/loops/PlainRuns.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>

/// Converts an array that nothing stops, on several threads where that pays: a parallel loop costs about 10 µs.
/// `aElement(index)` does what the runs don't.
template <class Element>
void convertInParallel(PlainRuns const& aRuns, char const* aIn, char* aOut, std::size_t aCount, Element const& aElement)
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
    const std::size_t worthIt = aRuns ? 100'000 : 128, grain = aRuns ? PlainRuns::kBlock : 1;
    if (aCount < worthIt) return convert({0, aCount});
    tbb::task_group_context context;
    tbb::parallel_for(tbb::blocked_range<std::size_t>(0, aCount, grain), convert, tbb::auto_partitioner(), context);
}
