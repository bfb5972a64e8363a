/*
 * Compares the division queries with plain arithmetic. For overflow, small types are divided value
 * by value, and the query may warn too often but must not miss a case; a table then pins exact
 * answers at the edges of wider types. For casts, the fraction found must equal the ratio of the
 * two slopes, and the overflow flag is tried at both ends of the input range. The cast query
 * rewrites its input type and choices, so each try starts from fresh arguments.
 */
#include <ktvarnex/fx1/fxp_data/divisionQueries.h>

#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "ownNames.h"
#include "type_basic/typeText.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

using FXP::DataValue;

namespace {

std::vector<fxpDataTypeProp> shortTypes(int aLongest)
{
    std::vector<fxpDataTypeProp> types;
    for (int length = 1; length <= aLongest; ++length)
        for (const bool isSigned : {false, true}) types.push_back(makeFixedPoint(isSigned, length));
    return types;
}

struct Overflows {
    bool any() const { return negative || positive; }
    bool negative = false, positive = false;
};

/// Divides every value of a type by one divisor.
Overflows divideAll(fxpDataTypeProp const& aOut, fxpDataTypeProp const& aDividend, int aDivisor, int aRounding)
{
    // The quotient is held against the stored range of aOut, whose own scaling plays no part; only
    // the dividend is scaled. A dividend of 5 with exponent -1 over 2 is 2.5 / 2 = 1.25 before
    // rounding.
    const Range out(aOut), dividends(aDividend);
    Overflows overflows;
    for (int dividend = dividends.min; dividend <= dividends.max; ++dividend) {
        const double quotient = rounded(std::ldexp(dividend, aDividend.fixedExponent) / aDivisor, aRounding);
        if (quotient < out.min) overflows.negative = true;
        if (quotient > out.max) overflows.positive = true;
    }
    return overflows;
}

void expectNoMissedOverflow(fxpDataTypeProp const& aOut, fxpDataTypeProp const& aDividend,
                            fxpDataTypeProp const& aDivisor, fxpModeRounding aRounding)
{
    SCOPED_TRACE(textOf(aDividend) + " / " + textOf(aDivisor) + " into " + textOf(aOut) + ", rounding " +
                 std::to_string(aRounding));
    const fxpBlockProperties block;
    const Range divisors(aDivisor);
    bool isOnlyNegative;
    Overflows all;
    for (int divisor = divisors.min; divisor <= divisors.max; ++divisor) {
        if (divisor == 0) continue;
        const Overflows found = divideAll(aOut, aDividend, divisor, int(aRounding));
        all.negative |= found.negative;
        all.positive |= found.positive;
        const bool isPossible = isDivOverflowPossible(block, aOut, aDividend, aDivisor, isOnlyNegative, aRounding,
                                                      DataValue(aDivisor, fat(aDivisor, divisor)));
        // One-sided: a warning without an overflow passes, a missed overflow fails.
        EXPECT_TRUE(isPossible || !found.any()) << "by " << divisor;
    }
    // Without a divisor value the answer has to cover each nonzero divisor, so it is held against
    // the union of what the loop found.
    const bool isPossible = isDivOverflowPossible(aOut, aDividend, aDivisor, isOnlyNegative, aRounding);
    EXPECT_TRUE(isPossible || !all.any());
    EXPECT_FALSE(isOnlyNegative && all.positive);
}

TEST(DivOverflow, IsNeverMissed)
{
    // Outputs go one bit further than the operands, so -8 / -1 = 8 is tried both in s4, which ends
    // at 7, and in s5, where it fits.
    for (fxpDataTypeProp dividend : shortTypes(4))
        for (dividend.fixedExponent = -3; dividend.fixedExponent <= 2; ++dividend.fixedExponent)
            for (fxpDataTypeProp const& divisor : shortTypes(4))
                for (fxpDataTypeProp const& out : shortTypes(5))
                    for (int rounding = 0; rounding < 7; ++rounding)
                        expectNoMissedOverflow(out, dividend, divisor, fxpModeRounding(rounding));
}

constexpr fxpDataTypeProp s7 = makeFixedPoint(true, 7), s8 = makeFixedPoint(true, 8), u7 = makeFixedPoint(false, 7),
                          u8 = makeFixedPoint(false, 8), s16 = makeFixedPoint(true, 16);

TEST(DivOverflow, IsTrueOnlyWhereTheTypesOrTheDivisorAllowIt)
{
    struct Case {
        fxpDataTypeProp out, dividend, divisor;
        std::optional<int> value;
        fxpModeRounding rounding;
        bool isPossible, isOnlyNegative;
    };
    // In s8 / u8 into u8, -128 / 1 falls below 0 while 127 fits, hence only negative. With the
    // divisor 2, s8 gives -64 to 63 after flooring, exactly the range of s7, but -2 turns -128
    // into 64.
    const Case cases[] = {
        {u8, u8, u8, {}, FXP_ROUND_NEAR, false, false},  {s8, s8, s8, {}, FXP_ROUND_NEAR, true, false}, // -128 / -1
        {s16, s8, s8, {}, FXP_ROUND_NEAR, false, false}, {u8, s8, u8, {}, FXP_ROUND_NEAR, true, true},
        {u7, u8, u8, 0, FXP_ROUND_FLOOR, true, false},   {u7, u8, u8, 2, FXP_ROUND_FLOOR, false, false},
        {u7, u8, u8, 2, FXP_ROUND_NEAR, true, false},                                                    // 127.5
        {s7, s8, s8, 2, FXP_ROUND_FLOOR, false, false},  {s7, s8, s8, -2, FXP_ROUND_FLOOR, true, false}, // -128 / -2
        {s7, s8, s8, -3, FXP_ROUND_FLOOR, false, false},
    };
    const fxpBlockProperties block;
    for (auto const& [out, dividend, divisor, value, rounding, isPossible, isOnlyNegative] : cases) {
        std::optional<DataValue> divisorValue;
        // This asks whether a value is present, not whether it is nonzero, so the row with divisor
        // 0 does pass a zero and expects a possible overflow.
        if (value) divisorValue = DataValue(divisor, fat(divisor, *value));
        bool flag;
        EXPECT_EQ(isDivOverflowPossible(block, out, dividend, divisor, flag, rounding, divisorValue), isPossible)
            << textOf(dividend) << " / " << value.value_or(1) << " into " << textOf(out) << ", rounding " << rounding;
        EXPECT_EQ(flag, isOnlyNegative) << textOf(dividend) << " into " << textOf(out);
    }
}

// A known floating divisor, even one below 1, must leave the answer at possible: 32767 / 0.1 is
// about 327670, far beyond the 127 of s8.
TEST(DivOverflow, IsNotRuledOutByAFloatingDivisor)
{
    const fxpBlockProperties block;
    bool flag;
    for (fxpDataTypeProp const& divisor : {makeType(FXP_MODE_SCALED_DOUBLE, true, 16), kSingleType, kDoubleType})
        EXPECT_TRUE(
            isDivOverflowPossible(block, s8, s16, divisor, flag, FXP_ROUND_FLOOR, DataValue(divisor, fatDouble(0.1))))
            << textOf(divisor);
}

TEST(DivOverflowDeathTest, EndsTheProcessForAnUnknownType)
{
    const fxpDataTypeProp unknown = makeType(fxpModeDataType(6), true, 8);
    bool flag;
    EXPECT_DEATH(isDivOverflowPossible(s8, unknown, s8, flag, FXP_ROUND_ZERO), "Data type not properly formed");
}

// Holds what the cast query writes to, apart from the input type, which `ask` changes in the
// caller.
struct NetSlopeBlock {
    NetSlopeBlock() { block.client->method = FxpUseDivisionForNetSlopeComputation(2); }
    bool ask(fxpDataTypeProp const& aOut, fxpDataTypeProp& aIn)
    {
        return fxpCastCanComputNetSlopeViaRationalApproximation(block, numerator, denominator, aOut, aIn, choices,
                                                                &canOverflow);
    }
    CastBlock block;
    DataValue numerator, denominator;
    fxpOperationChoices choices = {FXP_ROUND_SIMPLEST, FXP_OVERFLOW_WRAP, 0};
    bool canOverflow = false;
};

TEST(RationalCast, HasTheTypesNetSlopeAndMissesNoOverflow)
{
    int found = 0, harmless = 0;
    for (fxpDataTypeProp const& inWord : shortTypes(6))
        for (fxpDataTypeProp const& outWord : shortTypes(6))
            for (const double inSlope : {1.0, 1.25, 1.5})
                for (const double outSlope : {1.0, 1.125, 1.75})
                    for (int exponent = -3; exponent <= 3; ++exponent) {
                        fxpDataTypeProp in = makeFixedPoint(isSigned(inWord), inWord.wordLength, exponent, inSlope);
                        // `given` keeps the input type as it was, because a successful query
                        // strips the slope and exponent from `in`.
                        const fxpDataTypeProp out = makeFixedPoint(isSigned(outWord), outWord.wordLength, 1, outSlope),
                                              given = in;
                        NetSlopeBlock cast;
                        if (!cast.ask(out, in)) continue;
                        SCOPED_TRACE(textOf(given) + " into " + textOf(out));
                        ++found;
                        harmless += !cast.canOverflow;
                        EXPECT_EQ(textOf(in), textOf(inWord));
                        const int numerator = int(cast.numerator.toDouble());
                        const int denominator = int(cast.denominator.toDouble());
                        // Cross-multiplied to avoid a division: an input slope of 1.5 and an
                        // output slope of 2 fit 3/4, as 3 * 2 = 4 * 1.5.
                        EXPECT_EQ(numerator * totalSlope(out), denominator * totalSlope(given));
                        const Range inputs(inWord), outputs(out);
                        for (const int input : {inputs.min, inputs.max}) {
                            // Integer division truncates toward zero, the rounding an accepted
                            // cast settles on. The result never falls as the input rises, so the
                            // two ends bound the values between.
                            const int result = input * numerator / denominator;
                            EXPECT_TRUE(cast.canOverflow || (result >= outputs.min && result <= outputs.max)) << input;
                        }
                    }
    // Without these two counts the sweep would also pass if every cast were refused or flagged as
    // overflowing.
    EXPECT_GT(found, 0);
    EXPECT_GT(harmless, 0);
}

TEST(RationalCast, SettlesTheRoundingOnlyWhenItCanBeDone)
{
    const fxpDataTypeProp out = makeFixedPoint(true, 16, 1, 1.5);
    NetSlopeBlock cast;
    fxpDataTypeProp in = s16;
    ASSERT_TRUE(cast.ask(out, in));
    EXPECT_EQ(cast.choices.rounding, FXP_ROUND_ZERO);
    // The output slope is 1.5 * 2 = 3 against 1 for the input, so -32768 becomes -10922 and fits.
    EXPECT_EQ(cast.denominator.toDouble(), 3.0);
    EXPECT_FALSE(cast.canOverflow);

    NetSlopeBlock refused;
    refused.block.client->method = {};
    // Set to the opposite of its default, so a refusal that cleared it would show.
    refused.canOverflow = true;
    fxpDataTypeProp unchanged = makeFixedPoint(true, 16, 3, 1.25);
    EXPECT_FALSE(refused.ask(out, unchanged));
    EXPECT_EQ(textOf(unchanged), "s16 e3 *1.25 +0");
    EXPECT_EQ(refused.choices.rounding, FXP_ROUND_SIMPLEST);
    EXPECT_TRUE(refused.numerator.getDataType().isDoubleOrScaledDouble());
    EXPECT_TRUE(refused.canOverflow);
}

} // namespace
