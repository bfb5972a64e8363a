/*
 * Checks when a constant that is compared with another input can be turned into that input's type.
 * A helper stores the constant, offers the move and gives back the constant's value if it moved.
 * One table holds moves and refusals that depend on the types and the value, tried with a block
 * and without one. The last test keeps types and value and changes the hardware or the client's
 * error flag instead.
 */
#include <ktvarnex/fx1/fxp_util/selection/relopConstant.h>

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/castClient.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/modes.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <optional>

namespace {

// The value 2.5 is stored as 640 in kS32e8 and as 40 in kS16e4.
constexpr fxpDataTypeProp kS16 = makeFixedPoint(true, 16), kS32e8 = makeFixedPoint(true, 32, -8),
                          kS16e4 = makeFixedPoint(true, 16, -4);

/// The constant's value in the other input's type, if it moved there; otherwise all must be as before.
std::optional<double> move(fxpBlockProperties* aBlock, fxpDataTypeProp const& aStoredIntegerType, double aStored,
                           fxpDataTypeProp const& aValueType, fxpDataTypeProp const& aCurrent,
                           fxpDataTypeProp const& aOther)
{
    fxpScalarOversized constant;
    // The stored integer is itself kept in aValueType, for instance as a double, and
    // aStoredIntegerType says what it means: 640 with a lowest bit of 2^-8 is 2.5. The values used
    // here fit their type exactly, so neither rounding nor saturation changes them.
    fhpConvertRwvDbl2Fat(nullptr, &constant, &aValueType, aStored, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    fxpDataTypeProp current = aCurrent;
    const bool hasMoved =
        fxpOptimizeRelOpForConstInput(aBlock, &aStoredIntegerType, &constant, aValueType, &aOther, &current) == 1;
    // A move replaces the constant and the comparison's type together; one without the other would
    // compare in the wrong scaling.
    EXPECT_EQ(textOf(current), textOf(hasMoved ? aOther : aCurrent));
    if (hasMoved) return fhpConvertFat2RwvDbl(&constant, &aOther);
    EXPECT_EQ(fhpConvertFat2RwvDbl(&constant, &aValueType), aStored);
    return {};
}

TEST(ComparisonWithConstant, MovesToTheOtherTypeWhereNothingIsLost)
{
    constexpr fxpDataTypeProp scaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 32, -8);
    // Two refusals by number: 648 / 256 is 2.53125, or 40.5 steps of 1/16, and 0x100000 / 256 is
    // 4096, above the 2047.9375 that kS16e4 reaches.
    const struct {
        char const* name;
        fxpDataTypeProp storedIntegerType;
        double stored;
        fxpDataTypeProp valueType, current, other;
        std::optional<double> expected;
    } cases[] = {
        {"2.5", kS32e8, 640, kS16, kS32e8, kS16e4, 2.5},
        {"2.5 as a double", kS32e8, 640, kDoubleType, kS32e8, kS16e4, 2.5},
        {"2.5 as a scaled double", scaled, 640, kS16, kS32e8, kS16e4, 2.5},
        {"2.5 with a bias", makeFixedPoint(true, 16, 0, 1.0, 0.5), 2, kS16, kS32e8, kS16e4, 2.5},
        {"compared as doubles", kS32e8, 640, kS16, kDoubleType, kS16e4, 2.5},
        {"finer than the other type", kS32e8, 648, kS16, kS32e8, kS16e4, {}},
        {"beyond the other type", kS32e8, 0x100000, makeFixedPoint(true, 32), kS32e8, kS16e4, {}},
        {"the other type is wider", kS16e4, 40, kS16, kS16e4, kS32e8, {}},
        {"the other type is a double", kS16e4, 40, kS16, kDoubleType, kDoubleType, {}},
        {"the other type is a scaled double", kS16e4, 40, kS16, scaled, scaled, {}},
        {"stored as a boolean", kBooleanType, 1, kS16, kS32e8, kS16e4, {}},
        {"given as a boolean", kS16, 1, kBooleanType, kS32e8, kS16e4, {}},
    };
    CastBlock block;
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        // The empty braces are a null pointer: the choice has to be the same without a block.
        for (fxpBlockProperties* const context : {static_cast<fxpBlockProperties*>(&block), {}})
            EXPECT_EQ(move(context, row.storedIntegerType, row.stored, row.valueType, row.current, row.other),
                      row.expected);
        EXPECT_EQ(block.heard(), std::pair(0u, 0u));
    }
}

TEST(ComparisonWithConstant, StaysWhereTheTargetOrTheClientStops)
{
    constexpr fxpDataTypeProp s100 = makeFixedPoint(true, 100);
    CastBlock block, odd({HW_MICROPROCESSOR, 8, 16, 32, 48, HW_ROUND_ZERO});
    // Has to run before the flag is set below: it shows that these arguments succeed, so the later
    // refusal comes from the flag.
    EXPECT_EQ(move(&block, kS16, 3, kS16, s100, kS16), 3.0);
    EXPECT_EQ(move(&odd, kS16, 3, kS16, s100, kS16), std::nullopt); // three words of 48 bits

    block.client->setHoldErrorFlag();
    EXPECT_EQ(move(&block, kS16, 3, kS16, s100, kS16), std::nullopt);
}

} // namespace
