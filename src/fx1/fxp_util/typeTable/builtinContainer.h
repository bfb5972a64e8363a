#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The built-in type whose container a type uses; -10 for more than 32 bits and for half.
int fxpDataTypeToBuiltinId(fxpDataTypeProp const* aType);
