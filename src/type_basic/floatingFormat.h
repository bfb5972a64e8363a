#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <limits>

/// The precision and the range of half, single and double.

struct FloatingFormat {
    int mantissaBits;                      ///< the hidden bit included; every integer of this many bits is exact
    int smallestExponent, largestExponent; ///< of the powers of two that the format holds, subnormals included
    double smallestNormal, largestFinite;
};

inline constexpr FloatingFormat kHalfFormat = {11, -24, 15, 0x1p-14, 65504.0};
inline constexpr FloatingFormat kSingleFormat = {24, -149, 127, 0x1p-126, std::numeric_limits<float>::max()};
inline constexpr FloatingFormat kDoubleFormat = {53, -1074, 1023, 0x1p-1022, std::numeric_limits<double>::max()};

/// Returns the format in which a floating type is stored. A scaled double is stored as a double: its word length and
/// scaling are ignored.
inline FloatingFormat const& floatingFormat(fxpDataTypeProp const& aType)
{
    return isHalf(aType) ? kHalfFormat : isSingleMode(aType) ? kSingleFormat : kDoubleFormat;
}
