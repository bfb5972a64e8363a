#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Absolute values and complex conjugates. Neither the input nor the output may have a bias. The results are logged. An
/// input of one element serves all output elements, and is computed and logged once. Checks, reports and returned
/// diagnostics work as fxpConvert.h describes.

/// Casts the magnitude of each element into the output. The magnitude of the most negative stored integer is exact too,
/// so only the cast can overflow. With a complex array nothing is written, even if the client lets the check pass.
KTVARNEX_API tssvDiagnosticImpl* fxpAbs(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray,
                                        fxpOperationChoices const* aChoices);

/// Casts each element into the output's type and negates the imaginary part there. A real input gets the imaginary part
/// 0 in a complex output.
KTVARNEX_API tssvDiagnosticImpl* fxpConj(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                         void const* aIn, fxpArrayProp_tag const* aInArray,
                                         fxpOperationChoices const* aChoices);
