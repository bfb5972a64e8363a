/*
 * Checks the value, event and event order of divide against a reference built from the floor and
 * fraction of the exact quotient. Small operands get these from floating point; long ones are
 * constructed backwards from a chosen quotient, so that no second division is needed.
 * expectedQuotient() rounds and fits them, and partsOf() makes both results comparable. Further
 * tests cover zero divisors and exponents so far apart that writing out the shifted numbers would
 * show in the memory use.
 */
#include "mpr/exact/divide.h"

#include "ownNames.h"

#include <ktvarnex/type_basic/dataTypeText.h>

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <string>
#include <tuple>
#include <vector>

using namespace mpr;

namespace {

struct Modes {
    fxpModeRounding rounding;
    fxpModeOverflow overflow;
    bool hardwareFloors = false;
};

/// Returns all combinations of modes, including the invalid rounding mode 7.
std::vector<Modes> allModes()
{
    std::vector<Modes> modes;
    for (int rounding = 0; rounding <= 7; ++rounding)
        for (const auto overflow : {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE})
            for (const bool floors : {false, true}) modes.push_back({fxpModeRounding(rounding), overflow, floors});
    return modes;
}

std::string textOf(fxpDataTypeProp const& aType, Modes const& aModes)
{
    return " into " + getStringFromSignalType(aType) + getStringFromRoundMode(aModes.rounding) +
           (aModes.overflow == FXP_OVERFLOW_WRAP ? ", wrapped" : ", saturated") +
           (aModes.hardwareFloors ? ", the hardware floors" : "");
}

double rounded(double aValue, Modes const& aModes)
{
    switch (aModes.rounding) {
    case FXP_ROUND_NEAR: return std::floor(aValue + 0.5);
    case FXP_ROUND_CEIL: return std::ceil(aValue);
    case FXP_ROUND_FLOOR: return std::floor(aValue);
    // The one mode that depends on hardwareFloors: -2.5 gives -3 with it and -2 without.
    case FXP_ROUND_SIMPLEST: return aModes.hardwareFloors ? std::floor(aValue) : std::trunc(aValue);
    case FXP_ROUND_NEAR_CV: return std::round(aValue);
    // Resolves ties to even under the default floating-point rounding mode.
    case FXP_ROUND_CONVERGENT: return std::nearbyint(aValue);
    // Takes FXP_ROUND_ZERO and the invalid mode 7, so a division in mode 7 is expected to
    // truncate.
    default: return std::trunc(aValue);
    }
}

/// The reference result for the exact quotient aFloor + aFraction.
Quotient expectedQuotient(Integer const& aFloor, double aFraction, fxpDataTypeProp const& aType, Modes const& aModes)
{
    // A small number of the same sign and parity rounds alike.
    const int small = (aFloor < 0 ? -4 : 4) + int(aFloor & 1);
    const Integer value = aFloor + Integer(int(rounded(small + aFraction, aModes)) - small);

    const Integer count = Integer(1) << aType.wordLength;
    const Integer min = isSigned(aType) ? -(count / 2) : Integer(0), max = min + count - 1;
    // The range is tested on the floor, before rounding. In three signed bits a quotient of -4.5
    // has floor -5 and is too low, even if rounding up brings it to the minimum of -4.
    const bool tooLow = aFloor < min;
    const bool tooHigh = aFloor > max;
    if (aModes.overflow == FXP_OVERFLOW_SATURATE) {
        if (tooLow) return {min, Event::saturateToMin, isSigned(aType)};
        // The event comes first only if the floor itself is too high. In three signed bits, 3.5
        // rounded to 4 also saturates, but its event doesn't come first.
        if (tooHigh || value > max) return {max, Event::saturateToMax, tooHigh};
        return {value};
    }
    // The second remainder makes a negative one nonnegative. In eight signed bits, 200 stays 200
    // here and becomes -56 below.
    const Integer low = (value % count + count) % count;
    return {low > max ? low - count : low, tooLow || tooHigh || value > max ? Event::wrap : Event::none};
}

/// Returns the quotient as a tuple that GoogleTest can compare and print.
auto partsOf(Quotient const& aQuotient)
{
    // The overflow count is unpacked but not compared. Two magnitude words hold the whole value,
    // as the result types have at most 128 bits.
    auto const& [value, event, eventComesFirst, overflows] = aQuotient;
    return std::tuple(value.sign(), value.magnitudeWord(1), value.magnitudeWord(0), int(event), eventComesFirst);
}

Quotient divide(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                Modes const& aModes)
{
    return divide(aDividend, aDivisor, aType, aModes.rounding, aModes.overflow, aModes.hardwareFloors);
}

TEST(Divide, FollowsTheDefinitionForSmallNumbers)
{
    for (int code = 0; code < 2 * 3 * 7; ++code) {
        // Decodes the 42 codes into signedness, a length of 1 to 3 bits and an exponent of -3 to
        // 3.
        const auto type = makeFixedPoint(code % 2 == 1, 1 + code / 2 % 3, code / 6 - 3);
        for (Modes const& modes : allModes())
            for (int dividend = -17; dividend <= 17; ++dividend)
                for (int divisor = -7; divisor <= 7; ++divisor) {
                    if (divisor == 0) continue;
                    // The operands share the exponent 5, which cancels out. Ties and whole
                    // quotients are exact in a double, and other quotients of these small operands
                    // are too far from them for its rounding error to matter.
                    const double exact = std::ldexp(double(dividend) / divisor, -type.fixedExponent);
                    const double floor = std::floor(exact);
                    ASSERT_EQ(partsOf(divide({dividend, makeFixedPoint(true, 6, 5)},
                                             {divisor, makeFixedPoint(true, 4, 5)}, type, modes)),
                              partsOf(expectedQuotient(int(floor), exact - floor, type, modes)))
                        << dividend << "/" << divisor << textOf(type, modes);
                }
    }
}

TEST(Divide, FollowsTheDefinitionForLongNumbers)
{
    std::mt19937_64 random(3);
    const auto below = [&](int aEnd) { return int(random() % unsigned(aEnd)); };
    // Returns a distance below `aEnd`; half of the distances are below 4.
    const auto distance = [&](int aEnd) { return below(below(2) == 1 ? aEnd : std::min(aEnd, 4)); };
    const auto withBits = [&](int aCount) {
        // The result lies from top up to, but not including, 2 * top, so its highest bit is bit
        // aCount.
        const Integer top = Integer(1) << aCount;
        return top + ((Integer(random() >> 1) << 63) + Integer(random() >> 1)) % top;
    };

    for (int round = 0; round < 5000; ++round) {
        const auto type = makeFixedPoint(below(2) == 1, 128 - distance(128), below(100) - 50);
        // Ranges from 0 to one more than the word length and is mostly near the top, where the
        // quotient starts to leave the type.
        const int length = type.wordLength + 1 - distance(type.wordLength + 2);
        // The second choice lies between 2^length - 2 and 2^length + 1, next to the limits of a
        // type.
        Integer floor = below(2) == 1 ? withBits(length) : (Integer(1) << length) + Integer(below(4) - 2);
        if (below(2) == 1) floor = -floor;

        // Half is at least 2, so half - 1 is above zero and half + 1 is below even; each rest in
        // the table is a proper remainder.
        const Integer half = withBits(1 + below(120)), even = half << 1;
        struct Rest {
            Integer value, divisor;
            double fraction;
        };
        // Rounding depends only on whether the fraction is zero, below, at or above a half, so
        // 0.25 and 0.75 do for whatever the exact fraction is.
        const Rest rests[] = {{0, 1, 0.0},       {1, even, 0.25},        {half - 1, even, 0.25},
                              {half, even, 0.5}, {half + 1, even, 0.75}, {even - 1, even, 0.75}};
        const auto& [rest, divisor, fraction] = rests[below(6)];

        // The same quotient with other binary points, and at random with both operands negated.
        const int dividendUp = distance(90), divisorUp = distance(90), sign = below(2) * 2 - 1;
        // Dividing floor * divisor + rest by divisor gives back floor and rest. The exponents undo
        // both shifts and leave the quotient in units of the result type: for its exponent 0 and
        // shifts of 3 and 5, both operands are scaled by 2^12.
        const ExactValue first{Integer(sign) * (floor * divisor + rest) << dividendUp,
                               makeFixedPoint(true, 400, type.fixedExponent + 7 + divisorUp - dividendUp)};
        const ExactValue second{Integer(sign) * divisor << divisorUp, makeFixedPoint(true, 300, 7)};
        for (Modes const& modes : allModes())
            ASSERT_EQ(partsOf(divide(first, second, type, modes)),
                      partsOf(expectedQuotient(floor, fraction, type, modes)))
                << "round " << round << textOf(type, modes);
    }
}

TEST(Divide, TellsOfAZeroDivisorFirst)
{
    struct Case {
        int dividend;
        bool isSigned;
        int expected;
    };
    // A negative dividend gives the minimum of the type and any other its maximum, so 0/0 counts
    // as positive. The modes have no influence, even when wrapping.
    for (const auto& [dividend, isSigned, expected] :
         {Case{-3, true, -128}, {0, true, 127}, {3, true, 127}, {-3, false, 0}, {0, false, 255}})
        for (Modes const& modes : allModes())
            EXPECT_EQ(partsOf(divide({dividend, makeFixedPoint(true, 4)}, {0, makeFixedPoint(true, 4, 9)},
                                     makeFixedPoint(isSigned, 8), modes)),
                      partsOf({expected, Event::divisionByZero, true}))
                << dividend << "/0";
}

long peakMegabytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux reports ru_maxrss in kilobytes. It is a peak that never falls, so a difference shows
    // growth beyond all earlier use.
    return usage.ru_maxrss / 1024;
}

TEST(Divide, NeedsNoNumberAsLongAsTheExponentsAreApart)
{
    constexpr int kHigh = std::numeric_limits<int>::max(), kLow = std::numeric_limits<int>::min();
    const long before = peakMegabytes();
    struct Case {
        int dividend, dividendExponent, divisorExponent;
        Modes modes;
        Quotient expected;
    };
    // The remainder 2 of 3 puts the fraction above a half, so nearest raises -86 to -85. For -7
    // the floor is one below the truncated 86, which is 85. With the exponents swapped, the
    // quotient is a tiny nonzero number, and its sign and the mode alone decide between 0, 1 and
    // -1.
    for (const auto& [dividend, dividendExponent, divisorExponent, modes, expected] : {
             // 7 * 2^k / 3 for an odd k: the remainder is 2, and 3 * -86 = -2 - 256.
             Case{7, kHigh, kLow, {FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP}, {-86, Event::wrap}},
             {7, kHigh, kLow, {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP}, {-85, Event::wrap}},
             {-7, kHigh, kLow, {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP}, {85, Event::wrap}},
             {7, kHigh, kLow, {FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE}, {127, Event::saturateToMax, true}},
             {-7, kHigh, kLow, {FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE}, {-128, Event::saturateToMin, true}},
             {7, kLow, kHigh, {FXP_ROUND_CONVERGENT, FXP_OVERFLOW_WRAP}, {0}},
             {7, kLow, kHigh, {FXP_ROUND_CEIL, FXP_OVERFLOW_WRAP}, {1}},
             {-7, kLow, kHigh, {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP}, {-1}},
         })
        EXPECT_EQ(partsOf(divide({dividend, makeFixedPoint(true, 4, dividendExponent)},
                                 {3, makeFixedPoint(true, 4, divisorExponent)}, makeFixedPoint(true, 8), modes)),
                  partsOf(expected))
            << dividend << " * 2^" << dividendExponent << ", rounding " << modes.rounding;
    // The exponents differ by 2^32 - 1; a number shifted that far would fill 512 megabytes.
    EXPECT_LT(peakMegabytes() - before, 50);
}

} // namespace
