/*
 * Computes full-precision types for sums, products and matrix products and compares them with
 * expected text or with brute-force results. Helpers narrow a signal's range, exactSum and its
 * siblings turn the signals into a type with an optional range, and summaryOf writes that as text.
 * Where the ends can't be relied on, the range is missing and the word length comes from the input
 * types. Tests that go through limitAndOverride see the type after the 128-bit limit, where one
 * that is too short is also replaced. The last three tests draw random inputs from fixed seeds.
 */
#include "UnifiedDatatypeRules/FullPrecisionUtilities.h"

#include "Range/rangeEnds.h"
#include "UnifiedDatatypeRules/ruleInputs.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/Range/FixptRangeUtilities.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleFullPrecisionFactory.h>

#include <boost/multiprecision/cpp_int.hpp>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <random>
#include <sstream>

using namespace RuleTest;
using namespace DatatypeRules::FullPrecisionUtilities;

namespace {

Signal within(double aMin, double aMax, Signal aInput)
{
    aInput.setRange(aMin, aMax);
    return aInput;
}

// Takes the ends as stored integers, since a double can't tell 2^127 + 5 from 2^127. A negative
// end is passed as its two's complement bits: k2To127 in an s128 is the lowest value, -2^127.
Signal withStored(Uint128 aMin, Uint128 aMax, Signal aInput)
{
    fxpScalarOversized min, max;
    storeBits(min, *aInput.DataType(), aMin);
    storeBits(max, *aInput.DataType(), aMax);
    aInput.setRange(FixptRange({*aInput.DataType(), min}, {*aInput.DataType(), max}));
    return aInput;
}

Signal complex(Signal aInput)
{
    aInput.setIsComplex(true);
    return aInput;
}

// aAddends counts the elements of a lone input. With two inputs it has no effect: two u8 and 1000
// addends still give u9.
SigTypeAndRange exactSum(std::vector<Signal> const& aInputs, unsigned long aAddends = 1)
{
    return getFullPrecisionType_Sum(*attributesOf(aInputs, asic()), aAddends);
}

// Turning needsReorder off keeps the inputs in their given order, so a leading divisor is inverted
// and rounded before anything is multiplied. aWidth is the number of elements of a lone input that
// are multiplied together.
SigTypeAndRange exactProduct(std::vector<Signal> const& aInputs, unsigned long aWidth = 1,
                             QuotientScaling aScaling = QuotientScaling::FullPrecision)
{
    ProductBlock block(aInputs);
    block.needsReorder = false;
    block.compositeWidth = aWidth;
    return getProductType(block, aScaling);
}

SigTypeAndRange exactMatrixProduct(std::vector<Signal> const& aInputs)
{
    ProductBlock block(aInputs);
    block.isMatrix = true;
    return getProductType(block, QuotientScaling::FullPrecision);
}

/// "u9 e0 [0, 510]". The ends have six digits, or are written as powers of two if they are far from 1.
std::string summaryOf(SigTypeAndRange const& aResult)
{
    std::ostringstream text;
    text << textOf(aResult.type);
    if (!aResult.range) return text.str();
    const auto [min, max] = endsOf(*aResult.range);
    // The upper end alone picks the notation for both: 6 beside 2^129 prints as 0x1.8p+2, and
    // -2^140 beside 0 prints as -1.3938e+42. The ends are doubles by now, so 2^129 - 2 reads
    // 0x1p+129.
    if (max > 0x1p60) text << std::hexfloat;
    text << " [" << min << ", " << max << "]";
    return text.str();
}

struct ExactCase {
    SigTypeAndRange result;
    char const* expected;
};

void expectAll(std::initializer_list<ExactCase> aCases)
{
    for (const auto& [result, expected] : aCases) EXPECT_EQ(summaryOf(result), expected);
}

/// The type after a limiter, for an ASIC of 128 bits.
std::string limited(SigTypeAndRange const& aResult, WordlengthLimiter const& aLimiter)
{
    return textOf(limitAndOverride(aResult, aLimiter, attributesOf({in(u(8), kPlus)}, asic())));
}

void expectLimited(std::initializer_list<ExactCase> aCases)
{
    // The rows lie in one array, so a pointer difference gives the index of a failing row.
    for (ExactCase const& row : aCases)
        EXPECT_EQ(limited(row.result, *getWordlengthLimiter_KeepRange_HWLimited()), row.expected)
            << "row " << &row - aCases.begin();
}

constexpr Uint128 k2To127 = Uint128{1} << 127;

} // namespace

TEST(FullPrecisionSum, TakesTheShortestTypeOfTheInterval)
{
    // Two elements of a u8 with bias 3 give bias 6 and stored values from 0 to 510, hence u9. A
    // bias of -1 makes the type signed, although the stored 0 to 30 would fit u5. So does a minus
    // operator: 7 to 8 becomes s5. Slopes of 1.5 and 1 need a common step of 0.5, and 37.5 / 0.5 =
    // 75 takes seven bits. A floating-point input makes the whole result floating, double before
    // single, with no range.
    expectAll({
        {exactSum({in(u(8), kPlus), in(u(8), kPlus)}, 1000), "u9 e0 [0, 510]"},
        {exactSum({in(u(8), kPlus)}, 4), "u10 e0 [0, 1020]"},
        {exactSum({in(s(8), kMinus)}, 2), "s10 e0 [-254, 256]"},
        {exactSum({in(u(8, 0, 1.0, 3), kPlus)}, 2), "u9 e0 *1 +6 [6, 516]"},
        {exactSum({in(u(8, 0, 1.0, 2), kMinus)}, 5), "s12 e0 *1 +-10 [-1285, -10]"},
        {exactSum({in(u(4, 0, 1.0, 3), kPlus), in(u(4, 0, 1.0, 1), kMinus)}), "s5 e0 *1 +2 [-13, 17]"},
        {exactSum({in(u(4, 0, 1.0, -1), kPlus), in(u(4), kPlus)}), "s6 e0 *1 +-1 [-1, 29]"},
        {exactSum({in(u(4, 0, 1.5), kPlus), in(u(4), kPlus)}), "u7 e-1 [0, 37.5]"},
        {exactSum({in(kBooleanType, kPlus), in(kBooleanType, kPlus)}), "u2 e0 [0, 2]"},
        {exactSum({within(8, 8, in(u(8), kPlus)), within(-1, 1, in(kBooleanType, kMinus))}), "s5 e0 [7, 8]"},
        {exactSum({in(scaledDouble(s(8)), kPlus), in(u(1), kPlus)}), "s9 e0 [-128, 128]"},
        {exactSum({in(kSingleType, kPlus), in(u(8), kMinus), in(kDoubleType, kPlus)}), "s64 e0 mode 2"},
        {exactSum({in(kSingleType, kPlus), in(u(8), kMinus), in(u(8), kPlus)}), "s32 e0 mode 3"},
    });
}

TEST(FullPrecisionSum, CountsBitsWhen128AreNotEnough)
{
    // Two full u128 reach 2^129 - 2 and need 129 bits; five elements of one reach 1.25 * 2^130 and
    // need 131. A row with no range falls back on the input types: 128 bits, one for the carry of
    // two inputs and, with a minus, one for the sign. That gives s130 even where the true
    // difference is only 5.
    const Signal wide = in(u(128), kPlus), high = withStored(k2To127, k2To127, wide);
    expectAll({
        {exactSum({wide, wide}), "u129 e0 [0x0p+0, 0x1p+129]"},
        {exactSum({wide}, 5), "u131 e0 [0x0p+0, 0x1.4p+130]"},
        {exactSum({high, high, within(0, 0x1p100, wide)}), "u129 e0 [0x1p+128, 0x1.0000001p+128]"},
        {exactSum({in(u(128, 0, 1.0, 3), kPlus), in(u(128, 0, 1.0, 3), kPlus)}), "u129 e0 *1 +6 [0x1.8p+2, 0x1p+129]"},
        {exactSum({in(u(128, 0, 1.0, 3), kPlus)}, 2), "u129 e0 *1 +6 [0x1.8p+2, 0x1p+129]"},
        // The double evaluation is not trusted: the small operand vanishes, or the difference 5 does.
        {exactSum({wide, in(u(8), kPlus)}), "u129 e0"},
        {exactSum({withStored(k2To127 + 5, k2To127 + 5, wide), withStored(k2To127, k2To127, in(u(128), kMinus))}),
         "s130 e0"},
        // It is also not trusted when a difference happens to equal an operand.
        {exactSum({high, within(0x1p126, 0x1p126, in(u(128), kMinus))}), "s130 e0"},
    });

    // The bias is 2^70 times the interval, which a double of their sum would lose.
    const Signal fine = withStored(k2To127, k2To127, in(u(128, -198, 1.0, 1), kPlus));
    // Five times 2^127 is 1.25 * 2^129, which takes 130 bits.
    EXPECT_EQ(textOf(exactSum({fine}, 5).type), "u130 e-198 *1 +5");
}

// The top bit of a signed input leaves out the sign, so s8 has index 6. Negating it adds one, as
// -(-128) is 128, and a slope larger than that of the result adds another: 6 + 1 + 1 = 8. Negating
// an unsigned input adds nothing: bit 7 of a u8 with exponent -2 stays at 5.
TEST(FullPrecisionSum, TheTopBitOfAnInputDependsOnItsSignAndSlope)
{
    EXPECT_EQ(msbIndexOfSumInput(in(u(8, -2), kMinus), 1.0), 5);
    EXPECT_EQ(msbIndexOfSumInput(in(s(8), kPlus), 1.5), 6);
    EXPECT_EQ(msbIndexOfSumInput(in(s(8, 0, 1.5), kMinus), 1.25), 8);
    EXPECT_EQ(msbIndexOfSumInput(in(kBooleanType, kPlus), 1.0), 0);
    EXPECT_EQ(msbIndexOfSumInput(in(kBooleanType, kPlus), 0.5), 1);
}

TEST(FullPrecisionProduct, TakesTheShortestTypeOfTheInterval)
{
    const Signal byte = in(u(8), kTimes), divisor = within(1, 15, in(u(4), kOver)), small = in(u(2), kTimes);
    // Slopes multiply and exponents add up: 1.5 * 1.5 = 2.25 is written as 1.125 * 2, so -3 - 4 +
    // 1 gives e-6. A u4 divisor costs four fraction bits, and 1/15 rounds down to 1/16; Net leaves
    // those bits out. A Boolean divisor costs eight. One range covers both parts of a complex
    // result: (3 + 3i) * 3 * (3 + 3i) is given a real part down to -27 and an imaginary part up to
    // 54.
    expectAll({
        {exactProduct({byte, byte}), "u16 e0 [0, 65025]"},
        {exactProduct({in(s(8, -3, 1.5), kTimes), in(u(2, -4, 1.5), kTimes)}), "s10 e-6 *1.125 +0 [-6.75, 6.69727]"},
        {exactProduct({within(1, 255, byte), divisor}), "u12 e-4 [0.0625, 255]"},
        {exactProduct({within(1, 255, byte), divisor}, 1, QuotientScaling::Net), "u8 e0 [0, 255]"},
        {exactProduct({byte, in(kBooleanType, kOver)}), "u16 e-8 [0, 255]"},
        // The reciprocal is rounded before it is multiplied: 1/3 lies in [0.25, 0.5].
        {exactProduct({within(3, 3, in(u(2), kOver)), within(3, 3, small)}), "u3 e-2 [0.75, 1.5]"},
        {exactProduct({complex(small), small}), "u4 e0 [0, 9]"},
        {exactProduct({complex(small), small, complex(small)}), "s7 e0 [-27, 54]"},
        {exactProduct({small, complex(in(u(2), kOver))}), "s8 e-5 [-3, 3]"},
        {exactProduct({complex(in(s(2), kTimes)), complex(in(s(2), kOver))}), "s7 e-4 [-2, 2]"},
        {exactProduct({complex(small), in(u(2), kOver)}), "u4 e-2 [0, 3]"},
    });

    // This block keeps its default order setting, so the 3 is multiplied before the division. The
    // result is exactly 1, stored as four quarters, where the given order yields 0.75 to 1.5.
    ProductBlock swapped({within(3, 3, in(u(2), kOver)), within(3, 3, small)});
    EXPECT_EQ(summaryOf(getProductType(swapped, QuotientScaling::FullPrecision)), "u3 e-2 [1, 1]");
}

TEST(FullPrecisionProduct, CountsBitsWhen128AreNotEnough)
{
    const Signal wide = in(u(100), kTimes), tiny = in(u(100, -600), kTimes), zero = within(0, 0, in(u(8), kOver));
    // The square of 2^70 needs bit 140, hence 141 bits and not the 200 of two u100. Three such
    // inputs get the sum of their word lengths, 300, though the range stops at 2^210. A divisor
    // that can only be zero leaves no range, but still a type.
    const Signal part = within(0, 0x1p70, wide), half = complex(in(u(64), kTimes));
    expectAll({
        {exactProduct({wide, wide}), "u200 e0 [0x0p+0, 0x1p+200]"},
        {exactProduct({part, part}), "u141 e0 [0x0p+0, 0x1p+140]"},
        {exactProduct({part, within(-0x1p70, 0, in(s(100), kTimes))}), "s141 e0 [-1.3938e+42, 0]"},
        {exactProduct({part, part, part}), "u300 e0 [0x0p+0, 0x1p+210]"},
        {exactProduct({in(u(100), kOver), part}), "u200 e-100 [0x0p+0, 0x1p+70]"},
        {exactProduct({part, part, within(0, 0, wide)}), "u300 e0 [0, 0]"},
        {exactProduct({half, half, half}), "s195 e0 [-0x1.8p+193, 0x1p+194]"},
        {exactProduct({in(u(8), kTimes), zero}), "u16 e-8"},
        {exactProduct({in(u(8), kTimes), complex(zero)}), "s255 e-17"},
        {exactProduct({wide, complex(within(0, 0, in(u(100), kOver)))}), "s302 e-201"},
        // Doubles can't hold the slope, or the product underflows in them.
        {exactProduct({tiny, tiny}), "u200 e-1200"},
        {exactProduct({tiny, tiny, tiny}), "u300 e-1800"},
        {exactProduct({in(u(100, 600), kTimes), in(u(100, 600), kTimes)}), "u200 e1200"},
    });
}

TEST(FullPrecisionTypes, AreReplacedOnlyWhereTheyAreTooShort)
{
    const auto bit = [](int aIndex) { return Uint128{1} << aIndex; };
    // One stored value serves as both ends, so the input is a constant.
    const auto only = [](Uint128 aStored, Signal const& aInput) { return withStored(aStored, aStored, aInput); };
    const Signal wide = in(s(128), kPlus), biased = in(u(128, 0, 1.0, 3), kPlus);
    // A double rounds 2^60 + 1 to 2^60, so a range held in doubles hides the last step.
    const Signal above = withStored(0, bit(60) + 1, in(u(100), kTimes, {2, 2}));
    // The twin of the signal above ends at 2^60 itself, which a double holds. Negating the
    // unsigned bit(80) wraps around to the bits that the signed type reads as -2^80.
    const Signal exact = withStored(0, bit(60), above), negative = withStored(-bit(80), 0, in(s(100), kTimes, {2, 2}));
    const Signal divisor = withStored(0, bit(60), in(u(100), kOver));
    const Signal fractions = complex(in(s(16, -15), kTimes, {3, 3}));
    // The first two inputs differ by 2^60, but are equal as doubles.
    const SigTypeAndRange cancelled =
        exactSum({only(k2To127 + bit(60), biased), only(k2To127, in(u(128), kMinus)), in(u(8), kPlus)});
    // The hardware stops at 128 bits and the range is kept, so the exponent tells how many bits
    // were needed. exact * negative reaches -2^140, which fits s141, and 141 - 128 = 13. above *
    // negative goes lower by 2^80, needs s142 and ends at e14. The complex pair and the 2 by 2
    // matrices both add up two such products, which takes one more bit: e15.
    expectLimited({
        // The lowest result lies just below a negative power of two, to which a double rounds it.
        {exactSum({withStored(k2To127, 0, wide), withStored(-bit(0), bit(100), wide)}), "s128 e1"},
        {exactSum({withStored(-bit(126) - 1, 0, wide)}, 4), "s128 e2"},
        {exactProduct({above, negative}), "s128 e14"},
        {exactProduct({withStored(0, bit(70) + 1, above), withStored(-bit(70) - 1, 0, negative)}), "s128 e14"},
        {exactProduct({complex(above), complex(negative)}), "s128 e15"},
        {exactProduct({above, negative, above}), "s128 e74"},
        {exactProduct({withStored(-bit(80) - 1, 0, negative), divisor}), "s128 e-46"},
        {exactProduct({only(bit(80) + 1, above), complex(in(s(64), kOver))}), "s128 e-46"},
        {exactMatrixProduct({above, negative}), "s128 e15"},
        {exactSum({withStored(k2To127, 0, wide), in(u(8, -(1 << 28)), kMinus)}), "s128 e1"},
        {cancelled, "s62 e0 *1 +3"},
        // The power of two itself fits, so these types stay.
        {exactProduct({exact, negative}), "s128 e13"},
        {exactProduct({exact, negative, exact}), "s128 e73"},
        {exactProduct({withStored(-bit(80), 0, negative), divisor}), "s128 e-47"},
        {exactMatrixProduct({exact, negative}), "s128 e14"},
        // (255 + 255i)^20 needs 171 bits, of which 166 are counted. Ten factors fit the count and its spare bit.
        {exactProduct({complex(in(u(8), kTimes))}, 20), "s128 e43"},
        {exactProduct({complex(in(u(16), kTimes))}, 10), "s128 e38"},
        // Within 128 bits: the rounded slope of 1 / x loses the end 1.5 * 2^27, and 1 / -i is +i.
        {exactProduct({only(bit(19), in(u(91, -6), kOver)), only(bit(40), in(u(41, 0, 1.5), kTimes))}),
         "u113 e-85 *1.5 +0"},
        {exactProduct({complex(within(-4, 0, in(s(8), kOver)))}), "s8 e-6"},
        {exactProduct({complex(within(-4, -1, in(s(8), kOver)))}), "s7 e-6"},
        // The cast of a short input rounds its slope coarsely. In the second row, 11 + 20 tenths just fit.
        {exactSum({only(1, in(s(2, 0, 1.1), kPlus)), only(0, in(u(2, -2), kPlus))}), "s6 e-5 *1.6000000000000001 +0"},
        {exactSum({only(1, in(u(32, 0, 1.1), kPlus)), only(2, in(u(32), kPlus))}), "u5 e-4 *1.6000000000000001 +0"},
        // The imaginary part is the sum of the complex inputs alone. In the second row it can be 0, below the bias
        // of 4.
        {exactSum({complex(in(u(8), kPlus)), only(128, in(u(8), kMinus))}), "s9 e0"},
        {exactSum({complex(in(u(8, -4, 1.6), kPlus)), in(u(8, -4, 1.6, 4), kPlus)}), "s10 e-4 *1.6000000000000001 +4"},
        // An imaginary part is the sum of six products, which reach 1.
        {exactMatrixProduct({fractions, fractions}), "s34 e-30"},
    });
    // The other limiter must agree, because nothing has to be cut: 2^60 + 255 takes 61 bits, and
    // the sign makes 62.
    EXPECT_EQ(limited(cancelled, *getWordlengthLimiter_KeepPrecision_HWLimited()), "s62 e0 *1 +3");
}

TEST(FullPrecisionProduct, OfTheElementsOfOneInput)
{
    // The divisor is a u8, but its range ends at 4, which takes three bits, so its reciprocal gets
    // e-3: 0.25 to 0.5 is stored as 2 to 4 in a u3. Two elements give 4 to 16 at e-6, a u5.
    const Signal byte = in(u(8), kTimes), divisor = within(2, 4, in(u(8), kOver)), zero = within(0, 0, divisor);
    // The number is the count of elements multiplied: 15^3 = 3375 takes 12 bits, and 1023 elements
    // of eight bits take 8184. A count of 0 gives the type of one reciprocal. A single complex
    // element stays u2, because a sign arises only from multiplying two: (3 + 3i) squared is given
    // -9 to 18.
    expectAll({
        {exactProduct({within(0, 15, byte)}, 3), "u12 e0 [0, 3375]"},
        {exactProduct({within(-1, 2, in(s(8), kTimes))}, 2), "s4 e0 [-2, 4]"},
        {exactProduct({divisor}, 2), "u5 e-6 [0.0625, 0.25]"},
        {exactProduct({divisor}, 0), "u3 e-3 [0.25, 0.5]"},
        {exactProduct({in(u(2, 1), kTimes)}, 3), "u6 e2 [0, 216]"},
        {exactProduct({complex(in(u(2), kTimes))}, 1), "u2 e0 [0, 3]"},
        {exactProduct({complex(in(u(2), kTimes))}, 2), "s6 e0 [-9, 18]"},
        // These overflow 128 bits, so their word length is counted from the input type.
        {exactProduct({byte}, 1023), "u8184 e0"},
        {exactProduct({in(u(8, 1), kTimes)}, 20), "u178 e2"},
        {exactProduct({in(u(50, 0, 1.5), kTimes)}, 3), "u151 e1 *1.125 +0"},
        {exactProduct({complex(byte)}, 20), "s166 e0"},
        {exactProduct({zero}, 1), "u9 e-1"},
        {exactProduct({complex(zero)}, 1), "s20 e-3"},
        {exactProduct({complex(zero)}, 3), "s54 e-9"},
    });
}

TEST(FullPrecisionProduct, OfMatricesSumsOverTheInnerDimensions)
{
    // The inner dimension multiplies the largest product: 3 * 255^2 = 195075 takes 18 bits. In the
    // chain the inner dimensions are 1 and 4, so 27 grows to 108. A lone matrix to be inverted
    // keeps its eight bits and exponent, without a range.
    expectAll({
        {exactMatrixProduct({in(u(8), kTimes, {2, 3}), in(u(8), kTimes, {3, 4})}), "u18 e0 [0, 195075]"},
        {exactMatrixProduct({in(u(2), kTimes, {5}), in(u(2), kTimes, {1, 4}), in(u(2), kTimes, {4})}),
         "u7 e0 [0, 108]"},
        {exactMatrixProduct({in(scaledDouble(s(8, -2)), kOver, {{}})}), "s8 e-2"},
        {exactMatrixProduct({in(u(64), kTimes, {2, 5}), in(u(64), kTimes, {5, 9})}), "u131 e0 [0x0p+0, 0x1.4p+130]"},
        {exactMatrixProduct({in(u(48), kTimes, {2, 2}), in(u(48), kOver, {2, 2})}), "u97 e-48"},
    });
}

TEST(FullPrecision, SmallTypesHoldEveryResultOfAPlainCalculation)
{
    std::mt19937 random(1);
    const auto between = [&](int aLow, int aHigh) { return std::uniform_int_distribution(aLow, aHigh)(random); };
    // Even rounds add and odd rounds multiply. At most three inputs of at most 16 values give no
    // more than 4096 results, so they can all be listed.
    for (int round = 0; round < 3000; ++round) {
        const bool isSum = round % 2 == 0;
        std::vector<Signal> inputs;
        // Each result is a numerator and a denominator; both are exact in a double.
        std::vector<std::pair<double, double>> results = {{isSum ? 0.0 : 1.0, 1.0}};
        bool divides = false;
        for (int count = between(1, 3); count > 0; --count) {
            const bool hasSign = between(0, 1), inverts = between(0, 2) == 0;
            const fxpDataTypeProp type = makeFixedPoint(hasSign, between(1 + hasSign, 4), between(-3, 3));
            // A signed type of four bits runs from -8 to -8 + 16 - 1 = 7, an unsigned one from 0
            // to 15.
            const int lowest = hasSign ? -(1 << (type.wordLength - 1)) : 0, top = lowest + (1 << type.wordLength) - 1;
            const int min = between(lowest, top), max = between(min, top);
            const PortOperator sign = inverts ? kMinus : kPlus, factor = inverts ? kOver : kTimes;
            inputs.push_back(withStored(Uint128(min), Uint128(max), in(type, isSum ? sign : factor)));
            divides = divides || (inverts && !isSum);

            std::vector<std::pair<double, double>> next;
            for (const auto& [above, below] : results)
                for (int stored = min; stored <= max; ++stored) {
                    const double value = std::ldexp(stored, type.fixedExponent);
                    // A product leaves out zero as a divisor, since it has no result to check.
                    if (isSum)
                        next.emplace_back(inverts ? above - value : above + value, 1.0);
                    else if (!inverts || stored != 0)
                        next.emplace_back(inverts ? above : above * value, inverts ? below * value : below);
                }
            results = next;
        }
        if (results.empty()) continue; // the divisor is always zero

        const SigTypeAndRange exact = isSum ? exactSum(inputs) : exactProduct(inputs);
        SCOPED_TRACE(testing::Message() << "round " << round << ": " << summaryOf(exact));
        ASSERT_TRUE(exact.range);
        const auto [min, max] = endsOf(*exact.range);
        const auto [typeMin, typeMax] = endsOf(FixptRangeUtilities::getFullRangeFromType(exact.type));
        // The range may be narrower than the type, but must not stick out of it.
        ASSERT_TRUE(typeMin <= min && max <= typeMax);
        for (const auto& [above, below] : results) {
            // Rounding a quotient to a double can't carry it past an end, because the ends are
            // doubles too.
            ASSERT_TRUE(min <= above / below && above / below <= max) << above << " / " << below;
            // Without a division each result must be a whole number of steps of the type. A
            // quotient such as 1/3 is a multiple of no power of two, so those rounds skip this
            // check.
            ASSERT_TRUE(divides || std::fmod(above, totalSlope(exact.type)) == 0.0) << above;
        }
    }
}

TEST(FullPrecision, TypesHoldBothPartsOfComplexSumsAndMatrixProducts)
{
    std::mt19937 random(4);
    const auto between = [&](int aLow, int aHigh) { return std::uniform_int_distribution(aLow, aHigh)(random); };
    for (int round = 0; round < 4000; ++round) {
        const bool isSum = round % 2 == 0;
        std::vector<Signal> inputs;
        // Corners are enough: each part of a sum or product is linear in any one component while
        // the others stand still, so its extremes lie where the components are at their ends.
        std::vector<std::complex<double>> results = {isSum ? 0.0 : 1.0}; // the corners of all inputs, combined
        for (int count = between(2, 3); count > 0; --count) {
            const bool hasSign = between(0, 1), isNegative = isSum && between(0, 1);
            const double bias = isSum && between(0, 2) == 0 ? between(-9, 9) / 2.0 : 0.0;
            const fxpDataTypeProp type = makeFixedPoint(hasSign, between(2, 6), between(-3, 3), 1.0, bias);
            const int lowest = hasSign ? -(1 << (type.wordLength - 1)) : 0, top = lowest + (1 << type.wordLength) - 1;
            const int min = between(lowest, top), max = between(min, top);
            const PortOperator operation = !isSum ? kTimes : isNegative ? kMinus : kPlus;
            const Signal input = withStored(Uint128(min), Uint128(max), in(type, operation, {2, 2}));
            // The first input is complex in each round, so there is an imaginary part to check.
            const bool hasImaginary = inputs.empty() || between(0, 1);
            inputs.push_back(hasImaginary ? complex(input) : input);

            std::vector<std::complex<double>> next;
            for (const std::complex<double> soFar : results)
                for (const int re : {min, max})
                    for (const int im : {min, max}) {
                        // The bias belongs to both parts of a complex input. A real input has a
                        // plain 0 as its imaginary part, without the bias.
                        const std::complex<double> corner(std::ldexp(re, type.fixedExponent) + bias,
                                                          hasImaginary ? std::ldexp(im, type.fixedExponent) + bias : 0);
                        next.push_back(!isSum ? soFar * corner : isNegative ? soFar - corner : soFar + corner);
                    }
            results = next;
        }

        const SigTypeAndRange exact = isSum ? exactSum(inputs) : exactMatrixProduct(inputs);
        // The check is on the limited type, since this step replaces one that is too short for
        // either part.
        const fxpDataTypeProp type =
            limitAndOverride(exact, *getWordlengthLimiter_KeepRange_HWLimited(), attributesOf(inputs, asic()));
        const auto [min, max] = endsOf(FixptRangeUtilities::getFullRangeFromType(type));
        // The matrices are 2 by 2, so each multiplication doubles the number of products: three
        // inputs give 4. The entries may all sit at the same corner, which makes the sum that many
        // times one result.
        const double terms = isSum ? 1 : 1 << (inputs.size() - 1); // an entry of a matrix sums up so many products
        for (const std::complex<double> result : results)
            for (const double part : {terms * result.real(), terms * result.imag()})
                ASSERT_TRUE(min <= part && part <= max) << part << " in round " << round << ": " << textOf(type);
    }
}

TEST(FullPrecision, SumsAndProductsOfAnyLengthGetTheBitsOfTheirExtremes)
{
    using Big = boost::multiprecision::cpp_int;
    std::mt19937_64 random(2);
    for (int round = 0; round < 4000; ++round) {
        // The operator repeats after three rounds and the choice of widths after two, so six
        // rounds cover the combinations.
        const PortOperator operators[] = {kPlus, kMinus, kTimes}, second = operators[round % 3];
        std::vector<Signal> inputs;
        Big ends[2][2];
        for (auto& end : ends) {
            // Even rounds stay at 126 to 128 bits, where the results cross the 128-bit limit; odd
            // rounds go down to 29.
            const fxpDataTypeProp type = makeFixedPoint(random() % 2, 128 - int(random() % (round % 2 ? 100 : 3)));
            for (Big& stored : end) {
                stored = (Big(random()) << 64 | random()) >> (128 - type.wordLength);
                if (isSigned(type)) stored -= Big(1) << (type.wordLength - 1);
            }
            if (end[0] > end[1]) std::swap(end[0], end[1]);
            // Adding 2^128 before the mask makes a negative integer non-negative, so -1 becomes
            // 128 one bits.
            const auto bits = [](Big const& aStored) { return Uint128((aStored + (Big(1) << 128)) & lowBits(128)); };
            // In a subtraction the first input is still added, so the result is a - b, as in the
            // check below.
            const PortOperator operation = inputs.empty() && second == kMinus ? kPlus : second;
            inputs.push_back(withStored(bits(end[0]), bits(end[1]), in(type, operation)));
        }

        const SigTypeAndRange exact = second == kTimes ? exactProduct(inputs) : exactSum(inputs);
        int needed = 1;
        // The extremes of two intervals combined lie at their ends, so four pairs suffice.
        for (Big const& a : ends[0])
            for (Big const& b : ends[1]) {
                const Big result = second == kTimes ? Big(a * b) : second == kPlus ? Big(a + b) : Big(a - b);
                ASSERT_TRUE(result >= 0 || isSigned(exact.type)) << round;
                // A negative result becomes -result - 1, because two's complement reaches one
                // further down: -8 turns into 7, three bits, and the sign added after the loop
                // makes four. The | 1 keeps msb from being asked about zero, for which it throws.
                needed = std::max(needed, int(msb(Big(result < 0 ? Big(-result - 1) : result) | 1)) + 1);
            }
        needed += isSigned(exact.type);
        // A known range must give the exact word length. A counted one may be longer, but never
        // too short.
        if (exact.range)
            ASSERT_EQ(exact.type.wordLength, needed) << round;
        else
            ASSERT_GE(exact.type.wordLength, needed) << round;
    }
}
