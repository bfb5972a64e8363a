#pragma once

#include "export.h"

#include <optional>

namespace VARNEX {

/// A fraction; both parts are integers, and not negative.
template <class Number> struct RatResult {
    Number numerator;
    Number denominator;
};

/// How close a fraction must come to count as the value.
inline constexpr double kRatTolerance = 0x1p-50;

/// The shortest fraction within a relative tolerance of a positive finite value; none when 22 steps don't reach it.
KTVARNEX_API std::optional<RatResult<double>> rat(double aValue, double aTolerance);

/// The nearest integer, halves up. From 2^52 on every value is one.
double roundToInteger(double aValue);

} // namespace VARNEX
