#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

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
