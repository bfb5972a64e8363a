#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Comparisons of two fat values of different types. `aResult` receives 1 if the first value is greater, 0 if both are
/// equal, -1 if it is less, 2 if either is NaN, and -10 if the client stopped a cast that the comparison needed. The
/// rounding and overflow modes apply to those casts. Blocks, reports and returned diagnostics work as
/// scalarConversions.h describes.

/// Casts both values into `aCompareType` and compares them there. Values that round or saturate to the same number
/// compare equal.
KTVARNEX_API tssvDiagnosticImpl*
fxp_FAT_ValueCompareSpecifiedCompareType(fxpBlockProperties* aBlock, fxpScalarOversized const* aFirst,
                                         fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                                         fxpDataTypeProp const* aSecondType, fxpDataTypeProp const* aCompareType,
                                         int* aResult, int aRounding, int aOverflow);

/// Compares two fixed-point values exactly, whatever their scalings, and two floating-point values as doubles. A
/// decimal slope or bias counts as the number that it was rounded from, and beside one a floating-point value does so
/// too: the double 7.1 equals 71 tenths, and a single equals every such value that rounds to it. A binary-point and a
/// floating-point value are cast into a common type first: one that fits the target hardware or, with `aMaxPrecision`,
/// the most precise one.
KTVARNEX_API tssvDiagnosticImpl* fxp_FAT_ValueCompareDiffDT(fxpBlockProperties* aBlock,
                                                            fxpScalarOversized const* aFirst,
                                                            fxpDataTypeProp const* aFirstType,
                                                            fxpScalarOversized const* aSecond,
                                                            fxpDataTypeProp const* aSecondType, int* aResult,
                                                            int aRounding, int aOverflow, bool aMaxPrecision);
