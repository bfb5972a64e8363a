#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

/// The names of the containers of single elements, by container index.
inline constexpr const char* mprContainerTypeNames[] = {
    "int8", "uint8", "int16", "uint16", "int32", "uint32", "int64", "uint64", "double", "single", "logical",
};

/// The host's name for the container of a type. A half lies in an unsigned integer, a word of more than 64 bits in
/// several "uint64"; an unknown mode counts as boolean.
inline const char* getContainerTypeName(fxpDataTypeProp const& aType)
{
    if (isDoubleOrScaledDouble(aType)) return mprContainerTypeNames[8];
    if (isSingleMode(aType)) return mprContainerTypeNames[9];
    if (!isFixedPoint(aType) && aType.mode != FXP_MODE_HALF) return mprContainerTypeNames[10];

    const int bits = aType.wordLength;
    const int signedIndex = bits <= 8 ? 0 : bits <= 16 ? 2 : bits <= 32 ? 4 : 6;
    const bool hasSign = isFixedPoint(aType) && isSigned(aType) && bits <= 64;
    return mprContainerTypeNames[hasSign ? signedIndex : signedIndex + 1];
}
