#pragma once

#include <ktvarnex/export.h>

#include <optional>

/// Rational approximation of a double.

namespace VARNEX {

/// A fraction whose numerator and denominator are non-negative integers.
template <class Number> struct RatResult {
    Number numerator;
    Number denominator;
};

/// Expands a positive finite value as a continued fraction and returns the first convergent within the relative
/// tolerance. Returns nothing for any other value, or when 22 terms don't reach the tolerance.
KTVARNEX_API std::optional<RatResult<double>> rat(double aValue, double aTolerance);

} // namespace VARNEX
