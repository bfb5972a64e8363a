#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Compare values of two types: 1, 0 or -1, 2 with a NaN, and -10 when the client stopped a cast on the way.

/// In a given type.
KTVARNEX_API tssvDiagnosticImpl*
fxp_FAT_ValueCompareSpecifiedCompareType(fxpBlockProperties* aBlock, fxpScalarOversized const* aFirst,
                                         fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                                         fxpDataTypeProp const* aSecondType, fxpDataTypeProp const* aCompareType,
                                         int* aResult, int aRounding, int aOverflow);

/// Two stored integers are compared by their exact values, whatever their scalings, and two floating values as doubles.
/// One of each is compared in a common type: one that fits the target or, with `aMaxPrecision`, the longest.
KTVARNEX_API tssvDiagnosticImpl* fxp_FAT_ValueCompareDiffDT(fxpBlockProperties* aBlock,
                                                            fxpScalarOversized const* aFirst,
                                                            fxpDataTypeProp const* aFirstType,
                                                            fxpScalarOversized const* aSecond,
                                                            fxpDataTypeProp const* aSecondType, int* aResult,
                                                            int aRounding, int aOverflow, bool aMaxPrecision);
