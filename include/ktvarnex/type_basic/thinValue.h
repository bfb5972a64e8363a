#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

class fxpInterfaceHolder;

/// A thin value is a value as it lies in a caller's buffer: a single, half or double, or a stored integer in the
/// smallest of 1, 2, 4, 8 or 16 bytes that holds its word length, sign-extended to the whole container. The buffer
/// need not be aligned. What stands above the word length is never trusted.

KTVARNEX_API void fhpReformatThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin);
KTVARNEX_API void fhpReformatFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// The real-world value. A stored integer of more than 53 bits is rounded chunk by chunk, from the lowest up.
KTVARNEX_API double fhpConvertFat2RwvDbl(fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// The same of a thin value; the holder isn't used.
KTVARNEX_API double fxpScGetRealWorldValue(fxpInterfaceHolder* aHolder, void const* aThin,
                                           fxpDataTypeProp const* aType);
