#pragma once

#include "mpr/exact/ExactValue.h"

#include <ktvarnex/UnifiedDatatypeRules/PortProperties.h>

#include <optional>

namespace DatatypeRules::FullPrecisionUtilities {

/// Bounds on every result of a sum or product, computed in integers of any length. They leave out the slope adjustment
/// and the bias of the result's type, which the functions below take as `aType`.
struct ExactBounds {
    /// Whether a type with that slope adjustment and bias holds both ends, however they are rounded.
    bool fitIn(fxpDataTypeProp const& aType) const;

    mpr::ExactValue low, high; ///< they have the same exponent
};

/// Each input is added or subtracted `aCopies` times.
ExactBounds boundsOfSum(PortProperties const& aInputs, unsigned long aCopies, fxpDataTypeProp const& aType);

/// Each input multiplies or divides `aCopies` times, and `aTerms` such products are added. A divisor takes only its
/// non-zero values; if it has none, the result is empty.
std::optional<ExactBounds> boundsOfProduct(PortProperties const& aInputs, int aCopies, Integer const& aTerms,
                                           fxpDataTypeProp const& aType);

} // namespace DatatypeRules::FullPrecisionUtilities
