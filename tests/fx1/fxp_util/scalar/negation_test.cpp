/*
 * Checks that a value is negated in place within its own type. Each table row runs twice, wrapping
 * and saturating, and compares the stored integer as well as the events that the block heard. Two
 * cases outside the table follow: a call with the last argument false, and the negation of a
 * floating-point zero.
 */
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

namespace {

// Has no positive counterpart in 128 bits; its complement is the largest integer.
constexpr Int128 kSmallest = Int128{1} << 127;

TEST(UnaryMinus, NegatesWithinTheType)
{
    const auto s8 = makeFixedPoint(true, 8), u8 = makeFixedPoint(false, 8), s128 = makeFixedPoint(true, 128),
               biased = makeFixedPoint(true, 5, 0, 1.0, 10.0);
    // With a bias the real-world value is negated, not the stored integer: a stored 2 means 12,
    // and -12 would be stored as -22, which wraps to 10 or saturates at -16.
    struct {
        fxpDataTypeProp type;
        Int128 stored, wrapped, saturated;
        bool isReported;
    } const rows[] = {
        {s8, 100, -100, -100, false},
        {s8, -127, 127, 127, false},
        {s8, -128, -128, 127, true},
        {s128, kSmallest + 1, ~kSmallest, ~kSmallest, false},
        {s128, kSmallest, kSmallest, ~kSmallest, true},
        {u8, 0, 0, 0, false},
        {u8, 5, 251, 0, true},
        {kBooleanType, 1, 1, 1, false},
        // The values go from -6 to 25: -5 fits, -12 doesn't.
        {biased, -5, -15, -15, false},
        {biased, 2, 10, -16, true},
    };
    for (auto const& [type, stored, wrapped, saturated, isReported] : rows)
        for (const bool saturates : {false, true}) {
            CastBlock block;
            fxpScalarOversized value;
            storeBits(value, type, Uint128(stored));
            EXPECT_EQ(fhpFsoUnaryMinus(&block, &value, &type, int(saturates), true), nullptr);
            EXPECT_TRUE(loadStored(value, type) == (saturates ? saturated : wrapped))
                << "row " << &type - &rows[0].type << ": " << int(loadStored(value, type));
            // Wraps come first in the pair, saturations second.
            EXPECT_EQ(block.heard(), std::pair(unsigned(isReported && !saturates), unsigned(isReported && saturates)));
        }

    CastBlock block;
    fxpScalarOversized smallest;
    fxp_FATPT_SetMin(&smallest, &s8);
    // With the last argument false, -128 keeps its bits and nothing is reported, even in the
    // saturating mode.
    fhpFsoUnaryMinus(&block, &smallest, &s8, FXP_OVERFLOW_SATURATE, false);
    EXPECT_EQ(int(loadStored(smallest, s8)), -128) << "unchecked";
    EXPECT_EQ(block.heard(), std::pair(0u, 0u));

    fxpScalarOversized number = {.FltPt = 0.0};
    fhpFsoUnaryMinus(&block, &number, &kDoubleType, FXP_OVERFLOW_WRAP, true);
    // Comparing with == can't tell -0.0 from 0.0, so the sign bit is read.
    EXPECT_TRUE(std::signbit(number.FltPt));
}

} // namespace
