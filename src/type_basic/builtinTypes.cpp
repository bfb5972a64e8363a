#include <ktvarnex/type_basic/builtinTypes.h>

#include <ktplatform/typeTable.h>

fxpDataTypeProp const* fhpGetBuiltinDataTypeProperties(int aId)
{
    return TSTypeSys::DataTypeTable::getBuiltinDataTypeProperties(aId);
}

bool dtaDataTypeIdIsFixPt(TSTypeSys::DataTypeTable const* aTable, int aId)
{
    auto const* type = aTable->getDataTypeAliasedThruTo(aId);
    return type != nullptr && type->getIsValidFixptType();
}

bool dtaDataTypeIdIsFixPt(_tsDataTypeAccess_tag* aAccess, int aId)
{
    return dtaDataTypeIdIsFixPt(aAccess->fTable, aId);
}
