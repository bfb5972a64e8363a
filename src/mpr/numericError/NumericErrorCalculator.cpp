#include "mpr/numericError/NumericErrorCalculator.h"

#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "util/exactMath.h"

#include <cmath>
#include <limits>

namespace mpr {

static constexpr double kNoNumber = -std::numeric_limits<double>::quiet_NaN(); // the NaN that `subtract` gives

static bool areDoubles(Element const& aFirst, Element const& aSecond)
{
    return isDoubleMode(aFirst.type) && isDoubleMode(aSecond.type);
}

static double rounded(ExactValue const& aValue) { return toDouble(aValue.value, aValue.type.fixedExponent); }

/// Returns the quotient, rounded first to a signed 64-bit word at best precision and then to a double. The divisor must
/// not be zero.
static double fittedQuotient(ExactValue const& aDividend, ExactValue const& aDivisor)
{
    // The operands' exponents are applied last, because their difference need not fit the exponent of a type.
    const fxpDataTypeProp type = makeFixedPoint(true, 64, int(aDividend.value.length() - aDivisor.value.length() - 62));
    const Quotient quotient =
        divide({aDividend.value, withoutScaling(aDividend.type)}, {aDivisor.value, withoutScaling(aDivisor.type)}, type,
               FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false);
    return toDouble(quotient.value,
                    std::int64_t{type.fixedExponent} + aDividend.type.fixedExponent - aDivisor.type.fixedExponent);
}

/// Whether the value is a floating power of two and its reference lies towards zero, where the spacing is half as wide.
static bool facesFinerSpacing(Element const& aValue, int aErrorSign)
{
    if (!isTrueFloat(aValue.type)) return false;

    // The smallest normal half is included, although the subnormal numbers below it have the same spacing.
    const double smallest = floatingFormat(aValue.type).smallestNormal * (isHalf(aValue.type) ? 1 : 2);
    const double value = toDouble(aValue), magnitude = std::fabs(value);
    int exponent = 0;
    return magnitude >= smallest && fxpFrexp(magnitude, &exponent) == 0.5 && (value > 0.0) == (aErrorSign > 0);
}

NumericErrorCalculator::NumericErrorCalculator(Element const& aValue, Element const& aReference)
    : fValue(aValue), fReference(aReference),
      fError(areDoubles(aValue, aReference) ? Difference(getValue() - getReference()) : subtract(aValue, aReference))
{
}

double NumericErrorCalculator::getError() const
{
    ExactValue const* const exact = std::get_if<ExactValue>(&fError);
    return exact != nullptr ? rounded(*exact) : std::get<double>(fError);
}

double NumericErrorCalculator::getRelativeError() const
{
    if (areDoubles(fValue, fReference)) return getError() / getReference();
    if (!isFinite(fReference)) return kNoNumber;

    const int referenceSign = sign(fReference);
    ExactValue const* const exact = std::get_if<ExactValue>(&fError);
    if (exact != nullptr && referenceSign != 0) return fittedQuotient(*exact, exactValue(fReference));

    // The error is not finite or the reference is zero, so the result is infinite or NaN and only the signs matter. A
    // floating-point reference is used as it is, because -0.0 changes the sign of the infinity.
    const double dividend = exact != nullptr ? getErrorSign() : getError();
    return dividend / (isTrueFloat(fReference.type) ? getReference() : referenceSign);
}

double NumericErrorCalculator::getErrorInEps() const
{
    if (ExactValue const* const exact = std::get_if<ExactValue>(&fError))
        return fittedQuotient(*exact, spacing(fValue));
    if (!isTrueFloat(fValue.type)) return getError(); // infinite or NaN in any unit
    return isFinite(fValue) ? getError() / rounded(spacing(fValue)) : kNoNumber;
}

ExactValue NumericErrorCalculator::sizeOf(Unit aUnit) const
{
    if (aUnit == Unit::one) return {1, makeFixedPoint(false, 1)};
    if (aUnit == Unit::reference) {
        const ExactValue reference = exactValue(fReference);
        return reference.value.sign() < 0 ? negate(reference) : reference;
    }
    ExactValue eps = spacing(fValue);
    if (facesFinerSpacing(fValue, getErrorSign())) --eps.type.fixedExponent;
    return eps;
}

int NumericErrorCalculator::compareError(double aTolerance, Unit aUnit) const
{
    if (double const* const error = std::get_if<double>(&fError)) {
        if (!std::isfinite(*error)) return compareValueWithReference();
        return compareDoubles(*error, aTolerance * rounded(sizeOf(aUnit)));
    }
    const ExactValue unit = sizeOf(aUnit);
    // Against an infinite or NaN bound all finite errors compare alike, so 0 stands in for the error. An infinite
    // tolerance times a reference of zero is a NaN bound.
    if (!std::isfinite(aTolerance)) return compareDoubles(0.0, aTolerance * unit.value.sign());
    return compare(std::get<ExactValue>(fError), multiply(exactFloat(aTolerance), unit));
}

} // namespace mpr
