#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Reciprocals by Newton's method, as a target without a divide instruction computes them.

/// Approximates 1 / x for each element with `aIterations` steps. Both arrays must be real, without slope adjustment or
/// bias. The diagnostic of a failed check is thrown as an `IException`. Overflows are reported but never stop the
/// operation; only a diagnostic from negating the last element's result is returned, and the caller owns it. While the
/// client holds an error, the results can be meaningless.
///
/// A fixed-point input is inverted in its own word length, in a type whose range holds the largest possible reciprocal.
/// That type limits the precision, whatever the output type: for a Q15 input its least significant bit is 2.
KTVARNEX_API tssvDiagnosticImpl* fxpNRReciprocal(fxpBlockProperties* aBlock, void* aOut,
                                                 fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                 fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices,
                                                 unsigned int aIterations);
