#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Tests for zero, and logical values and signs in any data type. They concern the real-world value, so a stored 0 with
/// a bias is not zero. A thin value is a value as it lies in a buffer.

/// Returns whether the type represents 0 exactly; one with a bias may not.
KTVARNEX_API bool fxpDataTypeCanRepresentZero(fxpDataTypeProp const* aType);
/// `aBlock` is not used and may be null.
KTVARNEX_API bool fxpScValueIsZero(fxpBlockProperties* aBlock, void const* aThin, fxpDataTypeProp const* aType);

KTVARNEX_API bool fxpThinIsNonZero(void const* aThin, fxpDataTypeProp const* aType);
/// Writes 1 if `aFlag` is non-zero, else 0. A type that lacks the value gets its nearest one, without a report.
KTVARNEX_API void fxpThinSetBoolean(void* aThin, fxpDataTypeProp const* aType, int aFlag);
/// Writes the sign of `aCode`: 1, 0 or -1, or the nearest value of the type. A boolean takes -1 as true.
KTVARNEX_API void fxpThinSetSign(void* aThin, fxpDataTypeProp const* aType, int aCode);
