#pragma once

#include <ktplatform/hostArray.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>

/// Casts the parameters of a block into the types in which the block uses them, rounding to nearest and saturating.
///
/// Wraps and saturations are not reported as such. Instead a call reports a parameter overflow, precision loss and
/// underflow at most once each, at the levels that the environment's type table sets. A NaN for a fixed-point or
/// boolean type is an error. `aName` appears in the messages and must not be null. Blocks, reports and returned
/// diagnostics work as scalarConversions.h describes.
///
/// A parameter cast silences its client while it runs, so other threads must not use that client meanwhile.

KTVARNEX_API tssvDiagnosticImpl* fxpScNamedParameterCast(fxpBlockProperties* aBlock, char* aOut,
                                                         fxpDataTypeProp const* aOutType, double aValue,
                                                         char const* aName);
/// The same with an empty name.
KTVARNEX_API tssvDiagnosticImpl* fxpScParameterCast(fxpBlockProperties* aBlock, char* aOut,
                                                    fxpDataTypeProp const* aOutType, double aValue);
/// Casts all elements of a host array; real and imaginary parts alternate in the output. A null `aInType` means double.
KTVARNEX_API tssvDiagnosticImpl* fxpNamedParameterCastCxArray(fxpBlockProperties* aBlock, char* aOut,
                                                              fxpDataTypeProp const* aOutType,
                                                              fxpDataTypeProp const* aInType, cxArray_tag const* aIn,
                                                              char const* aName);
/// Casts a host array of doubles into the `loggingDataType` of `aOutArray`, rounding down and wrapping; a boolean takes
/// the lowest bit. Changed values are not reported, but an infinity or NaN is an error.
KTVARNEX_API tssvDiagnosticImpl* fxpNamedBitMaskCastCxArray(fxpBlockProperties* aBlock, char* aOut,
                                                            fxpArrayProp_tag* aOutArray, cxArray_tag const* aIn,
                                                            char const* aName);
