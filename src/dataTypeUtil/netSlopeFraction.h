#pragma once

#include "ownNames.h"

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

/// A net slope as "times N, divided by D", which the target can compute exactly in single words.
struct RationalNetSlope {
    Uint128 numerator, denominator;
    fxpDataTypeProp numeratorType, denominatorType;
    fxpModeRounding rounding; ///< the caller's, with the simplest one settled
};

/// Nothing when the client doesn't divide by net slopes, when no such fraction exists, or when the target's words or
/// its division don't allow it.
std::optional<RationalNetSlope> findRationalNetSlope(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                     fxpDataTypeProp const& aInType, fxpModeRounding aRounding);
