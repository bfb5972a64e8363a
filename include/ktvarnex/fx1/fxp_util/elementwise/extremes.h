#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Minima and maxima of real arrays. A NaN is the result only if all values are NaN. Of equal values, such as 0 and -0,
/// the earlier one is kept. Checks, reports and returned diagnostics work as fxpConvert.h describes.

// These find the extreme of all input elements in the input's type, cast it into an output of one element and log it.
// An empty input counts as a stored 0. An input of one element is simply handed to `fxpConvert`.

KTVARNEX_API tssvDiagnosticImpl* fxpMinCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpMaxCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);

// Each input element is cast into the output's type and replaces its output element if it is smaller (larger). The log
// gets the cast inputs, not the results. An input of one element serves all output elements.

KTVARNEX_API tssvDiagnosticImpl* fxpMinRefine(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                              void const* aIn, fxpArrayProp_tag const* aInArray,
                                              fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpMaxRefine(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                              void const* aIn, fxpArrayProp_tag const* aInArray,
                                              fxpOperationChoices const* aChoices);
