// What the code generator pays for one question about casts, in nanoseconds and allocations.

#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifierBuilder.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/CastOracle.h>

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <new>

// Each thread counts its own allocations, so the difference taken in `measure` holds none of other
// threads and needs no atomic.
static thread_local std::uint64_t gAllocations = 0;

// These replace the operators of the whole benchmark program. They do what the standard ones do, and count.
[[gnu::noinline]] void* operator new(std::size_t aSize)
{
    ++gAllocations;
    // `malloc(0)` may return null, which would look like a failure here, so an empty request takes
    // one byte.
    if (void* const memory = std::malloc(aSize == 0 ? 1 : aSize)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* aMemory) noexcept { std::free(aMemory); }
[[gnu::noinline]] void operator delete(void* aMemory, std::size_t) noexcept { std::free(aMemory); }

namespace {

// Times batches of 100 questions, because a single one is short beside the cost of reading the
// clock.
template <class Question> void measure(benchmark::State& aState, Question const& aAsk)
{
    constexpr int kQuestions = 100;
    BestTime best(kQuestions);
    for (auto _ : aState)
        best.measure([&] {
            for (int i = 0; i < kQuestions; ++i) benchmark::DoNotOptimize(aAsk());
        });
    // One more question, after the timed ones: what is allocated only the first time has been
    // allocated by then and isn't counted.
    const std::uint64_t before = gAllocations;
    benchmark::DoNotOptimize(aAsk());
    const std::uint64_t allocations = gAllocations - before;
    aState.counters["allocations"] = double(allocations);
    aState.counters["ns"] = best.nanoseconds();
}

void newOracleSimplifiesModes(benchmark::State& aState)
{
    FxpClientFullPrecision client;
    // The oracle is built anew for each question, so its construction is part of the time; the
    // client is shared by all.
    measure(aState, [&] {
        return VARNEX::CastOracle(&client, makeFixedPoint(true, 32, -8), makeFixedPoint(true, 16, -4), FXP_ROUND_ZERO,
                                  FXP_OVERFLOW_SATURATE)
            .getSimplifiedMathModes();
    });
}

void newClassifierChecksThreeCasts(benchmark::State& aState)
{
    const fxpDataTypeProp accumulator = makeFixedPoint(true, 32, -8);
    // Two input casts and one output cast are the three that are checked. Builder and classifier
    // are made and destroyed within each question.
    measure(aState, [&] {
        const FXP::AlgoClassifierBuilder builder;
        for (const int port : {0, 1}) builder.addInputCast(port, accumulator, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);
        builder.addOutputCast(makeFixedPoint(true, 16, 1), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        return builder.createAddAlgoClassifier(accumulator, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)->checkCAO();
    });
}

} // namespace

BENCHMARK(newOracleSimplifiesModes);
BENCHMARK(newClassifierChecksThreeCasts);
