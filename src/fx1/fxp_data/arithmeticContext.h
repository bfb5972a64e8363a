#pragma once

#include "fx1/fxp_data/raise.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>

namespace FXP {

/// For arithmetic without a target: all its integers have 128 bits, and nobody hears of events.
fxpBlockProperties* getArithmeticContext();

/// The record of a type whose values can be stored: a value has no room for a longer integer.
inline fxpDataTypeProp const& storable(DataType const& aType)
{
    if (aType.isTrueFixpt() && aType.wordLength() > FXP_MAX_BITS)
        raise<TessarilFixedPoint::data::UnrecognizedFxpEncoding>();
    return aType.getFxpDataTypeProp();
}

} // namespace FXP
