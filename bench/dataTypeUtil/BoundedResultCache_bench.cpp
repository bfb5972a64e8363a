#include "dataTypeUtil/BoundedResultCache.h"

#include "ownNames.h"

#include <benchmark/benchmark.h>

// Casts in worker threads ask for the same pair of types at every element. Eight threads must not queue: the time that
// each waits for an answer stays that of one thread.

static void knownPair(benchmark::State& aState)
{
    static BoundedResultCache<fxpDataTypeProp> cache;
    static const fxpProdHardware target(HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO);
    const auto key = [] { return TypePairKey(target, makeFixedPoint(true, 16, -4), makeFixedPoint(true, 32), 0); };
    if (aState.thread_index() == 0) cache.insert(key(), kDoubleType);

    for (auto _ : aState) benchmark::DoNotOptimize(cache.lookup(key()));
    // The time that one thread waits for an answer; the time column divides it by the number of threads.
    aState.counters["lookup"] = benchmark::Counter(double(aState.iterations()),
                                                   benchmark::Counter::kAvgThreadsRate | benchmark::Counter::kInvert);
}
BENCHMARK(knownPair)->Threads(1)->Threads(8)->UseRealTime();
