#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

namespace {

struct Case {
    char const* name;
    fxpDataTypeProp in, out;
    int stored;
    fxpModeOverflow overflow;
    int expected;
    char const* events;
    std::size_t constants;
};

const fxpDataTypeProp kByte = makeFixedPoint(true, 8);
const fxpDataTypeProp kFarUp = makeFixedPoint(true, 32, 0, 1.0, 0x1p31);

const Case kCases[] = {
    {"the same type stays as it is", kByte, kByte, 300, FXP_OVERFLOW_SATURATE, 300, "", 0},
    {"a boolean is no bit", kBooleanType, makeFixedPoint(true, 1), 1, FXP_OVERFLOW_SATURATE, 0, "+", 0},
    {"one step", makeFixedPoint(true, 16, -4), kByte, 40, FXP_OVERFLOW_SATURATE, 3, "", 0},
    // Quarters and a bias of 0.75: rounded once, 1.5 + 0.75 is 2. The bias alone would have become 1.
    {"the type between keeps the fraction", makeFixedPoint(true, 8, -2, 1.0, 0.75), kByte, 6, FXP_OVERFLOW_SATURATE, 2,
     "", 1},
    // The bias of 2^31 becomes the largest number of 32 bits; plus 5 it wraps there, and what remains does in 8.
    {"both steps wrap", kFarUp, kByte, 5, FXP_OVERFLOW_WRAP, 4, "+ww", 1},
};

TEST(CastStoredToContainer, TakesOneStepOrTwo)
{
    for (Case const& row : kCases) {
        SCOPED_TRACE(row.name);
        TargetClient client(micro32());
        Integer value = row.stored;
        castStoredToContainer(client, value, row.out, value, row.in, FXP_ROUND_NEAR, row.overflow);
        EXPECT_EQ(int(value.asShort()), row.expected);
        EXPECT_EQ(client.events, row.events);
        EXPECT_EQ(client.constants.size(), row.constants);
    }
}

} // namespace
