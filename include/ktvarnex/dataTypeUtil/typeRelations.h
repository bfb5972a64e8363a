#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// How types compare by what they hold, and the type that a single value needs.

/// Which of two values of one type is the larger or smaller one. A number beats a NaN.
KTVARNEX_API fxpScalarOversized fxp_FAT_ValueMaxSameDT(fxpScalarOversized aFirst, fxpScalarOversized aSecond,
                                                       fxpDataTypeProp const* aType);
KTVARNEX_API fxpScalarOversized fxp_FAT_ValueMinSameDT(fxpScalarOversized aFirst, fxpScalarOversized aSecond,
                                                       fxpDataTypeProp const* aType);

/// 1, 0 or -1: which type has the larger largest value.
KTVARNEX_API int fxpGreaterPositiveRangeDtp(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);
/// The same for ids of the type table; 0 when one of them is unknown.
KTVARNEX_API int fxpGreaterPositiveRange(fxpBlockProperties* aBlock, int aFirstId, int aSecondId);
/// A scaled double counts as the type that it stands for.
KTVARNEX_API int fxpGreaterPositiveRangeIgnoreScaledDouble(fxpBlockProperties* aBlock, int aFirstId, int aSecondId);

/// Whether the first type holds every value of the second exactly.
KTVARNEX_API bool fxpDataTypeSupersetsDataType(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);

/// The shortest binary-point type that holds a value exactly. The mode stays: in a scaled double, which rounds nothing,
/// a single magnitude bit does.
KTVARNEX_API tssvDiagnosticImpl* fxpGetSmallestDTFromRwvDbl(double aValue, fxpDataTypeProp* aType);

/// Writes the type's name with its final zero; the buffer must be long enough. Always 0.
KTVARNEX_API int fxpDataTypeNameCreate(fxpBlockProperties* aBlock, char* aBuffer, fxpDataTypeProp const* aType);
