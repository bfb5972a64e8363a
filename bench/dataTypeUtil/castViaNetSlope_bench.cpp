#include "dataTypeUtil/castViaNetSlope.h"

#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <vector>

// s16 with slope 1.5 into s16, nearest and saturate. A cast that is decided once may take ten times as long as a loop
// by hand that calls the client's hook too. "once" is the cast of a single value, decision included.

namespace {

void fixedPointCastWithSlope(benchmark::State& aState)
{
    constexpr std::size_t kCount = 100'000;
    const fxpDataTypeProp inType = makeFixedPoint(true, 16, 0, 1.5), outType = makeFixedPoint(true, 16);
    std::vector<std::int16_t> in(kCount), out(kCount);
    for (std::size_t index = 0; index < kCount; ++index) in[index] = std::int16_t(int(index * 7919 % 40000) - 20000);
    VarnexClientInterface* client = &getNullClient();
    benchmark::DoNotOptimize(client);

    BestTime byHand(kCount), planned(kCount), once(kCount);
    for (auto _ : aState) {
        byHand.measure([&] {
            const unsigned long slope[] = {3, 0};
            for (std::size_t index = 0; index < kCount; ++index) {
                client->reportNetScalingDiagnostic(slope, outType, 1.5, true);
                out[index] = std::int16_t(std::clamp((in[index] * 3 + 1) >> 1, -32768, 32767));
            }
        });
        planned.measure([&] {
            const FixedPointCast cast(*client, outType, inType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
            for (std::size_t index = 0; index < kCount; ++index) cast.apply(&out[index], &in[index]);
        });
        once.measure([&] {
            for (std::size_t index = 0; index < kCount; ++index)
                FixedPointCast(*client, outType, inType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE)
                    .apply(&out[index], &in[index]);
        });
    }
    aState.counters["ratio"] = planned.nanoseconds() / byHand.nanoseconds();
    aState.counters["ns"] = planned.nanoseconds();
    aState.counters["once ns"] = once.nanoseconds();
}

} // namespace

BENCHMARK(fixedPointCastWithSlope);
