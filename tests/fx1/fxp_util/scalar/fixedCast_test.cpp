/*
 * Exercises the cast that moves a stored integer from one binary point to another, and the step
 * that stores a quotient. The rows give stored integers, not real-world values, together with the
 * events that the block's client should have counted. The bits written, the events heard and the
 * returned diagnostic are checked together, because an overflow has to leave a defined integer in
 * the output whether or not a client listens.
 */
#include "fx1/fxp_util/scalar/fixedCast.h"

#include "client/blockClient.h"
#include "fx1/fxp_util/blockClients.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

#include <gtest/gtest.h>

#include <memory>
#include <tuple>

namespace {

constexpr fxpDataTypeProp kSigned8 = makeFixedPoint(true, 8), kUnsigned8 = makeFixedPoint(false, 8);
// The counts are wraps, saturations and divisions by zero, in this order.
constexpr EventCounts kNothing = {0, 0, 0}, kWrap = {1, 0, 0}, kSaturation = {0, 1, 0};

TEST(RadixCast, MovesTheBinaryPointAndTellsWhatDidNotFit)
{
    // Only the binary point is adjusted: -10 with two fraction bits is -2.5, which becomes -3 or
    // -2 by the rounding mode, and 300 becomes 1200 quarters, which wrap to 1200 - 5 * 256 = -80.
    // Slopes and biases are left out, so 5 becomes 10 halves although the two types differ in
    // both.
    struct Case {
        Int128 in;
        fxpDataTypeProp inType, outType;
        int rounding, overflow;
        Int128 expected;
        EventCounts heard;
    } const cases[] = {
        {-10, makeFixedPoint(true, 8, -2), kSigned8, FXP_ROUND_SIMPLEST, 0, -3, kNothing},
        {-10, makeFixedPoint(true, 8, -2), kSigned8, FXP_ROUND_CONVERGENT, 0, -2, kNothing},
        {-5, makeFixedPoint(true, 8, -2), kSigned8, 7, 0, -2, kNothing}, // an unknown mode rounds down
        {-5, makeFixedPoint(true, 8, -2), kSigned8, -1, 0, -2, kNothing},
        {200, kUnsigned8, kSigned8, FXP_ROUND_FLOOR, 0, -56, kWrap},
        {200, kUnsigned8, kSigned8, FXP_ROUND_FLOOR, 1, 127, kSaturation},
        {200, kUnsigned8, kSigned8, FXP_ROUND_FLOOR, 2, 127, kSaturation}, // any non-zero mode saturates
        {-1, kSigned8, kUnsigned8, FXP_ROUND_FLOOR, 0, 255, kWrap},
        {-1, kSigned8, kUnsigned8, FXP_ROUND_FLOOR, 1, 0, kSaturation},
        {255, makeFixedPoint(true, 16, -1), kSigned8, FXP_ROUND_NEAR, 1, 127, kSaturation}, // overflows by rounding
        {127, makeFixedPoint(true, 16), kSigned8, FXP_ROUND_NEAR, 1, 127, kNothing},
        {300, makeFixedPoint(true, 16), makeFixedPoint(true, 8, -2), FXP_ROUND_NEAR, 0, -80, kWrap},
        {256, makeFixedPoint(true, 16), kSigned8, FXP_ROUND_NEAR, 0, 0, kWrap}, // every bit lies above the word
        {5, makeFixedPoint(true, 8, 0, 1.5, 7.0), makeFixedPoint(true, 8, -1, 1.25, 3.0), 0, 0, 10, kNothing},
        {-(Int128{3} << 100), makeFixedPoint(true, 128), makeFixedPoint(true, 66, 64), 1, 0, -(Int128{3} << 36),
         kNothing},
        {-1, makeFixedPoint(true, 65), makeFixedPoint(false, 128), 1, 0, -1, kWrap},
    };
    for (auto const& [in, inType, outType, rounding, overflow, expected, heard] : cases) {
        SCOPED_TRACE(testing::Message() << std::int64_t(in) << " to " << outType.wordLength << " bits, modes "
                                        << rounding << ' ' << overflow);
        TestBlock block;
        fxpScalarOversized value;
        storeBits(value, inType, Uint128(in));
        // The output is also the input, so the cast has to work in place.
        EXPECT_EQ(fhpFsoConvertFat2FatRad(&block, &value, &outType, value, &inType, rounding, overflow), nullptr);
        EXPECT_TRUE(loadStored(value, outType) == expected) << std::int64_t(loadStored(value, outType));
        EXPECT_EQ(takeEventCounts(block), heard);
    }
}

TEST(RadixCast, StoresBeforeItReturnsWhatTheClientWantsReturned)
{
    fxpBlockProperties block, withoutClient;
    const auto convert = [](fxpBlockProperties* aBlock, int aOverflow) {
        fxpScalarOversized out;
        // The caller owns a returned diagnostic. The output is read even when there is one, since
        // 200 must be stored as -56 or 127 in either case.
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
            fhpFsoConvertFat2FatRad(aBlock, &out, &kSigned8, {{200}}, &kUnsigned8, 0, aOverflow));
        return std::pair(diagnostic != nullptr, int(loadStored(out, kSigned8)));
    };
    for (const auto& [overflow, stored] : {std::pair(0, -56), std::pair(1, 127)}) {
        // Each row gets a new client. At its level 2 the event comes back as a diagnostic, while a
        // block without a client, or no block, stores the same integer in silence.
        block.setFxpClientProp(new BlockClient);
        static_cast<BlockClient*>(block.getFxpClientProp())->level = 2;
        EXPECT_EQ(convert(&block, overflow), std::pair(true, stored));
        EXPECT_EQ(convert(&withoutClient, overflow), std::pair(false, stored));
        EXPECT_EQ(convert(nullptr, overflow), std::pair(false, stored));
    }
}

TEST(StoreQuotient, ReportsEachBitThatWrapsAwayButSaturatesOnce)
{
    // Since 1000 = 7 * 128 + 104, three set bits lie above the 7 value bits of the type: wrapping
    // reports three times and stores 104 - 128 = -24. Dividing -3 by zero gives the end of the
    // range on the dividend's side, -128.
    struct Case {
        int dividend, divisor;
        fxpModeOverflow overflow;
        int expected;
        EventCounts heard, heardUntilHeld;
        // What is stored while the client's hold flag is set. Reports then end after the first
        // one; the wrapped integer is still stored, but the saturated row and the division by zero
        // give 0.
        int held;
    } const cases[] = {
        {1000, 1, FXP_OVERFLOW_WRAP, -24, {3, 0, 0}, {1, 0, 0}, -24}, // 7 * 128 + 104
        {1000, 1, FXP_OVERFLOW_SATURATE, 127, {0, 1, 0}, {0, 1, 0}, 0},
        {-3, 0, FXP_OVERFLOW_WRAP, -128, {0, 0, 1}, {0, 0, 1}, 0},
        {7, 2, FXP_OVERFLOW_WRAP, 3, {0, 0, 0}, {0, 0, 0}, 3},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(testing::Message() << row.dividend << '/' << row.divisor << ", mode " << row.overflow);
        // Computed once for each row and stored twice, with the flag clear and then set. Storing
        // gets the same overflow mode as the division.
        const auto quotient = mpr::divide({row.dividend, makeFixedPoint(true, 16)}, {row.divisor, kSigned8}, kSigned8,
                                          FXP_ROUND_ZERO, row.overflow, false);
        for (const bool isHeld : {false, true}) {
            TestBlock block;
            if (isHeld) block.fTestClient->setHoldErrorFlag();
            fxpScalarOversized out;
            EXPECT_EQ(storeQuotient(&block, out, kSigned8, quotient, row.overflow), nullptr);
            EXPECT_EQ(int(loadStored(out, kSigned8)), isHeld ? row.held : row.expected);
            EXPECT_EQ(takeEventCounts(block), isHeld ? row.heardUntilHeld : row.heard);
        }
    }
}

} // namespace
