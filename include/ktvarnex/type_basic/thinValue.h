#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

class fxpInterfaceHolder;

/// Conversions between thin and fat values. A thin value is an element as it lies in a caller's buffer: a half, single
/// or double, or a stored integer in the smallest container of 1, 2, 4, 8 or 16 bytes that holds its word length. The
/// buffer need not be aligned.

/// Reads a thin value. Bits of the container above the word length are ignored.
KTVARNEX_API void fhpReformatThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin);
/// Writes a thin value. A stored integer is sign-extended to the whole container.
KTVARNEX_API void fhpReformatFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// Returns the real-world value. A stored integer of more than 64 bits is summed in 32-bit chunks, least significant
/// first, so it may be rounded more than once.
KTVARNEX_API double fhpConvertFat2RwvDbl(fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// Returns the real-world value of a thin value. The holder is not used and may be null.
KTVARNEX_API double fxpScGetRealWorldValue(fxpInterfaceHolder* aHolder, void const* aThin,
                                           fxpDataTypeProp const* aType);
