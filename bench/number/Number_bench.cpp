/*
 * Measures Number operations on arrays and on scalars. Array rows pass through compare, which
 * alternates the library's operation with a handwritten loop and then requires both results to
 * agree byte for byte. compareCast and comparePairs prepare the operands for it. Short arrays and
 * scalars go through timeCalls instead, which repeats a call and has no handwritten side. Numbers
 * are laid over vectors owned by the benchmark, so these vectors must outlive them.
 */
#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/number/Cast.h>
#include <ktvarnex/number/Number.h>

#include <benchmark/benchmark.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <random>
#include <vector>

// Times numbers of a million elements, rounded to nearest and saturated, as the best of many rounds. `ns` is the
// library's time for one element, `by_hand` that of a loop written for these types, and `ratio` their quotient.
// Rows run on one thread unless their comment says otherwise.

namespace {

using VARNEX::Number;

constexpr unsigned long kCount = 1'000'000;
constexpr fxpDataTypeProp kInt16 = makeFixedPoint(true, 16), kSloped = makeFixedPoint(true, 16, 0, 1.5);

FxpClientCalvaneHost gClient;

// Results are read back from the vector, not from the Number, so the vector must keep its buffer
// while the Number is in use.
template <class Value> Number over(std::vector<Value>& aData, fxpDataTypeProp const& aType)
{
    return Number(static_cast<void*>(aData.data()), aType, gClient, aData.size(), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE,
                  false);
}

std::vector<std::int16_t> randomShorts(int aLargest, unsigned long aCount = kCount, unsigned aSeed = 1)
{
    std::mt19937 random(aSeed);
    std::vector<std::int16_t> values(aCount);
    // The range is symmetric: for 8000 the remainder runs from 0 to 16000 and the value from -8000
    // to 8000. aLargest must not exceed 32767.
    for (std::int16_t& value : values) value = std::int16_t(int(random() % (2 * aLargest + 1)) - aLargest);
    return values;
}

// __restrict tells the compiler that writes to the output can't change the input, which leaves it
// free to vectorise the loop.
template <class Out, class Element> [[gnu::noinline]] void fillByHand(Out* __restrict aOut, Element aElement)
{
    for (unsigned long index = 0; index < kCount; ++index) aOut[index] = Out(aElement(index));
}

/// `aOurs()` returns where it has written its results; `aElement(index)` computes one of them by hand.
template <class Out, class Ours, class Element>
void compare(benchmark::State& aState, Ours const& aOurs, Element const& aElement, int aThreads = 1)
{
    const auto expected = std::make_unique<Out[]>(kCount);
    void const* results = nullptr;
    BestTime ours(kCount), byHand(kCount);
    // An arena of one thread keeps TBB work of the library on the calling thread. The handwritten
    // loop is serial in any case, so with more threads the ratio sets many threads against one.
    tbb::task_arena(aThreads).execute([&] {
        for (auto _ : aState) {
            ours.measure([&] { results = aOurs(); });
            byHand.measure([&] { fillByHand(expected.get(), aElement); });
        }
    });
    // Checks the last round, outside the timed part, so the returned pointer must still be valid
    // here. The comparison is of bytes: 0.0 and -0.0 would count as different.
    if (std::memcmp(results, expected.get(), kCount * sizeof(Out)) != 0) aState.SkipWithError("the results differ");
    reportTimes(aState, ours, byHand);
}

template <class Out, class Element>
void compareCast(benchmark::State& aState, fxpDataTypeProp const& aTo, fxpDataTypeProp const& aFrom, int aLargest,
                 Element aElement, int aThreads = 1)
{
    std::vector<std::int16_t> in = randomShorts(aLargest);
    std::vector<Out> out(kCount);
    Number target = over(out, aTo);
    // Despite its name, arrayEquals assigns: it converts the source into the target, whose buffer
    // is then returned. The source Number is built inside the timed part, the target before it.
    compare<Out>(
        aState, [&] { return Number::arrayEquals(target, over(in, aFrom)), out.data(); },
        [aElement, data = in.data()](unsigned long aIndex) { return aElement(data[aIndex]); }, aThreads);
}

void numberCastShift(benchmark::State& aState)
{
    // The exponents differ by 6, so a stored integer is divided by 64, and adding 32 rounds to
    // nearest. 8000 gives 125 and -8000 gives -125, so the clamp costs time but changes nothing
    // with this data.
    compareCast<std::int8_t>(aState, makeFixedPoint(true, 8, -4), makeFixedPoint(true, 16, -10), 8000,
                             [](int aStored) { return std::clamp((aStored + 32) >> 6, -128, 127); });
}
BENCHMARK(numberCastShift);

/// The argument is the number of threads; -1 takes all.
void numberCastSlope(benchmark::State& aState)
{
    VarnexClientInterface* client = &gClient;
    // Keeps the compiler from knowing which client the pointer refers to, so that it can't
    // simplify the call made for each element.
    benchmark::DoNotOptimize(client);
    const auto byHand = [client](int aStored) {
        const unsigned long slope[] = {3, 0};
        client->reportNetScalingDiagnostic(slope, kInt16, 1.5, true);
        // Multiplies by 1.5 in integers, ties going up: 5 gives 8 and -5 gives -7. The largest
        // input, 20000, gives 30000 and stays inside the limits.
        return std::clamp((3 * aStored + 1) >> 1, -32768, 32767);
    };
    compareCast<std::int16_t>(aState, kInt16, kSloped, 20000, byHand, int(aState.range(0)));
}
BENCHMARK(numberCastSlope)->Arg(1)->Arg(tbb::task_arena::automatic);

void numberSetValue(benchmark::State& aState)
{
    std::vector<double> in;
    // Dividing by 300 gives values up to 100 that mostly fall between multiples of 1/256, so the
    // conversion has to round.
    for (const std::int16_t value : randomShorts(30000)) in.push_back(value / 300.0);
    std::vector<std::int16_t> out(kCount);
    Number target = over(out, makeFixedPoint(true, 16, -8));
    compare<std::int16_t>(
        aState, [&] { return target.setValue(in.data()), out.data(); },
        [data = in.data()](unsigned long aIndex) {
            // Clamps while still in double, because converting a double outside the range of the
            // integer type is undefined. The largest value here is 25600.
            return std::clamp(std::floor(data[aIndex] * 256 + 0.5), -32768.0, 32767.0);
        });
}
BENCHMARK(numberSetValue);

void numberGetValues(benchmark::State& aState)
{
    std::vector<std::int16_t> in = randomShorts(30000);
    std::vector<double> out(kCount);
    // The Number is built anew in each round. Division by 256 is exact in double, so a comparison
    // by bytes is fair.
    compare<double>(
        aState, [&] { return over(in, makeFixedPoint(true, 16, -8)).getAllRWDoubleValues(out.data()); },
        [data = in.data()](unsigned long aIndex) { return data[aIndex] / 256.0; });
}
BENCHMARK(numberGetValues);

/// Times an operation on two arrays of s16. `aOurs(left, right)` returns where it has written its results.
template <class Out, class Ours, class Element>
void comparePairs(benchmark::State& aState, int aLargest, Ours const& aOurs, Element aElement)
{
    // The second seed makes the operands differ; with the same one, each pair would be equal.
    std::vector<std::int16_t> left = randomShorts(aLargest), right = randomShorts(aLargest, kCount, 2);
    compare<Out>(
        aState, [&] { return aOurs(over(left, kInt16), over(right, kInt16)); },
        [aElement, first = left.data(), second = right.data()](unsigned long aIndex) {
            return aElement(first[aIndex], second[aIndex]);
        });
}

template <auto kRelation, class Element> void numberRelation(benchmark::State& aState)
{
    // An array of bool, since std::vector<bool> packs its elements and has no plain buffer to
    // write to.
    const auto flags = std::make_unique<bool[]>(kCount);
    // Values from -2 to 2 make about one pair in five equal, so both outcomes occur often.
    comparePairs<bool>(
        aState, 2, [&](Number const& aLeft, Number const& aRight) { return (aLeft.*kRelation)(aRight, flags.get()); },
        Element());
}
BENCHMARK(numberRelation<&Number::arrayIsEqual, std::equal_to<>>)->Name("numberIsEqual");
BENCHMARK(numberRelation<&Number::arrayIsLessThan, std::less<>>)->Name("numberIsLessThan");

template <Number (*kOperation)(Number const&, Number const&), class Element> void numberResult(benchmark::State& aState)
{
    // Keeps the latest result alive after the timed call, because compare reads its buffer at the
    // end.
    std::optional<Number> result;
    comparePairs<std::int32_t>(
        aState, 30000,
        [&](Number const& aLeft, Number const& aRight) {
            // emplace destroys the previous result first, so that cost is timed too. Sums reach
            // 60000 and products 900000000: too long for 16 bits, but within 32.
            return result.emplace(kOperation(aLeft, aRight)).getSIArray();
        },
        Element());
}
BENCHMARK(numberResult<&Number::arrayPlus, std::plus<>>)->Name("numberPlus");
BENCHMARK(numberResult<&Number::arrayTimes, std::multiplies<>>)->Name("numberTimes");

/// Reports as `ns` the time of one call divided by `aSteps`.
template <class Call> void timeCalls(benchmark::State& aState, unsigned long aSteps, Call const& aCall)
{
    // A single scalar call may be too short for the clock, so a round times a hundred.
    constexpr int kCalls = 100;
    BestTime time(kCalls * aSteps);
    for (auto _ : aState)
        time.measure([&] {
            for (int call = 0; call < kCalls; ++call) aCall();
        });
    aState.counters["ns"] = time.nanoseconds();
}

/// Runs on all threads. The arguments are the count, and whether the source has a slope.
void numberThreshold(benchmark::State& aState)
{
    std::vector<std::int16_t> in = randomShorts(8000, aState.range(0)), out(in.size());
    const Number source = over(in, aState.range(1) != 0 ? kSloped : makeFixedPoint(true, 16, -6));
    Number target = over(out, kInt16);
    // Both Numbers exist already, so only the assignment is timed, unlike in compareCast.
    timeCalls(aState, in.size(), [&] { Number::arrayEquals(target, source); });
}
// Each count is combined with both kinds of source, which gives eight rows.
BENCHMARK(numberThreshold)->ArgsProduct({{500, 501, 2047, 2048}, {0, 1}});

void numberScalarSum(benchmark::State& aState)
{
    const Number left(3.0, kInt16, gClient, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE), right(left);
    timeCalls(aState, 1, [&] { benchmark::DoNotOptimize(left + right); });
}
BENCHMARK(numberScalarSum);

void numberScalarCast(benchmark::State& aState)
{
    const Number source(3.0, kInt16, gClient, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    // The target counts in steps of 2, so 3.0 falls halfway between two of its values and the cast
    // must round.
    const VARNEX::Cast cast(makeFixedPoint(true, 8, 1), gClient, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    timeCalls(aState, 1, [&] { benchmark::DoNotOptimize(cast(source)); });
}
BENCHMARK(numberScalarCast);

} // namespace
