#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Negation of arrays. Checks, reports and returned diagnostics work as fxpConvert.h describes.

/// Casts each input element into the output's type and negates it there. Neither type may have a bias.
KTVARNEX_API tssvDiagnosticImpl* fxpUnaryMinus(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
