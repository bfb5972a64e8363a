/*
 * Calls the exported scalar functions with real operands to show that each one passes its
 * arguments on correctly and reports through the block's client. The first test follows one
 * conversion through success, refusal and a held error flag, counting the diagnostics that are
 * made and freed. The second runs a table of arithmetic calls that share one accumulator, `value`,
 * then checks negation, range logging and the change between thin and fat storage.
 */
#include <ktvarnex/fx1/fxp_util/scalar/scalarEntryPoints.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <utility>

namespace {

TEST(ScalarConversion, LogsAndWritesUnlessTheClientStopsIt)
{
    // The output has a slope of 2, so 7 becomes 3.5 and rounds to 4, which is logged as its real
    // value 8.0. 300 becomes 150, too large for 8 signed bits.
    const fxpDataTypeProp in = makeFixedPoint(true, 16), out = makeFixedPoint(true, 8, 1);
    const std::int16_t fitting = 7, tooLarge = 300;
    std::int8_t stored = 0;
    fxpBlockProperties block;
    // Gives the block a new client and then prepares its log, in that order, because the log
    // belongs to the client. Used before both forms of the call so that each starts from the same
    // state.
    const auto renewClient = [&] {
        block.setFxpClientProp(new StoppingClient(false));
        fxpLogStruct_Init(&block, 0, false);
    };
    renewClient();
    EXPECT_EQ(fxpScConvert_WithErrmsg(&block, &stored, &out, &fitting, &in, &kNearest), nullptr);
    EXPECT_EQ(stored, 4);
    EXPECT_EQ(block.getFxpClientProp()->getFxpLogs()->maximum, 8.0);

    // Must exist before the failing calls, since it counts the messages made and those still
    // alive.
    const DiagnosticRecorder recorder;
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
        fxpScConvert_WithErrmsg(&block, &stored, &out, &tooLarge, &in, &kNearest));
    EXPECT_NE(diagnostic, nullptr);
    renewClient();
    // This form returns 1 in place of a diagnostic and has to free the one it received. Two
    // messages were made by now, and just the one held in `diagnostic` may still live.
    EXPECT_EQ(fxpScConvert(&block, &stored, &out, &tooLarge, &in, &kNearest), 1);
    EXPECT_EQ(recorder.messages().size(), 2u);
    EXPECT_EQ(recorder.living(), 1); // only the one that was returned

    block.getFxpClientProp()->setHoldErrorFlag();
    EXPECT_EQ(fxpScConvert_WithErrmsg(&block, &stored, &out, &fitting, &in, &kNearest), nullptr);
    EXPECT_EQ(stored, 4);
}

// Operands, types and modes all differ, so that a forward that swaps two arguments gives another result.
TEST(ScalarEntryPoints, ForwardEachArgumentToItsPlace)
{
    // With these scales the operands are worth 601 / 2 = 300.5 and 9 / 4 = 2.25, and `sloped`
    // reads 601 as 601 * 0.375 + 3 = 228.375.
    const fxpDataTypeProp out = makeFixedPoint(true, 8), halves = makeFixedPoint(true, 16, -1),
                          quarters = makeFixedPoint(true, 16, -2), sloped = makeFixedPoint(true, 16, -2, 1.5, 3.0);
    const fxpScalarOversized first = fat(halves, 601), second = fat(quarters, 9); // 300.5 and 2.25
    constexpr int kUp = FXP_ROUND_CEIL, kWrap = FXP_OVERFLOW_WRAP;
    CastBlock block;
    fxpScalarOversized value;
    // The accumulating calls round the operand before they add it: 2.25 goes up to 3, so 126 gives
    // 129 and -126 gives -129. Rounding the difference -128.25 instead would give -128, which fits
    // and wraps nothing. All exact results leave the signed 8-bit range, so each row must wrap
    // once; 677, for example, is stored as 677 - 768 = -91.
    struct {
        char const* name;
        int before;
        std::function<tssvDiagnosticImpl*()> call;
        int exact; ///< rounded up, and not yet wrapped
    } const rows[] = {
        {"add", 126, [&] { return fxp_CRUDE_AccumPos(&block, &value, &out, second, &quarters, kUp, kWrap); }, 129},
        {"subtract", -126, [&] { return fxp_CRUDE_AccumNeg(&block, &value, &out, second, &quarters, kUp, kWrap); },
         -129},
        {"multiply", 0,
         [&] { return fxp_CRUDE_Multiply(&block, &value, &out, first, &halves, second, &quarters, kUp, kWrap); }, 677},
        {"divide", 0,
         [&] { return fxp_CRUDE_Divide(&block, &value, &out, first, &halves, second, &quarters, kUp, kWrap); }, 134},
        {"negate", -128, [&] { return fxp_CRUDE_UnaryMinus(&block, &value, &out, kWrap); }, 128},
        {"shift", 0, [&] { return FatPt_ConvertFat2FatRad_Prime(&block, &value, &out, first, &halves, kUp, kWrap); },
         301},
        {"601 * 0.375 + 3", 0,
         [&] { return fhpFsoConvertFat2FatNetScaling(&block, &value, &out, first, &sloped, kUp, kWrap); }, 229},
    };
    for (auto const& [name, before, call, exact] : rows) {
        // The lambdas refer to `value`, so it has to be set before each call. It is an input for
        // add, subtract and negate, and the result of the row before would otherwise leak in.
        value = fat(out, before);
        EXPECT_EQ(call(), nullptr) << name;
        EXPECT_EQ(int(loadStored(value, out)), Range(out).wrap(exact)) << name;
        EXPECT_EQ(block.heard(), std::pair(1u, 0u)) << name;
    }

    value = fat(out, 5);
    EXPECT_EQ(fxp_CRUDE_UnaryMinus(&block, &value, &out, kWrap), nullptr);
    // The log is prepared again after the negation, so the minimum checked below comes from the
    // explicit logging call.
    fxpLogStruct_Init(&block, 0, false);
    block.client->getFxpLogs()->logMode = 1;
    fxp_CRUDE_LogUpdateMinMax(&block, &value, &out);
    EXPECT_EQ(block.client->getFxpLogs()->minimum, -5.0);

    std::int8_t thin = 0;
    fhpConvertFat2Thin(&thin, &value, &out);
    EXPECT_EQ(thin, -5);
    // Changed to a value other than the -5 just written, so that a conversion back that did
    // nothing would be noticed.
    thin = 7;
    fhpConvertThin2Fat(&value, &out, &thin);
    EXPECT_EQ(int(loadStored(value, out)), 7);
}

} // namespace
