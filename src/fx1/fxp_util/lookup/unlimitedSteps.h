#pragma once

#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/roundedQuotient.h"

#include <cstdint>
#include <type_traits>

/// Steps that round to the grid of a type but are not limited to its range. An interpolation is made of these, and only
/// its result wraps or saturates. `Int` is `Integer`, or a machine integer that the caller knows to be long enough.
namespace lookup {

/// aDividend / aDivisor * 2^aUp, rounded. The divisor is not 0. An Int128 needs two bits to spare.
template <class Int>
Int scaledQuotient(Int const& aDividend, Int const& aDivisor, std::int64_t aUp, fxpModeRounding aRounding)
{
    const Int dividend = aUp > 0 ? aDividend << aUp : aDividend, divisor = aUp < 0 ? aDivisor << -aUp : aDivisor;
    if constexpr (std::is_same_v<Int, std::int64_t>)
        return mpr::divideRounded(dividend, divisor, aRounding);
    else
        return mpr::shiftRounded(mpr::quotientInQuarters(dividend << 1, divisor), 2, aRounding);
}

/// How quotients round on the block's target, which is only asked in the simplest mode.
inline fxpModeRounding divisionRounding(fxpBlockProperties* aBlock, fxpModeRounding aRounding)
{
    return mpr::quotientRounding(aRounding,
                                 aRounding == FXP_ROUND_SIMPLEST &&
                                     hardwareOf(clientOrNullClient(aBlock)).getHWIntDivRndMode() == HW_ROUND_FLOOR);
}

} // namespace lookup
