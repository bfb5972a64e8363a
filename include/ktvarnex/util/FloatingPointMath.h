#pragma once

#include <ktvarnex/export.h>

#include <cstdint>

/// Half precision as bit patterns, for callers without the platform's half type. Rounds to the nearest, ties to
/// even; a NaN keeps only its sign on the way to half.
namespace FloatingPointMath {

KTVARNEX_API std::uint16_t single2half(float aValue);
KTVARNEX_API std::uint16_t double2half(double aValue);
KTVARNEX_API float half2single(std::uint16_t aHalf);
KTVARNEX_API double half2double(std::uint16_t aHalf);

} // namespace FloatingPointMath
