/*
 * Checks that 1 and -1 become the nearest value a type can hold, both in the oversized scalar and
 * in the thin stored form, by reading each result back as a double.
 */
#include <ktvarnex/fx1/fxp_util/scalar/unitValues.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

TEST(UnitValues, AreTheNearestThatATypeHolds)
{
    // Eight signed bits with a lowest bit of 2^-7 reach from -1 to 127/128, so 1 ends at 127/128;
    // an unsigned type has nothing nearer to -1 than 0.
    const struct {
        fxpDataTypeProp type;
        double one, minusOne;
    } cases[] = {
        {makeFixedPoint(true, 100, -20), 1.0, -1.0},
        {makeFixedPoint(true, 8, -7), 127.0 / 128, -1.0},
        {makeFixedPoint(false, 8, -4), 1.0, 0.0},
        {kHalfType, 1.0, -1.0},
    };
    for (auto const& [type, one, minusOne] : cases) {
        fxpScalarOversized fat;
        EXPECT_EQ(fhpFatSetOne(&type, &fat), nullptr);
        EXPECT_EQ(fhpConvertFat2RwvDbl(&fat, &type), one);
        EXPECT_EQ(fhpFatSetMinusOne(&type, &fat), nullptr);
        EXPECT_EQ(fhpConvertFat2RwvDbl(&fat, &type), minusOne);

        std::uint64_t thin[2];
        fhpThinSetOne(&type, thin);
        EXPECT_EQ(fxpScGetRealWorldValue(nullptr, thin, &type), one);
        fhpThinSetMinusOne(&type, thin);
        EXPECT_EQ(fxpScGetRealWorldValue(nullptr, thin, &type), minusOne);
    }
}
