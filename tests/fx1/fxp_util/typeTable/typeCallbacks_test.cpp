/*
 * Checks the callbacks with which a type table converts and compares elements of fixed-point
 * types. A fixture fills a table with a type of quarters, a foreign type of tenths that has its
 * own callback, and a type without one; block and access handle lead to that same table. The tests
 * convert through the table or call the callbacks directly on arrays, with and without options,
 * with ids that have no usable type, with elements that fail, and with invalid types. Result
 * buffers are filled with a pattern first, so that untouched bytes can be told from results.
 */
#include <ktvarnex/fx1/fxp_util/typeTable/typeCallbacks.h>

#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktplatform/typeTable.h>
#include <ktvarnex/client/internalClients.h>
#include <ktvarnex/fx1/fxp_util/typeTable/typeRegistration.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <limits>
#include <string>
#include <vector>

using namespace TSTypeSys;

namespace {

/// The callback of a foreign type, a 32-bit integer that counts tenths. It converts only to and from double, fails for
/// the value 13 and throws for 14.
int convertTenths(_tsDataTypeAccess_tag*, char const*, int aDestinationId, int aSourceId, int, void const* aSource,
                  void const*, void* aDestination)
{
    // Values go through memcpy because a void pointer promises neither a type nor an alignment.
    std::int32_t tenths;
    double value;
    if (aDestinationId == 0) {
        std::memcpy(&tenths, aSource, sizeof tenths);
        value = tenths / 10.0;
        std::memcpy(aDestination, &value, sizeof value);
    } else {
        std::memcpy(&value, aSource, sizeof value);
        tenths = int(value * 10);
        std::memcpy(aDestination, &tenths, sizeof tenths);
    }
    // Comes after the copy, so the destination is already written when 14 throws or 13 fails; a
    // changed destination is no sign of success.
    if (tenths == 14) throw foundation::core::except::Exception(resource_core::BaseMsgID("Host:enum", "Unlucky"));
    return tenths != 13 && (aSourceId == 0 || aDestinationId == 0);
}

struct TypeCallbacks : testing::Test {
    TypeCallbacks()
    {
        // Has to come before add(), which registers through the block and so needs its path to the
        // table.
        fxpBlockProp_SetDtaPath(&block, &access);
        auto type = std::make_unique<DataType>("Tenths", DataTypeKind::Enumeration);
        type->fElementSize = 4;
        // Describes the tenths as a plain 32-bit integer; that one unit is a tenth is known to the
        // callback alone.
        type->fProperties = makeFixedPoint(true, 32);
        type->fConvertBetween = convertTenths;
        tenths = table.registerDataType(std::move(type));
        other = table.registerDataType(std::make_unique<DataType>("Other"));
        quarters = add(makeFixedPoint(true, 12, -2));
    }
    int add(fxpDataTypeProp const& aType)
    {
        int id = kNoDataType;
        EXPECT_EQ(fxpDataTypeRegister(&block, &id, &aType), nullptr);
        return id;
    }

    // access holds the address of table, and block gets that of access, so the three have to live
    // equally long.
    DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    fxpBlockProperties block;
    int tenths, other, quarters;
};

constexpr int kDouble = 0, kInt8 = 2, kInt16 = 4;

} // namespace

TEST_F(TypeCallbacks, ConvertThroughTheTable)
{
    const int alias = table.registerAlias("Speed", quarters);
    const int biased = add(makeFixedPoint(false, 8, 0, 1.5, 100.0));
    // 1000 would be 4000 quarters and saturates at 2047. 6 quarters are 1.5 and give 2, while -6
    // give -1, so a half rounds up. In biased, 2 means 2 * 1.5 + 100 = 103, which is 412 quarters.
    // 26 tenths are 10.4 quarters and give 10.
    struct {
        int destination, source;
        std::int64_t in, out; ///< as they are stored
    } const cases[] = {
        {quarters, kInt8, -5, -20},       {quarters, kInt16, 1000, 2047}, // saturates
        {kInt8, quarters, 6, 2},                                          // 1.5
        {kInt8, alias, -6, -1},           {alias, biased, 2, 412},        // 103
        {biased, alias, 412, 2},          {tenths, quarters, 10, 25},     // 2.5
        {quarters, tenths, 26, 10},                                       // 2.6
        {quarters, tenths, -9999, -2048},
    };
    for (auto const& [destination, source, in, out] : cases) {
        SCOPED_TRACE(std::to_string(source) + " to " + std::to_string(destination) + ": " + std::to_string(in));
        const int size = table.getDataTypeAliasedThruTo(destination)->fElementSize;
        // Both start from the same pattern and take on just the element's bytes, so comparing all
        // eight also shows a write beyond the element.
        std::int64_t expected = 0x5555555555555555, found = expected;
        std::memcpy(&expected, &out, size);
        // The table can go through the source's or the destination's callback. When the
        // destination is int8 or tenths, the source is a fixed-point type, and otherwise the
        // destination is one, so the callback under test is chosen in each case.
        const bool ownerIsSource = destination == tenths || destination == kInt8;
        if (ownerIsSource)
            EXPECT_TRUE(table.convertToUsingSrcId(&access, destination, source, &in, &found));
        else
            EXPECT_TRUE(table.convertToUsingDstId(&access, destination, source, &in, &found));
        EXPECT_EQ(found, expected);
    }
}

TEST_F(TypeCallbacks, ReadTheModesFromTheirOptions)
{
    // The callback finds the modes by position: after an eight-byte tag and six ints, they are at
    // bytes 32 and 36 where an int has four bytes.
    struct Options {
        char tag[8];
        int unused[6];
        int rounding, overflow;
    };
    const Options floorAndWrap = {"fixptv0", {}, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP};
    const Options otherVersion = {"fixptv1", {}, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP};
    // 7 quarters are 1.75, which is 2 to the nearest and 1 when floored. 602 quarters are 150.5,
    // which saturates at 127; floored to 150 and wrapped, it is 150 - 256 = -106. The tenths 17
    // and 1505 lead to the same results. An unknown tag counts as no options at all, so its modes
    // have no effect.
    struct {
        Options const* options;
        std::array<std::int8_t, 2> expected;
    } const cases[] = {{nullptr, {2, 127}}, {&floorAndWrap, {1, -106}}, {&otherVersion, {2, 127}}};
    for (auto const& [options, expected] : cases) {
        SCOPED_TRACE(options == nullptr ? "none" : options->tag);
        const std::int16_t inQuarters[] = {7, 602};
        const std::int32_t inTenths[] = {17, 1505};
        std::array<std::int8_t, 2> found = {};
        EXPECT_EQ(FixPt_DtConvertBetween(&access, "", kInt8, quarters, 2, inQuarters, options, found.data()), 1);
        EXPECT_EQ(found, expected);
        found = {};
        EXPECT_EQ(FixPt_DtConvertBetween(&access, "", kInt8, tenths, 2, inTenths, options, found.data()), 1);
        EXPECT_EQ(found, expected);
    }
}

TEST_F(TypeCallbacks, FailWithoutATypeOrAtTheElementThatFails)
{
    // 13 makes the foreign callback fail and 14 makes it throw; both end in the answer 0. Elements
    // before that keep their results, as 20 and 30 tenths become 2 and 3, and the rest stays at
    // 55. With a count of 2 the 14 isn't reached, so the answer is 1.
    const std::int32_t unlucky[] = {20, 13, 30}, throwing[] = {20, 30, 14};
    struct {
        int destination, source, count;
        void const* in;
        // A count of 0 or below succeeds without writing, but not for a refused pair: tenths into
        // tenths answers 0 even with nothing to convert.
        int answer;
        std::array<std::int8_t, 4> expected;
    } const cases[] = {
        {kInt8, tenths, 3, unlucky, 0, {2, 55, 55, 55}},
        {kInt8, tenths, 3, throwing, 0, {2, 3, 55, 55}},
        {kInt8, tenths, 2, throwing, 1, {2, 3, 55, 55}},
        {kInt8, tenths, 0, unlucky, 1, {55, 55, 55, 55}},
        {kInt8, quarters, -1, unlucky, 1, {55, 55, 55, 55}},
        {kInt8, kNoDataType, 1, unlucky, 0, {55, 55, 55, 55}},
        {kInt8, 1000, 1, unlucky, 0, {55, 55, 55, 55}},
        {kNoDataType, kInt8, 1, unlucky, 0, {55, 55, 55, 55}},
        {1000, quarters, 1, unlucky, 0, {55, 55, 55, 55}},
        {other, quarters, 1, unlucky, 0, {55, 55, 55, 55}}, // has no callback
        {kInt8, other, 1, unlucky, 0, {55, 55, 55, 55}},
        {tenths, tenths, 0, unlucky, 0, {55, 55, 55, 55}},
    };
    for (auto const& [destination, source, count, in, answer, expected] : cases) {
        SCOPED_TRACE(std::to_string(source) + " to " + std::to_string(destination) + ": " + std::to_string(count));
        std::array<std::int8_t, 4> found = {55, 55, 55, 55};
        EXPECT_EQ(FixPt_DtConvertBetween(&access, "", destination, source, count, in, nullptr, found.data()), answer);
        EXPECT_EQ(found, expected);
    }
}

// A client that ignores all errors can register invalid types. Converting them must still stay within the buffers.
TEST_F(TypeCallbacks, StayWithinTheElementsOfOddTypes)
{
    constexpr double kInf = std::numeric_limits<double>::infinity();
    // No double can scale by such an exponent: 2^5000 overflows to infinity and 2^-5000 becomes 0.
    constexpr int kFar = 5000;
    std::vector<int> ids = {kDouble, kInt8};
    for (fxpDataTypeProp const& type : {
             makeFixedPoint(true, 1),
             makeFixedPoint(true, 128, 0, 1.5, 7.0),
             makeFixedPoint(false, 127, -2000),
             makeFixedPoint(true, 64, 0, 1.0, kInf),
             makeFixedPoint(false, 9, 0, 1.0, std::numeric_limits<double>::quiet_NaN()),
             makeFixedPoint(true, 40, kFar),
             makeFixedPoint(true, 40, -kFar),
             makeType(FXP_MODE_SCALED_DOUBLE, true, 1000, 0, 1.25),
             makeType(FXP_MODE_BOOLEAN, false, 0),
             makeType(FXP_MODE_BOOLEAN, true, 100),
             makeType(FXP_MODE_HALF, true, 33),
             makeType(fxpModeDataType(7), true, 100),
         })
        ids.push_back(add(type));

    // Each type appears on both sides and also meets itself, so an odd type is both read and
    // written.
    for (const int source : ids)
        for (const int destination : ids) {
            ASSERT_NE(source, kNoDataType);
            constexpr int kCount = 3;
            constexpr char kGuard = 0x55;
            std::vector<char> in(kCount * table.getDataTypeAliasedThruTo(source)->fElementSize, 0x7B);
            // The size comes from the table's own element size, plus one guard byte that a
            // conversion writing too far would change. The values aren't compared, as an invalid
            // type has no right result.
            std::vector<char> out(kCount * table.getDataTypeAliasedThruTo(destination)->fElementSize + 1, kGuard);
            EXPECT_EQ(FixPt_DtConvertBetween(&access, "", destination, source, kCount, in.data(), nullptr, out.data()),
                      1);
            EXPECT_EQ(out.back(), kGuard) << source << " to " << destination;
        }
}

TEST_F(TypeCallbacks, CompareValues)
{
    // The results are "greater than the second value", then "greater than zero"; 9 marks a byte that was not written.
    const auto compare = [&](int aId, auto const& aFirst, auto const& aSecond) {
        // The length is taken from the array's type, since a reference parameter can't be used in
        // a constant expression.
        constexpr std::size_t kCount = std::size(std::remove_cvref_t<decltype(aFirst)>{});
        // The extra byte has to stay 9, so each expected group of digits ends in 9.
        std::array<std::uint8_t, kCount + 1> greater, positive;
        greater.fill(9);
        positive.fill(9);
        EXPECT_EQ(fxpDtGreaterThan(&access, "", aId, kCount, &aFirst, &aSecond, nullptr, greater.data()), 1);
        EXPECT_EQ(fxpDtGreaterThanZero(&access, "", aId, kCount, &aFirst, positive.data()), 1);
        std::string answers;
        for (const int answer : greater) answers += std::to_string(answer);
        answers += ' ';
        for (const int answer : positive) answers += std::to_string(answer);
        return answers;
    };
    // The last two pairs set the lowest and the highest 12-bit value against each other. Their
    // difference, -4095 or 4095, would not fit into 12 bits, so a comparison by subtracting in
    // that length would go wrong.
    const std::array<std::int16_t, 5> first = {5, -5, 0, -2048, 2047}, second = {4, -4, 0, 2047, -2048};
    EXPECT_EQ(compare(quarters, first, second), "100019 100019");
    EXPECT_EQ(compare(table.registerAlias("Speed", quarters), first, second), "100019 100019");

    // With a bias of -3 the stored 2, 3 and 4 mean -1, 0 and 1; judged by the stored integers
    // alone, each would be positive.
    const std::array<std::uint8_t, 3> low = {2, 3, 4}, high = {1, 3, 5}; // 3 is zero
    EXPECT_EQ(compare(add(makeFixedPoint(false, 8, 0, 1.0, -3.0)), low, high), "1009 0019");

    // As doubles these values would equal each other and zero.
    constexpr Int128 kTop = Int128{1} << 98;
    // 2^98 with an exponent of -1200 is 2^-1102, below the smallest double, 2^-1074. The
    // neighbours also differ in the last of 99 bits, where a double has 53, so the integers
    // themselves must be compared.
    const std::array<Int128, 2> wide = {kTop + 1, -kTop}, near = {kTop, 1 - kTop};
    EXPECT_EQ(compare(add(makeFixedPoint(true, 100, -1200)), wide, near), "109 109");

    constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
    // A comparison with NaN is false whichever side it is on, and -0.0 is greater neither than 0.0
    // nor than zero. The elements are doubles, although the scaled double has a word length of 16.
    const std::array<double, 5> numbers = {kNaN, 1.0, -0.0, 0.5, -1.0}, others = {1.0, kNaN, 0.0, 0.25, kNaN};
    EXPECT_EQ(compare(add(makeType(FXP_MODE_SCALED_DOUBLE, true, 16)), numbers, others), "000109 010109");

    // Comparing is refused for a built-in integer, for foreign types and for ids without a type:
    // the answer is 0 and the result byte stays as it was.
    for (const int id : {kInt16, tenths, other, kNoDataType, 1000}) {
        std::uint8_t result = 9;
        EXPECT_EQ(fxpDtGreaterThan(&access, "", id, 1, &first, &second, nullptr, &result), 0) << id;
        EXPECT_EQ(fxpDtGreaterThanZero(&access, "", id, 1, &first, &result), 0) << id;
        EXPECT_EQ(result, 9);
    }
}
