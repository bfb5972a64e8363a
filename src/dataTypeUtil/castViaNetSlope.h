#pragma once

#include "mpr/exact/Integer.h"

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

/// One step of a cast between fixed-point types of any scaling: the stored integer times the net slope, rounded and
/// fitted, then plus the net bias, fitted again. The client hears of events after the value is stored, and of each
/// constant that had to be quantized.
void castStoredViaNetSlope(VarnexClientInterface& aClient, Integer& aOut, fxpDataTypeProp const& aOutType,
                           Integer const& aStored, fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow);

/// The whole cast: one step or two, as the client's target wants it. Between equal types the value stays.
void castStoredToContainer(VarnexClientInterface& aClient, Integer& aOut, fxpDataTypeProp const& aOutType,
                           Integer const& aStored, fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow);
