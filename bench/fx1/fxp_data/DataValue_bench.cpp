#include <ktvarnex/fx1/fxp_data/DataValue.h>

#include "bestTime.h"

#include <benchmark/benchmark.h>

// Type rules and analyses call these three operations on single values, from many threads at once. The CPU column is
// the time of one operation, which must not grow with eight threads.

using FXP::DataType;
using FXP::DataValue;
using FXP::MathMode;

static const DataType kFine = DataType::fixptT(true, 32, 20), kCoarse = DataType::fixptT(true, 32, 12);
static const MathMode kMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);

/// Every other value fits into the coarse type.
template <class Step> static void measure(benchmark::State& aState, Step const& aStep)
{
    const DataValue values[] = {DataValue::fromDouble(kFine, 1.5, kMode), DataValue::fromDouble(kFine, 0x1p-20, kMode)};
    for (unsigned index = 0; auto _ : aState) benchmark::DoNotOptimize(aStep(values[index++ % 2]));
}

static void convert(benchmark::State& aState)
{
    measure(aState, [](DataValue const& aValue) { return aValue.convert(kCoarse, kMode); });
}
static void add(benchmark::State& aState)
{
    const DataValue other = DataValue::fromDouble(kCoarse, -2.25, kMode);
    measure(aState, [&](DataValue const& aValue) { return aValue.add(other, kMode); });
}
static void fitsIn(benchmark::State& aState)
{
    measure(aState, [](DataValue const& aValue) { return aValue.fitsIn(kCoarse, nullptr); });
}
/// Compares a sum under a `MathControl` with one under a `MathMode`. The ratio must not exceed 1.
static void controlledAdd(benchmark::State& aState)
{
    constexpr unsigned kSums = 1000;
    const MathMode mode(FXP_ROUND_NEAR, int(aState.range(0)));
    FXP::MathControl control(mode);
    const DataValue values[] = {DataValue::fromDouble(kFine, 1.5, mode), DataValue::fromDouble(kFine, 0x1p-20, mode)};
    const DataValue other = DataValue::fromDouble(kCoarse, -2.25, mode);
    BestTime controlled(kSums), quick(kSums);
    for (auto _ : aState) {
        controlled.measure([&] {
            for (unsigned index = 0; index < kSums; ++index)
                benchmark::DoNotOptimize(values[index % 2].add(kCoarse, other, control));
        });
        quick.measure([&] {
            for (unsigned index = 0; index < kSums; ++index)
                benchmark::DoNotOptimize(values[index % 2].add(other, mode));
        });
    }
    reportTimes(aState, controlled, quick, "quick_ns");
}
BENCHMARK(controlledAdd)->ArgName("saturate")->Arg(FXP_OVERFLOW_WRAP)->Arg(FXP_OVERFLOW_SATURATE);
BENCHMARK(convert)->Threads(1)->Threads(8);
BENCHMARK(add)->Threads(1)->Threads(8);
BENCHMARK(fitsIn)->Threads(1)->Threads(8);
