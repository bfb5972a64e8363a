#include "mpr/numericError/NumericErrorCalculator.h"

#include "mpr/exact/divide.h"
#include "mpr/exact/scaledComparison.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "util/exactMath.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace mpr {

static constexpr double kInfinity = std::numeric_limits<double>::infinity();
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

/// Returns the error that an element may have because its double, or a constant of its type, is a rounded decimal.
static double noiseOf(Element const& aElement)
{
    const double number = toDouble(aElement);
    return isDoubleMode(aElement.type) ? roundingNoise(number, number) : scalingNoise(aElement.type, number);
}

/// Returns the weight of the least significant bit, which a half, single or double doesn't have.
static double stepOf(fxpDataTypeProp const& aType) { return isTrueFloat(aType) ? kInfinity : totalSlope(aType); }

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
    ExactValue const& error = std::get<ExactValue>(fError);
    const ExactValue bound = multiply(exactFloat(aTolerance), unit);
    if (!hasDecimals(fValue.type) && !hasDecimals(fReference.type)) return compare(error, bound);
    return compareWithNoise(error, bound, noiseOfDecimals(aTolerance, aUnit),
                            std::min(stepOf(fValue.type), stepOf(fReference.type)));
}

/// Returns how far rounded decimals can shift the error and its bound against each other.
double NumericErrorCalculator::noiseOfDecimals(double aTolerance, Unit aUnit) const
{
    fxpDataTypeProp const &value = fValue.type, &reference = fReference.type;
    const double error = getError();
    // The noise of the bound. It matters only where the bound is about as large as the error.
    double noise = roundingNoise(aTolerance, error) + roundingNoise(value.slopeAdjustmentFactor, error);
    if (aUnit == Unit::reference) noise += std::abs(aTolerance) * noiseOf(fReference);

    const bool shareSlope = value.slopeAdjustmentFactor == reference.slopeAdjustmentFactor && !isTrueFloat(value) &&
                            !isTrueFloat(reference);
    if (!shareSlope) return noise + noiseOf(fValue) + noiseOf(fReference);
    // A common slope adjustment is applied only to the distance of the stored integers, and a common bias cancels out.
    if (value.bias == reference.bias) return noise;
    return noise + scalingNoise(value, error + reference.bias) + scalingNoise(reference, reference.bias);
}

int compareAsMeant(Element const& aValue, double aNumber)
{
    if (aNumber == 0.0 && aValue.type.bias == 0.0) return sign(aValue);
    return NumericErrorCalculator(aValue, {&aNumber, kDoubleType}).compareErrorWithAbsoluteTolerance(0.0);
}

} // namespace mpr
