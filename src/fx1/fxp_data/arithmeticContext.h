#pragma once

#include "fx1/fxp_data/raise.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>

namespace FXP {

inline const MathMode kNearest(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);

/// For arithmetic without a target: all its integers have 128 bits, and nobody hears of events.
fxpBlockProperties* getArithmeticContext();

/// The record of a type whose values can be stored: a stored integer has 1 to 128 bits.
inline fxpDataTypeProp const& storable(DataType const& aType)
{
    fxpDataTypeProp const& record = aType.getFxpDataTypeProp();
    if (!isFloating(record) && (record.wordLength < 1 || record.wordLength > FXP_MAX_BITS))
        raise<TessarilFixedPoint::data::UnrecognizedFxpEncoding>();
    return record;
}

} // namespace FXP
