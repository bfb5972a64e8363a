#pragma once

#include <cmath>

/// Helpers shared by the searches for rational approximations.

namespace VARNEX {

/// The relative error up to which a fraction counts as equal to a value.
inline constexpr double kRatTolerance = 0x1p-50;

/// Rounds to the nearest integer, ties upwards. Values from 2^52 on are integers already and stay unchanged.
inline double roundToInteger(double aValue) { return std::fabs(aValue) < 0x1p52 ? std::floor(aValue + 0.5) : aValue; }

} // namespace VARNEX
