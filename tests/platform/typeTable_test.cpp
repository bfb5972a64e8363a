/*
 * Checks the table that gives each data type name an ID and a lasting record. The built-in types
 * hold IDs 0 to 8, and further types and aliases are added behind them, also from several threads
 * at once. Aliases lead to the record of the type they stand for, and conversions go through a
 * callback that a type may bring along. Since the name is the key, the last tests check that names
 * are readable and differ exactly where types do.
 */
#include <ktplatform/typeTable.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <boost/regex.hpp>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <thread>
#include <vector>

using namespace TSTypeSys;

namespace {

// Registers a type whose element size serves as a mark, so a test can tell which of several
// registrations under one name was kept.
int add(DataTypeTable& aTable, std::string const& aName, int aElementSize = 0)
{
    auto type = std::make_unique<DataType>(aName, DataTypeKind::FixedPoint);
    type->fElementSize = aElementSize;
    return aTable.registerDataType(std::move(type));
}

} // namespace

TEST(TypeTable, KnowsTheBuiltinTypes)
{
    // The order matters: a row's position is the ID that its type must have.
    struct {
        char const* name;
        int elementSize;
        fxpDataTypeProp record;
    } const expected[] = {
        {"double", 8, kDoubleType},
        {"single", 4, kSingleType},
        {"int8", 1, makeFixedPoint(true, 8)},
        {"uint8", 1, makeFixedPoint(false, 8)},
        {"int16", 2, makeFixedPoint(true, 16)},
        {"uint16", 2, makeFixedPoint(false, 16)},
        {"int32", 4, makeFixedPoint(true, 32)},
        {"uint32", 4, makeFixedPoint(false, 32)},
        {"boolean", 1, kBooleanType},
    };
    DataTypeTable const table;
    for (int id = 0; id < 9; ++id) {
        auto const& [name, elementSize, record] = expected[id];
        EXPECT_TRUE(sameType(*DataTypeTable::getBuiltinDataTypeProperties(id), record)) << name;
        EXPECT_EQ(table.getDataTypeId(name), id);
        // The name generated from the record must be the registered one, or a lookup by generated
        // name would miss the built-in type.
        EXPECT_EQ(table.getDataTypeId(fxpDataTypeToIdentifierString(&record)), id);

        DataType const* type = table.getDataTypeAliasedThruTo(id);
        EXPECT_EQ(type->getId(), id);
        EXPECT_EQ(type->fElementSize, elementSize) << name;
        EXPECT_TRUE(sameType(type->fProperties, record)) << name;
    }
    // -10 is what a failed name lookup returns, and 9 is the first ID after the built-in types.
    // Passing either on must give null, not a record.
    for (int id : {-10, -1, 9}) {
        EXPECT_EQ(DataTypeTable::getBuiltinDataTypeProperties(id), nullptr) << id;
        EXPECT_EQ(table.getDataTypeAliasedThruTo(id), nullptr) << id;
    }
}

TEST(TypeTable, KeepsTheFirstTypeOfANameAndFollowsAliases)
{
    DataTypeTable table;
    EXPECT_EQ(table.getDataTypeId("sfix12"), -10);
    int const id = add(table, "sfix12", 2);
    EXPECT_EQ(id, 9);
    DataType const* type = table.getDataTypeAliasedThruTo(id);

    // A second registration returns the existing ID and drops the new type, for built-in names
    // too: int16 stays 4.
    EXPECT_EQ(add(table, "sfix12", 77), id);
    EXPECT_EQ(add(table, "int16", 77), 4);

    // An alias has an ID of its own, and Velocity reaches sfix12 by way of Speed. An alias for an
    // unknown ID is refused and leaves no name behind.
    int const alias = table.registerAlias("Speed", id);
    int const second = table.registerAlias("Velocity", alias);
    EXPECT_EQ(table.getDataTypeId("Velocity"), second);
    EXPECT_EQ(std::set({id, alias, second}).size(), 3u);
    EXPECT_EQ(table.getDataTypeAliasedThruTo(second)->getId(), id);
    EXPECT_EQ(table.registerAlias("Nothing", 1000), -10);
    EXPECT_EQ(table.getDataTypeId("Nothing"), -10);

    // Records and ground values are handed out by address.
    for (int i = 0; i < 1000; ++i) add(table, "ufix" + std::to_string(i));
    // `type` was fetched before a thousand more types came in. The same address shows that growth
    // moves no record, and size 2 that the attempt with 77 changed nothing.
    EXPECT_EQ(table.getDataTypeAliasedThruTo(second), type);
    EXPECT_EQ(type->fElementSize, 2);
}

TEST(TypeTable, GivesThreadsThatRaceForANameTheSameFinishedType)
{
    constexpr int kTypes = 300;
    DataTypeTable table;
    std::array<std::array<int, kTypes>, 4> ids;
    {
        // The jthreads join when this block ends, so `ids` is complete before it is compared.
        std::array<std::jthread, ids.size()> threads;
        for (std::size_t thread = 0; thread < threads.size(); ++thread)
            threads[thread] = std::jthread([&, thread] {
                for (int i = 0; i < kTypes; ++i) {
                    std::string const name = "sfix" + std::to_string(i);
                    int id = table.getDataTypeId(name);
                    // Another thread may register the name between the lookup and this call. The
                    // loser then has to get the winner's ID, not a second one.
                    if (id == kNoDataType) id = add(table, name, i);
                    // The size was set before registration, so any other value means that a thread
                    // saw an unfinished or a wrong record; -1 then makes the comparisons below
                    // fail.
                    ids[thread][i] = table.getDataTypeAliasedThruTo(id)->fElementSize == i ? id : -1;
                }
            });
    }
    for (auto const& ofThread : ids) EXPECT_EQ(ofThread, ids[0]);
    // Agreement between threads isn't enough: 300 names need 300 different IDs, the lowest being
    // the first free one, 9.
    EXPECT_EQ(std::set<int>(ids[0].begin(), ids[0].end()).size(), std::size_t(kTypes));
    EXPECT_EQ(*std::min_element(ids[0].begin(), ids[0].end()), 9);
}

// A foreign type whose elements are characters: 'a' stands for 0, 'b' for 1 …
TEST(TypeTable, ConvertsAnElementWithTheForeignTypesCallback)
{
    DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    auto letters = std::make_unique<DataType>("Letter");
    letters->fConvertBetween = [](_tsDataTypeAccess_tag* aAccess, char const*, int aDestinationId, int aSourceId,
                                  int aCount, void const* aSource, void const*, void* aDestination) {
        // The type's ID is known only after registration, so the callback looks it up by name
        // through the access object.
        int const own = aAccess->fTable->getDataTypeId("Letter");
        if (aCount != 1) return 0;
        if (aSourceId == own && aDestinationId == 0)
            *static_cast<double*>(aDestination) = *static_cast<char const*>(aSource) - 'a';
        else if (aSourceId == 0 && aDestinationId == own)
            *static_cast<char*>(aDestination) = char('a' + *static_cast<double const*>(aSource));
        else
            return 0;
        return 1;
    };
    int const id = table.registerDataType(std::move(letters));

    char letter = 'd';
    double number = 0.0;
    // The destination ID comes before the source ID. Here the source type's callback does the
    // work: 'd' - 'a' gives 3.
    EXPECT_TRUE(table.convertToUsingSrcId(&access, 0, id, &letter, &number));
    EXPECT_EQ(number, 3.0);
    number = 4.0;
    // Now the callback belongs to the destination type, and 4 gives 'e'.
    EXPECT_TRUE(table.convertToUsingDstId(&access, id, 0, &number, &letter));
    EXPECT_EQ(letter, 'e');

    EXPECT_FALSE(table.convertToUsingSrcId(&access, 1, id, &letter, &number)) << "the callback refuses";
    // The IDs are swapped, so the source is double. The callback of Letter isn't tried in its
    // place, though it could convert this pair.
    EXPECT_FALSE(table.convertToUsingSrcId(&access, id, 0, &number, &letter)) << "double has no callback";
    EXPECT_FALSE(table.convertToUsingDstId(&access, 1000, 0, &number, &letter)) << "no such type";
}

TEST(TypeTable, NamesTypesReadably)
{
    // In names a negative sign becomes n and the decimal point p: -0.25 is written Bn0p25. E
    // stands for the exponent, F for the slope factor and B for the bias; parts without effect are
    // left out, so a bias of -0 still gives int8.
    struct {
        fxpDataTypeProp type;
        char const* expected;
    } const cases[] = {
        {makeFixedPoint(true, 16, -4), "sfix16_En4"},
        {makeFixedPoint(false, 128, 3), "ufix128_E3"},
        {makeFixedPoint(true, 64), "sfix64"},
        {makeFixedPoint(false, 8, 0, 1.5, -0.25), "ufix8_F1p5_Bn0p25"},
        {makeFixedPoint(true, 8, 0, 1.0, 1e30), "sfix8_B1e30"},
        {makeFixedPoint(true, 8, 0, 1.0, -0.0), "int8"},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -4), "flts16_En4"},
        {kHalfType, "half"},
    };
    for (auto const& [type, expected] : cases) EXPECT_EQ(fxpDataTypeToIdentifierString(&type), expected);
}

// The name is the key of registration: two types under one name would share a record.
TEST(TypeTable, NamesDifferExactlyWhereTypesDo)
{
    std::vector<fxpDataTypeProp> types;
    for (auto const& base : {kDoubleType, kSingleType, kHalfType, kBooleanType, makeFixedPoint(true, 16),
                             makeFixedPoint(false, 8, -11, 1.1, 1e-15), makeType(FXP_MODE_SCALED_DOUBLE, true, 16)}) {
        // Nine copies of each base: the first stays as it is and the other eight get one changed
        // field each. The pointer is taken anew in every round because the insertion may move the
        // vector's elements.
        types.insert(types.end(), 9, base);
        fxpDataTypeProp* changed = &types.back() - 7;
        changed[0].dtoMode = FXP_DTO_EXEMPT;
        changed[1].mode = fxpModeDataType(base.mode + 1);
        changed[2].isSigned = 1 - base.isSigned;
        changed[3].wordLength += 1;
        changed[4].exponentBits += 1;
        // No integer e equals -e - 1, so this changes every exponent, zero included: 0 becomes -1
        // and -11 becomes 10.
        changed[5].fixedExponent = -base.fixedExponent - 1;
        // The smallest possible step in slope and bias: a name that rounded its digits would make
        // two different types look alike.
        changed[6].slopeAdjustmentFactor = std::nextafter(base.slopeAdjustmentFactor, 2.0);
        changed[7].bias = std::nextafter(base.bias, -1.0);
    }

    // The name must be valid between the quotes of fixdt('…').
    boost::regex const quotable("double|single|half|boolean|u?int(8|16|32)|([su]fix|flt[su])[0-9][_0-9npeEFSB]*");
    // Each pair is checked in both directions: equal types must share a name and different types
    // must not. Not every change makes a new type, so sameType decides which is expected.
    for (auto const& first : types) {
        std::string const name = fxpDataTypeToIdentifierString(&first);
        EXPECT_TRUE(boost::regex_match(name, quotable)) << name;
        for (auto const& second : types)
            EXPECT_EQ(name == fxpDataTypeToIdentifierString(&second), sameType(first, second)) << name;
    }
}
