#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Logical operators on real arrays of any types. An element is true when its real-world value is not 0, so a NaN is
/// true. True is written as 1, or as the nearest value that the output's type holds, and false likewise as 0.
///
/// Nothing is logged, and only failed checks are reported. They and their diagnostics work as fxpConvert.h describes,
/// but an error that the client holds already doesn't stop the operation. The choices aren't read and may be null.

// These combine all input elements into an output of one element. An empty input gives false, also for AND.

KTVARNEX_API tssvDiagnosticImpl* fxpOrCollapse(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpAndCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpXorCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);

// Each output element is combined with its input element. An input of one element applies to all output elements, and
// an empty input counts as false.

KTVARNEX_API tssvDiagnosticImpl* fxpOrEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                            void const* aIn, fxpArrayProp_tag const* aInArray,
                                            fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpAndEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray,
                                             fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpXorEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray,
                                             fxpOperationChoices const* aChoices);

/// Writes true for each input element that is not 0, and false for the others.
KTVARNEX_API tssvDiagnosticImpl* fxpCleanBoolean(fxpBlockProperties* aBlock, void* aOut,
                                                 fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                 fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
/// Writes the logical NOT of each input element.
KTVARNEX_API tssvDiagnosticImpl* fxpComplement(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
