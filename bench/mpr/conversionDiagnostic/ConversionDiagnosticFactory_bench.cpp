/*
 * Times a million calls of diagnoseElementAtIndex against a loop that subtracts, takes the
 * magnitude and compares. Ideal values and stored integers are prepared once, then both loops walk
 * them in every round, and the counters give the library's time and its ratio to the loop.
 */
#include <ktvarnex/mpr/conversionDiagnostic/ConversionDiagnosticFactory.h>

#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdint>
#include <vector>

// A sine wave in s16 with 8 fraction bits against its doubles. The loop by hand subtracts in double, which is not
// exact; the ratio has no limit.

static void diagnoseElementAtIndex(benchmark::State& aState, double aTolerance)
{
    constexpr std::size_t kCount = 1'000'000;
    std::vector<double> ideal(kCount);
    std::vector<std::int16_t> converted(kCount);
    for (std::size_t index = 0; index < kCount; ++index) {
        ideal[index] = 100 * std::sin(double(index));
        // The largest integer is 100 * 256 = 25600, which fits 16 bits. Rounding moves a value by
        // at most half a step, 1/512 or about 0.002.
        converted[index] = std::int16_t(std::lround(ideal[index] * 256));
    }
    const auto diagnostic = ConversionDiagnosticFactory(aTolerance, {}, {})
                                .getConversionDiagnosticObj(converted.data(), makeFixedPoint(true, 16, -8),
                                                            ideal.data(), kDoubleType, kCount, false);
    BestTime byHand(kCount), library(kCount);
    for (auto _ : aState) {
        byHand.measure([&] {
            for (std::size_t index = 0; index < kCount; ++index)
                benchmark::DoNotOptimize(std::fabs(converted[index] / 256.0 - ideal[index]) <= aTolerance);
        });
        library.measure([&] {
            for (std::size_t index = 0; index < kCount; ++index)
                benchmark::DoNotOptimize(diagnostic->diagnoseElementAtIndex(index, true));
        });
    }
    aState.counters["ratio"] = library.nanoseconds() / byHand.nanoseconds();
    aState.counters["ns"] = library.nanoseconds();
}

// 0.01 lies above the largest rounding error, so the elements pass; 1e-12 lies below nearly all of
// the errors, so almost every element fails.
BENCHMARK_CAPTURE(diagnoseElementAtIndex, met, 0.01);
BENCHMARK_CAPTURE(diagnoseElementAtIndex, missed, 1e-12);
