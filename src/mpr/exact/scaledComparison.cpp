#include "mpr/exact/scaledComparison.h"

#include "mpr/exact/divide.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace mpr {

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

/// `aNoise` is the sum of the errors of both values, and `aUnit` the smaller of their slopes.
int compareWithNoise(ExactValue const& aFirst, ExactValue const& aSecond, double aNoise, double aUnit)
{
    constexpr double kTinyPart = 0.25;
    const int order = compare(aFirst, aSecond);
    if (order == 0 || aNoise == 0.0) return order;
    // The allowance is added to one value. Their difference could have as many bits as their exponents are apart.
    const ExactValue allowance = exactFloat(order * std::min(aNoise, aUnit * kTinyPart));
    return compare(aFirst, add(aSecond, allowance)) == order ? order : 0;
}

/// A real-world value as a double, and the most by which it can miss the value that was meant. Most values lie further
/// apart than that, which saves the exact comparison.
struct Approximation {
    Approximation(Integer const& aStored, fxpDataTypeProp const& aType)
        : value(toDouble(aStored, aType.fixedExponent) * aType.slopeAdjustmentFactor + aType.bias),
          error((std::abs(value) + 2.0 * std::abs(aType.bias)) * 0x1p-49 + std::numeric_limits<double>::min())
    {
    }
    double value, error;
};

int compareScaled(Integer const& aFirst, fxpDataTypeProp const& aFirstType, Integer const& aSecond,
                  fxpDataTypeProp const& aSecondType)
{
    const Approximation first(aFirst, aFirstType), second(aSecond, aSecondType);
    const double error = first.error + second.error;
    if (first.value - second.value > error) return 1;
    if (second.value - first.value > error) return -1;
    return compareWithNoise(scale(aFirst, aFirstType), scale(aSecond, aSecondType),
                            scalingNoise(aFirstType, first.value) + scalingNoise(aSecondType, second.value),
                            std::min(totalSlope(aFirstType), totalSlope(aSecondType)));
}

int compareScaled(Integer const& aStored, fxpDataTypeProp const& aType, double aNumber)
{
    const double noise = scalingNoise(aType, aNumber);
    return compareWithNoise(scale(aStored, aType), exactFloat(aNumber),
                            noise == 0.0 ? 0.0 : noise + roundingNoise(aNumber, aNumber), totalSlope(aType));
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

Int128 floorScaled(Integer const& aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo)
{
    const Approximation number(aStored, aFrom), bias(0, aTo);
    const double slope = totalSlope(aTo), steps = (number.value - bias.value) / slope, whole = std::floor(steps);
    const double error = (number.error + bias.error) / slope + std::abs(steps) * 0x1p-49;
    if (steps - whole > error && whole + 1.0 - steps > error)
        return fit(Int128(std::int64_t(whole)), aTo, FXP_OVERFLOW_SATURATE).value;

    // So close to a value of the type, exact arithmetic has to decide.
    const Integer nearest = nearestStored(scale(aStored, aFrom), aTo);
    const bool isAbove = compareScaled(aStored, aFrom, nearest, aTo) < 0;
    return fit(nearest - Int128(isAbove), aTo, FXP_OVERFLOW_SATURATE).value.lowBits128();
}

} // namespace mpr
