#pragma once

#include "mpr/exact/scaledComparison.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Questions about the real-world value of a fat value, whatever its type.

bool fxp_FAT_IsZero(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);

bool fxp_FAT_IsNegative(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);

/// Whether one type is floating and the other fixed point with a slope adjustment or a bias. A cast between them rounds
/// these constants, so it can't tell whether two values are equal.
bool mixesFloatingAndScaled(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);

/// Returns 1, 0 or -1, or 2 if either value is NaN. Values compare exactly, except that a decimal slope or bias counts
/// as the number that it was rounded from, and so does a floating-point number beside one; `scaledComparison.h`
/// explains this and `aUnit`. Unless a search passes `Unit::coarser`, a double or a single also equals each decimal
/// that rounds to it. Two floating-point values are compared as doubles.
int fxp_FAT_ValueCompareAnyDT(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType,
                              mpr::Unit aUnit = mpr::Unit::finer);

/// Returns the sign of `aSign` (1, 0 or -1) as the nearest value of the type.
fxpScalarOversized quantizeTruth(int aSign, fxpDataTypeProp const& aType);
