/*
 * Checks one interpolation between two table values, y0 and y1, at a given fraction. The linear
 * form computes y0 + fraction * (y1 - y0), and the weighted form (1 - fraction) * y0 + fraction *
 * y1. An InterpolationCall holds the types and choices, between() runs it, and a CastBlock counts
 * the overflow events that its client hears. Expected values come from literals, from a formula in
 * doubles that rounds once, or from a chain of the library's scalar operations. The tests differ
 * mainly in which step may wrap, saturate or round.
 */
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/lookup/interpolationCall.h"
#include "fx1/fxp_util/lookup/randomTables.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>

#include <gtest/gtest.h>

using namespace lookupTest;

namespace {

using Events = std::pair<unsigned, unsigned>;
using Types = InterpolationCall::Types;

struct LoggingBlock : TestBlock {
    // Logging is switched on before any call, so range() can read the extremes that the call
    // leaves in the log.
    LoggingBlock() { log().logMode = 1; }
    std::pair<double, double> range() { return {log().minimum, log().maximum}; }
};

// The difference is formed in its own type and wraps there without an event, while the final sum
// saturates and is heard. From 50 to 250 at 1.5 the sum is 50 + 300 = 350, so u(8) gives 255 and
// one saturation.
TEST(TwoPointStep, LimitsOnlyTheSumOfTheFixedPointForm)
{
    // The unsigned method subtracts the smaller value from the larger, then adds or subtracts the
    // product. From 250 to 49 at 0.5 it takes 100.5, rounded down to 100, away from 250 and gets
    // 150. The signed method rounds -100.5 down to -101 and gets 149.
    const struct {
        // A difference of -10 in u(8) wraps to 246, half of which is 123, and 100 + 123 = 223. In
        // s(16), 40000 wraps to -25536, which the unsigned method still reads as 40000.
        fxpDataTypeProp table, out, difference;
        HowLinInterp method;
        double y0, y1, fraction, expected;
        unsigned saturations;
    } cases[] = {
        {u(8), u(8), u(8), kUnsignedDifference, 50, 250, 1.5, 255, 1},
        {s(8), s(8), u(8), kUnsignedDifference, -100, 100, 0.75, 50, 0},
        {u(8), u(8), u(8), kUnsignedDifference, 250, 49, 0.5, 150, 0}, // the magnitude is rounded down
        {u(8), u(8), s(16), kSignedDifference, 250, 49, 0.5, 149, 0},
        {u(8), u(8), u(8), kSignedDifference, 100, 90, 0.5, 223, 0}, // the difference wraps silently
        {s(16), u(8), u(16), kUnsignedDifference, 300, 100, 0.5, 200, 0},
        {s(16), u(8), u(16), kUnsignedDifference, 300, 300, 0.5, 255, 1},
        // A difference has no bias.
        {u(8, 0, 1, 100), u(8, 0, 1, 100), u(8, 0, 1, 100), kUnsignedDifference, 100, 150, 0.5, 125, 0},
        {s(8, 0, 1, -40), s(8, 0, 1, -40), s(8, 0, 1, -40), kUnsignedDifference, 80, -160, 0.25, 20, 0},
        {u(8, 0, 1, -40), u(8, 0, 1, -40), u(8, 0, 1, -40), kSignedDifference, 60, -40, 0.5, 10, 0},
        {kDoubleType, u(8), kDoubleType, kSignedDifference, 300, -100, 0.5, 100, 0},
        {kDoubleType, s(8), kDoubleType, kSignedDifference, 0, -kInfinity, 0.5, -128, 1},
        // The larger minus the smaller may take the sign bit of a type as long as the values.
        {s(16), s(16), s(16), kUnsignedDifference, -20000, 20000, 0.5, 0, 0},
        {s(16), s(16), s(16), kUnsignedDifference, 20000, -20000, 0.25, 10000, 0},
        {s(16), s(16), s(16), kSignedDifference, -20000, 20000, 0.5, -32768, 0},
    };
    for (auto const& [table, out, difference, method, y0, y1, fraction, expected, saturations] : cases) {
        // All the fractions in the table are exact in these three types, so the expected value
        // doesn't depend on the type.
        for (fxpDataTypeProp const& fractionType : {u(16, -8), kDoubleType, kSingleType}) {
            CastBlock block;
            const InterpolationCall call = {.tableType = table,
                                            .outType = out,
                                            .fractionType = fractionType,
                                            .difference = Types{difference},
                                            .method = method};
            EXPECT_EQ(call.between(y0, y1, fraction, &block), expected) << y0 << " to " << y1;
            EXPECT_EQ(block.heard(), Events(0, saturations)) << y0 << " to " << y1;
        }
    }
}

// With no difference type in the call, the library has to pick one that holds y1 - y0, even where
// the output can't: from 20 to 400 at 0.25, u(8) must get 20 + 95 = 115.
TEST(TwoPointStep, HoldsEveryDifferenceWhereNobodyChoseAType)
{
    const struct {
        fxpDataTypeProp table, out;
        double y0, y1, fraction, expected;
    } cases[] = {
        {s(16), s(16), -20000, 20000, 0.5, 0},
        {s(16), s(16), 32767, -32768, 1, -32768},
        {u(16), u(8), 20, 400, 0.25, 115},
        {u(16), u(8), 400, 20, 0.75, 115},
        {u(32), u(8), 3e9, 100, 1, 100}, // the difference is too long for a single
        {s(16), u(8), -300, 300, 0.75, 150},
        {s(32), s(8, -4), -2000, 2000, 0.5, 0},
        {s(64), s(64), -0x1.8p62, 0x1.8p62, 0.75, 0x1.8p61},
        {s(127), s(127), 0x1.8p125, -0x1.8p125, 0.5, 0},
        {u(128), s(16), 0, 0x1p127, 0x1p-120, 128},
        {s(128, -120), s(128, -120), -100, 100, 0.5, 0},
        {u(128), u(128), 1000, 0, 0.75, 250},
        {kDoubleType, u(8), 20, 400, 0.25, 115},
        {kSingleType, s(16), -30000, 30000, 0.5, 0},
        {u(16), kHalfType, 65535, 0, 0.5, 32768}, // a half holds neither 65535 nor this difference
        {sensorType(true, 16, 0.1), sensorType(true, 16, 0.1), -2000, 3000, 0.5, 500},
        {sensorType(true, 16, 0.5, -40), sensorType(true, 16, 0.25, -40), -8200, 12000, 0.25, -3150},
        {sensorType(false, 16, 0.5, 100), u(8), 110, 30000, 1.0 / 256, 226},
    };
    for (auto const& [table, out, y0, y1, fraction, expected] : cases)
        for (const HowLinInterp method : {kUnsignedDifference, kSignedDifference})
            for (fxpDataTypeProp const& fractionType : {kDoubleType, kSingleType, u(128, -124)}) {
                // A new block for each call keeps the events of one case out of the next. The
                // fraction type u(128, -124) still has four bits before the point, so it holds 1
                // as well as 0x1p-120.
                CastBlock block;
                InterpolationCall call = {
                    .tableType = table, .outType = out, .fractionType = fractionType, .method = method};
                if (isHalf(out)) call.intermediate = Types{s(32)};
                const std::string text = textOf(table) + " to " + textOf(out) + ", " + textOf(fractionType);
                // Rounding may move the result by one step of a fixed-point output. For a half the
                // allowance is 16, the spacing of halves just below 32768.
                EXPECT_NEAR(call.between(y0, y1, fraction, &block), expected, isFixedPoint(out) ? totalSlope(out) : 16)
                    << text << ", method " << method;
                // Both methods must get by without any overflow event, although several
                // differences are too long for the table's own type.
                EXPECT_EQ(block.heard(), Events()) << text << ", method " << method;
            }
}

// The weighted form lets products exceed the type as long as the sum fits. In s(40, -30), which
// ends below 512, 1.25 * 500 = 625 is too large, but -0.25 * 511 brings the sum to 497.25 without
// an event.
TEST(TwoPointStep, LimitsOnlyTheSumOfTheWeightedForm)
{
    const struct {
        // Table and output share this type. From 100 to 50 at 1.5 the weights are -0.5 and 1.5, so
        // the sum is -50 + 75 = 25.
        fxpDataTypeProp type;
        double y0, y1, fraction, expected;
        unsigned saturations;
    } cases[] = {{u(8), 100, 50, 1.5, 25, 0}, // the first weight is negative
                 {u(8), 50, 250, 1.5, 255, 1},
                 {s(40, -30), 511, 500, 1.25, 497.25, 0},
                 {u(8, 0, 1, 100), 300, 320, 0.5, 310, 0},
                 {s(8, 0, 1, -40), 80, -160, 0.25, 20, 0}};
    for (auto const& [type, y0, y1, fraction, expected, saturations] : cases) {
        for (fxpDataTypeProp const& fractionType : {u(16, -8), kDoubleType, kSingleType}) {
            CastBlock block;
            const InterpolationCall call = {
                .tableType = type, .fractionType = fractionType, .interpolation = kInterpWeighted};
            EXPECT_EQ(call.between(y0, y1, fraction, &block), expected) << textOf(type) << ", " << y0 << " to " << y1;
            EXPECT_EQ(block.heard(), Events(0, saturations)) << textOf(type) << ", " << y0 << " to " << y1;
        }
    }
}

// None of these types holds 1, yet the first weight at fraction 0 must be exactly that. Wrapped to
// 0 in u(16, -16) it would lose the 200, and saturated just below 1 it would give 199 after
// rounding down.
TEST(TwoPointStep, WeighsWithAnExactComplementOfAFixedPointFraction)
{
    for (fxpDataTypeProp const& fraction : {u(16, -16), s(16, -15), u(64, -64), u(128, -128), u(8, -8, 1.5)}) {
        for (const fxpModeOverflow overflow : {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE}) {
            CastBlock block;
            const InterpolationCall call = {.tableType = u(8),
                                            .fractionType = fraction,
                                            .interpolation = kInterpWeighted,
                                            .choices = {FXP_ROUND_FLOOR, overflow, 2}};
            // One index serves three fractions. At 0.75 the result is 0.25 * 200 + 0.75 * 100 =
            // 125, and at 0 it is the first table value unchanged.
            EXPECT_EQ(call.run({200, 100}, {{2, {0}, {0, 0.75, 0}}}, &block).values, (Values{200, 125, 200}))
                << textOf(fraction);
            EXPECT_EQ(block.heard(), Events()) << textOf(fraction);
        }
    }
}

TEST(TwoPointStep, GivesTheRealWorldValueOfAScaledTableInEveryMixOfTypes)
{
    // The table has steps of 0.75 above a bias of 12, so 15 is stored as 4 and 27 as 20. A result
    // computed from stored numbers without slope or bias would be far off.
    const fxpDataTypeProp table = s(16, -1, 1.5, 12);
    for (const LookupIntrp interpolation : {kInterpLinear, kInterpWeighted})
        for (fxpDataTypeProp const& out : {kDoubleType, kSingleType, kHalfType, scaledDouble(table), s(32, -8)})
            for (fxpDataTypeProp const& fraction : {kDoubleType, kSingleType, u(16, -15)})
                for (fxpDataTypeProp const& difference : {kDoubleType, s(32, -8)}) {
                    const InterpolationCall call = {.tableType = table,
                                                    .outType = out,
                                                    .fractionType = fraction,
                                                    .difference = Types{difference},
                                                    .interpolation = interpolation,
                                                    .convention = kIndexReachesLast};
                    EXPECT_EQ(call.run({15, 27}, {{2, {0, 1}, {0.25}}}).values, (Values{18, 27}))
                        << textOf(out) << ", " << textOf(fraction) << ", " << textOf(difference);
                }

    const struct {
        fxpDataTypeProp table, out;
        double y0, y1, middle;
    } weighted[] = {{u(8, 0, 1, 40), u(8, 0, 1, 40), 48, 60, 54}, // both products lie below the bias
                    {s(16, 0, 1.5), s(32), 300, 600, 450},        // the output's type doesn't hold the slope adjustment
                    {s(16, 2, 1.5), s(16, 2, 1.5), 300, 600, 450}, // nor does the table's own type
                    {s(16, 0, 1, -40), kBooleanType, 100, 80, 1},
                    {s(16, 0, 1, -40), s(8), 100, 80, 90}}; // without the bias, the values don't fit the output
    for (auto const& [tableType, out, y0, y1, middle] : weighted)
        for (fxpDataTypeProp const& fraction : {u(8, -7), kDoubleType}) {
            // Rounding or limiting each product by itself would spoil these rows. Half of 48 is 24
            // and half of 60 is 30, both below the bias of 40, but their sum, 54, fits. No event
            // may be heard on the way.
            CastBlock block;
            const InterpolationCall call = {
                .tableType = tableType, .outType = out, .fractionType = fraction, .interpolation = kInterpWeighted};
            EXPECT_EQ(call.between(y0, y1, 0.5, &block), middle) << textOf(tableType) << ", " << textOf(fraction);
            EXPECT_EQ(block.heard(), Events()) << textOf(tableType) << ", " << textOf(fraction);
        }
}

/// (1 - f) * y0 + f * y1 in real numbers, rounded once. What only the rounding of a number keeps from being a whole
/// or a half unit counts as that.
double roundedOnce(InterpolationCall const& aCall, double aY0, double aY1, double aFraction)
{
    fxpDataTypeProp const &out = aCall.outType, &fraction = aCall.fractionType;
    // The rise is counted in steps of the output, so that rounding later works on whole numbers.
    const double rise = aFraction * (aY1 - aY0) / totalSlope(out);
    // The output's bias is taken off before the division. For y0 = 20, y1 = 30 and a fraction of
    // 0.5 in a type with slope 1 and bias 100, this gives -80 + 5 = -75 steps, which stands for
    // 25.
    const double steps = (aY0 - out.bias) / totalSlope(out) + rise, meant = std::round(2.0 * steps) / 2.0;
    // The allowance grows with the number of steps, and for a single fraction also with the rise.
    // The single nearest to 0.7 is slightly smaller, so 20 + 0.7 * 10 comes out just below 27;
    // taken as 27, it isn't rounded down to 26.
    const double noise = std::abs(steps) * 0x1p-49 + 1e-9 + (isSingleMode(fraction) ? std::abs(rise) * 0x1p-24 : 0.0);
    // The simplest rounding depends on where a number comes from.
    const bool isFromFloating = isFloating(aCall.tableType) || isFloating(fraction);
    // Simplest rounding means towards zero once the table or the fraction is floating. Any other
    // mode is used as it stands.
    const fxpModeRounding rounding =
        aCall.choices.rounding == FXP_ROUND_SIMPLEST && isFromFloating ? FXP_ROUND_ZERO : aCall.choices.rounding;
    return rounded(std::abs(steps - meant) < noise ? meant : steps, int(rounding)) * totalSlope(out) + out.bias;
}

// Two roundings, first to the table's steps and then to the output's, could differ from a single
// one. Each combination is therefore compared with roundedOnce.
TEST(TwoPointStep, RoundsAWeightedSumOnceBetweenDifferentSlopesOrBiases)
{
    const std::vector<fxpDataTypeProp> types = {kDoubleType,
                                                s(16),
                                                s(48, -8),
                                                sensorType(true, 16, 0.1),
                                                sensorType(true, 16, 0.1, -40),
                                                sensorType(false, 16, 0.01, -273.15),
                                                sensorType(true, 32, 1.0 / 360),
                                                sensorType(true, 60, 0x1p-24, 100),
                                                s(12, 0, 1.0, 100)};
    for (fxpDataTypeProp const& table : types)
        for (fxpDataTypeProp const& out : types) {
            // Floating outputs have no step to round to, and pairs with the same slope and bias
            // aren't the subject here.
            if (isFloating(out) || sameSlopeAndBias(table, out)) continue;
            // The loop relies on the rounding modes being numbered without gaps from 0 to
            // FXP_ROUND_CONVERGENT.
            for (int rounding = 0; rounding <= int(FXP_ROUND_CONVERGENT); ++rounding)
                for (fxpDataTypeProp const& fraction : {kDoubleType, kSingleType, u(16, -15), u(32, -31)})
                    for (auto const& [y0, y1] : {std::pair(20.0, 20.0),
                                                 {20.0, 30.0},
                                                 {30.0, 20.0},
                                                 {0.0, 6.0},
                                                 {-20.0, -30.0},
                                                 {20.5, 20.5},
                                                 {-20.5, -20.5}})
                        for (const double f : {0.0, 0.3, 0.5, 0.7, 1.0, 1.5}) {
                            CastBlock block;
                            const InterpolationCall call = {.tableType = table,
                                                            .outType = out,
                                                            .fractionType = fraction,
                                                            .interpolation = kInterpWeighted,
                                                            .choices = {fxpModeRounding(rounding), {}, 2}};
                            // The reference has to start from what the table really stores, since
                            // 20.5 doesn't fit the whole steps of s(16). The same goes for the
                            // weight below, as 0.3 is inexact in all four fraction types.
                            const Values held = ValueArray(table, {y0, y1}).values();
                            const double weight = ValueArray(fraction, {f}).values()[0];
                            // The tolerance is a thousandth of a step, so it absorbs noise in the
                            // doubles but not a result rounded the other way.
                            EXPECT_NEAR(call.between(y0, y1, f, &block), roundedOnce(call, held[0], held[1], weight),
                                        1e-3 * totalSlope(out))
                                << textOf(table) << " to " << textOf(out) << ", rounding " << rounding << ": " << y0
                                << " to " << y1 << " at " << f << " in " << textOf(fraction);
                            EXPECT_EQ(block.heard(), Events());
                        }
        }
}

// A fraction of 0.5 is exact in all three floating types, so the weights are 0.5 each and the sum
// must be rounded just once. Half of 602.8 is 301.4, and half of 601.8 is 300.9.
TEST(TwoPointStep, TakesShortFractionsInAWeightedSumAsExact)
{
    const fxpDataTypeProp tenths = sensorType(true, 16, 0.1);
    for (fxpDataTypeProp const& fraction : {kDoubleType, kSingleType, kHalfType}) {
        InterpolationCall call = {.tableType = tenths,
                                  .outType = s(16),
                                  .fractionType = fraction,
                                  .interpolation = kInterpWeighted,
                                  .choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2}};
        EXPECT_EQ(call.between(0, 602.8, 0.5), 301) << textOf(fraction); // 301.4
        call.choices.rounding = FXP_ROUND_FLOOR;
        // Rounding down must see the 300.9. Had the sum been rounded to the nearest integer first,
        // 301 would come out.
        EXPECT_EQ(call.between(0, 601.8, 0.5), 300) << textOf(fraction); // 300.9
    }
}

// For a single output, each step runs in the precision of its own operands. The expressions below
// spell out the casts, and a different order or type can change the last bit.
TEST(TwoPointStep, ComputesASingleResultInThePrecisionsOfItsOperands)
{
    Random random;
    for (int round = 0; round < 200; ++round) {
        // Dividing by 7 and 3 gives values that mostly have no exact single, so the rounding of y0
        // and y1 matters.
        const double y0 = random.between(-999, 999) / 7.0, y1 = random.between(-999, 999) / 3.0;
        const double f = random.between(0, 999) / 999.0;
        const float a = float(y0), b = float(y1);
        const auto result = [&](fxpDataTypeProp const& aTable, fxpDataTypeProp const& aFraction) {
            return InterpolationCall{aTable, kSingleType, aFraction}.between(y0, y1, f);
        };
        // With singles throughout, the difference, the product and the sum are all formed in
        // single precision.
        EXPECT_EQ(result(kSingleType, kSingleType), a + (b - a) * float(f));
        // The difference of two singles is rounded to a single before the double fraction
        // multiplies it, and the product is rounded again before the sum.
        EXPECT_EQ(result(kSingleType, kDoubleType), a + float(double(b - a) * f));
        // A double table keeps its difference in double, but the fraction has lost its extra
        // digits already, and y0 enters the sum as a single.
        EXPECT_EQ(result(kDoubleType, kSingleType), a + float((y1 - y0) * double(float(f))));
    }
}

// The intermediate block sees the product as well as the sum, and the outer block just the result.
// From 10 to 14 at 0.25 the product is 1 and the sum 11, hence the ranges 1 to 11 and 11 to 11.
TEST(TwoPointStep, LogsRealWorldProductsAndSumsInTheIntermediateBlock)
{
    for (fxpDataTypeProp const& type : {kDoubleType, kHalfType, scaledDouble(s(16, -4)), s(16, -4)}) {
        LoggingBlock block, intermediate;
        InterpolationCall{.tableType = type}.between(10, 14, 0.25, &block, &intermediate);
        EXPECT_EQ(intermediate.range(), std::pair(1.0, 11.0)) << textOf(type);
        EXPECT_EQ(block.range(), std::pair(11.0, 11.0)) << textOf(type);
    }
    LoggingBlock block, intermediate;
    InterpolationCall{.tableType = u(8), .fractionType = u(8, -4)}.between(50, 250, 1.5, &block, &intermediate);
    // The product 1.5 * 200 = 300 is logged in full, but the sum of 350 is logged as the limited
    // 255. The saturation counts in the intermediate block and isn't repeated in the outer one.
    EXPECT_EQ(intermediate.range(), std::pair(255.0, 300.0));
    EXPECT_EQ(intermediate.log().saturations, 1U);
    EXPECT_EQ(block.log().saturations, 0U);
}

/// The fixed-point form from the library's scalar operations, each limited to its type.
double withLimitedSteps(InterpolationCall const& aCall, double aY0, double aY1, double aFraction, CastBlock& aBlock)
{
    // The caller must have set both the difference and the intermediate type, as they are
    // dereferenced below without a test.
    const int rounding = int(aCall.choices.rounding), overflow = int(aCall.choices.overflow);
    const ValueArray table(aCall.tableType, {aY0, aY1}), fraction(aCall.fractionType, {aFraction});
    fxpDataTypeProp operandType = aCall.difference->logging, productType = aCall.intermediate->stored;
    if (operandType.bias != 0.0) {
        // A type with a bias gets a sign and one more bit, because the difference of two n-bit
        // values can need n + 1 bits with its sign. A biased u(8) becomes a signed word of 9 bits.
        operandType = makeFixedPoint(true, operandType.wordLength + 1, operandType.fixedExponent,
                                     operandType.slopeAdjustmentFactor, operandType.bias);
        productType.bias = 0.0;
    }
    // Both operands are converted with the bias, which cancels in the subtraction, so the
    // difference is read without it. With a bias of -40, 60 and -40 are stored as 100 and 0, and
    // their difference is 100.
    fxpDataTypeProp type = withoutBias(operandType);
    // The unsigned method swaps the operands when the values fall, so the difference starts as
    // larger minus smaller.
    const bool falls = aCall.method == kUnsignedDifference && table.values()[1] < table.values()[0];
    fxpScalarOversized difference, subtrahend, product, result;
    // table.fat(!falls) is y1 when the values rise and y0 when they fall. These steps wrap and
    // pass no block, so an overflow in the difference isn't heard.
    fhpFsoConvertFat2Fat(nullptr, &difference, &operandType, table.fat(!falls), &aCall.tableType, rounding,
                         FXP_OVERFLOW_WRAP);
    fhpFsoConvertFat2Fat(nullptr, &subtrahend, &operandType, table.fat(falls), &aCall.tableType, rounding,
                         FXP_OVERFLOW_WRAP);
    fhpFsoAccumNeg(nullptr, &difference, &type, subtrahend, &type, rounding, FXP_OVERFLOW_WRAP);
    // The larger value minus the smaller is read as unsigned where it takes the sign bit.
    if (aCall.method == kUnsignedDifference && isFixedPoint(type) && fhpConvertFat2RwvDbl(&difference, &type) < 0.0)
        type.isSigned = 0;
    // From here on aBlock hears each overflow: in the product, in y0 converted to the output's
    // type, and in the sum.
    fhpFsoMultiply(&aBlock, &product, &productType, fraction.fat(0), &aCall.fractionType, difference, &type, rounding,
                   overflow);
    // y0 is limited to the output's type before the product is added or, for falling values,
    // subtracted. Where y0 doesn't fit, this chain may differ from the library's call, and the
    // test below skips such rounds.
    fhpFsoConvertFat2Fat(&aBlock, &result, &aCall.outType, table.fat(0), &aCall.tableType, rounding, overflow);
    (falls ? fhpFsoAccumNeg : fhpFsoAccumPos)(&aBlock, &result, &aCall.outType, product, &productType, rounding,
                                              overflow);
    return fhpConvertFat2RwvDbl(&result, &aCall.outType);
}

TEST(TwoPointStep, AgreesWithLimitedStepsWhereverNoneOverflows)
{
    Random random;
    // Draws a single or double in one of six cases where that is allowed, and otherwise a word
    // with an occasional slope adjustment from 1.1 to 1.9 or a bias from -10 to 10. The output
    // below is drawn without the floating types.
    const auto type = [&](bool aMayFloat) {
        if (aMayFloat && random.oneIn(6)) return random.oneIn(2) ? kDoubleType : kSingleType;
        fxpDataTypeProp word = random.word(48);
        if (random.oneIn(3)) word.slopeAdjustmentFactor = 1.0 + random.between(1, 9) / 10.0;
        if (random.oneIn(4)) word.bias = random.between(-30, 30) / 3.0;
        return word;
    };
    int compared = 0;
    for (int round = 0; round < 6000; ++round) {
        InterpolationCall call = {.tableType = type(true), .outType = type(false), .choices = random.choices()};
        call.fractionType = random.oneIn(3) ? type(true) : u(16, -15);
        call.intermediate = {call.outType, type(true)};
        call.difference = Types{type(true)};
        call.method = HowLinInterp(random.between(0, 1));
        const double y0 = random.value(call.tableType) / 4, y1 = random.value(call.tableType) / 4;
        const double fraction = random.between(0, 120) / 100.0;
        // Two different draws can be stored as the same table value, so the comparison is made on
        // what the table holds. Such pairs are left out.
        if (const Values held = ValueArray(call.tableType, {y0, y1}).values(); held[0] == held[1]) continue;

        CastBlock block;
        block.client->method = FxpUseDivisionForNetSlopeComputation(random.between(0, 1));
        const double expected = withLimitedSteps(call, y0, y1, fraction, block);
        // After an overflow in one of the steps the two ways may differ rightly, so there is
        // nothing to compare. A round that goes on has heard no event yet, and the same block can
        // serve the call.
        if (block.heard() != Events()) continue;
        ++compared;
        ASSERT_EQ(call.between(y0, y1, fraction, &block), expected) << "round " << round;
        ASSERT_EQ(block.heard(), Events()) << "round " << round;
    }
    // Guards against a test that passes because nearly every round was skipped: more than a
    // quarter of the 6000 must have been compared.
    EXPECT_GT(compared, 1500);
}

} // namespace
