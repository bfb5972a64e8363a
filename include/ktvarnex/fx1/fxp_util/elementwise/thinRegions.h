#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// A stored integer in its container, 32 bits at a time. Region n holds the bits 32n to 32n + 31. Above its word the
/// integer goes on with copies of its sign, for which the top bit of the container is taken.

KTVARNEX_API unsigned int fxpGetU32BitRegion(void const* aThin, fxpDataTypeProp const* aType, unsigned int aRegion);

/// The top region is cut to the word, and its sign fills the container; a boolean takes "not zero". Above the top
/// region nothing is written. Returns the region as it then reads.
KTVARNEX_API unsigned int fxpSetU32BitRegion(void* aThin, fxpDataTypeProp const* aType, unsigned int aValue,
                                             unsigned int aRegion);
