#pragma once

#include "client/VarnexClientInterface.h"
#include "export.h"
#include "type_basic/fxpScalarOversized.h"
#include "type_basic/modes.h"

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

namespace VARNEX {

/// The same for callers that keep numbers as fat values or as 64-bit words, the lowest first. False leaves all
/// arguments alone.
KTVARNEX_API bool canComputeNetSlopeViaRationalApprox(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                      fxpDataTypeProp const& aInType, fxpDataTypeProp* aNumeratorType,
                                                      fxpScalarOversized* aNumerator, fxpDataTypeProp* aDenominatorType,
                                                      fxpScalarOversized* aDenominator, int& aRounding);
KTVARNEX_API bool canComputeNetSlopeViaRationalApprox(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                      fxpDataTypeProp const& aInType, fxpDataTypeProp* aNumeratorType,
                                                      unsigned long* aNumerator, fxpDataTypeProp* aDenominatorType,
                                                      unsigned long* aDenominator, int& aRounding);

} // namespace VARNEX
