#pragma once

#include "fx1/fxp_data/raise.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>

namespace FXP {

inline const MathMode kNearest(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);

/// Returns the shared block for operations under a `MathMode`. Its target has only 128-bit integers, and it reports no
/// events. Defined in DataValue.cpp, beside the other shared block.
fxpBlockProperties* getArithmeticContext();

/// Returns the type's record. Throws when a fat value can't hold its stored integer, which must have 1 to 128 bits.
inline fxpDataTypeProp const& checkedRecord(DataType const& aType)
{
    fxpDataTypeProp const& record = aType.getFxpDataTypeProp();
    if (!isFloating(record) && (record.wordLength < 1 || record.wordLength > FXP_MAX_BITS))
        raise<TessarilFixedPoint::data::UnrecognizedFxpEncoding>();
    return record;
}

} // namespace FXP
