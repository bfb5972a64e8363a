#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Queries about type ids that need no block. `client/typeLookup.h` finds the record of any id.

struct _tsDataTypeAccess_tag;
namespace TSTypeSys {
class DataTypeTable;
}

/// Returns the record of a built-in type (0 double, 1 single, 2 int8, 3 uint8, 4 int16, 5 uint16, 6 int32, 7 uint32, 8
/// boolean), or null for any other id.
KTVARNEX_API fxpDataTypeProp const* fhpGetBuiltinDataTypeProperties(int aId);

/// Whether an id, with aliases resolved, is a type that this library has registered. False for a built-in type and for
/// an invalid id. The table must not be null.
KTVARNEX_API bool dtaDataTypeIdIsFixPt(TSTypeSys::DataTypeTable const* aTable, int aId);
KTVARNEX_API bool dtaDataTypeIdIsFixPt(_tsDataTypeAccess_tag* aAccess, int aId);
