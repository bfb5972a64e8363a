#include "mpr/exact/divide.h"

#include "mpr/exact/roundedQuotient.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <algorithm>
#include <bit>

namespace mpr {

/// Returns aValue * 2^aExponent modulo aModulus by repeated squaring, so that a large exponent needs no long integer.
static Integer shiftedModulo(Integer const& aValue, std::int64_t aExponent, Integer const& aModulus)
{
    Integer result = aValue % aModulus;
    for (Integer power = 2; aExponent != 0; aExponent >>= 1, power = power * power % aModulus)
        if ((aExponent & 1) != 0) result = result * power % aModulus;
    return result;
}

template <class Int> static int countOnes(Int const& aValue)
{
    if constexpr (std::is_same_v<Int, std::int64_t>) return std::popcount(std::uint64_t(aValue));
    Integer const& value = aValue;
    int count = 0;
    for (std::int64_t index = 0; 64 * index < value.length(); ++index)
        count += std::popcount(std::uint64_t(value.magnitudeWord(index)));
    return count;
}

/// `countOverflows` for integers of any length.
template <class Int>
static int overflowsOf(Int const& aFloor, bool aIsExact, Int const& aRounded, fxpDataTypeProp const& aType)
{
    const bool isNegative = aFloor < 0;
    const int magnitudeBits = storedLength(aType) - isSigned(aType);
    const Int truncated = aFloor + Int(isNegative && !aIsExact);
    const Int magnitude = isNegative ? Int(-truncated) : truncated, above = magnitude >> magnitudeBits;
    int count = countOnes(above);
    // If an exact negative quotient ends at the sign bit, that bit is not an overflow.
    if (isNegative && isSigned(aType) && aIsExact && magnitude == above << magnitudeBits && int(above & 1) != 0)
        --count;

    const auto wrapped = [&](Int const& aValue) { return Int(fit(aValue, aType, FXP_OVERFLOW_WRAP).value); };
    if (aRounded > truncated) count += wrapped(truncated) == maxStored<Int>(aType);
    if (aRounded < truncated) count += wrapped(truncated) == minStored<Int>(aType);
    count += isNegative && !isSigned(aType) && wrapped(aRounded) != 0;
    // The counts above miss a negative quotient that rounds to exactly -2^wordLength.
    return std::max(count, int(wrapped(aRounded) != aRounded));
}

int countOverflows(std::int64_t aFloor, bool aIsExact, std::int64_t aRounded, fxpDataTypeProp const& aType)
{
    return overflowsOf(aFloor, aIsExact, aRounded, aType);
}

/// The operands are aligned so that aDividend / aDivisor is twice the quotient's stored integer.
template <class Int>
static Quotient divideAligned(Int const& aDividend, Int const& aDivisor, fxpDataTypeProp const& aType,
                              fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    const bool negative = (aDividend < 0) != (aDivisor < 0);
    const Int quarters = quotientInQuarters(aDividend, aDivisor);

    const auto [floor, early] = fit(quarters >> 2, aType, aOverflow);
    const Int rounded = shiftRounded(quarters, 2, aRounding);
    const auto overflows = [&] { return overflowsOf<Int>(quarters >> 2, int(quarters & 3) == 0, rounded, aType); };
    if (early != Event::none && aOverflow != FXP_OVERFLOW_WRAP)
        return {floor, early, isSigned(aType) || !negative, overflows()};
    const auto [value, late] = fit(rounded, aType, aOverflow);
    const Event event = early == Event::none ? late : early;
    return {value, event, false, event == Event::none ? 0 : overflows()};
}

Quotient divideByZero(bool aIsDividendNegative, fxpDataTypeProp const& aType)
{
    const Integer limit = aIsDividendNegative ? minStored<Integer>(aType) : maxStored<Integer>(aType);
    return {limit, Event::divisionByZero, true, 1};
}

Quotient divide(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aHardwareRoundsToFloor)
{
    Integer dividend = aDividend.value, divisor = aDivisor.value;
    if (divisor.sign() == 0) return divideByZero(dividend.sign() < 0, aType);
    if (dividend.sign() == 0) return {0};

    constexpr std::int64_t kCountedBits = 1024;
    const int length = storedLength(aType);
    const std::int64_t up =
        std::int64_t{aDividend.type.fixedExponent} - aDivisor.type.fixedExponent - aType.fixedExponent + 1;
    if (up < 0) {
        // With a longer shift the quotient is still below a half, and only its sign matters.
        divisor = divisor << std::min(-up, dividend.length());
    } else if (up <= std::max<std::int64_t>(divisor.length() + length + 1, kCountedBits)) {
        dividend = dividend << up;
    } else {
        // The quotient certainly overflows. Substitute a shorter dividend whose quotient overflows too and has the same
        // sign and the same low bits. `overflows` is then only known to be at least 1.
        const Integer modulus = divisor << (length + 1);
        const Integer tooLong = dividend.sign() == divisor.sign() ? modulus : -modulus;
        dividend = tooLong + shiftedModulo(dividend, up, modulus);
    }

    aRounding = quotientRounding(aRounding, aHardwareRoundsToFloor);

    // 128 bits suffice if they leave room for the sign and for the two extra bits of the quarters.
    if (std::max({dividend.length(), divisor.length(), std::int64_t{length}}) <= 125)
        return divideAligned(dividend.lowBits128(), divisor.lowBits128(), aType, aRounding, aOverflow);
    return divideAligned(dividend, divisor, aType, aRounding, aOverflow);
}

Quotient divideIntoScaled(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                          fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aHardwareRoundsToFloor)
{
    // The stored integer of n / d is (n - bias * d) / (slope * d).
    return divide(aType.bias == 0.0 ? aDividend : subtract(aDividend, multiply(exactFloat(aType.bias), aDivisor)),
                  multiply(exactFloat(aType.slopeAdjustmentFactor), aDivisor), aType, aRounding, aOverflow,
                  aHardwareRoundsToFloor);
}

Integer nearestStored(ExactValue const& aValue, fxpDataTypeProp const& aType)
{
    return divideIntoScaled(aValue, {1, makeFixedPoint(false, 1)}, aType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false)
        .value;
}

} // namespace mpr
