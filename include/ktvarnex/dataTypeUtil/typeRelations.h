#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Compares types by the values that they can hold, and finds the smallest type for a single value.

/// Return the larger or the smaller of two values of one type. If only one of them is a NaN, they return the other.
KTVARNEX_API fxpScalarOversized fxp_FAT_ValueMaxSameDT(fxpScalarOversized aFirst, fxpScalarOversized aSecond,
                                                       fxpDataTypeProp const* aType);
KTVARNEX_API fxpScalarOversized fxp_FAT_ValueMinSameDT(fxpScalarOversized aFirst, fxpScalarOversized aSecond,
                                                       fxpDataTypeProp const* aType);

/// Compares the maximum values of two types: 1 if the first is greater, -1 if the second is, 0 if they are equal.
KTVARNEX_API int fxpGreaterPositiveRangeDtp(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);
/// The same for ids of the type table; 0 when one of them is unknown.
KTVARNEX_API int fxpGreaterPositiveRange(fxpBlockProperties* aBlock, int aFirstId, int aSecondId);
/// The same, but a scaled double counts as the fixed-point type with its word length and scaling.
KTVARNEX_API int fxpGreaterPositiveRangeIgnoreScaledDouble(fxpBlockProperties* aBlock, int aFirstId, int aSecondId);

/// Whether the first type holds every value of the second exactly. It may answer false although it does, mainly between
/// different slope adjustments or biases. A double or scaled double counts as holding any floating type that has the
/// same fixed exponent.
KTVARNEX_API bool fxpDataTypeSupersetsDataType(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);

/// Makes `aType` the shortest binary-point type that holds the value exactly. The caller sets its mode beforehand; a
/// scaled double never rounds, so it gets just the value's top bit, and a sign if needed. Always returns null.
KTVARNEX_API tssvDiagnosticImpl* fxpGetSmallestDTFromRwvDbl(double aValue, fxpDataTypeProp* aType);

/// Writes the type's name with its terminating zero. A buffer of 128 bytes is always long enough. Always returns 0.
KTVARNEX_API int fxpDataTypeNameCreate(fxpBlockProperties* aBlock, char* aBuffer, fxpDataTypeProp const* aType);
