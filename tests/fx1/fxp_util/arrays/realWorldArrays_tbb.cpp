#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/realWorldArrays.h>

#include <gtest/gtest.h>

#include <vector>

TEST(RealWorldValueArray, ReadsEveryElementInItsPlace)
{
    constexpr fxpDataTypeProp kType = makeFixedPoint(true, 12, -1, 1.0, 0.25);
    std::vector<std::uint16_t> thin(20000);
    std::vector<double> values(thin.size() + 1, -7.0);
    for (std::size_t i = 0; i < thin.size(); ++i) thin[i] = std::uint16_t(i); // bits 12 and up must be ignored

    fxpScGetRealWorldValueArray(thin.data(), &kType, 0, values.data());
    EXPECT_EQ(values[0], -7.0);
    fxpScGetRealWorldValueArray(thin.data(), &kType, thin.size(), values.data());
    for (int i = 0; i < int(thin.size()); ++i) ASSERT_EQ(values[i], ((i + 2048) % 4096 - 2048) / 2.0 + 0.25) << i;
    EXPECT_EQ(values.back(), -7.0);
}

TEST(RealWorldValueArray, IgnoresAScalingInTheRecordOfADouble)
{
    fxpDataTypeProp type = kDoubleType;
    type.fixedExponent = 3;
    type.bias = 1.0;
    const std::vector<double> thin(100, 1.5);
    std::vector<double> values(thin.size());
    fxpScGetRealWorldValueArray(thin.data(), &type, thin.size(), values.data());
    EXPECT_EQ(values, thin);
}
