#pragma once

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>

/// The bytes of an element that go through a fat value: its container, or the lowest 16 bytes of a longer word.
inline int usedContainerSize(fxpDataTypeProp const& aType)
{
    return std::min(int(fxpDataTypeProp_GetSize(&aType)), FXP_MAX_BITS / 8);
}

/// The word length for operations that take any element as a pattern of bits. A scaled double lies in 8 bytes, and may
/// name a word that is longer.
inline int lengthInContainer(fxpDataTypeProp const& aType)
{
    return std::clamp(aType.wordLength, 1, 8 * usedContainerSize(aType));
}
