#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

/// Decides whether a cast applies its net slope as an integer multiplication followed by an integer division.

namespace VARNEX {

/// Returns true if the client's net-slope method allows a division, the net slope is a fraction that suits the single
/// words of its microprocessor, and the target's division rounds as `aRounding` (an `fxpModeRounding`) asks. It then
/// writes numerator and denominator with their types; if a division is needed, it also replaces the simplest rounding
/// by the target's own. When it returns false it writes nothing.
KTVARNEX_API bool canComputeNetSlopeViaRationalApprox(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                      fxpDataTypeProp const& aInType, fxpDataTypeProp* aNumeratorType,
                                                      fxpScalarOversized* aNumerator, fxpDataTypeProp* aDenominatorType,
                                                      fxpScalarOversized* aDenominator, int& aRounding);
/// The same with each number as 64-bit words, least significant first. Two words always suffice.
KTVARNEX_API bool canComputeNetSlopeViaRationalApprox(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                      fxpDataTypeProp const& aInType, fxpDataTypeProp* aNumeratorType,
                                                      unsigned long* aNumerator, fxpDataTypeProp* aDenominatorType,
                                                      unsigned long* aDenominator, int& aRounding);

} // namespace VARNEX
