#include "mpr/exact/scaledComparison.h"

#include "mpr/exact/divide.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace mpr {

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

/// Returns the error that a term may have because its constant is a rounded decimal.
double roundingNoise(double aConstant, double aTerm)
{
    constexpr int kShortBits = 40;
    const bool isShort =
        aConstant == 0.0 || exactFloat(aConstant).value.trailingZeros() >= kDoubleFormat.mantissaBits - kShortBits;
    return isShort ? 0.0 : std::abs(aTerm) * 0x1p-51;
}

/// Returns that error for a real-world value under a type's slope and bias.
double scalingNoise(fxpDataTypeProp const& aType, double aNumber)
{
    return roundingNoise(aType.slopeAdjustmentFactor, aNumber - aType.bias) + roundingNoise(aType.bias, aType.bias);
}

/// Only rounded constants make noise at an infinite value.
bool hasDecimals(fxpDataTypeProp const& aType)
{
    return !isBinaryPoint(aType) && scalingNoise(aType, kInfinity) != 0.0;
}

/// Returns that error for a real-world value of a floating type. A single or a half is too short to tell whether it was
/// rounded, so it counts as all numbers that round to it. A scaled double is rounded before its bias is added.
static double floatingNoise(double aNumber, fxpDataTypeProp const& aType)
{
    if (isScaledDouble(aType)) return (std::abs(aNumber) + std::abs(aNumber - aType.bias)) * 0x1p-51;
    if (isDoubleMode(aType)) return roundingNoise(aNumber, aNumber);
    FloatingFormat const& format = floatingFormat(aType);
    return std::ldexp(1.0, std::ilogb(std::max(std::abs(aNumber), format.smallestNormal)) - format.mantissaBits);
}

/// The last two arguments of `compareWithNoise`.
struct Tolerance {
    double noise = 0.0, unit = 0.0;
};

/// Returns the tolerance between a floating-point number and a value of a fixed-point type. Beside exact constants, the
/// number is exact, too.
///
/// `Unit::coarser` is for a search. The number can be coarser than the type there, and then its own precision is the
/// unit, or the search would miss a decimal that was rounded to the number. To a half, clearly different values round,
/// so it always takes the type's slope.
static Tolerance toleranceBeside(double aNumber, fxpDataTypeProp const& aNumberType, fxpDataTypeProp const& aType,
                                 Unit aUnit)
{
    const bool usesPrecision = aUnit == Unit::coarser && !isHalf(aNumberType);
    const bool isSingle = usesPrecision && isSingleMode(aNumberType);
    // Below a power of two, singles lie half as far apart as above it: 2^-19 below 32, and 2^-18 above. A number
    // slightly closer to 0, here 31.99999997, gives the smaller noise. It also differs from the bias, where the slope
    // would seem to make no noise.
    constexpr double kSlightlyCloserToZero = 1.0 - 0x1p-30;
    if (isSingle) aNumber *= kSlightlyCloserToZero;

    const double scaling = scalingNoise(aType, aNumber);
    if (scaling == 0.0) return {};
    const double noise = scaling + floatingNoise(aNumber, aNumberType), slope = totalSlope(aType);
    if (isSingle) return {noise, kInfinity}; // the noise is only half the distance between singles anyway
    if (!usesPrecision) return {noise, slope};
    // A quarter of this covers one rounding of each constant and of the number. It still tells apart the microseconds
    // of today's dates.
    const double precision = scaling + std::abs(aNumber) * 0x1p-51;
    return {noise, std::max(slope, precision)};
}

/// The most by which equal values may differ, with the arguments of `compareWithNoise`.
static double allowance(double aNoise, double aUnit) { return std::min(aNoise, aUnit / 4); }

int compareWithNoise(ExactValue const& aFirst, ExactValue const& aSecond, double aNoise, double aUnit)
{
    const int order = compare(aFirst, aSecond);
    if (order == 0 || aNoise == 0.0) return order;
    // The allowance is added to one value. Their difference could have as many bits as their exponents are apart.
    return compare(aFirst, add(aSecond, exactFloat(order * allowance(aNoise, aUnit)))) == order ? order : 0;
}

/// A real-world value as a double, and the most by which it can miss the value that was meant. Most values lie further
/// apart than that, which saves the exact comparison.
struct Approximation {
    Approximation(Integer const& aStored, fxpDataTypeProp const& aType)
        : value(toDouble(aStored, aType.fixedExponent) * aType.slopeAdjustmentFactor + aType.bias),
          error((std::abs(value) + 2.0 * std::abs(aType.bias)) * 0x1p-49 + std::numeric_limits<double>::min())
    {
    }
    Approximation(double aValue, double aNoise) : value(aValue), error(std::abs(aValue) * 0x1p-49 + aNoise) {}

    double value, error;
};

int compareScaled(Integer const& aFirst, fxpDataTypeProp const& aFirstType, Integer const& aSecond,
                  fxpDataTypeProp const& aSecondType, Unit aUnit)
{
    const Approximation first(aFirst, aFirstType), second(aSecond, aSecondType);
    const double error = first.error + second.error;
    if (first.value - second.value > error) return 1;
    if (second.value - first.value > error) return -1;
    const auto [finer, coarser] = std::minmax({totalSlope(aFirstType), totalSlope(aSecondType)});
    const double noise = scalingNoise(aFirstType, first.value) + scalingNoise(aSecondType, second.value);
    return compareWithNoise(scale(aFirst, aFirstType), scale(aSecond, aSecondType), noise,
                            aUnit == Unit::finer ? finer : coarser);
}

int compareScaled(Integer const& aStored, fxpDataTypeProp const& aType, double aNumber)
{
    return compareWithFloating(aStored, aType, aNumber, kDoubleType);
}

int compareWithFloating(Integer const& aStored, fxpDataTypeProp const& aType, double aNumber,
                        fxpDataTypeProp const& aNumberType, Unit aUnit)
{
    const Approximation value(aStored, aType), number(aNumber, floatingNoise(aNumber, aNumberType));
    const double error = value.error + number.error;
    if (value.value - aNumber > error) return 1;
    if (aNumber - value.value > error) return -1;
    const auto [noise, unit] = toleranceBeside(aNumber, aNumberType, aType, aUnit);
    return compareWithNoise(scale(aStored, aType), exactFloat(aNumber), noise, unit);
}

int signOfScaled(Integer const& aStored, fxpDataTypeProp const& aType)
{
    if (aType.bias == 0.0) return aStored.sign();
    const Approximation number(aStored, aType);
    if (std::abs(number.value) > number.error) return number.value > 0.0 ? 1 : -1;
    if (number.value == 0.0 &&
        aStored ==
            quantize(-aType.bias / aType.slopeAdjustmentFactor, aType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value)
        return 0;
    // The bias is compared, not added: the exact sum can have as many bits as the two exponents are apart.
    return compareWithNoise(scale(aStored, withoutBias(aType)), exactFloat(-aType.bias),
                            scalingNoise(aType, number.value), totalSlope(aType));
}

/// Adds the most that rounding errors may have taken from a value.
static ExactValue raise(ExactValue const& aValue, Tolerance const& aTolerance)
{
    return aTolerance.noise == 0.0 ? aValue : add(aValue, exactFloat(allowance(aTolerance.noise, aTolerance.unit)));
}

/// Returns the floor in the grid of a type. `aExactValue()` is asked for if a double can't decide.
template <class ExactValueOf>
static Int128 floorOf(Approximation const& aNumber, fxpDataTypeProp const& aTo, ExactValueOf const& aExactValue)
{
    const Approximation bias(0, aTo);
    const double slope = totalSlope(aTo), steps = (aNumber.value - bias.value) / slope, whole = std::floor(steps);
    const double error = (aNumber.error + bias.error) / slope + std::abs(steps) * 0x1p-49;
    if (steps - whole > error && whole + 1.0 - steps > error)
        return fit(Int128(std::int64_t(whole)), aTo, FXP_OVERFLOW_SATURATE).value;

    const ExactValue value = aExactValue();
    const Integer nearest = error < 0.5 ? Integer(std::int64_t(std::round(steps))) : nearestStored(value, aTo);
    const bool isAbove = compare(scale(nearest, aTo), value) > 0;
    return fit(nearest - Int128(isAbove), aTo, FXP_OVERFLOW_SATURATE).value.lowBits128();
}

Int128 floorScaled(Integer const& aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo)
{
    const Approximation number(aStored, aFrom);
    return floorOf(number, aTo, [&] {
        return raise(scale(aStored, aFrom), {scalingNoise(aFrom, number.value) + scalingNoise(aTo, number.value),
                                             std::max(totalSlope(aFrom), totalSlope(aTo))});
    });
}

Int128 floorOfFloating(double aNumber, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo)
{
    return floorOf(Approximation(aNumber, floatingNoise(aNumber, aFrom)), aTo,
                   [&] { return raise(exactFloat(aNumber), toleranceBeside(aNumber, aFrom, aTo, Unit::coarser)); });
}

double floorScaledToDouble(Integer const& aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo)
{
    const double number = Approximation(aStored, aFrom).value;
    if (isBinaryPoint(aFrom) && aStored.length() <= kDoubleFormat.mantissaBits) return number;
    const ExactValue value = raise(scale(aStored, aFrom), toleranceBeside(number, aTo, aFrom, Unit::coarser));
    const std::int64_t excess = std::max<std::int64_t>(value.value.length() - kDoubleFormat.mantissaBits, 0);
    return toDouble(value.value >> excess, value.type.fixedExponent + excess);
}

} // namespace mpr
