#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Simplifies a comparison with a constant by giving the constant the type of the other input.
///
/// `aConstant` is a value of `aValueType`, and that value is the constant's stored integer in `aStoredIntegerType`.
/// `aConstantInputType` is the type in which the constant enters the comparison so far. If the other input's type is
/// fixed point, fits into that type and represents the constant alike, the function converts `aConstant` to it, writes
/// it to `aConstantInputType` and returns 1. Otherwise it changes nothing and returns 0. Events and errors go to a copy
/// of the block's client.
KTVARNEX_API int fxpOptimizeRelOpForConstInput(fxpBlockProperties* aBlock, fxpDataTypeProp const* aStoredIntegerType,
                                               fxpScalarOversized* aConstant, fxpDataTypeProp const& aValueType,
                                               fxpDataTypeProp const* aOtherInputType,
                                               fxpDataTypeProp* aConstantInputType);
