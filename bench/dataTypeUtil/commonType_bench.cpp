#include <ktvarnex/dataTypeUtil/commonType.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

// Every comparison of two types asks for the type in which it is made. Types that share slope and bias are computed
// each time, in 50 ns at most; for others the search runs once, and then the cache answers. Eight threads must not
// queue: the time that each waits stays that of one.

namespace {

struct Client final : fxpClientProp {
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    Client* clone() const override { return new Client(*this); }
};

struct Block final : fxpBlockProperties {
    Block()
    {
        auto* const client = new Client; // the context owns it
        client->setProductionHardware({HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO});
        setFxpClientProp(client);
    }
};

void commonTypeOfTwo(benchmark::State& aState, fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    static Block block;
    const OvercoatOptions options = getStandardOvercoatOptions();
    fxpDataTypeProp common;
    int flags;
    for (auto _ : aState) {
        fxpSelectRelopDataType(&block, &common, &aFirst, &aSecond, &options, &flags);
        benchmark::DoNotOptimize(common);
    }
    // The time that one thread waits for an answer; the time column divides it by the number of threads.
    aState.counters["call"] = benchmark::Counter(double(aState.iterations()),
                                                 benchmark::Counter::kAvgThreadsRate | benchmark::Counter::kInvert);
}

} // namespace

BENCHMARK_CAPTURE(commonTypeOfTwo, sameScale, makeFixedPoint(true, 16, -4), makeFixedPoint(false, 8))
    ->Threads(1)
    ->Threads(8)
    ->UseRealTime();
BENCHMARK_CAPTURE(commonTypeOfTwo, otherScale, makeFixedPoint(true, 16, -4, 1.5), makeFixedPoint(false, 8))
    ->Threads(1)
    ->Threads(8)
    ->UseRealTime();
