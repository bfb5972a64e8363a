#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

/// What divisions and net slopes can do to a type, before any value is there.

/// Whether a quotient can leave the output's range; slope adjustments and biases don't count. The flag tells that only
/// its sign can.
KTVARNEX_API bool isDivOverflowPossible(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aDividendType,
                                        fxpDataTypeProp const& aDivisorType, bool& aIsOnlyNegative,
                                        fxpModeRounding aRounding);
/// The same for one fixed-point divisor, if there is one.
KTVARNEX_API bool isDivOverflowPossible(fxpBlockProperties const& aBlock, fxpDataTypeProp const& aOutType,
                                        fxpDataTypeProp const& aDividendType, fxpDataTypeProp const& aDivisorType,
                                        bool& aIsOnlyNegative, fxpModeRounding aRounding,
                                        std::optional<FXP::DataValue> const& aDivisor);

/// Whether the target may apply the net slope of a cast as "times N, divided by D". Then the input type loses its
/// slope, and the flag, which may be null, tells whether the cast that is left can overflow. Otherwise nothing changes.
KTVARNEX_API bool fxpCastCanComputNetSlopeViaRationalApproximation(
    fxpBlockProperties const& aBlock, FXP::DataValue& aNumerator, FXP::DataValue& aDenominator,
    fxpDataTypeProp const& aOutType, fxpDataTypeProp& aInType, fxpOperationChoices& aChoices, bool* aCanOverflow);
/// That flag alone, for an input type that has lost its slope.
KTVARNEX_API bool canPostCastAfterSlopeCorrectViaRationalApproxOverflow(fxpDataTypeProp const* aInType,
                                                                        fxpDataTypeProp const* aOutType,
                                                                        FXP::DataValue aNumerator,
                                                                        FXP::DataValue aDenominator);
