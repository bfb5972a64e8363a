/*
 * Draws random calls of nine array operations and runs each on the same values twice: with the
 * first input packed, and with a gap after each of its elements. `Call` picks types, modes and
 * shapes in its constructor, and `gain` draws the data, checks that both outputs agree byte for
 * byte and returns the ratio of the times. `randomCalls` makes one such call per iteration and
 * reports the worst and the median. The initializer at the end registers each operation with each
 * kind of overflow.
 */
#include "benchBlock.h"
#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/quotientArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <random>
#include <string>
#include <vector>

// Calls of a few thousand steps with random binary-point types of up to 32 bits, modes, shapes and complexity. Each is
// timed as it is and element by element, to which gaps between the elements of one input force it. `worst` and `median`
// tell how many times faster it is, and the label describes the worst call.

namespace {

// The order carries meaning. `Call` tests ranges such as `multiply` to `matrixProduct` and
// everything from `divide` on, and the registration casts positions in its list of names to this
// type.
enum class Operation {
    convert,
    add,
    sumRuns,
    multiply,
    multiplyAccumulate,
    dotProduct,
    matrixProduct,
    divide,
    reciprocal
};
using enum Operation;

/// With a client, most of the time of an element that overflows goes into its report, on either road.
enum class Overflows { rare, manyUnheard, manyHeard };

using Random = std::mt19937_64;
// Both ends are included: from -20 to 4 there are 25 possible values.
int between(Random& aRandom, int aLeast, int aGreatest)
{
    return aLeast + int(aRandom() % unsigned(aGreatest - aLeast + 1));
}

// Type, shape and complexity of one operand, from which come its descriptor, its data and its
// text.
struct Array {
    fxpDataTypeProp type;
    bool isComplex = false;
    std::uint64_t dimensions[2] = {1, 1};

    void shape(std::uint64_t aRows, std::uint64_t aColumns) { dimensions[0] = aRows, dimensions[1] = aColumns; }
    fxpArrayProp_tag descriptor(unsigned aSpread = 1) const
    {
        fxpArrayProp_tag array;
        fxpArrayProp_Set_Scalar(&array, isComplex, &type, &type);
        array.numRows = dimensions[0];
        array.numColumns = dimensions[1];
        array.numElements = array.width = dimensions[0] * dimensions[1];
        array.numDimensions = 2;
        // The descriptor points to this object's dimensions, so the `Array` must outlive it and
        // must not be reshaped while it is in use.
        array.dimensions = dimensions;
        // Enlarging the element size while the type stays the same is what opens the gaps.
        array.elementSize *= aSpread;
        return array;
    }
    /// Values of up to `aBits` bits, with `aSpread` containers for each.
    std::vector<char> draw(std::uint64_t aSeed, int aBits, bool aAvoidsZero, unsigned aSpread = 1) const
    {
        Random random(aSeed);
        const fxpArrayProp_tag array = descriptor(aSpread);
        std::vector<char> values(array.numElements * array.elementSize * (isComplex ? 2 : 1));
        // With no bits the values stay zero, which gives an empty output buffer and avoids a shift
        // by 64. Each value takes one random number whatever the spread, so equal seeds give equal
        // values with and without gaps.
        for (std::size_t offset = 0; offset < values.size() && aBits > 0; offset += array.elementSize) {
            const std::uint64_t bits = random();
            // The upper bits are shifted down, with their sign if the type has one: 8 bits give
            // -128 to 127 or 0 to 255.
            std::int64_t value =
                isSigned(type) ? std::int64_t(bits) >> (64 - aBits) : std::int64_t(bits >> (64 - aBits));
            if (value == 0 && aAvoidsZero) value = 1;
            // Copies the low bytes of a 64-bit integer, which relies on a little-endian machine.
            // The other containers of a spread element stay zero.
            std::memcpy(&values[offset], &value, array.elementSize / aSpread);
        }
        return values;
    }
    std::string text() const
    {
        return std::string(isComplex ? "complex " : "") + (isSigned(type) ? "s" : "u") +
               std::to_string(type.wordLength) + "e" + std::to_string(type.fixedExponent) + " " +
               std::to_string(dimensions[0]) + "x" + std::to_string(dimensions[1]);
    }
};

// One random call: the constructor fixes everything about it, so that `gain` can repeat it with
// other spacing.
class Call {
public:
    // Types are drawn first, then shapes, because the output's scaling below depends on both,
    // including the number of terms and the complexity that `drawShapes` sets.
    Call(Operation aOperation, Overflows aOverflows, Random& aRandom)
        : fOperation(aOperation), fOverflows(aOverflows),
          fSeed(aRandom()), fChoices{fxpModeRounding(between(aRandom, 0, 6)), fxpModeOverflow(between(aRandom, 0, 1)),
                                     2}
    {
        for (Array* const array : {&fOut, &fFirst, &fSecond})
            array->type =
                makeFixedPoint(between(aRandom, 0, 1) != 0, between(aRandom, 2, 32), between(aRandom, -20, 4));
        drawShapes(aRandom);

        // The output has room for all results, or for about half of them.
        const bool isProduct = fOperation >= multiply && fOperation <= matrixProduct;
        // `exponent` and `bits` describe the exact result before it is fitted to the output.
        // Factors of 12 and 10 bits give a product of 22 bits, and their exponents add up.
        int exponent = fFirst.type.fixedExponent, bits = fFirst.type.wordLength;
        if (isProduct) exponent += fSecond.type.fixedExponent, bits += fSecond.type.wordLength;
        if (fOperation == divide) exponent -= fSecond.type.fixedExponent;
        // The numerator of a reciprocal is 1, a single bit, and the exponent changes its sign.
        if (fOperation == reciprocal) exponent = -exponent, bits = 1;
        // A typical quotient is shorter than its dividend by about the divisor's length. When
        // overflows should be rare, this is left out, because a divisor may be as small as 1.
        if (fOperation >= divide && fOverflows != Overflows::rare)
            bits -= (fOperation == divide ? fSecond : fFirst).type.wordLength;
        // A sum of 1000 terms can grow by 10 bits, so `spare` is 12. The -1 makes the output one
        // bit too short instead, so that large results overflow.
        const int spare = fOverflows == Overflows::rare ? 2 + int(std::bit_width(fTerms)) : -1;
        fOut.type.wordLength = std::max(fOut.type.wordLength, spare); // terms that are rounded up add 1 each
        // The bits of the output beyond those needed become finer resolution. Converting 12 bits
        // with exponent -4 into 20 bits with 3 to spare leaves 5, and the exponent becomes -9. A
        // negative number makes the output coarser.
        const int up = fOut.type.wordLength - bits - spare;
        // The cap limits how fine the output gets: for a division, the dividend's length plus this
        // shift stays within 61 bits.
        fOut.type.fixedExponent = exponent - std::min(up, 61 - (fOperation == divide ? fFirst.type.wordLength : 1));
        // A signed input can give negative results, and so can complex products of unsigned parts,
        // whose real part is a difference. An unsigned output would overflow on those.
        if (fOverflows == Overflows::rare && (isSigned(fFirst.type) || isSigned(fSecond.type) || fOut.isComplex))
            fOut.type.isSigned = 1;
    }

    /// How many times faster the call is than element by element; 0 if the results differ.
    double gain()
    {
        // Zeros are kept out of the second input because it may be a divisor. The first input
        // needs this only for `reciprocal`.
        const std::vector<char> second = fSecond.draw(fSeed + 1, fSecond.type.wordLength, true);
        std::vector<char> results[2];
        double times[2];
        for (const unsigned spread : {1u, 2u}) {
            const std::vector<char> first =
                fFirst.draw(fSeed, fFirst.type.wordLength, fOperation == reciprocal, spread);
            BestTime time(1);
            for (int run = 0; run < 5; ++run) {
                // Each run starts from a zeroed output, made outside the timing, so that neither
                // old results nor the allocation affect it.
                std::vector<char>& out = results[spread - 1] = fOut.draw(0, 0, false);
                time.measure([&] { operate(out.data(), first.data(), spread, second.data()); });
            }
            times[spread - 1] = time.nanoseconds();
        }
        // The time with gaps is divided by the packed time, so 300 against 100 gives 3. No real
        // gain is 0, which leaves that value free to mark a difference.
        return results[0] == results[1] ? times[1] / times[0] : 0.0;
    }
    std::string text() const
    {
        const bool isBinary = fOperation >= multiply && fOperation != reciprocal;
        return fFirst.text() + (isBinary ? ", " + fSecond.text() : "") + " into " + fOut.text() + ", modes " +
               std::to_string(fChoices.rounding) + " and " + std::to_string(fChoices.overflow);
    }

private:
    // Sets shapes, `fTerms` and complexity. Apart from runs and matrix products, one call in four
    // turns one of the two inputs into a single element.
    void drawShapes(Random& aRandom)
    {
        const std::uint64_t count = std::uint64_t(between(aRandom, 1000, 5000));
        // Shifting by a random number of bits makes short sides as likely as long ones: 1000 may
        // become 125 or 62, and a shift by 10 gives 0, which is raised to 1.
        const auto side = [&](std::uint64_t aMost) {
            return std::max<std::uint64_t>(1, aMost >> between(aRandom, 0, int(std::bit_width(aMost))));
        };
        for (Array* const array : {&fOut, &fFirst, &fSecond}) array->shape(count, 1);
        if (fOperation == sumRuns) {
            const std::uint64_t rows = side(count), columns = count / rows;
            // -1 adds up all elements, 0 each column and 1 each row; the output keeps only the
            // other dimension.
            fDimension = between(aRandom, -1, 1);
            fFirst.shape(rows, columns);
            fOut.shape(fDimension == 1 ? rows : 1, fDimension == 0 ? columns : 1);
            fTerms = fDimension < 0 ? count : fDimension == 0 ? rows : columns;
        } else if (fOperation == matrixProduct) {
            // Each side is drawn from what the earlier ones leave, so none is 0 and their product,
            // the number of multiplications, is at most `count`. The shuffle lets any of the three
            // be the long one.
            std::uint64_t sides[3] = {side(count)};
            sides[1] = side(count / sides[0]);
            sides[2] = count / sides[0] / sides[1];
            std::shuffle(std::begin(sides), std::end(sides), aRandom);
            fFirst.shape(sides[0], sides[1]), fSecond.shape(sides[1], sides[2]), fOut.shape(sides[0], sides[2]);
            fTerms = sides[1];
        } else if (between(aRandom, 0, 3) == 0) {
            (between(aRandom, 0, 1) == 0 ? fFirst : fSecond).shape(1, 1);
        }
        if (fOperation == dotProduct) fOut.shape(1, 1), fTerms = count;
        fFirst.isComplex = fOperation != reciprocal && between(aRandom, 0, 2) == 0;
        fSecond.isComplex = fOperation >= multiply && fOperation <= matrixProduct && between(aRandom, 0, 2) == 0;
        // A complex input always needs a complex output; with real inputs, one output in ten is
        // complex anyway.
        fOut.isComplex = fFirst.isComplex || fSecond.isComplex || between(aRandom, 0, 9) == 0;
    }

    void operate(void* aOut, void const* aFirst, unsigned aSpread, void const* aSecond)
    {
        // Only `manyUnheard` runs without a block; the rare overflows have one as well.
        fxpBlockProperties* const block = fOverflows == Overflows::manyUnheard ? nullptr : &fBlock;
        // Only the first input is spread; the output stays packed, so its bytes can be compared
        // directly.
        const fxpArrayProp_tag out = fOut.descriptor(), first = fFirst.descriptor(aSpread),
                               second = fSecond.descriptor();
        // The two helpers differ in order: extra arguments come before the choices here, but after
        // them in `binary`.
        const auto unary = [&](auto aFunction, auto... aMore) {
            aFunction(block, aOut, &out, aFirst, &first, aMore..., &fChoices);
        };
        const auto binary = [&](auto aFunction, auto... aMore) {
            aFunction(block, aOut, &out, aFirst, &first, aSecond, &second, &fChoices, aMore...);
        };
        switch (fOperation) {
        case convert: return unary(fxpConvert);
        case add: return unary(fxpAccumPos);
        case sumRuns: return unary(fxpSumPosCollapse, fDimension);
        case multiply: return binary(fxpMultiply);
        case multiplyAccumulate: return binary(fxpMultiplyAccum);
        case dotProduct: return binary(fxpDotProduct);
        case matrixProduct: return binary(fxpMultiplyMatrix, false);
        case divide: return binary(fxpDivide);
        case reciprocal: return unary(fxpReciprocal);
        }
    }

    const Operation fOperation;
    const Overflows fOverflows;
    // Kept so that `gain` can draw the same values again for the second spacing.
    const std::uint64_t fSeed;
    const fxpOperationChoices fChoices;
    Array fOut = {}, fFirst = {}, fSecond = {};
    int fDimension = -1;
    std::uint64_t fTerms = 1; ///< of each output element
    BenchBlock fBlock;
};

void randomCalls(benchmark::State& aState, Operation aOperation, Overflows aOverflows)
{
    // One generator serves all iterations, so each of them draws a different call.
    Random random(1);
    std::vector<std::pair<double, std::string>> gains;
    for (auto _ : aState) {
        Call call(aOperation, aOverflows, random);
        gains.emplace_back(call.gain(), call.text());
    }
    // Pairs sort by gain first, so the front is the slowest call, or one whose results differ,
    // since that has a gain of 0. The text stays attached to its number.
    std::ranges::sort(gains);
    if (gains.front().first == 0.0)
        return aState.SkipWithError(("the results differ: " + gains.front().second).c_str());
    aState.counters["worst"] = gains.front().first;
    aState.counters["median"] = gains[gains.size() / 2].first;
    aState.SetLabel(gains.front().second);
}

// Runs while static variables are initialized, so the benchmarks are registered before `main`
// starts. The constant itself only gives the lambda a reason to run.
const bool gIsRegistered = [] {
    // These names must keep the order of `Operation`, and those below the order of `Overflows`,
    // because their positions are cast to the enumerations.
    const std::string operations[] = {"convert",    "add",           "sumRuns", "multiply",  "multiplyAccumulate",
                                      "dotProduct", "matrixProduct", "divide",  "reciprocal"};
    const std::string overflows[] = {"rareOverflows", "manyWithoutClient", "manyWithClient"};
    for (std::size_t kind = 0; kind < std::size(overflows); ++kind)
        for (std::size_t index = 0; index < std::size(operations); ++index)
            benchmark::RegisterBenchmark(("randomCalls/" + overflows[kind] + "/" + operations[index]).c_str(),
                                         randomCalls, Operation(index), Overflows(kind))
                ->Iterations(150);
    return true;
}();

} // namespace
