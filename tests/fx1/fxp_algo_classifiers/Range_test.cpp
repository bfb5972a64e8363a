/*
 * Checks an interval that is kept as two ends in a given type. Built from a type alone, it must
 * span all that the type can reach; built from two doubles, it must round and saturate them into
 * the type. The tests also follow the client, which must see no event for a full range, must have
 * its reports off while ends saturate, and must travel along with an assignment.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/Range.h>

#include "dataTypeUtil/targetClient.h"
#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <utility>

namespace {

using VARNEX::Range;

std::pair<double, double> endsOf(Range const& aRange) { return {aRange.getMinAsDouble(), aRange.getMaxAsDouble()}; }

TEST(CastRange, ReachesTheLimitsOfItsTypeWithoutAnEvent)
{
    // The second row has slope 1.5 * 2^-2 = 0.375, so its maximum is 1000 + 255 * 0.375 =
    // 1095.625. The true maximum of s200 is 2^199 - 1, which as a double becomes 2^199.
    const struct {
        fxpDataTypeProp type;
        double min, max;
    } cases[] = {
        {s(8), -128, 127},
        {u(8, -2, 1.5, 1000), 1000, 1095.625}, // real-world 0 would saturate
        {s(200), -0x1p199, 0x1p199},
        {kBooleanType, 0, 1},
        {kHalfType, -65504, 65504},
        {kSingleType, -FLT_MAX, FLT_MAX},
        {kDoubleType, -DBL_MAX, DBL_MAX},
        {scaledDouble(u(8, -1)), -DBL_MAX / 2, DBL_MAX / 2},
    };
    TargetClient client(micro64());
    for (auto const& [type, min, max] : cases) {
        SCOPED_TRACE(textOf(type));
        const Range range(&client, type);
        EXPECT_EQ(endsOf(range), std::pair(min, max));
        EXPECT_TRUE(range.isFullDtpRange());
        EXPECT_FALSE(range.is_integral());
        // A boolean range is kept as a one-bit unsigned type.
        EXPECT_EQ(textOf(range.getDataType()), textOf(isBoolean(type) ? u(1) : type));
        // Half is the exception here: the range reports half as its type but holds its ends as
        // doubles.
        EXPECT_EQ(textOf(range.getMax().getDataType()), textOf(isHalf(type) ? kDoubleType : range.getDataType()));
    }
    // One client serves all rows, so this covers every construction above.
    EXPECT_EQ(client.events, "");
}

TEST(CastRange, RoundsAndSaturatesItsEnds)
{
    // In steps of 0.25, 0.2 is 0.8 steps and rounds to 1, while 0.6 is 2.4 steps and rounds to 2.
    EXPECT_EQ(endsOf(Range(nullptr, 0.2, 0.6, u(8, -2), false)), std::pair(0.25, 0.5));
    EXPECT_EQ(endsOf(Range(nullptr, -5, 300, kBooleanType, true)), std::pair(0.0, 1.0));
    // The ends saturate to 0 and 255, and fullness is judged after that.
    EXPECT_TRUE(Range(nullptr, -5, 300, u(8), true).isFullDtpRange());
    EXPECT_TRUE(Range(nullptr, -65504, 65504, kHalfType, true).isFullDtpRange());
    // Each of these two ranges misses one end of s8 by a single step.
    EXPECT_FALSE(Range(nullptr, -128, 126, s(8), true).isFullDtpRange());
    EXPECT_FALSE(Range(nullptr, -127, 127, s(8), true).isFullDtpRange());
}

TEST(CastRange, SwitchesReportsOffWhileItsEndsSaturate)
{
    struct Client final : FxpClientFullPrecision {
        // Records whether reports were off at the moment of the event; saturation to the maximum
        // is forwarded here too.
        void handleSaturationToMin() override { statusAtEvents += getWrapSaturationDisableStatus() ? '1' : '0'; }
        void handleSaturationToMax() override { handleSaturationToMin(); }
        std::string statusAtEvents;
    } client;
    for (const bool wasOff : {false, true}) {
        client.setWrapSaturationDisableStatus(wasOff);
        EXPECT_EQ(endsOf(Range(&client, -5, 300, u(8), false)), std::pair(0.0, 255.0));
        // The earlier setting must come back, not merely "on".
        EXPECT_EQ(client.getWrapSaturationDisableStatus(), wasOff);
    }
    // Two constructions with two saturating ends each give four events.
    EXPECT_EQ(client.statusAtEvents, "1111");
}

TEST(CastRange, BecomesATrueCopyWhenAssigned)
{
    TargetClient client(micro64());
    Range range(nullptr, u(8));
    const Range other(&client, -300, 300, s(16), true);
    range = other;
    // Self-assignment must leave the contents intact.
    range = std::as_const(range);
    EXPECT_EQ(endsOf(range), std::pair(-300.0, 300.0));
    EXPECT_EQ(textOf(range.getDataType()), "s16 e0");
    EXPECT_TRUE(range.is_integral());
    EXPECT_EQ(&range.getMin().getFxpClient(), &client);
}

} // namespace
