#include "mpr/arithmetic.h"

int mpr::compare(Integer const& aFirst, std::int64_t aFirstExponent, Integer const& aSecond,
                 std::int64_t aSecondExponent)
{
    const int sign = aFirst.sign();
    if (sign != aSecond.sign()) return sign > aSecond.sign() ? 1 : -1;
    if (sign == 0) return 0;

    // The higher top bit decides; where both count the same, the distance of the exponents is that of the lengths.
    const std::int64_t firstTop = aFirst.length() + aFirstExponent, secondTop = aSecond.length() + aSecondExponent;
    if (firstTop != secondTop) return firstTop > secondTop ? sign : -sign;
    const std::int64_t up = aFirstExponent - aSecondExponent;
    const auto order = up >= 0 ? (aFirst << up) <=> aSecond : aFirst <=> (aSecond << -up);
    return order > 0 ? 1 : order < 0 ? -1 : 0;
}
