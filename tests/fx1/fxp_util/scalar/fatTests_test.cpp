/*
 * Checks questions asked of single values: whether a type can hold zero, whether a value is zero
 * or negative, how two values of different types compare, and which bits the setters for a sign or
 * a truth write. Tables of cases drive most tests, pairing a type with raw bits or a double and
 * the expected answer. The zero checks read the thin form, raw words; the sign check reads the
 * same value once it is reformatted to an fxpScalarOversized. Several rows sit where a calculation
 * in doubles would lose the deciding bit.
 */
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>

#include "fx1/fxp_util/scalar/fatQueries.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

// Gives the exact pattern of a double, so that a row can hold -0.0 or a NaN as a thin value.
std::uint64_t bits(double aValue) { return std::bit_cast<std::uint64_t>(aValue); }

TEST(FatTests, KnowWhichTypesHoldZero)
{
    // Fixed-point zero needs the stored integer -bias / slope, which must be whole and in range.
    // Bias 0.5 with slope 1 would need -0.5, and bias 200 would need -200, below the -128 of 8
    // signed bits.
    struct {
        fxpDataTypeProp type;
        bool expected;
    } const cases[] = {
        {makeFixedPoint(true, 8, 0, 1.5), true},
        {makeFixedPoint(true, 8, 0, 1.0, 0.5), false},
        {makeFixedPoint(true, 8, 0, 1.0, 1.0), true},
        {makeFixedPoint(false, 8, 0, 1.0, 1.0), false}, // 0 would be the stored integer -1
        {makeFixedPoint(true, 8, 0, 1.0, 200.0), false},
        {makeFixedPoint(true, 129, 0, 1.0, 3.0), true},
        {makeType(FXP_MODE_SCALED_DOUBLE, false, 8, 0, 1.0, 1.0), true},
        {makeType(FXP_MODE_DOUBLE, true, 64, 0, 1.0, 0.5), true},
        {kHalfType, true},
        {kBooleanType, true},
    };
    for (auto const& [type, expected] : cases)
        EXPECT_EQ(fxpDataTypeCanRepresentZero(&type), expected) << "mode " << type.mode << ", bias " << type.bias;
}

TEST(FatTests, SeeTheSignOfALongWordThatItsBiasAlmostCancels)
{
    // The value is the stored integer minus 2^60. Near 2^60 doubles lie 128 or more apart, so 2^60
    // - 1 and 2^60 + 1 would both round to 2^60, and a sign computed in doubles would be lost.
    const fxpDataTypeProp type = makeFixedPoint(true, 64, 0, 1.0, -0x1p60);
    for (const int expected : {-1, 0, 1}) {
        fxpScalarOversized value;
        storeBits(value, type, (Uint128{1} << 60) + expected);
        EXPECT_EQ(fxp_FAT_IsNegative(&value, &type), expected < 0) << expected;
    }
}

TEST(FatTests, JudgeTheRealWorldValue)
{
    constexpr fxpDataTypeProp kLongBiased = makeFixedPoint(true, 60, 0, 1.0, 3.0);
    // Zero and sign are judged after slope and bias: 0xFF is -1, and -1 * 0.5 + 0.5 is 0; ~2 is
    // -3, which the bias 3 lifts to 0, while ~3 is -4 and gives -1. A NaN is neither zero nor
    // negative.
    struct {
        fxpDataTypeProp type;
        // Lowest word first: in the 100-bit row, bit 35 of the second word is bit 99, the sign.
        std::uint64_t thin[2];
        bool isZero, isNegative;
    } const cases[] = {
        {makeFixedPoint(true, 5), {0xE0}, true, false}, // stray bits above the word
        {makeFixedPoint(true, 5), {0x10}, false, true},
        {makeFixedPoint(false, 5), {0x10}, false, false},
        {makeFixedPoint(true, 100), {0, 1ull << 35}, false, true},
        {makeFixedPoint(true, 8, -1, 1.0, 0.5), {0xFF}, true, false},
        {makeFixedPoint(false, 8, 0, 1.0, -2.0), {0}, false, true},
        {kLongBiased, {~2ull}, true, false},
        {kLongBiased, {~3ull}, false, true},
        {makeFixedPoint(false, 60, 0, 1.0, 3.0), {0}, false, false}, // the value nearest to 0 is 3
        {kDoubleType, {bits(-0.0)}, true, false},
        {kDoubleType, {bits(-5e-324)}, false, true},
        {kDoubleType, {bits(kNaN)}, false, false},
        {kHalfType, {0x8000}, true, false},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 0, 1.0, 2.0), {bits(-2.0)}, true, false},
        {kBooleanType, {1}, false, false},
    };
    for (auto const& [type, thin, isZero, isNegative] : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << type.mode << ", " << type.wordLength << " bits, bias "
                                        << type.bias << ", thin " << std::hex << thin[0]);
        EXPECT_EQ(fxpScValueIsZero(nullptr, thin, &type), isZero);
        EXPECT_EQ(fxpThinIsNonZero(thin, &type), !isZero);
        fxpScalarOversized fat;
        fhpReformatThin2Fat(&fat, &type, thin);
        EXPECT_EQ(fxp_FAT_IsNegative(&fat, &type), isNegative);
    }
}

TEST(FatTests, CompareValuesOfAnyTypes)
{
    constexpr fxpDataTypeProp kLong = makeFixedPoint(true, 64), kLongHalves = makeFixedPoint(true, 66, -1),
                              kSloped = makeFixedPoint(true, 8, 0, 1.5),
                              kBiased = makeFixedPoint(false, 8, 0, 1.0, 9.0);
    // The doubles are real-world values. 9.0 is stored as 6 in kSloped and as 0 in kBiased, yet
    // the two are equal. As a single, 16777219 would round to 16777220, so the last row fails if
    // the long integer is rounded before the comparison.
    struct {
        fxpDataTypeProp firstType;
        double first;
        fxpDataTypeProp secondType;
        double second;
        // Less, equal or greater as -1, 0 or 1, and 2 when a NaN leaves the two without an order.
        int expected;
    } const cases[] = {
        {kSloped, 3.0, kBiased, 9.0, -1},
        {kSloped, 9.0, kBiased, 9.0, 0},
        {kSloped, -1.5, kSloped, -3.0, 1},
        {kDoubleType, kInfinity, kSingleType, kInfinity, 0},
        {kDoubleType, -kInfinity, kHalfType, kInfinity, -1},
        {kDoubleType, kNaN, kLong, 0.0, 2},
        {kLong, 0.0, kSingleType, kNaN, 2},
        {kLong, -7.0, kLongHalves, -7.5, 1},
        {kLong, 16777219.0, kSingleType, 16777220.0, -1},
    };
    for (auto const& row : cases) {
        fxpScalarOversized first, second;
        // Each double in the table is exact in its type, so no rounding or saturation enters the
        // comparison.
        fhpConvertRwvDbl2Fat(nullptr, &first, &row.firstType, row.first, 1, 1);
        fhpConvertRwvDbl2Fat(nullptr, &second, &row.secondType, row.second, 1, 1);
        EXPECT_EQ(fxp_FAT_ValueCompareAnyDT(&first, &row.firstType, &second, &row.secondType), row.expected)
            << row.first << " and " << row.second;
    }

    // Binary-point values are compared exactly; as doubles these two would be equal.
    const fxpScalarOversized odd = {{1, 1u << 30}}, even = {{0, 1u << 31}};
    // The second 32-bit word counts units of 2^32, so odd is 2^62 + 1, and even is 2^63 halves,
    // which is 2^62.
    EXPECT_EQ(fxp_FAT_ValueCompareAnyDT(&odd, &kLong, &even, &kLongHalves), 1);
    fxpScalarOversized number = {};
    number.FltPt = 0x1p62;
    EXPECT_EQ(fxp_FAT_ValueCompareAnyDT(&odd, &kLong, &number, &kSingleType), 1);
    EXPECT_EQ(fxp_FAT_ValueCompareAnyDT(&number, &kDoubleType, &odd, &kLong), -1);
}

TEST(ThinTruth, IsTheNearestValueThatTheTypeHolds)
{
    struct {
        fxpDataTypeProp type;
        // With 7 fraction bits 1.0 would be 128, so signed 8 bits keep 127; the unsigned type
        // turns -1 into 0. With the bias 2, 1.0 is stored as -1, and the 12-bit word is
        // sign-extended to 16 bits.
        std::uint64_t one, zero, minusOne;
    } const cases[] = {
        {makeFixedPoint(true, 8, -7), 0x7F, 0, 0x80},
        {makeFixedPoint(false, 8, -4), 0x10, 0, 0},
        {makeFixedPoint(true, 12, 0, 1.0, 2.0), 0xFFFF, 0xFFFE, 0xFFFD},
        {kBooleanType, 1, 0, 1},
        {kHalfType, 0x3C00, 0, 0xBC00},
        {kDoubleType, bits(1.0), 0, bits(-1.0)},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << row.type.mode << ", " << row.type.wordLength << " bits");
        // Starts from a zeroed 64-bit buffer, so a setter that wrote beyond the type's own bytes
        // would change the result.
        const auto written = [&](auto aSet, int aCode) {
            std::uint64_t thin = 0;
            aSet(&thin, &row.type, aCode);
            return thin;
        };
        EXPECT_EQ(written(fxpThinSetSign, 7), row.one);
        EXPECT_EQ(written(fxpThinSetSign, 0), row.zero);
        EXPECT_EQ(written(fxpThinSetSign, -7), row.minusOne);
        EXPECT_EQ(written(fxpThinSetBoolean, -7), row.one);
        EXPECT_EQ(written(fxpThinSetBoolean, 0), row.zero);
    }
}

} // namespace
