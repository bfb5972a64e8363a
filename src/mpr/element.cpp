/*
 * Reads scalars of floating, scaled-double, boolean and fixed-point types and compares, subtracts
 * and converts them. Finite values become an integer with a scaling type, so that subtraction and
 * ordering need not round; infinities and NaNs have no such form and are split off first and
 * handled as doubles. The functions that return a double, and compareRounded where it falls back
 * on them, may round.
 */
#include "mpr/element.h"

#include "mpr/arithmetic.h"
#include "type_basic/thinValue.h"
#include "util/exactMath.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace mpr {

static constexpr double kNaN = -std::numeric_limits<double>::quiet_NaN();

static fxpScalarOversized fatOf(Element const& aElement)
{
    fxpScalarOversized fat;
    fhpReformatThin2Fat(&fat, &aElement.type, aElement.data);
    return fat;
}

// A boolean counts by its whole byte. Other words are cut to the word length: the 12 bits 0xFFB
// are -5 if signed and 4091 if not.
Integer storedInteger(Element const& aElement)
{
    if (isBoolean(aElement.type)) return *static_cast<unsigned char const*>(aElement.data);
    const Uint128 bits = loadBits(fatOf(aElement));
    return isSigned(aElement.type) ? Integer(signExtend(bits, aElement.type.wordLength))
                                   : Integer::ofStored(Int128(bits), false);
}

// An empty result means that the element holds a stored integer. Null data give NaN whatever the
// type, so this test must come first. For a scaled double the number is the stored one, before
// scaling.
std::optional<double> floatingNumber(Element const& aElement)
{
    if (aElement.data == nullptr) return kNaN;
    if (holdsStoredInteger(aElement.type)) return {};
    return fatOf(aElement).FltPt;
}

/// Tells infinities and NaNs apart; everything finite is 0.
static double specialOf(Element const& aElement)
{
    const double number = floatingNumber(aElement).value_or(0.0);
    return std::isfinite(number) ? 0.0 : number;
}

bool isFinite(Element const& aElement) { return specialOf(aElement) == 0.0; }

// A half shares the 24 bits of a single, which are more than its own 11, so no bit is lost.
static int mantissaBitsOf(fxpDataTypeProp const& aType) { return isSingleMode(aType) || isHalf(aType) ? 24 : 53; }

/// A scaled double keeps its scaling: the mantissa is then a stored integer of a fixed-point type.
static ExactValue exactStored(Element const& aElement)
{
    const std::optional<double> number = floatingNumber(aElement);
    if (!number) return {storedInteger(aElement), isBoolean(aElement.type) ? makeFixedPoint(false, 8) : aElement.type};

    ExactValue exact = exactFloat(*number, mantissaBitsOf(aElement.type));
    if (isScaledDouble(aElement.type)) {
        // The exponents add up: a stored 3.0 with a fixed exponent of -4 stands for 3 * 2^-4 =
        // 0.1875. Slope and bias are only carried along here; exactValue applies them.
        exact.type.fixedExponent += aElement.type.fixedExponent;
        exact.type.slopeAdjustmentFactor = aElement.type.slopeAdjustmentFactor;
        exact.type.bias = aElement.type.bias;
    }
    return exact;
}

ExactValue exactValue(Element const& aElement)
{
    const ExactValue stored = exactStored(aElement);
    return scale(stored.value, stored.type);
}

// A stored zero is a real-world zero only without a bias, which the callers have to rule out
// themselves.
static bool isStoredZero(Element const& aElement)
{
    const std::optional<double> number = floatingNumber(aElement);
    return number ? *number == 0.0 : storedInteger(aElement).sign() == 0;
}

static ExactValue exactBiasDifference(double aFirst, double aSecond)
{
    if (aFirst == aSecond) return {0, makeFixedPoint(false, 1)};
    if (aFirst == 0.0) return exactFloat(-aSecond);
    if (aSecond == 0.0) return exactFloat(aFirst);
    return subtract(exactFloat(aFirst), exactFloat(aSecond));
}

static ExactValue subtractFinite(Element const& aFirst, Element const& aSecond)
{
    // With a zero operand the other one is the whole answer, and no scalings need to be aligned.
    if (aSecond.type.bias == 0.0 && isStoredZero(aSecond)) return exactValue(aFirst);
    if (aFirst.type.bias == 0.0 && isStoredZero(aFirst)) return negate(exactValue(aSecond));

    // A common slope adjustment multiplies once, and the biases only matter by their difference.
    fxpDataTypeProp first = aFirst.type, second = aSecond.type;
    // With slope 1.25, stored values 7 and 3 and biases 2 and 5, the result is 1.25 * (7 - 3) + (2
    // - 5) = 2, the same as 10.75 - 8.75.
    const double slope = first.slopeAdjustmentFactor;
    const bool common = slope == second.slopeAdjustmentFactor && slope != 1.0;
    const ExactValue biases = exactBiasDifference(first.bias, second.bias);
    first.bias = second.bias = 0.0;
    if (common) first.slopeAdjustmentFactor = second.slopeAdjustmentFactor = 1.0;

    ExactValue difference = subtract(exactValue({aFirst.data, first}), exactValue({aSecond.data, second}));
    if (common) {
        // The slope was set to 1 in both operands, so it has to be put back here, before the
        // biases are added.
        difference.type.slopeAdjustmentFactor = slope;
        difference = scale(difference.value, difference.type);
    }
    return biases.value.sign() == 0 ? difference : add(difference, biases);
}

Difference subtract(Element const& aFirst, Element const& aSecond)
{
    if (isFinite(aFirst) && isFinite(aSecond)) return subtractFinite(aFirst, aSecond);
    // A finite operand counts as 0 beside an infinity, so 5 minus infinity is minus infinity.
    // Equal infinities give NaN.
    const double difference = specialOf(aFirst) - specialOf(aSecond);
    return std::isnan(difference) ? kNaN : difference;
}

static int signOf(double aNumber) { return std::isnan(aNumber) ? -101 : (aNumber > 0.0) - (aNumber < 0.0); }

int sign(Element const& aElement)
{
    const std::optional<double> number = floatingNumber(aElement);
    // Without a bias the stored number already has the sign of the value. With one it may not: a
    // stored -3 with slope 1 and bias 5 is 2. Infinities and NaNs must leave here, since
    // exactValue needs a finite number.
    if (number && (aElement.type.bias == 0.0 || !std::isfinite(*number))) return signOf(*number);
    return aElement.type.bias == 0.0 ? storedInteger(aElement).sign() : exactValue(aElement).value.sign();
}

int sign(Difference const& aDifference)
{
    ExactValue const* const exact = std::get_if<ExactValue>(&aDifference);
    return exact != nullptr ? exact->value.sign() : signOf(std::get<double>(aDifference));
}

// The codes for NaN tell which operand is one: -100 both, -101 the first, -102 the second. All lie
// below -1, and compareRounded relies on that.
int compareDoubles(double aFirst, double aSecond)
{
    if (std::isnan(aFirst)) return std::isnan(aSecond) ? -100 : -101;
    if (std::isnan(aSecond)) return -102;
    return (aFirst > aSecond) - (aFirst < aSecond);
}

static bool sameSlopeAndBias(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return aFirst.slopeAdjustmentFactor == aSecond.slopeAdjustmentFactor && aFirst.bias == aSecond.bias;
}

int compare(Element const& aFirst, Element const& aSecond)
{
    if (!isFinite(aFirst) || !isFinite(aSecond)) return compareDoubles(specialOf(aFirst), specialOf(aSecond));
    // A shared slope and bias do not change the order, so the exact multiplication and addition
    // can be skipped.
    if (sameSlopeAndBias(aFirst.type, aSecond.type)) return compare(exactStored(aFirst), exactStored(aSecond));
    return compare(exactValue(aFirst), exactValue(aSecond));
}

// Stored integers of the same slope and bias are compared exactly; other pairs are rounded to
// double first, so an integer 2^53 + 1 equals a double 2^53. The result is 2 if either operand is
// NaN.
int compareRounded(Element const& aFirst, Element const& aSecond)
{
    if (holdsStoredInteger(aFirst.type) && holdsStoredInteger(aSecond.type) &&
        sameSlopeAndBias(aFirst.type, aSecond.type))
        return compare(exactStored(aFirst), exactStored(aSecond));
    const int order = compareDoubles(toDouble(aFirst), toDouble(aSecond));
    return order < -1 ? 2 : order;
}

double toDouble(Integer const& aInteger, std::int64_t aExponent)
{
    // Beyond any double, and far from the end of an int.
    const auto scaled = [](std::uint64_t aWord, std::int64_t aWeight) {
        return fxpScalbn(int(std::clamp<std::int64_t>(aWeight, -5000, 5000)), double(aWord));
    };
    double sum = 0.0;
    // Each 64-bit word is weighted by its position: 2^64 + 3 has the words 3 and 1 and gives 3 + 1
    // * 2^64.
    for (std::int64_t index = 0; 64 * index < aInteger.length(); ++index)
        sum += scaled(aInteger.magnitudeWord(index), aExponent + 64 * index);
    return aInteger.sign() < 0 ? -sum : sum;
}

double toDouble(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    const std::optional<double> number = floatingNumber(aElement);
    if (number && !isScaledDouble(type)) return *number;
    if (isBoolean(type)) return toDouble(storedInteger(aElement), 0);

    const double scaled =
        number ? fxpScalbn(type.fixedExponent, *number) : toDouble(storedInteger(aElement), type.fixedExponent);
    // A stored 5 with fixed exponent -4, slope 1.5 and bias 1 gives 0.3125 * 1.5 + 1 = 1.46875.
    return scaled * type.slopeAdjustmentFactor + type.bias;
}

std::optional<double> exactDouble(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    if (isHalf(type)) return floatingNumber(aElement);
    // The sign bit is not counted, so a signed word may have 54 bits: its largest magnitude, 2^53,
    // is a power of two.
    if (!isFixedPoint(type) || !isBinaryPoint(type) || type.wordLength - isSigned(type) > 53) return {};

    const double value = toDouble(aElement);
    // A short word can still leave the range of a double through its exponent: a stored 1 with
    // exponent -1100 becomes 0.
    const bool lost = std::isinf(value) || (value == 0.0 && !isStoredZero(aElement));
    return lost ? std::nullopt : std::optional(value);
}

ExactValue unitOf(fxpDataTypeProp const& aType)
{
    if (isBoolean(aType)) return {1, makeFixedPoint(false, 8)};
    fxpDataTypeProp type = aType;
    // A step between neighbouring values does not depend on the bias.
    type.bias = 0.0;
    return scale(1, type);
}

ExactValue spacing(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    // The step of a scaled double is that of the fixed-point type it stands for, whatever number
    // it holds.
    if (isScaledDouble(type)) {
        fxpDataTypeProp fixed = type;
        fixed.mode = FXP_MODE_FIXPT;
        return unitOf(fixed);
    }
    const std::optional<double> number = floatingNumber(aElement);
    if (!number) return unitOf(type);

    // Here a half needs its true 11 bits; the wider 24 would make the spacing too small.
    const int mantissaBits = isHalf(type) ? 11 : mantissaBitsOf(type);
    const int smallest = isHalf(type) ? -24 : isSingleMode(type) ? -149 : -1074;
    int exponent = 0;
    std::frexp(*number, &exponent);
    // For a double 1.0, frexp gives exponent 1, so the spacing is 2^(1 - 53) = 2^-52. Subnormals
    // stop at the smallest step of the type. The exponent from frexp is unspecified for infinities
    // and NaNs, so it is replaced.
    exponent = !std::isfinite(*number) ? -1 : *number == 0.0 ? smallest : std::max(exponent - mantissaBits, smallest);
    return {1, makeFixedPoint(true, mantissaBits + 1, exponent)};
}

} // namespace mpr
