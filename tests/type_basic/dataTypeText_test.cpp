/*
 * Pins the exact text printed for signal types and rounding modes, so a changed name or number
 * format fails here. Inputs that match no name are covered too.
 */
#include <ktvarnex/type_basic/dataTypeText.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

namespace {

TEST(DataTypeText, NamesEveryKindOfType)
{
    // `makeType` takes the exponent before the slope, but the text prints the slope first. Mode 9
    // falls back to the `fixpt` form.
    const struct {
        ktboost::optional<fxpDataTypeProp> type;
        char const* expected;
    } cases[] = {
        {ktboost::none, "DYNAMICALLY_TYPED"},
        {kDoubleType, "double"},
        {kSingleType, "single"},
        {kHalfType, "half"},
        {makeType(FXP_MODE_HALF, true, 32), "double"},
        {kBooleanType, "boolean"},
        {makeFixedPoint(true, 24, -12), "fixpt(1, 24, 1, -12, 0)"},
        {makeType(FXP_MODE_SCALED_DOUBLE, false, 64, 3, 1.1, -1e-300), "scldbl(0, 64, 1.1000000000000001, 3, -1e-300)"},
        {makeType(fxpModeDataType(9), true, 8), "fixpt(1, 8, 1, 0, 0)"},
    };
    for (const auto& [type, expected] : cases)
        EXPECT_EQ(getStringFromSignalType(type), std::string("SignalType: ") + expected + "\n");
}

TEST(DataTypeText, NamesRoundingModes)
{
    // The index is the mode's number; 7 is expected to read like 1, as `NEAR`.
    char const* const expected[] = {"ZERO", "NEAR", "CEIL", "FLOOR", "SIMPLEST", "NEAR_CV", "CONVERGENT", "NEAR"};
    for (int mode = 0; mode < 8; ++mode)
        EXPECT_EQ(getStringFromRoundMode(fxpModeRounding(mode)),
                  std::string("fxpModeRounding::FXP_ROUND_") + expected[mode]);
}

} // namespace
