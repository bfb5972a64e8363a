/*
 * Resolves data type ids to property records. A lookup asks a type table, which follows aliases,
 * and falls back to the built-in types, so those are found even when the table is null. Overloads
 * that take a block fetch its table and then share the same path. The plain lookups signal failure
 * with null, and their block forms depend on one overload that also reports an error. The
 * `_Builtin_` functions instead hand back a diagnostic, where null means success.
 */
#include <ktvarnex/client/typeLookup.h>

#include "client/clientQueries.h"
#include "ownNames.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/client/utilMessages.h>
#include <ktvarnex/type_basic/builtinTypes.h>

using TSTypeSys::DataType;
using TSTypeSys::DataTypeTable;

fxpDataTypeProp const* fxpGetDataTypeProperties(DataTypeTable const* aTable, int aId)
{
    DataType const* const type = aTable == nullptr ? nullptr : aTable->getDataTypeAliasedThruTo(aId);
    if (type == nullptr) return DataTypeTable::getBuiltinDataTypeProperties(aId);
    // The result points into the type object itself, so it must not be used after that object is
    // gone. Enumerations are left out because their properties describe only how they are stored.
    if (type->getIsValidFixptType() && type->fKind != DataTypeKind::Enumeration) return &type->fProperties;
    // The resolved id goes in here, not `aId`, so that an alias of a built-in type finds that
    // type's record.
    return DataTypeTable::getBuiltinDataTypeProperties(type->getId());
}

fxpDataTypeProp const* fxpGetDataTypeProperties(fxpBlockProperties* aBlock, int aId)
{
    fxpDataTypeProp const* const record = fxpGetDataTypeProperties(fxpBlockPropertiesGetDataTypeTable(aBlock), aId);
    if (record == nullptr) {
        // The return type has no room for a diagnostic, so it is dropped after the report and the
        // caller sees only null.
        tssvDiagnosticImpl* diagnostic = FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, "Unsupporteddatatype"});
        tssvDiscardDiagnostic(diagnostic);
    }
    return record;
}

// Null stands both for an unknown id and for a type that is no enumeration; the callers then turn
// to the plain lookup.
static fxpDataTypeProp const* storageOfEnumeration(DataTypeTable const* aTable, int aId)
{
    DataType const* const type = aTable == nullptr ? nullptr : aTable->getDataTypeAliasedThruTo(aId);
    return type != nullptr && type->fKind == DataTypeKind::Enumeration ? &type->fProperties : nullptr;
}

fxpDataTypeProp const* fxpGetDataTypeProperties_NumericOrEnum(DataTypeTable const* aTable, int aId)
{
    fxpDataTypeProp const* const storage = storageOfEnumeration(aTable, aId);
    return storage != nullptr ? storage : fxpGetDataTypeProperties(aTable, aId);
}

fxpDataTypeProp const* fxpGetDataTypeProperties_NumericOrEnum(fxpBlockProperties* aBlock, int aId)
{
    fxpDataTypeProp const* const storage = storageOfEnumeration(fxpBlockPropertiesGetDataTypeTable(aBlock), aId);
    // Falling back to the block overload keeps the error report for an unsupported id.
    return storage != nullptr ? storage : fxpGetDataTypeProperties(aBlock, aId);
}

fxpDataTypeProp const* fxpGetDataTypePropertiesDefault()
{
    constexpr int kInt16 = 4;
    return DataTypeTable::getBuiltinDataTypeProperties(kInt16);
}

/// Writes a record that was found to `*aType`; otherwise returns the diagnostic for an unsupported type.
static tssvDiagnosticImpl* give(fxpDataTypeProp const* aFound, fxpDataTypeProp const** aType,
                                fxpClientProp const* aClient)
{
    // On failure `*aType` keeps its old value.
    if (aFound != nullptr) {
        *aType = aFound;
        return nullptr;
    }
    return tssvCreateDiagnosticFromMessageID(
        aClient == nullptr ? resource_core::BaseMsgID("TessarilBlock:Foundation", "FXP_UnsupportedTypeWithoutBlock")
                           : TessarilBlock::Foundation::FXP_UnsupportedType(aClient->getUStrIdentifier()));
}

tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_Core(DataTypeTable const* aTable, int aId,
                                                          fxpDataTypeProp const** aType)
{
    return give(fxpGetDataTypeProperties(aTable, aId), aType, nullptr);
}

tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_Core(fxpBlockProperties* aBlock, int aId,
                                                          fxpDataTypeProp const** aType)
{
    // The table overload is called here, so a failure is returned without also being reported. The
    // client only supplies the name for the message.
    return give(fxpGetDataTypeProperties(fxpBlockPropertiesGetDataTypeTable(aBlock), aId), aType, clientOf(aBlock));
}

tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_NumericOrEnum(DataTypeTable const* aTable, int aId,
                                                                   fxpDataTypeProp const** aType)
{
    return give(fxpGetDataTypeProperties_NumericOrEnum(aTable, aId), aType, nullptr);
}

tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_NumericOrEnum(fxpBlockProperties* aBlock, int aId,
                                                                   fxpDataTypeProp const** aType)
{
    DataTypeTable const* const table = fxpBlockPropertiesGetDataTypeTable(aBlock);
    return give(fxpGetDataTypeProperties_NumericOrEnum(table, aId), aType, clientOf(aBlock));
}

bool fxpDataTypeIdIsFixPt(fxpBlockProperties* aBlock, int aId)
{
    return dtaDataTypeIdIsFixPt(fxpBlockPropertiesGetDataTypeTable(aBlock), aId);
}

bool fxpDataTypeIdSupported(fxpBlockProperties* aBlock, int aId)
{
    DataType const* const type = fxpBlockPropertiesGetDataTypeTable(aBlock)->getDataTypeAliasedThruTo(aId);
    // The casts turn a negative id into a huge number, so -1 fails the range test.
    return type != nullptr && (unsigned(type->getId()) < unsigned(kBuiltinDataTypes) || type->getIsValidFixptType());
}
