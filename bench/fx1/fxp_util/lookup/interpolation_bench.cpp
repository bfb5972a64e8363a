/*
 * Times `fxpKFInterpND` on a table of 32 by 32 and `fxpLUTSin` on a quarter wave of 256 points,
 * each beside a loop written by hand. `Inputs` is the object through which the library asks for
 * indices, fractions, their limits and work space. In two dimensions both sides read the same
 * random indices and fractions from it, and `start` must be moved before each library call. For
 * the sine, its columns are the buffers passed for the indices and fractions. `compare` requires
 * equal outputs from both sides.
 */
#include "fx1/fxp_util/lookup/lookupBench.h"

#include <ktvarnex/fx1/fxp_util/lookup/interpolation.h>
#include <ktvarnex/fx1/fxp_util/lookup/tableSine.h>

#include <array>
#include <cmath>

using namespace lookupBench;

namespace {

constexpr std::uint32_t kSide = 32, kSineCount = 256;
constexpr fxpDataTypeProp kIndexType = makeFixedPoint(false, 32), kWord = makeFixedPoint(true, 16);
// A stored fraction of 32768 stands for 0.5, and 1 itself can't be stored. The difference of two
// signed 16-bit words can reach 65535 either way, which takes 17 bits and so a wider type.
constexpr fxpDataTypeProp kWordFraction = makeFixedPoint(false, 16, -16), kWordDifference = makeFixedPoint(true, 32);

/// The random indices and fractions of two dimensions, as a block hands them over.
template <class Fraction> struct Inputs final : InputInfo {
    static constexpr bool kIsWord = std::is_integral_v<Fraction>;

    Inputs(unsigned int aDimensions, std::uint32_t aPoints, std::uint64_t aCallCount)
        : dimensions(aDimensions),
          highestIndex(aPoints - 2), indices{{{kIndexType, kCount, aCallCount}, {kIndexType, kCount, aCallCount}}},
          fractions{{{kIsWord ? kWordFraction : kDoubleType, kCount, aCallCount},
                     {kIsWord ? kWordFraction : kDoubleType, kCount, aCallCount}}}
    {
        // The highest index is that of the last interval, not of the last point, because an
        // interpolation also reads the next point. With 32 points the draws run from 0 to 30.
        // Fractions are multiples of 1/65536 below 1, stored as whole numbers from 0 to 65535 for
        // words. All draws thus lie within the limits, and the range tests cost time without
        // changing a value.
        std::mt19937 random(5);
        for (auto& column : indices)
            for (std::uint32_t& index : column.values) index = random() % (aPoints - 1);
        for (auto& column : fractions)
            for (Fraction& fraction : column.values) fraction = Fraction(random() % 65536 / (kIsWord ? 1.0 : 65536.0));
    }
    void const* getDataPointer(int aKind, unsigned int aDimension) override
    {
        // The cast gives both branches a common pointer type. Counting from `start` lets one
        // object serve a million calls of one element without copying its columns.
        return aKind == kIndex ? static_cast<void*>(indices[aDimension].at(start)) : fractions[aDimension].at(start);
    }
    // The increment is in bytes; 4 is the size of a `std::uint32_t` index.
    unsigned int getDataIncrement(int aKind, unsigned int) override { return aKind == kIndex ? 4 : sizeof(Fraction); }
    int getRangeCheck(int, unsigned int) override { return kTestBoth; }
    unsigned int getNumInterpDims() override { return dimensions; }
    unsigned int getNumIndexOnlyDims() override { return 0; }
    fxpScalarOversized* getWorkValues(int aKind) override { return work[aKind]; }
    bool isBelowMinimum(void const* aValue, int aKind, unsigned int) override
    {
        // An index is unsigned and its least value is 0, so only a fraction can lie below the
        // minimum.
        return aKind == kFraction && *static_cast<Fraction const*>(aValue) < lowestFraction;
    }
    bool isAboveMaximum(void const* aValue, int aKind, unsigned int) override
    {
        return aKind == kIndex ? *static_cast<std::uint32_t const*>(aValue) > highestIndex
                               : *static_cast<Fraction const*>(aValue) > highestFraction;
    }
    bool isAtMaximum(void const*, int, unsigned int, bool) override { return false; }
    void const* getMaximum(int aKind, unsigned int) override
    {
        return aKind == kIndex ? static_cast<void*>(&highestIndex) : &highestFraction;
    }
    void const* getMinimum(int aKind, unsigned int) override
    {
        return aKind == kIndex ? static_cast<void*>(&lowestIndex) : &lowestFraction;
    }
    fxpDataTypeProp const* getDataType(int aKind, unsigned int) override
    {
        // One descriptor answers for both dimensions, since the constructor gives their columns
        // the same type.
        return aKind == kIndex ? &kIndexType : &fractions[0].type;
    }
    fxpBlockProperties* getProperties() override { return &block; }
    fxpOperationChoices const* getOperationChoices() override { return &kChoices; }
    // Only words have a type for differences; for doubles the answer is null.
    fxpArrayProp_tag const* getArrayPropDifference() override { return kIsWord ? &difference.array : nullptr; }
    fxpArrayProp_tag const* getArrayPropInterDiff() override { return getArrayPropDifference(); }
    HowLinInterp getLinterpMethod() override { return kSignedDifference; }
    HowLinInterp getInterLinterpMethod() override { return kSignedDifference; }

    const unsigned int dimensions;
    std::uint32_t lowestIndex = 0, highestIndex;
    Fraction lowestFraction = 0, highestFraction = kIsWord ? 65535 : 1;
    std::array<Column<std::uint32_t>, 2> indices;
    std::array<Column<Fraction>, 2> fractions;
    std::uint64_t start = 0; ///< the first element of the next call
    const Column<std::int32_t> difference{kWordDifference, 1, 1};
    fxpScalarOversized work[2][2] = {};
    BenchBlock block;
};

double between(double aY0, double aY1, double aFraction) { return aY0 + aFraction * (aY1 - aY0); }
std::int16_t between(std::int16_t aY0, std::int16_t aY1, std::uint16_t aFraction)
{
    // The product needs 64 bits, as 65535 * 65535 exceeds 32-bit `int`. The shift rounds down, in
    // line with the rounding mode of `kChoices`: from 10 to 7 at a fraction of 32768, -1.5 becomes
    // -2 and the result is 8.
    return std::int16_t(aY0 + (std::int64_t{aY1 - aY0} * aFraction >> 16));
}

// Goes through the virtual tests of `InputInfo`, so that the loop by hand bears the same kind of
// cost per value as a caller of that interface.
template <class Value> Value clipped(InputInfo& aInputs, Value const* aValue, int aKind, unsigned int aDimension)
{
    if (aInputs.isBelowMinimum(aValue, aKind, aDimension))
        return *static_cast<Value const*>(aInputs.getMinimum(aKind, aDimension));
    if (aInputs.isAboveMaximum(aValue, aKind, aDimension))
        return *static_cast<Value const*>(aInputs.getMaximum(aKind, aDimension));
    return *aValue;
}

template <class Value, class Fraction>
[[gnu::noinline]] void interpolateByHand(Inputs<Fraction>& aInputs, Value const* aTable, Value* aOut,
                                         std::uint64_t aStart, std::uint64_t aCount)
{
    InputInfo* tests = &aInputs;
    benchmark::DoNotOptimize(tests); // the library can't see the tests either
    for (std::uint64_t element = aStart; element < aStart + aCount; ++element) {
        // `element` counts from the start of the column, not of the call, so the table, the inputs
        // and `aOut` are all passed from their first element and `inputs.start` plays no part
        // here.
        const std::uint32_t row = clipped(*tests, aInputs.indices[0].at(element), InputInfo::kIndex, 0);
        const Fraction down = clipped(*tests, aInputs.fractions[0].at(element), InputInfo::kFraction, 0);
        const std::uint32_t column = clipped(*tests, aInputs.indices[1].at(element), InputInfo::kIndex, 1);
        const Fraction across = clipped(*tests, aInputs.fractions[1].at(element), InputInfo::kFraction, 1);
        // Rows lie next to each other and columns are 32 apart. Row 3 of column 2 is element 67,
        // and the other corners are 68, 99 and 100.
        Value const* const corner = aTable + row + column * kSide;
        // Both pairs of rows are blended first and then the two columns. For words each of the
        // three steps rounds down, so another order could change the last bit.
        aOut[element] =
            between(between(corner[0], corner[1], down), between(corner[kSide], corner[kSide + 1], down), across);
    }
}

template <class Value, class Fraction> void interpolate2D(benchmark::State& aState)
{
    const std::uint64_t count = std::uint64_t(aState.range(0));
    const fxpDataTypeProp type = std::is_integral_v<Value> ? kWord : kDoubleType;
    Inputs<Fraction> inputs(2, kSide, count);
    Column<Value> table(type, kSide * kSide, kSide * kSide), out(type, kCount, count);
    table.randomize(1);
    // A step along the first dimension moves by one element and along the second by a whole
    // column. The last indices are those of points, 31, and so one above the `highestIndex` of
    // `inputs`.
    const unsigned long strides[] = {1, kSide}, lastIndices[] = {kSide - 1, kSide - 1};
    int record = -1;
    compare(
        aState,
        [&](std::uint64_t aStart) {
            // `getDataPointer` adds this offset, so it has to be set before the call; otherwise
            // the inputs of an earlier call would be paired with the new output position.
            inputs.start = aStart;
            fxpKFInterpND(inputs, strides, lastIndices, strides, lastIndices, out.at(aStart), unsigned(count),
                          &out.array, &inputs.indices[0].array, &inputs.fractions[0].array,
                          reinterpret_cast<char const*>(table.at(0)), &table.array, kInterpLinear, kExtrapClip,
                          kIndexStaysBelowLast, &record, &record, &record, &record, false, false, false);
        },
        [&](std::uint64_t aStart) { interpolateByHand(inputs, table.at(0), out.at(0), aStart, count); }, out);
}
BENCHMARK(interpolate2D<double, double>)->Apply(inOneCallAndSingly);
BENCHMARK(interpolate2D<std::int16_t, std::uint16_t>)->Apply(inOneCallAndSingly);

// The input is in turns, and the table holds only the first quarter. An input of 0.7 lies in the
// negative half and becomes 0.2, whose sine is negated; 0.4 is mirrored at 0.25 and becomes 0.1.
[[gnu::noinline]] void sineByHand(double const* aIn, double const* aPoints, double const* aTable, double* aOut,
                                  std::uint64_t aCount)
{
    for (std::uint64_t element = 0; element < aCount; ++element) {
        double angle = aIn[element] - std::floor(aIn[element]);
        const bool isNegative = angle > 0.5;
        if (isNegative) angle -= 0.5;
        if (angle > 0.25) angle = 0.5 - angle;
        // The first and last points are left out of the search, which keeps the index from 0 to
        // 254. An angle of exactly 0.25 then falls into the last interval with a fraction of 1,
        // and `index + 1` stays inside the table.
        const std::ptrdiff_t index = std::upper_bound(aPoints + 1, aPoints + kSineCount - 1, angle) - aPoints - 1;
        const double fraction = (angle - aPoints[index]) / (aPoints[index + 1] - aPoints[index]);
        const double value = between(aTable[index], aTable[index + 1], fraction);
        aOut[element] = isNegative ? -value : value;
    }
}

void tableSine(benchmark::State& aState)
{
    const std::uint64_t count = std::uint64_t(aState.range(0));
    Inputs<double> inputs(1, kSineCount, count);
    Column<double> in(kDoubleType, kCount, count), out(kDoubleType, kCount, count);
    Column<double> points(kDoubleType, kSineCount, kSineCount), table(kDoubleType, kSineCount, kSineCount);
    // For doubles the values span the range of 16 bits, so nearly all inputs are many turns away
    // from the table and have to be wrapped.
    in.randomize(1);
    for (std::uint32_t index = 0; index < kSineCount; ++index) {
        // Dividing by one less than the count puts the last point at exactly 0.25, where the sine
        // peaks.
        points.values[index] = 0.25 * index / (kSineCount - 1);
        table.values[index] = std::sin(2 * M_PI * points.values[index]);
    }
    auto& indices = inputs.indices[0];
    auto& fractions = inputs.fractions[0];
    compare(
        aState,
        [&](std::uint64_t aStart) {
            // The index and fraction buffers are passed from their first element in every call,
            // unlike `in` and `out`. That agrees with `inputs.start`, which stays 0 here, so
            // `getDataPointer` leads to the same buffers.
            fxpLUTSin(&inputs.block, nullptr, out.at(aStart), &out.array, in.at(aStart), &in.array, &inputs.block,
                      &inputs.block, reinterpret_cast<char*>(indices.at(0)), indices.array,
                      reinterpret_cast<char*>(fractions.at(0)), fractions.array, points.at(0), points.array, &in.array,
                      kChoices, false, nullptr, table.at(0), 0, kSineCount - 1, 0, inputs, table.array, out.array,
                      indices.array, fractions.array, false);
        },
        [&](std::uint64_t aStart) { sineByHand(in.at(aStart), points.at(0), table.at(0), out.at(aStart), count); },
        out);
}
BENCHMARK(tableSine)->Apply(inOneCallAndSingly);

} // namespace
