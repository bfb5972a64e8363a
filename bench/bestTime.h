#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdint>

/// The shortest of many runs: what the machine does besides makes the others longer.
class BestTime {
public:
    explicit BestTime(std::uint64_t aSteps) : fSteps(aSteps) {}
    template <class Run> void measure(Run const& aRun)
    {
        using Clock = std::chrono::steady_clock;
        const auto start = Clock::now();
        aRun();
        benchmark::ClobberMemory();
        const std::chrono::duration<double, std::nano> time = Clock::now() - start;
        fNanoseconds = std::min(fNanoseconds, time.count() / double(fSteps));
    }
    /// For one step.
    double nanoseconds() const { return fNanoseconds; }

private:
    const std::uint64_t fSteps;
    double fNanoseconds = 1e12;
};

/// Sets a row's counters: `ns` is our time for one step, `aOtherName` that of the other way, and `ratio` tells how many
/// times longer ours takes.
inline void reportTimes(benchmark::State& aState, BestTime const& aOurs, BestTime const& aOther,
                        char const* aOtherName = "by_hand")
{
    aState.counters["ns"] = aOurs.nanoseconds();
    aState.counters[aOtherName] = aOther.nanoseconds();
    aState.counters["ratio"] = aOurs.nanoseconds() / aOther.nanoseconds();
}
