#pragma once

#include <ktvarnex/export.h>

#include <cstdint>

/// Conversions to and from IEEE 754 half precision, given as bit patterns. Converting to half rounds to nearest, ties
/// to even, and drops the payload of a NaN. Converting from half is exact.
namespace FloatingPointMath {

KTVARNEX_API std::uint16_t single2half(float aValue);
KTVARNEX_API std::uint16_t double2half(double aValue);
KTVARNEX_API float half2single(std::uint16_t aHalf);
KTVARNEX_API double half2double(std::uint16_t aHalf);

} // namespace FloatingPointMath
