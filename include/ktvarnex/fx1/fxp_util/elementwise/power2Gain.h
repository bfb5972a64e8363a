#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Multiplies each real or complex element by 2 to the power of its exponent. Only the cast of the product into the
/// output rounds or overflows. A boolean input is not scaled unless the output is floating.
///
/// Exponents are real-world values of any type, truncated towards 0 and limited to +-2^30; a NaN counts as 0. They are
/// read as a contiguous real array of any length. If it is shorter than the output, its last exponent is repeated; if
/// it is empty, the exponent is 0. An input of one element serves all output elements, each of which is computed and
/// logged.
///
/// The checks are those of `fxpConvert`, with its message IDs. Reports and returned diagnostics work as fxpConvert.h
/// describes.
KTVARNEX_API tssvDiagnosticImpl* fxpPower2Gain(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, char const* aExponents,
                                               fxpArrayProp_tag const* aExponentArray,
                                               fxpOperationChoices const* aChoices);
