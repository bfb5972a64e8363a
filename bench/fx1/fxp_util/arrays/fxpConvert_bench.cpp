/*
 * Times `fxpConvert` against loops written by hand for single pairs of types; where a hand loop
 * runs, its output must equal ours. The first part converts a million elements per call, without a
 * client for each of seven rounding modes, then with and without a listening one, for the cost of
 * the listening alone. The second part bundles a call with its descriptors, arrays and client in
 * `Conversion`, for arrays of four to 65536 elements and for threads that call at the same time.
 * Inputs come from `randomInputs`, times from `BestTime`.
 */
#include "benchBlock.h"
#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <deque>
#include <random>
#include <thread>
#include <type_traits>
#include <utility>
#include <vector>

// Conversions, first of a million elements. The shortest of many rounds counts: `ns` is ours for one element, `by_hand`
// that of the loop that a user would write for this pair of types, and `ratio` tells how many times longer ours takes.

namespace {

constexpr int kCount = 1'000'000;

const fxpDataTypeProp kInt8 = makeFixedPoint(true, 8, 6), kInt16 = makeFixedPoint(true, 16),
                      kInt32 = makeFixedPoint(true, 32);

/// Inputs of up to `aLargest`, either way.
template <class In> std::vector<In> randomInputs(In aLargest)
{
    std::mt19937_64 random(1);
    std::vector<In> in(kCount);
    // The products must fit the type they are computed in: 2'000'000 * 1000 just fits an int, and
    // 16-bit inputs are multiplied as ints. The factor runs from -1000 to 1000, and the fixed seed
    // gives the same inputs in each run.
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

// `kBits` is the width of the output type, which can be less than that of `Out`: 80 bits live in
// an `Int128`. The limits are built in `Int128`, since a shift by 79 would not fit a narrower
// type; 8 bits give 127 and -128.
template <int kBits, class In, class Out, class Element>
[[gnu::noinline]] void convertByHand(In const* __restrict aIn, Out* __restrict aOut, Element aElement)
{
    using Wide = decltype(aElement(In{}));
    constexpr Wide kMax = Wide((Int128{1} << (kBits - 1)) - 1), kMin = -kMax - 1;
    for (int index = 0; index < kCount; ++index)
        aOut[index] = Out(std::min(std::max(aElement(aIn[index]), kMin), kMax));
}

// Divides by 2^aCount in integers: each case but the last adds an offset before the shift, which
// itself rounds down. `aCount` must be at least 1, for `half`. With six bits, `half` is 32, `most`
// is 63, and `sign` is -1 for negative values, else 0.
template <int kMode, class Wide> Wide dropBits(Wide aValue, int aCount)
{
    const Wide half = Wide{1} << (aCount - 1), most = 2 * half - 1, sign = aValue >> (8 * sizeof(Wide) - 1);
    switch (kMode) {
    // -65 becomes (-65 + 63) >> 6 = -1, where the bare shift would give -2. Positive values get no
    // offset.
    case FXP_ROUND_ZERO: return (aValue + (sign & most)) >> aCount;
    case FXP_ROUND_NEAR: return (aValue + half) >> aCount;
    case FXP_ROUND_CEIL: return (aValue + most) >> aCount;
    // A tie moves away from zero: -96, which is -1.5, becomes (-96 + 32 - 1) >> 6 = -2, where
    // `FXP_ROUND_NEAR` gives -1.
    case FXP_ROUND_NEAR_CV: return (aValue + half + sign) >> aCount;
    // A tie goes to the even neighbour, as the last kept bit is added: 32 becomes 63 >> 6 = 0, and
    // 96 becomes 128 >> 6 = 2.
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
    // Ties go to even as long as the floating-point environment has its default rounding: 2.5
    // becomes 2, where `std::round` gives 3.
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
    // Turns the mode from a run-time argument into a constant, so that the hand loop needs no
    // switch per element. The calls for other modes return at once and leave the state alone,
    // which can be iterated just once.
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
        reportTimes(aState, ours, byHand);
    };
    // Calls `compareIn` with 0 to 6. This has to cover the arguments registered below, as a mode
    // outside it would run nothing.
    [&]<int... kModes>(std::integer_sequence<int, kModes...>)
    {
        (compareIn(std::integral_constant<int, kModes>{}), ...);
    }
    (std::make_integer_sequence<int, 7>{});
}

void int16ToInt8(benchmark::State& aState)
{
    // 8000 / 64 = 125 stays below 127.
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
    // 31.7 * 1024 = 32460.8 stays below 32767, and a product with a power of two adds no rounding
    // of its own.
    compare<16, std::int16_t, double>(aState, kDoubleType, makeFixedPoint(true, 16, -10), 31.7,
                                      [](auto aMode, double aInput) { return roundDouble<aMode>(aInput * 1024); });
}
void slopeToInt16(benchmark::State& aState)
{
    // A slope of 1.5 is a product with 3 and one dropped bit, so `dropBits` can do the rounding
    // here too. 20000 becomes 30000.
    compare<16, std::int16_t, std::int16_t>(aState, makeFixedPoint(true, 16, 0, 1.5), kInt16, 20000,
                                            [](auto aMode, int aInput) { return dropBits<aMode>(aInput * 3, 1); });
}
void bits100To80(benchmark::State& aState)
{
    // 2^80 fits the 100 bits of the input and becomes 2^62, well inside 80 bits.
    compare<80, Int128, Int128>(aState, makeFixedPoint(true, 100), makeFixedPoint(true, 80, 18), Int128{1} << 80,
                                [](auto aMode, Int128 aInput) { return dropBits<aMode>(aInput, 18); });
}
BENCHMARK(int16ToInt8)->DenseRange(0, 6);
BENCHMARK(int32ToInt16)->DenseRange(0, 6);
BENCHMARK(doubleToInt16)->DenseRange(0, 6);
BENCHMARK(slopeToInt16)->DenseRange(0, 6);
BENCHMARK(bits100To80)->DenseRange(0, 6);

/// Who hears of a conversion. The values are those of the log's mode.
enum Listener { kNobody = 0, kLogs = 1, kCounts = 3 };

// Returns the client to pass to `fxpConvert`: null for `kNobody`, else the block itself, which
// must outlive the calls. The mode is set after the initialization, so that this can't replace it.
fxpBlockProperties* listen(BenchBlock& aBlock, Listener aListener)
{
    fxpLogStruct_Init(&aBlock, 0, false);
    aBlock.getFxpClientProp()->getFxpLogs()->logMode = aListener;
    return aListener == kNobody ? nullptr : &aBlock;
}

/// What a client costs that logs every value, or hears of many.
template <class In, class Out>
void withClient(benchmark::State& aState, Listener aListener, fxpDataTypeProp const& aInType,
                fxpDataTypeProp const& aOutType, std::vector<In> const& aIn)
{
    BenchBlock block;
    listen(block, aListener);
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
    withClient<std::int16_t, std::int8_t>(aState, kLogs, kInt16, kInt8, randomInputs<std::int16_t>(8000));
}
void loggedInt16(benchmark::State& aState)
{
    withClient<double, std::int16_t>(aState, kLogs, kDoubleType, makeFixedPoint(true, 16, -10), randomInputs(31.7));
}
void everyTenthSaturates(benchmark::State& aState)
{
    std::vector<std::int16_t> in = randomInputs<std::int16_t>(8000);
    // 20000 / 64 = 312.5 exceeds 127, while the other inputs reach at most 125. So 100'000 of the
    // million elements saturate.
    for (int index = 0; index < kCount; index += 10) in[index] = 20000;
    withClient<std::int16_t, std::int8_t>(aState, kCounts, kInt16, kInt8, in);
}
BENCHMARK(loggedInt8);
BENCHMARK(loggedInt16);
BENCHMARK(everyTenthSaturates);

// Shorter arrays, for a block with a client, rounded to the nearest and saturated. Up to 64 elements, `ns` is for the
// whole call.

/// A call of `fxpConvert` with all that it needs.
template <class In, class Out> struct Conversion {
    // The descriptors get the addresses of the members, since the arguments can be temporaries.
    // `in` has a million elements whatever `aCount` is, and a call converts the first `aCount` of
    // them.
    Conversion(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType, int aCount, In aLargest,
               Listener aListener = kCounts)
        : inType(aInType), outType(aOutType), in(randomInputs(aLargest)), out(aCount)
    {
        fxpArrayProp_Set_Scalar(&inArray, false, &inType, &inType);
        fxpArrayProp_Set_Scalar(&outArray, false, &outType, &outType);
        inArray.numElements = outArray.numElements = aCount;
        listener = listen(block, aListener);
    }
    void runInto(Out* aOut) { fxpConvert(listener, aOut, &outArray, in.data(), &inArray, &choices); }
    void run() { runInto(out.data()); }

    const fxpDataTypeProp inType, outType;
    std::vector<In> in;
    std::vector<Out> out;
    fxpArrayProp_tag inArray, outArray;
    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    BenchBlock block;
    // Null, or the address of this object's own `block`. A copy of the object would still point to
    // the block of the first.
    fxpBlockProperties* listener;
};

template <class In, class Out, class Element>
[[gnu::noinline]] void eachByHand(In const* __restrict aIn, Out* __restrict aOut, std::size_t aCount, Element aElement)
{
    for (std::size_t index = 0; index < aCount; ++index) aOut[index] = Out(aElement(aIn[index]));
}

template <class In, class Out, class Element>
void compareCalls(benchmark::State& aState, Conversion<In, Out>&& aConversion, Element aElement)
{
    // Short calls are timed a thousand at a time. The divisor for `BestTime` is then the number of
    // calls, else the number of elements: with 64 elements `ns` is for a call, with 65536 for an
    // element.
    const std::size_t count = aConversion.out.size(), calls = count <= 64 ? 1000 : 1;
    std::vector<Out> expected(count);
    BestTime ours(calls == 1 ? count : calls), byHand = ours;
    for (auto _ : aState) {
        ours.measure([&] {
            for (std::size_t call = 0; call < calls; ++call) aConversion.run();
        });
        byHand.measure([&] {
            for (std::size_t call = 0; call < calls; ++call) {
                eachByHand(aConversion.in.data(), expected.data(), count, aElement);
                // Makes the compiler treat `expected` as read after each pass, so that it can't
                // merge passes that give the same result.
                benchmark::ClobberMemory();
            }
        });
    }
    if (aConversion.out != expected) aState.SkipWithError("the results differ");
    reportTimes(aState, ours, byHand);
}

constexpr int kBlockCount = 65536;
const fxpDataTypeProp kQ15 = makeFixedPoint(true, 16, -15), kCelsius = makeFixedPoint(true, 16, -4, 1.5, 20.0);
constexpr auto kIntoInt8 = [](int aInput) { return std::clamp((aInput + 32) >> 6, -128, 127); };
constexpr auto kIntoQ15 = [](double aInput) { return std::clamp(std::floor(aInput * 32768 + 0.5), -32768.0, 32767.0); };
// 1.5 / 16 is 3 / 32, so 16 is half the divisor: a raw 100, or 29.375, gives (316 >> 5) + 20 = 29.
// The bias is whole and can be added after the rounding.
constexpr auto kCelsiusIntoInt16 = [](int aInput) { return std::clamp(((aInput * 3 + 16) >> 5) + 20, -32768, 32767); };

void q15ToQ31(benchmark::State& aState)
{
    // From 2^-15 to 2^-31 is a factor of 2^16. 32767 * 65536 = 2147418112 fits an int, so there is
    // nothing to clamp.
    compareCalls<std::int16_t, std::int32_t>(aState, {kQ15, makeFixedPoint(true, 32, -31), kBlockCount, 32767},
                                             [](int aInput) { return aInput * 65536; });
}
void doubleToInt32(benchmark::State& aState)
{
    compareCalls<double, std::int32_t>(
        aState, {kDoubleType, makeFixedPoint(true, 32, -16), kBlockCount, 32767.3},
        [](double aInput) { return std::clamp(std::floor(aInput * 65536 + 0.5), -0x1p31, 0x1p31 - 1); });
}
void halfOfThemSaturate(benchmark::State& aState)
{
    // Inputs reach 16384 / 64 = 256 either way, twice the output's range.
    compareCalls<std::int16_t, std::int8_t>(aState, {kInt16, kInt8, kBlockCount, 16384, kNobody}, kIntoInt8);
}
void halfOfTheDoublesSaturate(benchmark::State& aState)
{
    compareCalls<double, std::int16_t>(aState, {kDoubleType, kQ15, kBlockCount, 2.0, kNobody}, kIntoQ15);
}
void loggedInt24(benchmark::State& aState)
{
    // The hand loop keeps a log as well: the extremes and, for each sign, a count per bit width.
    // 33 slots hold the widths 0 to 32; a result of -5 goes to `counts[1][3]`.
    static struct {
        int minimum, maximum;
        std::uint32_t counts[2][33];
    } log;
    compareCalls<std::int32_t, std::int32_t>(
        aState, {kInt32, makeFixedPoint(true, 24, 4), kBlockCount, 2'000'000, kLogs}, [](int aInput) {
            // Bit 3 is the half that the shift by 4 drops: 24 gives 1 + 1 = 2, and -24 gives -2 +
            // 1 = -1, so ties go up.
            const int result = std::clamp((aInput >> 4) + (aInput >> 3 & 1), -(1 << 23), (1 << 23) - 1);
            log.minimum = std::min(log.minimum, result);
            log.maximum = std::max(log.maximum, result);
            ++log.counts[result < 0][std::bit_width(unsigned(std::abs(result)))];
            return result;
        });
    benchmark::DoNotOptimize(log);
}
void shortCall(benchmark::State& aState)
{
    compareCalls<std::int16_t, std::int8_t>(aState, {kInt16, kInt8, int(aState.range(0)), 8000}, kIntoInt8);
}
void shortCallWithSlopeAndBias(benchmark::State& aState)
{
    compareCalls<std::int16_t, std::int16_t>(aState, {kCelsius, kInt16, 4, 8000}, kCelsiusIntoInt16);
}
void shortCallFromDouble(benchmark::State& aState)
{
    compareCalls<double, std::int16_t>(aState, {kDoubleType, kQ15, 4, 0.9}, kIntoQ15);
}
BENCHMARK(q15ToQ31);
BENCHMARK(doubleToInt32);
BENCHMARK(halfOfThemSaturate);
BENCHMARK(halfOfTheDoublesSaturate);
BENCHMARK(loggedInt24);
BENCHMARK(shortCall)->Arg(4)->Arg(64);
BENCHMARK(shortCallWithSlopeAndBias);
BENCHMARK(shortCallFromDouble);

/// Each thread converts four elements between two pairs of scalings in turn. `speedup` tells how many times more calls
/// four threads make than one.
void alternatingScalings(benchmark::State& aState)
{
    constexpr int kThreads = 4, kRounds = 1'000'000;
    using Call = Conversion<std::int16_t, std::int16_t>;
    // A deque builds its elements in place and doesn't move them as it grows, so each `listener`
    // keeps pointing to the block beside it.
    std::deque<Call> calls;
    for (int thread = 0; thread < kThreads; ++thread) {
        calls.emplace_back(kCelsius, kInt16, 4, 8000);
        calls.emplace_back(kInt16, kCelsius, 4, 1000);
    }
    // The vector joins its threads when the function ends, so the time includes starting them and
    // waiting for the last.
    const auto runOn = [&](int aThreads) {
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < aThreads; ++thread)
            threads.emplace_back([&there = calls[2 * thread], &back = calls[2 * thread + 1]] {
                // On the heap, this output could share a cache line with the client of another thread.
                std::int16_t out[4];
                for (int round = 0; round < kRounds; ++round) there.runInto(out), back.runInto(out);
            });
    };
    // The divisors count the calls of all threads: if four threads take as long as one, `four`
    // shows a quarter of the time per call and `speedup` is 4.
    BestTime one(2 * kRounds), four(2 * kRounds * kThreads);
    for (auto _ : aState) {
        one.measure([&] { runOn(1); });
        four.measure([&] { runOn(kThreads); });
    }
    aState.counters["ns"] = one.nanoseconds();
    aState.counters["speedup"] = one.nanoseconds() / four.nanoseconds();
}
// The work runs on other threads, which the main thread's CPU time leaves out.
BENCHMARK(alternatingScalings)->UseRealTime();

} // namespace
