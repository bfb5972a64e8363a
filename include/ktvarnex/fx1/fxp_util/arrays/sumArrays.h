#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Sums of arrays. Each input element is cast into the output's type and added there, one after the other: every step
/// wraps or saturates for itself. Outputs may have no bias.

/// Add the input to what the output holds; a single input element serves all.
KTVARNEX_API tssvDiagnosticImpl* fxpAccumPos(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray,
                                             fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpAccumNeg(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray,
                                             fxpOperationChoices const* aChoices);
/// One element of each.
KTVARNEX_API tssvDiagnosticImpl* fxpScAccumPos(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpScAccumNeg(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);

// Along a dimension, or over the whole input with -1.

KTVARNEX_API tssvDiagnosticImpl* fxpSumPosCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                   fxpArrayProp_tag const* aInArray, int aDimension,
                                                   fxpOperationChoices const* aChoices);
/// Onto what the output holds.
KTVARNEX_API tssvDiagnosticImpl* fxpAccumPosCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                     fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                     fxpArrayProp_tag const* aInArray, int aDimension,
                                                     fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpAccumNegCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                     fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                     fxpArrayProp_tag const* aInArray, int aDimension,
                                                     fxpOperationChoices const* aChoices);
