#pragma once

#include "export.h"
#include "type_basic/fxpDataTypeProp.h"

class fxpBlockProperties;
namespace TSTypeSys {
class DataTypeTable;
}

/// The record behind a type id and all its aliases: a built-in type, or one that this library registered. Null for any
/// other id, negative ones included. Without a table only the built-in types are known.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties(TSTypeSys::DataTypeTable const* aTable, int aId);
/// The same through the block's client, which hears of an unsupported type.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties(fxpBlockProperties* aBlock, int aId);

/// The same, but an enumeration answers with the type that stores it.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties_NumericOrEnum(TSTypeSys::DataTypeTable const* aTable,
                                                                           int aId);
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties_NumericOrEnum(fxpBlockProperties* aBlock, int aId);

/// Whether an id stands for a type that this library registered, or for any type that it can work with. The block needs
/// a client with access to the type table.
KTVARNEX_API bool fxpDataTypeIdIsFixPt(fxpBlockProperties* aBlock, int aId);
KTVARNEX_API bool fxpDataTypeIdSupported(fxpBlockProperties* aBlock, int aId);
