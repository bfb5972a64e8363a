#pragma once

#include "mpr/exact/element.h"

namespace mpr {

/// How far a value lies from its reference. The error is value minus reference. Two doubles are measured in double
/// arithmetic, every other pair exactly.
///
/// A decimal slope or bias is a rounded double: 200 steps of 0.1 are a little more than 20. The error contains such
/// rounding errors, but an error that lies beyond its bound only because of them counts as equal to the bound.
///
/// The calculator borrows the data and the types of both elements. Comparisons return the codes of `mpr::compare`.
class NumericErrorCalculator {
public:
    NumericErrorCalculator(Element const& aValue, Element const& aReference);

    double getValue() const { return toDouble(fValue); }
    double getReference() const { return toDouble(fReference); }
    double getError() const;
    /// The error divided by the reference with its sign. An exact quotient is rounded to 64 bits, then to double.
    double getRelativeError() const;
    /// The error divided by `mpr::spacing` of the value, rounded in the same way. NaN for an infinite half, single or
    /// double, which has no spacing.
    double getErrorInEps() const;
    int getErrorSign() const { return sign(fError); }

    int compareValueWithReference() const { return compare(fValue, fReference); }

    // These three compare the error with a bound, which has the sign of the tolerance. If the error is not finite,
    // they compare the value with the reference instead.

    /// The bound is the tolerance.
    int compareErrorWithAbsoluteTolerance(double aTolerance) const { return compareError(aTolerance, Unit::one); }
    /// The bound is the tolerance times the magnitude of the reference.
    int compareErrorWithRelativeTolerance(double aTolerance) const { return compareError(aTolerance, Unit::reference); }
    /// The bound is the tolerance times the spacing at the value. At a power of two, floating numbers lie twice as
    /// close on the side of zero, and that spacing counts if the reference is on that side.
    int compareErrorWithBitTolerance(double aTolerance) const { return compareError(aTolerance, Unit::bit); }

private:
    /// What a tolerance is a multiple of.
    enum class Unit { one, reference, bit };

    ExactValue sizeOf(Unit aUnit) const;
    int compareError(double aTolerance, Unit aUnit) const;
    double noiseOfDecimals(double aTolerance, Unit aUnit) const;

    Element fValue, fReference;
    Difference fError; ///< a double if both elements are doubles, or if one is not finite
};

/// Compares a value with a number, from which the rounding error of a decimal slope or bias doesn't tell it apart.
int compareAsMeant(Element const& aValue, double aNumber);

} // namespace mpr
