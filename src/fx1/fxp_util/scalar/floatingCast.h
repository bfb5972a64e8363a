#pragma once

#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

/// Casts with a floating side.

/// The output's stored value in the precision of `Calc`: double, float or half_t.
template <class Calc> Calc applyCastRealization(Calc aStored, CastMixFloatFixptRealization const& aCast);

/// The net types of a cast between any types. A floating input becomes a scaled double.
void fxpCastGetNetNominalDatatypes(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                   fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType);
