#pragma once

#include "benchArray.h"
#include "bestTime.h"

#include <ktvarnex/type_basic/modes.h>

#include <benchmark/benchmark.h>

#include <cstdint>
#include <random>
#include <vector>

/// What the benchmarks of element-wise operations share. The argument of each is the number of elements.

inline constexpr fxpOperationChoices kFloorAndSaturate = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};

/// Random stored integers from `aLeast` to `aGreatest`, with their descriptor.
template <class Value> struct BenchSignal : BenchArray<Value> {
    BenchSignal(fxpDataTypeProp const& aType, std::size_t aCount, std::int64_t aLeast = 0, std::int64_t aGreatest = 0)
        : BenchArray<Value>(aType, aCount, aCount)
    {
        static std::mt19937_64 random;
        for (Value& value : this->values) value = Value(std::uniform_int_distribution(aLeast, aGreatest)(random));
    }
};

/// Sets the counters `ns` and `other`, each for one element, and `ratio`: how many times longer ours takes.
template <class Ours, class Other> void timeAgainst(benchmark::State& aState, Ours const& aOurs, Other const& aOther)
{
    const std::uint64_t count = std::uint64_t(aState.range(0)), calls = count < 1000 ? 1000 : 1;
    BestTime ours(count * calls), other(count * calls);
    for (auto _ : aState) {
        ours.measure([&] {
            for (std::uint64_t call = 0; call < calls; ++call) aOurs();
        });
        other.measure([&] {
            for (std::uint64_t call = 0; call < calls; ++call) aOther(), benchmark::ClobberMemory();
        });
    }
    reportTimes(aState, ours, other, "other");
}

inline void oneAndAMillion(benchmark::internal::Benchmark* aBenchmark)
{
    aBenchmark->Arg(1)->Arg(1'000'000)->Iterations(60);
}
