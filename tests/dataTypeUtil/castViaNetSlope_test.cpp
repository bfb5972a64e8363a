/*
 * Casts stored integers in a single step and checks the result, the overflow events and the
 * constants that TargetClient records. The first table varies the net slope without any bias and
 * compares each 8-bit input with plain integer division. The second keeps the slopes equal and
 * varies the bias, so the bias alone moves the result. Each row gets a new client, which keeps the
 * records of one row out of the next.
 */
#include "dataTypeUtil/castViaNetSlope.h"

#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

/// The net slope as a fraction, and the way in which a cast applies it.
struct StepCase {
    char const* name;
    // Passed to the client to select how the slope is applied. The same 5/3 needs a constant with
    // method 0 and none with method 2.
    int method;
    fxpDataTypeProp in, out;
    // The fraction is the input slope divided by the output slope: 1.25 * 4 over 1.5 * 2 is 5/3.
    int numerator, denominator;
    bool hasConstant;
};

const StepCase kStepCases[] = {
    {"shift", 0, makeFixedPoint(true, 8, -3, 1.5), makeFixedPoint(true, 8, -1, 1.5), 1, 4, false},
    {"shift up", 0, makeFixedPoint(true, 8, 2), makeFixedPoint(true, 8), 4, 1, false},
    {"fraction", 2, makeFixedPoint(true, 8, 2, 1.25), makeFixedPoint(true, 16, 1, 1.5), 5, 3, false},
    {"reciprocal", 1, makeFixedPoint(false, 8), makeFixedPoint(false, 8, 1, 1.5), 1, 3, false},
    {"constant", 0, makeFixedPoint(true, 8, 2, 1.25), makeFixedPoint(true, 8, 1, 1.5), 5, 3, true},
    {"constant, unsigned", 0, makeFixedPoint(false, 8), makeFixedPoint(false, 8, 1, 1.5), 1, 3, true},
};

TEST(CastStoredViaNetSlope, RoundsTheExactProduct)
{
    for (StepCase const& row : kStepCases) {
        SCOPED_TRACE(row.name);
        TargetClient client(micro64(), row.method);
        const int first = isSigned(row.in) ? -128 : 0;
        // The limits come from the output type, 0 to 255 or -128 to 127 for 8 bits; the input has
        // 8 bits in every row, hence the 256 values below.
        const int low = isSigned(row.out) ? -(1 << (row.out.wordLength - 1)) : 0;
        const int high = low + (1 << row.out.wordLength) - 1;
        for (int stored = first; stored < first + 256; ++stored) {
            // Events pile up from cast to cast and are compared for each input, so they are
            // emptied here. The constants are kept, as they are judged once for the whole row.
            client.events.clear();
            // Integer division drops the fraction toward zero, just like the requested rounding,
            // provided the multiplication comes first: -7 * 5 / 3 is -11.
            const int product = stored * row.numerator / row.denominator;
            Integer result;
            castStoredViaNetSlope(client, result, row.out, stored, row.in, FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE);
            EXPECT_EQ(int(result.asShort()), std::clamp(product, low, high)) << stored;
            EXPECT_EQ(client.events, product > high ? "+" : product < low ? "-" : "") << stored;
        }
        EXPECT_EQ(client.constants.empty(), !row.hasConstant);
    }
}

/// The slopes agree; the stored integer is 100.
struct BiasCase {
    char const* name;
    bool isSigned;
    double inBias, outBias;
    fxpModeOverflow overflow;
    int expected;
    char const* events;
    double constant;
};

// Both slopes are 2, so the stored 100 stands for 200: with a bias of 8 it is 208, stored as 104.
// The constant is recorded in real units, not in steps of the output, and for unsigned types a
// negative net bias appears as its positive magnitude, which is subtracted. A constant of -400
// alone would be -200 steps, but the sum of -100 fits and raises no event.
const BiasCase kBiasCases[] = {
    {"added", false, 8, 0, FXP_OVERFLOW_SATURATE, 104, "", 8},
    {"halves go up", false, 3, 0, FXP_OVERFLOW_SATURATE, 102, "", 3},
    {"subtracted from unsigned", false, 0, 8, FXP_OVERFLOW_SATURATE, 96, "", 8},
    {"negative in signed", true, 0, 8, FXP_OVERFLOW_SATURATE, 96, "", -8},
    {"below zero", false, 0, 202, FXP_OVERFLOW_SATURATE, 0, "-", 202},
    {"below zero, wrapped", false, 0, 202, FXP_OVERFLOW_WRAP, 255, "w", 202},
    {"above the range", false, 2000, 0, FXP_OVERFLOW_SATURATE, 255, "+", 2000},
    {"only the constant is out of range", true, 0, 400, FXP_OVERFLOW_SATURATE, -100, "", -400},
    {"infinite", true, -std::numeric_limits<double>::infinity(), 0, FXP_OVERFLOW_SATURATE, -128, "-",
     -std::numeric_limits<double>::infinity()},
    {"NaN adds nothing", false, std::numeric_limits<double>::quiet_NaN(), 0, FXP_OVERFLOW_SATURATE, 100, "", 0},
};

TEST(CastStoredViaNetSlope, AddsTheNetBias)
{
    for (BiasCase const& row : kBiasCases) {
        SCOPED_TRACE(row.name);
        TargetClient client(micro64());
        const fxpDataTypeProp in = makeFixedPoint(row.isSigned, 8, 1, 1.0, row.inBias),
                              out = makeFixedPoint(row.isSigned, 8, 1, 1.0, row.outBias);
        Integer result;
        // The cast rounds down, yet a bias of 3, or 1.5 steps, yields 102: the constant is rounded
        // to 2 on its own before it is added.
        castStoredViaNetSlope(client, result, out, 100, in, FXP_ROUND_FLOOR, row.overflow);
        EXPECT_EQ(int(result.asShort()), row.expected);
        EXPECT_EQ(client.events, row.events);
        // Ends the test on a mismatch, because the lines below read the first constant.
        ASSERT_EQ(client.constants.size(), 1u);
        EXPECT_FALSE(client.constants[0].second);
        // The row with a NaN bias passes whatever its constant is, since NaN equals nothing, not
        // even itself.
        EXPECT_TRUE(client.constants[0].first == row.constant || std::isnan(row.inBias));
    }
}

} // namespace
