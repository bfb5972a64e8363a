/*
 * Checks products of fixed-point byte arrays: element by element, along a dimension, as matrices
 * and as dot products. Operation gives the differing calls one signature, so that tables and
 * sweeps can run them alike on a ByteOutput and two ByteInputs. The expected bytes come from
 * scalar calls made one at a time, from complex arithmetic in doubles, or from numbers worked by
 * hand. The block passed along decides what else can be seen: event counts, recorded log values,
 * diagnostics, or a client that stops the run. Recorded logs go through one shared data manager,
 * which RecordedBlock resets before and after use.
 */
#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/byteArrays.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "ownNames.h"

#include <ktplatform/dataManager.h>
#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <complex>
#include <functional>
#include <memory>
#include <random>
#include <string>

namespace {

using Lengths = std::vector<std::uint64_t>;
using Fat = fxpScalarOversized;
using Complex = fxpScalarOversizedComplex_tag;

// A step of 1, so a stored byte is the number itself and tabled products can be read directly, as
// long as they stay within -128 to 127.
const fxpDataTypeProp kByte = makeFixedPoint(true, 8);
// This set and kWrap differ in rounding as well as in overflow, so a sweep over both covers two
// modes of each. Rounding up shows in the expected numbers below: 7.5 steps are stored as 8.
constexpr fxpOperationChoices kSaturate = {FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE, 2};
constexpr fxpOperationChoices kWrap = {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 2};

// The variants of a call. The first three flags say which arrays are complex.
enum Flags { kFirst = 1, kSecond = 2, kOutput = 4, kScattered = 8, kAccumulates = 16 };

using Operation = std::function<tssvDiagnosticImpl*(fxpBlockProperties*, ByteOutput&, ByteInput const&,
                                                    ByteInput const&, fxpOperationChoices const&)>;
// Fits any function with the signature of fxpMultiply, which the accumulating, dot and matrix
// accumulating calls share. The function pointer is captured by value, so the returned Operation
// doesn't depend on this call's argument. Data and array descriptor are passed separately, which
// lets a test alter the descriptor before the run.
Operation ofTwo(decltype(&fxpMultiply) aRun)
{
    return [=](auto* aBlock, auto& aOut, auto& aFirst, auto& aSecond, auto& aChoices) {
        return aRun(aBlock, aOut.data(), &aOut.array, aFirst.data(), &aFirst.array, aSecond.data(), &aSecond.array,
                    &aChoices);
    };
}
// Needs its own wrapper because fxpMultiplyMatrix takes one more argument than the calls that
// ofTwo covers. With false, the result goes through the output's logging type before it is stored.
Operation matrixProduct(bool aStoresDirectly = true)
{
    return [=](auto* aBlock, auto& aOut, auto& aFirst, auto& aSecond, auto& aChoices) {
        return fxpMultiplyMatrix(aBlock, aOut.data(), &aOut.array, aFirst.data(), &aFirst.array, aSecond.data(),
                                 &aSecond.array, &aChoices, aStoresDirectly);
    };
}
// These two use the first input only.
Operation magSquared()
{
    return [](auto* aBlock, auto& aOut, auto& aIn, auto&, auto& aChoices) {
        return fxpMagSquared(aBlock, aOut.data(), &aOut.array, aIn.data(), &aIn.array, &aChoices);
    };
}
// The dimension counts from 0, and -1 multiplies all elements into one result. For -1 the order of
// the factors follows isRowMajor of the output array, which matters because each intermediate
// product is rounded.
Operation collapse(int aDimension)
{
    return [=](auto* aBlock, auto& aOut, auto& aIn, auto&, auto& aChoices) {
        return fxpMultiplyCollapse(aBlock, aOut.data(), &aOut.array, aIn.data(), &aIn.array, aDimension, &aChoices);
    };
}

// Shapes, roundings and overflows, compared with the scalar operations.

const fxpDataTypeProp kLeft = makeFixedPoint(true, 8, -4), kRight = makeFixedPoint(true, 8, -5),
                      kResult = makeFixedPoint(true, 7, -3);

// Computes the expected values with scalar calls in kResult. The inputs have steps of 1/16 and
// 1/32 and the result a step of 1/8 with 63 as its largest byte, so both rounding and overflow
// occur: bytes 100 and 100 mean 6.25 * 3.125 = 19.53, far above 63/8 = 7.875.
struct SingleValues {
    // Whatever the types of the factors, the product is in kResult. That is why add can take it
    // without a type, and why a chain must pass kResult for its running total.
    Fat multiply(Fat const& aFirst, fxpDataTypeProp const& aFirstType, Fat const& aSecond,
                 fxpDataTypeProp const& aSecondType)
    {
        Fat product = {};
        fhpFsoMultiply(&block, &product, &kResult, aFirst, &aFirstType, aSecond, &aSecondType, int(choices.rounding),
                       int(choices.overflow));
        return product;
    }
    // Both operands must already be in kResult. The total is taken by value, so the caller's
    // number stays as it was and only the returned one includes the part.
    Fat add(Fat aTotal, Fat const& aPart, bool aIsSubtracted = false)
    {
        (aIsSubtracted ? fhpFsoAccumNeg : fhpFsoAccumPos)(&block, &aTotal, &kResult, aPart, &kResult,
                                                          int(choices.rounding), int(choices.overflow));
        return aTotal;
    }
    // Makes just the scalar calls that the complexity of the inputs requires: four products and
    // two sums for two complex numbers, two products if one is complex, otherwise one. An
    // additional call could count another saturation or wrap in the block, and the comparison of
    // event counts would then fail.
    Complex multiply(Complex const& aFirst, fxpDataTypeProp const& aFirstType, bool aIsFirstComplex,
                     Complex const& aSecond, fxpDataTypeProp const& aSecondType, bool aIsSecondComplex)
    {
        const auto times = [&](Fat const& aLeft, Fat const& aRight) {
            return multiply(aLeft, aFirstType, aRight, aSecondType);
        };
        // The factors are a + bi and c + di, so the real part is ac - bd and the imaginary part ad
        // + bc.
        auto const& [a, b] = aFirst;
        auto const& [c, d] = aSecond;
        if (aIsFirstComplex && aIsSecondComplex)
            return {add(times(a, c), times(b, d), true), add(times(a, d), times(b, c))};
        // With one complex factor no sums are needed: the imaginary part is bc or ad alone, and
        // zero if both factors are real.
        return {times(a, c), aIsFirstComplex ? times(b, c) : aIsSecondComplex ? times(a, d) : Fat{}};
    }

    // Stays the first member, because SingleValues{aChoices} initializes by position and leaves
    // the block to its own initializer.
    fxpOperationChoices choices;
    // Gathers the events of the scalar calls, to be compared with those that the array call leaves
    // in its block. Use one SingleValues per array call, or the counts mix.
    TestBlock block = {};
};

/// Reads an element; an index beyond the end reads the last one.
Complex elementOf(Bytes const& aParts, std::size_t aElement, bool aIsComplex, fxpDataTypeProp const& aType)
{
    Complex value = {};
    const std::size_t size = aIsComplex ? 2 : 1, count = aParts.size() / size;
    // An empty array reads as zero. Returning here also keeps count - 1 below from wrapping
    // around.
    if (count == 0) return value;
    // For a complex array of 2 elements, element 2 is limited to index 1 and so starts at byte 2,
    // the real part of the last pair.
    std::int8_t const* const element = &aParts[std::min(aElement, count - 1) * size];
    fhpReformatThin2Fat(&value.fReal, &aType, element);
    if (aIsComplex) fhpReformatThin2Fat(&value.fImag, &aType, element + 1);
    return value;
}
// Only changes the container, so the value must already be in kResult. A real output drops the
// imaginary part, as the array calls are expected to do.
void store(Bytes& aParts, std::size_t aElement, bool aIsComplex, Complex const& aValue)
{
    std::int8_t* const element = &aParts[aElement * (aIsComplex ? 2 : 1)];
    fhpReformatFat2Thin(element, &aValue.fReal, &kResult);
    if (aIsComplex) fhpReformatFat2Thin(element + 1, &aValue.fImag, &kResult);
}

// Runs one product, plain or accumulating, and the squared magnitude of the same first input, then
// compares bytes and event counts with scalar calls. The output has three elements whatever the
// counts of the inputs, so an input may be empty, too short, fitting or too long.
void checkElements(std::size_t aFirstCount, std::size_t aSecondCount, int aFlags, fxpOperationChoices const& aChoices)
{
    const bool isFirstComplex = aFlags & kFirst, isSecondComplex = aFlags & kSecond, isOutComplex = aFlags & kOutput,
               isScattered = aFlags & kScattered, accumulates = aFlags & kAccumulates;
    const Bytes firsts = randomParts(aFirstCount * (isFirstComplex ? 2 : 1), -100, 100),
                seconds = randomParts(aSecondCount * (isSecondComplex ? 2 : 1), -100, 100);
    // Random former contents give the accumulation something to add to, and show in the plain
    // product whether an element was left unwritten.
    Bytes expected = randomParts(isOutComplex ? 6 : 3, -60, 60);
    const ByteInput first(kLeft, {aFirstCount}, firsts, isFirstComplex, isScattered),
        second(kRight, {aSecondCount}, seconds, isSecondComplex, isScattered);
    // The copy is made before either call, so both start from the same former contents.
    ByteOutput output(kResult, expected, isOutComplex), squares = output;
    // Many combinations break the checks on size or complexity. A lenient block lets the call go
    // on and compute, where a strict one would end it with a diagnostic.
    LenientBlock block, squareBlock;

    // Two separate sets of scalar calls, because the events of the product and of the squares are
    // compared with different blocks.
    SingleValues single{aChoices}, singleSquare{aChoices};
    Bytes expectedSquares = expected;
    for (std::size_t element = 0; element < 3; ++element) {
        const Complex left = elementOf(firsts, element, isFirstComplex, kLeft);
        Complex value = single.multiply(left, kLeft, isFirstComplex,
                                        elementOf(seconds, element, isSecondComplex, kRight), kRight, isSecondComplex);
        if (accumulates) {
            // Has to be read before store overwrites this element of expected further down.
            const Complex former = elementOf(expected, element, isOutComplex, kResult);
            value.fReal = single.add(former.fReal, value.fReal);
            // The imaginary part is accumulated only if the output has one and an input
            // contributes to it. Otherwise no scalar addition is made, since it could add an event
            // that the array call doesn't have.
            value.fImag = isOutComplex && (isFirstComplex || isSecondComplex) ? single.add(former.fImag, value.fImag)
                                                                              : former.fImag;
        }
        store(expected, element, isOutComplex, value);

        Fat square = singleSquare.multiply(left.fReal, kLeft, left.fReal, kLeft);
        // The square is re * re + im * im, with each product rounded to kResult before the sum.
        // Real inputs skip the sum.
        if (isFirstComplex)
            square = singleSquare.add(square, singleSquare.multiply(left.fImag, kLeft, left.fImag, kLeft));
        // A squared magnitude is real, so a complex output gets zero as its imaginary part.
        store(expectedSquares, element, isOutComplex, {square, {}});
    }
    const Operation run = ofTwo(accumulates ? fxpMultiplyAccum : fxpMultiply);
    EXPECT_EQ(run(&block, output, first, second, aChoices), nullptr);
    EXPECT_EQ(output.parts(), expected);
    // Equal bytes alone wouldn't show an overflow that was counted twice or not at all.
    EXPECT_EQ(takeEventCounts(block), takeEventCounts(single.block));
    EXPECT_EQ(magSquared()(&squareBlock, squares, first, second, aChoices), nullptr);
    EXPECT_EQ(squares.parts(), expectedSquares);
    EXPECT_EQ(takeEventCounts(squareBlock), takeEventCounts(singleSquare.block));
}

TEST(ElementProducts, AgreeWithSingleValuesForInputsOfAnyShape)
{
    // The outputs have three elements, so the counts cover empty inputs, single values that are
    // repeated, short inputs, exact fits and surplus elements.
    for (const std::size_t firstCount : {0, 1, 2, 3, 4})
        for (const std::size_t secondCount : {0, 1, 2, 3, 4})
            for (int flags = 0; flags < 32; ++flags)
                for (fxpOperationChoices const& choices : {kSaturate, kWrap}) {
                    checkElements(firstCount, secondCount, flags, choices);
                    // The helper only uses EXPECT, so the failure is turned into a stop here,
                    // where the combination that caused it can be named.
                    ASSERT_FALSE(HasFailure()) << firstCount << " by " << secondCount << " elements, flags " << flags
                                               << ", overflow " << choices.overflow;
                }
}

// These outputs are long enough for the block loops, which must leave them to the element loop.
TEST(ElementProducts, RepeatTheLastElementOfAShortInputAndKeepTheOutputsSpacing)
{
    constexpr std::size_t kCount = 40;
    // The first case has a short input and dense outputs, the second a full input with a gap byte
    // after each output.
    for (const auto& [firstCount, spacing] : {std::pair<std::size_t, std::size_t>{3, 1}, {kCount, 2}}) {
        // Products of factors up to 10 reach 100 at most and fit in a byte, so the plain
        // multiplication of the expected values needs no saturation.
        const Bytes firsts = randomParts(firstCount, -10, 10), seconds = randomParts(kCount, -10, 10);
        const ByteInput first(kByte, {firstCount}, firsts), second(kByte, {kCount}, seconds);
        // The gaps must still hold 111 afterwards, which shows that nothing was written between
        // the outputs.
        Bytes expected(kCount * spacing, 111);
        ByteOutput output(kByte, expected);
        // The output was built from all its bytes, 80 in the spaced case, so its element count and
        // spacing have to be set to describe 40 elements.
        output.array.numElements = output.array.width = kCount;
        output.array.elementSize = std::uint32_t(spacing);
        for (std::size_t index = 0; index < kCount; ++index)
            expected[index * spacing] = std::int8_t(firsts[std::min(index, firstCount - 1)] * seconds[index]);

        EXPECT_EQ(ofTwo(fxpMultiply)(nullptr, output, first, second, kSaturate), nullptr);
        EXPECT_EQ(output.parts(), expected) << firstCount << " elements, outputs " << spacing << " bytes apart";
    }
}

TEST(ProductCollapse, MultipliesOneAfterTheOtherAsSingleValues)
{
    // Elements are numbered in column-major order. For lengths 2 and 3, row r and column c is
    // element r + 2c, so dimension 0 takes neighbours such as 2 and 3, while dimension 1 takes
    // steps of 2, such as 1, 3 and 5. Row-major order changes only the runs over all elements,
    // here to 0, 2, 4, 1, 3, 5.
    struct {
        Lengths lengths;
        int dimension;
        bool isRowMajor;
        std::vector<std::vector<std::size_t>> runs; ///< which elements go into each output element
    } const rows[] = {
        {{2, 3}, 0, true, {{0, 1}, {2, 3}, {4, 5}}},
        {{2, 3}, 1, true, {{0, 2, 4}, {1, 3, 5}}},
        {{2, 3}, -1, false, {{0, 1, 2, 3, 4, 5}}},
        {{2, 3}, -1, true, {{0, 2, 4, 1, 3, 5}}},
        {{2, 2, 2}, 1, false, {{0, 2}, {1, 3}, {4, 6}, {5, 7}}},
        {{0, 2}, 0, false, {{}, {}}},
        {{0}, -1, false, {{}}},
    };
    for (auto const& [lengths, dimension, isRowMajor, runs] : rows)
        for (const int tooMany : {-1, 0, 1})
            for (int flags = 0; flags < 16; ++flags)
                for (fxpOperationChoices const& choices : {kSaturate, kWrap}) {
                    const bool isComplex = flags & kFirst, isOutComplex = flags & kOutput,
                               isScattered = flags & kScattered;
                    const bool isExpanded = flags & kSecond; // here the flag makes the input an expanded scalar
                    const std::size_t size = isComplex ? 2 : 1, outSize = isOutComplex ? 2 : 1;
                    // A discontiguous input is never read in row-major order.
                    if (isRowMajor && isScattered && dimension < 0) continue;
                    std::size_t count = 1;
                    for (const std::uint64_t length : lengths) count *= length;
                    // An expanded scalar stores one element for all positions, which doesn't go
                    // together with a shape that has none.
                    if (count == 0 && isExpanded) continue;

                    // An expanded input needs no special case in the expected values: elementOf
                    // reads the last element for an index beyond the end, which here is the only
                    // one.
                    const Bytes parts = randomParts((isExpanded ? 1 : count) * size, -50, 50);
                    // The output has one element fewer than there are runs, as many, or one more.
                    // For -1 the converted number wraps around in the addition and gives the right
                    // sum, such as 3 - 1 = 2.
                    Bytes expected = randomParts((runs.size() + std::size_t(tooMany)) * outSize, -60, 60);
                    const ByteInput input(kLeft, lengths, parts, isComplex, isScattered);
                    ByteOutput output(kResult, expected, isOutComplex);
                    output.array.isRowMajor = isRowMajor;
                    LenientBlock block;
                    EXPECT_EQ(collapse(dimension)(&block, output, input, input, choices), nullptr);

                    SingleValues single{choices};
                    // Runs without an output element are dropped, and a surplus output element
                    // keeps its former random value.
                    for (std::size_t run = 0; run < std::min(runs.size(), expected.size() / outSize); ++run) {
                        Complex total = {};
                        for (std::size_t index = 0; index < runs[run].size(); ++index) {
                            const Complex factor = elementOf(parts, runs[run][index], isComplex, kLeft);
                            // The first factor is taken unconverted, so the second step multiplies
                            // two numbers in kLeft and later ones a total in kResult by one in
                            // kLeft. An empty run leaves zero. No run in the table has a single
                            // element, which would need a conversion to kResult; the next test
                            // covers that.
                            total = index == 0 ? factor
                                               : single.multiply(total, index == 1 ? kLeft : kResult, isComplex, factor,
                                                                 kLeft, isComplex);
                        }
                        store(expected, run, isOutComplex, total);
                    }
                    ASSERT_EQ(output.parts(), expected)
                        << testing::PrintToString(lengths) << " along " << dimension << " into " << tooMany
                        << " too many, flags " << flags << ", overflow " << choices.overflow;
                    ASSERT_EQ(takeEventCounts(block), takeEventCounts(single.block));
                }
}

TEST(ProductCollapse, ConvertsASingleFactor)
{
    // The inputs have steps of 1/16 and the outputs of 1/8, so bytes are halved: 20 means 1.25 and
    // becomes 10. 127 would give 63.5, which rounds up to 64 and saturates at 63.
    const ByteInput one(kLeft, {1}, {20, -36}, true), row(kLeft, {1, 3}, {20, 36, 127});
    ByteOutput output(kResult, {5, 5}, true), outputs(kResult, {5, 5, 5}), helped(kResult, {5, 5}, true);
    EXPECT_EQ(collapse(-1)(nullptr, output, one, one, kSaturate), nullptr);
    EXPECT_EQ(output.parts(), Bytes({10, -18}));
    // Dimension 0 has length 1, so each output element is made from one factor and nothing is
    // multiplied.
    EXPECT_EQ(collapse(0)(nullptr, outputs, row, row, kSaturate), nullptr);
    EXPECT_EQ(outputs.parts(), Bytes({10, 18, 63}));
    ByteOutput beyond(kResult, {5, 5, 5});
    EXPECT_EQ(collapse(100000000)(nullptr, beyond, row, row, kSaturate), nullptr);
    EXPECT_EQ(beyond.parts(), Bytes({10, 18, 63})) << "a missing dimension is 1";

    // Writes to the same output on each call, so what one call leaves is the former content of the
    // next.
    const auto help = [&](ByteInput const& aIn, unsigned long aSpacing, unsigned long aCount) {
        EXPECT_EQ(fxpMultiplyCollapseHelper(nullptr, helped.data(), &helped.array, aIn.data(), &aIn.array, aSpacing,
                                            aCount, &kSaturate),
                  nullptr);
        return helped.parts();
    };
    EXPECT_EQ(help(one, 1, 1), Bytes({10, -18}));
    // A real factor into a complex output clears the imaginary part that the call before left at
    // -18.
    EXPECT_EQ(help(row, 1, 1), Bytes({10, 0}));
    // Spacing 2 and count 2 take elements 0 and 2. The product 9.92 exceeds 7.875 and saturates.
    EXPECT_EQ(help(row, 2, 2), Bytes({63, 0})); // 1.25 * 7.9375
    // A run without factors gives zero, not one.
    EXPECT_EQ(help(row, 1, 0), Bytes({0, 0}));
    helped.array.numElements = 0;
    EXPECT_EQ(help(row, 1, 3), Bytes({0, 0})) << "no element to write";
}

// Sums of products, compared with complex arithmetic.

using Numbers = std::vector<std::complex<double>>;

// Reads the bytes as whole numbers, which suits kByte with its step of 1. Complex input must have
// an even number of bytes, a real part before each imaginary one.
Numbers numbersOf(Bytes const& aParts, bool aIsComplex)
{
    Numbers numbers;
    for (std::size_t part = 0; part < aParts.size(); part += aIsComplex ? 2 : 1)
        numbers.emplace_back(aParts[part], aIsComplex ? aParts[part + 1] : 0);
    return numbers;
}
// The numbers must be whole and fit in a byte, since the cast neither rounds nor saturates. The
// tests here ensure it by keeping the factors within -3 to 3.
Bytes partsOf(Numbers const& aNumbers, bool aIsComplex)
{
    Bytes parts;
    for (std::complex<double> const& number : aNumbers) {
        parts.push_back(std::int8_t(number.real()));
        if (aIsComplex) parts.push_back(std::int8_t(number.imag()));
    }
    return parts;
}

// Compares with sums in doubles, which are exact here. With at most 3 complex products per element
// plus the former value, a part reaches no more than 3 * (9 + 9) + 3 = 57, so nothing saturates or
// is rounded.
void checkMatrices(std::size_t aRows, std::size_t aInner, std::size_t aColumns, int aFlags)
{
    const bool isFirstComplex = aFlags & kFirst, isSecondComplex = aFlags & kSecond, isOutComplex = aFlags & kOutput,
               accumulates = aFlags & kAccumulates;
    const Bytes firsts = randomParts(aRows * aInner * (isFirstComplex ? 2 : 1), -3, 3),
                seconds = randomParts(aInner * aColumns * (isSecondComplex ? 2 : 1), -3, 3),
                former = randomParts(aRows * aColumns * (isOutComplex ? 2 : 1), -3, 3);
    const Numbers a = numbersOf(firsts, isFirstComplex), b = numbersOf(seconds, isSecondComplex);
    Numbers expected = numbersOf(former, isOutComplex);
    for (std::size_t row = 0; row < aRows; ++row)
        for (std::size_t column = 0; column < aColumns; ++column) {
            // Matrices are stored column by column. In a product of 2x3 by 3x2, the result in row
            // 1 and column 1 is element 1 + 1 * 2 = 3.
            std::complex<double>& sum = expected[row + column * aRows];
            // Without accumulation the sum starts from zero, so an inner length of 0 must yield a
            // matrix of zeros. With it, the former contents remain.
            if (!accumulates) sum = 0.0;
            for (std::size_t k = 0; k < aInner; ++k) sum += a[row + k * aRows] * b[k + column * aInner];
        }

    ByteInput first(kByte, {aRows, aInner}, firsts, isFirstComplex),
        second(kByte, {aInner, aColumns}, seconds, isSecondComplex);
    ByteOutput output(kByte, former, isOutComplex);
    // Rows and columns are set apart from the lengths given to the constructors, and must agree
    // with them.
    std::tie(first.array.numRows, first.array.numColumns) = std::pair(aRows, aInner);
    std::tie(second.array.numRows, second.array.numColumns) = std::pair(aInner, aColumns);
    std::tie(output.array.numRows, output.array.numColumns) = std::pair(aRows, aColumns);
    const Operation run = accumulates ? ofTwo(fxpMultiplyMatrixAccum) : matrixProduct();
    EXPECT_EQ(run(nullptr, output, first, second, kSaturate), nullptr);
    EXPECT_EQ(output.parts(), partsOf(expected, isOutComplex));
}

TEST(MatrixProduct, AgreesWithComplexNumbers)
{
    for (const std::size_t rows : {0, 1, 2, 3})
        for (const std::size_t inner : {0, 1, 2, 3})
            for (const std::size_t columns : {0, 1, 2})
                for (int flags = 0; flags < 32; ++flags) {
                    // Matrix products compute nothing from discontiguous inputs, so there would be
                    // no result to compare. A later test covers that case.
                    if ((flags & kScattered) != 0) continue;
                    checkMatrices(rows, inner, columns, flags);
                    ASSERT_FALSE(HasFailure())
                        << rows << "x" << inner << " by " << inner << "x" << columns << ", flags " << flags;
                }
}

TEST(MatrixProduct, IsCastIntoTheLoggingTypeOnRequest)
{
    // A step of 2, so the same number has half the bits in this type.
    const fxpDataTypeProp doubled = makeFixedPoint(true, 8, 1);
    const ByteInput first(kByte, {1}, {3, 2}, true), second(kByte, {1}, {5});
    for (const bool storesDirectly : {false, true}) {
        ByteOutput output(kByte, {9, 9}, true);
        output.array.loggingDataType = &doubled;
        EXPECT_EQ(matrixProduct(storesDirectly)(nullptr, output, first, second, kSaturate), nullptr);
        // The product is (3 + 2i) * 5 = 15 + 10i. Through the logging type, 15 / 2 = 7.5 rounds up
        // to 8 and 10 / 2 gives 5, and those bits are what the output then holds.
        EXPECT_EQ(output.parts(), storesDirectly ? Bytes({15, 10}) : Bytes({8, 5}));
    }
}

TEST(ComplexProduct, LogsItsPartialProductsAndSums)
{
    const fxpDataTypeProp halves = makeFixedPoint(true, 8, -1);
    // With the step of 1/2, the bits 8 and -3 mean 4 and -1.5. The product (2 + 3i) * (4 - 1.5i)
    // is 8 + 4.5 + (-3 + 12)i = 12.5 + 9i.
    const Complex first = {fat(kByte, 2), fat(kByte, 3)}, second = {fat(halves, 8), fat(halves, -3)}; // 4 - 1.5i
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    Complex product;
    std::vector<double> logged;
    EXPECT_EQ(fhpFsoMultiplyComplex_LogMinMax(&block, &product, &halves, first, &kByte, second, &halves, FXP_ROUND_NEAR,
                                              FXP_OVERFLOW_SATURATE, &logged),
              nullptr);
    EXPECT_EQ(fhpConvertFat2RwvDbl(&product.fReal, &halves), 12.5);
    EXPECT_EQ(fhpConvertFat2RwvDbl(&product.fImag, &halves), 9.0);
    // Sorted so that the test doesn't depend on the order of logging. The values are the four
    // partial products 8, -4.5, -3 and 12, and the two sums 12.5 and 9.
    std::ranges::sort(logged);
    EXPECT_EQ(logged, (std::vector{-4.5, -3.0, 8.0, 9.0, 12.0, 12.5}));
}

TEST(DotProduct, AgreesWithComplexNumbers)
{
    for (const std::size_t firstCount : {0, 1, 2, 3})
        for (const std::size_t secondCount : {0, 1, 2, 3})
            for (const std::size_t outCount : {0, 1, 2})
                for (int flags = 0; flags < 16; ++flags) {
                    const bool isFirstComplex = flags & kFirst, isSecondComplex = flags & kSecond,
                               isOutComplex = flags & kOutput, isScattered = flags & kScattered;
                    const Bytes firsts = randomParts(firstCount * (isFirstComplex ? 2 : 1), -3, 3),
                                seconds = randomParts(secondCount * (isSecondComplex ? 2 : 1), -3, 3);
                    Numbers a = numbersOf(firsts, isFirstComplex), b = numbersOf(seconds, isSecondComplex);
                    // The longer input sets the number of products. The shorter one repeats its
                    // last element, or counts as zero if it is empty.
                    const std::size_t count = std::max(firstCount, secondCount);
                    a.resize(count, a.empty() ? 0.0 : a.back());
                    b.resize(count, b.empty() ? 0.0 : b.back());
                    // Only the first output element receives the sum; others must keep their 9.
                    // With two empty inputs the first becomes zero.
                    Numbers expected(outCount, 9.0);
                    if (outCount != 0) expected[0] = 0.0;
                    // The first input is conjugated: 1 + 2i and 3 + 4i give 11 - 2i, not -5 + 10i.
                    for (std::size_t k = 0; k < count && outCount != 0; ++k) expected[0] += std::conj(a[k]) * b[k];

                    const ByteInput first(kByte, {firstCount}, firsts, isFirstComplex, isScattered),
                        second(kByte, {secondCount}, seconds, isSecondComplex, isScattered);
                    ByteOutput output(kByte, partsOf(Numbers(outCount, 9.0), isOutComplex), isOutComplex);
                    EXPECT_EQ(ofTwo(fxpDotProduct)(nullptr, output, first, second, kSaturate), nullptr);
                    ASSERT_EQ(output.parts(), partsOf(expected, isOutComplex))
                        << firstCount << " by " << secondCount << " elements into " << outCount << ", flags " << flags;
                }
}

// Logging and reports.

/// Makes the data manager record all logged values in order.
struct RecordedBlock : LenientBlock {
    RecordedBlock()
    {
        // The manager is one instance for the whole process, so values of earlier tests are
        // cleared before this block registers its log entry. The destructor clears it again for
        // later tests.
        manager.reset();
        fxpLogStruct_Init(this, 0, true);
    }
    ~RecordedBlock() { manager.reset(); }
    // Reads entry 0, the same number that the constructor passes to fxpLogStruct_Init, so the two
    // must change together.
    std::vector<double> logged() const { return manager.entry(0).values; }

    IRInstrumentation::DataManager& manager = IRInstrumentation::DataManager::getInstance();
};

TEST(ProductArrays, LogEachStep)
{
    // The logging type has a bias, so the same bits read 1000 higher in it.
    const fxpDataTypeProp logging = makeFixedPoint(true, 8, 0, 1.0, 1000.0);
    const Operation multiply = ofTwo(fxpMultiply), accumulate = ofTwo(fxpMultiplyAccum), dot = ofTwo(fxpDotProduct),
                    accumulateMatrix = ofTwo(fxpMultiplyMatrixAccum);
    // For fully complex rows. There, the partial products 3, 8, 4 and 6 and their sums -5 and 10
    // are mostly logged without the bias of 1000, while the dot product logs its steps with it.
    constexpr int kAll = kFirst | kSecond | kOutput;
    struct {
        char const* name;
        Operation run;
        int flags;
        Bytes first, second, stored; ///< the output holds 10, or 10 + 20i
        // Order and repetitions count. In the real dot product of {1, 2} and {3, 4}, 1003 and 1008
        // are the two products and 1011 is their sum. With a real output, an imaginary part can be
        // logged although it isn't stored, as 1004 in the row that loses it.
        std::vector<double> logged;
    } const rows[] = {
        {"real product", multiply, 0, {1}, {3}, {3}, {1003}},
        {"with a zero", multiply, kOutput, {1}, {3}, {3, 0}, {1000, 1003}},
        {"first complex", multiply, kFirst | kOutput, {1, 2}, {3}, {3, 6}, {1003, 1006}},
        {"second complex", multiply, kSecond | kOutput, {1}, {3, 4}, {3, 4}, {1003, 1004}},
        {"complex product", multiply, kAll, {1, 2}, {3, 4}, {-5, 10}, {3, 8, -5, 4, 6, 10}},
        {"real accumulation", accumulate, kOutput, {1}, {3}, {13, 20}, {1003, 1013}},
        {"complex accumulation", accumulate, kAll, {1, 2}, {3, 4}, {5, 30}, {3, 8, -5, 4, 6, 10, 1005, 1030}},
        {"lost imaginary part", accumulate, kSecond, {1}, {3, 4}, {13}, {1003, 1004, 1013}},
        {"real dot product", dot, kOutput, {1, 2}, {3, 4}, {11, 0}, {1000, 1003, 1008, 1011}},
        {"second of dot complex", dot, kSecond | kOutput, {2}, {3, 4}, {6, 8}, {1006, 1008}},
        {"first of dot complex", dot, kFirst | kOutput, {1, 2}, {3}, {3, -6}, {1003, 1000, 1000, 994}},
        {"complex dot product",
         dot,
         kAll,
         {1, 2, 2, 1},
         {3, 4, 1, 1},
         {14, -1},
         {1003, 1003, 1011, 1004, 1004, 998, 1002, 1002, 1003, 1002, 1002, 1001, 1014, 999}},
        {"squared magnitude", magSquared(), kFirst | kOutput, {3, 4}, {}, {25, 0}, {1000, 9, 16, 25}},
        {"real chain", collapse(-1), kOutput, {2, 3}, {}, {6, 0}, {1000}},
        {"complex chain", collapse(-1), kFirst | kOutput, {1, 2, 3, 4}, {}, {-5, 10}, {3, 8, -5, 4, 6, 10}},
        // The matrix product collects its products, and logs them last.
        {"real matrix product", matrixProduct(), kOutput, {1, 2}, {3, 4}, {11, 0}, {1000, 1003, 1011, 1003, 1008}},
        {"complex matrix product",
         matrixProduct(),
         kAll,
         {1, 2},
         {3, 4},
         {-5, 10},
         {1000, 995, 1010, 3, 8, -5, 4, 6, 10}},
        {"real matrix accumulation", accumulateMatrix, kOutput, {1, 2}, {3, 4}, {21, 20}, {1003, 1013, 1008, 1021}},
        {"complex matrix accumulation",
         accumulateMatrix,
         kAll,
         {1, 2},
         {3, 4},
         {5, 30},
         {3, 8, -5, 4, 6, 10, 1005, 1030}},
    };
    for (auto const& [name, run, flags, firsts, seconds, stored, logged] : rows) {
        const bool isFirstComplex = flags & kFirst, isSecondComplex = flags & kSecond, isOutComplex = flags & kOutput;
        ByteInput first(kByte, {firsts.size() / (isFirstComplex ? 2 : 1)}, firsts, isFirstComplex),
            second(kByte, {seconds.size() / (isSecondComplex ? 2 : 1)}, seconds, isSecondComplex);
        // Makes the inputs a row and a column for the matrix calls, so {1, 2} by {3, 4} has the
        // single result 3 + 8 = 11.
        first.array.numColumns = first.array.numElements;
        second.array.numRows = second.array.numElements;
        ByteOutput output(kByte, isOutComplex ? Bytes{10, 20} : Bytes{10}, isOutComplex);
        output.array.loggingDataType = &logging;
        RecordedBlock recorded;
        EXPECT_EQ(run(&recorded, output, first, second, kSaturate), nullptr);
        EXPECT_EQ(output.parts(), stored) << name;
        EXPECT_EQ(recorded.logged(), logged) << name;
    }
}

TEST(ProductArrays, TellOfFailedChecksInOrder)
{
    // The ids are the name of the function followed by one of these endings. The collapse is an
    // exception in the table: its first id carries the name of a sum.
    const std::string bias = "_notyetconfiguredhandleoutputsnonzerobias",
                      complexity = "_outputbecomplexifeitherinputcomplex",
                      size = "_nonscalarinputsbethesamesizeastheoutput", dimensions = "_dimensionsdonotagree",
                      scattered = "_inputsarenotallowedbediscontiguous";
    const fxpDataTypeProp biased = makeFixedPoint(true, 8, 0, 1.0, 1.0);
    struct {
        Operation run;
        // In the order of the checks, since a strict block reports just the first of them.
        std::vector<std::string> ids;
        // Tells whether a lenient block gets a result despite the failed checks. The matrix calls
        // leave the output alone even then.
        bool goesOn = true;
    } const rows[] = {
        {ofTwo(fxpMultiply), {"fxpMultiply" + size, "fxpMultiply" + complexity}},
        {ofTwo(fxpMultiplyAccum),
         {"fxpMultiplyAccum" + bias, "fxpMultiplyAccum" + size, "fxpMultiplyAccum" + complexity}},
        {ofTwo(fxpDotProduct),
         {"fxpDotProduct_outputbescalar", "fxpDotProduct_nonscalarinputsbethesamesize", "fxpDotProduct" + complexity}},
        {magSquared(), {"fxpMagSquared" + size}},
        {collapse(-1), {"fxpSumPosCollapse_outputbescalar", "fxpMultiplyCollapse_outputbecomplexifinputcomplex"}},
        {matrixProduct(),
         {"fxpMultiplyMatrix" + dimensions, "fxpMultiplyMatrix" + complexity, "fxpMultiplyMatrix" + scattered},
         false},
        {ofTwo(fxpMultiplyMatrixAccum),
         {"fxpMultiplyMatrixAccum" + bias, "fxpMultiplyMatrixAccum" + dimensions, "fxpMultiplyMatrixAccum" + complexity,
          "fxpMultiplyMatrixAccum" + scattered},
         false},
    };
    // The inputs are chosen to fail many checks at once: this one is complex, biased and
    // discontiguous with 2 elements, the other has 4, and the real output has 3.
    const ByteInput first(biased, {2}, {1, 2, 3, 4}, true, true);
    ByteInput second(biased, {4}, {1, 2, 3, 4});
    second.array.numRows = 4;
    for (auto const& [run, ids, goesOn] : rows) {
        LenientBlock lenient;
        TestBlock strict;
        // The copy is for the strict run, which must not see what the lenient one has written.
        ByteOutput output(biased, {5, 5, 5}), untouched = output;
        std::vector<std::string> heard;
        const DiagnosticRecorder recorder;
        EXPECT_EQ(run(&lenient, output, first, second, kSaturate), nullptr);
        // The messages are collected before the strict run, so that only those of the lenient one
        // are compared.
        for (resource_core::BaseMsgID const& message : recorder.messages()) heard.push_back(message.fId);
        EXPECT_EQ(heard, ids);
        EXPECT_EQ(output.parts() != Bytes({5, 5, 5}), goesOn) << ids.front();

        const Diagnostic diagnostic(run(&strict, untouched, first, second, kSaturate));
        ASSERT_NE(diagnostic, nullptr);
        EXPECT_EQ(diagnostic->fMessage.fId, ids.front());
        // The strict call fails before it writes its first element.
        EXPECT_EQ(untouched.parts(), Bytes({5, 5, 5}));
    }
}

TEST(MatrixProduct, ComputesNothingFromMatricesThatItCantRead)
{
    // The cases in turn: a first matrix with too few columns, one with too many, a result with two
    // rows, a result with two columns, and fitting but discontiguous matrices. The output has one
    // element, so the third and fourth results don't fit.
    struct {
        std::uint64_t rows, inner, otherInner, columns;
        bool isScattered;
    } const rows[] = {
        {1, 2, 3, 1, false}, {1, 3, 2, 1, false}, {2, 1, 1, 1, false}, {1, 1, 1, 2, false}, {1, 2, 2, 1, true}};
    for (auto const& [rowCount, inner, otherInner, columns, isScattered] : rows)
        for (Operation const& run : {matrixProduct(), ofTwo(fxpMultiplyMatrixAccum)}) {
            ByteInput first(kByte, {rowCount, inner}, Bytes(rowCount * inner, 1), false, isScattered),
                second(kByte, {otherInner, columns}, Bytes(otherInner * columns, 1), false, isScattered);
            std::tie(first.array.numRows, first.array.numColumns) = std::pair(rowCount, inner);
            std::tie(second.array.numRows, second.array.numColumns) = std::pair(otherInner, columns);
            ByteOutput output(kByte, {5});
            // Without a block, the call returns no diagnostic even though it computes nothing.
            EXPECT_EQ(run(nullptr, output, first, second, kSaturate), nullptr);
            // The matrices hold ones, so a computed element would be a small count, or 5 plus that
            // count when accumulating. A remaining 5 means that nothing was written.
            EXPECT_EQ(output.parts(), Bytes{5}) << rowCount << "x" << inner << " by " << otherInner << "x" << columns;
        }
}

TEST(ProductArrays, StopAtTheElementThatTheClientMinds)
{
    // In these rows one step exceeds 127 and saturates, mostly at the second element: 100 * 2 =
    // 200 or 50 + 100 = 150. Elements finished before it are stored, that one and those after it
    // keep their former values. The dot product has a single output, which stays at 5.
    struct {
        char const* name;
        Operation run;
        int flags;
        Bytes first, second, former, stored;
    } const rows[] = {
        {"products", ofTwo(fxpMultiply), 0, {2, 100, 1}, {3, 2, 1}, {5, 5, 5}, {6, 5, 5}},
        {"accumulation", ofTwo(fxpMultiplyAccum), 0, {2, 100, 1}, {3, 1, 1}, {5, 50, 5}, {11, 50, 5}},
        // The real part has been written by then.
        {"complex accumulation", ofTwo(fxpMultiplyAccum), kSecond | kOutput, {1}, {3, 100}, {5, 50}, {8, 50}},
        {"dot product", ofTwo(fxpDotProduct), 0, {2, 100, 1}, {3, 2, 1}, {5}, {5}},
        {"squares", magSquared(), kFirst | kOutput, {3, 4, 9, 9, 1, 1}, {}, {5, 5, 5, 5, 5, 5}, {25, 0, 5, 5, 5, 5}},
        {"chains", collapse(1), 0, {2, 100, 1, 3, 2, 1}, {}, {5, 5, 5}, {6, 5, 5}},
        {"matrix product", matrixProduct(), 0, {2, 100, 1}, {3}, {5, 5, 5}, {6, 5, 5}},
        {"matrix accumulation", ofTwo(fxpMultiplyMatrixAccum), 0, {2, 100, 1}, {1}, {5, 50, 5}, {7, 50, 5}},
    };
    // Whether or not the client holds, the call must stop at the same element. Only the returned
    // diagnostic differs: there is none if it holds.
    for (auto const& [name, run, flags, firsts, seconds, former, stored] : rows)
        for (const bool holds : {false, true}) {
            const bool isFirstComplex = flags & kFirst, isSecondComplex = flags & kSecond;
            // For the chains the lengths are 3 and 2, so dimension 1 pairs elements 0 and 3, 1 and
            // 4, 2 and 5: 2 * 3 = 6 is stored, and 100 * 2 saturates.
            ByteInput first(kByte, {3, firsts.size() / 3}, firsts, isFirstComplex),
                second(kByte, {seconds.size() / (isSecondComplex ? 2 : 1)}, seconds, isSecondComplex);
            first.array.numRows = 3;
            ByteOutput output(kByte, former, flags & kOutput);
            // Three rows in the first input and in the output make the matrix calls yield three
            // results, so that there is one before and one after the saturating element.
            output.array.numRows = 3;
            fxpBlockProperties block;
            block.setFxpClientProp(new StoppingClient(holds));
            const Diagnostic diagnostic(run(&block, output, first, second, kSaturate));
            EXPECT_EQ(diagnostic == nullptr, holds) << name;
            EXPECT_EQ(output.parts(), stored) << name;
            // The saturation that stopped the call is still counted, and just once.
            EXPECT_EQ(block.getFxpClientProp()->getFxpLogs()->saturations, 1u) << name;
        }
}

} // namespace
