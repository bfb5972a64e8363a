#pragma once

#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Questions about the real-world value of a fat value, whatever its type.

bool fxp_FAT_IsZero(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);

bool fxp_FAT_IsNegative(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);

/// Returns 1, 0 or -1, or 2 if either value is NaN. Fixed-point values compare exactly, except that a decimal slope or
/// bias counts as the number that it was rounded from. All other pairs are compared as doubles.
int fxp_FAT_ValueCompareAnyDT(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType);

/// Returns the sign of `aSign` (1, 0 or -1) as the nearest value of the type.
fxpScalarOversized quantizeTruth(int aSign, fxpDataTypeProp const& aType);
