#include "mpr/exact/element.h"

#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

namespace mpr {

static constexpr double kNaN = -std::numeric_limits<double>::quiet_NaN();

/// A boolean, or a type of unknown mode, is read as one unsigned byte without scaling.
static bool isByte(fxpDataTypeProp const& aType) { return isBoolean(aType) || aType.mode > FXP_MODE_HALF; }

/// Replaces the bits above the word length by the sign, or by zeros.
static void extendTopChunk(std::vector<std::uint64_t>& aChunks, fxpDataTypeProp const& aType)
{
    aChunks.back() = std::uint64_t(extendWord(aChunks.back(), (aType.wordLength - 1) % 64 + 1, isSigned(aType)));
}

Integer storedInteger(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    if (isByte(type)) return *static_cast<unsigned char const*>(aElement.data);
    if (!hasLongWord(type)) return Integer::ofStored(readStored(aElement.data, type), isSigned(type));

    std::vector<std::uint64_t> chunks(chunkCount(type));
    std::memcpy(chunks.data(), aElement.data, 8 * chunks.size());
    extendTopChunk(chunks, type);
    return Integer::ofChunks(chunks, isSigned(type));
}

void writeStoredInteger(void* aData, fxpDataTypeProp const& aType, Integer const& aValue)
{
    if (!hasLongWord(aType)) {
        const bool hasSign = isSigned(aType) && !isBoolean(aType);
        return writeContainer(aData, aType.wordLength, extendWord(aValue.lowBits128(), storedLength(aType), hasSign));
    }
    std::vector<std::uint64_t> chunks(chunkCount(aType));
    aValue.toChunks(chunks);
    extendTopChunk(chunks, aType);
    std::memcpy(aData, chunks.data(), 8 * chunks.size());
}

std::optional<double> floatingNumber(Element const& aElement)
{
    if (aElement.data == nullptr) return kNaN;
    return isFloating(aElement.type) ? std::optional(readFat(aElement.data, aElement.type).FltPt) : std::nullopt;
}

/// Returns the element's value if it is an infinity or a NaN, and 0 if it is finite.
static double specialOf(Element const& aElement)
{
    const double number = floatingNumber(aElement).value_or(0.0);
    return std::isfinite(number) ? 0.0 : number;
}

bool isFinite(Element const& aElement) { return specialOf(aElement) == 0.0; }
bool isNaN(Element const& aElement) { return std::isnan(specialOf(aElement)); }

/// Returns a finite element as an integer whose type still carries the slope adjustment and the bias.
static ExactValue exactStored(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    const std::optional<double> number = floatingNumber(aElement);
    if (!number) return {storedInteger(aElement), isByte(type) ? makeFixedPoint(false, 8) : type};
    if (isSingleOrHalf(type)) return exactFloat(*number, kSingleFormat.mantissaBits);

    // Add the type's exponent. The product type with a 0-bit word does that and checks the sum for overflow.
    ExactValue exact = exactFloat(*number);
    exact.type = getFullPrecisionProductType(exact.type, makeFixedPoint(false, 0, type.fixedExponent));
    exact.type.slopeAdjustmentFactor = type.slopeAdjustmentFactor;
    exact.type.bias = type.bias;
    return exact;
}

ExactValue exactValue(Element const& aElement)
{
    const ExactValue stored = exactStored(aElement);
    return scale(stored.value, stored.type);
}

// The special cases of the next two functions don't change the value of a difference, but the exponent that it is given
// with. `toDouble` rounds a long number word by word, so the exponent decides which of two neighbouring doubles the
// caller gets.

static ExactValue exactBiasDifference(double aFirst, double aSecond)
{
    if (aFirst == 0.0) return exactFloat(-aSecond);
    if (aSecond == 0.0) return exactFloat(aFirst);
    return subtract(exactFloat(aFirst), exactFloat(aSecond));
}

static ExactValue subtractStored(ExactValue aFirst, ExactValue aSecond)
{
    fxpDataTypeProp &first = aFirst.type, &second = aSecond.type;
    if (aSecond.value.sign() == 0 && second.bias == 0.0) return scale(aFirst.value, first);
    if (aFirst.value.sign() == 0 && first.bias == 0.0) return negate(scale(aSecond.value, second));

    // Apply a common slope adjustment once, to the difference, and add the difference of the biases last.
    const double slope = first.slopeAdjustmentFactor;
    const bool common = slope == second.slopeAdjustmentFactor;
    const ExactValue biases = exactBiasDifference(first.bias, second.bias);
    first.bias = second.bias = 0.0;
    if (common) first.slopeAdjustmentFactor = second.slopeAdjustmentFactor = 1.0;

    ExactValue difference = subtract(scale(aFirst.value, first), scale(aSecond.value, second));
    if (common) {
        difference.type.slopeAdjustmentFactor = slope;
        difference = scale(difference.value, difference.type);
    }
    return biases.value.sign() == 0 ? difference : add(difference, biases);
}

Difference subtract(Element const& aFirst, Element const& aSecond)
{
    if (isFinite(aFirst) && isFinite(aSecond)) return subtractStored(exactStored(aFirst), exactStored(aSecond));
    const double difference = specialOf(aFirst) - specialOf(aSecond);
    return std::isnan(difference) ? kNaN : difference;
}

static int signOf(double aNumber) { return std::isnan(aNumber) ? -101 : (aNumber > 0.0) - (aNumber < 0.0); }

int sign(Element const& aElement)
{
    if (!isFinite(aElement)) return signOf(specialOf(aElement));
    const ExactValue stored = exactStored(aElement);
    return stored.type.bias == 0.0 ? stored.value.sign() : scale(stored.value, stored.type).value.sign();
}

int sign(Difference const& aDifference)
{
    ExactValue const* const exact = std::get_if<ExactValue>(&aDifference);
    return exact != nullptr ? exact->value.sign() : signOf(std::get<double>(aDifference));
}

int compareDoubles(double aFirst, double aSecond)
{
    if (std::isnan(aFirst)) return std::isnan(aSecond) ? -100 : -101;
    if (std::isnan(aSecond)) return -102;
    return (aFirst > aSecond) - (aFirst < aSecond);
}

int compare(Element const& aFirst, Element const& aSecond)
{
    if (!isFinite(aFirst) || !isFinite(aSecond)) return compareDoubles(specialOf(aFirst), specialOf(aSecond));
    const ExactValue first = exactStored(aFirst), second = exactStored(aSecond);
    if (sameSlopeAndBias(first.type, second.type)) return compare(first, second);
    return compare(scale(first.value, first.type), scale(second.value, second.type));
}

int compareRounded(Element const& aFirst, Element const& aSecond)
{
    if (!isFloating(aFirst.type) && !isFloating(aSecond.type) && sameSlopeAndBias(aFirst.type, aSecond.type))
        return compare(exactStored(aFirst), exactStored(aSecond));
    const int order = compareDoubles(toDouble(aFirst), toDouble(aSecond));
    return order < -1 ? 2 : order;
}

double toDouble(Integer const& aInteger, std::int64_t aExponent)
{
    const auto word = std::int64_t(aInteger.lowBits128());
    if (aInteger.isShort() && aInteger.asShort() == word && isNormalExponent(aExponent))
        return double(word) * normalPowerOfTwo(aExponent);

    double sum = 0.0;
    for (std::int64_t bit = 0; bit < aInteger.length(); bit += 64) {
        // Beyond these exponents every term is 0 or infinite.
        const int weight = int(std::clamp<std::int64_t>(aExponent + bit, -5000, 5000));
        sum += aInteger.sign() * fxpScalbn(weight, double(aInteger.magnitudeWord(bit / 64)));
    }
    return sum;
}

double toDouble(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    const std::optional<double> number = floatingNumber(aElement);
    if (number && !isScaledDouble(type)) return *number;
    if (isByte(type)) return toDouble(storedInteger(aElement), 0);

    const double scaled =
        number ? fxpScalbn(type.fixedExponent, *number) : toDouble(storedInteger(aElement), type.fixedExponent);
    return scaled * type.slopeAdjustmentFactor + type.bias;
}

std::optional<double> exactDouble(Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    if (isHalf(type)) return floatingNumber(aElement);
    if (!isFixedPoint(type) || !isBinaryPoint(type) || magnitudeBits(type) > kDoubleFormat.mantissaBits) return {};

    // The value can still overflow a double, or lose bits as a subnormal.
    const double value = toDouble(aElement);
    return compare({&value, kDoubleType}, aElement) == 0 ? std::optional(value) : std::nullopt;
}

ExactValue unitOf(fxpDataTypeProp const& aType)
{
    if (isBoolean(aType)) return {1, makeFixedPoint(false, 8)};
    return scale(1, withoutBias(aType));
}

ExactValue spacing(Element const& aElement)
{
    fxpDataTypeProp type = aElement.type;
    if (isScaledDouble(type)) type.mode = FXP_MODE_FIXPT;
    if (!isFloating(type)) return unitOf(type);

    const int mantissaBits = floatingFormat(type).mantissaBits, smallest = floatingFormat(type).smallestExponent;
    const double number = *floatingNumber(aElement);
    int exponent = 0;
    std::frexp(number, &exponent);
    exponent = !std::isfinite(number) ? -1 : number == 0.0 ? smallest : std::max(exponent - mantissaBits, smallest);
    return {1, makeFixedPoint(true, mantissaBits + 1, exponent)};
}

} // namespace mpr
