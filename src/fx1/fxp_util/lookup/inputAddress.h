#pragma once

#include "fx1/fxp_util/loops/fastRoads.h"

#include <cstdint>

namespace lookup {

/// Where an input element lies. A complex input that the client has let pass counts as a real array.
inline char const* inputAddress(ArrayView aIn, std::uint64_t aIndex)
{
    if (aIn.array.isDiscontiguous == 1) return static_cast<char const* const*>(aIn.data)[aIndex];
    return static_cast<char const*>(aIn.data) + aIndex * aIn.array.elementSize;
}

} // namespace lookup
