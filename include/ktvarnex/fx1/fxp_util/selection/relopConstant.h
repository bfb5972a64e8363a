#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Moves the constant of a comparison into the type of the other input, if it keeps its value there and the comparison
/// loses nothing: 1. Otherwise it changes nothing: 0. The constant is given in `aValueType`, and its value counts as a
/// stored integer of `aStoredIntegerType`. The caller's client hears of nothing.
KTVARNEX_API int fxpOptimizeRelOpForConstInput(fxpBlockProperties* aBlock, fxpDataTypeProp const* aStoredIntegerType,
                                               fxpScalarOversized* aConstant, fxpDataTypeProp const& aValueType,
                                               fxpDataTypeProp const* aOtherInputType,
                                               fxpDataTypeProp* aConstantInputType);
