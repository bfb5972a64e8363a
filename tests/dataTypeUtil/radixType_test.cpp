/*
 * Checks the choice of a binary-point type, one without slope or bias, that can hold the values of
 * a scaled type, and the test for whether a cast between such types may overflow. The choice takes
 * its integer sizes from the client's hardware, so the same inputs run against several clients,
 * while further variants ignore those sizes or also make room for the terms before the bias is
 * added. Besides fixed tables, a brute-force search over stored values confirms that a result is
 * both sufficient and no finer than needed, and a sweep over extreme slopes and biases confirms
 * that the search for a type ends.
 */
#include <ktvarnex/dataTypeUtil/radixType.h>

#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Starts from a zeroed result and expects no diagnostic, so each table row checks that as well.
// `aConditions` may be null when the caller doesn't need to know whether the slope was exact.
fxpDataTypeProp radixOf(VarnexClientInterface& aClient, fxpDataTypeProp const& aType,
                        fxpSelectRadixTypeConditions* aConditions = nullptr)
{
    fxpDataTypeProp result = {};
    EXPECT_EQ(fxpSelectRadixDataType(&aClient, &result, &aType, aConditions), nullptr);
    return result;
}

struct RadixCase {
    fxpDataTypeProp in, on64, on32, onAsic;
    bool isSlopeInexact = false;
};

// For 8 unsigned bits with slope 1.5 * 2^-4, a step is 3 * 2^-5, so the exponent is -5 and the
// largest value 255 * 3 = 765 needs 10 bits, or 16 on a microprocessor. A bias of -10 gives -10 to
// 245, which takes 9 signed bits. In the 2-bit row the step is 5 * 2^-7 and the bias -8 * 2^-7, so
// the values run from -8 to 7 and fit 4 bits.
const RadixCase kRadixCases[] = {
    {makeFixedPoint(true, 16, 3), makeFixedPoint(true, 16, 3), makeFixedPoint(true, 16, 3),
     makeFixedPoint(true, 16, 3)},
    {kDoubleType, kDoubleType, kDoubleType, kDoubleType},
    {kBooleanType, kBooleanType, kBooleanType, kBooleanType},
    {kHalfType, kHalfType, kHalfType, kHalfType},
    {makeFixedPoint(false, 8, -4, 1.5), makeFixedPoint(false, 16, -5), makeFixedPoint(false, 16, -5),
     makeFixedPoint(false, 10, -5)},
    // The bias makes it signed, or takes the sign away.
    {makeFixedPoint(false, 8, 0, 1.0, -10), makeFixedPoint(true, 16), makeFixedPoint(true, 16),
     makeFixedPoint(true, 9)},
    {makeFixedPoint(true, 8, 0, 1.0, 128), makeFixedPoint(false, 8), makeFixedPoint(false, 8),
     makeFixedPoint(false, 8)},
    // A bias of 0.1 is rounded to the precision that the longest word has left for it.
    {makeFixedPoint(false, 32, 8, 1.0, 0.1), makeFixedPoint(false, 64, -23), makeFixedPoint(false, 32, 8),
     makeFixedPoint(false, 95, -55)},
    // The exact range fits 4 bits. A cast from 2 bits rounds the slope to 1.5, and its largest value would need 5.
    {makeFixedPoint(false, 2, -5, 1.25, -0x1p-4), makeFixedPoint(true, 8, -7), makeFixedPoint(true, 8, -7),
     makeFixedPoint(true, 4, -7)},
    {makeFixedPoint(false, 8, 0, 1 + 0x1p-20), makeFixedPoint(false, 8), makeFixedPoint(false, 8),
     makeFixedPoint(false, 8), true},
    // The largest value is beyond the doubles.
    {makeFixedPoint(false, 16, 1010, 1.0, 3), makeFixedPoint(false, 32, 1010), makeFixedPoint(false, 32, 1010),
     makeFixedPoint(false, 17, 1010)},
};

TEST(RadixType, FollowsTheTarget)
{
    TargetClient on64(micro64()), on32(micro32()), onAsic(fxpProdHardware::getASICTypeHardware());
    for (RadixCase const& row : kRadixCases) {
        SCOPED_TRACE(textOf(row.in));
        // Reset for each row, so that a flag from an inexact slope can't carry over to the next
        // one.
        fxpSelectRadixTypeConditions conditions = FXP_RADIX_AS_ASKED;
        EXPECT_EQ(textOf(radixOf(on64, row.in, &conditions)), textOf(row.on64));
        EXPECT_EQ(conditions, row.isSlopeInexact ? FXP_RADIX_SLOPE_INEXACT : FXP_RADIX_AS_ASKED);
        EXPECT_EQ(textOf(radixOf(on32, row.in)), textOf(row.on32));
        EXPECT_EQ(textOf(radixOf(onAsic, row.in)), textOf(row.onAsic));
        // The host has integers of 8 to 64 bits, and stands in for a target that isn't there.
        EXPECT_EQ(textOf(radixOf(FxpClientCalvaneHost::getInstance(), row.in)), textOf(row.on64));
        EXPECT_EQ(textOf(radixOf(getNullClient(), row.in)), textOf(row.on64));
    }
}

TEST(RadixType, MayTakeAnyLengthOrHoldTheTermsToo)
{
    TargetClient client(micro64());
    fxpDataTypeProp result = {}, in = makeFixedPoint(false, 8, -4, 1.5);
    VARNEX::selectRadixDataTypeMax(client, &result, &in);
    EXPECT_EQ(textOf(result), textOf(makeFixedPoint(false, 10, -5)));
    // Cleared so that the second call can't pass on the result of the first.
    result = {};
    EXPECT_EQ(fxpSelectRadixDataTypeMax(client, &result, &in), nullptr);
    EXPECT_EQ(textOf(result), textOf(makeFixedPoint(false, 10, -5)));
    in = makeFixedPoint(false, 128, 0, 1.5);
    // Holding 1.5 times a 128-bit value exactly would take 130 bits with exponent -1. The length
    // comes first here: 129 bits cover the range, and the half is given up.
    VARNEX::selectRadixDataTypeMaxWL(client, &result, &in);
    EXPECT_EQ(textOf(result), textOf(makeFixedPoint(false, 129)));
    // Without the bias there are negative values.
    in = makeFixedPoint(true, 8, 0, 1.0, 128);
    // The sum runs from 0 to 255 and alone would fit 8 unsigned bits. The term without the bias
    // runs from -128 to 127, so a type for both needs a sign and 9 bits, which become 16 on this
    // target.
    VARNEX::selectRadixDataType_WithTerms(client, &result, &in, client.getProductionHardware());
    EXPECT_EQ(textOf(result), textOf(makeFixedPoint(true, 16)));
}

/// Whether every value of `aType` is one of the binary-point type `aRadix`.
bool holdsAll(fxpDataTypeProp const& aRadix, fxpDataTypeProp const& aType)
{
    // The shifts are done in int, which suits the 8 and 9 bits tried below but not lengths near
    // 32.
    const int low = isSigned(aType) ? -(1 << (aType.wordLength - 1)) : 0, high = low + (1 << aType.wordLength) - 1;
    const double least = isSigned(aRadix) ? -std::ldexp(1.0, aRadix.wordLength - 1) : 0.0,
                 most = least + std::ldexp(1.0, aRadix.wordLength) - 1;
    for (int stored = low; stored <= high; ++stored) {
        // Dividing by the radix type's step turns the question into whether the quotient is a
        // whole number within the stored range.
        const double value = std::ldexp(stored * totalSlope(aType) + aType.bias, -aRadix.fixedExponent);
        if (value != std::floor(value) || value < least || value > most) return false;
    }
    return true;
}

TEST(RadixType, IsTheShortestThatHoldsEveryValue)
{
    // The ASIC allows odd lengths. On a microprocessor the rounding up to an integer size would
    // hide whether the length is minimal.
    TargetClient client(fxpProdHardware::getASICTypeHardware());
    for (int length : {8, 9})
        for (bool isSigned : {false, true})
            for (double slope : {1.0, 1.25, 1.5, 1.9375})
                for (double bias : {0.0, 0.375, -0.5, 3.0, -40.0, 200.0, 1000.0, -4096.0}) {
                    const fxpDataTypeProp in = makeFixedPoint(isSigned, length, -2, slope, bias);
                    SCOPED_TRACE(textOf(in));
                    const fxpDataTypeProp radix = radixOf(client, in);
                    EXPECT_TRUE(holdsAll(radix, in)) << textOf(radix);
                    fxpDataTypeProp coarser = radix, shorter = radix;
                    // With twice the step at least one value must be lost, which proves that the
                    // exponent isn't smaller than needed.
                    coarser.fixedExponent += 1;
                    shorter.wordLength -= 1;
                    EXPECT_FALSE(holdsAll(coarser, in)) << textOf(radix);
                    // A result as long as the input is accepted even where one bit fewer would do.
                    EXPECT_TRUE(radix.wordLength == length || !holdsAll(shorter, in)) << textOf(radix);
                }
}

// Zero, negative, infinite and NaN slopes have no meaningful answer, so the sweep checks just that
// the calls return and leave a binary-point type.
TEST(RadixType, EndsForEverySlopeAndBias)
{
    constexpr double kInfinity = std::numeric_limits<double>::infinity(),
                     kNan = std::numeric_limits<double>::quiet_NaN();
    TargetClient on64(micro64()), onAsic(fxpProdHardware::getASICTypeHardware());
    for (TargetClient* client : {&on64, &onAsic})
        for (int length : {1, 8, 64, 128})
            for (bool isSigned : {false, true})
                for (double slope : {1.5, 0.0, -1.5, kInfinity, kNan})
                    for (int exponent : {0, -1100, 1100})
                        for (double bias : {0.0, 3.0, kInfinity, kNan}) {
                            const fxpDataTypeProp in = makeFixedPoint(isSigned, length, exponent, slope, bias);
                            SCOPED_TRACE(textOf(in));
                            fxpDataTypeProp result = {};
                            VARNEX::selectRadixDataType_WithTerms(*client, &result, &in,
                                                                  client->getProductionHardware());
                            EXPECT_TRUE(isBinaryPoint(result));
                            VARNEX::selectRadixDataTypeMaxWL(*client, &result, &in);
                            EXPECT_TRUE(isBinaryPoint(result));
                        }
    // The step 1.5 * 2^-1100 is below the smallest positive double, 2^-1074. The type comes out
    // unsigned, with the exponent at -1000 instead of near -1100.
    EXPECT_EQ(textOf(radixOf(on64, makeFixedPoint(true, 8, -1100, 1.5))), textOf(makeFixedPoint(false, 8, -1000)));
}

struct OverflowCase {
    fxpDataTypeProp in, out;
    fxpModeRounding rounding;
    bool mayOverflow;
};

// The rounding mode decides the rows that halve the step. 127 * 0.5 = 63.5 becomes 64 when rounded
// to nearest or up, one more than 7 signed bits hold, and 63 when rounded down or towards zero.
// The unsigned 127.5 may round to 128, which still fits 8 unsigned bits.
constexpr OverflowCase kOverflowCases[] = {
    {makeFixedPoint(false, 8, -1), makeFixedPoint(false, 8), FXP_ROUND_NEAR, false},
    {makeFixedPoint(false, 8, 1), makeFixedPoint(false, 8), FXP_ROUND_FLOOR, true},
    {makeFixedPoint(true, 8, -1), makeFixedPoint(true, 7), FXP_ROUND_NEAR, true},
    {makeFixedPoint(true, 8, -1), makeFixedPoint(true, 7), FXP_ROUND_CEIL, true},
    {makeFixedPoint(true, 8, -1), makeFixedPoint(true, 7), FXP_ROUND_FLOOR, false},
    {makeFixedPoint(true, 8, -1), makeFixedPoint(true, 7), FXP_ROUND_SIMPLEST, false},
    {makeFixedPoint(false, 7), makeFixedPoint(true, 8), FXP_ROUND_NEAR, false},
    {makeFixedPoint(false, 8), makeFixedPoint(true, 8), FXP_ROUND_NEAR, true},
};

TEST(RadixCast, TellsWhetherItMayOverflow)
{
    for (auto const& [in, out, rounding, mayOverflow] : kOverflowCases) {
        SCOPED_TRACE(textOf(in) + " into " + textOf(out) + ", rounding " + std::to_string(rounding));
        EXPECT_EQ(fxpRadixUnsignedCastMayOverflow(&out, &in, rounding), mayOverflow);
        EXPECT_EQ(fxpRadixCastMayOverflow(&out, &in, rounding, FXP_OVERFLOW_SATURATE), mayOverflow);
        // With wrapping the answer is false for each row, even where values lie outside the
        // output's range.
        EXPECT_FALSE(fxpRadixCastMayOverflow(&out, &in, rounding, FXP_OVERFLOW_WRAP));
    }
    // Only one of them looks at negative values.
    const fxpDataTypeProp in = makeFixedPoint(true, 8), out = makeFixedPoint(false, 8);
    // The largest value, 127, fits the unsigned output, so a look at the upper end alone finds no
    // overflow. The full check also sees -128.
    EXPECT_FALSE(fxpRadixUnsignedCastMayOverflow(&out, &in, FXP_ROUND_FLOOR));
    EXPECT_TRUE(fxpRadixCastMayOverflow(&out, &in, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE));
    EXPECT_TRUE(fxpRadixCastMayOverflow(&out, &kDoubleType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE));
}

} // namespace
