#pragma once

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

#include <memory>

/// The rule that chooses half, single or double precision for a cast between a floating-point and a fixed-point type.

namespace DatatypeRules {

/// Creates the rule for the net scaling of `aCast`, which it copies. Pass the input's result to `combineResults` first:
/// the output's result only counts when the input is an integer that fits a half.
KTVARNEX_API std::unique_ptr<FloatingPointPromotionRule>
makeFloatingPointPromotionMixedCastRule(CastMixFloatFixptRealization const& aCast);

} // namespace DatatypeRules
