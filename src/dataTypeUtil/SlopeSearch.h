#pragma once

#include "dataTypeUtil/ExaminedIntegers.h"
#include "ownNames.h"

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>

namespace VARNEX {

/// Stands for "more than can be counted", and for a candidate that can't be used.
inline constexpr std::uint64_t kWorstError = ~std::uint64_t{0};

/// How far products with aConstant * 2^aExponent are from the rounded exact ones, summed; ends early beyond `aLimit`.
std::uint64_t getMagnitudeErrorFromIdeal(ExaminedIntegers const& aExamined, QuantizedSlope const& aConstant,
                                         int aExponent, std::uint64_t aLimit);

/// How many points an exhaustive scan may have. The switch is a number of bits.
std::uint64_t perfectScanSize();

/// The constant nearest to the slope adjustment, at the input's own word length.
QuantizedSlope nearestSlope(double aSlopeAdjustment, fxpDataTypeProp const& aInputType);

/// The shortest constant that serves all examined integers as well as the exact slope, or the best one there is.
QuantizedSlope searchSlope(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInputType,
                           ExaminedIntegers aExamined);

} // namespace VARNEX
