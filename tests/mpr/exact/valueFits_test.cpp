/*
 * Tests whether a value of one type can be held by another without any change, and two related
 * questions: which signs a type can hold, and which plain binary type covers a scaled one. Small
 * types are checked against a list of all their values, and random floating-point numbers against
 * a conversion there and back. Tables cover long words, extreme exponents, infinities, NaN and
 * null data, where such a reference would not do.
 */
#include <ktvarnex/mpr/exact/valueFits.h>

#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktplatform/half.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeText.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <random>
#include <utility>
#include <vector>

using namespace VARNEX;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

/// Every value of a small type, in the order of its stored integers.
std::vector<double> valuesOf(fxpDataTypeProp const& aType)
{
    std::vector<double> values;
    // A signed type of 3 bits has the count 8 and runs from -4 to 3, an unsigned one from 0 to 7.
    const int count = 1 << aType.wordLength, min = isSigned(aType) ? -count / 2 : 0;
    for (int stored = min; stored < min + count; ++stored) values.push_back(stored * totalSlope(aType) + aType.bias);
    return values;
}

TEST(ValueFits, WhenAStoredIntegerStandsForIt)
{
    std::vector<fxpDataTypeProp> types;
    // These slopes and biases are short binary fractions, so valuesOf computes without rounding
    // and its results can be compared with ==.
    for (const double slope : {1.0, 1.25, 1.5})
        for (const double bias : {0.0, 3.0, -0.5})
            for (int exponent = -1; exponent <= 1; ++exponent)
                for (int length = 1; length <= 4; ++length)
                    for (const bool isSigned : {false, true})
                        types.push_back(makeFixedPoint(isSigned, length, exponent, slope, bias));

    for (auto const& to : types) {
        const std::vector<double> held = valuesOf(to);
        for (auto const& from : types) {
            // Starts at the lowest stored integer and counts up along with valuesOf, so that
            // element and value belong together.
            int stored = isSigned(from) ? -1 << (from.wordLength - 1) : 0;
            for (const double value : valuesOf(from)) {
                const auto element = std::int8_t(stored++);
                ASSERT_EQ(isValueFitInType(&element, &from, &to), std::ranges::count(held, value) != 0)
                    << value << "\n"
                    << getStringFromSignalType(from) << getStringFromSignalType(to);
            }
        }
    }
}

TEST(ValueFits, WhenAFloatingNumberIsIt)
{
    std::mt19937_64 random(5);
    for (int round = 0; round < 100'000; ++round) {
        // Mantissas of any length, with exponents near the limits of half, single and double.
        const int ends[] = {-1074, -149, -24, 15, 127, 1023}, near = ends[random() % 6] + int(random() % 30) - 15;
        // The shift leaves mantissas of at most 5 to 64 bits. Without the short ones hardly any
        // number would fit half or single precision.
        const double value = std::ldexp(double(random() >> (random() % 60)), near - int(random() % 24));
        // The scaling can run out of the range of double. Infinities have a test of their own.
        if (value == 0.0 || std::isinf(value)) continue;

        // A number fits if it comes back unchanged from half precision.
        const double asHalf = half_scalar::impl::convertHalfToDouble(half_scalar::impl::convertDoubleToHalf(value));
        ASSERT_EQ(isValueFitInType(value, &kHalfType), asHalf == value) << value;
        // Tests the opposite number against the same reference, as the sign does not affect the
        // fit.
        ASSERT_EQ(isValueFitInType(-value, &kSingleType), float(value) == value) << value;

        const auto scaled = scaledDouble(s(16, -3, 1.5));
        // The slope is 1.5 * 2^-3 = 0.1875, three times a power of two. A 53-bit number times 3
        // can take 55 bits, so the check uses long double, as a product in double could round back
        // to the value by accident.
        const auto stored = double(value / 0.1875L);
        ASSERT_EQ(isValueFitInType(value, &scaled), stored * 0.1875L == value) << value;
    }
}

TEST(ValueFits, ForLongAndUnusualElements)
{
    // The top bit alone: -2^127 in s128 and 2^127 in u128. As a power of two it fits single
    // precision and even a word of one bit with exponent 127.
    constexpr Int128 kMin = Int128{1} << 127;
    // Places the bits of a double at the low end of the integer, so that one Int128 can hold
    // either kind of element.
    const auto bits = [](double aNumber) { return Int128{std::bit_cast<std::uint64_t>(aNumber)}; };
    struct Case {
        fxpDataTypeProp from;
        Int128 stored;
        fxpDataTypeProp to;
        bool fits;
    };
    // In the scaled double case 2.5 * 3 + 0.5 = 8 needs four bits. A slope of 0 leaves 0 as the
    // only value. With huge exponents only their distance matters: 6 * 2^2000000000 is 3 *
    // 2^2000000001.
    for (const auto& [from, stored, to, fits] : {
             Case{s(128), kMin, kSingleType, true},
             {s(128), kMin, s(1, 127), true},
             {s(128), kMin, s(127), false},
             {s(128), kMin + 1, kDoubleType, false},
             {u(128), kMin, u(1, 127), true},
             {u(128), kMin, s(128), false},
             {u(64, -53), 20266198323167235, scaledDouble(s(16, 0, 1.5)), true}, // 1.5 * (1.5 + 2^-52)
             {u(64, -53), 20266198323167236, scaledDouble(s(16, 0, 1.5)), false},
             {u(54), (Int128{1} << 53) + 1, kDoubleType, false},
             {u(54), (Int128{1} << 53) + 2, kDoubleType, true},
             {u(8, -1075), 3, kDoubleType, false},
             {u(8, -1075), 2, kDoubleType, true},
             {scaledDouble(s(16, 1, 1.5, 0.5)), bits(2.5), u(4), true}, // 8
             {scaledDouble(s(16, 1, 1.5, 0.5)), bits(2.5), u(3), false},
             {kDoubleType, bits(-0.0), kBooleanType, true},
             {u(2), 1, kBooleanType, true},
             {u(2), 2, kBooleanType, false},
             {s(2), -1, kBooleanType, false},
             {kBooleanType, 3, u(2), true}, // the whole byte counts
             {kBooleanType, 3, u(1), false},
             {u(8), 3, u(8, 0, 0.0), false},
             {u(8), 0, u(8, 0, 0.0), true},
             {u(8, 2'000'000'000), 6, u(8, 2'000'000'001), true},
             {u(8, 2'000'000'000), 6, s(128, -2'000'000'000), false},
             {u(8, -2'000'000'000), 6, kDoubleType, false},
         })
        EXPECT_EQ(isValueFitInType(&stored, &from, &to), fits)
            << std::int64_t(stored) << "\n"
            << getStringFromSignalType(from) << getStringFromSignalType(to);
}

TEST(ValueFits, ForNumbersThatAreNotFinite)
{
    const half_t half = half_scalar::impl::convertDoubleToHalf(kNaN);
    struct Case {
        fxpDataTypeProp to;
        // fits is for double and single sources, halfFits for a half source. They differ for
        // kHalfType, which accepts infinities and NaN only from its own type here.
        bool fits, halfFits;
    };
    for (const auto& [to, fits, halfFits] : {
             Case{kDoubleType, true, true},
             {kSingleType, true, true},
             {scaledDouble(s(16, 3, 1.5, 1.0)), true, true},
             {kHalfType, false, true},
             {u(8), false, false},
             {u(8, 0, 1.5), false, false},
             {kBooleanType, false, false},
         }) {
        SCOPED_TRACE(getStringFromSignalType(to));
        for (const double value : {kInfinity, -kInfinity, kNaN}) {
            EXPECT_EQ(isValueFitInType(value, &to), fits) << value;
            EXPECT_EQ(isValueFitInType(float(value), &to), fits) << value;
        }
        EXPECT_EQ(isValueFitInType(&half, &kHalfType, &to), halfFits);
        // Null data gets the same answer as a NaN of the source type.
        EXPECT_EQ(isValueFitInType(nullptr, &kHalfType, &to), halfFits);
    }
}

TEST(FiniteFits, AsksForTheSignsOfAType)
{
    constexpr double kLargest = std::numeric_limits<double>::max();
    struct Case {
        fxpDataTypeProp type;
        bool negative, positive;
    };
    // The limits follow from the ends of the word: in s8 with bias 127 the lowest value is -128 +
    // 127 = -1, with bias 128 it is 0 and no negative is left. In u8 a bias of -255 leaves 255 -
    // 255 = 0 at the top. A scaled double of slope 1 and bias kLargest can just reach 0, while
    // slope 1.25 goes below.
    for (const auto& [type, negative, positive] : {
             Case{s(8), true, true},
             {u(8), false, true},
             {s(1), true, true}, // although its only values are -1 and 0
             {kBooleanType, false, true},
             {kDoubleType, true, true},
             {u(8, 0, 1.0, -10), true, true},
             {u(8, 0, 1.0, 10), false, true},
             {s(8, 0, 1.0, 127), true, true},
             {s(8, 0, 1.0, 128), false, true},
             {s(8, 1, 1.5, 383), true, true},
             {s(8, 1, 1.5, 384), false, true},
             {u(8, 0, 1.0, -254), true, true},
             {u(8, 0, 1.0, -255), true, false},
             {u(8, 0, 1.0, -kInfinity), true, false},
             {s(8, 0, 1.0, kInfinity), false, true},
             {u(128, 2'000'000'000, 1.5, -255), true, true},
             {s(128, -2'000'000'000, 1.5, 1e-300), false, true},
             {makeType(FXP_MODE_SCALED_DOUBLE, false, 8), false, true},
             {scaledDouble(s(16, 0, 1.0, kLargest)), false, true},
             {scaledDouble(s(16, 0, 1.25, kLargest)), true, true},
             {scaledDouble(s(16, -1, 1.0, -kLargest)), true, false},
         }) {
        SCOPED_TRACE(getStringFromSignalType(type));
        EXPECT_EQ(isFiniteNegativeFitInType(&type), negative);
        EXPECT_EQ(isFinitePositiveFitInType(&type), positive);
    }
}

TEST(FullPrecisionRadixType, HoldsEveryValueWithoutSlopeAndBias)
{
    // A slope of 1.5 is 3 * 2^-1, so 8 bits grow by two and the exponent falls to -1. A bias takes
    // one more bit, and a negative one turns the unsigned type into a signed one. For the scaled
    // double, 1.25 * 2^2 = 5 adds three bits to 16. Types without slope and bias come back
    // unchanged.
    for (const auto& [type, expected] : std::vector<std::pair<fxpDataTypeProp, fxpDataTypeProp>>{
             {u(8, 0, 1.5), u(10, -1)},
             {u(8, 0, 1.5, 3), u(11, -1)},
             {u(8, 0, 1.5, -3), s(12, -1)},
             {s(8, -4, 1.0, 0.5), s(9, -4)},
             {scaledDouble(s(16, 2, 1.25)), s(19, 0)},
             {s(8, 3), s(8, 3)},
             {kHalfType, kHalfType},
         }) {
        const fxpDataTypeProp result = getFullPrecisionRadixTypeFromFixptType(&type);
        EXPECT_TRUE(sameType(result, expected)) << getStringFromSignalType(type) << getStringFromSignalType(result);
    }
}

} // namespace
