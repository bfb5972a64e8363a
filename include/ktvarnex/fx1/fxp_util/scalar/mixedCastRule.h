#pragma once

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

#include <memory>

/// In which precision a cast between a floating and a fixed-point type is exact enough.

namespace DatatypeRules {

/// A rule for the net scaling of one cast, which it copies. Give `combineResults` the input's result first: the output
/// only has a say when the input is an integer that a half holds.
KTVARNEX_API std::unique_ptr<FloatingPointPromotionRule>
makeFloatingPointPromotionMixedCastRule(CastMixFloatFixptRealization const& aCast);

} // namespace DatatypeRules
