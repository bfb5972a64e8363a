/*
 * Checks arithmetic that chooses the type of its result: doubles, sums and products get a
 * fixed-point type fitted to them, quotients take a given type, and interpolation stays in the
 * type of its ends. The helpers pair each value with its type and turn results into exact
 * fractions, so that a lost bit can't hide behind the rounding of a double. Random and exhaustive
 * runs test the values, while tables pin down the chosen types, the cut to 128 bits, slopes and
 * biases, floating operands and ties.
 */
#include <ktvarnex/fx1/fxp_util/scalar/pseudoFloat.h>

#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <random>

namespace {

using namespace pseudoFloat;

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kMax = std::numeric_limits<double>::max();

// The functions under test write both members, so a value must be read with the type that came
// with it.
struct Number {
    fxpScalarOversized value = {};
    fxpDataTypeProp type = {};
};

// Reads the bits as signed or unsigned by the type, in an integer wider than the 128 bits of the
// storage, so exact sums and products of the tests have room.
Wide storedOf(Number const& aNumber)
{
    return wide(Integer::ofStored(loadStored(aNumber.value, aNumber.type), isSigned(aNumber.type)));
}
// Stored integer times 2^exponent, without slope and bias, so it is right for binary-point types
// alone.
Fraction valueOf(Number const& aNumber) { return timesPowerOfTwo(storedOf(aNumber), aNumber.type.fixedExponent); }

// Turns a finite double into an exact fraction. The mantissa from frexp has at most 53 bits, so
// scaling it by 2^53 gives a whole number: 0.75 becomes 6755399441055744 * 2^-53.
Fraction fraction(double aValue)
{
    int exponent;
    const double mantissa = std::frexp(aValue, &exponent);
    return timesPowerOfTwo(Wide(std::int64_t(std::ldexp(mantissa, 53))), exponent - 53);
}

Number best(double aValue)
{
    Number result;
    castDoubleToBestFso(nullptr, result.value, result.type, aValue);
    return result;
}
Number add(Number const& aFirst, Number const& aSecond)
{
    Number result;
    addFsoToBestFso(nullptr, result.value, result.type, aFirst.value, aFirst.type, aSecond.value, aSecond.type);
    return result;
}
Number multiply(Number const& aFirst, Number const& aSecond)
{
    Number result;
    mulFsoBestFso(nullptr, result.value, result.type, aFirst.value, aFirst.type, aSecond.value, aSecond.type);
    return result;
}

/// Formats a number as "<stored integer> in <type>".
std::string textOf(Number const& aNumber) { return storedOf(aNumber).str() + " in " + textOf(aNumber.type); }

TEST(PseudoFloat, ADoubleTakesTheFewestBits)
{
    // Trailing zero bits move into the exponent, so -8 is -2 * 2^2. A negative power of two takes
    // two bits rather than one: -1 is stored as -2 with the exponent -1. The largest double needs
    // all 53 bits, 2^53 - 1 at 2^971.
    struct {
        double value;
        char const* expected;
    } const cases[] = {
        {0.0, "0 in u1 e-1000"},
        {-0.0, "0 in u1 e-1000"},
        {1.0, "1 in u1 e0"},
        {0.75, "3 in u2 e-2"},
        {-1.0, "-2 in s2 e-1"},
        {-8.0, "-2 in s2 e2"},
        {-3.0, "-3 in s3 e0"},
        {5e-324, "1 in u1 e-1074"},
        {-1.5e-323, "-3 in s3 e-1074"},
        {0x1p1023, "1 in u1 e1023"},
        {kMax, "9007199254740991 in u53 e971"},
    };
    for (auto const& [value, expected] : cases) EXPECT_EQ(textOf(best(value)), expected) << value;
    for (const double value : {kInfinity, -kInfinity, std::nan("")}) {
        const Number number = best(value);
        // Compares bytes, because a NaN is unequal to itself.
        EXPECT_TRUE(sameType(number.type, kDoubleType) && std::memcmp(&number.value.FltPt, &value, 8) == 0) << value;
    }
}

TEST(PseudoFloat, SumsAndProductsOfDoublesAreExact)
{
    // A fixed seed makes each run use the same numbers.
    std::mt19937_64 random(9);
    const auto nextDouble = [&] { // up to 53 bits, often fewer
        const auto bits = std::int64_t(random()) >> (11 + random() % 52);
        // The exponents from -40 to 23 keep the results within 128 bits: an operand is at most
        // 2^52 * 2^23 = 2^75 with its lowest bit at 2^-40, so a sum takes at most 117 bits with
        // its sign. With a wider spread the sums would be cut and no longer exact.
        return std::ldexp(double(bits), int(random() % 64) - 40);
    };
    for (int round = 0; round < 20000; ++round) {
        const double first = nextDouble(), second = nextDouble();
        SCOPED_TRACE(testing::Message() << std::hexfloat << first << ", " << second);
        Number sum, difference, product;
        addDoubleToBestFso(nullptr, sum.value, sum.type, first, second);
        subtractDoubleToBestFso(nullptr, difference.value, difference.type, first, second);
        mulDoubleFsoToBestFso(nullptr, product.value, product.type, first, best(second).value, best(second).type);
        ASSERT_EQ(valueOf(sum), fraction(first) + fraction(second));
        ASSERT_EQ(valueOf(difference), fraction(first) - fraction(second));
        ASSERT_EQ(valueOf(product), fraction(first) * fraction(second));
    }
}

TEST(PseudoFloat, SumsAndProductsOfEveryTwoSmallTypesAreExact)
{
    // Each bit pattern of 1 to 4 bits, signed and unsigned, at four exponents: 30 * 2 * 4 = 240
    // numbers, and 57600 pairs.
    std::vector<Number> numbers;
    for (int length = 1; length <= 4; ++length)
        for (const int exponent : {-3, 0, 1, 4})
            for (const bool isSigned : {false, true})
                for (int stored = 0; stored < 1 << length; ++stored) {
                    // The reference is good until the next emplace_back, which may move the
                    // elements.
                    Number& number = numbers.emplace_back(Number{{}, makeFixedPoint(isSigned, length, exponent)});
                    storeBits(number.value, number.type, Uint128(stored));
                }
    for (Number const& first : numbers)
        for (Number const& second : numbers) {
            const Number sum = add(first, second), product = multiply(first, second);
            ASSERT_TRUE(valueOf(sum) == valueOf(first) + valueOf(second) &&
                        valueOf(product) == valueOf(first) * valueOf(second))
                << textOf(first) << " and " << textOf(second) << " give " << textOf(sum) << " and " << textOf(product);
        }
}

TEST(PseudoFloat, ResultsHaveTheTypesOfTheirRules)
{
    const Number half = best(0.5), one = best(1.0), three = best(3.0), zero = best(0.0);
    // The stored 3 is read with the slope 1.5, which makes it 4.5.
    const Number sloped = {best(3.0).value, makeFixedPoint(false, 8, 0, 1.5)};
    // Adding zero returns the other operand with its type, even a sloped one. The square of 4.5
    // multiplies the slopes to 2.25, split into 2^1 * 1.125, and 9 * 2.25 is 20.25. For 2^200 + 1,
    // 128 bits reach down to 2^73, so the 1 is lost; for 2^127 + 0.75 the last bit is worth 1, and
    // the sum is rounded up to 2^127 + 1.
    struct {
        Number result;
        char const* expected;
    } const cases[] = {
        {add(zero, sloped), "3 in u8 e0 *1.5 +0"}, // stays as it is
        {add(sloped, zero), "3 in u8 e0 *1.5 +0"},
        {add(one, half), "3 in u2 e-1"}, // the bits don't overlap, so there is no carry
        {add(one, one), "2 in u2 e0"},
        {add(one, best(-1.0)), "0 in s3 e-1"},
        {multiply(three, half), "3 in u2 e-1"}, // a power of two adds no bit
        {multiply(three, three), "9 in u4 e0"},
        {multiply(sloped, sloped), "9 in u4 e1 *1.125 +0"},
        {add(best(0x1p200), one), "170141183460469231731687303715884105728 in u128 e73"},
        {add(best(0x1p127), best(0x1.8p-1)), "170141183460469231731687303715884105729 in u128 e0"},
    };
    for (auto const& [result, expected] : cases) EXPECT_EQ(textOf(result), expected);
}

TEST(PseudoFloat, OperandsEnterWithTheirSlopesAndBiases)
{
    // Makes a signed 8-bit number worth aStored * aSlope + aBias.
    const auto scaled = [](int aStored, double aSlope, double aBias) {
        Number number = {{}, makeFixedPoint(true, 8, 0, aSlope, aBias)};
        storeBits(number.value, number.type, Uint128(aStored));
        return number;
    };
    // The expected fractions use the exact values of the doubles, so 1.1 and 0.3 enter with all
    // their bits. Two biases give (4.5 + 100) * (-5 + 1) = -418. In the row that is cut, the
    // stored 1 vanishes beside 2^200 and leaves 2^199.
    struct {
        char const* name;
        Number result;
        Fraction expected;
    } const cases[] = {
        {"4.5 + 4", add(scaled(3, 1.5, 0), best(4.0)), fraction(8.5)},
        {"4 + 103", add(best(4.0), scaled(3, 1.0, 100)), 107},
        {"all bits of a slope", add(scaled(-77, 1.1, 0.3), best(1.0)), fraction(1.1) * -77 + fraction(0.3) + 1},
        {"cut to 128 bits", add(scaled(1, 1.0, 0x1p200), best(-0x1p199)), fraction(0x1p199)},
        {"103 * 5", multiply(scaled(3, 1.0, 100), best(5.0)), 515},
        {"two biases", multiply(scaled(3, 1.5, 100), scaled(-5, 1.0, 1)), -418},
        {"zero by its bias", multiply(best(5.0), scaled(-3, 1.0, 3)), 0},
    };
    for (auto const& [name, result, expected] : cases) {
        // Has to hold before valueOf can be trusted with the result, since that leaves out slope
        // and bias.
        EXPECT_TRUE(isBinaryPoint(result.type)) << name;
        EXPECT_EQ(valueOf(result), expected) << name;
    }
    const Number mixed = multiply(scaled(3, 1.5, 0), scaled(3, 1.0, 100));
    // One operand has just a slope here and the other a bias. The product 4.5 * 103 = 463.5 is
    // read through the conversion to double, which takes the slope and bias of the result into
    // account.
    EXPECT_EQ(fhpConvertFat2RwvDbl(&mixed.value, &mixed.type), 4.5 * 103);
}

TEST(PseudoFloat, FloatingOperandsAreCombinedAsDoubles)
{
    // An infinite operand makes the result a floating-point one, read from FltPt.
    Number infinite = best(kInfinity), result;
    EXPECT_EQ(add(infinite, best(1.0)).value.FltPt, kInfinity);
    EXPECT_EQ(multiply(best(-2.0), infinite).value.FltPt, -kInfinity);
    mulDoubleFsoToBestFso(nullptr, result.value, result.type, kInfinity, best(-2.0).value, best(-2.0).type);
    EXPECT_EQ(result.value.FltPt, -kInfinity);

    Number single = {{}, kSingleType};
    single.value.FltPt = 1.5;
    // Finite floating operands lead back to a fitted fixed-point type: 1.5 + 1 = 2.5 is 5 halves.
    EXPECT_EQ(textOf(add(single, best(1.0))), "5 in u3 e-1");
    EXPECT_EQ(textOf(multiply(single, best(3.0))), "9 in u4 e-1");
}

TEST(PseudoFloat, QuotientsTakeTheGivenType)
{
    constexpr fxpDataTypeProp kHalves = makeFixedPoint(true, 8, -1);
    // In halves, 5 / 4 is 2.5 and 7 / 4 is 3.5; these ties go to the even 2 and 4, that is to 1.0
    // and 2.0. Quotients out of range saturate at 63.5 or -64, and so do a division of -1 by zero
    // and an infinite dividend.
    struct {
        double first, second, expected;
    } const cases[] = {
        {5.0, 4.0, 1.0},     {7.0, 4.0, 2.0},    {-5.0, 4.0, -1.0},
        {1000.0, 3.0, 63.5}, {-1.0, 0.0, -64.0}, {kInfinity, 2.0, 63.5},
    };
    for (auto const& [first, second, expected] : cases) {
        const Number dividend = best(first), divisor = best(second);
        fxpScalarOversized quotient;
        divFsoBestFso(nullptr, quotient, kHalves, dividend.value, dividend.type, divisor.value, divisor.type);
        EXPECT_EQ(fhpConvertFat2RwvDbl(&quotient, &kHalves), expected) << first << " / " << second;
    }
}

/// Interpolates or extrapolates between two stored integers.
template <class Int>
Int interpolate(fxpDataTypeProp const& aType, std::array<Int, 2> aEnds, double aX, double aFirstX, double aSecondX,
                bool aExtrapolates)
{
    Int result;
    FXP::simOnlyLagrange(nullptr, &result, &aEnds[0], &aEnds[1], &aType, aX, aFirstX, aSecondX, aExtrapolates);
    return result;
}

TEST(PseudoFloat, InterpolationStaysBetweenTheEndsUnlessItExtrapolates)
{
    // The ends are 10 and 20. At x = 4 between 1 and 3 the line reaches 25, which clamping holds
    // at 20; at x = 50 it reaches 255, which saturates at 127. Positions may run downwards, and
    // when both are equal the first end is the result.
    struct {
        double x, firstX, secondX;
        int clamped, extrapolated;
    } const cases[] = {
        {2.0, 1.0, 3.0, 15, 15}, {1.0, 1.0, 3.0, 10, 10},  {3.0, 1.0, 3.0, 20, 20}, {0.0, 1.0, 3.0, 10, 5},
        {4.0, 1.0, 3.0, 20, 25}, {2.0, 3.0, 1.0, 15, 15},  {4.0, 3.0, 1.0, 10, 5},  {0.0, 3.0, 1.0, 20, 25},
        {5.0, 1.0, 1.0, 10, 10}, {50., 1.0, 3.0, 20, 127}, {1.5, 1.0, 3.0, 13, 13}, // 12.5: the tie goes away from 0
    };
    // Slope and bias don't change the stored result: the two weights add up to 1, so the same
    // integers are expected for both types.
    for (fxpDataTypeProp const& type : {makeFixedPoint(true, 8), makeFixedPoint(true, 8, -3, 1.5, 100.0)})
        for (auto const& [x, firstX, secondX, clamped, extrapolated] : cases) {
            SCOPED_TRACE(testing::Message() << "at " << x << " from " << firstX << " to " << secondX);
            const std::array<std::int8_t, 2> ends = {10, 20}, same = {10, 10};
            EXPECT_EQ(interpolate(type, ends, x, firstX, secondX, false), clamped);
            EXPECT_EQ(interpolate(type, ends, x, firstX, secondX, true), extrapolated);
            EXPECT_EQ(interpolate(type, same, x, firstX, secondX, true), 10);
        }
}

TEST(PseudoFloat, LongIntegersAreInterpolatedExactly)
{
    std::mt19937_64 random(7);
    // Rounds an exact fraction to the nearest integer, ties to even, as the floor of value + 1/2.
    // The division cuts towards zero, so a negative quotient with a remainder is lowered by one.
    // No remainder means a tie or a whole number of halves: 2.5 gives 6 / 2 = 3, which is odd and
    // becomes 2.
    const auto nearestEven = [](Fraction const& aValue) {
        const Fraction doubled = aValue * 2;
        const Wide up = numerator(doubled) + denominator(doubled), twice = 2 * denominator(doubled);
        Wide floor = up / twice;
        if (up < 0 && up % twice != 0) --floor;
        return up % twice == 0 && floor % 2 != 0 ? Wide(floor - 1) : floor;
    };
    for (int round = 0; round < 5000; ++round) {
        // Dividing by 7 fills the mantissa, so the positions and their differences aren't round
        // numbers that would hide a loss of bits.
        const double firstX = double(random() % 1000) / 8.0, secondX = firstX + double(1 + random() % 1000) / 7.0;
        const double x = firstX + (secondX - firstX) * double(random() % 1000) / 999.0;
        // Keeps x strictly between the ends, where it makes no difference whether extrapolation is
        // allowed; the two checks below pass different flags.
        if (x <= firstX || x >= secondX) continue;
        const auto exactly = [&](Wide const& aFirst, Wide const& aSecond) {
            // Each end is weighted by the distance of x from the opposite end, and the sum is
            // divided by the whole distance, which is positive because secondX lies above firstX.
            const Fraction left = fraction(x) - fraction(firstX), right = fraction(secondX) - fraction(x);
            return nearestEven((right * aFirst + left * aSecond) / (left + right));
        };
        const std::array<std::uint64_t, 2> ends = {random(), random()};
        const std::array<std::int64_t, 2> signedEnds = {std::int64_t(ends[0]), std::int64_t(ends[1])};
        SCOPED_TRACE(testing::Message() << ends[0] << " and " << ends[1] << " at " << std::hexfloat << x << " from "
                                        << firstX << " to " << secondX);
        ASSERT_EQ(interpolate(makeFixedPoint(false, 64, -9), ends, x, firstX, secondX, false),
                  exactly(ends[0], ends[1]));
        ASSERT_EQ(interpolate(makeFixedPoint(true, 64), signedEnds, x, firstX, secondX, true),
                  exactly(signedEnds[0], signedEnds[1]));
    }
}

} // namespace
