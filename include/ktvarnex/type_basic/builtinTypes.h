#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

struct _tsDataTypeAccess_tag;
namespace TSTypeSys {
class DataTypeTable;
}

/// The record of a built-in type (0 double, 1 single, 2 int8 … 7 uint32, 8 boolean); null for any other id.
KTVARNEX_API fxpDataTypeProp const* fhpGetBuiltinDataTypeProperties(int aId);

/// Whether an id stands, behind all aliases, for a type that this library has registered.
/// False for a built-in type and for an id that stands for nothing.
KTVARNEX_API bool dtaDataTypeIdIsFixPt(TSTypeSys::DataTypeTable const* aTable, int aId);
KTVARNEX_API bool dtaDataTypeIdIsFixPt(_tsDataTypeAccess_tag* aAccess, int aId);
