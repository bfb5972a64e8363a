#pragma once

#include "benchArray.h"
#include "benchBlock.h"
#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <tuple>
#include <vector>

/// What the benchmarks of table lookups share. Each makes a million elements, either in one call or in a million calls
/// of one element: the benchmark's argument is the count of a call. `ns` is our time for one element, `by_hand` that of
/// a plain loop that gives the same bits, and `ratio` tells how many times longer ours takes.
namespace lookupBench {

constexpr std::uint64_t kCount = 1'000'000;
constexpr fxpOperationChoices kChoices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};

template <class Value> struct Column : BenchArray<Value> {
    using BenchArray<Value>::BenchArray, BenchArray<Value>::type, BenchArray<Value>::values;

    /// Stored values from the whole range of the type; that of 16 bits for a double.
    void randomize(unsigned int aSeed)
    {
        std::mt19937 random(aSeed);
        std::uniform_real_distribution<double> between(least(), least() + span());
        for (Value& value : values) value = Value(between(random));
    }
    /// Ascending values that cover nearly all of that range, unevenly unless asked.
    void ascend(bool aIsEven = false)
    {
        std::mt19937 random(7);
        const std::uint64_t step = std::uint64_t(span()) / values.size();
        for (std::uint64_t index = 0; index < values.size(); ++index)
            values[index] = Value(least() + double(index * step + (aIsEven ? 0 : random() % step)));
    }

private:
    double span() const { return double(std::uint64_t{1} << (isFloating(type) ? 16 : type.wordLength)); }
    double least() const { return isSigned(type) ? -span() / 2 : 0.0; }
};

/// Both functions take the index of a call's first element, and write the same outputs.
template <class Ours, class ByHand, class... Value>
void compare(benchmark::State& aState, Ours const& aOurs, ByHand const& aByHand, Column<Value>&... aOutputs)
{
    const std::uint64_t callCount = std::uint64_t(aState.range(0));
    const auto run = [&](BestTime& aTime, auto const& aCall) {
        (std::ranges::fill(aOutputs.values, Value{1}), ...);
        aTime.measure([&] {
            for (std::uint64_t index = 0; index < kCount; index += callCount) aCall(index);
        });
        return std::tuple(aOutputs.values...);
    };
    BestTime ours(kCount), byHand(kCount);
    for (auto _ : aState)
        if (run(ours, aOurs) != run(byHand, aByHand)) return aState.SkipWithError("the results differ");
    reportTimes(aState, ours, byHand);
}

inline void inOneCallAndSingly(benchmark::internal::Benchmark* aBenchmark)
{
    aBenchmark->Arg(kCount)->Arg(1)->Iterations(7)->Unit(benchmark::kMillisecond);
}

} // namespace lookupBench
