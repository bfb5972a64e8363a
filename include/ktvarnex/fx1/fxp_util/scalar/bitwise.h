#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Bitwise operations on the stored integers of fat values.
///
/// Each function changes the 32-bit words that the type occupies and leaves the higher words alone. The result is not
/// masked to the word length, so a complement leaves the bits above it set.

/// *aValue &= *aOther
KTVARNEX_API void fxp_FATPT_BitwiseAndEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                                            fxpDataTypeProp const* aType);
/// *aValue ^= *aOther
KTVARNEX_API void fxp_FATPT_BitwiseXorEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                                            fxpDataTypeProp const* aType);
/// *aOut = ~*aValue
KTVARNEX_API void fxp_FATPT_BitwiseNot(fxpScalarOversized* aOut, fxpScalarOversized const* aValue,
                                       fxpDataTypeProp const* aType);
