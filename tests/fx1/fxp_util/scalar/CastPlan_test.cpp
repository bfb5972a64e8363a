/*
 * Checks casts of fat values, mainly between fixed-point types, for the stored result and for the
 * wraps, saturations and diagnostics that the client hears of. With a client, a cast may run in
 * several steps that each report their own overflow. Without one, only the final sum is fitted.
 * The first test compares both ways with plain integer arithmetic over many small types, and later
 * ones use chosen rows for long words, extreme exponents, lost constants and strict half or single
 * math. CastBlock supplies the client and the type table, and its heard() yields the pair of wraps
 * and saturations.
 */
#include "fx1/fxp_util/scalar/CastPlan.h"

#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace {

using Diagnostic = std::unique_ptr<tssvDiagnosticImpl>;
using Counts = std::pair<unsigned, unsigned>;

// Words of 1 and 4 bits keep an exhaustive run affordable and still cover the edge case of a
// signed 1-bit type, which holds just -1 and 0. Types with a slope of `aSlope` are added in 4 bits
// only.
std::vector<fxpDataTypeProp> smallTypes(std::vector<double> const& aBiases, double aSlope = 1.0)
{
    std::vector<fxpDataTypeProp> types;
    for (const bool isSigned : {false, true})
        for (const int exponent : {-2, 0, 1})
            for (const double bias : aBiases) {
                types.push_back(makeFixedPoint(isSigned, 1, exponent, 1.0, bias));
                types.push_back(makeFixedPoint(isSigned, 4, exponent, 1.0, bias));
                if (aSlope != 1.0) types.push_back(makeFixedPoint(isSigned, 4, exponent, aSlope, bias));
            }
    return types;
}

// The scaled value and the bias are rounded separately, and only their sum is fitted. Without a client the cast has
// just this one step.
TEST(CastPlan, AgreesWithPlainArithmeticForAllSmallTypesAndModes)
{
    // One block serves the whole run, while each element is compared with its own events alone.
    // That is why heard() is read after every element.
    CastBlock block;
    for (fxpDataTypeProp const& in : smallTypes({0.0, -3.0}, 1.5))
        for (fxpDataTypeProp const& out : smallTypes({0.0, 2.5}))
            for (int mode = 0; mode < 14; ++mode) {
                // Even modes wrap and odd modes saturate, so 14 modes cover seven roundings with
                // two overflow modes each.
                const int rounding = mode / 2, overflow = mode % 2;
                const NetScalingStep step(&block, out, in, rounding, overflow);
                CastPlan plan;
                ASSERT_EQ(plan.prepare(nullptr, out, in, rounding, overflow), nullptr);

                // The bias difference in units of the output. No output type here has a slope
                // adjustment, so its exponent is enough: (-3 - 2.5) / 2 is -2.75.
                const double bias = std::ldexp(in.bias - out.bias, -out.fixedExponent);
                // The bias goes to the nearest integer whatever the rounding mode. Ties go up,
                // except that a negative bias for an unsigned output has its magnitude rounded:
                // -2.5 becomes -2 for a signed output and -3 for an unsigned one.
                const int added = int(bias < 0 && !isSigned(out) ? -std::floor(0.5 - bias) : std::floor(bias + 0.5));
                const int count = 1 << in.wordLength, first = isSigned(in) ? -count / 2 : 0;
                const int values = 1 << out.wordLength, min = isSigned(out) ? -values / 2 : 0, max = min + values - 1;
                for (int stored = first; stored < first + count; ++stored) {
                    const double slope = std::ldexp(in.slopeAdjustmentFactor, in.fixedExponent - out.fixedExponent);
                    // Only the product follows the rounding mode. The integer bias is added
                    // afterwards, so rounding the sum in one go could give another result.
                    const int exact = int(rounded(stored * slope, rounding)) + added;
                    // The remainder in C++ takes the sign of the dividend, so it is shifted and
                    // reduced again. With min -8 and 16 values, -9 gives -1, then 15, and ends as
                    // 7.
                    const int low = ((exact - min) % values + values) % values + min;
                    const int expected = overflow == 0 ? low : std::clamp(exact, min, max);
                    // A single step reports at most one event per element, and none if the sum
                    // fits.
                    const Counts events(overflow == 0 && expected != exact, overflow != 0 && expected != exact);

                    fxpScalarOversized result, alone;
                    ASSERT_EQ(step.apply(&block, result, fat(in, stored)), nullptr);
                    ASSERT_EQ(plan.apply(alone, fat(in, stored)), nullptr);
                    const auto text = [&] {
                        return testing::Message()
                               << stored << " * " << slope << " + " << added << " into " << (isSigned(out) ? "s" : "u")
                               << out.wordLength << ", rounding " << rounding << ", overflow " << overflow;
                    };
                    ASSERT_EQ(int(loadStored(result, out)), expected) << text();
                    ASSERT_EQ(int(loadStored(alone, out)), expected) << text() << ", without a client";
                    ASSERT_EQ(block.heard(), events) << text();
                }
            }
}

/// A cast that rounds towards zero, on a target with integers of up to 32 bits.
struct Case {
    char const* name;
    int method; ///< 2: net slopes may be fractions
    fxpDataTypeProp in, out;
    Int128 stored;
    int wrapped;
    unsigned wraps;
    int saturated;
    unsigned saturations;
};

// Times 1.5 * 2^40 this is 3 * 2^137, whose low 128 bits are zero. One wrap then leaves 0, which
// fits 8 bits. With kTop + 1 the remainder 1.5 * 2^40 survives and wraps a second time.
constexpr Int128 kTop = Int128{1} << 98;
const fxpDataTypeProp kLong = makeFixedPoint(true, 100, 40, 1.5), kByte = makeFixedPoint(true, 8);
const fxpDataTypeProp kFarUp = makeFixedPoint(true, 32, 0, 1.0, 0x1p31);

// The two rows that turn 1000 into 833 agree on the value, 833 - 768 = 65, but not on the count:
// the division reports each quotient bit above the word, the multiplication reports one wrap for
// the whole result.
const Case kCases[] = {
    {"fraction 5/6", 2, makeFixedPoint(true, 16, 0, 1.25), makeFixedPoint(true, 8, 0, 1.5), -100, -83, 0, -83, 0},
    // 833 is 1101000001 in binary: two set bits lie above the word.
    {"long quotient", 2, makeFixedPoint(true, 16, 0, 1.25), makeFixedPoint(true, 8, 0, 1.5), 1000, 65, 2, 127, 1},
    {"constant 5/6", 0, makeFixedPoint(true, 16, 0, 1.25), makeFixedPoint(true, 8, 0, 1.5), 1000, 65, 1, 127, 1},
    // 2^31 + 5 overflows 32 bits, and the wrapped value overflows 8 bits.
    {"two steps", 0, kFarUp, kByte, 5, 5, 2, 127, 2},
    {"bias below zero", 0, makeFixedPoint(false, 8), makeFixedPoint(false, 8, 0, 1.0, 100), 90, 246, 1, 0, 1},
    {"128 bits cut the product", 0, kLong, kByte, kTop, 0, 1, 127, 1},
    {"and 8 bits the rest", 0, kLong, kByte, kTop + 1, 0, 2, 127, 1},
    {"11 - 1, far above the range", 0, makeFixedPoint(false, 16, 0, 1.0, -1), makeFixedPoint(true, 16, -5100), 11, 0, 1,
     32767, 1},
    {"1 - 1, in far smaller units", 0, makeFixedPoint(false, 16, 0, 1.0, -1), makeFixedPoint(true, 16, -9000), 1, 0, 0,
     0, 0},
    {"fraction 5/6, and far below", 2, makeFixedPoint(true, 16, 0, 1.25, 1), makeFixedPoint(true, 8, -5100, 1.5), -100,
     0, 1, -128, 1},
    {"beyond the doubles", 0, makeFixedPoint(false, 16, 1010), makeFixedPoint(true, 8, 0, 1.0, 3), 5, -3, 1, 127, 1},
    {"boolean in", 0, kBooleanType, makeFixedPoint(true, 8, -2), 1, 4, 0, 4, 0},
    {"boolean out, not zero by its bias", 0, makeFixedPoint(true, 8, 0, 1.0, 3), kBooleanType, 0, 1, 0, 1, 0},
    {"boolean out, zero by its bias", 0, makeFixedPoint(true, 8, 0, 1.0, 3), kBooleanType, -3, 0, 0, 0, 0},
};

TEST(CastPlan, TellsTheClientOfEachStep)
{
    for (Case const& row : kCases)
        for (const int overflow : {0, 1}) {
            SCOPED_TRACE(testing::Message() << row.name << ", overflow " << overflow);
            CastBlock block;
            block.client->method = FxpUseDivisionForNetSlopeComputation(row.method);
            fxpScalarOversized value = fat(row.in, row.stored);
            // `value` is both source and destination, so the cast must also work in place.
            EXPECT_EQ(fhpFsoConvertFat2Fat(&block, &value, &row.out, value, &row.in, FXP_ROUND_ZERO, overflow),
                      nullptr);
            EXPECT_EQ(int(loadStored(value, row.out)), overflow == 0 ? row.wrapped : row.saturated);
            // The counter of the other overflow mode has to stay at zero.
            EXPECT_EQ(block.heard(), overflow == 0 ? Counts(row.wraps, 0) : Counts(0, row.saturations));
        }
}

TEST(CastPlan, StopsBetweenTwoStepsWhenTheClientHoldsAnError)
{
    CastBlock block;
    // The first step saturates 2^31 + 5 to 32 bits, and the client then holds an error. The second
    // step must not run, so the output keeps its 77 and one saturation is heard instead of the two
    // in kCases.
    block.client->holdsAfterSaturation = true;
    fxpScalarOversized value = fat(kByte, 77);
    EXPECT_EQ(fhpFsoConvertFat2Fat(&block, &value, &kByte, fat(kFarUp, 5), &kFarUp, 0, FXP_OVERFLOW_SATURATE), nullptr);
    EXPECT_EQ(int(loadStored(value, kByte)), 77);
    EXPECT_EQ(block.heard(), Counts(0, 1));
}

// No intermediate type is wide enough here: the scaled value overflows the word, and the bias brings it back.
TEST(CastPlan, FitsOnlyTheSumWithoutAClient)
{
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    struct {
        int stored;
        double inBias, outBias;
        int expected;
    } const rows[] = {
        {300, 0, 100, 200},  {1100, 0, 1000, 100},    {-900, 1000, 0, 100},  {90, 0, 100, 0},
        {90, 1e300, 0, 255}, {90, kInfinity, 0, 255}, {90, 0, kInfinity, 0}, {90, std::nan(""), 0, 90},
    };
    // A block without a client has to behave just like no block at all.
    fxpBlockProperties empty;
    for (auto const& [stored, inBias, outBias, expected] : rows)
        for (fxpBlockProperties* const block : {static_cast<fxpBlockProperties*>(nullptr), &empty}) {
            const auto in = makeFixedPoint(true, 16, 0, 1.0, inBias), out = makeFixedPoint(false, 8, 0, 1.0, outBias);
            fxpScalarOversized value;
            EXPECT_EQ(fhpFsoConvertFat2Fat(block, &value, &out, fat(in, stored), &in, 0, FXP_OVERFLOW_SATURATE),
                      nullptr);
            EXPECT_EQ(int(loadStored(value, out)), expected) << stored << " + " << inBias << " - " << outBias;
        }
}

// A slope or bias that the target can't represent is reported for each element, if the type table asks for it.
TEST(CastPlan, ReportsConstantsAtEachElement)
{
    // With shared reports switched off, a message is expected anew at each of the three elements.
    const TsScopedValue shared{*TSFEAT_FxpSharedDiagnosticReport, 0};
    struct {
        char const* message; ///< null: the constant is exact
        int method;
        fxpDataTypeProp in, out;
    } const rows[] = {
        {"fxpNetScalingDiagnosticPrecisionLoss", 0, kByte, makeFixedPoint(true, 8, 0, 1.1)},
        {nullptr, 0, makeFixedPoint(true, 8, 0, 1.5), kByte},
        {"fxpNetScalingDiagnosticPrecisionLoss", 2, makeFixedPoint(true, 8, 0, M_PI / 2), kByte},
        {nullptr, 2, makeFixedPoint(true, 8, 0, 1.25), makeFixedPoint(true, 8, 0, 1.5)},
        {"fxpNetScalingDiagnosticPrecisionLoss", 0, makeFixedPoint(true, 8, 0, 1.0, 1.25), kByte},
        {"fxpNetScalingDiagnosticUnderflow", 0, makeFixedPoint(true, 8, 0, 1.0, 0.25), kByte},
        {"fxpNetScalingDiagnosticOverflow", 0, makeFixedPoint(true, 8, 0, 1.0, INFINITY), kByte},
        // The whole bias is added, even if it doesn't fit the output's word.
        {nullptr, 0, makeFixedPoint(false, 64), makeFixedPoint(false, 16, 0, 1.0, 5e9)},
        {"fxpNetScalingDiagnosticPrecisionLoss", 0, makeFixedPoint(true, 8, 0, 1.0, 300.25), kByte},
        {nullptr, 0, makeFixedPoint(true, 8, 0, 1.0, 3), kByte},
    };
    for (auto const& [message, method, in, out] : rows)
        for (const int level : {0, 1, 2}) {
            SCOPED_TRACE(testing::Message() << "row " << &in - &rows[0].in << ", level " << level);
            CastBlock block;
            block.client->method = FxpUseDivisionForNetSlopeComputation(method);
            // Level 0 is silent, level 1 gives a message and lets the cast go on, and level 2 also
            // returns a diagnostic and stops it.
            block.table.overflow = block.table.underflow = level;
            const bool isPrecision = message != nullptr && std::string(message).ends_with("PrecisionLoss");
            // Left at 0 in the other rows, so that a message there can come just from the overflow
            // or underflow level.
            block.table.precisionLoss = isPrecision ? level : 0;
            // Built once for all elements: the constants are fixed here, yet their loss is
            // reported by apply().
            const NetScalingStep step(&block, out, in, FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP);
            for (int element = 0; element < 3; ++element) {
                block.client->enableDiagnosticReporting();
                const DiagnosticRecorder recorder;
                // The 77 is a marker that survives only if the cast stops before writing.
                fxpScalarOversized value = fat(out, 77);
                // The caller owns the returned diagnostic, so it is put into a unique_ptr at once.
                const Diagnostic diagnostic(step.apply(&block, value, fat(in, 0)));
                EXPECT_EQ(diagnostic != nullptr, message != nullptr && level == 2);
                EXPECT_EQ(loadStored(value, out) == 77, diagnostic != nullptr) << "an error stops the cast";
                const auto messages = recorder.messages();
                ASSERT_EQ(messages.size(), message != nullptr && level != 0 ? 1u : 0u);
                if (!messages.empty()) {
                    EXPECT_EQ(messages[0].fId, message);
                }
            }
        }
}

TEST(CastPlan, TellsOfAScaledDoubleWhoseNetSlopeIsLost)
{
    // The smallest positive double is 2^-1074, so a net slope of 1.5 * 2^-1100 becomes 0 and the
    // result with it.
    const auto tiny = makeType(FXP_MODE_SCALED_DOUBLE, true, 64, -1100, 1.5);
    const auto plain = makeType(FXP_MODE_SCALED_DOUBLE, true, 64);
    for (const int level : {0, 2}) {
        CastBlock block;
        block.table.underflow = level;
        const DiagnosticRecorder recorder;
        fxpScalarOversized value;
        const Diagnostic diagnostic(fhpFsoConvertFat2Fat(&block, &value, &plain, fatDouble(8), &tiny, 0, 0));
        EXPECT_EQ(value.FltPt, 0.0);
        ASSERT_EQ(recorder.messages().size(), level == 0 ? 0u : 1u);
        if (level != 0) {
            // The message spells out the slope as factor and power, since a double would show it
            // as 0.
            EXPECT_EQ(recorder.messages()[0].fArguments.back(), resource_core::BaseMsgID::Argument("1.5*2^-1100"));
        }
        EXPECT_EQ(fhpFsoConvertFat2Fat(nullptr, &value, &plain, fatDouble(8), &tiny, 0, 0), nullptr);
    }
}

TEST(CastPlan, MixesFloatingAndFixedPoint)
{
    // The slope is 1.5 / 4 = 0.375, so 4 gives (4 - 1) / 0.375 = 8 and -100 gives about -269,
    // which saturates. NaN becomes 0 and reports nothing.
    const auto fixed = makeFixedPoint(true, 8, -2, 1.5, 1);
    struct {
        double in;
        int expected;
        bool saturates;
    } const rows[] = {{4, 8, false}, {1, 0, false}, {-100, -128, true}, {std::nan(""), 0, false}};
    CastBlock block;
    for (auto const& [in, expected, saturates] : rows) {
        fxpScalarOversized value;
        EXPECT_EQ(fhpFsoConvertFat2Fat(&block, &value, &fixed, fatDouble(in), &kDoubleType, 1, 1), nullptr);
        EXPECT_EQ(int(loadStored(value, fixed)), expected);
        // An event from the boolean cast below would show up in the next row's count, so that cast
        // has to stay silent too.
        EXPECT_EQ(block.heard(), Counts(0, saturates));
        EXPECT_EQ(fhpFsoConvertFat2Fat(&block, &value, &kBooleanType, fatDouble(in), &kDoubleType, 1, 1), nullptr);
        // Whatever isn't zero becomes true, NaN included.
        EXPECT_EQ(int(loadStored(value, kBooleanType)), 1);
    }
}

TEST(CastPlan, ReachesUnderStrictHalfStoredIntegersAboveTheLargestHalf)
{
    // The largest half is 65504. The input is 1.5009765625, and times 65536 it gives 98368, which
    // the 32-bit output must still receive.
    const TsScopedValue strict{*TSFEAT_FxpUseStrictHalf, 1};
    // The second output has no such integers: its infinite product wraps to 0.
    for (auto const& [out, expected] :
         {std::pair(makeFixedPoint(true, 32, -16), 98368), std::pair(makeFixedPoint(true, 16, -16), 0)}) {
        fxpScalarOversized value;
        fhpFsoConvertFat2Fat(nullptr, &value, &out, fatDouble(0x1.804p0), &kHalfType, FXP_ROUND_NEAR,
                             FXP_OVERFLOW_WRAP);
        EXPECT_EQ(int(loadStored(value, out)), expected) << out.wordLength;
    }
}

TEST(CastPlan, SubtractsUnderStrictHalfABiasFromAProductAboveTheLargestHalf)
{
    const TsScopedValue strict{*TSFEAT_FxpUseStrictHalf, 1};
    // In output units the bias is 500 * 128 = 64000. Taken from an infinite product it would leave
    // infinity, and the result would saturate at 32767 instead of 4864.
    const auto out = makeFixedPoint(true, 16, -7, 1.0, 500.0);
    fxpScalarOversized value;
    fhpFsoConvertFat2Fat(nullptr, &value, &out, fatDouble(538.0), &kHalfType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    EXPECT_EQ(int(loadStored(value, out)), 38 * 128); // 538 * 128 is infinite as a half
}

TEST(CastPlan, KeepsUnderStrictSingleWhatASingleHolds)
{
    // Strict single must not lose a result that fits a single just because one of its parts
    // doesn't. In the third row, 2^128 is too large, but 2^128 - 1.5 * 2^127 is 2^126.
    const TsScopedValue strict{*TSFEAT_StrictSingleMath, 1};
    const auto tiny = makeFixedPoint(true, 64, -160);
    struct {
        char const* name;
        fxpDataTypeProp in;
        Int128 stored;
        double expected;
    } const rows[] = {
        {"the stored integer narrows to infinity", makeFixedPoint(false, 128, -128), -1, 1.0},
        {"the slope narrows to 0", tiny, Int128{1} << 62, 0x1p-98},
        {"the slope narrows to infinity", makeFixedPoint(true, 8, 128, 1.0, -0x1.8p127), 1, 0x1p126},
        // 2^24 + 1 is rounded before it is multiplied; one rounding would give 2 more.
        {"all else is computed in single", makeFixedPoint(true, 32, 0, 1.5), (1 << 24) + 1, 0x1.8p24},
    };
    for (auto const& [name, in, stored, expected] : rows) {
        fxpScalarOversized value;
        EXPECT_EQ(fhpFsoConvertFat2Fat(nullptr, &value, &kSingleType, fat(in, stored), &in, 1, 1), nullptr);
        EXPECT_EQ(value.FltPt, expected) << name;
        // Reading the same value as an operand must round in the same way as casting it.
        EXPECT_EQ(fatToRealWorld<float>(fat(in, stored), in), expected) << name << ", as an operand";
    }
    fxpScalarOversized value;
    // The way back: the factor 2^160 is beyond a single, but the result 2^62 isn't.
    EXPECT_EQ(fhpFsoConvertFat2Fat(nullptr, &value, &tiny, fatDouble(0x1p-98), &kSingleType, 1, 1), nullptr);
    EXPECT_EQ(std::int64_t(loadStored(value, tiny)), std::int64_t{1} << 62);
}

TEST(CastPlan, CopiesTheBitsOfTheSameType)
{
    // The types differ in dtoMode alone, which must not prevent a plain copy.
    fxpDataTypeProp exempt = kByte;
    exempt.dtoMode = FXP_DTO_EXEMPT;
    // Bits far above the 8-bit word show that a copy takes over the whole value without trimming
    // it.
    const fxpScalarOversized odd = {{1, 2, 3, 4}};
    fxpScalarOversized value;
    CastPlan plan;
    ASSERT_EQ(plan.prepare(nullptr, exempt, kByte, 0, 0), nullptr);
    EXPECT_TRUE(plan.isCopy());
    EXPECT_EQ(plan.apply(value, odd), nullptr);
    EXPECT_EQ(loadBits(value), loadBits(odd));
}

TEST(ConvertThinAndLog, LogsTheResult)
{
    CastBlock block;
    block.client->getFxpLogs()->logMode = 1;
    // 300 halves are 150, which saturates at 127. The log must hold this 127 and not the 150 from
    // before the cast.
    const std::int16_t in = 300;
    const auto inType = makeFixedPoint(true, 16, -1);
    const fxpOperationChoices choices = {FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, 2};
    fxpScalarOversized value;
    EXPECT_EQ(fhpConvertThinAndLog(&block, &value, &kByte, &in, &inType, &choices), nullptr);
    EXPECT_EQ(int(loadStored(value, kByte)), 127);
    EXPECT_EQ(block.client->getFxpLogs()->maximum, 127.0);
}

} // namespace
