/*
 * Does arithmetic on integers scaled by a power of two without losing a bit, and rounds only in
 * the casts and `roundTo`. Sums, differences, products and negations first derive the result type
 * from the operand types, then compute the value in `Integer`; the value isn't checked against
 * that type. Doubles come in through `exactFloat`, and stored integers with a slope or bias
 * through `scale`, which builds on the same multiplication and addition. There is no shared state.
 */
#include "mpr/exact/ExactValue.h"

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <stdexcept>

namespace mpr {

static fxpDataTypeProp makeRadixType(bool aIsSigned, std::int64_t aWordLength, std::int64_t aExponent)
{
    // The arguments are 64-bit sums and differences of ints, so they can be checked here before
    // they are narrowed. -kMost - 1 is the smallest int and still allowed.
    constexpr std::int64_t kMost = std::numeric_limits<int>::max();
    if (aWordLength > kMost || aExponent > kMost || aExponent < -kMost - 1)
        throw std::length_error("no data type is long enough for an exact result");
    return makeFixedPoint(aIsSigned, int(aWordLength), int(aExponent));
}

/// Returns the exponent just above the type's most significant value bit, the sign bit not counted.
static std::int64_t topOf(fxpDataTypeProp const& aType)
{
    if (!isFixedPoint(aType) && !isScaledDouble(aType)) return 0;
    return magnitudeTop(aType);
}

static fxpDataTypeProp makeWideType(bool aIsSigned, int aExtraBits, fxpDataTypeProp const& aFirst,
                                    fxpDataTypeProp const& aSecond)
{
    // The lower exponent keeps the last bit of both operands. With tops 4 and 2 and exponents -3
    // and -5, an unsigned sum gets 4 + 5 + 1 = 10 bits.
    const std::int64_t exponent = std::min(aFirst.fixedExponent, aSecond.fixedExponent);
    return makeRadixType(aIsSigned, std::max(topOf(aFirst), topOf(aSecond)) - exponent + aExtraBits, exponent);
}

fxpDataTypeProp getFullPrecisionSumType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    // One extra bit takes the carry. `topOf` leaves out the sign bit, so a signed result needs a
    // second one.
    const bool eitherSigned = isSigned(aFirst) || isSigned(aSecond);
    return makeWideType(eitherSigned, 1 + eitherSigned, aFirst, aSecond);
}

fxpDataTypeProp getFullPrecisionDifferenceType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    // Even two unsigned operands can have a negative difference. Both extra bits can be needed:
    // with 8-bit operands, 255 - (-128) = 383 takes nine value bits and a sign.
    return makeWideType(true, 2, aFirst, aSecond);
}

fxpDataTypeProp getFullPrecisionProductType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    // Adding the word lengths covers the extreme case too: for signed 8-bit operands, -128 * -128
    // = 2^14 fits 16 bits. The braces make both additions 64-bit, so that `makeRadixType` sees a
    // sum beyond an int.
    return makeRadixType(isSigned(aFirst) || isSigned(aSecond), std::int64_t{aFirst.wordLength} + aSecond.wordLength,
                         std::int64_t{aFirst.fixedExponent} + aSecond.fixedExponent);
}

fxpDataTypeProp getNegationType(fxpDataTypeProp const& aType)
{
    // The additional bit serves both kinds of operand: -(-128) = 128 and -(255) each need nine
    // signed bits. The copy keeps the slope adjustment and bias.
    fxpDataTypeProp type = isBoolean(aType) ? makeFixedPoint(false, 8) : aType;
    type.isSigned = 1;
    ++type.wordLength;
    return type;
}

fxpDataTypeProp getMinimalType(ExactValue const& aValue)
{
    fxpDataTypeProp type = makeFixedPoint(false, 1);
    // Trailing zeros move into the exponent: 12 has 4 bits and 2 zeros, so it becomes 3 in 2 bits.
    // For a negative value the complement gives the bits without the sign: -6 gives ~(-6) = 5,
    // thus 3 - 1 + 1 = 3 bits for -3. Only a negative power of two has bits == zeros: -8 becomes
    // -1, and the last term gives it the second bit. Zero skips this, since `trailingZeros`
    // doesn't accept it.
    if (const int sign = aValue.value.sign(); sign != 0) {
        const std::int64_t zeros = aValue.value.trailingZeros();
        const std::int64_t bits = (sign > 0 ? aValue.value : ~aValue.value).length();
        type = makeRadixType(sign < 0, bits - zeros + (sign < 0) + (bits == zeros), aValue.type.fixedExponent + zeros);
    }
    type.slopeAdjustmentFactor = aValue.type.slopeAdjustmentFactor;
    type.bias = aValue.type.bias;
    return type;
}

/// Aligns both operands to the lower exponent, then adds or subtracts them.
template <class Operation>
static ExactValue combine(ExactValue const& aFirst, ExactValue const& aSecond, fxpDataTypeProp const& aType,
                          Operation const& aOperation)
{
    // The operand with the higher exponent is shifted left, so no bit is dropped, and the result
    // has the lower exponent, as its type says. For 3 * 2^2 + 1 * 2^0, `up` is 2 and the sum is 12
    // + 1 = 13. The shift count is never negative.
    const std::int64_t up = std::int64_t{aFirst.type.fixedExponent} - aSecond.type.fixedExponent;
    ExactValue result{0, aType};
    result.value =
        up > 0 ? aOperation(aFirst.value << up, aSecond.value) : aOperation(aFirst.value, aSecond.value << -up);
    return result;
}

ExactValue add(ExactValue const& aFirst, ExactValue const& aSecond)
{
    return combine(aFirst, aSecond, getFullPrecisionSumType(aFirst.type, aSecond.type), std::plus());
}

ExactValue subtract(ExactValue const& aFirst, ExactValue const& aSecond)
{
    return combine(aFirst, aSecond, getFullPrecisionDifferenceType(aFirst.type, aSecond.type), std::minus());
}

ExactValue multiply(ExactValue const& aFirst, ExactValue const& aSecond)
{
    return {aFirst.value * aSecond.value, getFullPrecisionProductType(aFirst.type, aSecond.type)};
}

ExactValue negate(ExactValue const& aValue) { return {-aValue.value, getNegationType(aValue.type)}; }

Fitted<Integer> cast(ExactValue const& aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                     fxpModeOverflow aOverflow)
{
    // A shift beyond these limits gives the same result, so the exponents never decide how much memory is needed.
    const std::int64_t up = std::clamp<std::int64_t>(std::int64_t{aValue.type.fixedExponent} - aTo.fixedExponent,
                                                     -aValue.value.length() - 1, storedLength(aTo));
    // At the lower limit the value is already less than half a unit: 5 has 3 bits, and 5 / 2^4 is
    // below 0.5. At the upper limit every bit has left the word, so a nonzero value wraps to 0 or
    // saturates.
    const Integer aligned = up >= 0 ? aValue.value << up : shiftRounded(aValue.value, int(-up), aRounding);
    return fit(aligned, aTo, aOverflow);
}

Integer roundTo(ExactValue const& aValue, int aExponent, fxpModeRounding aRounding)
{
    // Unlike in `cast`, the shift isn't limited, because the result has no range: an exponent far
    // below the value's makes an integer as long as the gap.
    return rescale(aValue.value, std::int64_t{aValue.type.fixedExponent} - aExponent, aRounding);
}

void lowerFarTerms(fxpDataTypeProp& aFirst, fxpDataTypeProp& aSecond, fxpDataTypeProp const& aTo)
{
    constexpr int kByte = 8; // a boolean is read as a whole byte, whatever its word length is
    const std::int64_t far = magnitudeTop(aTo) + 5000;
    // With equal exponents the second term counts as the lower one. The references let the rest
    // change the caller's types in place.
    const bool isFirstLower = aFirst.fixedExponent < aSecond.fixedExponent;
    fxpDataTypeProp &low = isFirstLower ? aFirst : aSecond, &high = isFirstLower ? aSecond : aFirst;
    // Both terms move by the same distance, because they may cancel each other. The higher one may move on as long as
    // each of its bits still exceeds the lower term.
    const std::int64_t distance = std::max<std::int64_t>(low.fixedExponent - far, 0);
    // This must come before the next line, which reads the lowered exponent through
    // `magnitudeTop(low)`. With `far` at 5008 and exponents 9000 and 20000, the distance is 3992
    // and the lower term lands on 5008. The higher one would land on 16008, but goes on down to
    // just above the lower term. The `min` there ensures that it is never raised.
    low.fixedExponent = int(low.fixedExponent - distance);
    high.fixedExponent = int(std::min(high.fixedExponent - distance, std::max(far, magnitudeTop(low) + kByte)));
}

int compare(ExactValue const& aFirst, ExactValue const& aSecond)
{
    return compare(aFirst.value, aFirst.type.fixedExponent, aSecond.value, aSecond.type.fixedExponent);
}

ExactValue exactFloat(double aValue, int aMantissaBits)
{
    if (aValue == 0.0) return {0, makeFixedPoint(true, aMantissaBits + 1, -1000)};

    // This start value remains only if `frexp` isn't called; with a mantissa of 0.5 it makes
    // 2^1024. A NaN fails the comparison with 0 and so gets the positive sign.
    int exponent = std::numeric_limits<double>::max_exponent + 1;
    const double mantissa = std::isfinite(aValue) ? std::frexp(aValue, &exponent) : aValue < 0.0 ? -0.5 : 0.5;
    // The mantissa is at least 0.5 and below 1, so scaling by 2^53 makes any double a whole number
    // that fits 64 bits. 6.0 is 0.75 * 2^3 and becomes 0.75 * 2^53 with the exponent -50. With
    // fewer mantissa bits, the conversion cuts off what exceeds them.
    return {std::int64_t(std::ldexp(mantissa, aMantissaBits)),
            makeFixedPoint(true, aMantissaBits + 1, exponent - aMantissaBits)};
}

// `shiftRounded` takes the simplest mode as floor, which would turn -1.5 into -2; a double has to
// give -1.
static fxpModeRounding roundingOfDoubles(fxpModeRounding aRounding)
{
    return aRounding == FXP_ROUND_SIMPLEST ? FXP_ROUND_ZERO : aRounding;
}

Fitted<Integer> quantize(double aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                         fxpModeOverflow aOverflow)
{
    // A NaN must not reach `exactFloat`, which would make it a huge number that overflows. It
    // raises no event.
    if (std::isnan(aValue)) return {0};
    // An infinity acts as a value that is too large and has no bit set within the word.
    if (std::isinf(aValue)) return fit(Integer(aValue < 0.0 ? -1 : 1) << storedLength(aTo), aTo, aOverflow);
    return cast(exactFloat(aValue), aTo, roundingOfDoubles(aRounding), aOverflow);
}

Fitted<Int128> castDouble(double aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                          fxpModeOverflow aOverflow)
{
    if (aValue == 0.0) return {0};
    if (!std::isfinite(aValue)) {
        const auto [value, event] = quantize(aValue, aTo, aRounding, aOverflow);
        // The low bits also carry an unsigned 128-bit result, whose top bit then looks like a
        // sign.
        return {value.lowBits128(), event};
    }
    const ExactValue exact = exactFloat(aValue);
    // The mantissa has at most 53 bits, so `asShort` holds it whole, and the overload for machine
    // integers does the cast.
    return cast(exact.value.asShort(), exact.type, aTo, roundingOfDoubles(aRounding), aOverflow);
}

ExactValue scale(Integer const& aStored, fxpDataTypeProp const& aType)
{
    if (isBinaryPoint(aType)) return {aStored, aType};

    // A stored zero keeps this small type and skips the slope, which would only lengthen it.
    ExactValue result{0, makeFixedPoint(false, 1)};
    if (aStored.sign() != 0) {
        result = {aStored, toBinaryPoint(aType)};
        if (aType.slopeAdjustmentFactor != 1.0) result = multiply(exactFloat(aType.slopeAdjustmentFactor), result);
    }
    // `exactFloat` gives zero the exponent -1000, so adding a zero bias would stretch the result
    // down to that exponent. For the same reason a zero product isn't added to the bias; the bias
    // alone is the result.
    if (aType.bias == 0.0) return result;
    return result.value.sign() == 0 ? exactFloat(aType.bias) : add(result, exactFloat(aType.bias));
}

} // namespace mpr
