/*
 * Pins how interpolation picks its helper types: the container for a word length, the type of
 * intermediate products, and the type of a difference between table values. The target hardware
 * decides how many bits are available, so the cases contrast a microprocessor with an ASIC.
 * Expected types are compared whole, including scaling, and mismatches are printed as text.
 */
#include <ktvarnex/fx1/fxp_util/lookup/interpolationTypes.h>

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/castClient.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <gtest/gtest.h>

namespace {

TEST(InterpolationTypes, ContainerIsZeroForAMultiWord)
{
    const CastBlock micro, asic(fxpProdHardware::getASICTypeHardware());
    EXPECT_EQ(fxpGetContainerSize(&micro, 9), 16U);
    EXPECT_EQ(fxpGetContainerSize(&micro, 32), 32U);
    // The longest single word here has 32 bits, so 33 has no container and yields 0, whereas the
    // ASIC gives exactly the length asked for.
    EXPECT_EQ(fxpGetContainerSize(&micro, 33), 0U);
    EXPECT_EQ(fxpGetContainerSize(&asic, 33), 33U);
}

TEST(InterpolationTypes, IntermediateKeepsFullPrecisionAsFarAsTheTargetAllows)
{
    const struct {
        fxpDataTypeProp other, fraction, table;
        int factors;
        fxpDataTypeProp expected;
    } cases[] = {
        {s(16), u(8, -8), s(16, -4), 1, s(32, -12)},
        {s(16), u(16, -15), u(16, -4, 1.5, 3), 1, s(32, -19, 1.5, 3)}, // exactly 32 bits
        {s(16), u(16, -16), s(16, -4), 2, s(32, -19)},                 // 49 bits lose 17
        {s(33), u(16, -16), s(16, -4), 2, s(64, -36)},
        {s(16), u(64, -64), s(16), 2, s(128, -111)},
        {s(16), u(8, 20), s(16), 1, s(8, 20)},
        {s(16), u(8, -8), scaledDouble(u(16, -4, 1.5, 3)), 1, scaledDouble(s(32, -12, 1.5, 3))},
    };
    const CastBlock block;
    for (auto const& [other, fraction, table, factors, expected] : cases) {
        fxpDataTypeProp result;
        fxpGetInterpIntermediate(&block, &other, &fraction, &table, factors, &result);
        EXPECT_TRUE(sameType(result, expected)) << textOf(result) << " is not " << textOf(expected);
    }
}

TEST(InterpolationTypes, DifferenceIsSignedWhereALongerContainerExists)
{
    const struct {
        bool isAsic;
        fxpDataTypeProp value, other, expected;
    } cases[] = {
        {false, u(12, -3, 1.5, 2), s(8), s(16, -3, 1.5, 2)},
        {false, s(16), s(8), s(32)},
        {false, s(32), kDoubleType, u(32)},
        {false, s(32), u(33), s(64)},
        {false, s(40), s(8), s(64)},
        {false, s(64), s(8), s(96)},
        {false, s(128), s(8), u(128)},
        {true, u(32), s(8), s(33)},
        {true, s(128), s(8), u(128)},
        {false, scaledDouble(u(16, -3, 1.5, 2)), s(8), scaledDouble(s(32, -3, 1.5, 2))},
    };
    const fxpDataTypeProp byte = s(8);
    for (auto const& [isAsic, value, other, expected] : cases) {
        // Puts `other` in either of the two remaining type arguments, with int8 in its partner,
        // because a long type must have the same effect from both places.
        for (const bool isFirst : {false, true}) {
            const CastBlock block(isAsic ? fxpProdHardware::getASICTypeHardware() : micro32());
            fxpDataTypeProp result;
            HowLinInterp method;
            fxpMakeDifferenceType(&block, &value, isFirst ? &other : &byte, isFirst ? &byte : &other, &result, &method);
            EXPECT_TRUE(sameType(result, expected)) << textOf(result) << " is not " << textOf(expected);
            // The method has to agree with the sign of the chosen type, as it tells the
            // interpolation how to subtract.
            EXPECT_EQ(method, isSigned(expected) ? kSignedDifference : kUnsignedDifference) << textOf(value);
        }
    }
    const fxpProdHardware micro = micro32();
    // With the flag false, 64 bits stay 64, although the signed 64-bit row above moves on to 96 on
    // the same target.
    EXPECT_EQ(fxpGetDifferenceTypeContainerWordLength(&micro, false, 64), 64U);
}

TEST(InterpolationTypes, FloatingTypesWithoutAScalingStayAsTheyAre)
{
    const fxpDataTypeProp fraction = u(16, -16);
    // The longest word varies to show that the target's integer lengths have no influence on
    // floating types.
    for (const int longest : {32, 64}) {
        const CastBlock block(fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 32, longest, HW_ROUND_ZERO));
        for (fxpDataTypeProp const& table : {kDoubleType, kSingleType, kHalfType}) {
            fxpDataTypeProp intermediate, difference;
            HowLinInterp method;
            fxpGetInterpIntermediate(&block, &table, &fraction, &table, 1, &intermediate);
            // Takes the intermediate type just computed as an input, so the two calls must stay in
            // this order.
            fxpMakeDifferenceType(&block, &table, &fraction, &intermediate, &difference, &method);
            EXPECT_TRUE(sameType(intermediate, table)) << textOf(intermediate) << " is not " << textOf(table);
            EXPECT_TRUE(sameType(difference, table)) << textOf(difference) << " is not " << textOf(table);
        }
    }
}

} // namespace
