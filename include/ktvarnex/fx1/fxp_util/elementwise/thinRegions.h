#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Access to the stored integer of a thin value, 32 bits at a time. Region n holds the bits 32n to 32n + 31.

/// Returns a region. Above the word length the integer is sign-extended; the top bit of the container gives the sign.
KTVARNEX_API unsigned int fxpGetU32BitRegion(void const* aThin, fxpDataTypeProp const* aType, unsigned int aRegion);

/// Writes a region and returns its new contents. The highest region is truncated to the word length and sign-extended
/// through the container; a boolean becomes 1 for any value but 0. A region above the word length is not written.
KTVARNEX_API unsigned int fxpSetU32BitRegion(void* aThin, fxpDataTypeProp const* aType, unsigned int aValue,
                                             unsigned int aRegion);
