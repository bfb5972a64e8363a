/*
 * Looks up type ids through a type table and through blocks with and without one, and checks the
 * record that is found. The first test covers the functions that return null for an unsuitable id,
 * which the numeric lookup through a block also reports to the client. The second covers the
 * functions that return a diagnostic to the caller and leave the client alone. Word lengths serve
 * to recognise the records.
 */
#include <ktvarnex/client/typeLookup.h>

#include "client/blockClient.h"
#include "ownNames.h"

#include <ktplatform/diagnostic.h>
#include <ktplatform/typeTable.h>
#include <ktvarnex/client/internalClients.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <string>
#include <vector>

using namespace TSTypeSys;

TEST(TypeLookup, KnowsBuiltinRegisteredAndEnumeratedTypes)
{
    DataTypeTable table;
    const auto add = [&](char const* aName, DataTypeKind aKind, int aWordLength, bool aIsValid) {
        auto type = std::make_unique<DataType>(aName, aKind);
        // Each type gets a record, even the bus with its 7 bits, so a lookup that fails does so
        // because of the kind and not because there is nothing to return.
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
    // This client has no table, so a lookup through the block finds built-in ids such as 4 and 8
    // but no registered type or alias.
    fxpBlockProp_SetInternalCalc(&withoutTable);

    // The columns give the word length of the record that is found, or 0 if none is.
    struct {
        int id;
        int numeric, numericOrEnum, withoutTable;
        // An alias answers like its target: `Speed` is fixed-point because `sfix12` is, while
        // `Short` and the built-in id 4 are supported without being fixed-point.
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

        // An id that is not found is reported to the client, and the diagnostic does not leak.
        const DiagnosticRecorder recorder;
        EXPECT_EQ(wordLength(fxpGetDataTypeProperties(&block, row.id)), row.numeric);
        const std::vector<resource_core::BaseMsgID> unsupported = {{"TessarilFixedPoint:util", "Unsupporteddatatype"}};
        // Exactly one message if the numeric lookup fails and none if it succeeds. The enumeration
        // is reported too, although the other lookup finds it.
        EXPECT_EQ(recorder.messages() == unsupported, row.numeric == 0);
        EXPECT_EQ(recorder.living(), 0);
    }
    // The default record is a signed 16-bit type.
    EXPECT_TRUE(sameType(*fxpGetDataTypePropertiesDefault(), makeFixedPoint(true, 16)));
}

TEST(TypeLookup, ReturnsADiagnosticInsteadOfReporting)
{
    DataTypeTable table;
    auto type = std::make_unique<DataType>("Color", DataTypeKind::Enumeration);
    type->fProperties = makeFixedPoint(true, 32);
    const int color = table.registerDataType(std::move(type));
    auto* const client = new BlockClient;
    client->access.fTable = &table;
    fxpBlockProperties block, withoutClient;
    block.setFxpClientProp(client);

    const std::string component = "TessarilBlock:Foundation";
    const resource_core::BaseMsgID withBlock(component, "FXP_UnsupportedType", std::u16string(u"model/gain"));
    const resource_core::BaseMsgID withoutBlock(component, "FXP_UnsupportedTypeWithoutBlock");
    // Runs one lookup on a block or a table. An expected word length of 0 means that it must fail
    // with the given message.
    const auto check = [](auto aLookUp, auto* aWhere, int aId, int aWordLength,
                          resource_core::BaseMsgID const& aMessage) {
        SCOPED_TRACE(aId);
        // Its word length 0 marks a failed lookup, which must leave the caller's pointer as it
        // was: a pointer set to null would break the next check.
        const fxpDataTypeProp untouched = makeFixedPoint(false, 0);
        fxpDataTypeProp const* found = &untouched;
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(aLookUp(aWhere, aId, &found));
        EXPECT_EQ(found->wordLength, aWordLength);
        ASSERT_EQ(diagnostic == nullptr, aWordLength != 0);
        EXPECT_TRUE(diagnostic == nullptr || diagnostic->fMessage == aMessage);
    };
    // The lookup accepts a block or a table, so its bare name has no single type to pass as an
    // `auto` argument. The lambda puts off the choice until the call.
    const auto core = [](auto... aArguments) { return fxpGetDataTypeProperties_Builtin_Core(aArguments...); };
    const auto orEnum = [](auto... aArguments) {
        return fxpGetDataTypeProperties_Builtin_NumericOrEnum(aArguments...);
    };
    for (auto const& [id, numeric, numericOrEnum] : {std::array{2, 8, 8}, {color, 0, 32}, {-10, 0, 0}, {1000, 0, 0}}) {
        check(core, &block, id, numeric, withBlock);
        check(core, &table, id, numeric, withoutBlock);
        check(orEnum, &block, id, numericOrEnum, withBlock);
        check(orEnum, &table, id, numericOrEnum, withoutBlock);
    }
    // Without a client there is no path to name, so the message is the same as for a bare table.
    check(core, &withoutClient, color, 0, withoutBlock);
    // The failed lookups through `block` went to the caller alone.
    EXPECT_EQ(client->errors + client->warnings, 0);
}
