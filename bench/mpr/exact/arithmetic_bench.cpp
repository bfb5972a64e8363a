/*
 * Registers benchmarks for cast, compare, multiply and subtract on several integer lengths, each
 * pairing the exact-arithmetic call with a handwritten function. A static initialiser fills
 * operand vectors for each pair of types and registers the rows. When a row runs, both steps walk
 * the same 1024 operands in turn, and the shortest average of each side is kept. The operands come
 * in two scales a factor of four apart, so most steps must align them first.
 */
#include "mpr/exact/ExactValue.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <random>
#include <string>
#include <vector>

// One step of exact arithmetic beside the same step written by hand for one pair of types. Both sides are one call
// for one value, not inlined, and `ratio` tells how many times longer ours takes. The shortest of many rounds counts.

// Keeps the compiler from inlining a function and, where it can be told, from specialising it for its arguments.
#if __has_cpp_attribute(gnu::noipa)
#define OPAQUE [[gnu::noipa]]
#else
#define OPAQUE [[gnu::noinline]]
#endif

namespace {

using mpr::Event;
using mpr::ExactValue;
using mpr::Fitted;

constexpr int kCount = 1024;

OPAQUE Fitted<Int128> cast(Int128 aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo)
{
    return mpr::cast(aStored, aFrom, aTo, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
}

/// The product of two values of 100 bits is longer than any machine integer.
struct LongProduct {
    Uint128 low;
    Int128 high;
};
// Splits each factor into a signed upper and an unsigned lower 64-bit half and adds the partial
// products. For -1 * 1 the middle sum is -1, low becomes 2^128 - 1 and high -1, which together are
// -1.
LongProduct longProduct(Int128 aFirst, Int128 aSecond)
{
    const Int128 firstHigh = aFirst >> 64, secondHigh = aSecond >> 64;
    const Uint128 firstLow = std::uint64_t(aFirst), secondLow = std::uint64_t(aSecond), lowest = firstLow * secondLow;
    // Factors of 100 bits have upper halves of at most 2^35 in magnitude, so the sum stays near
    // 2^100. Full 128-bit factors could overflow here.
    const Int128 middle = firstHigh * Int128(secondLow) + secondHigh * Int128(firstLow);
    const Uint128 low = lowest + (Uint128(middle) << 64);
    // The shift keeps the sign of the middle sum. An unsigned sum smaller than one of its terms
    // has wrapped, and that carry of one belongs in the upper part.
    return {low, firstHigh * secondHigh + (middle >> 64) + (low < lowest)};
}

/// `Word` holds the stored integers of both types, `Wide` every intermediate value. The fine type counts quarters of
/// the coarse one.
template <bool kSigned, int kLength, class Word, class Wide> struct ByHand {
    // A signed type gives one bit to the sign: s8 has 127 and -128, while u64 has 2^64 - 1 and 0.
    static constexpr Wide kMax = (Wide{1} << (kLength - kSigned)) - 1, kMin = kSigned ? -kMax - 1 : 0;

    static Fitted<Word> saturate(Wide aValue)
    {
        if (aValue > kMax) return {Word(kMax), Event::saturateToMax};
        if (aValue < kMin) return {Word(kMin), Event::saturateToMin};
        return {Word(aValue)};
    }
    // Adding half a coarse step before the shift rounds to nearest, with ties going up: 6 gives 2
    // and -6 gives -1.
    OPAQUE static Fitted<Word> toCoarse(Word aFine) { return saturate((Wide{aFine} + 2) >> 2); }
    // Here the limits matter: for s8, 31 becomes 124, but 100 would be 400 and saturates to 127.
    OPAQUE static Fitted<Word> toFine(Word aCoarse) { return saturate(Wide{aCoarse} * 4); }
    OPAQUE static int compare(Word aFine, Word aCoarse)
    {
        const Wide second = Wide{aCoarse} * 4;
        // Yields 1, 0 or -1. Fine 9 against coarse 2 compares 9 with 8 and gives 1.
        return (aFine > second) - (aFine < second);
    }
    // Needs no alignment, because exponents add under multiplication: -5 and -3 give -8.
    OPAQUE static auto multiply(Word aFine, Word aCoarse)
    {
        if constexpr (kLength > 64)
            return longProduct(aFine, aCoarse);
        else
            return Wide{aFine} * aCoarse;
    }
    // The difference counts fine steps and isn't saturated. In s8 it reaches -128 - 4 * 127 =
    // -636, and for unsigned operands it can be negative, hence the signed wide type.
    OPAQUE static Wide subtract(Word aFine, Word aCoarse) { return aFine - Wide{aCoarse} * 4; }
};

template <class Step> double nanoseconds(Step const& aStep)
{
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    // The cost of the loop itself is part of both averages.
    for (int index = 0; index < kCount; ++index) benchmark::DoNotOptimize(aStep(index));
    return std::chrono::duration<double, std::nano>(Clock::now() - start).count() / kCount;
}

template <class Ours, class Hand> void measure(benchmark::State& aState, Ours const& aOurs, Hand const& aHand)
{
    // Start values that the first round replaces, unless a step takes a whole second.
    double ours = 1e9, hand = 1e9;
    for (auto _ : aState) {
        ours = std::min(ours, nanoseconds(aOurs));
        hand = std::min(hand, nanoseconds(aHand));
    }
    aState.counters["ns"] = ours;
    aState.counters["by_hand"] = hand;
    aState.counters["ratio"] = ours / hand;
}

template <bool kSigned, int kLength, class Word, class Wide> bool addRows()
{
    using Hand = ByHand<kSigned, kLength, Word, Wide>;
    // These and the vectors below are static because the registered steps run long after this
    // function has returned. Each instantiation has its own set.
    static const fxpDataTypeProp fine = makeFixedPoint(kSigned, kLength, -5),
                                 coarse = makeFixedPoint(kSigned, kLength, -3);
    static std::vector<Word> first, second;
    static std::vector<ExactValue> exactFirst, exactSecond;

    // Seeding by length gives s64 and u64 the same random bits.
    std::mt19937_64 random(kLength);
    for (int index = 0; index < kCount; ++index) {
        const auto next = [&] { return Word(signExtend(Uint128{random()} << 64 | random(), kLength)); };
        // emplace_back returns the new element, so both sides get the same operand.
        exactFirst.push_back({Int128{first.emplace_back(next())}, fine});
        exactSecond.push_back({Int128{second.emplace_back(next())}, coarse});
    }

    const auto add = [](const char* aStep, auto aOurs, auto aHand) {
        const std::string name = std::string(aStep) + (kSigned ? "/s" : "/u") + std::to_string(kLength);
        // Captures by value, as the arguments are gone when the benchmark runs. A name looks like
        // "compare/s8".
        benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& aState) { measure(aState, aOurs, aHand); });
    };
    add(
        "cast, coarser", [](int i) { return cast(first[i], fine, coarse); },
        [](int i) { return Hand::toCoarse(first[i]); });
    add(
        "cast, finer", [](int i) { return cast(second[i], coarse, fine); },
        [](int i) { return Hand::toFine(second[i]); });
    add(
        "compare", [](int i) { return mpr::compare(exactFirst[i], exactSecond[i]); },
        [](int i) { return Hand::compare(first[i], second[i]); });
    add(
        "multiply", [](int i) { return mpr::multiply(exactFirst[i], exactSecond[i]); },
        [](int i) { return Hand::multiply(first[i], second[i]); });
    add(
        "subtract", [](int i) { return mpr::subtract(exactFirst[i], exactSecond[i]); },
        [](int i) { return Hand::subtract(first[i], second[i]); });
    return true;
}

// Initialised before main starts, so the rows exist when the benchmarks are run. Each call returns
// true, which lets the chain go on to the next.
const bool kAdded = addRows<true, 8, std::int8_t, std::int32_t>() && addRows<true, 32, std::int32_t, std::int64_t>() &&
                    addRows<true, 64, std::int64_t, Int128>() && addRows<false, 64, std::uint64_t, Int128>() &&
                    addRows<true, 100, Int128, Int128>();

} // namespace
