/*
 * Checks comparisons of fat values, either directly between two types or after casting both to a
 * given type. The answer is -1, 0 or 1 for less, equal or greater, 2 when a NaN makes the values
 * unordered, and -10 when a client stopped a cast before anything was decided. Results are preset
 * to 77, which is none of these, so a call that writes nothing is noticed. Typed pairs a type with
 * a stored number, so the tables list stored numbers and not real values.
 */
#include <ktvarnex/fx1/fxp_util/scalar/comparison.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/typedValue.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

namespace {

int compareFat(fxpBlockProperties* aBlock, Typed const& aFirst, Typed const& aSecond, bool aMaxPrecision = false)
{
    const fxpScalarOversized first = aFirst.fat(), second = aSecond.fat();
    int result = 77;
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
        fxp_FAT_ValueCompareDiffDT(aBlock, &first, &aFirst.type, &second, &aSecond.type, &result, FXP_ROUND_NEAR,
                                   FXP_OVERFLOW_SATURATE, aMaxPrecision));
    return result;
}

// The sensor types have decimal slopes, which binary fractions can't hold exactly: 71 in tenths
// means 7.1, and 29725 in the Kelvin type means 297.25 - 273.15 = 24.1.
const fxpDataTypeProp kByte = makeFixedPoint(true, 8), kWord = makeFixedPoint(true, 16);
const fxpDataTypeProp kTenths = sensorType(true, 16, 0.1), kKelvin = sensorType(false, 16, 0.01, -273.15),
                      kMillionths = sensorType(true, 32, 1e-6);

// The order is that of the real values: 24 with exponent -4 and 3 with exponent -1 are both 1.5.
// It must be exact where a double isn't, as 2^60 + 0.25 is greater than 2^60 although a double
// can't hold the quarter. Decimals against floating point are looser: 7.1 equals the half
// 7.1015625, its nearest. Yet -1000.4 is greater than the half -1000.5, although that is its
// nearest half too, and a tiny positive value stays greater than 0.
TEST(ValueCompareDiffDT, OrdersValuesOfAnyTwoTypes)
{
    const fxpDataTypeProp scaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -2);
    struct {
        Typed first, second;
        int expected;
    } const rows[] = {
        {{kByte, -3}, {kByte, 4}, -1},
        {{makeFixedPoint(true, 16, -4), 24}, {makeFixedPoint(false, 8, -1), 3}, 0},
        {{makeFixedPoint(true, 16, -4), 25}, {makeFixedPoint(false, 8, -1), 3}, 1},
        {{makeFixedPoint(true, 128, 100), 1}, {makeFixedPoint(true, 128, -100), 0x1p126}, 1}, // no type holds both
        {{kBooleanType, 1}, {kByte, 2}, -1},
        {{kDoubleType, 1.5}, {makeFixedPoint(true, 16, -4), 24}, 0},
        {{kDoubleType, 1.5}, {makeFixedPoint(true, 16, -4), 23}, 1},
        {{kSingleType, 2.5}, {scaled, 10}, 0},
        {{kHalfType, INFINITY}, {kDoubleType, INFINITY}, 0},
        {{kSingleType, std::nan("")}, {kDoubleType, 1}, 2},
        {{kByte, 0}, {kDoubleType, std::nan("")}, 2},
        {{makeFixedPoint(true, 8, 0, 1.0, 5.0), 3}, {kByte, 8}, 0},
        {{makeFixedPoint(true, 8, 0, 1.0, 5.0), 3}, {kByte, 9}, -1},
        {{makeFixedPoint(true, 8, 0, 1.5), 4}, {kWord, 6}, 0},
        {{makeFixedPoint(true, 8, 0, 1.5), 4}, {kWord, 5}, 1},
        // A common type would round these, and so would doubles the last two.
        {{makeFixedPoint(true, 8, 0, 1.5), 4}, {kByte, 6}, 0},
        {{makeFixedPoint(true, 128, 0, 1.5), 3}, {makeFixedPoint(true, 128), 5}, -1},
        {{makeFixedPoint(true, 64, 0, 1.0, 0.25), 0x1p60}, {makeFixedPoint(true, 64), 0x1p60}, 1},
        {{makeFixedPoint(false, 64, 0, 1.5, -1.0), 0x1p60}, {makeFixedPoint(true, 64), 0x1.8p60}, -1},
        {{kTenths, 1000}, {makeFixedPoint(true, 64, -40), 0x64p40}, 0},
        {{kTenths, 1000}, {makeFixedPoint(true, 64, -40), 0x64p40 + 1}, -1},
        // A decimal equals the floating-point number that it rounds to.
        {{kTenths, 71}, {kDoubleType, 7.1}, 0},
        {{kTenths, 71}, {kSingleType, 7.1F}, 0},
        {{kTenths, 71}, {kHalfType, 7.1015625}, 0},
        {{kTenths, 72}, {kHalfType, 7.1015625}, 1},
        {{kKelvin, 29725}, {kDoubleType, 24.1}, 0},
        {{kKelvin, 29725}, {kDoubleType, 24.101}, -1},
        // Several values of a fine type can round to the same single, and equal it. To a half, clearly different ones
        // do.
        {{kMillionths, 20099999}, {kSingleType, 20.1F}, -1},
        {{kMillionths, 20100000}, {kSingleType, 20.1F}, 0},
        {{kMillionths, 20100001}, {kSingleType, 20.1F}, 0},
        {{kMillionths, 20100002}, {kSingleType, 20.1F}, 1},
        {{sensorType(true, 64, 0.1 * 0x1p-44), 162 * 0x1p44}, {kDoubleType, 16.2}, 0},
        {{kTenths, -10004}, {kHalfType, -1000.5}, 1},
        {{kTenths, -10005}, {kHalfType, -1000.5}, 0},
        {{kTenths, -10006}, {kHalfType, -1000.5}, -1},
        {{kMillionths, 1}, {kSingleType, 0}, 1},
        {{sensorType(true, 32, 1e-9), 1}, {kHalfType, 0}, 1},
        {{makeFixedPoint(true, 32, -20, 1.5), 0x1p24 + 1}, {kSingleType, 24}, 1}, // not a decimal
        {{kTenths, 71}, {kDoubleType, INFINITY}, -1},
        {{kTenths, 71}, {kSingleType, -INFINITY}, 1},
        {{kTenths, 71}, {kHalfType, std::nan("")}, 2},
    };
    // Swapping the operands must negate the answer, except for 2, which has no direction. The
    // swapped call also does without a block, and neither direction may depend on the maximum
    // precision flag.
    for (auto const& [first, second, expected] : rows)
        for (const bool maxPrecision : {false, true}) {
            CastBlock block;
            SCOPED_TRACE(testing::Message() << textOf(first.type) << ", " << textOf(second.type));
            EXPECT_EQ(compareFat(&block, first, second, maxPrecision), expected);
            EXPECT_EQ(compareFat(nullptr, second, first, maxPrecision), expected == 2 ? 2 : -expected);
        }
}

// The order is that of the cast values, which can differ from that of the operands: 300 is greater
// than 200, but both become 127 when they saturate in a signed byte. Overflowing casts alone don't
// make the call return a diagnostic.
TEST(ValueCompareSpecifiedCompareType, ComparesWhatTheTypeHolds)
{
    struct {
        int first, second, overflow, expected;
    } const rows[] = {
        {300, 200, FXP_OVERFLOW_SATURATE, 0}, // both saturate to 127
        {300, 200, FXP_OVERFLOW_WRAP, 1},     // 44 and -56
        {3, 4, FXP_OVERFLOW_WRAP, -1},
    };
    for (auto const& [first, second, overflow, expected] : rows) {
        const fxpScalarOversized left = Typed{kWord, double(first)}.fat(), right = Typed{kWord, double(second)}.fat();
        int result = 77;
        CastBlock block;
        EXPECT_EQ(fxp_FAT_ValueCompareSpecifiedCompareType(&block, &left, &kWord, &right, &kWord, &kByte, &result,
                                                           FXP_ROUND_FLOOR, overflow),
                  nullptr);
        EXPECT_EQ(result, expected) << first << " and " << second;
    }
}

// The value 300 doesn't fit the 8-bit compare type, so a cast overflows, that of the first or of
// the second operand depending on isFirst.
TEST(ValueCompareSpecifiedCompareType, DecidesNothingWhenTheClientStopsACast)
{
    const fxpScalarOversized fitting = Typed{kWord, 3}.fat(), tooLarge = Typed{kWord, 300}.fat();
    for (const bool holds : {false, true})
        for (const bool isFirst : {false, true}) {
            fxpBlockProperties block;
            block.setFxpClientProp(new StoppingClient(holds));
            int result = 77;
            const std::unique_ptr<tssvDiagnosticImpl> diagnostic(fxp_FAT_ValueCompareSpecifiedCompareType(
                &block, isFirst ? &tooLarge : &fitting, &kWord, isFirst ? &fitting : &tooLarge, &kWord, &kByte, &result,
                FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE));
            EXPECT_EQ(diagnostic == nullptr, holds);
            // The result is -10 even when holds is set and no diagnostic is returned. A null
            // diagnostic therefore doesn't mean that the values were compared, and a caller has to
            // look at the result as well.
            EXPECT_EQ(result, -10);
        }
}

} // namespace
