/*
 * Checks a value type that describes a number format by mode, sign, word length, slope and bias.
 * The tests follow it from construction, where a slope is split into an adjustment and a power of
 * two or a faulty part is refused, through queries and derived types, to the question whether one
 * type holds all values of another. Exceptions are compared as text through thrownBy, and types
 * are printed by a local helper so that a failing row can be recognized. The fixed-point fitting
 * rules are compared with an exhaustive search over short types.
 */
#include <ktvarnex/fx1/fxp_data/DataType.h>

#include "client/testClient.h"
#include "fx1/fxp_data/values.h"
#include "ownNames.h"

#include <ktplatform/exception.h>

#include <gtest/gtest.h>

#include <limits>
#include <string>
#include <vector>

namespace {

using namespace ValueTest;
using FXP::DataType;

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

std::string textOf(DataType const& aType)
{
    // The returned length, not a terminator, decides how much of the buffer is copied, so the text
    // must stay within these 120 characters.
    char text[120];
    const int length = aType.toString(text, sizeof text);
    return {text, std::size_t(length)};
}

TEST(DataType, SplitsItsSlopeExactly)
{
    // The adjustment lies in [1, 2) and the rest goes into the exponent: 0.75 = 1.5 * 2^-1. The
    // last slope is subnormal, and still 3 * 2^-1074 splits without loss into 1.5 * 2^-1073.
    const struct {
        double slope;
        double adjustment;
        int exponent;
    } cases[] = {
        {1.0, 1.0, 0}, {3.0, 1.5, 1}, {0.75, 1.5, -1}, {1024.0, 1.0, 10}, {0x3p-1074, 1.5, -1073},
    };
    for (auto const& [slope, adjustment, exponent] : cases) {
        const DataType type = DataType::fixptT(true, 16, slope, 0.5);
        EXPECT_EQ(type.slopeAdjustmentFactor(), adjustment) << slope;
        EXPECT_EQ(type.fixedExponent(), exponent) << slope;
        EXPECT_EQ(type.totalSlope(), slope);
        EXPECT_EQ(type.bias(), 0.5);
    }
    // An integer third argument is a fraction length, so the exponent has the opposite sign. The
    // scaled double in the next check takes the exponent itself: 3 * 2^-4 = 3 / 16.
    EXPECT_EQ(DataType::fixptT(false, 8, 4).fixedExponent(), -4);
    EXPECT_EQ(DataType::scaledDoubleT(true, 16, -4, 3.0, 0.0).totalSlope(), 3.0 / 16.0);
}

TEST(DataType, NamesTheFirstPartThatIsWrong)
{
    // Rows with two faults fix the order of the checks: word length, then bias, then slope, and
    // for the slope finiteness before sign. So a word length of 0 is reported although the bias is
    // NaN, and an infinite bias is reported before a NaN slope.
    const struct {
        int mode, wordLength;
        double slope, bias;
        char const* expected;
    } cases[] = {
        {7, 16, 1.0, 0.0, "WordLengthTooLarge"},
        {7, -1, 1.0, 0.0, "WordLengthNegative"},
        {0, -5, 1.0, 0.0, "WordLengthNegative"},
        {0, 0, 1.0, kNaN, "WordLengthNotRepresentable"},
        {0, 16, kNaN, -kInfinity, "NotfiniteBias"},
        {0, 16, kNaN, 0.0, "NotfiniteSlopeAdjustFactor"},
        {0, 16, -kInfinity, 0.0, "NotfiniteSlopeAdjustFactor"},
        {0, 16, -1.0, 0.0, "NegativeZeroSlopeAdjustFactor"},
        {0, 16, 0.0, 0.0, "NegativeZeroSlopeAdjustFactor"},
        {0, 200, 1.0, 0.0, "nothing"},
    };
    for (auto const& row : cases) {
        const auto make = [&] {
            DataType(fxpModeDataType(row.mode), true, row.wordLength, row.slope, 0, row.bias, {});
        };
        EXPECT_EQ(thrownBy(make), row.expected)
            << "mode " << row.mode << ", " << row.wordLength << " bits, slope " << row.slope;
    }

    // This overload takes an adjustment and exponent that are already split and does not normalize
    // them, so 0.5 and 2.0 are refused, while the slope 0.75 was accepted above.
    EXPECT_EQ(thrownBy([] { DataType::fixptT(true, 16, 0.5, 0, 0.0); }), "fxpDefaultMsg");
    EXPECT_EQ(thrownBy([] { DataType::fixptT(true, 16, 2.0, 0, 0.0); }), "fxpDefaultMsg");
    EXPECT_EQ(thrownBy([] { DataType().setFxpDataTypeProp(makeType(FXP_MODE_BOOLEAN, false, 0)); }), "fxpDefaultMsg");
    EXPECT_EQ(thrownBy([] { DataType::ThrowExceptionForDTFromNotRight(); }), "DTFromNotRight");
}

TEST(DataType, KnowsWhatItIs)
{
    // Reaches modes and lengths that the named factories do not offer, such as a half with 32
    // bits.
    const auto made = [](fxpModeDataType aMode, int aWordLength) {
        return DataType(aMode, true, aWordLength, 1.0, 0, 0.0, {});
    };
    // The columns are: fixed point, float, true float, has NaNs, nominally scaled.
    const struct {
        // A half counts as floating point only with 16 bits; with 32 it still has NaNs but is no
        // float. A scaled double is a float without being a true one, and unlike double it counts
        // as nominally scaled.
        DataType type;
        char const* expected;
    } cases[] = {
        {DataType(), "F...n"},
        {DataType::signedT(8), "F...n"},
        {DataType::fixptT(true, 8, 1), "F...."},
        {DataType::fixptT(true, 8, 1.5, 0.0), "F...."},
        {DataType::fixptT(true, 8, 1.0, 2.0), "F...."},
        {made(FXP_MODE_SCALED_DOUBLE, 16), ".f.Nn"},
        {DataType::doubleT(), ".ftN."},
        {DataType::singleT(), ".ftN."},
        {made(FXP_MODE_HALF, 16), ".ftN."},
        {made(FXP_MODE_HALF, 32), "...N."},
        {DataType::booleanT(), "....."},
    };
    for (auto const& [type, expected] : cases) {
        const std::string answers = {type.isTrueFixpt() ? 'F' : '.', type.isFloat() ? 'f' : '.',
                                     type.isTrueFloat() ? 't' : '.', type.hasNaNs() ? 'N' : '.',
                                     type.isNominallyScaled() ? 'n' : '.'};
        EXPECT_EQ(answers, expected) << textOf(type);
        EXPECT_EQ(type.isTrivialFixpt(), type.isTrueFixpt() && type.isNominallyScaled()) << textOf(type);
    }
    EXPECT_TRUE(made(FXP_MODE_HALF, 16).equals(DataType::halfT()));
    EXPECT_TRUE(DataType::fixptT(true, 8, 3).isFxpBinaryPoint());
    EXPECT_FALSE(DataType::fixptT(true, 8, 1.5, 0.0).isFxpBinaryPoint());
    // With slope 1 and bias 0.5, zero would need the stored value -0.5, which is not an integer.
    EXPECT_FALSE(DataType::fixptT(true, 8, 1.0, 0.5).canRepresentZero());
}

TEST(DataType, IsEqualWhereItsModeLooks)
{
    const DataType sloped = DataType::fixptT(true, 16, 1.5, 0.5);
    EXPECT_TRUE(sloped.equals(DataType::fixptT(true, 16, 1.5, 0.5)));
    // Each of these differs from sloped in one property: sign, length, exponent, adjustment, bias
    // and finally mode. The slope 3.0 has the same adjustment as 1.5 and differs only in its
    // exponent.
    for (DataType const& other : {DataType::fixptT(false, 16, 1.5, 0.5), DataType::fixptT(true, 17, 1.5, 0.5),
                                  DataType::fixptT(true, 16, 3.0, 0.5), DataType::fixptT(true, 16, 1.25, 0.5),
                                  DataType::fixptT(true, 16, 1.5, 0.0), sloped.fixptToScaledDouble()})
        EXPECT_FALSE(sloped.equals(other)) << textOf(other);

    // For a double the mode alone decides, so even a NaN bias is ignored. In fixed point the bias
    // is compared, and as NaN equals nothing, such a type is not even equal to itself.
    EXPECT_TRUE(DataType::doubleT().equals(makeType(FXP_MODE_DOUBLE, false, 7, 3, 1.5, kNaN)));
    const DataType unequal = makeFixedPoint(true, 16, 0, 1.0, kNaN);
    EXPECT_FALSE(unequal.equals(unequal));
}

TEST(DataType, GivesRelatedTypes)
{
    const DataType sloped = DataType::fixptT(true, 12, 3.0, 0.5), scaledDouble = sloped.fixptToScaledDouble();
    // 3.0 is 1.5 * 2^1. The binary part drops the adjustment and bias but keeps the exponent 1,
    // which is written as the fraction length -1. The nominally scaled type drops the exponent as
    // well.
    EXPECT_TRUE(sloped.binaryPart().equals(DataType::fixptT(true, 12, -1)));
    EXPECT_TRUE(sloped.nominallyScaledType().equals(DataType::signedT(12)));
    EXPECT_TRUE(scaledDouble.nominallyScaledType().equals(DataType::doubleT()));
    EXPECT_TRUE(DataType::booleanT().nominallyScaledType().equals(DataType::booleanT()));
    EXPECT_TRUE(scaledDouble.scaledDoubleToFixpt().equals(sloped));

    TestBlock block;
    // The 12 bits do not fit the 8-bit integer, so the container is the 16-bit one, with slope and
    // bias unchanged.
    block.fTestClient->setProductionHardware({HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO});
    EXPECT_TRUE(sloped.container(&block).equals(DataType::fixptT(true, 16, 3.0, 0.5)));

    EXPECT_EQ(thrownBy([&] { scaledDouble.binaryPart(); }), "fxpDefaultMsg");
    EXPECT_EQ(thrownBy([&] { scaledDouble.isFxpBinaryPoint(); }), "fxpDefaultMsg");
    EXPECT_EQ(thrownBy([&] { scaledDouble.fixptToScaledDouble(); }), "fxpDefaultMsg");
    EXPECT_EQ(thrownBy([&] { sloped.scaledDoubleToFixpt(); }), "fxpDefaultMsg");
}

TEST(DataType, FitsInFloatingTypes)
{
    // A half has 11 significant bits. s12 fits because -2048 is a power of two, but s13 reaches
    // 4095 and needs 12. The range counts too: 2047 * 32 = 65504 is the largest half, and 2^-24
    // its smallest step. Likewise a single ends at 24 bits and 2^-149, and a double at 53 bits and
    // 2^-1074.
    const struct {
        DataType type;
        bool inDouble, inSingle, inHalf;
    } cases[] = {
        {DataType::doubleT(), true, false, false},
        {DataType::singleT(), true, true, false},
        {DataType::halfT(), true, true, true},
        {DataType::signedT(12), true, true, true},
        {DataType::signedT(13), true, true, false},
        {DataType::unsignedT(11), true, true, true},
        {DataType::unsignedT(24), true, true, false},
        {DataType::unsignedT(25), true, false, false},
        {DataType::signedT(54), true, false, false},
        {DataType::signedT(55), false, false, false},
        {DataType::fixptT(false, 11, -5), true, true, true}, // up to 65504
        {DataType::fixptT(false, 11, -6), true, true, false},
        {DataType::fixptT(false, 8, 24), true, true, true},
        {DataType::fixptT(false, 8, 25), true, true, false},
        {DataType::fixptT(false, 8, 150), true, false, false},
        {DataType::fixptT(false, 8, 1075), false, false, false},
        {DataType::fixptT(true, 1000, -25), false, false, false},
        {DataType::fixptT(true, 8, 1.5, 0.0), false, false, false},
    };
    for (auto const& [type, inDouble, inSingle, inHalf] : cases) {
        EXPECT_TRUE(type.fitsInDouble() == inDouble) << textOf(type);
        EXPECT_TRUE(type.fitsInSingle() == inSingle) << textOf(type);
        EXPECT_TRUE(type.fitsInHalf() == inHalf) << textOf(type);
        // The general question and the one specific to single must agree on each row.
        EXPECT_TRUE(type.fitsIn(DataType::singleT()) == inSingle) << textOf(type);
    }
    EXPECT_EQ(thrownBy([] { DataType::booleanT().fitsInDouble(); }), "fxpDefaultMsg");
}

TEST(DataType, FitsInFixedPoint)
{
    // Brute force over all pairs of short types: a type fits when each of its values is a value of the other.
    const auto holds = [](fxpDataTypeProp const& aType, int aEighths) {
        // Values are counted in eighths, since the smallest exponent used is -3, where one unit is
        // a single eighth. The division truncates, but the remainder test below discards values
        // that are not whole units.
        const int unit = 1 << (aType.fixedExponent + 3), stored = aEighths / unit;
        // Half the number of codes. With one bit it is 1, so the signed type holds only -1 and 0.
        const int half = 1 << (aType.wordLength - 1);
        return aEighths % unit == 0 &&
               (isSigned(aType) ? stored >= -half && stored < half : stored >= 0 && stored < 2 * half);
    };
    std::vector<DataType> types;
    for (int length = 1; length <= 4; ++length)
        for (int fraction = -3; fraction <= 3; ++fraction)
            for (const bool isSigned : {false, true}) types.push_back(DataType::fixptT(isSigned, length, fraction));
    for (DataType const& from : types)
        for (DataType const& to : types) {
            bool expected = true;
            // The largest magnitude among these types is 15 * 8 = 120, or 960 eighths, so this
            // range misses no value. A value that from does not hold proves nothing and is passed
            // over.
            for (int eighths = -1024; eighths <= 1024; ++eighths)
                expected &= !holds(from.getFxpDataTypeProp(), eighths) || holds(to.getFxpDataTypeProp(), eighths);
            if (expected != bool(from.fitsIn(to)))
                ADD_FAILURE() << textOf(from) << " in " << textOf(to) << ": expected " << expected;
        }

    // Finite halves need 16 integer bits for 65504, 24 fraction bits for 2^-24 and a sign, 41 in
    // all. Infinities and NaNs do not count against the fit.
    EXPECT_TRUE(bool(DataType::halfT().fitsIn(DataType::fixptT(true, 41, 24))));
    EXPECT_FALSE(bool(DataType::halfT().fitsIn(DataType::fixptT(true, 40, 24))));
    EXPECT_FALSE(bool(DataType::singleT().fitsIn(DataType::fixptT(true, 128, 64))));
    // A target with a bias is refused even though each of these integers lies within its range.
    EXPECT_FALSE(bool(DataType::signedT(8).fitsIn(DataType::fixptT(true, 16, 1.0, 1.0))));
    EXPECT_TRUE(bool(DataType::booleanT().fitsIn(DataType::unsignedT(8))));
}

TEST(DataType, IsWrittenWithWhatItsModeKnows)
{
    // Empty braces give the default type, signed with 16 bits.
    EXPECT_EQ(textOf({}), "{mode='fixpt' signed=true bits=16 slope=1*2^0 bias=0}");
    EXPECT_EQ(textOf(DataType::scaledDoubleT(false, 8, -3, 1.5, 0.25)),
              "{mode='scaled double' signed=false bits=8 slope=1.5*2^-3 bias=0.25}");
    // Scaling that the mode does not use is written as nominal, whatever the properties hold. An
    // unknown mode has no usable length either, so -1 is written in place of the 8 bits given
    // below.
    EXPECT_EQ(textOf(makeType(FXP_MODE_DOUBLE, true, 64, 3, 1.5, 2.0)),
              "{mode='double' signed=true bits=64 slope=1*2^0 bias=0}");
    EXPECT_EQ(textOf(makeType(FXP_MODE_HALF, true, 32)), "{mode='half' signed=true bits=32 slope=1*2^0 bias=0}");
    EXPECT_EQ(textOf(makeType(fxpModeDataType(9), false, 8)),
              "{mode='unknown' signed=false bits=-1 slope=1*2^0 bias=0}");
}

} // namespace
