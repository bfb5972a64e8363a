#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Sums of arrays. Each input element is cast into the output's type and added in that type. Every step wraps or
/// saturates on its own, so the order of the elements matters. The output's type must have no bias. Checks, reports and
/// returned diagnostics work as fxpConvert.h describes.

/// Add the input to the output, or subtract it. An input of one element is used for every output element.
KTVARNEX_API tssvDiagnosticImpl* fxpAccumPos(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray,
                                             fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpAccumNeg(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray,
                                             fxpOperationChoices const* aChoices);
/// The same for one element, whatever sizes the descriptors give.
KTVARNEX_API tssvDiagnosticImpl* fxpScAccumPos(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpScAccumNeg(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);

// The next three work along the zero-based `aDimension`, or on all elements if it is -1. The input's type must have no
// bias either. The input's descriptor needs its `numDimensions`, `dimensions` and `width`, the output's its `width`.

/// Overwrites the output with the sums.
KTVARNEX_API tssvDiagnosticImpl* fxpSumPosCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                   fxpArrayProp_tag const* aInArray, int aDimension,
                                                   fxpOperationChoices const* aChoices);
/// Add the elements to the output one by one, or subtract them.
KTVARNEX_API tssvDiagnosticImpl* fxpAccumPosCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                     fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                     fxpArrayProp_tag const* aInArray, int aDimension,
                                                     fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpAccumNegCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                     fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                     fxpArrayProp_tag const* aInArray, int aDimension,
                                                     fxpOperationChoices const* aChoices);
