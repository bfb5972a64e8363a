#pragma once

#include "dataTypeUtil/promotionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"

#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>

/// The steps of a cast in which at least one type is floating point.

/// Applies the net slope and bias to a stored input, in the precision of `Calc`: double, float or half_t.
template <class Calc> Calc applyCastRealization(Calc aStored, CastMixFloatFixptRealization const& aCast);

/// Scales an input and returns what `aStore(value)` returns for the result. `aLoad(Calc{})` returns the stored input as
/// a `Calc`. The cast's own precision is used unless it would lose a value that the output may hold: then double is.
/// It is inlined because each element would otherwise cost 20 more instructions.
template <class Load, class Store>
[[gnu::always_inline]] inline auto scaleInput(CastMixFloatFixptRealization const& aCast, Load const& aLoad,
                                              Store const& aStore)
{
    if (aCast.CalcUseSingle()) {
        const float stored = aLoad(float{});
        if (!exceedsCalcType(stored, aCast.ApproachNetSlope())) return aStore(applyCastRealization(stored, aCast));
    } else if (!aCast.CalcUseDouble()) {
        const half_t stored = aLoad(half_t{}), scaled = applyCastRealization(stored, aCast);
        if (!exceedsHalf(stored, scaled, *aCast.pFxpDtpY())) return aStore(scaled);
    }
    return aStore(applyCastRealization(aLoad(double{}), aCast));
}

/// Returns the constants of a cast as the promotion rules take them.
DatatypeRules::CastScaling castScalingOf(CastMixFloatFixptRealization const& aCast);

/// Rewrites a cast so that the input type carries the whole net scaling and the output type has none. A double or
/// single input becomes a scaled double unless the net scaling is trivial.
void fxpCastGetNetNominalDatatypes(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                   fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType);
