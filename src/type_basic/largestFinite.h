#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <limits>

/// Returns the largest finite number that the storage of a floating type holds. A scaled double is stored as a double:
/// its word length and scaling are ignored.
inline double largestFinite(fxpDataTypeProp const& aType)
{
    if (isHalf(aType)) return 65504.0;
    return isSingleMode(aType) ? std::numeric_limits<float>::max() : std::numeric_limits<double>::max();
}
