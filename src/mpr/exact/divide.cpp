#include "mpr/exact/divide.h"

#include "mpr/exact/roundedQuotient.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <algorithm>
#include <bit>

namespace mpr {

/// aValue * 2^aExponent modulo aModulus, without a number as long as the exponent is large.
static Integer shiftedModulo(Integer const& aValue, std::int64_t aExponent, Integer const& aModulus)
{
    Integer result = aValue % aModulus;
    for (Integer power = 2; aExponent != 0; aExponent >>= 1, power = power * power % aModulus)
        if ((aExponent & 1) != 0) result = result * power % aModulus;
    return result;
}

/// The quotient is given in quarters, and as it is after rounding.
template <class Int> static int countOverflows(Int const& aQuarters, Int const& aRounded, fxpDataTypeProp const& aType)
{
    const bool isNegative = aQuarters < 0;
    const int magnitudeBits = storedLength(aType) - isSigned(aType);
    const Int magnitude = (isNegative ? Int(-aQuarters) : aQuarters) >> 2, above = magnitude >> magnitudeBits;
    int count = 0;
    Integer const& ones = above;
    for (std::int64_t index = 0; 64 * index < ones.length(); ++index)
        count += std::popcount(std::uint64_t(ones.magnitudeWord(index)));
    // The sign bit of an exact quotient is where it belongs.
    if (isNegative && isSigned(aType) && aQuarters == -(above << (magnitudeBits + 2)) && int(above & 1) != 0) --count;

    const auto wrapped = [&](Int const& aValue) { return Int(fit(aValue, aType, FXP_OVERFLOW_WRAP).value); };
    const Int truncated = isNegative ? Int(-magnitude) : magnitude;
    if (aRounded > truncated) count += wrapped(truncated) == maxStored<Int>(aType);
    if (aRounded < truncated) count += wrapped(truncated) == minStored<Int>(aType);
    count += isNegative && !isSigned(aType) && wrapped(aRounded) != 0;
    // None of these sees a negative quotient that rounding takes to exactly -2^wordLength.
    return std::max(count, int(wrapped(aRounded) != aRounded));
}

/// The dividend counts half units of the quotient.
template <class Int>
static Quotient divideAligned(Int const& aDividend, Int const& aDivisor, fxpDataTypeProp const& aType,
                              fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    const bool negative = (aDividend < 0) != (aDivisor < 0);
    const Int quarters = quotientInQuarters(aDividend, aDivisor);

    const auto [floor, early] = fit(quarters >> 2, aType, aOverflow);
    const Int rounded = shiftRounded(quarters, 2, aRounding);
    if (early != Event::none && aOverflow != FXP_OVERFLOW_WRAP)
        return {floor, early, isSigned(aType) || !negative, countOverflows(quarters, rounded, aType)};
    const auto [value, late] = fit(rounded, aType, aOverflow);
    const Event event = early == Event::none ? late : early;
    return {value, event, false, event == Event::none ? 0 : countOverflows(quarters, rounded, aType)};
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
        // Further down nothing is left but the sign.
        divisor = divisor << std::min(-up, dividend.length());
    } else if (up <= std::max<std::int64_t>(divisor.length() + length + 1, kCountedBits)) {
        dividend = dividend << up;
    } else {
        // The quotient is too long in any case, nobody counts its ones, and only its lowest bits can be asked for.
        const Integer modulus = divisor << (length + 1);
        const Integer tooLong = dividend.sign() == divisor.sign() ? modulus : -modulus;
        dividend = tooLong + shiftedModulo(dividend, up, modulus);
    }

    aRounding = quotientRounding(aRounding, aHardwareRoundsToFloor);

    // A machine integer has room for two more bits than the dividend and for one more than the type.
    if (std::max({dividend.length(), divisor.length(), std::int64_t{length}}) <= 125)
        return divideAligned(dividend.lowBits128(), divisor.lowBits128(), aType, aRounding, aOverflow);
    return divideAligned(dividend, divisor, aType, aRounding, aOverflow);
}

} // namespace mpr
