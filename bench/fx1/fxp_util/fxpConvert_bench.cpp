/*
 * Times `fxpConvert` on five pairs of types against a plain loop that adds the rounding offset,
 * shifts or floors, and clamps. Each benchmark gives `measure` its two types, the largest input
 * and a lambda that converts one element. `measure` draws the inputs once, runs both ways in every
 * round, keeps the shortest time of each, and reports an error if the outputs differ after the
 * last round.
 */
#include "fx1/fxp_util/fxpConvert.h"

#include "type_basic/dataType.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <random>
#include <vector>

// Conversions of a million elements, all inside the output's range, beside the loop that a user would write for this
// one pair of types. The shortest of many rounds counts; `ratio` tells how many times longer ours takes.

namespace {

constexpr int kCount = 1'000'000;

fxpArrayProp_tag describe(fxpDataTypeProp const& aType)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, false, &aType, &aType);
    array.numElements = kCount;
    return array;
}

// The clobber before the second clock reading makes the compiler treat the outputs as used, so the
// writes of `aRun` are neither dropped nor moved past the end of the timing.
template <class Run> double nanosecondsPerElement(Run const& aRun)
{
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    aRun();
    benchmark::ClobberMemory();
    return std::chrono::duration<double, std::nano>(Clock::now() - start).count() / kCount;
}

template <int kBits, class In, class Out, class Element>
[[gnu::noinline]] void convertByHand(In const* __restrict aIn, Out* __restrict aOut, Element aElement)
{
    using Wide = decltype(aElement(In{}));
    // For `kBits` of 8 the limits are 127 and -128. The shift is done in `Int128` because 80 bits
    // would not fit a narrower integer.
    constexpr Wide kMax = Wide((Int128{1} << (kBits - 1)) - 1), kMin = -kMax - 1;
    for (int index = 0; index < kCount; ++index)
        aOut[index] = Out(std::min(std::max(aElement(aIn[index]), kMin), kMax));
}

/// Random inputs of up to `aLargest`, which lies well inside the output's range.
template <int kBits, class In, class Out, class Element>
void measure(benchmark::State& aState, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType, In aLargest,
             Element aElement)
{
    const fxpArrayProp_tag inArray = describe(aInType), outArray = describe(aOutType);
    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    std::mt19937_64 random(1);
    std::vector<In> in(kCount);
    // The factor is a whole number from -1000 to 1000, so a draw of 500 with `aLargest` of 8000
    // gives 4000. The product comes before the division and has to fit: 2'000'000 * 1000 is just
    // below the limit of 32 bits.
    for (In& value : in) value = In(aLargest * In(std::int64_t(random() % 2001) - 1000) / In(1000));
    std::vector<Out> out(kCount), expected(kCount);

    double ours = 1e9, hand = 1e9;
    for (auto _ : aState) {
        ours = std::min(ours, nanosecondsPerElement(
                                  [&] { fxpConvert(nullptr, out.data(), &outArray, in.data(), &inArray, &choices); }));
        hand =
            std::min(hand, nanosecondsPerElement([&] { convertByHand<kBits>(in.data(), expected.data(), aElement); }));
    }
    if (out != expected) aState.SkipWithError("the results differ");
    aState.counters["ns"] = ours;
    aState.counters["by_hand"] = hand;
    aState.counters["ratio"] = ours / hand;
}

const fxpDataTypeProp kInt8 = makeFixedPoint(true, 8), kInt16 = makeFixedPoint(true, 16),
                      kInt32 = makeFixedPoint(true, 32);

fxpDataTypeProp scaled(fxpDataTypeProp aType, int aExponent, double aSlope = 1.0)
{
    aType.fixedExponent = aExponent;
    aType.slopeAdjustmentFactor = aSlope;
    return aType;
}

void int16ToInt8(benchmark::State& aState)
{
    // Adding half of 64 before the shift rounds ties up: 96 stands for 1.5 and gives 2, while -96
    // gives -1.
    measure<8, std::int16_t, std::int8_t>(aState, kInt16, scaled(kInt8, 6), 8000,
                                          [](std::int16_t x) { return (x + 32) >> 6; });
}
void int32ToInt16(benchmark::State& aState)
{
    // Shifting by 7 first leaves one bit for rounding and can't overflow, as adding 128 to a large
    // `x` could. 384 is 1.5 steps of 256: 384 >> 7 is 3, and (3 + 1) >> 1 is 2.
    measure<16, std::int32_t, std::int16_t>(aState, kInt32, scaled(kInt16, 8), 2'000'000,
                                            [](std::int32_t x) { return ((x >> 7) + 1) >> 1; });
}
void doubleToInt16(benchmark::State& aState)
{
    // 31.7 * 1024 is 32460.8, which still rounds to a value below 32767.
    measure<16, double, std::int16_t>(aState, kDoubleType, scaled(kInt16, -10), 31.7,
                                      [](double x) { return std::floor(x * 1024 + 0.5); });
}
void slopeToInt16(benchmark::State& aState)
{
    // An input of 1 is worth 1.5 and gives (3 + 1) >> 1, which is 2; -1 gives -1. The largest
    // input, 20000, becomes 30000.
    measure<16, std::int16_t, std::int16_t>(aState, scaled(kInt16, 0, 1.5), kInt16, 20000,
                                            [](std::int16_t x) { return (x * 3 + 1) >> 1; });
}
void bits100To80(benchmark::State& aState)
{
    measure<80, Int128, Int128>(aState, makeFixedPoint(true, 100), makeFixedPoint(true, 80, 18), Int128{1} << 80,
                                [](Int128 x) { return (x + (1 << 17)) >> 18; });
}

BENCHMARK(int16ToInt8);
BENCHMARK(int32ToInt16);
BENCHMARK(doubleToInt16);
BENCHMARK(slopeToInt16);
BENCHMARK(bits100To80);

} // namespace
