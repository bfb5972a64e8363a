#pragma once

#include "dataTypeUtil/ExaminedIntegers.h"
#include "ownNames.h"

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>

/// The search for the constant of a net slope adjustment, behind `NetSlopeAdjustQuantizer`.

namespace VARNEX {

/// The error of a candidate that is unusable or not scored, and of a sum that overflows.
inline constexpr std::uint64_t kWorstError = ~std::uint64_t{0};

/// Sums the absolute errors of the rounded products with aConstant * 2^aExponent. Stops once the sum exceeds `aLimit`.
std::uint64_t getMagnitudeErrorFromIdeal(ExaminedIntegers const& aExamined, QuantizedSlope const& aConstant,
                                         int aExponent, std::uint64_t aLimit);

/// Rounds the slope adjustment to the input's word length and sign, at best precision.
QuantizedSlope nearestSlope(double aSlopeAdjustment, fxpDataTypeProp const& aInputType);

/// Returns the shortest constant whose products round like the exact ones for all examined inputs. If the target allows
/// none, it returns the best candidate that it scored, or `nearestSlope`.
QuantizedSlope searchSlope(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInputType,
                           ExaminedIntegers aExamined);

} // namespace VARNEX
