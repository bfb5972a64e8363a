/*
 * Checks cast, fit, shiftRounded and the comparisons against simple references that compute in
 * integers too wide to overflow. Small types are run through exhaustively with smallValues() and
 * smallTypes(), while Random supplies long words and extreme exponents. castPlainly() gives the
 * expected value and event of a cast, and order() the expected sign of a comparison. Results
 * travel back through Stored, which reads the 128 stored bits according to their type.
 */
#include "mpr/exact/arithmetic.h"

#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>
#include <vector>

using namespace mpr;

namespace {

/// The reference cast, in integers wide enough not to overflow. `aUp` is the value's exponent minus that of `aTo`.
template <class Int>
Fitted<Int> castPlainly(Int const& aValue, int aUp, fxpDataTypeProp const& aTo, int aRounding, int aOverflow)
{
    // At most one of the two shifts is nonzero, so the value becomes the fraction scaled / unit
    // without losing bits.
    const Int scaled = aValue * (Int(1) << std::max(aUp, 0)), unit = Int(1) << std::max(-aUp, 0);
    Int result = scaled / unit;
    // Corrects truncation to the floor, which leaves rest between 0 and unit - 1. The rounding
    // below then has just one question to answer: whether to add 1.
    if (result * unit > scaled) --result;
    // The sign of beyondHalf compares the fraction with a half. An exact value has rest 0 and a
    // negative beyondHalf, so no mode moves it.
    const Int rest = scaled - result * unit, beyondHalf = 2 * rest - unit;
    // The index is the number of the rounding mode, so the order of the entries matters. For -5 /
    // 2 the floor is -3, rest is 1 and beyondHalf is 0: towards zero, nearest and ties to even
    // give -2, while floor and ties away from zero keep -3. The parity test uses != 0 because an
    // odd negative result leaves -1.
    const bool up[] = {
        aValue < 0 && rest != 0,                                // towards zero
        beyondHalf >= 0,                                        // nearest
        rest != 0,                                              // ceiling
        false,                                                  // floor
        false,                                                  // simplest
        beyondHalf > 0 || (beyondHalf == 0 && aValue > 0),      // ties away from zero
        beyondHalf > 0 || (beyondHalf == 0 && result % 2 != 0), // ties to even, also for modes above 6
    };
    if (up[std::min(aRounding, 6)]) ++result;

    // A boolean has two values whatever its word length says.
    const Int count = Int(1) << (aTo.mode == FXP_MODE_BOOLEAN ? 1 : aTo.wordLength);
    const Int min = aTo.isSigned != 0 ? -count / 2 : Int(0), max = min + count - 1;
    if (result >= min && result <= max) return {result};
    if (aOverflow != 0) return {result < min ? min : max, result < min ? Event::saturateToMin : Event::saturateToMax};
    // The remainder keeps the sign of the result and lies within one count of zero, so a single
    // addition or subtraction reaches the range. In three signed bits, 13 leaves 5 and becomes -3,
    // and -13 leaves -5 and becomes 3.
    result %= count;
    return {result < min ? result + count : result > max ? result - count : result, Event::wrap};
}

struct Stored {
    fxpDataTypeProp type;
    Int128 value;

    // An unsigned 128-bit value from 2^127 upwards is negative as an Int128; the detour over
    // Uint128 restores it.
    Wide plain() const { return type.isSigned != 0 ? Wide(value) : Wide(Uint128(value)); }
    Integer exact() const { return Integer::ofStored(value, type.isSigned != 0); }
};

/// Every value of every type of up to five bits.
std::vector<Stored> smallValues()
{
    std::vector<Stored> values = {{makeType(FXP_MODE_BOOLEAN, false, 8), 0}, {makeType(FXP_MODE_BOOLEAN, false, 8), 1}};
    for (int length = 1; length <= 5; ++length)
        for (int value = 0; value < 1 << length; ++value) {
            values.push_back({makeFixedPoint(false, length), value});
            // Starts at the minimum of the signed type: three bits run from -4 to 3, and one bit
            // has -1 and 0.
            values.push_back({makeFixedPoint(true, length), value - (1 << length) / 2});
        }
    return values;
}

std::vector<fxpDataTypeProp> smallTypes()
{
    std::vector<fxpDataTypeProp> types;
    for (auto const& [type, value] : smallValues())
        if (value == 0) types.push_back(type);
    return types;
}

/// Random types and values. The values have long runs of equal bits, so that many lie near the limits of a word.
class Random {
public:
    // Yields 0 to aEnd - 1 and needs a positive aEnd.
    int below(int aEnd) { return int(fBits() % unsigned(aEnd)); }

    Stored stored()
    {
        // One exponent in eight is on average extreme, in either direction; the others lie between
        // 0 and 139.
        const int exponent = below(8) != 0 ? below(140) : below(2) != 0 ? kFarthest : -kFarthest;
        const fxpDataTypeProp type = makeFixedPoint(below(2) != 0, 1 + below(128), exponent);
        // The independent shifts clear bits at the high and low ends, and the complement below
        // turns these runs of zeros into runs of ones.
        Uint128 bits = (Uint128{fBits()} << 64 | fBits()) >> below(128) << below(128);
        if (below(2) != 0) bits = ~bits;
        // Brings the bits into stored form: copies of the sign above a signed word, zeros above an
        // unsigned one.
        return {type, type.isSigned != 0 ? signExtend(bits, type.wordLength) : Int128(bits & lowBits(type.wordLength))};
    }

private:
    static constexpr int kFarthest = std::numeric_limits<int>::max();
    std::mt19937_64 fBits{1};
};

/// Returns the difference of the exponents, clamped: beyond the longest word it no longer changes a result.
int distance(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    // Subtracts in 64 bits, since kFarthest minus -kFarthest overflows an int. The clamp also
    // keeps the shifts of the reference at 400 bits or fewer.
    return int(std::clamp<std::int64_t>(std::int64_t{aFirst.fixedExponent} - aSecond.fixedExponent, -400, 400));
}

template <class Int> int order(Int const& aFirst, Int const& aSecond)
{
    return (aFirst > aSecond) - (aFirst < aSecond);
}

TEST(Cast, TakesEverySmallTypeIntoEveryOther)
{
    for (auto const& [from, value] : smallValues())
        for (fxpDataTypeProp to : smallTypes())
            for (to.fixedExponent = -7; to.fixedExponent <= 7; ++to.fixedExponent)
                for (int rounding = 0; rounding <= 7; ++rounding)
                    for (int overflow = 0; overflow <= 1; ++overflow) {
                        const auto expected =
                            castPlainly(std::int64_t(value), -to.fixedExponent, to, rounding, overflow);
                        const auto actual = cast(value, from, to, fxpModeRounding(rounding), fxpModeOverflow(overflow));
                        ASSERT_TRUE(actual.value == expected.value && actual.event == expected.event)
                            << int(value) << " in " << textOf(from) << " into " << textOf(to) << ", modes " << rounding
                            << ' ' << overflow << ": " << int(actual.value) << " instead of " << expected.value;
                    }
}

TEST(Cast, HoldsForLongWordsAndFarExponents)
{
    Random random;
    for (int run = 0; run < 40000; ++run) {
        auto [from, value] = random.stored();
        fxpDataTypeProp to = random.stored().type;
        const Wide plain = Stored{from, value}.plain();
        if (run % 4 == 0 && value != 0) { // make the cast a tie
            from.fixedExponent = 0;
            // Puts the lowest set bit just below the new unit, so the fraction is exactly a half.
            // For 12 the lowest set bit is 2 and the exponent becomes 3: 12 / 8 = 1.5. Zero has no
            // such bit and is excluded.
            to.fixedExponent = int(lsb(abs(plain))) + 1;
        }
        const int rounding = random.below(7), overflow = random.below(2);
        const auto expected = castPlainly(plain, distance(from, to), to, rounding, overflow);
        const auto [stored, event] = cast(value, from, to, fxpModeRounding(rounding), fxpModeOverflow(overflow));
        const Wide actual = Stored{to, stored}.plain();
        ASSERT_TRUE(actual == expected.value && event == expected.event)
            << plain << " in " << textOf(from) << " into " << textOf(to) << ", modes " << rounding << ' ' << overflow
            << ": " << actual << " instead of " << expected.value;
    }
}

TEST(FitAndShiftRounded, TakeIntegersOfAnyLength)
{
    Random random;
    for (int run = 0; run < 20000; ++run) {
        const Stored first = random.stored(), second = random.stored();
        const fxpDataTypeProp to = random.stored().type;
        const Wide plain = first.plain() * second.plain();
        // A product has up to 256 bits, so some of these shifts push out the whole number. A
        // quarter of the runs aim at ties, as in the cast test.
        const int down = run % 4 == 0 && plain != 0 ? int(lsb(abs(plain))) + 1 : random.below(300);
        const int rounding = random.below(7), overflow = random.below(2);

        const auto expected = castPlainly(plain, -down, to, rounding, overflow);
        // Rounding has to come before fitting, because it can carry a value over the limit of the
        // type; the event then tells of the rounded value.
        const auto [stored, event] = fit(shiftRounded(first.exact() * second.exact(), down, fxpModeRounding(rounding)),
                                         to, fxpModeOverflow(overflow));
        const Wide actual = Stored{to, stored.lowBits128()}.plain();
        ASSERT_TRUE(actual == expected.value && event == expected.event)
            << plain << " >> " << down << " into " << textOf(to) << ", modes " << rounding << ' ' << overflow << ": "
            << actual << " instead of " << expected.value;
    }
}

TEST(Compare, OrdersSmallValues)
{
    for (auto const& [firstType, first] : smallValues())
        for (auto const& [secondType, second] : smallValues())
            for (int up = -7; up <= 7; ++up)
                ASSERT_EQ(compare(first, up, second, 0), order(int(first) << (7 + up), int(second) << 7))
                    << int(first) << "*2^" << up << " and " << int(second);
}

TEST(Compare, HoldsForLongWordsAndFarExponents)
{
    Random random;
    for (int run = 0; run < 20000; ++run) {
        Stored first = random.stored(), second = random.stored();
        if (run % 2 == 0) { // make the values equal or nearly so
            first.type.fixedExponent = 0;
            second.type = first.type;
            second.type.fixedExponent = random.below(20);
            // The shift and the exponent offset each other: 12 becomes 3 with exponent 2 and is
            // equal, while 13 becomes the same 3 and is larger by 1.
            second.value = first.value >> second.type.fixedExponent;
        }
        fxpScalarOversized fatFirst, fatSecond;
        storeBits(fatFirst, first.type, first.value);
        storeBits(fatSecond, second.type, second.value);
        // A random factor makes the operands of compare longer than 128 bits; a negative one
        // reverses the order and zero makes both sides equal. Taking run modulo 4 lets both kinds
        // of factor meet both the close and the independent pairs.
        const Stored factor = run % 4 < 2 ? random.stored() : Stored{kBooleanType, 1};
        const int up = distance(first.type, second.type);
        // Shifts the side with the larger exponent, so that both count in units of the smaller
        // one.
        const Wide left = first.plain() << std::max(up, 0), right = second.plain() << std::max(-up, 0);

        ASSERT_EQ(fxp_FAT_ValueCompareBinPt(&fatFirst, &first.type, &fatSecond, &second.type), order(left, right))
            << first.plain() << textOf(first.type) << " and " << second.plain() << textOf(second.type);
        ASSERT_EQ(compare(first.exact() * factor.exact(), first.type.fixedExponent, second.exact() * factor.exact(),
                          second.type.fixedExponent),
                  order(left * factor.plain(), right * factor.plain()))
            << first.plain() << textOf(first.type) << " and " << second.plain() << textOf(second.type) << ", times "
            << factor.plain();
    }
}

} // namespace
