#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/mpr/designRange/DesignMinMaxDiagnostic.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <boost/optional/optional.hpp>

#include <memory>
#include <vector>

/// Checks that a block's output stays between its design minimum and maximum:
///
///     const auto checker = DesignRangeCheck().makeMinMaxChecker(&min, kDoubleType, &max, kDoubleType, type, false);
///     if (checker->check(output, rows * columns))
///         for (auto const& violation : checker->diagnostics({rows, columns})) std::cout << violation.fMessage;

/// A checker keeps the violations of its last check, so only one thread may use it at a time.
class KTVARNEX_API DesignRangeCheckInterface {
public:
    virtual ~DesignRangeCheckInterface() = default;

    /// Returns whether the smallest or the largest value of the buffer violates its bound. A NaN is never a violation.
    /// `aCount` counts a complex element once, and both its parts are checked. The buffer need not be aligned. A null
    /// buffer throws `std::invalid_argument`, unless `aCount` is 0 or both bounds are switched off.
    virtual bool check(void const* aData, unsigned long aCount) = 0;

    /// Describes the violations of the last check, whose buffer must still be unchanged: at most one for the minimum,
    /// then one for the maximum, each at the first element that holds the extreme. If the dimensions don't cover that
    /// element, its linear index, counted from 1, is its only coordinate.
    virtual std::vector<DesignMinMaxDiagnostic> diagnostics(std::vector<unsigned long> const& aDims) const = 0;
};

/// Makes checkers. Each bound is one value of any type, which the checker copies. A bound is switched off if it is NaN,
/// a minimum of minus infinity or a maximum of plus infinity.
///
/// Throws `std::invalid_argument` for a null bound, for an unknown mode, and for a fixed-point or scaled-double type
/// whose word length is below 1, whose slope adjustment is not positive and finite, or whose bias is not finite.
class KTVARNEX_API DesignRangeCheck {
public:
    /// Casts the bounds into the data's type, rounding to nearest and saturating, and compares exactly with those: with
    /// steps of 0.25, a minimum of 0.3 lets 0.25 pass. A fixed-point bound whose slope adjustment differs from the
    /// data's can move further, because the cast quantizes the net slope; give it as a double to avoid that. Bounds for
    /// scaled doubles are not rounded. On boolean data a minimum of 0 or less and a maximum of 1 or more are not
    /// checked.
    std::unique_ptr<DesignRangeCheckInterface> makeMinMaxChecker(void const* aMin, fxpDataTypeProp const& aMinType,
                                                                 void const* aMax, fxpDataTypeProp const& aMaxType,
                                                                 fxpDataTypeProp const& aDataType,
                                                                 bool aIsComplex) const;

    /// Compares with the bounds as they are given. A value violates a bound if it lies beyond it by more than any one
    /// of the tolerances, so there is never a violation if all three are empty. The relative tolerance is multiplied by
    /// the magnitude of the bound. The bit tolerance is multiplied by the weight of the least significant bit of the
    /// data, which for a floating-point value is the spacing of its type at that value. The rounding error of a decimal
    /// slope or bias is no violation.
    std::unique_ptr<DesignRangeCheckInterface> makeMinMaxChecker(void const* aMin, fxpDataTypeProp const& aMinType,
                                                                 void const* aMax, fxpDataTypeProp const& aMaxType,
                                                                 fxpDataTypeProp const& aDataType, bool aIsComplex,
                                                                 ktboost::optional<double> aAbsoluteTolerance,
                                                                 ktboost::optional<double> aRelativeTolerance,
                                                                 ktboost::optional<double> aBitsTolerance) const;
};
