#include "client/typeLookup.h"

#include "client/reporting.h"
#include "platform/typeTable.h"
#include "type_basic/builtinTypes.h"

using TSTypeSys::DataType;
using TSTypeSys::DataTypeKind;
using TSTypeSys::DataTypeTable;

fxpDataTypeProp const* fxpGetDataTypeProperties(DataTypeTable const* aTable, int aId)
{
    DataType const* const type = aTable == nullptr ? nullptr : aTable->getDataTypeAliasedThruTo(aId);
    if (type == nullptr) return DataTypeTable::getBuiltinDataTypeProperties(aId);
    if (type->getIsValidFixptType() && type->fKind != DataTypeKind::Enumeration) return &type->fProperties;
    return DataTypeTable::getBuiltinDataTypeProperties(type->getId());
}

fxpDataTypeProp const* fxpGetDataTypeProperties(fxpBlockProperties* aBlock, int aId)
{
    fxpDataTypeProp const* const record = fxpGetDataTypeProperties(fxpBlockPropertiesGetDataTypeTable(aBlock), aId);
    if (record == nullptr) {
        tssvDiagnosticImpl* diagnostic =
            FixPt_ReportDiagnosticError(aBlock, {"TessarilFixedPoint:util", "Unsupporteddatatype"});
        tssvDiscardDiagnostic(diagnostic);
    }
    return record;
}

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
    return storage != nullptr ? storage : fxpGetDataTypeProperties(aBlock, aId);
}

bool fxpDataTypeIdIsFixPt(fxpBlockProperties* aBlock, int aId)
{
    return dtaDataTypeIdIsFixPt(fxpBlockPropertiesGetDataTypeTable(aBlock), aId);
}

bool fxpDataTypeIdSupported(fxpBlockProperties* aBlock, int aId)
{
    DataType const* const type = fxpBlockPropertiesGetDataTypeTable(aBlock)->getDataTypeAliasedThruTo(aId);
    return type != nullptr &&
           (unsigned(type->getId()) < unsigned(TSTypeSys::kBuiltinDataTypes) || type->getIsValidFixptType());
}
