#pragma once

#include "client/fxpBlockProperties.h"
#include "export.h"
#include "type_basic/fxpScalarOversized.h"

/// Questions about the real-world value, whatever the type.

/// Whether a type holds 0 exactly.
KTVARNEX_API bool fxpDataTypeCanRepresentZero(fxpDataTypeProp const* aType);
/// The block isn't used.
KTVARNEX_API bool fxpScValueIsZero(fxpBlockProperties* aBlock, void const* aThin, fxpDataTypeProp const* aType);

bool fxp_FAT_IsZero(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);
bool fxp_FAT_IsNegative(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);
/// 1, 0, -1, or 2 with a NaN. Different slopes or biases are compared as doubles.
int fxp_FAT_ValueCompareAnyDT(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType);

// Truth in any type: true is 1, or the largest value of a type that ends below 1.

fxpScalarOversized quantizeTruth(int aSign, fxpDataTypeProp const& aType);
KTVARNEX_API bool fxpThinIsNonZero(void const* aThin, fxpDataTypeProp const* aType);
KTVARNEX_API void fxpThinSetBoolean(void* aThin, fxpDataTypeProp const* aType, int aFlag);
/// Writes 1, 0 or -1, as far as the type holds them.
KTVARNEX_API void fxpThinSetSign(void* aThin, fxpDataTypeProp const* aType, int aCode);
