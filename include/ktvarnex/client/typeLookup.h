#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Finds the `fxpDataTypeProp` for a type id of the environment's type table. Aliases are resolved. The table or the
/// library owns the records that are returned.

class fxpBlockProperties;
struct tssvDiagnosticImpl;
namespace TSTypeSys {
class DataTypeTable;
}

/// Returns the record of a built-in type or of one that this library registered, and null for any other id. With a null
/// table only the built-in types are found.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties(TSTypeSys::DataTypeTable const* aTable, int aId);
/// The same with the table of the block's client. An id that is not found is also reported to the client, as the error
/// "Unsupporteddatatype".
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties(fxpBlockProperties* aBlock, int aId);

/// These two also accept an enumeration, and return the record of the integer type that stores it.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties_NumericOrEnum(TSTypeSys::DataTypeTable const* aTable,
                                                                           int aId);
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypeProperties_NumericOrEnum(fxpBlockProperties* aBlock, int aId);

/// Returns the record of int16.
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropertiesDefault();

/// These four look up as the functions above do, but report nothing. They set `*aType` and return null, or leave it
/// unchanged and return a diagnostic that the caller owns.
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_Core(TSTypeSys::DataTypeTable const* aTable, int aId,
                                                                       fxpDataTypeProp const** aType);
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_Core(fxpBlockProperties* aBlock, int aId,
                                                                       fxpDataTypeProp const** aType);
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_NumericOrEnum(TSTypeSys::DataTypeTable const* aTable,
                                                                                int aId, fxpDataTypeProp const** aType);
KTVARNEX_API tssvDiagnosticImpl* fxpGetDataTypeProperties_Builtin_NumericOrEnum(fxpBlockProperties* aBlock, int aId,
                                                                                fxpDataTypeProp const** aType);

/// The first is true for a type that this library registered, the second also for a built-in type. The block must have
/// a client with access to a type table.
KTVARNEX_API bool fxpDataTypeIdIsFixPt(fxpBlockProperties* aBlock, int aId);
KTVARNEX_API bool fxpDataTypeIdSupported(fxpBlockProperties* aBlock, int aId);
