#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Quotients and reciprocals of arrays. Divisors must be real. Rounding and division by zero are those of
/// `fhpFsoDivide`. Checks, reports and returned diagnostics work as fxpConvert.h describes.

/// Divides `aFirst` by `aSecond` element by element. An input of one element is used for every output element.
KTVARNEX_API tssvDiagnosticImpl* fxpDivide(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                           void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                           fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices);
/// Computes 1 / u0 / u1 / ... along the zero-based `aDimension`, or over all elements if it is -1. Each step is rounded
/// into the output's type. The input's descriptor needs its `numDimensions`, `dimensions` and `width`, the output's its
/// `width`.
KTVARNEX_API tssvDiagnosticImpl* fxpDivideCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                   fxpArrayProp_tag const* aInArray, int aDimension,
                                                   fxpOperationChoices const* aChoices);
/// Computes 1 / x for each element, as `fhpFsoReciprocal` does.
KTVARNEX_API tssvDiagnosticImpl* fxpReciprocal(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
