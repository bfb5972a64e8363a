#pragma once

#include <ktvarnex/type_basic/dataTypeFunctions.h>

namespace VARNEX {

/// Whether the stored value of a scaled double lies outside the range that its word length and sign allow.
inline bool exceedsWord(double aStored, fxpDataTypeProp const& aType)
{
    return aStored > fxpDataTypeStoredIntLimit(&aType, FIXPT_LIMIT_MAX) ||
           aStored < fxpDataTypeStoredIntLimit(&aType, FIXPT_LIMIT_MIN);
}

} // namespace VARNEX
