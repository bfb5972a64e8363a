#include <ktvarnex/type_basic/builtinTypes.h>

#include "ownNames.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <iterator>

using namespace TSTypeSys;

// Their order is that of the type table's built-in ids.
TEST(BuiltinTypes, HaveTheirRecordsInOneOrder)
{
    const fxpDataTypeProp records[] = {kDoubleType,
                                       kSingleType,
                                       makeFixedPoint(true, 8),
                                       makeFixedPoint(false, 8),
                                       makeFixedPoint(true, 16),
                                       makeFixedPoint(false, 16),
                                       makeFixedPoint(true, 32),
                                       makeFixedPoint(false, 32),
                                       kBooleanType};
    for (int id = 0; id < int(std::size(records)); ++id)
        EXPECT_TRUE(sameType(*fhpGetBuiltinDataTypeProperties(id), records[id])) << id;
}

namespace {

int add(DataTypeTable& aTable, char const* aName, bool aIsFixedPoint)
{
    auto type = std::make_unique<DataType>(aName);
    type->setIsValidFixptType(aIsFixedPoint);
    return aTable.registerDataType(std::move(type));
}

} // namespace

TEST(BuiltinTypes, TellWhichIdsAreFixedPoint)
{
    DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    int const fixedPoint = add(table, "sfix12", true);
    int const foreign = add(table, "Colour", false);

    struct {
        char const* name;
        int id;
        bool expected;
    } const cases[] = {
        {"fixed point", fixedPoint, true}, {"alias of fixed point", table.registerAlias("Speed", fixedPoint), true},
        {"other type", foreign, false},    {"built-in int16", 4, false},
        {"never registered", 1000, false}, {"no type", -10, false},
    };
    for (auto const& [name, id, expected] : cases) {
        EXPECT_EQ(dtaDataTypeIdIsFixPt(&table, id), expected) << name;
        EXPECT_EQ(dtaDataTypeIdIsFixPt(&access, id), expected) << name << ", through the access";
    }
}
