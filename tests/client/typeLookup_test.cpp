#include "client/typeLookup.h"

#include "client/internalClients.h"
#include "platform/diagnostic.h"
#include "platform/typeTable.h"
#include "type_basic/dataType.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

using namespace TSTypeSys;

TEST(TypeLookup, KnowsBuiltinRegisteredAndEnumeratedTypes)
{
    DataTypeTable table;
    const auto add = [&](char const* aName, DataTypeKind aKind, int aWordLength, bool aIsValid) {
        auto type = std::make_unique<DataType>(aName, aKind);
        type->fProperties = makeFixedPoint(true, aWordLength);
        type->setIsValidFixptType(aIsValid);
        return table.registerDataType(std::move(type));
    };
    const int fixed = add("sfix12", DataTypeKind::FixedPoint, 12, true);
    const int color = add("Color", DataTypeKind::Enumeration, 32, false);
    const int bus = add("Bus", DataTypeKind::Other, 7, false);

    _tsDataTypeAccess_tag access{&table};
    fxpBlockProperties block, withoutTable;
    fxpBlockProp_SetDtaPath(&block, &access);
    fxpBlockProp_SetInternalCalc(&withoutTable);

    // The word lengths that are found; 0: none.
    struct {
        int id;
        int numeric, numericOrEnum, withoutTable;
        bool isFixPt, isSupported;
    } const cases[] = {
        {4, 16, 16, 16, false, true},
        {8, 1, 1, 1, false, true},
        {table.registerAlias("Short", 4), 16, 16, 0, false, true},
        {fixed, 12, 12, 0, true, true},
        {table.registerAlias("Speed", fixed), 12, 12, 0, true, true},
        {color, 0, 32, 0, false, false},
        {bus, 0, 0, 0, false, false},
        {-10, 0, 0, 0, false, false},
        {1000, 0, 0, 0, false, false},
    };
    const auto wordLength = [](fxpDataTypeProp const* aType) { return aType == nullptr ? 0 : aType->wordLength; };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.id);
        EXPECT_EQ(wordLength(fxpGetDataTypeProperties(&table, row.id)), row.numeric);
        EXPECT_EQ(wordLength(fxpGetDataTypeProperties_NumericOrEnum(&table, row.id)), row.numericOrEnum);
        EXPECT_EQ(wordLength(fxpGetDataTypeProperties_NumericOrEnum(&block, row.id)), row.numericOrEnum);
        EXPECT_EQ(wordLength(fxpGetDataTypeProperties(&withoutTable, row.id)), row.withoutTable);
        EXPECT_EQ(fxpDataTypeIdIsFixPt(&block, row.id), row.isFixPt);
        EXPECT_EQ(fxpDataTypeIdSupported(&block, row.id), row.isSupported);

        // The client hears of what isn't found, and nothing of it is left.
        const DiagnosticRecorder recorder;
        EXPECT_EQ(wordLength(fxpGetDataTypeProperties(&block, row.id)), row.numeric);
        const std::vector<resource_core::BaseMsgID> unsupported = {{"TessarilFixedPoint:util", "Unsupporteddatatype"}};
        EXPECT_EQ(recorder.messages() == unsupported, row.numeric == 0);
        EXPECT_EQ(recorder.living(), 0);
    }
}
