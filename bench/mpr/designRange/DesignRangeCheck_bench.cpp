/*
 * Measures range checkers from DesignRangeCheck in two ways: one call for a whole buffer, and one
 * call for each element. Both fill a vector with repeatable noise, build a checker for the stored
 * type, and hand the library's step and a handwritten one to a shared timing loop. The handwritten
 * side searches for extremes in the first case and makes a virtual call in the second. The rows at
 * the end choose word type, fixed-point type and kind of check.
 */
#include <ktvarnex/mpr/designRange/DesignRangeCheck.h>

#include "bestTime.h"
#include "ownNames.h"

#include <ktplatform/half.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <type_traits>
#include <vector>

// A million values. The check of a buffer may take twice as long as a loop by hand that finds both
// extremes and their places; the check of one element five times as long as a virtual call with two comparisons.
// Half, s100, scaled double and the tolerances have no limit.

namespace {

constexpr std::size_t kCount = 1'000'000;
// The checker gets the addresses of these limits. As they have static storage, the addresses stay
// valid after checkerOf returns.
constexpr double kMin = -2000, kMax = 2000;

// The first kind uses the shorter overload of makeMinMaxChecker. The other two share the longer
// one and differ only in the data that checkBuffer prepares.
enum class Checking { quantized, tolerant, tolerantOfRamp };

// Lets the handwritten search in checkBuffer compare halves. Single holds every half exactly, so
// the order is kept. It must stand above that template, because lookup for a dependent operator
// finds this namespace only from the template's definition.
bool operator<(half_t aLeft, half_t aRight)
{
    return half_scalar::impl::convertHalfToSingle(aLeft) < half_scalar::impl::convertHalfToSingle(aRight);
}

template <class Word> std::vector<Word> noise()
{
    // The fixed seed gives every run the same data.
    std::mt19937 random(1);
    std::vector<Word> data(kCount);
    for (Word& word : data) {
        // The cast comes before the subtraction to keep it signed: remainder 0 gives -2000 and
        // 3999 gives 1999, both inside the limits. An 8-bit unsigned word wraps, so -2000 becomes
        // 48.
        const int value = int(random() % 4000) - 2000;
        if constexpr (std::is_same_v<Word, half_t>)
            word = half_scalar::impl::convertInt64ToHalf(value);
        else
            word = Word(value);
    }
    return data;
}

auto checkerOf(fxpDataTypeProp const& aType, Checking aChecking)
{
    const DesignRangeCheck factory;
    return aChecking == Checking::quantized
               ? factory.makeMinMaxChecker(&kMin, kDoubleType, &kMax, kDoubleType, aType, false)
               : factory.makeMinMaxChecker(&kMin, kDoubleType, &kMax, kDoubleType, aType, false, 0.5, {}, {});
}

template <class ByHand, class ByLibrary>
void compareTimes(benchmark::State& aState, ByHand const& aByHand, ByLibrary const& aByLibrary)
{
    // The divisor is a million on both sides, so the result is a time per element for checkBuffer
    // and per call for checkOneElement.
    BestTime byHand(kCount), library(kCount);
    for (auto _ : aState) {
        byHand.measure(aByHand);
        library.measure(aByLibrary);
    }
    aState.counters["ratio"] = library.nanoseconds() / byHand.nanoseconds();
    aState.counters["ns"] = library.nanoseconds();
}

// The unnamed argument serves only to deduce Word, since BENCHMARK_CAPTURE passes values and no
// template arguments.
template <class Word> void checkBuffer(benchmark::State& aState, Word, fxpDataTypeProp const& aType, Checking aChecking)
{
    std::vector<Word> data = noise<Word>();
    // The worst case: with tolerances the true extremes are needed, and every part of a ramp holds a new one.
    if (aChecking == Checking::tolerantOfRamp)
        for (std::size_t index = 0; index < kCount; ++index)
            if constexpr (std::is_arithmetic_v<Word>) data[index] = Word(index);
    const auto checker = checkerOf(aType, aChecking);
    const auto byHand = [&] {
        Word low = data[0], high = data[0];
        std::size_t lowAt = 0, highAt = 0;
        for (std::size_t index = 0; index < kCount; ++index) {
            // Both extremes start at the first element, so low never exceeds high and a value
            // can't be new in both directions; one branch can exclude the other. On a ramp, each
            // element after the first takes the second branch.
            if (data[index] < low) {
                low = data[index];
                lowAt = index;
            } else if (high < data[index]) {
                high = data[index];
                highAt = index;
            }
        }
        // Folding both places into one number keeps the compiler from dropping either search. The
        // largest, near 10^12, fits 64 bits.
        benchmark::DoNotOptimize(lowAt + kCount * highAt);
    };
    compareTimes(aState, byHand, [&] { benchmark::DoNotOptimize(checker->check(data.data(), kCount)); });
}

template <class Word> struct HandChecker {
    virtual ~HandChecker() = default;
    // True means out of range. The limits themselves are allowed: 2000 gives false, 2001 gives
    // true.
    [[gnu::noinline]] virtual bool check(Word const* aValue) const { return *aValue < fMin || *aValue > fMax; }
    Word fMin = Word(kMin), fMax = Word(kMax);
};

template <class Word>
void checkOneElement(benchmark::State& aState, Word, fxpDataTypeProp const& aType, Checking aChecking)
{
    const std::vector<Word> data = noise<Word>();
    const auto checker = checkerOf(aType, aChecking);
    const HandChecker<Word> plain;
    HandChecker<Word> const* hand = &plain;
    // Hides from the compiler which object the pointer refers to, so that it can't replace the
    // virtual call by a direct one.
    benchmark::DoNotOptimize(hand);
    compareTimes(
        aState,
        [&] {
            for (Word const& word : data) benchmark::DoNotOptimize(hand->check(&word));
        },
        [&] {
            for (Word const& word : data) benchmark::DoNotOptimize(checker->check(&word, 1));
        });
}

using enum Checking;

} // namespace

BENCHMARK_CAPTURE(checkBuffer, u8, std::uint8_t{}, makeFixedPoint(false, 8), quantized);
BENCHMARK_CAPTURE(checkBuffer, s12, std::int16_t{}, makeFixedPoint(true, 12), quantized);
BENCHMARK_CAPTURE(checkBuffer, s16, std::int16_t{}, makeFixedPoint(true, 16), quantized);
BENCHMARK_CAPTURE(checkBuffer, s32, std::int32_t{}, makeFixedPoint(true, 32), quantized);
BENCHMARK_CAPTURE(checkBuffer, s64, std::int64_t{}, makeFixedPoint(true, 64), quantized);
BENCHMARK_CAPTURE(checkBuffer, single, float{}, kSingleType, quantized);
BENCHMARK_CAPTURE(checkBuffer, double, double{}, kDoubleType, quantized);
BENCHMARK_CAPTURE(checkBuffer, s16Tolerance, std::int16_t{}, makeFixedPoint(true, 16), tolerant);
// Ramps reach 999999, so they are run only with words that hold this exactly; 16 bits would wrap.
BENCHMARK_CAPTURE(checkBuffer, s32Ramp, std::int32_t{}, makeFixedPoint(true, 32), tolerantOfRamp);
BENCHMARK_CAPTURE(checkBuffer, s64Ramp, std::int64_t{}, makeFixedPoint(true, 64), tolerantOfRamp);
BENCHMARK_CAPTURE(checkBuffer, doubleRamp, double{}, kDoubleType, tolerantOfRamp);
BENCHMARK_CAPTURE(checkBuffer, half, half_t{}, kHalfType, quantized);
BENCHMARK_CAPTURE(checkBuffer, s100, Int128{}, makeFixedPoint(true, 100), quantized);
BENCHMARK_CAPTURE(checkBuffer, scaledDouble, double{}, makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -4), quantized);
BENCHMARK_CAPTURE(checkOneElement, s16, std::int16_t{}, makeFixedPoint(true, 16), quantized);
BENCHMARK_CAPTURE(checkOneElement, double, double{}, kDoubleType, quantized);
BENCHMARK_CAPTURE(checkOneElement, s16Tolerance, std::int16_t{}, makeFixedPoint(true, 16), tolerant);
BENCHMARK_CAPTURE(checkOneElement, doubleTolerance, double{}, kDoubleType, tolerant);
