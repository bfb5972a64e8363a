#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Bitwise operators on real arrays. Each input element is first cast, as a value, into the output's type; the stored
/// bits are combined there. Floating types aren't refused, but their results have no meaning. Checks, reports and
/// returned diagnostics work as fxpConvert.h describes.

// Each output element is combined with its input element. The log gets the cast inputs, not the results. An input of
// one element serves all output elements.

KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseAndEqual(fxpBlockProperties* aBlock, void* aOut,
                                                    fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                    fxpArrayProp_tag const* aInArray,
                                                    fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseOrEqual(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                   fxpArrayProp_tag const* aInArray,
                                                   fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseXorEqual(fxpBlockProperties* aBlock, void* aOut,
                                                    fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                    fxpArrayProp_tag const* aInArray,
                                                    fxpOperationChoices const* aChoices);

/// Writes each input element with all bits up to the word length inverted; an empty input gives stored zeros. Logs
/// nothing.
KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseComplement(fxpBlockProperties* aBlock, void* aOut,
                                                      fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                      fxpArrayProp_tag const* aInArray,
                                                      fxpOperationChoices const* aChoices);

// These combine all input elements into an output of one element. An empty input gives a stored 0, also for AND.
// Nothing is logged.

KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseAndCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                       fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                       fxpArrayProp_tag const* aInArray,
                                                       fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseOrCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                      fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                      fxpArrayProp_tag const* aInArray,
                                                      fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpBitwiseXorCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                       fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                       fxpArrayProp_tag const* aInArray,
                                                       fxpOperationChoices const* aChoices);

/// Takes the bits `aLow` to `aHigh` of each input element as an unsigned integer, and casts that into the output.
/// Both arrays are read with their logging types and as if they were contiguous. Nothing is logged. An error that the
/// client holds doesn't stop the operation, but makes its results meaningless.
///
/// The process ends unless both arrays are real and have the same count, at least 1, and aLow <= aHigh <= 127.
KTVARNEX_API tssvDiagnosticImpl* fxpBitSlice(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray, unsigned int aHigh,
                                             unsigned int aLow, fxpOperationChoices const* aChoices);

/// Sets the bits `aLow` to `aHigh` for an unsigned type of 128 bits. In any other type the mask is the largest stored
/// integer shifted right by 127 - aHigh, AND the same integer shifted left by aLow. An index above 127 gives 0.
KTVARNEX_API void fxpCreateBitMask(fxpScalarOversized* aMask, fxpDataTypeProp const* aType, unsigned int aHigh,
                                   unsigned int aLow);
