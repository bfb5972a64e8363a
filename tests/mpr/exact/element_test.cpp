/*
 * Tests the exact arithmetic on single elements: their value as a scaled integer, differences,
 * orders, signs, spacings, conversion to double, and the writing and reading of stored integers.
 * The tables build operands as Sample, which turns into the Element that the tested functions
 * take, and several results are compared as text, such as "22 in s11 e-2" for 22 * 2^-2. Random
 * elements are held against Boost fractions as an independent reference. In the results of sign
 * and compare, NaN or absent data shows as a code of -100 or below.
 */
#include "mpr/exact/element.h"

#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <random>
#include <type_traits>
#include <vector>

using namespace mpr;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

/// An element with its own memory. A stored integer is written as 128 bits, of which each container reads the lowest.
struct Sample {
    template <class Number> Sample(Number aNumber, fxpDataTypeProp const& aType) : type(aType)
    {
        // The argument's own type picks the path: 3.0 is converted to the container, while 3 is
        // the stored integer itself. For a scaled double type the number given is likewise the
        // stored one, before slope and bias.
        if constexpr (std::is_same_v<Number, double>) {
            fxpScalarOversized fat{};
            fat.FltPt = aNumber;
            fhpReformatFat2Thin(data, &fat, &aType);
        } else {
            // Widening extends the sign, so -1 sets all 128 bits and reads as -1 in s8 but as 2^64
            // - 1 in u64. This relies on the lowest byte coming first in memory.
            const Int128 stored = aNumber;
            std::memcpy(data, &stored, sizeof data);
        }
    }
    // The element points into data, so the sample must outlive it.
    operator Element() const { return {data, type}; }

    fxpDataTypeProp type;
    unsigned char data[16];
};
// A null pointer with an integer type: its sign, order and double come out as for NaN, which the
// type itself cannot hold.
const Element kNoData{nullptr, kBooleanType};

// The text pins the word and exponent as well as the value. A Boolean type ignores its slope and
// bias, so 7 stays 7. A scaled double multiplies two mantissas: 2.0 is 2^52 * 2^-51 and 1.5 is 3 *
// 2^51 * 2^-52, which gives 3 * 2^103 with exponent -103, that is 3.
TEST(ExactValueOfElement, HasTheTypeOfItsContainerAndScaling)
{
    struct Case {
        Sample element;
        char const* exact;
    };
    for (const auto& [element, exact] : {
             Case{{-5, s(12, 3)}, "-5 in s12 e3"},
             Case{{1, kBooleanType}, "1 in u8 e0"},
             Case{{7, makeType(FXP_MODE_BOOLEAN, false, 1, 4, 1.5, 2)}, "7 in u8 e0"},
             Case{{7, makeType(fxpModeDataType(6), false, 64)}, "7 in u8 e0"},
             Case{{-0.0, kDoubleType}, "0 in s54 e-1000"},
             Case{{0.1, kDoubleType}, "3602879701896397<<1 in s54 e-56"},
             Case{{2.0, scaledDouble(s(16, 4, 1, 0))}, "1<<52 in s54 e-47"},
             Case{{2.0, scaledDouble(s(16, 0, 1.5, 0))}, "3<<103 in s108 e-103"},
             Case{{1.5, kHalfType}, "12582912 in s25 e-23"},
             Case{{-1.0, kSingleType}, "-8388608 in s25 e-23"},
         })
        EXPECT_EQ(textOf(exactValue(element)), exact);
}

// If the second operand is zero, the first keeps its type. If only the first is zero, the second
// is negated in one more bit, so that even -2^63 has room for its opposite. Otherwise both go to
// the finer exponent: 10 * 2^-2 + 3 = 5.5 = 22 * 2^-2.
TEST(Difference, HasATypeThatDependsOnTheOperands)
{
    struct Case {
        Sample first, second;
        char const* difference;
    };
    // A shared slope is factored out: (4 - 1) * 1.5 = 4.5 = 9 * 2^51 * 2^-52. Shared biases
    // cancel, so 5 - 3 stays in s10, while 15 - 5.5 = 9.5 takes a longer word. A stored 0 with
    // bias 0.5 does not count as a zero operand.
    for (const auto& [first, second, difference] : {
             // One operand is zero.
             Case{{5, u(8)}, {0, u(8)}, "5 in u8 e0"},
             Case{{5, u(8)}, {-0.0, kHalfType}, "5 in u8 e0"},
             Case{{0, u(8)}, {5, u(8)}, "-5 in s9 e0"},
             Case{{0, u(8)}, {std::numeric_limits<std::int64_t>::min(), s(64)}, "1<<63 in s65 e0"},
             Case{{0, u(8)}, {0, s(16)}, "0 in u8 e0"},
             // Neither operand is zero.
             Case{{10, u(8, -2)}, {-3, s(8)}, "22 in s11 e-2"},
             Case{{3, u(8)}, {3, u(8)}, "0 in s10 e0"},
             Case{{2, u(8, 0, 1.5)}, {1, u(8)}, "1<<53 in s63 e-52"},
             // A common slope adjustment.
             Case{{4, u(8, 0, 1.5)}, {1, u(8, 0, 1.5)}, "9<<51 in s64 e-52"},
             Case{{4, u(8, 0, 1.5)}, {4, u(8, 0, 1.5)}, "0 in u1 e0"},
             // Biases.
             Case{{5, u(8, 0, 1, 10)}, {3, u(8, 0, 1, 2.5)}, "19<<50 in s62 e-51"},
             Case{{5, u(8, 0, 1, 10)}, {3, u(8, 0, 1, 10)}, "2 in s10 e0"},
             Case{{0, u(8, 0, 1, 0.5)}, {1, u(8)}, "-1<<52 in s64 e-53"},
             Case{{1, u(8)}, {0, u(8, 0, 1, 0.5)}, "1<<52 in s64 e-53"},
         })
        EXPECT_EQ(textOf(std::get<ExactValue>(subtract(first, second))), difference);
}

TEST(SpecialValues, DecideDifferencesAndOrders)
{
    // Infinity, minus infinity, NaN and a finite value, against each other.
    constexpr int kNan = -101;
    // Rows are the first operand and columns the second, in the order of kNumbers. Infinity minus
    // itself is NaN here, whereas kOrders has the two as equal.
    constexpr int kSigns[4][4] = {{kNan, 1, kNan, 1}, {-1, kNan, kNan, -1}, {kNan, kNan, kNan, kNan}, {-1, 1, kNan, 0}};
    // NaN in both operands gives -100, in the first alone -101 and in the second alone -102.
    constexpr int kOrders[4][4] = {{0, 1, -102, 1}, {-1, 0, -102, -1}, {-101, -101, -100, -101}, {-1, 1, -102, 0}};
    constexpr double kNumbers[] = {kInfinity, -kInfinity, kNaN, 5.0};

    // In the last type 5.0 stands for 5 * 6 - 7 = 23. The tables still hold, since a finite
    // positive slope and a finite bias leave infinities as they are.
    for (fxpDataTypeProp const& type : {kDoubleType, kSingleType, kHalfType, scaledDouble(s(16, 2, 1.5, -7))})
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column) {
                const Sample first(kNumbers[row], type), second(kNumbers[column], type);
                SCOPED_TRACE(textOf(type) + ": " + std::to_string(row) + ", " + std::to_string(column));
                const Difference difference = subtract(first, second);
                // The variant holds a double as soon as one operand is not finite, and an
                // ExactValue for two finite ones.
                EXPECT_EQ(std::holds_alternative<double>(difference), row != 3 || column != 3);
                EXPECT_EQ(sign(difference), kSigns[row][column]);
                if (kSigns[row][column] == kNan) {
                    EXPECT_TRUE(
                        std::signbit(std::get<double>(difference))); // every NaN result is the same, negative one
                }
                EXPECT_EQ(compare(first, second), kOrders[row][column]);
            }

    // The absent operand comes second in the subtraction and still yields -101, because sign tells
    // of the result and not of which operand was NaN.
    const Sample five(5, u(8));
    EXPECT_EQ(sign(subtract(five, kNoData)), -101);
    EXPECT_EQ(compare(kNoData, five), -101);
    EXPECT_EQ(sign(kNoData), -101);
    EXPECT_TRUE(std::isnan(toDouble(kNoData)));
}

struct Valued {
    Sample element;
    Fraction value;
};

/// Returns an element of any type and container. Values and scalings are few, so that ties and zeros are frequent.
Valued randomElement(std::mt19937_64& aRandom)
{
    // Draws once per call. A choice listed twice is twice as likely, and all choices must have one
    // type, from which std::array deduces its own.
    const auto oneOf = [&](auto... aChoices) { return std::array{aChoices...}[aRandom() % sizeof...(aChoices)]; };
    // One element in eight gets an exponent from -150 to 149, so that operands can lie far apart.
    // The others stay within -2 to 2, where ties are likely.
    const int exponent = aRandom() % 8 == 0 ? int(aRandom() % 300) - 150 : int(aRandom() % 5) - 2;
    const double slope = oneOf(1.0, 1.0, 1.5, 1.1), bias = oneOf(0.0, 0.0, 0.5, -3.0, 0.1);
    // The fraction takes the double nearest to 1.1 and not eleven tenths, as that double is what
    // the type is given.
    const Fraction factor = timesPowerOfTwo(Fraction(slope), exponent);

    if (aRandom() % 2 == 0) {
        const fxpDataTypeProp type =
            oneOf(kDoubleType, kSingleType, kHalfType, scaledDouble(s(16, exponent, slope, bias)));
        // Halves from -4 to 4, which half precision holds exactly.
        double number = (int(aRandom() % 17) - 8) / 2.0;
        // A number from 0 to 16 with up to 53 significant bits. Half precision is left out because
        // it would round the number, and the reference would no longer match the element.
        if (!isHalf(type) && aRandom() % 2 == 0) number = std::ldexp(aRandom(), -60);
        // Rounded before use, so that the reference sees the number that single precision stores.
        if (isSingleMode(type)) number = float(number);
        return {{number, type}, isScaledDouble(type) ? number * factor + Fraction(bias) : Fraction(number)};
    }
    if (aRandom() % 8 == 0) {
        const int stored = aRandom() % 2;
        return {{stored, kBooleanType}, stored};
    }
    // The length is above half the container, for instance 17 to 32 for 32 bits, so that the word
    // needs the container that was drawn.
    const int container = oneOf(8, 16, 32, 64, 128), length = container - int(aRandom() % (container / 2));
    const fxpDataTypeProp type = makeFixedPoint(aRandom() % 2 != 0, length, exponent, slope, bias);
    // The small choice is 0 to 4 or, wrapped around in 64 bits, 2^64 - 4 to 2^64 - 1, whose lowest
    // bits are those of -4 to -1.
    const Uint128 bits = aRandom() % 2 == 0 ? aRandom() % 9 - 4 : Uint128(aRandom()) << 64 | aRandom();
    const int unused = 128 - length;
    // Shifting up drops the bits above the word. Shifting back copies the sign bit for signed
    // types and fills with zeros for unsigned ones: five set bits become -1 or 31.
    const Int128 stored = isSigned(type) ? Int128(bits << unused) >> unused : Int128(bits << unused >> unused);
    // An unsigned 128-bit word with its top bit set is negative as Int128, so it passes through
    // Uint128 on its way to the reference.
    return {{stored, type}, (isSigned(type) ? Wide(stored) : Wide(Uint128(stored))) * factor + Fraction(bias)};
}

TEST(RandomElements, AgreeWithFractions)
{
    // The fixed seed makes a failure repeatable.
    std::mt19937_64 random(5);
    int equal = 0, zeros = 0;
    for (int round = 0; round < 50000; ++round) {
        const auto [first, left] = randomElement(random);
        const auto [second, right] = randomElement(random);
        SCOPED_TRACE(textOf(first.type) + " " + left.str() + " and " + textOf(second.type) + " " + right.str());

        // std::get throws if the difference is a double, which must not happen for the finite
        // elements drawn here.
        const ExactValue exact = exactValue(first), difference = std::get<ExactValue>(subtract(first, second));
        ASSERT_EQ(valueOf(exact), left);
        // Equal fractions do not show that the word is long enough for the value, so the range of
        // the type is checked separately.
        ASSERT_TRUE(isInRange(exact)) << textOf(exact);
        ASSERT_EQ(valueOf(difference), Fraction(left - right));
        ASSERT_TRUE(isInRange(difference)) << textOf(difference);

        const int order = left > right ? 1 : left < right ? -1 : 0;
        ASSERT_EQ(compare(first, second), order);
        ASSERT_EQ(sign(Difference(difference)), order);
        ASSERT_EQ(sign(first), left > 0 ? 1 : left < 0 ? -1 : 0);
        equal += order == 0;
        zeros += left == 0;
    }
    // Without these counts, a generator that hardly drew ties or zeros would leave those paths
    // untested and the test would still pass.
    EXPECT_GT(equal, 300);
    EXPECT_GT(zeros, 300);
}

TEST(Order, IsExactOrThatOfRoundedValues)
{
    struct Case {
        Sample first, second;
        int exact, rounded;
    };
    // Near 2^60 doubles are 256 apart. So 2^60 + 2 ties with 2^60 + 1, written as kLong with bias
    // 1, once both are rounded. Two elements of the same type are still told apart there, as kLong
    // + 1 and kLong show.
    constexpr Int128 kLong = Int128{1} << 60;
    // NaN gives 2 in the rounded order, whichever operand it is. In the last case the exact values
    // are 1.5 and 1.125 times the smallest double, which differ, but rounding makes them tie.
    for (const auto& [first, second, exact, rounded] : {
             Case{{3, u(8)}, {12, u(16, -2)}, 0, 0},
             Case{{3, u(8)}, {11, u(16, -2)}, 1, 1},
             Case{{-1, s(6)}, {-1, s(8)}, 0, 0},
             Case{{-1, s(128)}, {0, s(128)}, -1, -1},
             Case{{1, s(64, 100)}, {1, u(16, -40)}, 1, 1},
             Case{{kLong + 1, s(64, 0, 1.5, 3)}, {kLong, s(64, 0, 1.5, 3)}, 1, 1},
             Case{{kLong + 2, s(64)}, {kLong, s(64, 0, 1, 1)}, 1, 0},
             Case{{1.0, kHalfType}, {1, u(16)}, 0, 0},
             Case{{-0.0, kHalfType}, {0.0, kHalfType}, 0, 0},
             Case{{kNaN, kHalfType}, {1.0, kHalfType}, -101, 2},
             Case{{1.0, kHalfType}, {kNaN, kHalfType}, -102, 2},
             // 0.75 of the smallest double
             Case{{0x1p-1074, scaledDouble(s(16, 0, 1.5, 0))}, {0x3p-1074, scaledDouble(s(16, -2, 1.5, 0))}, 1, 0},
         })
        EXPECT_EQ(std::pair(compare(first, second), compareRounded(first, second)), std::pair(exact, rounded))
            << textOf(first.type) << " and " << textOf(second.type);

    // With a NaN slope an element does not even equal itself, although type and stored integer
    // agree.
    const Sample one(1, s(8, 0, kNaN));
    EXPECT_EQ(compareRounded(one, one), 2);
}

// The stored integer alone does not decide the sign: 2 * 2^-2 - 0.5 is 0, a stored 0 with bias
// -0.5 is negative, and -3 + 3.5 is positive.
TEST(SignOfElement, SeesABiasThatCancelsTheRest)
{
    EXPECT_EQ(sign(Sample(2, u(8, -2, 1, -0.5))), 0);
    EXPECT_EQ(sign(Sample(0, u(8, 0, 1, -0.5))), -1);
    EXPECT_EQ(sign(Sample(-3, s(16, 0, 1, 3.5))), 1);
    EXPECT_EQ(sign(Sample(-kInfinity, scaledDouble(s(16, 0, 1, 5)))), -1);
}

// The two 64-bit halves of a long word are rounded one after the other, so the last bit can differ
// from a single rounding. For 2^64 + 2^63 + 2049 the lower half becomes 2^63 + 2048. The sum then
// lies midway between two doubles that are 4096 apart and goes to the even one, 1.5 * 2^64.
TEST(ElementAsDouble, RoundsEach64Bits)
{
    struct Case {
        Sample element;
        double number;
    };
    constexpr Int128 k64 = Int128{1} << 64;
    for (const auto& [element, number] : {
             Case{{-1, s(128, -3)}, -0.125},
             Case{{-k64, s(128)}, -0x1p64},
             Case{{k64 + 1, u(128)}, 0x1p64},
             Case{{k64 + k64 / 2 + 2049, u(128)}, 0x1.8p64}, // the nearest double is the next one
             Case{{-1, u(64)}, 0x1p64},
             Case{{-1, u(128, 896)}, kInfinity},
             Case{{-1, s(8, -2000)}, 0.0},
             Case{{3, u(8, 2147483647)}, kInfinity},
             Case{{3, u(8, -1, 1.5, 2)}, 4.25},
             Case{{3.0, scaledDouble(s(16, -1, 1.5, 2))}, 4.25},
             Case{{1, makeType(FXP_MODE_BOOLEAN, false, 1, 4, 1.5, 2)}, 1.0},
             Case{{-1.5, kHalfType}, -1.5},
             Case{{0x1p-149, kSingleType}, 0x1p-149},
         })
        EXPECT_EQ(toDouble(element), number) << textOf(element.type);
}

// The type counts as well as the value: 1 in u54 has no result because the word is longer than 53
// bits, and neither has a type with slope 1.5 or bias 2. At the lower end 2^-1074 exists, but 3 *
// 2^-1075 would lose a bit. Zero survives an exponent of -1100.
TEST(ExactDouble, ExistsWhereNoBitIsLost)
{
    struct Case {
        Sample element;
        std::optional<double> number;
    };
    for (const auto& [element, number] : {
             Case{{(Int128{1} << 53) - 1, u(53)}, 0x1.fffffffffffffp52},
             Case{{1, s(54, 3)}, 8.0},
             Case{{1, u(54)}, {}},
             Case{{1, u(8, -1074)}, 0x1p-1074},
             Case{{3, u(8, -1075)}, {}},
             Case{{1, u(8, -1100)}, {}},
             Case{{0, u(8, -1100)}, 0.0},
             Case{{1, u(8, 1024)}, {}},
             Case{{1, u(8, 0, 1.5)}, {}},
             Case{{1, u(8, 0, 1, 2)}, {}},
             Case{{-1.5, kHalfType}, -1.5},
             Case{{1.0, kDoubleType}, {}},
             Case{{1, kBooleanType}, {}},
         })
        EXPECT_EQ(exactDouble(element), number) << textOf(element.type);
}

// With a fixed exponent the spacing is the slope, whatever the number and bias: 2^2 * 1.5 = 6 = 3
// * 2^51 * 2^-50. For floating types it follows the number and stops shrinking at the smallest
// subnormal, 2^-1074 for doubles. Infinity and NaN give the placeholder 2^-1.
TEST(Spacing, IsThatOfTheTypeOrOfTheNumber)
{
    struct Case {
        Sample element;
        char const* spacing;
    };
    for (const auto& [element, distance] : {
             Case{{100, u(8, 3, 1, 2)}, "1 in u8 e3"},
             Case{{100, s(16, 2, 1.5, 2)}, "3<<51 in s70 e-50"},
             Case{{100.0, scaledDouble(s(16, 2, 1.5, 2))}, "3<<51 in s70 e-50"},
             Case{{100.0, scaledDouble(s(16, 2, 1, 0))}, "1 in s16 e2"},
             Case{{1, kBooleanType}, "1 in u8 e0"},
             Case{{-1.0, kDoubleType}, "1 in s54 e-52"},
             Case{{1.5, kDoubleType}, "1 in s54 e-52"},
             Case{{0.0, kDoubleType}, "1 in s54 e-1074"},
             Case{{0x1.8p-1070, kDoubleType}, "1 in s54 e-1074"},
             Case{{kInfinity, kDoubleType}, "1 in s54 e-1"},
             Case{{3.0, kSingleType}, "1 in s25 e-22"},
             Case{{0.0, kSingleType}, "1 in s25 e-149"},
             Case{{0x1.8p-140, kSingleType}, "1 in s25 e-149"},
             Case{{kNaN, kSingleType}, "1 in s25 e-1"},
             Case{{1.0, kHalfType}, "1 in s12 e-10"},
             Case{{0x1p-20, kHalfType}, "1 in s12 e-24"},
             Case{{0.0, kHalfType}, "1 in s12 e-24"},
             Case{{kInfinity, kHalfType}, "1 in s12 e-1"},
         })
        EXPECT_EQ(textOf(spacing(element)), distance) << textOf(element.type);
}

TEST(Element, IsWrittenAndReadWithinItsWordAndContainer)
{
    // The lengths lie on and beside the limits of containers and of 64-bit words.
    for (const int length : {1, 7, 8, 9, 32, 33, 64, 65, 127, 128, 129, 191, 192, 193, 300})
        for (const bool hasSign : {false, true}) {
            // The exponent -length makes the top bit worth one half, whatever the length.
            const fxpDataTypeProp type = makeFixedPoint(hasSign, length, -length);
            SCOPED_TRACE(textOf(type));
            const std::size_t size = fxpDataTypeProp_GetSize(&type);
            const Integer top = Integer(1) << (length - 1), value = hasSign ? -top : top;

            // Only the top bit of the word is set; the bit above it is lost. The element is not aligned.
            std::vector<unsigned char> bytes(size + 2, 0x55), expected = bytes;
            // Builds the expected bytes: bits above the word repeat the sign for signed types and
            // are 0 for unsigned ones. The first and last byte lie outside the element and must
            // keep 0x55.
            for (std::size_t bit = 0; bit < 8 * size; ++bit) {
                const bool isSet = int(bit) == length - 1 || (hasSign && int(bit) >= length);
                expected[1 + bit / 8] = (expected[1 + bit / 8] & ~(1 << bit % 8)) | isSet << bit % 8;
            }
            writeStoredInteger(&bytes[1], type, top * 3);
            EXPECT_EQ(bytes, expected);

            // Flips the highest bit of the container if the word does not reach it. Reading must
            // ignore that bit.
            if (std::size_t(length) < 8 * size) bytes[size] ^= 0x80; // above the word
            const mpr::Element element = {&bytes[1], type};
            EXPECT_TRUE(storedInteger(element) == value);
            EXPECT_EQ(toDouble(element), hasSign ? -0.5 : 0.5);
        }
}

} // namespace
