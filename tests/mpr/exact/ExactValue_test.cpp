/*
 * Tests exact arithmetic on stored integers that carry their fixed-point type. The first tests
 * give the expected types as short texts, such as "s9 e0" for 9 signed bits with exponent 0. The
 * randomized ones repeat sums, differences, products, negations, comparisons and casts on
 * fractions and expect equal results. randomValue supplies their operands, while floorOf and
 * rounded model the rounding modes. Their seeds are constant, so a failing round can be repeated.
 */
#include "mpr/exact/ExactValue.h"

#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <random>
#include <stdexcept>

using namespace mpr;

namespace {

TEST(ResultTypes, HoldEverySumDifferenceAndProduct)
{
    struct Case {
        fxpDataTypeProp first, second;
        char const *sum, *difference, *product;
    };
    // A sum takes the higher range, the finer precision and a carry bit: u(8) and u(8, -2) need 8
    // integer bits, 2 fraction bits and 1 more, which makes 11.
    for (const auto& [first, second, sum, difference, product] : {
             Case{s(8), s(8), "s9 e0", "s9 e0", "s16 e0"},
             Case{u(8), u(8), "u9 e0", "s10 e0", "u16 e0"}, // a difference is always signed
             Case{u(8), s(8), "s10 e0", "s10 e0", "s16 e0"},
             Case{u(8), u(8, -2), "u11 e-2", "s12 e-2", "u16 e-2"}, // the first's range, the second's precision
             Case{s(8), u(16, -3), "s18 e-3", "s18 e-3", "s24 e-3"},
             Case{u(128), u(128), "u129 e0", "s130 e0", "u256 e0"},
             Case{u(4, 2000000000), u(4, 1999999999), "u6 e1999999999", "s7 e1999999999", nullptr},
             Case{makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 3), u(4), "s12 e0", "s12 e0", "s12 e3"},
             Case{kDoubleType, u(8), "s10 e0", "s10 e0", "s72 e0"}, // a double adds no range to a sum
         }) {
        SCOPED_TRACE(textOf(first) + " and " + textOf(second));
        EXPECT_EQ(textOf(getFullPrecisionSumType(first, second)), sum);
        EXPECT_EQ(textOf(getFullPrecisionDifferenceType(first, second)), difference);
        // A null product stands for a refusal. The exponents of a product add up, and 3999999999
        // is more than an int holds.
        if (product != nullptr)
            EXPECT_EQ(textOf(getFullPrecisionProductType(first, second)), product);
        else
            EXPECT_THROW(getFullPrecisionProductType(first, second), std::length_error);
    }
}

TEST(ResultTypes, AreRefusedBeforeAnythingLongIsComputed)
{
    // Aligning these two would take more than two billion bits, so the sum must fail on its type
    // alone. compare needs no common type and still answers.
    const ExactValue high{1, u(8, 2000000000)}, low{1, u(8, -200000000)};
    EXPECT_THROW(add(high, low), std::length_error);
    EXPECT_THROW(subtract(low, high), std::length_error);
    EXPECT_EQ(compare(high, low), 1);
}

TEST(NegationType, IsSignedAndOneBitLonger)
{
    // The extra bit is needed because the negative of -128 is 128, one more than s(8) holds.
    EXPECT_EQ(textOf(getNegationType(s(8, 3))), "s9 e3");
    EXPECT_EQ(textOf(getNegationType(u(8))), "s9 e0");
    EXPECT_EQ(textOf(getNegationType(kBooleanType)), "s9 e0");
    EXPECT_EQ(textOf(getNegationType(makeFixedPoint(false, 8, 0, 1.5, 2))), "s9 e0 *1.5 +2");
}

TEST(MinimalType, DropsSignBitsAndTrailingZeros)
{
    struct Case {
        ExactValue value;
        char const* type;
    };
    // Trailing zeros move into the exponent: 20 is 5 * 4, so exponent 5 becomes 7 and three bits
    // are enough. For -20 the remaining -5 takes four signed bits. A zero gives the same type
    // whatever its exponent was.
    for (const auto& [value, type] : {
             Case{{0, s(54, -1000)}, "u1 e0"},
             Case{{20, s(8, 5)}, "u3 e7"},
             Case{{-20, s(8, 5)}, "s4 e7"},
             Case{{-3, s(8)}, "s3 e0"},
             Case{{-1, s(8, 5)}, "s2 e5"}, // a signed type has at least two bits
             Case{{-128, s(8, 5)}, "s2 e12"},
             Case{{Int128{3} << 51, s(54, -52)}, "u2 e-1"},
             Case{{Integer(Int128{-5} << 100) * 32, s(200, -3)}, "s4 e102"},
             Case{{6, makeFixedPoint(true, 8, 0, 1.5, 2)}, "u2 e1 *1.5 +2"},
         })
        EXPECT_EQ(textOf(getMinimalType(value)), type) << textOf(value);
}

TEST(ExactFloat, IsTheWholeMantissaAndItsExponent)
{
    struct Case {
        double number;
        int mantissaBits;
        char const* exact;
    };
    // The mantissa is shifted until it fills all its bits: 0.75 is 3 * 2^51 * 2^-53. This holds
    // for subnormal numbers too, so 2^-1074 gets an exponent below that of any double. The type
    // has one more bit for the sign.
    for (const auto& [number, bits, exact] : {
             Case{0.75, 53, "3<<51 in s54 e-53"},
             Case{-1.0, 24, "-8388608 in s25 e-23"},
             Case{0x1p-1074, 53, "1<<52 in s54 e-1126"},
             Case{0x1.fffffffffffffp1023, 53, "9007199254740991 in s54 e971"},
             Case{-0.0, 53, "0 in s54 e-1000"},
             Case{0.0, 24, "0 in s25 e-1000"},
         })
        EXPECT_EQ(textOf(exactFloat(number, bits)), exact) << number;
}

TEST(Scale, AppliesSlopeAdjustmentAndBiasExactly)
{
    struct Case {
        Int128 stored;
        fxpDataTypeProp type;
        char const* exact;
    };
    // The result is the real-world value, free of slope and bias. A stored 3 with slope 1.5 * 2^-2
    // and bias 0.25 is 1.375, or 11 * 2^51 * 2^-54.
    for (const auto& [stored, type, exact] : {
             Case{5, u(12, 3), "5 in u12 e3"},
             Case{3, makeFixedPoint(false, 8, -2, 1.5, 0.25), "11<<51 in s63 e-54"},
             Case{-5, makeFixedPoint(true, 8, 0, 1.0, 0.5), "-9<<52 in s62 e-53"},
             Case{-5, makeFixedPoint(true, 8, 4, 1.25), "-25<<50 in s62 e-48"},
             Case{0, makeFixedPoint(false, 8, 0, 1.25), "0 in u1 e0"},
             Case{0, makeFixedPoint(false, 8, 0, 1.25, 0.75), "3<<51 in s54 e-53"},
             Case{Int128{1} << 126, makeFixedPoint(true, 128, 0, 1.5), "3<<177 in s182 e-52"},
             Case{2, makeFixedPoint(false, 8, -2, 1.0, -0.5), "0 in s61 e-53"},
         })
        EXPECT_EQ(textOf(scale(stored, type)), exact) << int(stored) << " in " << textOf(type);
}

/// Returns a value of up to 128 bits, often at a limit of its type.
ExactValue randomValue(std::mt19937_64& aRandom)
{
    const fxpDataTypeProp type = makeFixedPoint(aRandom() % 2 != 0, 1 + aRandom() % 128, int(aRandom() % 200) - 100);
    const Uint128 patterns[] = {0, 1, ~Uint128{0}, ~Uint128{0} >> 1, Uint128(aRandom()) << 64 | aRandom()};
    // Shifting right keeps the upper bits of the pattern, as many as the word has. All ones thus
    // give the largest unsigned value or -1, and a zero followed by ones the largest signed value.
    const Int128 bits = patterns[aRandom() % 5] >> (128 - type.wordLength);
    const int unused = 128 - type.wordLength;
    // Shifting left and back copies the sign bit upwards: in a signed 8-bit type, the bits of 255
    // become -1.
    return {Integer::ofStored(isSigned(type) ? bits << unused >> unused : bits, isSigned(type)), type};
}

TEST(ExactArithmetic, AgreesWithFractions)
{
    std::mt19937_64 random(3);
    for (int round = 0; round < 20000; ++round) {
        // Every other round goes on with products, which need more than 128 bits.
        ExactValue first = randomValue(random), second = randomValue(random);
        if (round % 2 != 0) {
            first = multiply(first, randomValue(random));
            second = multiply(randomValue(random), second);
        }
        SCOPED_TRACE(textOf(first) + " and " + textOf(second));
        const Fraction left = valueOf(first), right = valueOf(second);
        struct Result {
            ExactValue actual;
            Fraction expected;
        };
        for (const auto& [actual, expected] : {
                 Result{add(first, second), left + right},
                 Result{subtract(first, second), left - right},
                 Result{multiply(first, second), left * right},
                 Result{negate(first), -left},
             }) {
            ASSERT_EQ(valueOf(actual), expected);
            // A result must also fit the type it comes with, or later operations would start from
            // a wrong range.
            ASSERT_TRUE(isInRange(actual)) << textOf(actual);
        }
        ASSERT_EQ(compare(first, second), left > right ? 1 : left < right ? -1 : 0);
        // The stored 8 with exponent -3 is 1.0. The product has another type but the same value,
        // so compare must not depend on the representation.
        ASSERT_EQ(compare(first, multiply(first, {8, u(4, -3)})), 0); // times 1
    }
}

Wide floorOf(Fraction const& aValue)
{
    // Integer division cuts towards zero, which is too high for negative fractions: -3/2 gives -1
    // and has to become -2.
    const Wide cut = numerator(aValue) / denominator(aValue);
    return cut > aValue ? cut - 1 : cut;
}

Wide rounded(Fraction const& aValue, fxpModeRounding aMode)
{
    const Fraction half(1, 2);
    // Adding a half before the floor sends ties upwards, so -2.5 becomes -2.
    const Wide nearest = floorOf(aValue + half);
    switch (aMode) {
    case FXP_ROUND_ZERO: return aValue < 0 ? -floorOf(-aValue) : floorOf(aValue);
    case FXP_ROUND_NEAR: return nearest;
    case FXP_ROUND_CEIL: return -floorOf(-aValue);
    // Ties go away from zero here, so negative values are mirrored: -2.5 becomes -floor(3), which
    // is -3.
    case FXP_ROUND_NEAR_CV: return aValue < 0 ? -floorOf(half - aValue) : nearest;
    // The value is a tie exactly when adding the half gives an integer. An odd result then goes
    // down to the even one: 2.5 gives 3 and then 2.
    case FXP_ROUND_CONVERGENT: return nearest == aValue + half && nearest % 2 != 0 ? nearest - 1 : nearest;
    case FXP_ROUND_FLOOR:
    case FXP_ROUND_SIMPLEST: break;
    }
    return floorOf(aValue);
}

TEST(CastOfExactValue, RoundsAndFitsProductsLikeFractions)
{
    std::mt19937_64 random(4);
    int events[4] = {};
    for (int round = 0; round < 20000; ++round) {
        // The target's most significant bit is near the product's, so that some casts overflow and some don't.
        const ExactValue product = multiply(randomValue(random), randomValue(random));
        fxpDataTypeProp type = randomValue(random).type;
        // Every fourth target is longer than 128 bits.
        if (round % 4 == 0) type.wordLength += 128;
        type.fixedExponent =
            product.type.fixedExponent + int(product.value.length()) - type.wordLength + int(random() % 9) - 4;
        const auto mode = fxpModeRounding(random() % 7);
        const auto overflow = fxpModeOverflow(random() % 2);

        // A signed 8-bit type gives end 256 and half 128, hence the range from -128 to 127; for an
        // unsigned type, half is 0.
        const Wide end = Wide(1) << type.wordLength, half = isSigned(type) ? end / 2 : Wide(0);
        const Wide min = -half, max = end - half - 1;
        // Dividing by the target's power of two gives the stored number before rounding. Range and
        // event are judged after rounding, which can itself push a value over the limit.
        Wide expected = rounded(timesPowerOfTwo(valueOf(product), -type.fixedExponent), mode);
        Event event = Event::none;
        if (expected < min || expected > max) {
            event = overflow == FXP_OVERFLOW_WRAP ? Event::wrap
                    : expected < min              ? Event::saturateToMin
                                                  : Event::saturateToMax;
            // The remainder of a negative number is negative, so end is added and the remainder
            // taken again. In signed 8 bits, -300 gives -172, then 84, and ends as -44.
            const Wide wrapped = ((expected - min) % end + end) % end + min;
            expected = event == Event::wrap ? wrapped : expected < min ? min : max;
        }

        const Fitted<Integer> actual = cast(product, type, mode, overflow);
        ASSERT_EQ(wide(actual.value), expected)
            << textOf(product) << " to " << textOf(type) << ", rounding mode " << mode << ", overflow " << overflow;
        ASSERT_EQ(actual.event, event) << textOf(product) << " to " << textOf(type);
        ++events[int(event)];
    }
    // Each of the four outcomes has to occur often enough, or the random targets would no longer
    // test it.
    for (const int count : events) EXPECT_GT(count, 500);
}

TEST(CastOfExactValue, CostsNothingForDistantExponents)
{
    const ExactValue high{-3, s(8, 2000000000)}, low{-3, s(8, -2000000000)};
    const auto saturated = cast(high, s(8), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    EXPECT_EQ(saturated.value, -128);
    EXPECT_EQ(saturated.event, Event::saturateToMin);
    // All low bits of such a large multiple of a power of two are zero, so wrapping leaves 0.
    EXPECT_EQ(cast(high, s(8), FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP).value, 0);
    EXPECT_EQ(cast(low, s(8), FXP_ROUND_NEAR_CV, FXP_OVERFLOW_WRAP).value, 0);
    // The value is just below zero: rounding to nearest gives 0, but the floor is -1.
    EXPECT_EQ(cast(low, s(8), FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP).value, -1);
}

} // namespace
