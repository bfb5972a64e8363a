#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

/// What a cast between fixed-point or boolean types can do to values, whatever they are.
namespace VARNEX {

bool castCanLosePrecision(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType);
/// Whether any value of the input leaves the output's range under this rounding.
bool signalCastCanBeOutOfBounds(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                                fxpDataTypeProp const& aOutType, fxpModeRounding aRounding);

} // namespace VARNEX
