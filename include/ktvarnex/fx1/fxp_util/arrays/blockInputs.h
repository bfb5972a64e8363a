#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Converts the inputs and constants of a block into the type that an operation computes in. Checks, reports and
/// returned diagnostics work as fxpConvert.h describes.

/// Casts element `aIndex` of a real input into `aType` and logs it. An index beyond the end reads the last element. The
/// input must have one element or `aOutputCount` elements.
KTVARNEX_API tssvDiagnosticImpl*
fxp_FAT_GetExpandedValueFromBlkInput(fxpBlockProperties* aBlock, fxpScalarOversized* aOut, void const* aData,
                                     fxpArrayProp_tag const* aArray, fxpDataTypeProp* aType, unsigned long aIndex,
                                     unsigned long aOutputCount, fxpOperationChoices const* aChoices);

/// Converts doubles into thin values that lie `aStride` bytes apart. Nothing is logged. If the client stops the
/// conversion, the current element is not written.
KTVARNEX_API tssvDiagnosticImpl* Convert_DblToFxpDtp(fxpBlockProperties* aBlock, double const* aValues, char* aOut,
                                                     unsigned long aCount, fxpDataTypeProp const* aType, int aStride,
                                                     int aRounding, int aOverflow);
/// Converts one double. Despite its name it saturates only if `aOverflow` says so.
KTVARNEX_API tssvDiagnosticImpl* Convert_DblToFxpDtpDoSat(fxpBlockProperties* aBlock, double aValue, char* aOut,
                                                          fxpDataTypeProp const* aType, int aRounding, int aOverflow);

/// Shifts the trailing zero bits out of a stored integer and raises the type's exponent to match; the word length is
/// kept. A floating-point value is left alone.
KTVARNEX_API void fxpRemoveTrailingZeros(char* aThin, fxpDataTypeProp* aType);
