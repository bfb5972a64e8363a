/*
 * Times element-wise fixed-point operations in two sets of rows, both through `timeAgainst`. The
 * first set pairs operations on 16-bit outputs or inputs with loops written by hand, at one and at
 * a million elements. The second crosses a table of type pairs with a table of operations, and
 * runs each operation on a packed input and on one with gaps, with `Others` holding the remaining
 * arrays. Macros register the first set, a static initializer the second. Both sides of a row
 * write to the same output, and just their times are compared.
 */
#include "benchBlock.h"
#include "fx1/fxp_util/elementwise/againstHand.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/elementwise/absAndConj.h>
#include <ktvarnex/fx1/fxp_util/elementwise/bitwiseArrays.h>
#include <ktvarnex/fx1/fxp_util/elementwise/deadZone.h>
#include <ktvarnex/fx1/fxp_util/elementwise/extremes.h>
#include <ktvarnex/fx1/fxp_util/elementwise/logic.h>
#include <ktvarnex/fx1/fxp_util/elementwise/power2Gain.h>
#include <ktvarnex/fx1/fxp_util/elementwise/relational.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <limits>
#include <string>

// In the rows "byHand", `other` is a loop written for the types of the row, in a function that isn't inlined. In the
// rows "byElement" it is our own element road, which an input with gaps between its elements takes.

namespace {

using Short = std::int16_t;
// The 16-bit signals here share the exponent -4, so the hand loops can compare and subtract raw
// integers without a shift.
constexpr fxpDataTypeProp kShort = makeFixedPoint(true, 16, -4);

Short saturated(int aValue) { return Short(std::clamp(aValue, -32768, 32767)); }

template <class Compute> [[gnu::noinline]] void loopByHand(std::size_t aCount, Compute aCompute)
{
    for (std::size_t index = 0; index < aCount; ++index) aCompute(index);
}

/// `aStep(output element, input element)` gives the new output element.
template <class In, class Step> void unary(benchmark::State& aState, decltype(&fxpAbs) aOperation, In, Step aStep)
{
    const std::size_t count = std::size_t(aState.range(0));
    constexpr int kLargest = std::numeric_limits<In>::max();
    // The step can depend on the old output, as `kLarger` does, so the output starts with random
    // values too.
    BenchSignal<Short> out(kShort, count, -32768, 32767);
    // The unnamed parameter serves to deduce `In`. Bytes get the output's exponent as well, so
    // that they compare with it unshifted. The range is symmetric and leaves out -32768 or -128.
    BenchSignal<In> in(makeFixedPoint(true, 8 * sizeof(In), -4), count, -kLargest, kLargest);
    BenchBlock block;
    timeAgainst(
        aState, [&] { aOperation(&block, out.data(), &out.array, in.data(), &in.array, &kFloorAndSaturate); },
        [&] {
            loopByHand(count, [=, y = out.data(), u = in.data()](std::size_t aIndex) {
                y[aIndex] = aStep(y[aIndex], u[aIndex]);
            });
        });
}
// Bytes widen to `Short` on the way in, so one function serves both widths.
constexpr auto kLarger = [](Short aOut, Short aIn) { return std::max(aOut, aIn); };

void maxRefine(benchmark::State& aState) { unary(aState, fxpMaxRefine, Short{}, kLarger); }
void maxRefineOfBytes(benchmark::State& aState) { unary(aState, fxpMaxRefine, std::int8_t{}, kLarger); }
void bitwiseAnd(benchmark::State& aState)
{
    unary(aState, fxpBitwiseAndEqual, Short{}, [](Short aOut, Short aIn) { return Short(aOut & aIn); });
}
void absolute(benchmark::State& aState)
{
    // -32768 has no positive counterpart in 16 bits, so the inner maximum first lifts it to
    // -32767, which yields 32767. An input of -5 gives max(-5, 5) = 5.
    unary(aState, fxpAbs, Short{},
          [](Short, Short aIn) { return std::max(aIn, Short(-std::max<Short>(aIn, -32767))); });
}

void compare(benchmark::State& aState)
{
    const std::size_t count = std::size_t(aState.range(0));
    BenchSignal<std::uint8_t> out(kBooleanType, count);
    // The two inputs differ, since signals of one element type draw from one generator that keeps
    // running.
    BenchSignal<Short> first(kShort, count, -32768, 32767), second(kShort, count, -32768, 32767);
    BenchBlock block;
    timeAgainst(
        aState,
        [&] {
            fxpCompare(&block, FXP_COMPARE_LT, out.data(), &out.array, &kShort, first.data(), &first.array,
                       second.data(), &second.array, &kFloorAndSaturate);
        },
        [&] {
            loopByHand(count, [y = out.data(), u = first.data(), v = second.data()](std::size_t aIndex) {
                y[aIndex] = u[aIndex] < v[aIndex];
            });
        });
}

// The maximum stays in a local variable and is stored once, after the loop. An empty input gives
// -32768.
[[gnu::noinline]] void maximumByHand(Short* aOut, Short const* aIn, std::size_t aCount)
{
    Short largest = std::numeric_limits<Short>::min();
    for (std::size_t index = 0; index < aCount; ++index) largest = aIn[index] > largest ? aIn[index] : largest;
    *aOut = largest;
}

void maxCollapse(benchmark::State& aState)
{
    BenchSignal<Short> out(kShort, 1), in(kShort, std::size_t(aState.range(0)), -32768, 32767);
    BenchBlock block;
    timeAgainst(
        aState, [&] { fxpMaxCollapse(&block, out.data(), &out.array, in.data(), &in.array, &kFloorAndSaturate); },
        [&] { maximumByHand(out.data(), in.data(), in.values.size()); });
}

void deadZone(benchmark::State& aState)
{
    const std::size_t count = std::size_t(aState.range(0));
    // A range with equal ends makes a constant: the bounds are -900 and 700, one element each for
    // the whole input.
    BenchSignal<Short> out(kShort, count), in(kShort, count, -32768, 32767), lower(kShort, 1, -900, -900),
        upper(kShort, 1, 700, 700);
    BenchBlock block;
    timeAgainst(
        aState,
        [&] {
            fxpDeadZone(&block, out.data(), &out.array, in.data(), &in.array, lower.data(), &lower.array, upper.data(),
                        &upper.array, &kFloorAndSaturate);
        },
        [&] {
            loopByHand(count,
                       [y = out.data(), u = in.data(), low = *lower.data(), high = *upper.data()](std::size_t aIndex) {
                           // Subtracts the input clamped to the bounds: 1000 gives 1000 - 700 =
                           // 300, 100 gives 0, and -1000 gives -1000 + 900 = -100. The difference
                           // is an int, so it can't wrap before the clamp.
                           y[aIndex] = saturated(u[aIndex] - (u[aIndex] > high ? high : std::max(u[aIndex], low)));
                       });
        });
}

void gain(benchmark::State& aState)
{
    const std::size_t count = std::size_t(aState.range(0));
    // The gain of 2^3 takes 4000 to 32000, so no element saturates, though both sides still have
    // to provide for it.
    BenchSignal<Short> out(kShort, count), in(kShort, count, -4000, 4000);
    BenchSignal<char> exponent(makeFixedPoint(true, 8), 1, 3, 3);
    BenchBlock block;
    timeAgainst(
        aState,
        [&] {
            fxpPower2Gain(&block, out.data(), &out.array, in.data(), &in.array, exponent.data(), &exponent.array,
                          &kFloorAndSaturate);
        },
        [&] {
            loopByHand(count, [y = out.data(), u = in.data(), up = *exponent.data()](std::size_t aIndex) {
                y[aIndex] = saturated(u[aIndex] << up);
            });
        });
}

// With one element a row shows mainly the cost of a call, with a million that of an element.
BENCHMARK(maxRefine)->Name("elementwise/byHand/maxRefine")->Apply(oneAndAMillion);
BENCHMARK(bitwiseAnd)->Name("elementwise/byHand/bitwiseAndEqual")->Apply(oneAndAMillion);
BENCHMARK(absolute)->Name("elementwise/byHand/abs")->Apply(oneAndAMillion);
BENCHMARK(compare)->Name("elementwise/byHand/compare")->Apply(oneAndAMillion);
BENCHMARK(maxCollapse)->Name("elementwise/byHand/maxCollapse")->Apply(oneAndAMillion);
BENCHMARK(deadZone)->Name("elementwise/byHand/deadZone")->Apply(oneAndAMillion);
BENCHMARK(gain)->Name("elementwise/byHand/power2Gain")->Apply(oneAndAMillion);
BENCHMARK(maxRefineOfBytes)->Name("elementwise/byHand/maxRefine_s8_into_s16")->Apply(oneAndAMillion);

/// Elements of any type, with `aGap` bytes between them.
struct AnySignal {
    // `aLargest` limits the real-world value, not the stored integer: with an exponent of -9, 60
    // is stored as 60 * 512 = 30720. So one limit can serve types of different scaling.
    AnySignal(fxpDataTypeProp const& aType, std::size_t aCount, int aLargest, unsigned int aGap = 0) : type(aType)
    {
        const BenchSignal<int> numbers(aType, aCount, isSigned(aType) ? -aLargest : 0, aLargest);
        fxpArrayProp_Set_Scalar(&array, false, &type, &type);
        array.numElements = aCount;
        // The gap has to be added before `bytes` is sized by the stride. Elements of two bytes
        // with a gap of one start at bytes 0, 3 and 6.
        array.elementSize += aGap;
        bytes.resize(aCount * array.elementSize);
        for (std::size_t index = 0; index < aCount; ++index) {
            fxpScalarOversized value;
            // Each value passes through the oversized scalar and is then stored in the form of its
            // type, so the same loop fills 12 bits, 100 bits and doubles.
            fhpConvertRwvDbl2Fat(nullptr, &value, &type, numbers.values[index], FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE);
            fhpReformatFat2Thin(&bytes[index * array.elementSize], &value, &type);
        }
    }
    char* data() { return bytes.data(); }

    const fxpDataTypeProp type;
    fxpArrayProp_tag array;
    std::vector<char> bytes;
};

/// The arrays of all operations but the first input.
struct Others {
    // `single` starts at zero and serves as the output of the collapses and as the lower bound in
    // `deadZoneOf`. Each run builds its own `Others`, so a collapse can't change that bound for
    // another row.
    Others(fxpDataTypeProp const& aType, std::size_t aCount)
        : out(aType, aCount, 60), second(aType, aCount, 60), single(aType, 1, 0), booleans(kBooleanType, aCount, 1),
          exponent(makeFixedPoint(true, 8), 1, 2), exponents(makeFixedPoint(true, 8), aCount, 2)
    {
    }
    BenchBlock block;
    AnySignal out, second, single, booleans, exponent, exponents;
};

// Brings an operation with one input into the signature that the table of operations needs. The
// collapses yield one element and so choose `Others::single` for `kOut`.
template <auto kOperation, AnySignal Others::*kOut = &Others::out> void oneInput(Others& aOthers, AnySignal& aIn)
{
    kOperation(&aOthers.block, (aOthers.*kOut).data(), &(aOthers.*kOut).array, aIn.data(), &aIn.array,
               &kFloorAndSaturate);
}
// `exponent` is one gain for the whole array; `exponents` holds one from -2 to 2 for each element.
template <AnySignal Others::*kExponents> void gainOf(Others& aOthers, AnySignal& aIn)
{
    fxpPower2Gain(&aOthers.block, aOthers.out.data(), &aOthers.out.array, aIn.data(), &aIn.array,
                  (aOthers.*kExponents).data(), &(aOthers.*kExponents).array, &kFloorAndSaturate);
}
// The first input has the row's input type and the second its output type, so some rows compare
// across two scalings.
void compareOf(Others& aOthers, AnySignal& aIn)
{
    fxpCompare(&aOthers.block, FXP_COMPARE_GE, aOthers.booleans.data(), &aOthers.booleans.array, &aOthers.out.type,
               aIn.data(), &aIn.array, aOthers.second.data(), &aOthers.second.array, &kFloorAndSaturate);
}
// One lower bound serves the whole array, while each element has an upper bound of its own.
void deadZoneOf(Others& aOthers, AnySignal& aIn)
{
    fxpDeadZone(&aOthers.block, aOthers.out.data(), &aOthers.out.array, aIn.data(), &aIn.array, aOthers.single.data(),
                &aOthers.single.array, aOthers.second.data(), &aOthers.second.array, &kFloorAndSaturate);
}
void sliceOf(Others& aOthers, AnySignal& aIn)
{
    fxpBitSlice(&aOthers.block, aOthers.out.data(), &aOthers.out.array, aIn.data(), &aIn.array, 6, 2,
                &kFloorAndSaturate);
}

// The initializer runs before `main`, so the rows are registered by the time the library looks for
// them; the value itself isn't needed. Eight pairs of types and eleven operations give 88 rows.
[[maybe_unused]] const bool kIsRegistered = [] {
    const struct {
        std::string name;
        // The output type comes first, although the names read from input to output:
        // "u16_into_s40e-20" lists the 40 bits before the 16.
        fxpDataTypeProp out, in;
        // 60 fits all the types of the table. The last pair goes up to 256 instead, past the 127
        // of its output.
        int largest = 60;
    } typePairs[] = {{"s12", makeFixedPoint(true, 12), makeFixedPoint(true, 12)},
                     {"u24", makeFixedPoint(false, 24), makeFixedPoint(false, 24)},
                     {"s64", makeFixedPoint(true, 64), makeFixedPoint(true, 64)},
                     {"s100", makeFixedPoint(true, 100), makeFixedPoint(true, 100)},
                     {"double", kDoubleType, kDoubleType},
                     {"s20e-9_into_s14e-3", makeFixedPoint(true, 14, -3), makeFixedPoint(true, 20, -9)},
                     {"u16_into_s40e-20", makeFixedPoint(true, 40, -20), makeFixedPoint(false, 16)},
                     {"s16_saturating_s8", makeFixedPoint(true, 8), makeFixedPoint(true, 16), 256}};
    const std::pair<char const*, void (*)(Others&, AnySignal&)> operations[] = {
        {"andEqual", oneInput<fxpAndEqual>},
        {"compare", compareOf},
        {"bitwiseOrEqual", oneInput<fxpBitwiseOrEqual>},
        {"bitwiseXorCollapse", oneInput<fxpBitwiseXorCollapse, &Others::single>},
        {"bitSlice", sliceOf},
        {"minRefine", oneInput<fxpMinRefine>},
        {"minCollapse", oneInput<fxpMinCollapse, &Others::single>},
        {"abs", oneInput<fxpAbs>},
        {"deadZone", deadZoneOf},
        {"power2Gain", gainOf<&Others::exponent>},
        {"power2GainOfEach", gainOf<&Others::exponents>}};
    for (auto const& types : typePairs)
        for (auto const& operation : operations) {
            // Captures copies, since both tables are gone when the benchmark runs.
            const auto run = [types, call = operation.second](benchmark::State& aState) {
                const std::size_t count = std::size_t(aState.range(0));
                Others others(types.out, count);
                // Both inputs have the same type and range but different random numbers. The gap
                // of one byte is what sends the second down the element road.
                AnySignal packed(types.in, count, types.largest), withGaps(types.in, count, types.largest, 1);
                timeAgainst(
                    aState, [&] { call(others, packed); }, [&] { call(others, withGaps); });
            };
            benchmark::RegisterBenchmark(("elementwise/byElement/" + types.name + '/' + operation.first).c_str(), run)
                ->Arg(20'000)
                ->Iterations(10);
        }
    return true;
}();

} // namespace
