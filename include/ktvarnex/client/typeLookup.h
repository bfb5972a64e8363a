#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

class fxpBlockProperties;
struct tssvDiagnosticImpl;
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

/// The record that stands in where a caller has none: int16.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropertiesDefault();

/// The same without a report: the record goes through the pointer, or a diagnostic comes back.
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_Core(TSTypeSys::DataTypeTable const* aTable, int aId,
                                                                       fxpDataTypeProp const** aType);
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_Core(fxpBlockProperties* aBlock, int aId,
                                                                       fxpDataTypeProp const** aType);
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_NumericOrEnum(TSTypeSys::DataTypeTable const* aTable,
                                                                                int aId, fxpDataTypeProp const** aType);
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_NumericOrEnum(fxpBlockProperties* aBlock, int aId,
                                                                                fxpDataTypeProp const** aType);

/// Whether an id stands for a type that this library registered, or for any type that it can work with. The block needs
/// a client with access to the type table.
KTVARNEX_API bool fxpDataTypeIdIsFixPt(fxpBlockProperties* aBlock, int aId);
KTVARNEX_API bool fxpDataTypeIdSupported(fxpBlockProperties* aBlock, int aId);
