/*
 * Times `fxpLook1DInterp`, `fxpLook2DInterp` and `fxpPreLookup` against loops that must give the
 * same outputs. Those loops share `findInterval`, which finds the breakpoints around an input; the
 * two lookups then blend table values with `interpolate`, while the prelookup stores the
 * interval's index and a fraction. Each benchmark fills its inputs, breakpoints and table before
 * handing both sides to `compare`, so only the calls are timed. A macro at the end registers the
 * set for each data type.
 */
#include "fx1/fxp_util/lookup/lookupBench.h"

#include <ktvarnex/fx1/fxp_util/lookup/prelookup.h>
#include <ktvarnex/fx1/fxp_util/lookup/tableLookup.h>

#include <type_traits>

// Interpolating lookups and prelookups, with 256 breakpoints or a table of 32 by 32.

using namespace lookupBench;

namespace {

constexpr std::uint64_t kPoints = 256, kSide = 32;

template <class Value> constexpr bool kIsFloating = std::is_floating_point_v<Value>;

// Indices of the breakpoints around an input. They are equal when the input lies at or beyond an
// end, which is how clipping reaches `interpolate`.
struct Interval {
    std::uint64_t low, high;
};

// Bisects ascending breakpoints. Once the ends are dealt with, the point at `low` is at most the
// input and the point at `high` is above it, and the loop keeps this until they are neighbours.
// With points 0, 10, 20, 30 and an input of 10, the middle 1 raises `low` to 1 and the middle 2
// lowers `high` to 2.
template <class Value> Interval findInterval(Value aInput, Value const* aPoints, std::uint64_t aLast)
{
    if (aInput <= aPoints[0]) return {0, 0};
    if (aInput >= aPoints[aLast]) return {aLast, aLast};
    std::uint64_t low = 0, high = aLast;
    while (high - low > 1) {
        const std::uint64_t middle = (low + high) / 2;
        if constexpr (kIsFloating<Value>) { // the compiler would branch on doubles, which is three times slower
            // All ones if the input is below the middle, otherwise zero.
            const std::uint64_t below = -std::uint64_t(aInput < aPoints[middle]);
            // With all ones the two exclusive ors cancel out `middle` and leave `low` as it was;
            // with zero the result is `middle`. The next line does the opposite for `high`. It may
            // use the new `low` no more than this one uses `high`, so their order doesn't matter.
            low = middle ^ ((middle ^ low) & below);
            high ^= (middle ^ high) & below;
        } else {
            const bool isBelow = aInput < aPoints[middle];
            low = isBelow ? low : middle;
            high = isBelow ? middle : high;
        }
    }
    return {low, high};
}

/// Words of up to 16 bits form the product first, and those of 32 the fraction. No result can saturate.
template <class Value> Value interpolate(Value aY0, Value aY1, Value aInput, Value aX0, Value aX1)
{
    // Equal breakpoints come from a clipped input. Returning here also avoids a division by zero
    // below.
    if (aX0 == aX1) return aY0;
    if constexpr (kIsFloating<Value>) {
        // The order of operations is part of the result: forming the product before the quotient
        // could change the last bit of a double.
        return (aInput - aX0) / (aX1 - aX0) * (aY1 - aY0) + aY0;
    } else {
        // Differences of 32-bit words need 33 bits with their sign, hence the wider type.
        const std::int64_t rise = std::int64_t{aY1} - aY0, run = std::int64_t{aInput} - aX0;
        const std::int64_t width = std::int64_t{aX1} - aX0;
        // `run` is less than `width`, which is below 2^32, so the shifted value stays within 63
        // bits, and so does the product with `rise`. The final shift rounds down: a rise of -3
        // halfway gives -1.5 and then -2.
        if constexpr (sizeof(Value) == 4) return Value(aY0 + (rise * ((run << 31) / width) >> 31));
        // Division drops the remainder towards zero, so a negative remainder means that the
        // quotient is one too high for rounding down. -3 / 2 gives -1 with a remainder of -1, and
        // the correction makes it -2. Unsigned words go without it, even where the table falls.
        const bool roundsDown = std::is_signed_v<Value> & (rise * run % width < 0);
        return Value(aY0 + rise * run / width - roundsDown);
    }
}

template <class Value>
[[gnu::noinline]] void look1DByHand(Value* aOut, Value const* aIn, std::uint64_t aCount, Value const* aPoints,
                                    Value const* aTable, std::uint64_t aLast)
{
    for (std::uint64_t index = 0; index < aCount; ++index) {
        const auto [low, high] = findInterval(aIn[index], aPoints, aLast);
        aOut[index] = interpolate(aTable[low], aTable[high], aIn[index], aPoints[low], aPoints[high]);
    }
}

/// A table of random values over uneven breakpoints, which serve both dimensions if there are two.
template <class Value> struct Table : Column<Value> {
    // There is one breakpoint for each row, so they can serve the columns too only if the table is
    // square. `ascend` draws each point from its own step of the range, so no two are equal and no
    // interval has a width of zero.
    Table(fxpDataTypeProp const& aType, std::uint64_t aRows, std::uint64_t aColumns = 1)
        : Column<Value>(aType, aRows * aColumns, aRows * aColumns), points(aType, aRows, aRows)
    {
        this->array.numRows = aRows;
        this->array.numColumns = aColumns;
        this->randomize(2);
        points.ascend();
    }
    Column<Value> points;
};

// The unnamed `Value` argument only selects the template's type, because `BENCHMARK_CAPTURE`
// passes values. The fixed-point type comes separately, since several types share one container.
template <class Value> void Look1DInterp(benchmark::State& aState, Value, fxpDataTypeProp aType)
{
    const std::uint64_t count = std::uint64_t(aState.range(0));
    Column<Value> out(aType, kCount, count), in(aType, kCount, count);
    Table<Value> table(aType, kPoints);
    Column<Value>& points = table.points;
    in.randomize(1);
    BenchBlock block;
    compare(
        aState,
        [&](std::uint64_t aAt) {
            fxpLook1DInterp(&block, out.at(aAt), &out.array, in.at(aAt), &in.array, points.at(0), &points.array,
                            table.at(0), &table.array, &kChoices);
        },
        [&](std::uint64_t aAt) {
            look1DByHand(out.at(aAt), in.at(aAt), count, points.at(0), table.at(0), points.values.size() - 1);
        },
        out);
}

// Blends along the columns at the lower and the upper row, then blends these two values along the
// rows. Integers are rounded at each step, so the order has to match the library's for equal bits.
template <class Value>
[[gnu::noinline]] void look2DByHand(Value* aOut, Value const* aRowIn, Value const* aColumnIn, std::uint64_t aCount,
                                    Value const* aPoints, Value const* aTable, std::uint64_t aSide)
{
    for (std::uint64_t index = 0; index < aCount; ++index) {
        const Interval rows = findInterval(aRowIn[index], aPoints, aSide - 1);
        const Interval columns = findInterval(aColumnIn[index], aPoints, aSide - 1);
        // The table is stored column by column, so moving by one column skips `aSide` elements.
        // `rows` and `columns` of a clipped input hold the same index twice, and `interpolate`
        // then returns its first value.
        const auto alongColumns = [&](std::uint64_t aRow) {
            return interpolate(aTable[aRow + columns.low * aSide], aTable[aRow + columns.high * aSide],
                               aColumnIn[index], aPoints[columns.low], aPoints[columns.high]);
        };
        aOut[index] = interpolate(alongColumns(rows.low), alongColumns(rows.high), aRowIn[index], aPoints[rows.low],
                                  aPoints[rows.high]);
    }
}

template <class Value> void Look2DInterp(benchmark::State& aState, Value, fxpDataTypeProp aType)
{
    const std::uint64_t count = std::uint64_t(aState.range(0));
    Column<Value> out(aType, kCount, count), rowIn(aType, kCount, count), columnIn(aType, kCount, count);
    Table<Value> table(aType, kSide, kSide);
    Column<Value>& points = table.points;
    // Different seeds keep the row and column inputs from being equal, which would confine the
    // lookups to the table's diagonal.
    rowIn.randomize(1);
    columnIn.randomize(3);
    BenchBlock block;
    compare(
        aState,
        [&](std::uint64_t aAt) {
            fxpLook2DInterp(&block, out.at(aAt), &out.array, rowIn.at(aAt), &rowIn.array, columnIn.at(aAt),
                            &columnIn.array, points.at(0), &points.array, points.at(0), &points.array, table.at(0),
                            &table.array, &kChoices);
        },
        [&](std::uint64_t aAt) {
            look2DByHand(out.at(aAt), rowIn.at(aAt), columnIn.at(aAt), count, points.at(0), table.at(0),
                         points.values.size());
        },
        out);
}

/// A fixed-point fraction fills its container and holds [0, 1). The even search expects the spacing to be a power of
/// two, so that dividing by it and multiplying by its reciprocal agree.
template <class Value, class Fraction>
[[gnu::noinline]] void prelookupByHand(std::uint32_t* aIndex, Fraction* aFraction, bool& aIsOutOfRange,
                                       Value const* aIn, std::uint64_t aCount, Value const* aPoints,
                                       std::uint64_t aLast, bool aIsEven)
{
    using Wide = std::conditional_t<kIsFloating<Value>, double, std::int64_t>;
    for (std::uint64_t index = 0; index < aCount; ++index) {
        // In 64 bits the distance between any two 32-bit words can't overflow.
        const Wide input = aIn[index], first = aPoints[0];
        if (input < first || input >= aPoints[aLast]) {
            // An input equal to the last breakpoint gets the last index and a fraction of 0, but
            // counts as in range. The flag is only ever raised, so it sums up all elements so far.
            aIsOutOfRange |= input != aPoints[aLast];
            aIndex[index] = input < first ? 0 : std::uint32_t(aLast);
            aFraction[index] = 0;
            continue;
        }
        // The division drops its remainder, and the input is not below `first`, so this is the
        // interval's index. With a spacing of 256, a distance of 600 gives index 2 and leaves 88.
        const std::uint64_t low = aIsEven ? std::uint64_t((input - first) / (aPoints[1] - first))
                                          : findInterval(aIn[index], aPoints, aLast).low;
        // The input is below the last breakpoint here, so `low + 1` is still a valid point.
        const Wide distance = input - aPoints[low], width = Wide(aPoints[low + 1]) - aPoints[low];
        aIndex[index] = std::uint32_t(low);
        // The shift scales the fraction to its whole container: 88 of 256 becomes (88 << 16) /
        // 256, or 22528. As the distance is less than the width, the quotient always fits.
        if constexpr (kIsFloating<Value>)
            aFraction[index] = distance / width;
        else
            aFraction[index] = Fraction((std::uint64_t(distance) << 8 * sizeof(Fraction)) / std::uint64_t(width));
    }
}

template <class Value> void PreLookup(benchmark::State& aState, Value, fxpDataTypeProp aType, LookupSearch aSearch)
{
    using Word = std::conditional_t<sizeof(Value) == 4, std::uint32_t, std::uint16_t>;
    using Fraction = std::conditional_t<kIsFloating<Value>, double, Word>;
    constexpr int kBits = 8 * sizeof(Word);
    const std::uint64_t count = std::uint64_t(aState.range(0));
    Column<std::uint32_t> indices(makeFixedPoint(false, 32), kCount, count);
    // An exponent of minus the word length puts the binary point before the first bit.
    Column<Fraction> fractions(kIsFloating<Value> ? kDoubleType : makeFixedPoint(false, kBits, -kBits), kCount, count);
    Column<Value> in(aType, kCount, count), points(aType, kPoints, kPoints);
    in.randomize(1);
    points.ascend(aSearch == kSearchEven);
    BenchBlock block;
    fxpDataTypeProp subtractionType;
    // The library call takes this type as an argument, so it is worked out once, outside the
    // timing.
    fxpCalculatePrelookupSubtractionType(&block, &aType, &aType, &subtractionType, &kChoices);
    bool isOutOfRange = false;
    compare(
        aState,
        [&](std::uint64_t aAt) {
            fxpPreLookup(&block, &block, indices.at(aAt), &indices.array, nullptr, nullptr, fractions.at(aAt),
                         &fractions.array, &isOutOfRange, in.at(aAt), &in.array, points.at(0), &points.array, &kChoices,
                         aSearch, kInterpLinear, kExtrapClip, false, false, 0, false, kPoints - 1, false, false,
                         &subtractionType, nullptr, nullptr, 0);
        },
        [&](std::uint64_t aAt) {
            prelookupByHand(indices.at(aAt), fractions.at(aAt), isOutOfRange, in.at(aAt), count, points.at(0),
                            points.values.size() - 1, aSearch == kSearchEven);
        },
        indices, fractions);
}

#define KTVARNEX_LOOKUP_ROWS(name, value, type)                                                                        \
    BENCHMARK_CAPTURE(Look1DInterp, name, value, type)->Apply(inOneCallAndSingly);                                     \
    BENCHMARK_CAPTURE(Look2DInterp, name, value, type)->Apply(inOneCallAndSingly);                                     \
    BENCHMARK_CAPTURE(PreLookup, binary_##name, value, type, kSearchBinary)->Apply(inOneCallAndSingly);                \
    BENCHMARK_CAPTURE(PreLookup, even_##name, value, type, kSearchEven)->Apply(inOneCallAndSingly)

KTVARNEX_LOOKUP_ROWS(doubles, double{}, kDoubleType);
KTVARNEX_LOOKUP_ROWS(s16, std::int16_t{}, makeFixedPoint(true, 16, -4));
// These 12 bits, like the 10 below, don't fill their 16-bit container, and `randomize` and
// `ascend` keep to the narrower range of the type.
KTVARNEX_LOOKUP_ROWS(s12, std::int16_t{}, makeFixedPoint(true, 12, -4));
KTVARNEX_LOOKUP_ROWS(u10, std::uint16_t{}, makeFixedPoint(false, 10, -4));
KTVARNEX_LOOKUP_ROWS(s32, std::int32_t{}, makeFixedPoint(true, 32, -16));
// Singles take the element road.
BENCHMARK_CAPTURE(Look1DInterp, singles, float{}, kSingleType)->Apply(inOneCallAndSingly);

} // namespace
