#pragma once

/// What the searches for fractions share.

namespace VARNEX {

/// How close a fraction must come to count as the value.
inline constexpr double kRatTolerance = 0x1p-50;

/// The nearest integer, halves up. From 2^52 on every value is one.
double roundToInteger(double aValue);

} // namespace VARNEX
