#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <type_traits>
#include <utility>
#include <vector>

// Conversions of a million elements. The shortest of many rounds counts: `ns` is ours for one element, `by_hand` that
// of the loop that a user would write for this pair of types, and `ratio` tells how many times longer ours takes.

namespace {

constexpr int kCount = 1'000'000;

const fxpDataTypeProp kInt8 = makeFixedPoint(true, 8, 6), kInt16 = makeFixedPoint(true, 16),
                      kInt32 = makeFixedPoint(true, 32);

/// Inputs of up to `aLargest`, either way.
template <class In> std::vector<In> randomInputs(In aLargest)
{
    std::mt19937_64 random(1);
    std::vector<In> in(kCount);
    for (In& value : in) value = In(aLargest * In(std::int64_t(random() % 2001) - 1000) / In(1000));
    return in;
}

template <class In, class Out>
void convertOnce(BestTime& aTime, fxpBlockProperties* aBlock, std::vector<Out>& aOut, fxpDataTypeProp const& aOutType,
                 std::vector<In> const& aIn, fxpDataTypeProp const& aInType, int aRounding)
{
    fxpArrayProp_tag in, out;
    fxpArrayProp_Set_Scalar(&in, false, &aInType, &aInType);
    fxpArrayProp_Set_Scalar(&out, false, &aOutType, &aOutType);
    in.numElements = out.numElements = kCount;
    const fxpOperationChoices choices = {fxpModeRounding(aRounding), FXP_OVERFLOW_SATURATE, 2};
    aTime.measure([&] { fxpConvert(aBlock, aOut.data(), &out, aIn.data(), &in, &choices); });
}

template <int kBits, class In, class Out, class Element>
[[gnu::noinline]] void convertByHand(In const* __restrict aIn, Out* __restrict aOut, Element aElement)
{
    using Wide = decltype(aElement(In{}));
    constexpr Wide kMax = Wide((Int128{1} << (kBits - 1)) - 1), kMin = -kMax - 1;
    for (int index = 0; index < kCount; ++index)
        aOut[index] = Out(std::min(std::max(aElement(aIn[index]), kMin), kMax));
}

template <int kMode, class Wide> Wide dropBits(Wide aValue, int aCount)
{
    const Wide half = Wide{1} << (aCount - 1), most = 2 * half - 1, sign = aValue >> (8 * sizeof(Wide) - 1);
    switch (kMode) {
    case FXP_ROUND_ZERO: return (aValue + (sign & most)) >> aCount;
    case FXP_ROUND_NEAR: return (aValue + half) >> aCount;
    case FXP_ROUND_CEIL: return (aValue + most) >> aCount;
    case FXP_ROUND_NEAR_CV: return (aValue + half + sign) >> aCount;
    case FXP_ROUND_CONVERGENT: return (aValue + half - 1 + (aValue >> aCount & 1)) >> aCount;
    default: return aValue >> aCount;
    }
}

template <int kMode> double roundDouble(double aValue)
{
    switch (kMode) {
    case FXP_ROUND_NEAR: return std::floor(aValue + 0.5);
    case FXP_ROUND_CEIL: return std::ceil(aValue);
    case FXP_ROUND_FLOOR: return std::floor(aValue);
    case FXP_ROUND_NEAR_CV: return std::round(aValue);
    case FXP_ROUND_CONVERGENT: return std::nearbyint(aValue);
    default: return std::trunc(aValue);
    }
}

/// All inputs lie inside the output's range. `aElement` takes the rounding mode as a constant, and an input.
template <int kBits, class Out, class In, class Element>
void compare(benchmark::State& aState, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType, In aLargest,
             Element aElement)
{
    const std::vector<In> in = randomInputs(aLargest);
    std::vector<Out> out(kCount), expected(kCount);
    const auto compareIn = [&]<int kMode>(std::integral_constant<int, kMode> aMode) {
        if (aState.range(0) != kMode) return;
        BestTime ours(kCount), byHand(kCount);
        for (auto _ : aState) {
            convertOnce(ours, nullptr, out, aOutType, in, aInType, kMode);
            byHand.measure([&] {
                convertByHand<kBits>(in.data(), expected.data(), [=](In aInput) { return aElement(aMode, aInput); });
            });
        }
        if (out != expected) aState.SkipWithError("the results differ");
        aState.counters["ns"] = ours.nanoseconds();
        aState.counters["by_hand"] = byHand.nanoseconds();
        aState.counters["ratio"] = ours.nanoseconds() / byHand.nanoseconds();
    };
    [&]<int... kModes>(std::integer_sequence<int, kModes...>)
    {
        (compareIn(std::integral_constant<int, kModes>{}), ...);
    }
    (std::make_integer_sequence<int, 7>{});
}

void int16ToInt8(benchmark::State& aState)
{
    compare<8, std::int8_t, std::int16_t>(aState, kInt16, kInt8, 8000,
                                          [](auto aMode, int aInput) { return dropBits<aMode>(aInput, 6); });
}
void int32ToInt16(benchmark::State& aState)
{
    compare<16, std::int16_t, std::int32_t>(aState, kInt32, makeFixedPoint(true, 16, 8), 2'000'000,
                                            [](auto aMode, int aInput) { return dropBits<aMode>(aInput, 8); });
}
void doubleToInt16(benchmark::State& aState)
{
    compare<16, std::int16_t, double>(aState, kDoubleType, makeFixedPoint(true, 16, -10), 31.7,
                                      [](auto aMode, double aInput) { return roundDouble<aMode>(aInput * 1024); });
}
void slopeToInt16(benchmark::State& aState)
{
    compare<16, std::int16_t, std::int16_t>(aState, makeFixedPoint(true, 16, 0, 1.5), kInt16, 20000,
                                            [](auto aMode, int aInput) { return dropBits<aMode>(aInput * 3, 1); });
}
void bits100To80(benchmark::State& aState)
{
    compare<80, Int128, Int128>(aState, makeFixedPoint(true, 100), makeFixedPoint(true, 80, 18), Int128{1} << 80,
                                [](auto aMode, Int128 aInput) { return dropBits<aMode>(aInput, 18); });
}
BENCHMARK(int16ToInt8)->DenseRange(0, 6);
BENCHMARK(int32ToInt16)->DenseRange(0, 6);
BENCHMARK(doubleToInt16)->DenseRange(0, 6);
BENCHMARK(slopeToInt16)->DenseRange(0, 6);
BENCHMARK(bits100To80)->DenseRange(0, 6);

struct Client final : fxpClientProp {
    explicit Client(int aLogSetting) : fLogSetting(aLogSetting) {}
    int getSystemSettingForDoMinMaxLog() const override { return fLogSetting; }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    Client* clone() const override { return new Client(*this); }
    const int fLogSetting;
};

/// What a client costs that logs every value, or hears of many.
template <class In, class Out>
void withClient(benchmark::State& aState, int aLogSetting, fxpDataTypeProp const& aInType,
                fxpDataTypeProp const& aOutType, std::vector<In> const& aIn)
{
    fxpBlockProperties block;
    block.setFxpClientProp(new Client(aLogSetting));
    fxpLogStruct_Init(&block, 0, false);
    std::vector<Out> out(kCount);
    BestTime with(kCount), without(kCount);
    for (auto _ : aState) {
        convertOnce(with, &block, out, aOutType, aIn, aInType, FXP_ROUND_NEAR);
        convertOnce(without, nullptr, out, aOutType, aIn, aInType, FXP_ROUND_NEAR);
    }
    aState.counters["ns"] = with.nanoseconds();
    aState.counters["more"] = with.nanoseconds() - without.nanoseconds();
}

void loggedInt8(benchmark::State& aState)
{
    withClient<std::int16_t, std::int8_t>(aState, 1, kInt16, kInt8, randomInputs<std::int16_t>(8000));
}
void loggedInt16(benchmark::State& aState)
{
    withClient<double, std::int16_t>(aState, 1, kDoubleType, makeFixedPoint(true, 16, -10), randomInputs(31.7));
}
void everyTenthSaturates(benchmark::State& aState)
{
    std::vector<std::int16_t> in = randomInputs<std::int16_t>(8000);
    for (int index = 0; index < kCount; index += 10) in[index] = 20000;
    withClient<std::int16_t, std::int8_t>(aState, 3, kInt16, kInt8, in);
}
BENCHMARK(loggedInt8);
BENCHMARK(loggedInt16);
BENCHMARK(everyTenthSaturates);

} // namespace
