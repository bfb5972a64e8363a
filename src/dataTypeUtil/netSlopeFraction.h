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
    fxpModeRounding rounding; ///< the caller's; for a division, "simplest" is replaced by the target's rounding
};

/// The result is empty if the client's net-slope method rules out a division, if no such fraction exists, or if the
/// target's word lengths or the rounding of its division don't allow it.
std::optional<RationalNetSlope> findRationalNetSlope(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                     fxpDataTypeProp const& aInType, fxpModeRounding aRounding);
