/*
 * Replaces a type record by a standard one where its mode settles the matter, and otherwise
 * returns it unchanged once its fields pass the checks.
 */
#include "mpr/numericError/measuredType.h"

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <cmath>
#include <stdexcept>

fxpDataTypeProp mpr::measuredType(fxpDataTypeProp const& aType)
{
    if (isDoubleMode(aType)) return kDoubleType;
    if (isSingleMode(aType)) return kSingleType;
    if (isHalf(aType)) return kHalfType;
    if (isBoolean(aType) || aType.mode > FXP_MODE_HALF) return kBooleanType;

    if (aType.wordLength < 1 || (aType.mode == FXP_MODE_HALF && aType.wordLength > FXP_MAX_BITS))
        throw std::invalid_argument("the word length of a data type is out of range");
    // `isfinite` has to be asked as well, because `<= 0.0` is false for a NaN and would let it
    // through.
    if (!std::isfinite(aType.slopeAdjustmentFactor) || aType.slopeAdjustmentFactor <= 0.0)
        throw std::invalid_argument("the slope adjustment of a data type must be positive and finite");
    if (!std::isfinite(aType.bias)) throw std::invalid_argument("the bias of a data type must be finite");
    return aType;
}
