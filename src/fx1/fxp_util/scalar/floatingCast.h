#pragma once

#include "dataTypeUtil/promotionSteps.h"

#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

/// The steps of a cast in which at least one type is floating point.

/// Applies the net slope and bias to a stored input, in the precision of `Calc`: double, float or half_t.
template <class Calc> Calc applyCastRealization(Calc aStored, CastMixFloatFixptRealization const& aCast);

/// Returns the constants of a cast as the promotion rules take them.
DatatypeRules::CastScaling castScalingOf(CastMixFloatFixptRealization const& aCast);

/// Rewrites a cast so that the input type carries the whole net scaling and the output type has none. A double or
/// single input becomes a scaled double unless the net scaling is trivial.
void fxpCastGetNetNominalDatatypes(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                   fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType);
