#pragma once

#include <ktplatform/hostArray.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>

/// Parameters of a block, as the model gives them, into the types in which the block uses them. The client hears of no
/// wraps and saturations, but once a call of each way in which a value changed, as loudly as the environment's type
/// table wants it. Names appear in messages.
///
/// A parameter cast silences its client while it runs, so other threads must not use that client meanwhile.

KTVARNEX_API tssvDiagnosticImpl* fxpScNamedParameterCast(fxpBlockProperties* aBlock, char* aOut,
                                                         fxpDataTypeProp const* aOutType, double aValue,
                                                         char const* aName);
KTVARNEX_API tssvDiagnosticImpl* fxpScParameterCast(fxpBlockProperties* aBlock, char* aOut,
                                                    fxpDataTypeProp const* aOutType, double aValue);
/// Without an input type the array holds doubles.
KTVARNEX_API tssvDiagnosticImpl* fxpNamedParameterCastCxArray(fxpBlockProperties* aBlock, char* aOut,
                                                              fxpDataTypeProp const* aOutType,
                                                              fxpDataTypeProp const* aInType, cxArray_tag const* aIn,
                                                              char const* aName);
/// Bit masks lose their fractions and wrap; nothing is compared. The type is the one that the output is logged in.
KTVARNEX_API tssvDiagnosticImpl* fxpNamedBitMaskCastCxArray(fxpBlockProperties* aBlock, char* aOut,
                                                            fxpArrayProp_tag* aOutArray, cxArray_tag const* aIn,
                                                            char const* aName);
