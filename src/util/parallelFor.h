#pragma once

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <cstddef>

/// Whether oneTBB can run a loop. It can't while the process runs exit handlers that are older than this library.
bool hasWorkerThreads();

/// Splits the indices from 0 to `aCount` - 1 into ranges of about `aGrain` or more, and calls `aBody` with each, on
/// several threads.
template <class Body> void parallelFor(std::size_t aCount, std::size_t aGrain, Body const& aBody)
{
    const tbb::blocked_range<std::size_t> all(0, aCount, aGrain);
    if (!hasWorkerThreads()) return aBody(all);
    tbb::task_group_context context;
    tbb::parallel_for(all, aBody, tbb::auto_partitioner(), context);
}
