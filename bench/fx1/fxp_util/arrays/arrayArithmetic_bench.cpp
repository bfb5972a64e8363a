/*
 * Compares the library's array operations with plain loops that must give equal results. A
 * benchmark fills `Matrix` objects with repeatable random values and passes two closures to
 * `compare`, which starts both from the same output, times them and stops with an error if the
 * outputs differ. The later benchmarks go through `compareWithClient`, which adds a block and
 * keeps the loop by hand out of line. Value ranges are chosen so that sums fit or saturate on
 * purpose, so a change of range or rounding on one side can break the equality.
 */
#include "benchArray.h"
#include "benchBlock.h"
#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/quotientArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <utility>
#include <vector>

// Sums and products of a million elements, one row times one column, and matrices of 256 rows and columns. The values
// are small enough for all partial results. `ns` is ours for one element, or for one multiplication and addition;
// `by_hand` that of the plain loop, and `ratio` tells how many times longer ours takes.

namespace {

constexpr std::uint64_t kCount = 1'000'000, kSide = 256;
constexpr fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

// Elements lie column by column: row r of column c is at r + c * rows. The descriptor points into
// this object, so a copy would refer to the old one; the base class forbids copying.
template <class Value> struct Matrix : BenchArray<Value> {
    using BenchArray<Value>::array, BenchArray<Value>::values;

    // With `aLargest` 0 the elements stay zero. Otherwise they run from -aLargest to aLargest - 1,
    // for 1000 from -1000 to 999. It must be below 2^30, because twice its value is computed as an
    // `int`.
    Matrix(fxpDataTypeProp const& aType, std::uint64_t aRows, std::uint64_t aColumns, int aLargest = 0)
        : BenchArray<Value>(aType, aRows * aColumns, aRows * aColumns)
    {
        // The base class has described a single column with all elements as rows; here the real
        // shape replaces that.
        array.numRows = dimensions[0] = aRows;
        array.numColumns = dimensions[1] = aColumns;
        array.numDimensions = 2;
        array.dimensions = dimensions;
        // The bound is also the seed, so values repeat from run to run, and two matrices with the
        // same bound and size hold the same numbers.
        std::mt19937 random(aLargest);
        if (aLargest != 0)
            for (Value& value : values) value = Value(int(random() % unsigned(2 * aLargest)) - aLargest);
    }
    /// Takes the two rows as real and imaginary parts.
    void makeComplex()
    {
        array.isComplex = 1;
        // The two rows of a column lie side by side, so each column becomes one complex element. A
        // matrix of 2 by 65,536 values becomes one row of 65,536 elements, while `values` keeps
        // all 131,072 numbers.
        array.numElements = array.width = array.numColumns;
        array.numRows = dimensions[0] = 1;
    }

    // The descriptor's `dimensions` points here, so changes to the shape have to be made here too.
    std::uint64_t dimensions[2];
};

const fxpDataTypeProp kInt16 = makeFixedPoint(true, 16), kInt32 = makeFixedPoint(true, 32);

/// Both ways write the same output.
template <class Value, class Ours, class ByHand>
void compare(benchmark::State& aState, Matrix<Value>& aOut, std::uint64_t aSteps, Ours const& aOurs,
             ByHand const& aByHand)
{
    // Operations that accumulate read the output as well, so both ways need the same start in
    // every iteration. It is restored outside the timed part.
    const std::vector<Value> start = aOut.values;
    std::vector<Value> result;
    BestTime ours(aSteps), byHand(aSteps);
    for (auto _ : aState) {
        aOut.values = start;
        ours.measure(aOurs);
        result = aOut.values;
        aOut.values = start;
        byHand.measure(aByHand);
        // The comparison is exact, even for doubles. After a difference the function returns
        // without setting counters, so no time is shown for a wrong result.
        if (result != aOut.values) return aState.SkipWithError("the results differ");
    }
    reportTimes(aState, ours, byHand);
}

// The argument has 64 bits so that the caller can add two 32-bit numbers without overflow before
// the clamp.
std::int32_t saturate(std::int64_t aValue)
{
    return std::int32_t(std::clamp<std::int64_t>(aValue, INT32_MIN, INT32_MAX));
}

// `__restrict` promises that the arrays don't overlap, which lets the compiler vectorize without a
// check. Staying out of line keeps the caller's constants out of the loop.
template <class In>
[[gnu::noinline]] void addByHand(std::int32_t* __restrict aOut, In const* __restrict aIn, std::uint64_t aCount)
{
    for (std::uint64_t index = 0; index < aCount; ++index)
        aOut[index] = saturate(std::int64_t(aOut[index]) + aIn[index]);
}
template <class In> void accumulate(benchmark::State& aState)
{
    // Both arrays lie between -1000 and 999, so no sum saturates, yet both ways must provide for
    // it.
    Matrix<std::int32_t> out(kInt32, kCount, 1, 1000);
    const Matrix<In> in(makeFixedPoint(true, 8 * sizeof(In)), kCount, 1, 1000);
    compare(
        aState, out, kCount,
        [&] { fxpAccumPos(nullptr, out.values.data(), &out.array, in.values.data(), &in.array, &kChoices); },
        [&] { addByHand(out.values.data(), in.values.data(), kCount); });
}
BENCHMARK(accumulate<std::int16_t>);
BENCHMARK(accumulate<std::int32_t>);

// Adds without saturation: a million elements of at most 1000 in magnitude reach 1,000,000,000,
// which fits into 32 bits.
template <class In> [[gnu::noinline]] std::int32_t sumByHand(In const* aIn, std::uint64_t aCount)
{
    std::int32_t sum = 0;
    for (std::uint64_t index = 0; index < aCount; ++index) sum += aIn[index];
    return sum;
}
template <class In> void sumOfAll(benchmark::State& aState)
{
    Matrix<std::int32_t> out(kInt32, 1, 1);
    const Matrix<In> in(makeFixedPoint(true, 8 * sizeof(In)), kCount, 1, 1000);
    // The dimension -1 takes the place of a single one, and the result is one element with the sum
    // of the whole array.
    compare(
        aState, out, kCount,
        [&] { fxpSumPosCollapse(nullptr, out.values.data(), &out.array, in.values.data(), &in.array, -1, &kChoices); },
        [&] { out.values[0] = sumByHand(in.values.data(), kCount); });
}
BENCHMARK(sumOfAll<std::int16_t>);
BENCHMARK(sumOfAll<std::int32_t>);

template <int kDrop, class In>
[[gnu::noinline]] void multiplyByHand(std::int32_t* __restrict aOut, In const* __restrict aFirst,
                                      In const* __restrict aSecond, std::uint64_t aCount)
{
    // Adding half of the last kept bit before the shift rounds to nearest. With 15 dropped bits,
    // 30000 * 20000 = 600,000,000 becomes 600,016,384 >> 15 = 18311, where the exact quotient is
    // 18310.55. Nothing is dropped at 0, and the shift by `kDrop - 1` would be negative, so that
    // case has its own branch.
    for (std::uint64_t index = 0; index < aCount; ++index)
        if constexpr (kDrop == 0)
            aOut[index] = std::int32_t(aFirst[index]) * aSecond[index];
        else
            aOut[index] = saturate((std::int64_t(aFirst[index]) * aSecond[index] + (1LL << (kDrop - 1))) >> kDrop);
}
/// The output drops `kDrop` bits of each product.
template <int kDrop, class In> void multiply(benchmark::State& aState)
{
    // The output's exponent is `kDrop` and the inputs are integers, so the library has to scale by
    // the same shift as the loop by hand.
    Matrix<std::int32_t> out(makeFixedPoint(true, 32, kDrop), kCount, 1);
    const fxpDataTypeProp type = makeFixedPoint(true, 8 * sizeof(In));
    const Matrix<In> first(type, kCount, 1, 30000), second(type, kCount, 1, 20000);
    compare(
        aState, out, kCount,
        [&] {
            fxpMultiply(nullptr, out.values.data(), &out.array, first.values.data(), &first.array, second.values.data(),
                        &second.array, &kChoices);
        },
        [&] { multiplyByHand<kDrop>(out.values.data(), first.values.data(), second.values.data(), kCount); });
}
BENCHMARK(multiply<0, std::int16_t>);
BENCHMARK(multiply<15, std::int32_t>);

template <class In, class Out>
[[gnu::noinline]] void multiplyMatricesByHand(Out* __restrict aOut, In const* __restrict aFirst,
                                              In const* __restrict aSecond, std::uint64_t aRows, std::uint64_t aCommon,
                                              std::uint64_t aColumns)
{
    for (std::uint64_t column = 0; column < aColumns; ++column) {
        // With a single row the general loop would reload and store one element at every step; a
        // local sum can stay in a register.
        if (aRows == 1) {
            Out sum = 0;
            for (std::uint64_t k = 0; k < aCommon; ++k) sum += Out(aFirst[k]) * Out(aSecond[k + column * aCommon]);
            aOut[column] = sum;
            continue;
        }
        for (std::uint64_t row = 0; row < aRows; ++row) aOut[row + column * aRows] = 0;
        // Adds column k of the first matrix, times one factor, to the output column. With rows
        // innermost, the loop goes through adjacent elements of both.
        for (std::uint64_t k = 0; k < aCommon; ++k)
            for (std::uint64_t row = 0; row < aRows; ++row)
                aOut[row + column * aRows] += Out(aFirst[row + k * aRows]) * Out(aSecond[k + column * aCommon]);
    }
}
template <class In, class Out>
void multiplyMatrices(benchmark::State& aState, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                      std::uint64_t aSide, std::uint64_t aCommon)
{
    Matrix<Out> out(aOutType, aSide, aSide);
    // Values of at most 30 in magnitude keep the sums small: even a million products of 900 give
    // 900,000,000, which fits into 32 bits. In doubles these whole numbers are exact, so the order
    // of additions doesn't change the result.
    const Matrix<In> first(aInType, aSide, aCommon, 30), second(aInType, aCommon, aSide, 30);
    compare(
        aState, out, aSide * aSide * aCommon,
        [&] {
            fxpMultiplyMatrix(nullptr, out.values.data(), &out.array, first.values.data(), &first.array,
                              second.values.data(), &second.array, &kChoices, false);
        },
        [&] {
            multiplyMatricesByHand(out.values.data(), first.values.data(), second.values.data(), aSide, aCommon, aSide);
        });
}
void matricesOfInt16(benchmark::State& aState)
{
    multiplyMatrices<std::int16_t, std::int32_t>(aState, kInt16, kInt32, kSide, kSide);
}
BENCHMARK(matricesOfInt16);
void matricesOfDoubles(benchmark::State& aState)
{
    multiplyMatrices<double, double>(aState, kDoubleType, kDoubleType, kSide, kSide);
}
BENCHMARK(matricesOfDoubles);
void rowTimesColumn(benchmark::State& aState)
{
    // One row times one column gives a single element, so this takes the branch for one row and
    // measures a long sum of products.
    multiplyMatrices<std::int16_t, std::int32_t>(aState, kInt16, kInt32, 1, kCount);
}
BENCHMARK(rowTimesColumn);

// Word lengths, saturations and shapes as signal processing has them: 65,536 elements, and a block with a client.

constexpr std::uint64_t kSignal = 65'536;
const fxpDataTypeProp kQ15 = makeFixedPoint(true, 16, -15);

// For 12 bits the range is -2048 to 2047. The 1 has the type `Int`, since a shift by 39 for 40
// bits would overflow an `int`.
template <int kBits, class Int> Int saturateTo(Int aValue)
{
    return std::clamp<Int>(aValue, -(Int{1} << (kBits - 1)), (Int{1} << (kBits - 1)) - 1);
}
// Factors with `kBits - 1` fraction bits give a product with twice as many, so half a unit is
// added and the surplus shifted out. For 16 bits, 16384 * 16384 gives 8192, that is 0.5 * 0.5 =
// 0.25. Only -32768 * -32768 needs the clamp: it gives 32768, which becomes 32767. `kBits` may be
// 16 at most, or the product could overflow.
template <int kBits> std::int32_t roundedProduct(std::int32_t aFirst, std::int32_t aSecond)
{
    return saturateTo<kBits>((aFirst * aSecond + (1 << (kBits - 2))) >> (kBits - 1));
}

/// Keeps a loop by hand apart from its caller, as a function of another file is.
template <class Loop, class Out, class In>
[[gnu::noinline]] void runByHand(Loop aLoop, Out* __restrict aOut, In const* __restrict aFirst,
                                 In const* __restrict aSecond, std::uint64_t aCount)
{
    aLoop(aOut, aFirst, aSecond, aCount);
}

/// `aOurs` has the arguments of `fxpMultiply`, and `aLoop` the three arrays and `aSteps`.
template <class Out, class In, class Ours, class Loop>
void compareWithClient(benchmark::State& aState, Matrix<Out>& aOut, Matrix<In> const& aFirst, Matrix<In> const& aSecond,
                       std::uint64_t aSteps, Ours const& aOurs, Loop aLoop, int aCalls = 1)
{
    BenchBlock block;
    // Hides the count from the compiler, which could otherwise fit the loop by hand to a known
    // length.
    benchmark::DoNotOptimize(aSteps);
    // A single call is reported per step. With more calls the divisor is their number, so the time
    // is that of one whole call and `aSteps` only tells the loop how far to go.
    compare(
        aState, aOut, aCalls == 1 ? aSteps : aCalls,
        [&] {
            for (int call = 0; call < aCalls; ++call)
                aOurs(&block, aOut.values.data(), &aOut.array, aFirst.values.data(), &aFirst.array,
                      aSecond.values.data(), &aSecond.array, &kChoices);
        },
        [&] {
            for (int call = 0; call < aCalls; ++call) {
                runByHand(aLoop, aOut.values.data(), aFirst.values.data(), aSecond.values.data(), aSteps);
                // Makes each call's output count as read, so the compiler can't drop repeated
                // calls that write the same values.
                benchmark::ClobberMemory();
            }
        });
}

/// One sum in `kRarity` saturates.
template <int kBits, class Value, std::uint64_t kRarity> void addSignals(benchmark::State& aState)
{
    const fxpDataTypeProp type = makeFixedPoint(true, kBits, 1 - kBits);
    // Both arrays stay within half of the range, so their sums just fit: for 16 bits from -32768
    // to 32766. The saturating ones are placed below.
    Matrix<Value> out(type, kSignal, 1, 1 << (kBits - 2)), in(type, kSignal, 1, 1 << (kBits - 2));
    // Three quarters of full scale in both arrays saturates: for 16 bits 24576 + 24576 = 49152,
    // above 32767. With a rarity of 100 the first is at index 99; with `kSignal + 1` the loop
    // starts past the end and no sum saturates.
    for (std::uint64_t index = kRarity - 1; index < kSignal; index += kRarity)
        out.values[index] = in.values[index] = 3 << (kBits - 3);
    // The second input is passed only to fill the common argument list; both closures ignore it.
    compareWithClient(
        aState, out, in, in, kSignal,
        [](auto aBlock, auto aOut, auto aOutArray, auto aIn, auto aInArray, auto, auto, auto aChoices) {
            fxpAccumPos(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
        },
        [](auto aOut, auto aIn, auto, std::uint64_t aCount) {
            for (std::uint64_t index = 0; index < aCount; ++index)
                aOut[index] = Value(saturateTo<kBits>(aOut[index] + aIn[index]));
        });
}
BENCHMARK(addSignals<24, std::int32_t, kSignal + 1>)->Name("signals/addS24");
BENCHMARK(addSignals<16, std::int16_t, 100>)->Name("signals/addQ15SomeSaturate");

/// Adds up the elements of each column (dimension 0), which lie side by side, or of each row (dimension 1).
template <int kDimension> void sumMatrix(benchmark::State& aState)
{
    Matrix<std::int32_t> out(kInt32, kDimension == 0 ? 1 : kSide, kDimension == 0 ? kSide : 1);
    // This bound gives the full range of 16 bits. 256 times -32768 is -8,388,608, far from the
    // limits of the output.
    const Matrix<std::int16_t> in(kInt16, kSide, kSide, 32768);
    compareWithClient(
        aState, out, in, in, kSide * kSide,
        [](auto aBlock, auto aOut, auto aOutArray, auto aIn, auto aInArray, auto, auto, auto aChoices) {
            fxpSumPosCollapse(aBlock, aOut, aOutArray, aIn, aInArray, kDimension, aChoices);
        },
        [](auto aOut, auto aIn, auto, std::uint64_t aCount) {
            std::fill_n(aOut, kSide, 0);
            // `start` is the first element of a column and `start / kSide` its number. Down the
            // columns all 256 elements go to that one sum; along the rows each goes to the sum of
            // its own row.
            for (std::uint64_t start = 0; start < aCount; start += kSide)
                for (std::uint64_t row = 0; row < kSide; ++row)
                    aOut[kDimension == 0 ? start / kSide : row] += aIn[start + row];
        });
}
BENCHMARK(sumMatrix<0>)->Name("signals/sumDownColumns");
BENCHMARK(sumMatrix<1>)->Name("signals/sumAlongRows");

void multiplyS12(benchmark::State& aState)
{
    const fxpDataTypeProp type = makeFixedPoint(true, 12, -11);
    // The 12-bit values are stored in 16 bits, so the clamp has to use the word length, not the
    // size of the element.
    Matrix<std::int16_t> out(type, kSignal, 1), first(type, kSignal, 1, 2047), second(type, kSignal, 1, 2000);
    compareWithClient(aState, out, first, second, kSignal, fxpMultiply,
                      [](auto aOut, auto aFirst, auto aSecond, std::uint64_t aCount) {
                          for (std::uint64_t index = 0; index < aCount; ++index)
                              aOut[index] = std::int16_t(roundedProduct<12>(aFirst[index], aSecond[index]));
                      });
}
BENCHMARK(multiplyS12)->Name("signals/multiplyS12");

void multiplyIntoS80(benchmark::State& aState)
{
    Matrix<Int128> out(makeFixedPoint(true, 80, -8), kSignal, 1);
    const Matrix<std::int32_t> first(kInt32, kSignal, 1, 1'000'000'000), second(kInt32, kSignal, 1, 900'000'000);
    // The output counts in steps of 1/256, so the integer product is multiplied by 256. The first
    // factor is widened beforehand: 9 * 10^17 * 256 is about 2.3 * 10^20, too large for 64 bits
    // but not for 80.
    compareWithClient(aState, out, first, second, kSignal, fxpMultiply,
                      [](auto aOut, auto aFirst, auto aSecond, std::uint64_t aCount) {
                          for (std::uint64_t index = 0; index < aCount; ++index)
                              aOut[index] = Int128{aFirst[index]} * aSecond[index] * 256;
                      });
}
BENCHMARK(multiplyIntoS80)->Name("signals/multiplyIntoS80");

void multiplyDoubles(benchmark::State& aState)
{
    Matrix<double> out(kDoubleType, kSignal, 1), first(kDoubleType, kSignal, 1, 999),
        second(kDoubleType, kSignal, 1, 77);
    compareWithClient(aState, out, first, second, kSignal, fxpMultiply,
                      [](auto aOut, auto aFirst, auto aSecond, std::uint64_t aCount) {
                          for (std::uint64_t index = 0; index < aCount; ++index)
                              aOut[index] = aFirst[index] * aSecond[index];
                      });
}
BENCHMARK(multiplyDoubles)->Name("signals/multiplyDoubles");

void multiplyComplex(benchmark::State& aState)
{
    Matrix<std::int16_t> out(kQ15, 2, kSignal), first(kQ15, 2, kSignal, 23000), second(kQ15, 2, kSignal, 22000);
    // All three descriptors must change before the call, since the matrices are built as two real
    // rows.
    for (auto* const matrix : {&out, &first, &second}) matrix->makeComplex();
    compareWithClient(aState, out, first, second, kSignal, fxpMultiply,
                      [](auto aOut, auto aFirst, auto aSecond, std::uint64_t aCount) {
                          for (std::uint64_t index = 0; index < 2 * aCount; index += 2) {
                              // Index 0 picks the real part and 1 the imaginary part of each
                              // factor. Every partial product is rounded to 16 bits before the two
                              // are combined; rounding only the final sum could give another
                              // result.
                              const auto product = [&](int aLeft, int aRight) {
                                  return roundedProduct<16>(aFirst[index + aLeft], aSecond[index + aRight]);
                              };
                              // For (a + bi)(c + di) the real part is ac - bd and the imaginary
                              // part, below, ad + bc. Here a partial product reaches 15442 at
                              // most, so two of them stay within 30884 and don't saturate.
                              aOut[index] = std::int16_t(saturateTo<16>(product(0, 0) - product(1, 1)));
                              aOut[index + 1] = std::int16_t(saturateTo<16>(product(0, 1) + product(1, 0)));
                          }
                      });
}
BENCHMARK(multiplyComplex)->Name("signals/multiplyComplexQ15");

void dotProduct(benchmark::State& aState)
{
    // With 30 fraction bits the output holds products of two 15-bit fractions exactly, so nothing
    // is shifted or rounded.
    Matrix<std::int64_t> out(makeFixedPoint(true, 40, -30), 1, 1);
    const Matrix<std::int16_t> first(kQ15, kSignal, 1, 30000), second(kQ15, kSignal, 1, 20000);
    compareWithClient(aState, out, first, second, kSignal, fxpDotProduct,
                      [](auto aOut, auto aFirst, auto aSecond, std::uint64_t aCount) {
                          std::int64_t sum = 0;
                          // The sum is clamped to 40 bits after every addition, so once it
                          // saturates the order of the elements matters.
                          for (std::uint64_t index = 0; index < aCount; ++index)
                              sum = saturateTo<40>(sum + aFirst[index] * aSecond[index]);
                          *aOut = sum;
                      });
}
BENCHMARK(dotProduct)->Name("signals/dotProductQ15");

void matricesOfQ15(benchmark::State& aState)
{
    constexpr std::uint64_t kOrder = 64;
    // A rounded product is at most 4000 * 3000 / 32768, about 366, and 64 of them give 23,424. No
    // partial sum saturates, so the order of additions can't change the result.
    Matrix<std::int16_t> out(kQ15, kOrder, kOrder), first(kQ15, kOrder, kOrder, 4000),
        second(kQ15, kOrder, kOrder, 3000);
    compareWithClient(
        aState, out, first, second, kOrder * kOrder * kOrder,
        [](auto... aArguments) { fxpMultiplyMatrix(aArguments..., false); },
        [](auto aOut, auto aFirst, auto aSecond, std::uint64_t) {
            std::fill_n(aOut, kOrder * kOrder, 0);
            // `aOut` moves on by one column with each pass, so `row` alone is its index. The count
            // is ignored because it is the number of multiplications, not of elements.
            for (std::uint64_t column = 0; column < kOrder; ++column, aOut += kOrder)
                for (std::uint64_t k = 0; k < kOrder; ++k)
                    for (std::uint64_t row = 0; row < kOrder; ++row)
                        aOut[row] = std::int16_t(saturateTo<16>(
                            aOut[row] + roundedProduct<16>(aFirst[row + k * kOrder], aSecond[k + column * kOrder])));
        });
}
BENCHMARK(matricesOfQ15)->Name("signals/matricesOfQ15");

void divideS16(benchmark::State& aState)
{
    Matrix<std::int16_t> out(kInt16, kSignal, 1), first(kInt16, kSignal, 1, 30000), second(kInt16, kSignal, 1, 300);
    // No divisor is zero after this, though the loop by hand still tests for it as a general
    // division must.
    std::ranges::replace(second.values, 0, 1);
    compareWithClient(
        aState, out, first, second, kSignal,
        [](auto aBlock, auto aOut, auto aOutArray, auto aFirst, auto aFirstArray, auto aSecond, auto aSecondArray,
           auto) {
            // Integer division in C++ drops the fraction towards zero, so this rounding replaces
            // the shared choices, which round to nearest: -7 / 2 must give -3 on both sides.
            constexpr fxpOperationChoices kTruncates = {FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, 2};
            fxpDivide(aBlock, aOut, aOutArray, aFirst, aFirstArray, aSecond, aSecondArray, &kTruncates);
        },
        [](auto aOut, auto aFirst, auto aSecond, std::uint64_t aCount) {
            // A zero divisor gives the limit with the sign of the dividend, and the upper one for
            // 0 / 0. Otherwise only -32768 / -1 = 32768 would need the clamp.
            for (std::uint64_t index = 0; index < aCount; ++index)
                aOut[index] = std::int16_t(aSecond[index] == 0 ? aFirst[index] < 0 ? INT16_MIN : INT16_MAX
                                                               : saturateTo<16>(aFirst[index] / aSecond[index]));
        });
}
BENCHMARK(divideS16)->Name("signals/divideS16");

/// The times are those of one call.
void shortGain(benchmark::State& aState)
{
    constexpr std::uint64_t kShort = 16;
    // The factor is a single element that multiplies all 16, so the loop by hand reads `*aFactor`
    // each time.
    Matrix<std::int16_t> out(kQ15, kShort, 1), in(kQ15, kShort, 1, 30000), factor(kQ15, 1, 1, 20000);
    // A call this short is dominated by its fixed cost, so 1000 calls are timed together. The
    // output is only written, never accumulated, so repeating the call leaves it unchanged.
    compareWithClient(
        aState, out, in, factor, kShort, fxpMultiply,
        [](auto aOut, auto aIn, auto aFactor, std::uint64_t aCount) {
            for (std::uint64_t index = 0; index < aCount; ++index)
                aOut[index] = std::int16_t(roundedProduct<16>(aIn[index], *aFactor));
        },
        1000);
}
BENCHMARK(shortGain)->Name("signals/oneCallOf16TimesOneFactor");

} // namespace
