#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Reciprocals by so many steps of Newton's method, as a target without a division computes them. The checks throw what
/// the client makes of them; after that nothing stops the operation. Only binary-point and floating types.
KTVARNEX_API tssvDiagnosticImpl* fxpNRReciprocal(fxpBlockProperties* aBlock, void* aOut,
                                                 fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                 fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices,
                                                 unsigned int aIterations);
