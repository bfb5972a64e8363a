#pragma once

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>

/// The word length for operations that take any element as a pattern of bits. A scaled double lies in 8 bytes, and may
/// name a word that is longer.
inline int lengthInContainer(fxpDataTypeProp const& aType)
{
    return std::min(aType.wordLength, 8 * int(fxpDataTypeProp_GetSize(&aType)));
}
