#pragma once

#include <ktvarnex/export.h>

#include <optional>

namespace VARNEX {

/// A fraction; both parts are integers, and not negative.
template <class Number> struct RatResult {
    Number numerator;
    Number denominator;
};

/// The shortest fraction within a relative tolerance of a positive finite value; none when 22 steps don't reach it.
KTVARNEX_API std::optional<RatResult<double>> rat(double aValue, double aTolerance);

} // namespace VARNEX
