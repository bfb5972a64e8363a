#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Quotients and reciprocals of arrays. Divisors are real.

/// Element by element; a single element of either input serves all.
KTVARNEX_API tssvDiagnosticImpl* fxpDivide(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                           void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                           fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices);
/// 1 divided by all elements along a dimension, one after the other; by all there are with -1.
KTVARNEX_API tssvDiagnosticImpl* fxpDivideCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                   fxpArrayProp_tag const* aInArray, int aDimension,
                                                   fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpReciprocal(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
