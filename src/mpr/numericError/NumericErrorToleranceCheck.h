#pragma once

#include "mpr/numericError/NumericErrorCalculator.h"

#include <ktplatform/boost.h>

#include <boost/optional/optional.hpp>

#include <cstdint>

/// What `checkTolerances` is asked.
enum class ToleranceSide : std::uint8_t {
    Above,  ///< Is the error greater than the bound of some tolerance?
    Below,  ///< Is it less than the negated bound of some tolerance?
    Within, ///< Is its magnitude at most the bound of every tolerance? An error of zero always passes.
};

/// Holds up to three tolerances. They are used as they are given, even if they are negative or NaN.
struct NumericErrorToleranceCheck {
    ktboost::optional<double> fAbsoluteTolerance, fRelativeTolerance, fBitTolerance;

    /// A comparison with a NaN neither exceeds a tolerance nor meets it. Without tolerances every error is within.
    bool checkTolerances(mpr::NumericErrorCalculator const& aCalculator, ToleranceSide aSide) const;
};
