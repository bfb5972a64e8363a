#pragma once

#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Questions about the real-world value of a fat value, whatever its type.

bool fxp_FAT_IsZero(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);

bool fxp_FAT_IsNegative(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);

/// 1, 0, -1, or 2 with a NaN. Different slopes or biases are compared as doubles.
int fxp_FAT_ValueCompareAnyDT(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType);

/// 1, 0 or -1, or the nearest value that the type holds.
fxpScalarOversized quantizeTruth(int aSign, fxpDataTypeProp const& aType);
