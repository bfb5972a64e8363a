#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Questions about the real-world value, whatever the type.

/// Whether a type holds 0 exactly.
KTVARNEX_API bool fxpDataTypeCanRepresentZero(fxpDataTypeProp const* aType);
/// The block isn't used.
KTVARNEX_API bool fxpScValueIsZero(fxpBlockProperties* aBlock, void const* aThin, fxpDataTypeProp const* aType);

// Truth in any type: true is 1, or the largest value of a type that ends below 1.

KTVARNEX_API bool fxpThinIsNonZero(void const* aThin, fxpDataTypeProp const* aType);
KTVARNEX_API void fxpThinSetBoolean(void* aThin, fxpDataTypeProp const* aType, int aFlag);
/// Writes 1, 0 or -1, as far as the type holds them.
KTVARNEX_API void fxpThinSetSign(void* aThin, fxpDataTypeProp const* aType, int aCode);
