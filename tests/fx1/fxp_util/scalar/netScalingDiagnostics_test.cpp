/*
 * Checks how the loss between a converted value and its original is classified, and how a cast of
 * a net slope or bias reports that loss. The table feeds the classifier alone, with both values
 * and their types. The second test then runs the cast on a block: it writes the byte, returns a
 * diagnostic for an overflow, and stays quiet about the next one until reporting is enabled again.
 */
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>

#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/typedValue.h"
#include "ownNames.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
// The slope of kTenth is 1.6 * 2^-4 = 0.1.
const fxpDataTypeProp kU8 = makeFixedPoint(false, 8), kFraction = makeFixedPoint(false, 8, -8),
                      kS8 = makeFixedPoint(true, 8), kS64 = makeFixedPoint(true, 64),
                      kTenth = makeFixedPoint(true, 8, -4, 1.6);
const fxpDataTypeProp kScaledDouble = makeType(FXP_MODE_SCALED_DOUBLE, true, 64);

// For fixed-point types the number is the stored integer: 26 in kFraction means 26 / 256 =
// 0.1015625, close to 0.1 but not equal, hence a loss of precision.
struct Case {
    Typed converted, original;
    FxpConversionLoss expected;
};

// A nonzero original that ends as 0 is an underflow, and a finite one that becomes infinite is an
// overflow. The original 2^62 + 1024 is the next double after 2^62, so that row still differs when
// compared as doubles.
const Case kCases[] = {
    {{kFraction, 26}, {kDoubleType, 0.1}, FXP_LOSS_PRECISION},
    {{kFraction, 128}, {kDoubleType, 0.5}, FXP_LOSS_NONE},
    {{kFraction, 0}, {kDoubleType, 1e-5}, FXP_LOSS_UNDERFLOW},
    {{kU8, 255}, {kDoubleType, 300}, FXP_LOSS_OVERFLOW},
    // One unit above the maximum is a loss of precision; one unit below the minimum is an overflow.
    {{kU8, 255}, {kDoubleType, 256}, FXP_LOSS_PRECISION},
    {{kS8, -128}, {kDoubleType, -129}, FXP_LOSS_OVERFLOW},
    {{kS8, 0}, {kDoubleType, std::nan("")}, FXP_LOSS_UNDERFLOW},
    {{kDoubleType, kInfinity}, {kDoubleType, 1}, FXP_LOSS_NONE}, // the same type
    {{kScaledDouble, 1}, {kDoubleType, 2}, FXP_LOSS_NONE},
    {{kDoubleType, 3}, {makeFixedPoint(true, 16), 4}, FXP_LOSS_NONE}, // decided by the types alone
    {{kSingleType, kInfinity}, {kDoubleType, 1e300}, FXP_LOSS_OVERFLOW},
    {{kSingleType, kInfinity}, {kDoubleType, kInfinity}, FXP_LOSS_NONE},
    {{kSingleType, std::nan("")}, {kDoubleType, std::nan("")}, FXP_LOSS_NONE},
    {{kSingleType, 0.1F}, {kDoubleType, 0.1}, FXP_LOSS_PRECISION},
    // As doubles 2^62 and 2^62 + 1 are the same.
    {{kS64, 0x1p62}, {kDoubleType, 0x1p62}, FXP_LOSS_NONE},
    {{kDoubleType, 0x1p62}, {kS64, 0x1p62 + 1024}, FXP_LOSS_PRECISION},
    // Ten tenths compare equal to 1, although a double only approximates a tenth.
    {{kS8, 1}, {kTenth, 10}, FXP_LOSS_NONE},
    {{kS8, 1}, {kTenth, 11}, FXP_LOSS_PRECISION},
    {{kS8, 2}, {makeFixedPoint(false, 4, -1), 4}, FXP_LOSS_NONE},
    {{kS8, 2}, {makeFixedPoint(false, 4, -1), 5}, FXP_LOSS_PRECISION},
};

TEST(DiagnoseConvertedData, TellsWhatWasLost)
{
    for (auto const& [converted, original, expected] : kCases) {
        const fxpScalarOversized first = converted.fat(), second = original.fat();
        EXPECT_EQ(fhpFsoDiagnoseConvertedDataWithOriginal(&first, &converted.type, &second, &original.type), expected)
            << converted.number << " from " << original.number;
    }
    // No double can hold 2^62 + 1, so the integer is put together from 32-bit words, lowest first.
    // The classifier must not round it to the 2^62 of the other operand.
    fxpScalarOversized odd = {{1, 0x40000000, 0, 0}}, even = {};
    even.FltPt = 0x1p62;
    EXPECT_EQ(fhpFsoDiagnoseConvertedDataWithOriginal(&even, &kDoubleType, &odd, &kS64), FXP_LOSS_PRECISION);
}

TEST(NetScalingCast, WritesTheValueAndReportsWhatItLost)
{
    const TsScopedValue shared{*TSFEAT_FxpSharedDiagnosticReport, 0};
    for (const bool isSlope : {false, true}) {
        // A new block in each round, because the first reported overflow silences the later ones
        // of the same block.
        CastBlock block;
        // At this level an overflow comes back as a diagnostic, but the saturated 255 is written
        // all the same.
        block.table.overflow = 2;
        const DiagnosticRecorder recorder;
        char thin = 0;
        // Takes ownership of the diagnostic, so the checks can compare it with nullptr without
        // leaking it.
        const auto write = [&](double aValue) {
            return std::unique_ptr<tssvDiagnosticImpl>(
                fxpScNetScalingCastAndDiagnostic(&block, &thin, &kU8, aValue, isSlope));
        };
        EXPECT_EQ(write(200), nullptr);
        EXPECT_EQ(std::uint8_t(thin), 200);
        EXPECT_NE(write(300), nullptr);
        EXPECT_EQ(std::uint8_t(thin), 255);
        EXPECT_EQ(write(300), nullptr) << "one message is enough";
        ASSERT_EQ(recorder.messages().size(), 1u);
        EXPECT_EQ(recorder.messages()[0].fArguments.at(0),
                  resource_core::BaseMsgID::Argument(isSlope ? "NetSlope" : "NetBias"));
        EXPECT_EQ(block.heard(), std::pair(0u, 0u)) << "a constant is no value of the run";

        // Arms the report again. The next call casts nothing: it judges the 255 that the last cast
        // left in the byte against 300.
        block.client->enableDiagnosticReporting();
        const std::unique_ptr<tssvDiagnosticImpl> again(
            fxpScReportNetScalingDiagnostic(&block, &thin, &kU8, 300, isSlope));
        EXPECT_NE(again, nullptr);
    }
}

} // namespace
