/*
 * Checks how a double is turned into the nearest value a type can store, and how a type that is
 * too long is cut to a size limit. Quantizing rounds first and then saturates or wraps, and it
 * tells the client about an overflow through callbacks, which a listening client collects for
 * comparison. Cutting removes bits at the low end before the high end and reports how many went at
 * each, and whether the sign went too.
 */
#include <ktvarnex/dataTypeUtil/quantize.h>

#include "ownNames.h"
#include "type_basic/shortTypes.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

namespace VARNEX {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

/// Records each event as one letter.
struct Listener final : FxpIdleClient {
    Listener() : FxpIdleClient(fxpProdHardware::getASICTypeHardware()) {}
    char const* getClassName() const override { return "Listener"; }
    Listener* clone() const override { return new Listener(*this); }
    void handleOverflowWrap() override { heard += 'w'; }
    void handleSaturationToMin() override { heard += '-'; }
    void handleSaturationToMax() override { heard += '+'; }
    void handleScaledDoublePotentialOverflow() override { heard += 'd'; }
    // Letters are appended, so comparing the whole string also catches an event told twice. An
    // empty string means that no event was told.
    std::string heard;
};

TEST(Quantize, GivesTheStoredValueAndTellsTheClient)
{
    constexpr fxpDataTypeProp s8 = makeFixedPoint(true, 8), u8 = makeFixedPoint(false, 8);
    // With slope 1.5 * 2^1 = 3, the value 4 becomes (4 - 0.25) / 3 = 1.25, is stored as 1 and
    // reads back as 3.25. The largest value is 127 * 3 + 0.25 = 381.25, and a NaN is stored as 0,
    // which reads back as the bias.
    constexpr fxpDataTypeProp biased = makeFixedPoint(true, 8, 1, 1.5, 0.25); // steps of 3
    constexpr auto near = FXP_ROUND_NEAR, simplest = FXP_ROUND_SIMPLEST;
    constexpr auto saturate = FXP_OVERFLOW_SATURATE, wrap = FXP_OVERFLOW_WRAP;
    // Wrapping works modulo 2^length: in 8 bits 300 - 256 = 44 and -200 + 256 = 56. In 200 bits,
    // 1.5 * 2^199 - 2^200 = -2^198, so lengths above 128 follow the same rule. An infinity wraps
    // to 0. A scaled double keeps its value unrounded and just signals a value outside the
    // fixed-point range: with exponent 2 and bias 1 the limit is 127 * 4 + 1 = 509, which is still
    // inside.
    constexpr struct {
        fxpDataTypeProp type;
        double value;
        fxpModeRounding rounding;
        fxpModeOverflow overflow;
        double expected;
        char const* heard;
    } kCases[] = {
        {makeFixedPoint(true, 8, -4), 0.3, near, saturate, 0.3125, ""},
        {s8, 300, near, saturate, 127, "+"},
        {s8, 300, near, wrap, 44, "w"},
        {s8, -200, near, saturate, -128, "-"},
        {s8, -200, near, wrap, 56, "w"},
        {s8, 127.4, near, saturate, 127, ""},
        {s8, 127.5, near, saturate, 127, "+"}, // rounding comes first
        {s8, -1.75, simplest, saturate, -1, ""},
        {s8, 0x1p-1060, FXP_ROUND_CEIL, saturate, 1, ""},
        {u8, -1, near, saturate, 0, "-"},
        {u8, -0.5, near, wrap, 0, ""},
        {s8, kInfinity, near, saturate, 127, "+"},
        {s8, -kInfinity, near, saturate, -128, "-"},
        {s8, kInfinity, near, wrap, 0, "w"},
        {makeFixedPoint(false, 128), 0x1p127, near, wrap, 0x1p127, ""},
        {makeFixedPoint(true, 128), 0x1p127, near, wrap, -0x1p127, "w"},
        {makeFixedPoint(true, 64, -60), 1.0, near, wrap, 1.0, ""},
        {makeFixedPoint(false, 129, -128), 1.5, near, saturate, 1.5, ""},
        {makeFixedPoint(false, 129), -0x1p100, near, wrap, 0x1p129 - 0x1p100, "w"},
        {makeFixedPoint(true, 200), 0x1.8p199, near, wrap, -0x1p198, "w"},
        {makeFixedPoint(true, 200), -kInfinity, near, saturate, -0x1p199, "-"},
        {biased, 4, near, saturate, 3.25, ""},
        {biased, 0.25, near, saturate, 0.25, ""},
        {biased, kNaN, near, saturate, 0.25, ""},
        {biased, 1000, near, saturate, 381.25, "+"},
        {kBooleanType, 0, near, saturate, 0, ""},
        {kBooleanType, -0.5, near, saturate, 1, ""},
        {kBooleanType, kNaN, near, saturate, 1, ""},
        {kDoubleType, 0.1, near, saturate, 0.1, ""},
        {kSingleType, 0.1, near, saturate, 0.1f, ""},
        {kHalfType, 2049, near, saturate, 2048, ""},
        {scaledDouble(s(8)), 1000, near, saturate, 1000, "d"},
        {scaledDouble(s(8)), 127.5, near, saturate, 127.5, "d"},
        {scaledDouble(s(8, 2, 1.0, 1.0)), 509, near, saturate, 509, ""},
        {scaledDouble(u(8)), -0.5, near, saturate, -0.5, "d"},
        {scaledDouble(u(8)), -kInfinity, near, saturate, -kInfinity, "d"},
    };
    for (const auto& [type, value, rounding, overflow, expected, heard] : kCases) {
        SCOPED_TRACE(testing::Message() << value << " in mode " << type.mode << ", " << type.wordLength
                                        << " bits, overflow mode " << overflow);
        // A new listener for each row, as `heard` is never cleared.
        Listener client;
        EXPECT_EQ(mpr_quantize(client, value, type, rounding, overflow), expected);
        EXPECT_EQ(client.heard, heard);
    }
    Listener client;
    // Kept out of the table because a NaN compares unequal even to itself, so the exact comparison
    // there would fail.
    EXPECT_TRUE(std::isnan(mpr_quantize(client, kNaN, scaledDouble(s(8)), near, saturate)));
    EXPECT_EQ(client.heard, "");
}

TEST(DiscardBits, CutsTheLowEndDownToTheReferenceAndThenTheHighEnd)
{
    // In the first row 16 of 32 bits must go: 8 at the low end bring the exponent from -16 to the
    // reference's -8, and the other 8 go at the high end. In the third row the 24-bit reference
    // outweighs the limit of 16, so 24 bits stay. Where the exponent is already above the
    // reference's, as in the fourth row, nothing is cut at the low end.
    constexpr struct {
        int limit;
        fxpDataTypeProp type, reference, expected;
        int low, high;
        bool sign;
    } kCases[] = {
        {16, makeFixedPoint(true, 32, -16), makeFixedPoint(true, 16, -8), makeFixedPoint(true, 16, -8), 8, 8, false},
        {32, makeFixedPoint(true, 32, -16), makeFixedPoint(true, 16, -8), makeFixedPoint(true, 32, -16), 0, 0, false},
        {16, makeFixedPoint(true, 32, -16), makeFixedPoint(true, 24, 0), makeFixedPoint(true, 24, -8), 8, 0, false},
        {8, makeFixedPoint(true, 16, 0), makeFixedPoint(true, 8, -4), makeFixedPoint(true, 8, 0), 0, 8, false},
        // The top bit is then that of the unsigned reference, so the sign is dropped.
        {16, makeFixedPoint(true, 17, 0, 1.5, 2.0), makeFixedPoint(false, 16), makeFixedPoint(false, 16, 0, 1.5, 2.0),
         0, 1, true},
        {16, makeFixedPoint(true, 17, -1), makeFixedPoint(false, 16), makeFixedPoint(true, 16, 0), 1, 0, false},
        {16, makeFixedPoint(true, 17), makeFixedPoint(false, 8), makeFixedPoint(true, 16), 0, 1, false},
    };
    for (const auto& [limit, type, reference, expected, low, high, sign] : kCases) {
        SCOPED_TRACE(testing::Message() << type.wordLength << " bits, exponent " << type.fixedExponent << ", limit "
                                        << limit);
        fxpDataTypeProp cut = type;
        // The outputs start with values that no row expects, so one that the call leaves unwritten
        // fails its check.
        int lowBits = -1, highBits = -1;
        bool isSignCut = !sign;
        discardBitsForMaxSize(limit, &cut, &reference, &lowBits, &highBits, &isSignCut);
        EXPECT_TRUE(sameType(cut, expected)) << cut.wordLength << " bits, exponent " << cut.fixedExponent;
        EXPECT_EQ(lowBits, low);
        EXPECT_EQ(highBits, high);
        EXPECT_EQ(isSignCut, sign);

        // The three outputs are optional, and leaving them out must not change the cut.
        fxpDataTypeProp again = type;
        discardBitsForMaxSize(limit, &again, &reference, nullptr, nullptr, nullptr);
        EXPECT_TRUE(sameType(again, expected));
    }
}

} // namespace
} // namespace VARNEX
