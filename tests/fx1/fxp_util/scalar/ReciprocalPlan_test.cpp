/*
 * Checks reciprocals of scalars against a division by hand, and against tables for slopes, biases,
 * floating types and zero. The sweep prepares a ReciprocalPlan once for its types and modes and
 * applies it to one stored value after another, while the other tests call fhpFsoReciprocal() for
 * the whole job. A block's client collects wraps, saturations and zero divisors, which are
 * compared along with the results.
 */
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"

#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <utility>

namespace {

using Diagnostic = std::unique_ptr<tssvDiagnosticImpl>;
using Counts = std::pair<unsigned, unsigned>;
const fxpDataTypeProp kByte = makeFixedPoint(true, 8), kSixteenths = makeFixedPoint(true, 8, -4);

TEST(Reciprocal, AgreesWithADivisionByHandForAllSmallTypesAndModes)
{
    CastBlock block;
    for (int code = 0; code < 2 * 2 * 2 * 3 * 7; ++code) {
        // The input exponent of 1 makes a stored value s mean 2 * s. The output has 1, 4 or 7 bits
        // and an exponent from -5 to 1.
        const auto in = makeFixedPoint(code % 2 == 1, 4, 1),
                   out = makeFixedPoint(code / 2 % 2 == 1, 1 + code / 8 % 3 * 3, code / 24 - 5);
        for (int mode = 0; mode < 14; ++mode) {
            ReciprocalPlan plan;
            ASSERT_EQ(plan.prepare(&block, out, in, mode / 2, mode % 2), nullptr);
            const Range range(in);
            for (int stored = range.min; stored <= range.max; ++stored) {
                if (stored == 0) continue;
                fxpScalarOversized value;
                ASSERT_EQ(plan.apply(value, fat(in, stored)), nullptr);
                const auto [wraps, saturations] = block.heard();
                // 1 / (2 * s) in units of 2^e equals 16 / (s * 2^(e + 5)), and e + 5 is never
                // below zero. For s = 3 and e = -4 this is 16 / 6, about 2.67 sixteenths.
                ASSERT_EQ(Outcome({int(loadStored(value, out)), mode % 2 == 0 ? wraps : saturations}),
                          divideByHand(16, stored << (out.fixedExponent + 5), out, mode / 2, mode % 2 == 0))
                    << "1/" << 2 * stored << " into " << (isSigned(out) ? 's' : 'u') << out.wordLength << " * 2^"
                    << out.fixedExponent << ", rounding " << mode / 2 << ", overflow " << mode % 2;
            }
        }
    }
}

TEST(Reciprocal, TakesAnyTypes)
{
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    // 400 tenths less the bias of 40 are zero although the stored value is not.
    const auto fine = makeFixedPoint(true, 64, -40), sloped = makeFixedPoint(true, 8, 0, 1.5),
               tenths = makeFixedPoint(true, 16, -4, 1.6, -40);
    struct {
        char const* name;
        fxpDataTypeProp in;
        fxpScalarOversized value;
        fxpDataTypeProp out;
        double expected;
        // A zero operand gives the largest fixed-point value, here 127, or an infinity with the
        // operand's sign.
        unsigned divisionsByZero = 0;
    } const rows[] = {
        {"2^40 / 4: longer than the target's integers", kByte, fat(kByte, 4), fine, 0x1p38},
        {"2^31 / 4: as long, but signed", kByte, fat(kByte, 4), makeFixedPoint(true, 64, -31), 0x1p29},
        {"16 / 1.5", sloped, fat(sloped, 1), kSixteenths, 11},
        {"1 / 0.5 / 1.5", makeFixedPoint(true, 8, -1), fat(kByte, 1), sloped, 1},
        {"1 / (1 + 3)", makeFixedPoint(true, 8, 0, 1.0, 3), fat(kByte, 1), kSixteenths, 4},
        {"1/4 - 1", kByte, fat(kByte, 4), makeFixedPoint(true, 8, -4, 1.0, 1), -12},
        {"from a double", kDoubleType, fatDouble(4), kSixteenths, 4},
        {"into a single", kByte, fat(kByte, 3), kSingleType, double(1.0F / 3)},
        {"of nothing", kByte, fat(kByte, 0), kSixteenths, 127, 1},
        {"of nothing, with a bias", kByte, fat(kByte, 0), makeFixedPoint(true, 8, 0, 1.0, 3), 127, 1},
        {"of 400 tenths less 40", tenths, fat(tenths, 400), kSixteenths, 127, 1},
        {"of a floating nothing", kDoubleType, fatDouble(-0.0), kDoubleType, -kInfinity, 1},
    };
    for (auto const& [name, in, operand, out, expected, divisionsByZero] : rows) {
        SCOPED_TRACE(name);
        CastBlock block;
        fxpBlockProperties empty;
        for (fxpBlockProperties* const context :
             {static_cast<fxpBlockProperties*>(&block), &empty, static_cast<fxpBlockProperties*>(nullptr)}) {
            fxpScalarOversized value;
            EXPECT_EQ(fhpFsoReciprocal(context, &value, &out, operand, &in, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE),
                      nullptr);
            // A fixed-point result is compared as its stored integer: 1/4 with a bias of 1 is
            // -0.75, or -12 sixteenths.
            EXPECT_EQ(isFloating(out) ? value.FltPt : double(loadStored(value, out)), expected);
        }
        // Reaching 127 through a zero operand must not be reported as saturation.
        EXPECT_EQ(block.heard(), Counts());
        // The operation ran three times, but just one context has this client, so a zero is
        // counted once.
        EXPECT_EQ(block.client->getFxpLogs()->divisionsByZero, divisionsByZero);
    }
}

TEST(Reciprocal, TellsOfAConstantThatTheTargetDoesNotHold)
{
    const TsScopedValue shared{*TSFEAT_FxpSharedDiagnosticReport, 0};
    // With a slope of 1.5 the constant 16 / 1.5 has no finite binary form. With 1.0 it is 16, and
    // 16 / 2 gives the expected 8.
    for (const double slope : {1.0, 1.5}) {
        CastBlock block;
        // Level 2 makes the loss of precision an error, so the call must fail before it writes and
        // leave the 77 in place.
        block.table.precisionLoss = 2;
        const auto in = makeFixedPoint(true, 8, 0, slope);
        fxpScalarOversized value = fat(kSixteenths, 77);
        const Diagnostic diagnostic(fhpFsoReciprocal(&block, &value, &kSixteenths, fat(in, 2), &in, 0, 0));
        EXPECT_EQ(diagnostic != nullptr, slope != 1.0);
        EXPECT_EQ(int(loadStored(value, kSixteenths)), slope != 1.0 ? 77 : 8);
    }
}

} // namespace
