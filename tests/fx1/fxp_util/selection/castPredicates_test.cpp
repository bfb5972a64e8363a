/*
 * Checks the predicates that tell from the types whether a cast can lose precision or leave the
 * output's range. A table pairs casts with four expected answers, and one test runs it under both
 * values of a feature switch. Range is asked separately for parameters and for signals, because
 * the rounding can decide whether the highest input still fits. Two further tests cover signed
 * outputs of one or two bits and the variants that return a diagnostic and write their answer to
 * an argument.
 */
#include <ktvarnex/fx1/fxp_util/selection/castPredicates.h>

#include "dataTypeUtil/failingClient.h"
#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/selection/answerText.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <memory>

// The tests of `CastOracle` check every "no" of small types against casts of all their values.
namespace {

using namespace VARNEX;

constexpr fxpDataTypeProp kDouble = kDoubleType, kSingle = kSingleType, kHalf = kHalfType, kBool = kBooleanType;

// The rounding decides rows such as u(8) into u(4, 4): 255 is 15.94 steps of 16, flooring gives
// 15, which four bits hold, and rounding to nearest gives 16, which they don't. A '?' stands for
// an answer that the predicate leaves open.
constexpr struct {
    fxpDataTypeProp in, out;
    /// Loses precision; out of bounds as a parameter, as a floored signal, as a signal rounded to nearest.
    char const* answers;
} kCasts[] = {
    {s(8), s(8), "n nnn"},
    {kHalf, kHalf, "n nnn"},
    {kBool, kBool, "n nnn"},
    {kBool, s(2), "n nnn"},
    {kBool, s(1), "n yyy"},
    {u(2), kBool, "n yyy"},

    // Equal slope adjustments and biases.
    {s(16, -4), s(16, -2), "y nnn"},
    {s(16, -2), s(16, -4), "n yyy"},
    {s(8), u(64), "n yyy"},
    {u(8), u(4, 4), "y nny"}, // 255 rounds up to 256
    {u(64, 0, 1.5, 7), u(63, 1, 1.5, 7), "y nny"},
    {u(200), s(199, 2), "y nny"},
    {u(200), s(200, 2), "y nnn"},

    // Other scalings.
    {s(8), s(8, 0, 1.5), "y nnn"},
    {s(8, 1, 1.5), s(10), "n nnn"},
    {s(8, 1, 1.5), s(9), "n yyy"},
    {s(8, 0, 1.0, 0.5), s(9), "y nnn"},
    {u(8, 0, 1.0, 1.0), u(8), "n yyy"},
    {s(8, 0, 1.0, 128.0), u(8), "n nnn"},
    {u(64, 0, 1.0, -0x1p63), s(64), "n nnn"},
    {s(64), u(64, 0, 1.0, -0x1p63), "n nnn"},
    {u(8, 0, 1.0, 256.0), u(5, 4), "y nny"}, // 511 rounds up to 512, but not with a parameter's guard bits
    {u(8, 0, 1.875), u(3, 6), "y nnn"},
    {u(8, 0, 1.9375), u(3, 6), "y nny"},
    {u(8, -1100, 1.5), u(8), "y nnn"},

    // Into floating formats.
    {s(54), kDouble, "n nnn"},
    {u(54), kDouble, "y nnn"},
    {s(25), kSingle, "n nnn"},
    {u(25), kSingle, "y nnn"},
    {s(12), kHalf, "n nnn"},
    {u(12), kHalf, "y nnn"},
    {u(8, -1074), kDouble, "n nnn"},
    {u(8, -1075), kDouble, "y nnn"},
    {u(8, -149), kSingle, "n nnn"},
    {u(8, -150), kSingle, "y nnn"},
    {u(8, -24), kHalf, "n nnn"},
    {u(8, -25), kHalf, "y nnn"},
    {u(8, 1016), kDouble, "n nnn"},
    {s(8, 1017), kDouble, "n yyy"}, // only the lowest value is infinite
    {u(24, 104), kSingle, "n nnn"},
    {u(128), kSingle, "y yyy"}, // rounds up to 2^128
    {u(11, 5), kHalf, "n nnn"},
    {u(16), kHalf, "y yyy"},
    {s(8, 0, 1.5), kDouble, "? nnn"},
    {s(8, 0, 1.0, 1e6), kHalf, "? yyy"},
    {kDouble, kSingle, "y yyy"},
    {kDouble, kHalf, "y yyy"},
    {kSingle, kDouble, "n nnn"},
    {kSingle, kHalf, "y yyy"},
    {kHalf, kSingle, "n nnn"},
    {kHalf, kDouble, "n nnn"},
    {scaledDouble(s(8)), kDouble, "n nnn"},
    {scaledDouble(s(8, 1)), kDouble, "y yyy"},
    {scaledDouble(s(8)), kSingle, "y yyy"},
    {scaledDouble(s(8)), kHalf, "y yyy"},

    // Out of floating formats.
    {kHalf, s(16), "y yyy"},
    {kHalf, s(17), "y nnn"},
    {kHalf, s(11, 6), "y yny"}, // 65504 is 1023.5 steps
    {kHalf, u(32), "y yyy"},
    {kSingle, s(128), "y yyy"},
    {kSingle, s(129), "y nnn"},
    {kDouble, s(1024), "y yyy"},
    {kDouble, s(1025), "y nnn"},
    {scaledDouble(s(8)), s(64), "y yyy"},

    // Into scaled doubles, whose word length limits only a fixed-point input of the same slope and bias.
    {kDouble, scaledDouble(s(8)), "n nnn"},
    {kDouble, scaledDouble(s(8, -1)), "? yyy"},
    {kSingle, scaledDouble(s(8, -1)), "? nnn"},
    {kHalf, scaledDouble(s(8)), "n nnn"},
    {s(54), scaledDouble(s(64)), "n nnn"},
    {u(54), scaledDouble(s(64)), "y nnn"},
    {s(16), scaledDouble(s(8)), "n yyy"},
    {s(16, 0, 1.5), scaledDouble(s(8)), "y nnn"},
    {scaledDouble(s(64, 1)), scaledDouble(s(8)), "n yyy"},
};

// Many floating rows sit right at a format's limit. s(54) has 53 bits besides its sign, as many as
// a double's significand, so u(54) is the first to lose one; 2^-1074 is the smallest double, so an
// exponent of -1075 loses the lowest bit.
TEST(CastPredicates, KnowPrecisionAndRange)
{
    // A fixed target keeps the answers independent of the host that runs the test.
    TargetClient client(micro64());
    for (const int sharesEvents : {0, 1})
        for (auto const& [in, out, answers] : kCasts) {
            // The answers must be the same with the switch off and on; the value is in force while
            // the four predicates below run.
            const TsScopedValue shared(*TSFEAT_FxpSharedDiagnosticReport, sharesEvents);
            // Braces evaluate from left to right and give one character each, with the blank in
            // the second place as in the table, so the position of a mismatch names the predicate.
            const std::string found = {letterOf(castCanLosePrecision(in, out)), ' ',
                                       letterOf(parameterCastCanBeOutOfBounds(client, in, out)),
                                       letterOf(signalCastCanBeOutOfBounds(client, in, out, FXP_ROUND_FLOOR)),
                                       letterOf(signalCastCanBeOutOfBounds(client, in, out, FXP_ROUND_NEAR))};
            EXPECT_EQ(found, answers) << textOf(in) << " into " << textOf(out);
        }
    // The client outlives both passes, so one look after the loops covers the casts of the whole
    // table.
    EXPECT_EQ(client.events, "");
}

// One signed bit holds -1 and 0, so s(1, 9) has steps of 512 and 0 as its highest value. Rounding
// 255 up gives one whole step, which is out of range.
TEST(CastPredicates, SeeThatASignedBitHasNoRoomForRoundingUp)
{
    // The null client has no hardware: the host's stands in.
    EXPECT_EQ(letterOf(signalCastCanBeOutOfBounds(getNullClient(), u(8), s(1, 9), FXP_ROUND_CEIL)), 'y');
    // 255 / 512 is just under one half, so the nearest step is 0.
    EXPECT_EQ(letterOf(signalCastCanBeOutOfBounds(getNullClient(), u(8), s(1, 9), FXP_ROUND_NEAR)), 'n');
    // Two signed bits reach from -2 to 1 steps, so the same 512 fits.
    EXPECT_EQ(letterOf(signalCastCanBeOutOfBounds(getNullClient(), u(8), s(2, 9), FXP_ROUND_CEIL)), 'n');
}

TEST(CastPredicates, HandThrownMessagesToTheClient)
{
    const DiagnosticRecorder recorder;
    TargetClient client(micro64());
    boost::logic::tribool result = boost::logic::indeterminate;
    EXPECT_EQ(castCanLosePrecision_mayHoldError(client, result, s(8, -1), s(8)), nullptr);
    EXPECT_EQ(letterOf(result), 'y');
    EXPECT_EQ(parameterCastCanBeOutOfBounds_mayHoldError(client, result, u(8), u(4, 4)), nullptr);
    EXPECT_EQ(letterOf(result), 'n');
    EXPECT_EQ(signalCastCanBeOutOfBounds_mayHoldError(client, result, u(8), u(4, 4), FXP_ROUND_NEAR), nullptr);
    EXPECT_EQ(letterOf(result), 'y');

    FailingClient failing;
    for (const bool absorbs : {false, true}) {
        failing.absorbs = absorbs;
        // The calls above left a 'y'. Starting from unknown, a '?' after both calls shows that
        // neither settled on an answer.
        result = boost::logic::indeterminate;
        // The caller owns a returned diagnostic; the unique_ptr deletes it at the end of the pass,
        // before the recorder counts the living ones.
        const std::unique_ptr<tssvDiagnosticImpl> parameter(
            parameterCastCanBeOutOfBounds_mayHoldError(failing, result, kDouble, s(8)));
        const std::unique_ptr<tssvDiagnosticImpl> signal(
            signalCastCanBeOutOfBounds_mayHoldError(failing, result, kDouble, s(8), FXP_ROUND_NEAR));
        EXPECT_EQ(parameter == nullptr, absorbs);
        EXPECT_EQ(signal == nullptr, absorbs);
        EXPECT_EQ(letterOf(result), '?');
    }
    // Two failing calls in each of two passes; absorbing an error doesn't keep it from being
    // counted.
    EXPECT_EQ(failing.errors, 4);
    EXPECT_EQ(recorder.living(), 0);
}

} // namespace
