#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// The dead zone of real arrays: 0 from the lower to the upper limit and for a NaN, otherwise the input minus the limit
/// that it has crossed. The upper limit is tested first. With a biased output, too, the result is the real-world
/// difference; only this, and no input or limit, is limited to the range of such an output.
///
/// The input and the limits are cast into the output's type first, and each may be a single element, which then applies
/// to all output elements. The limits must be contiguous. Inside the zone, the real-world 0 of the output's logging
/// type is written. Nothing is logged. Checks, reports and returned diagnostics work as fxpConvert.h describes.
KTVARNEX_API tssvDiagnosticImpl* fxpDeadZone(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aIn, fxpArrayProp_tag const* aInArray, void const* aLower,
                                             fxpArrayProp_tag const* aLowerArray, void const* aUpper,
                                             fxpArrayProp_tag const* aUpperArray, fxpOperationChoices const* aChoices);
