#include "fx1/fxp_util/selection/castPredicates.h"

#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

namespace {

constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8), kUint8 = makeFixedPoint(false, 8);

constexpr struct {
    char const* name;
    fxpDataTypeProp in, out;
    bool losesPrecision, leavesRangeDown, leavesRangeNear;
} kCasts[] = {
    {"the same type", kInt8, kInt8, false, false, false},
    {"booleans", kBooleanType, kBooleanType, false, false, false},
    {"a boolean into two bits", kBooleanType, makeFixedPoint(true, 2), false, false, false},
    {"coarser", makeFixedPoint(true, 16, -4), makeFixedPoint(true, 16, -2), true, false, false},
    {"finer", makeFixedPoint(true, 16, -2), makeFixedPoint(true, 16, -4), false, true, true},
    {"the sign is lost", kInt8, makeFixedPoint(false, 64), false, true, true},
    {"255 rounds up to 256", kUint8, makeFixedPoint(false, 4, 4), true, false, true},
    {"2/3", kInt8, makeFixedPoint(true, 8, 0, 1.5), true, false, false},
    {"3", makeFixedPoint(true, 8, 1, 1.5), makeFixedPoint(true, 10), false, false, false},
    {"3, one bit less", makeFixedPoint(true, 8, 1, 1.5), makeFixedPoint(true, 9), false, true, true},
    {"half a step beside", makeFixedPoint(true, 8, 0, 1.0, 0.5), makeFixedPoint(true, 9), true, false, false},
    {"255 + 1", makeFixedPoint(false, 8, 0, 1.0, 1.0), kUint8, false, true, true},
    {"the bias makes it positive", makeFixedPoint(true, 8, 0, 1.0, 128.0), kUint8, false, false, false},
};

TEST(CastPredicates, KnowPrecisionAndRange)
{
    const TargetClient client(micro64());
    for (auto const& [name, in, out, losesPrecision, leavesRangeDown, leavesRangeNear] : kCasts) {
        SCOPED_TRACE(name);
        EXPECT_EQ(VARNEX::castCanLosePrecision(in, out), losesPrecision);
        EXPECT_EQ(VARNEX::signalCastCanBeOutOfBounds(client, in, out, FXP_ROUND_FLOOR), leavesRangeDown);
        EXPECT_EQ(VARNEX::signalCastCanBeOutOfBounds(client, in, out, FXP_ROUND_NEAR), leavesRangeNear);
    }
}

} // namespace
