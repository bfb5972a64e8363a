/*
 * Checks how data types relate to each other: which of two values or types reaches higher, whether
 * one type holds the values of another, and which type of the fewest bits holds a given number.
 * Many expectations are literal table rows placed around the limits of fixed-point and
 * floating-point formats. Two tests derive the expectation themselves, one by listing the values
 * of small types, the other by building random numbers whose smallest type is known in advance. A
 * fixed-point type is given as signedness, word length, exponent, slope and bias, so a stored
 * integer n means n * slope * 2^exponent + bias.
 */
#include <ktvarnex/dataTypeUtil/typeRelations.h>

#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/internalClients.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <memory>
#include <random>
#include <utility>
#include <vector>

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(ExtremeValue, IsANumberWhereThereIsOne)
{
    fxpScalarOversized one, two, notANumber;
    one.FltPt = 1.0;
    two.FltPt = 2.0;
    notANumber.FltPt = kNaN;
    for (fxpDataTypeProp const& type : {kDoubleType, kSingleType, kHalfType, scaledDouble(s(16))}) {
        // The columns are the two arguments, then the expected maximum and minimum. With one NaN
        // both functions return the other argument, whichever side the NaN stands on, so the last
        // two rows expect 1.0 throughout.
        for (auto const& [first, second, larger, smaller] : {std::array{one, two, two, one},
                                                             {two, one, two, one},
                                                             {notANumber, one, one, one},
                                                             {one, notANumber, one, one}}) {
            EXPECT_EQ(fxp_FAT_ValueMaxSameDT(first, second, &type).FltPt, larger.FltPt);
            EXPECT_EQ(fxp_FAT_ValueMinSameDT(first, second, &type).FltPt, smaller.FltPt);
        }
        // NaN compares unequal to itself, so this case needs isnan where the others use EXPECT_EQ.
        EXPECT_TRUE(std::isnan(fxp_FAT_ValueMaxSameDT(notANumber, notANumber, &type).FltPt));
    }

    // The same two bytes swap their order with the signedness of the type: they are 127 and 128
    // unsigned, but 127 and -128 signed.
    const fxpScalarOversized low = {{0x7f}}, high = {{0x80}};
    constexpr fxpDataTypeProp s8 = makeFixedPoint(true, 8), u8 = makeFixedPoint(false, 8);
    EXPECT_EQ(fxp_FAT_ValueMaxSameDT(low, high, &u8).FixPt[0], 0x80);
    EXPECT_EQ(fxp_FAT_ValueMaxSameDT(low, high, &s8).FixPt[0], 0x7f);
    EXPECT_EQ(fxp_FAT_ValueMinSameDT(low, high, &u8).FixPt[0], 0x7f);
    EXPECT_EQ(fxp_FAT_ValueMinSameDT(low, high, &s8).FixPt[0], 0x80);
}

TEST(PositiveRange, ComparesTheLargestValues)
{
    constexpr fxpDataTypeProp u16 = makeFixedPoint(false, 16);
    // Expected is 1 if the first type has the higher maximum, -1 if the second has, and 0 for a
    // tie; the minimum plays no part. With slope 1.5 an unsigned byte ends at 255 * 1.5 = 382.5,
    // between the 255 + 127 = 382 and the 255 + 128 = 383 of its two rivals. The 128-bit row
    // compares 2^128 - 1 with 2^128 - 2, which both round to 2^128 in a double.
    constexpr struct {
        fxpDataTypeProp first, second;
        int expected;
    } kCases[] = {
        {u16, u16, 0},
        {makeFixedPoint(true, 16), u16, -1},
        {makeFixedPoint(true, 17), u16, 0},
        {makeFixedPoint(false, 8, 8), u16, -1},                         // 65280 and 65535
        {makeFixedPoint(false, 128), makeFixedPoint(false, 127, 1), 1}, // alike as doubles
        {makeFixedPoint(false, 8, 0, 1.5), makeFixedPoint(false, 8, 0, 1.0, 127.0), 1},
        {makeFixedPoint(false, 8, 0, 1.5), makeFixedPoint(false, 8, 0, 1.0, 128.0), -1},
        {kBooleanType, makeFixedPoint(false, 1), 0},
        {kSingleType, kHalfType, 1},
        {kHalfType, u16, -1}, // 65504 and 65535
        {kDoubleType, kSingleType, 1},
        {kDoubleType, makeFixedPoint(false, 16, 1000), 1},
        {kDoubleType, scaledDouble(s(16)), 0},
    };
    for (const auto& [first, second, expected] : kCases) {
        // Swapping the arguments must flip the sign, and a tie must stay 0.
        EXPECT_EQ(fxpGreaterPositiveRangeDtp(&first, &second), expected) << textOf(first) << ", " << textOf(second);
        EXPECT_EQ(fxpGreaterPositiveRangeDtp(&second, &first), -expected) << textOf(second) << ", " << textOf(first);
    }
}

TEST(PositiveRange, FindsTheTypesOfIds)
{
    TSTypeSys::DataTypeTable table;
    auto type = std::make_unique<TSTypeSys::DataType>("flts8", DataTypeKind::FixedPoint);
    type->fProperties = scaledDouble(s(8));
    type->setIsValidFixptType(true);
    const int scaled = table.registerDataType(std::move(type));
    constexpr int kInt16 = 4, kUint16 = 5, kUnknown = 1000;
    // The access object points at the local table, so the table has to be declared before it and
    // live longer.
    _tsDataTypeAccess_tag access{&table};
    fxpBlockProperties block;
    fxpBlockProp_SetDtaPath(&block, &access);

    EXPECT_EQ(fxpGreaterPositiveRange(&block, kInt16, kUint16), -1);
    // As a floating-point type the scaled double outranks int16. When the scaled double is
    // ignored, its 8-bit scaling counts, and 127 is below 32767, so the answer turns to -1.
    EXPECT_EQ(fxpGreaterPositiveRange(&block, scaled, kInt16), 1);
    EXPECT_EQ(fxpGreaterPositiveRangeIgnoreScaledDouble(&block, scaled, kInt16), -1);
    // An id without a type and a null block both yield 0, the same answer as a tie.
    EXPECT_EQ(fxpGreaterPositiveRange(&block, kUnknown, kInt16), 0);
    EXPECT_EQ(fxpGreaterPositiveRangeIgnoreScaledDouble(nullptr, kInt16, scaled), 0);
}

TEST(Superset, KnowsWhatFloatingTypesHold)
{
    // The rows sit on both sides of a limit. Double has 53 significant bits and a smallest step of
    // 2^-1074, and (2^53 - 1) * 2^971 is its largest value, so one more bit or exponent step turns
    // the answer. A slope of 1.5 multiplies the stored integer by 3, which makes 53 bits out of 51
    // but 54 out of 52. The relation is stricter than a comparison of values: single does not
    // count as a superset of half.
    constexpr struct {
        fxpDataTypeProp first, second;
        bool expected;
    } kCases[] = {
        {kDoubleType, makeFixedPoint(true, 54), true},
        {kDoubleType, makeFixedPoint(true, 64), false},
        {kDoubleType, makeFixedPoint(false, 53, -1074), true},
        {kDoubleType, makeFixedPoint(false, 53, -1075), false},
        {kDoubleType, makeFixedPoint(false, 53, 971), true},
        {kDoubleType, makeFixedPoint(false, 53, 972), false},
        {kDoubleType, makeFixedPoint(false, 51, 0, 1.5), true},
        {kDoubleType, makeFixedPoint(false, 52, 0, 1.5), false}, // the slope takes two bits
        {kSingleType, makeFixedPoint(true, 25), true},
        {kSingleType, makeFixedPoint(true, 26), false},
        {kSingleType, makeFixedPoint(false, 24), true},
        {kSingleType, makeFixedPoint(false, 25), false},
        {kSingleType, makeFixedPoint(false, 8, -150), false},
        {kSingleType, makeFixedPoint(false, 8, 121), false},
        {kSingleType, kHalfType, false},
        {kDoubleType, kBooleanType, true},
        {kSingleType, kBooleanType, true},
        {kHalfType, kBooleanType, true},
        {kHalfType, kHalfType, true},
        {kHalfType, makeFixedPoint(false, 1), false},
        {kDoubleType, kSingleType, true},
        {scaledDouble(s(8)), kDoubleType, true},
        {scaledDouble(s(8, -4)), kDoubleType, false},
        {makeFixedPoint(true, 128), kHalfType, false},
        {makeFixedPoint(true, 128), scaledDouble(s(8)), false},
    };
    for (const auto& [first, second, expected] : kCases)
        EXPECT_EQ(fxpDataTypeSupersetsDataType(&first, &second), expected) << textOf(first) << ", " << textOf(second);
}

/// In ascending order.
std::vector<double> allValues(fxpDataTypeProp const& aType)
{
    // A signed type of 3 bits has a count of 8 and a lowest of -4, giving -4 to 3; unsigned it
    // gives 0 to 7. The shift of an int limits this helper to short word lengths.
    const int count = 1 << aType.wordLength, lowest = isSigned(aType) ? -count / 2 : 0;
    std::vector<double> values;
    for (int stored = lowest; stored < lowest + count; ++stored)
        values.push_back(std::ldexp(stored * aType.slopeAdjustmentFactor, aType.fixedExponent) + aType.bias);
    return values;
}

TEST(Superset, HoldsEveryValueOfASmallType)
{
    // The loops below add 2 * 6 * 5 * 4 = 240 types to the boolean, and comparing each with each
    // makes 241 * 241 = 58081 pairs.
    std::vector<std::pair<fxpDataTypeProp, std::vector<double>>> types;
    const auto add = [&](fxpDataTypeProp const& aType) { types.emplace_back(aType, allValues(aType)); };
    add(kBooleanType);
    for (const int isSigned : {0, 1})
        for (const int length : {1, 2, 3, 7, 8, 9})
            for (const int exponent : {-1, 0, 2})
                for (const double bias : {0.0, 1.0, -4.0, 128.0, 0.25}) {
                    add(makeFixedPoint(isSigned != 0, length, exponent, 1.0, bias));
                    if (exponent == 0) add(makeFixedPoint(isSigned != 0, length, exponent, 1.5, bias));
                }

    for (auto const& [first, held] : types)
        for (auto const& [second, values] : types) {
            const bool answer = fxpDataTypeSupersetsDataType(&first, &second);
            // The includes algorithm needs both lists sorted, which is why the values are produced
            // in ascending order.
            const bool holdsAll = std::ranges::includes(held, values);
            // Across two slopes or two biases, and for a shifted single bit, the answer may be a cautious "no".
            const bool isExact =
                first.slopeAdjustmentFactor == second.slopeAdjustmentFactor &&
                (first.bias == second.bias || (first.slopeAdjustmentFactor == 1.0 && second.wordLength > 1 &&
                                               (first.bias == 0.0 || second.bias == 0.0)));
            // A wrong "yes" fails for any pair. A wrong "no" is tolerated only where isExact is
            // false.
            EXPECT_TRUE(answer == holdsAll || (!answer && !isExact)) << textOf(first) << " over " << textOf(second);
        }
}

TEST(SmallestType, HoldsTheValueInTheFewestBits)
{
    const auto expectType = [](double aValue, fxpDataTypeProp const& aExpected) {
        // The mode is an input, so it is taken from the expectation. The other fields start with
        // unrelated values, which shows that the function overwrites them.
        fxpDataTypeProp type = makeType(aExpected.mode, true, 16, 3, 1.5, 7.0);
        EXPECT_EQ(fxpGetSmallestDTFromRwvDbl(aValue, &type), nullptr);
        EXPECT_EQ(textOf(type), textOf(aExpected)) << aValue;
    };
    // 5 is 101 in binary and needs three bits. -0.75 is -3 * 2^-2, and -3 needs three signed bits,
    // whereas -4 is -2 * 2^1 and gets by with two.
    expectType(5.0, makeFixedPoint(false, 3));
    expectType(-0.75, makeFixedPoint(true, 3, -2));
    expectType(-4.0, makeFixedPoint(true, 2, 1)); // the smallest value of its type
    expectType(0.0, makeFixedPoint(false, 1));
    expectType(0x1p-1074, makeFixedPoint(false, 1, -1074));
    // A scaled double rounds nothing, whatever its length.
    expectType(5.0, scaledDouble(u(1, 2)));
    expectType(-5.0, scaledDouble(s(2, 2)));

    std::mt19937_64 random(8);
    for (int round = 0; round < 20000; ++round) {
        // The shift leaves between 1 and 53 bits, so the number converts to double without
        // rounding. Setting the last bit makes it odd, so no factor of two can move into the
        // exponent and its bit width is the smallest length.
        const std::int64_t odd = std::int64_t(random() >> (11 + random() % 53)) | 1;
        const int exponent = int(random() % 2000) - 1070;
        const double value = std::ldexp(double(odd), exponent);
        const int length = std::bit_width(std::uint64_t(odd));
        if (std::isinf(value)) continue;
        expectType(value, makeFixedPoint(false, length, exponent));
        // A negative number needs one bit more for the sign, except for a power of two: -1 * 2^e
        // equals -2 * 2^(e-1), and -2 is the lowest value of two signed bits.
        expectType(-value,
                   odd == 1 ? makeFixedPoint(true, 2, exponent - 1) : makeFixedPoint(true, length + 1, exponent));
    }
}

TEST(TypeName, IsWrittenWithItsEnd)
{
    constexpr fxpDataTypeProp type = makeFixedPoint(true, 16, -4);
    // The buffer starts full of other characters, so the comparison fails unless a terminator is
    // written right after the ten characters of the name.
    char buffer[] = "################";
    EXPECT_EQ(fxpDataTypeNameCreate(nullptr, buffer, &type), 0);
    EXPECT_STREQ(buffer, "sfix16_En4");
}

} // namespace
