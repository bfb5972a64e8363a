#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

/// Queries for code generation: whether a division, or a cast that divides by its net slope, can overflow. The answers
/// come from the types alone and may report an overflow that no value causes.

/// Whether a quotient can overflow the output type; slope adjustments and biases are ignored. `aIsOnlyNegative` is set
/// when the only possible overflow is a negative quotient in an unsigned output. A type of unknown mode ends the
/// process.
KTVARNEX_API bool isDivOverflowPossible(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aDividendType,
                                        fxpDataTypeProp const& aDivisorType, bool& aIsOnlyNegative,
                                        fxpModeRounding aRounding);
/// The same for one known divisor. If `aDivisor` is empty or floating point, the types alone decide. The block is not
/// used.
KTVARNEX_API bool isDivOverflowPossible(fxpBlockProperties const& aBlock, fxpDataTypeProp const& aOutType,
                                        fxpDataTypeProp const& aDividendType, fxpDataTypeProp const& aDivisorType,
                                        bool& aIsOnlyNegative, fxpModeRounding aRounding,
                                        std::optional<FXP::DataValue> const& aDivisor);

/// Whether the target can apply the net slope of a cast as a multiplication by `aNumerator` and a division by
/// `aDenominator`. If so, it writes both, sets the slope of `aInType` to 1 and resolves the simplest rounding in
/// `aChoices`. `aCanOverflow`, which may be null, then tells whether the remaining cast can overflow. If not, no
/// argument is changed.
KTVARNEX_API bool fxpCastCanComputNetSlopeViaRationalApproximation(
    fxpBlockProperties const& aBlock, FXP::DataValue& aNumerator, FXP::DataValue& aDenominator,
    fxpDataTypeProp const& aOutType, fxpDataTypeProp& aInType, fxpOperationChoices& aChoices, bool* aCanOverflow);
/// Computes `aCanOverflow` of the function above, for an input type whose slope has been set to 1.
KTVARNEX_API bool canPostCastAfterSlopeCorrectViaRationalApproxOverflow(fxpDataTypeProp const* aInType,
                                                                        fxpDataTypeProp const* aOutType,
                                                                        FXP::DataValue aNumerator,
                                                                        FXP::DataValue aDenominator);
