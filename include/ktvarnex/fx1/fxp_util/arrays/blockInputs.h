#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Block inputs and parameters on their way into an operation's type.

/// One element of a block's input, cast and logged. Beyond its last element an input repeats that one.
KTVARNEX_API tssvDiagnosticImpl*
fxp_FAT_GetExpandedValueFromBlkInput(fxpBlockProperties* aBlock, fxpScalarOversized* aOut, void const* aData,
                                     fxpArrayProp_tag const* aArray, fxpDataTypeProp* aType, unsigned long aIndex,
                                     unsigned long aOutputCount, fxpOperationChoices const* aChoices);

/// Doubles into thin values, the next one `aStride` bytes further. One that stops isn't written.
KTVARNEX_API tssvDiagnosticImpl* Convert_DblToFxpDtp(fxpBlockProperties* aBlock, double const* aValues, char* aOut,
                                                     unsigned long aCount, fxpDataTypeProp const* aType, int aStride,
                                                     int aRounding, int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* Convert_DblToFxpDtpDoSat(fxpBlockProperties* aBlock, double aValue, char* aOut,
                                                          fxpDataTypeProp const* aType, int aRounding, int aOverflow);

/// Shifts the trailing zeros of a stored integer out, into the type's exponent; the word length stays.
KTVARNEX_API void fxpRemoveTrailingZeros(char* aThin, fxpDataTypeProp* aType);
