#pragma once

#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <cstdint>

/// The descriptor that goes with a buffer of real elements. It points at the type, which must outlive it.
inline fxpArrayProp_tag describe(fxpDataTypeProp const& aType, std::uint64_t aCount)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, false, &aType, &aType);
    array.numElements = array.numRows = array.width = aCount;
    return array;
}
/// A temporary type would be gone before the descriptor is used: give it a name first.
fxpArrayProp_tag describe(fxpDataTypeProp const&& aType, std::uint64_t aCount) = delete;
