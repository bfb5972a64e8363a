#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>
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

template <class Value> struct Matrix {
    Matrix(fxpDataTypeProp const& aType, std::uint64_t aRows, std::uint64_t aColumns, int aLargest = 0)
        : type(aType), values(aRows * aColumns)
    {
        fxpArrayProp_Set_Scalar(&array, false, &type, &type);
        array.numElements = array.width = values.size();
        array.numRows = dimensions[0] = aRows;
        array.numColumns = dimensions[1] = aColumns;
        array.numDimensions = 2;
        array.dimensions = dimensions;
        std::mt19937 random(1);
        if (aLargest != 0)
            for (Value& value : values) value = Value(int(random() % unsigned(2 * aLargest)) - aLargest);
    }
    Matrix(Matrix const&) = delete;

    const fxpDataTypeProp type;
    std::vector<Value> values;
    std::uint64_t dimensions[2];
    fxpArrayProp_tag array;
};

const fxpDataTypeProp kInt16 = makeFixedPoint(true, 16), kInt32 = makeFixedPoint(true, 32);

/// Both ways write the same output.
template <class Value, class Ours, class ByHand>
void compare(benchmark::State& aState, Matrix<Value>& aOut, std::uint64_t aSteps, Ours const& aOurs,
             ByHand const& aByHand)
{
    const std::vector<Value> start = aOut.values;
    std::vector<Value> result;
    BestTime ours(aSteps), byHand(aSteps);
    for (auto _ : aState) {
        aOut.values = start;
        ours.measure(aOurs);
        result = aOut.values;
        aOut.values = start;
        byHand.measure(aByHand);
        if (result != aOut.values) return aState.SkipWithError("the results differ");
    }
    aState.counters["ns"] = ours.nanoseconds();
    aState.counters["by_hand"] = byHand.nanoseconds();
    aState.counters["ratio"] = ours.nanoseconds() / byHand.nanoseconds();
}

std::int32_t saturate(std::int64_t aValue)
{
    return std::int32_t(std::clamp<std::int64_t>(aValue, INT32_MIN, INT32_MAX));
}

template <class In>
[[gnu::noinline]] void addByHand(std::int32_t* __restrict aOut, In const* __restrict aIn, std::uint64_t aCount)
{
    for (std::uint64_t index = 0; index < aCount; ++index)
        aOut[index] = saturate(std::int64_t(aOut[index]) + aIn[index]);
}
template <class In> void accumulate(benchmark::State& aState)
{
    Matrix<std::int32_t> out(kInt32, kCount, 1, 1000);
    const Matrix<In> in(makeFixedPoint(true, 8 * sizeof(In)), kCount, 1, 1000);
    compare(
        aState, out, kCount,
        [&] { fxpAccumPos(nullptr, out.values.data(), &out.array, in.values.data(), &in.array, &kChoices); },
        [&] { addByHand(out.values.data(), in.values.data(), kCount); });
}
BENCHMARK(accumulate<std::int16_t>);
BENCHMARK(accumulate<std::int32_t>);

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
    for (std::uint64_t index = 0; index < aCount; ++index)
        if constexpr (kDrop == 0)
            aOut[index] = std::int32_t(aFirst[index]) * aSecond[index];
        else
            aOut[index] = saturate((std::int64_t(aFirst[index]) * aSecond[index] + (1LL << (kDrop - 1))) >> kDrop);
}
/// The output drops `kDrop` bits of each product.
template <int kDrop, class In> void multiply(benchmark::State& aState)
{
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
        if (aRows == 1) {
            Out sum = 0;
            for (std::uint64_t k = 0; k < aCommon; ++k) sum += Out(aFirst[k]) * Out(aSecond[k + column * aCommon]);
            aOut[column] = sum;
            continue;
        }
        for (std::uint64_t row = 0; row < aRows; ++row) aOut[row + column * aRows] = 0;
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
    multiplyMatrices<std::int16_t, std::int32_t>(aState, kInt16, kInt32, 1, kCount);
}
BENCHMARK(rowTimesColumn);

} // namespace
