/*
 * Checks that converting int32 values into a 12-bit type of quarters gives the right results for
 * runs just below 128 elements, of exactly 128, and of 100000.
 */
#include <ktplatform/typeTable.h>
#include <ktvarnex/client/internalClients.h>
#include <ktvarnex/fx1/fxp_util/typeTable/typeCallbacks.h>
#include <ktvarnex/fx1/fxp_util/typeTable/typeRegistration.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

TEST(ParallelTypeCallbacks, ConvertRunsOfAnyLengthAlike)
{
    TSTypeSys::DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    fxpBlockProperties block;
    fxpBlockProp_SetDtaPath(&block, &access);
    const int quarters = fxpDataTypeRegisterFull(&block, FXP_MODE_FIXPT, 12, 1, -2, 1.0, 0.0, 5);
    constexpr int kInt32 = 6;

    for (const int count : {127, 128, 100000}) {
        std::vector<std::int32_t> in(count);
        // The one element beyond the count must keep its 0x5555.
        std::vector<std::int16_t> out(count + 1, 0x5555), expected = out;
        for (int index = 0; index < count; ++index) {
            // Inputs lie between -1000 and 1002, so both ends saturate: 1000 would be 4000
            // quarters and becomes 2047.
            in[index] = index * 37 % 2003 - 1000;
            expected[index] = std::int16_t(std::clamp(in[index] * 4, -2048, 2047));
        }
        EXPECT_EQ(FixPt_DtConvertBetween(&access, "", quarters, kInt32, count, in.data(), nullptr, out.data()), 1);
        EXPECT_EQ(out, expected) << count;
    }
}
