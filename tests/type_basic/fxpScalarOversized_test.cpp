/*
 * Exercises 128-bit values held as four 32-bit chunks: shifts, limits, region access, comparison
 * and changes of type. Small types are tried with all their values against plain integer
 * arithmetic, while tables cover chunk borders and extreme exponents. `fat` builds an operand from
 * a stored integer or a double, the operation runs on it together with its type, and `bitsOf` or
 * `hex` turns the result into something comparable. The type matters at each step, since it
 * decides which bits belong to the word and whether the top one is a sign.
 */
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

#include <bitset>
#include <cmath>
#include <cstdio>
#include <limits>
#include <string>
#include <vector>

namespace {

using Bits = std::bitset<128>;

fxpScalarOversized fat(fxpDataTypeProp const& aType, Int128 aStoredInteger)
{
    fxpScalarOversized value;
    storeBits(value, aType, aStoredInteger);
    return value;
}

// The value is cleared before `FltPt` is set, so nothing is left undefined around the double.
fxpScalarOversized fat(double aNumber)
{
    fxpScalarOversized value = {};
    value.FltPt = aNumber;
    return value;
}

Bits bitsOf(fxpScalarOversized const& aValue)
{
    Bits bits;
    // Chunk 0 holds the lowest bits, so bit 40 is bit 8 of `FixPt[1]`.
    for (int bit = 0; bit < 128; ++bit) bits[bit] = (aValue.FixPt[bit / 32] >> (bit % 32) & 1) != 0;
    return bits;
}

std::string hex(fxpScalarOversized const& aValue)
{
    // Four chunks of up to 8 digits, three colons and the terminator take 36 characters. The
    // highest chunk comes first and is not padded: bit 39 alone reads "0:0:80:0".
    char text[36];
    std::snprintf(text, sizeof text, "%x:%x:%x:%x", aValue.FixPt[3], aValue.FixPt[2], aValue.FixPt[1], aValue.FixPt[0]);
    return text;
}

// A `std::bitset` computes the expected result of each operation.
TEST(FatValue, StepsStayWithinTheWord)
{
    const Int128 pattern = Int128(0x9E3779B97F4A7C15) << 64 | 0xF39CC0605CEDC834;
    // The lengths lie on and beside the chunk borders at 32, 64 and 96 bits, where carrying bits
    // from one chunk to the next is easiest to get wrong.
    for (const int length : {1, 2, 8, 31, 32, 33, 63, 64, 65, 96, 97, 127, 128})
        for (const bool isSigned : {false, true})
            for (const Int128 stored : {Int128{0}, Int128{1}, Int128{-1}, pattern, ~pattern}) {
                const auto type = makeFixedPoint(isSigned, length);
                const auto value = fat(type, stored);
                // `word` has ones in the low `length` bits: for length 33, shifting 128 ones right
                // by 95 leaves 33 of them.
                const Bits bits = bitsOf(value), word = ~Bits{} >> (128 - length);
                const bool negative = isSigned && bits[length - 1];
                SCOPED_TRACE(std::to_string(length) + (isSigned ? " signed bits " : " unsigned bits ") + hex(value));

                // Works on a copy, so each step starts from the same value and the results don't
                // build on one another.
                const auto after = [&](auto aStep, auto... aArguments) {
                    auto copy = value;
                    aStep(&copy, &type, aArguments...);
                    return bitsOf(copy);
                };
                for (const int count : {0, 1, 31, 32, 33, 64, 100, 127, 128, 300}) {
                    // These are the sign bits that an arithmetic shift brings in. With 8 bits and
                    // a count of 3 they are 0xFF & ~0x1F = 0xE0. Once the count reaches the length
                    // they fill the whole word, so a negative value ends as all ones.
                    const Bits comeIn = negative ? word & ~(word >> count) : Bits{};
                    // A left shift can push bits above the word, and the mask expects them to be
                    // dropped. The right shifts below need no mask.
                    EXPECT_EQ(after(chunkShiftLeft, count), bits << count & word) << count;
                    EXPECT_EQ(after(chunkShiftRight, count), bits >> count) << count;
                    EXPECT_EQ(after(chunkShiftRightArith, count), bits >> count | comeIn) << count;
                    // A negative count turns the arithmetic right shift into a left shift.
                    EXPECT_EQ(after(chunkShiftRightArith, -count), bits << count & word) << count;
                }

                // The check takes no type, so a sign bit standing alone counts as a power of two.
                // Zero does not.
                EXPECT_EQ(chunkIsPowerOfTwo(&value), bits.count() == 1);
                const int log2 = chunkLog2IfPowerOfTwo(&value);
                // A negative logarithm means "not a power of two". Mapping it to an empty bit set
                // lets one comparison cover both outcomes.
                EXPECT_EQ(log2 < 0 ? Bits{} : Bits{1} << log2, bits.count() == 1 ? bits : Bits{});
            }
}

TEST(FatValue, IncrementCarriesAndWraps)
{
    struct Case {
        int length;
        Int128 before, after;
    };
    const Int128 one = 1;
    // The carry must cross one chunk border (0xFFFFFFFF) or three (2^96 - 1), and the largest
    // value wraps to 0 within its own word length, even when that ends inside a chunk.
    for (const auto& [length, before, after] : std::vector<Case>{
             {40, (one << 40) - 1, 0},
             {40, 0xFFFFFFFF, one << 32},
             {128, (one << 96) - 1, one << 96},
             {128, -1, 0},
         }) {
        const auto type = makeFixedPoint(false, length);
        auto value = fat(type, before);
        chunkIncrement(&value, &type);
        EXPECT_EQ(hex(value), hex(fat(type, after))) << length;
    }
}

TEST(FatValue, SetsTheBitOfAWeight)
{
    struct Case {
        int exponent, weight;
        const char* expected;
    };
    // The bit index is the weight minus the exponent: 0 - (-4) = 4 gives 0x10, and 35 gives bit
    // 39, the top one of 40. Weights below or above the word change nothing. In the last row that
    // difference does not even fit an `int`.
    for (const auto& [exponent, weight, expected] : std::vector<Case>{
             {-4, 0, "0:0:0:10"},
             {-4, -5, "0:0:0:0"},
             {-4, 35, "0:0:80:0"},
             {-4, 36, "0:0:0:0"},
             {std::numeric_limits<int>::min(), std::numeric_limits<int>::max(), "0:0:0:0"},
         }) {
        const auto type = makeFixedPoint(false, 40, exponent);
        auto value = fat(type, 0);
        chunkSetBitOfWeight(&value, &type, weight);
        EXPECT_EQ(hex(value), expected) << exponent << ' ' << weight;
    }
}

TEST(FatValue, KnowsTheLimitsOfItsType)
{
    struct Case {
        fxpDataTypeProp type;
        const char *min, *max;
    };
    // A signed 1-bit type holds only -1 and 0, so its minimum has the larger bit pattern. A
    // boolean ends at 1 even when its word is 8 bits long.
    for (const auto& [type, min, max] : std::vector<Case>{
             {makeFixedPoint(true, 1), "0:0:0:1", "0:0:0:0"},
             {makeFixedPoint(true, 33), "0:0:1:0", "0:0:0:ffffffff"},
             {makeFixedPoint(true, 128), "80000000:0:0:0", "7fffffff:ffffffff:ffffffff:ffffffff"},
             {makeFixedPoint(false, 128), "0:0:0:0", "ffffffff:ffffffff:ffffffff:ffffffff"},
             {kBooleanType, "0:0:0:0", "0:0:0:1"},
             {makeType(FXP_MODE_BOOLEAN, false, 8), "0:0:0:0", "0:0:0:1"},
         }) {
        fxpScalarOversized value;
        fxp_FATPT_SetMin(&value, &type);
        EXPECT_EQ(hex(value), min) << type.wordLength;
        // The minimum is still in `value`, so its bits have to be cleared: for 33 signed bits,
        // chunk 1 must go from 1 back to 0.
        fxp_FATPT_SetMax(&value, &type);
        EXPECT_EQ(hex(value), max) << type.wordLength;
    }
}

TEST(FatValue, ReadsAndWritesRegions)
{
    const auto s40 = makeFixedPoint(true, 40), u40 = makeFixedPoint(false, 40);
    const auto minusTwo = fat(s40, -2), large = fat(u40, -2);
    // Regions above the word read as its extension: ones for a negative signed value, zeros for an
    // unsigned one. This includes region 4, which has no chunk behind it.
    const unsigned expectedSigned[] = {~1U, ~0U, ~0U, ~0U, ~0U}, expectedUnsigned[] = {~1U, 0xFF, 0, 0, 0};
    for (unsigned region = 0; region < 5; ++region) {
        EXPECT_EQ(minusTwo.getU32BitRegion(&s40, region), expectedSigned[region]) << region;
        EXPECT_EQ(large.getU32BitRegion(&u40, region), expectedUnsigned[region]) << region;
    }

    struct Case {
        fxpDataTypeProp type;
        unsigned region;
        const char* expected;
    };
    // Writing the region with the word's top bits masks it and clears the chunks above: 0xFFFF0100
    // cut to 8 bits is 0. Regions beyond a fixed-point word are ignored. A boolean stores 1 for
    // this nonzero number although its lowest bit is 0, and does so in whichever chunk is named.
    for (const auto& [type, region, expected] : std::vector<Case>{
             {u40, 0, "4:3:2:ffff0100"},
             {u40, 1, "0:0:0:1"},
             {u40, 2, "4:3:2:1"},
             {makeFixedPoint(true, 128), 3, "ffff0100:3:2:1"},
             {kBooleanType, 0, "0:0:0:1"},
             {kBooleanType, 2, "0:1:2:1"},
             {kBooleanType, 4, "4:3:2:1"},
         }) {
        // The second element sits right behind the first and reveals a write past the four chunks,
        // as region 4 would cause.
        fxpScalarOversized values[] = {{{1, 2, 3, 4}}, {{5, 6, 7, 8}}};
        values[0].setU32BitRegion(&type, 0xFFFF0100, region);
        EXPECT_EQ(hex(values[0]), expected) << type.wordLength << ' ' << region;
        EXPECT_EQ(hex(values[1]), "8:7:6:5");
    }
}

TEST(FatValue, RoundsStoredNumbersToTheirType)
{
    // Each small term breaks a tie. For half, 2^-11 is exactly half a step and the rest pushes it
    // up to 2^-10; for single, 2^-24 is half a step and 2^-52 pushes it up to 2^-23.
    const double number = 1 + 0x1p-11 + 0x1p-24 + 0x1p-52;
    struct Case {
        fxpDataTypeProp type;
        double expected;
    };
    for (const auto& [type, expected] : std::vector<Case>{
             {kDoubleType, number},
             {makeType(FXP_MODE_SCALED_DOUBLE, true, 8), number},
             {kSingleType, 1 + 0x1p-11 + 0x1p-23},
             {kHalfType, 1 + 0x1p-10},
         }) {
        fxpScalarOversized value;
        value.setStoredFloatValue(&type, number);
        EXPECT_EQ(value.FltPt, expected) << type.mode;
    }
}

TEST(CompareSameType, OrdersNumbersAndTellsWhichIsNaN)
{
    const double nan = std::nan(""), inf = INFINITY;
    struct Case {
        double first, second;
        int order, flat;
    };
    // `order` tells which side is NaN: -101 the first, -102 the second, -100 both. `flat` reduces
    // all three to 2, so a caller must test for these codes before reading the sign as an order.
    for (const auto& [first, second, order, flat] : std::vector<Case>{
             {1, 2, -1, -1},
             {inf, -inf, 1, 1},
             {0.0, -0.0, 0, 0},
             {nan, 1, -101, 2},
             {1, nan, -102, 2},
             {nan, nan, -100, 2},
         })
        for (const auto& type : {kDoubleType, kSingleType, kHalfType, makeType(FXP_MODE_SCALED_DOUBLE, true, 8)}) {
            const auto one = fat(first), other = fat(second);
            EXPECT_EQ(one.compareSameDT(&type, &other), order) << first << ' ' << second << ' ' << type.mode;
            EXPECT_EQ(fxp_FAT_ValueCompareSameDT(&one, &other, &type), flat) << first << ' ' << second;
        }
}

TEST(CompareSameType, OrdersStoredIntegers)
{
    const Int128 large = Int128{1} << 126;
    for (const Int128 first : {-large, Int128{-1}, Int128{0}, Int128{1}, large})
        for (const Int128 second : {-large, Int128{-1}, Int128{0}, Int128{1}, large}) {
            // The same bit patterns are compared under both types. -1 is below 0 as signed but is
            // the largest value as unsigned.
            const auto s128 = makeFixedPoint(true, 128), u128 = makeFixedPoint(false, 128);
            const auto one = fat(s128, first), other = fat(s128, second);
            EXPECT_EQ(one.compareSameDT(&s128, &other), (first > second) - (first < second));
            EXPECT_EQ(one.compareSameDT(&u128, &other),
                      (Uint128(first) > Uint128(second)) - (Uint128(first) < Uint128(second)));
        }
}

// Every value of small types, brought to one common exponent.
TEST(CompareBinaryPoints, AgreesWithIntegers)
{
    for (const bool firstSigned : {false, true})
        for (const bool secondSigned : {false, true})
            for (int exponent = -6; exponent <= 6; ++exponent)
                for (int first = firstSigned ? -8 : 0; first < (firstSigned ? 8 : 16); ++first)
                    for (int second = secondSigned ? -16 : 0; second < (secondSigned ? 16 : 32); ++second) {
                        const auto firstType = makeFixedPoint(firstSigned, 4, exponent);
                        const auto secondType = makeFixedPoint(secondSigned, 5);
                        const auto one = fat(firstType, first), other = fat(secondType, second);
                        // Scaling both sides by 2^6 keeps them whole even at exponent -6. For 3 *
                        // 2^-2 against 1 this compares 3 * 16 = 48 with 64.
                        const int left = first * (1 << (exponent + 6)), right = second * (1 << 6);
                        ASSERT_EQ(fxp_FAT_ValueCompareBinPt(&one, &firstType, &other, &secondType),
                                  (left > right) - (left < right))
                            << first << "*2^" << exponent << (firstSigned ? " signed" : "") << " with " << second;
                    }
}

TEST(CompareBinaryPoints, HoldsForLongWordsAndFarExponents)
{
    const int least = std::numeric_limits<int>::min(), most = std::numeric_limits<int>::max();
    const Int128 one = 1, low = one << 127;
    struct Case {
        bool isSigned;
        Int128 first;
        int firstExponent;
        Int128 second;
        int secondExponent;
        int order;
    };
    // Exponents this far apart cannot be aligned by shifting, so sign and zero must decide first:
    // 0 * 2^most is still below 1 * 2^least. In the last row both sides lie just under 2^28, short
    // of it by 2^-100 and by 2^-72, so the first is larger.
    for (const auto& [isSigned, first, firstExponent, second, secondExponent, order] : std::vector<Case>{
             {false, 1, most, -1, least, 1},
             {true, -1, most, low, least, -1},
             {true, 0, most, 1, least, -1},
             {true, low, 0, -1, 127, 0},
             {true, low + 1, 0, -1, 127, 1},
             {false, -1, 0, 1, 128, -1},
             {false, -1, -100, (one << 100) - 1, -72, 1},
         }) {
        const auto firstType = makeFixedPoint(isSigned, 128, firstExponent);
        const auto secondType = makeFixedPoint(isSigned, 128, secondExponent);
        const auto left = fat(firstType, first), right = fat(secondType, second);
        EXPECT_EQ(fxp_FAT_ValueCompareBinPt(&left, &firstType, &right, &secondType), order) << hex(left);
        // Swapping the operands must negate the order, so both alignment directions are tested.
        EXPECT_EQ(fxp_FAT_ValueCompareBinPt(&right, &secondType, &left, &firstType), -order) << hex(right);
    }
}

using Change = void (*)(fxpScalarOversized*, fxpDataTypeProp*);
// The returned shift has to equal the drop in the exponent, or a caller that relies on it would
// misplace the binary point.
constexpr Change kNormalize = [](auto* aValue, auto* aType) {
    const int before = aType->fixedExponent, shift = fsoNormalize(aValue, aType);
    EXPECT_EQ(shift, before - aType->fixedExponent);
};
// The flag decides whether the word gets shorter along with the removed zeros; without it only the
// stored integer and the exponent change.
constexpr Change kRemoveZeros = [](auto* aValue, auto* aType) { fsoRemoveTrailingZeros(aType, aValue, false); };
constexpr Change kRemoveZeroBits = [](auto* aValue, auto* aType) { fsoRemoveTrailingZeros(aType, aValue, true); };
// The flag permits a switch to unsigned: 12 needs 3 signed bits as 3 * 2^2, but only 2 unsigned
// ones.
constexpr Change kShrink = [](auto* aValue, auto* aType) { fsoShrinkWordLength(aType, aValue, false); };
constexpr Change kShrinkToAny = [](auto* aValue, auto* aType) { fsoShrinkWordLength(aType, aValue, true); };

// Every value of every small type.
TEST(ChangeOfType, KeepsTheRealWorldValue)
{
    // The types start with exponent 0, so the stored integer is also the real-world value that
    // each change must preserve.
    for (const Change change : {kNormalize, kRemoveZeros, kRemoveZeroBits, kShrink, kShrinkToAny})
        for (int length = 1; length <= 9; ++length)
            for (const bool isSigned : {false, true})
                for (int stored = isSigned ? -(1 << (length - 1)) : 0; stored < 1 << (length - isSigned); ++stored) {
                    auto type = makeFixedPoint(isSigned, length);
                    auto value = fat(type, stored);
                    change(&value, &type);
                    const int bits = int(value.FixPt[0]), sign = 1 << (type.wordLength - 1);
                    // Extends the sign using the changed type, since word length and signedness
                    // may differ by now. For 3 bits holding 6: (6 ^ 4) - 4 = -2.
                    const int after = type.isSigned != 0 ? (bits ^ sign) - sign : bits;
                    EXPECT_EQ(std::ldexp(after, type.fixedExponent), stored) << length << isSigned;
                }
}

TEST(ChangeOfType, GivesTheExpectedForm)
{
    struct TypedValue {
        bool isSigned;
        int wordLength, exponent;
        std::int64_t stored;
    };
    struct Case {
        Change change;
        TypedValue before, after;
    };
    const std::int64_t lowest = std::numeric_limits<std::int64_t>::min();
    // 0x300 loses eight zero bits, leaving 3 with exponent 8 in 16 - 8 = 8 bits. Zero keeps its
    // exponent. Signed results here stop at 2 bits, except that a 1-bit word stays as it is.
    for (const auto& [change, before, after] : std::vector<Case>{
             {kNormalize, {false, 8, 0, 3}, {false, 8, -6, 0xC0}},
             {kNormalize, {true, 8, 0, -1}, {true, 8, -6, -64}}, // -1 is shifted to -64, not to -128
             {kNormalize, {true, 8, 5, 0}, {true, 8, 5, 0}},
             {kNormalize, {true, 1, 0, -1}, {true, 1, 0, -1}},
             {kRemoveZeroBits, {false, 16, 0, 0x300}, {false, 8, 8, 3}},
             {kRemoveZeroBits, {true, 16, 3, 0}, {true, 2, 3, 0}},
             {kRemoveZeroBits, {true, 64, 0, lowest}, {true, 2, 63, -1}},
             {kRemoveZeros, {true, 16, 0, -96}, {true, 16, 5, -3}},
             {kShrink, {true, 16, 0, 12}, {true, 3, 2, 3}},
             {kShrinkToAny, {true, 16, 0, 12}, {false, 2, 2, 3}},
             {kShrinkToAny, {true, 16, 0, -1}, {true, 2, -1, -2}}, // a negative power of two is the sign bit alone
             {kShrinkToAny, {true, 100, 0, lowest}, {true, 2, 62, -2}},
             {kShrinkToAny, {true, 1, 0, -1}, {true, 1, 0, -1}},
         }) {
        auto type = makeFixedPoint(before.isSigned, before.wordLength, before.exponent);
        auto value = fat(type, before.stored);
        change(&value, &type);
        const auto expected = makeFixedPoint(after.isSigned, after.wordLength, after.exponent);
        SCOPED_TRACE(std::to_string(before.wordLength) + " bits, " + std::to_string(before.stored));
        EXPECT_TRUE(sameType(type, expected)) << type.wordLength << " bits, exponent " << type.fixedExponent;
        EXPECT_EQ(hex(value), hex(fat(expected, after.stored)));
    }
}

template <class Word> void expectMasks(Word const* aNthBit, Word const* aLowOnes, Word const* aLowZeros)
{
    const int bits = std::numeric_limits<Word>::digits;
    Word power = 1;
    for (int n = 0; n < bits; ++n, power *= 2) {
        EXPECT_EQ(aNthBit[n], power) << n;
        // Entry n has n + 1 low ones, whereas the same entry of `aLowZeros` has n low zeros. For n
        // = 3 they are 15 and ~7.
        EXPECT_EQ(aLowOnes[n], power + (power - 1)) << n;
        EXPECT_EQ(aLowZeros[n], ~(power - 1)) << n;
    }
    // The table of zeros has one entry more than the others, for a word cleared completely.
    EXPECT_EQ(aLowZeros[bits], 0U);
}

TEST(MaskTables, FollowTheirRules)
{
    expectMasks(get_pu32_nthBitOne(), get_pu32_lsNBitsOne(), get_pu32_lsNBitsZero());
    expectMasks(get_pu64_nthBitOne(), get_pu64_lsNBitsOne(), get_pu64_lsNBitsZero());
}

} // namespace
