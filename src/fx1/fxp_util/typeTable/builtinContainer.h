#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Returns the id of the built-in type that has the same container; -10 for integers above 32 bits and for half.
int fxpDataTypeToBuiltinId(fxpDataTypeProp const* aType);
