#include "mpr/divide.h"

#include <algorithm>

namespace mpr {

static Integer magnitude(Integer const& aValue) { return aValue.sign() < 0 ? -aValue : aValue; }

/// aValue * 2^aExponent modulo aModulus, without a number as long as the exponent is large.
static Integer shiftedModulo(Integer const& aValue, std::int64_t aExponent, Integer const& aModulus)
{
    Integer result = aValue % aModulus;
    for (Integer power = Integer(2) % aModulus; aExponent != 0; aExponent >>= 1, power = power * power % aModulus)
        if ((aExponent & 1) != 0) result = result * power % aModulus;
    return result;
}

/// Whether a quotient cut towards zero has to step away from it. `aTwice` compares twice the remainder with the
/// divisor, and there is a remainder.
static bool stepsAway(fxpModeRounding aMode, bool aNegative, std::strong_ordering aTwice, bool aOdd)
{
    switch (aMode) {
    case FXP_ROUND_NEAR: return aTwice > 0 || (aTwice == 0 && !aNegative);
    case FXP_ROUND_CEIL: return !aNegative;
    case FXP_ROUND_FLOOR: return aNegative;
    case FXP_ROUND_NEAR_CV: return aTwice >= 0;
    case FXP_ROUND_CONVERGENT: return aTwice > 0 || (aTwice == 0 && aOdd);
    case FXP_ROUND_ZERO:
    case FXP_ROUND_SIMPLEST: break;
    }
    return false;
}

Quotient divide(ExactValue const& aDividend, ExactValue const& aDivisor, fxpDataTypeProp const& aType,
                fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aHardwareRoundsToFloor)
{
    const Integer min = minStored<Integer>(aType), max = maxStored<Integer>(aType);
    if (aDivisor.value.sign() == 0) return {aDividend.value.sign() < 0 ? min : max, Event::divisionByZero, true};
    if (aDividend.value.sign() == 0) return {0};

    const bool negative = aDividend.value.sign() != aDivisor.value.sign();
    const bool saturates = aOverflow != FXP_OVERFLOW_WRAP;
    if (negative && !isSigned(aType) && saturates) return {0, Event::saturateToMin};

    // Move the dividend up or the divisor, by no more bits than can matter: further down the quotient is 0 and less
    // than half a unit remains, further up only the lowest bits of the quotient are wanted.
    Integer dividend = magnitude(aDividend.value), divisor = magnitude(aDivisor.value);
    const std::int64_t up =
        std::int64_t{aDividend.type.fixedExponent} - aDivisor.type.fixedExponent - aType.fixedExponent;
    const std::int64_t farUp = divisor.length() + aType.wordLength + 1;
    if (up < 0)
        divisor = divisor << std::min(-up, dividend.length() + 2);
    else if (up <= farUp || saturates)
        dividend = dividend << std::min(up, farUp);
    else
        dividend = shiftedModulo(dividend, up, divisor << aType.wordLength);

    const Integer cut = dividend / divisor;
    const Integer rest = dividend - cut * divisor;
    const bool overflows =
        up > farUp || (negative && !isSigned(aType)) || (cut > max && !(negative && rest.sign() == 0 && -cut == min));
    if (overflows && saturates)
        return {negative ? min : max, negative ? Event::saturateToMin : Event::saturateToMax, true};

    if (aRounding == FXP_ROUND_SIMPLEST && aHardwareRoundsToFloor) aRounding = FXP_ROUND_FLOOR;
    const bool away = rest.sign() != 0 && stepsAway(aRounding, negative, (rest << 1) <=> divisor, cut.isOdd());
    const Integer size = away ? cut + 1 : cut;
    const Fitted<Integer> fitted = fit(negative ? -size : size, aType, aOverflow);
    return {fitted.value, overflows ? Event::wrap : fitted.event};
}

} // namespace mpr
