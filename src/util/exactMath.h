#pragma once

#include <bit>
#include <cerrno>
#include <cmath>
#include <cstdint>

/// Mathematical functions that give the same bits on every machine. None of them changes `errno`.

/// Whether 2^aExponent is a normal double. A product with it is then rounded once, as `ldexp` rounds it.
constexpr bool isNormalExponent(std::int64_t aExponent) { return aExponent >= -1022 && aExponent <= 1023; }
constexpr double normalPowerOfTwo(std::int64_t aExponent) { return std::bit_cast<double>((aExponent + 1023) << 52); }

/// aValue × 2^aExponent, rounded once.
inline double fxpScalbn(int aExponent, double aValue)
{
    // The compiler can hoist the power out of a loop, but not a call of `ldexp`.
    if (isNormalExponent(aExponent)) return aValue * normalPowerOfTwo(aExponent);

    const int error = errno;
    const double result = std::ldexp(aValue, aExponent);
    errno = error;
    return result;
}
double fxpScalbn(double, int) = delete; // swapped arguments would convert silently

/// Splits aValue into a magnitude in [0.5, 1) and a power of two; zero, infinities and NaN come back with power 0.
inline double fxpFrexp(double aValue, int* aExponent)
{
    *aExponent = 0; // `frexp` may leave it unset for an infinity
    return std::frexp(aValue, aExponent);
}

inline double fxpFloor(double aValue) { return std::floor(aValue); }

/// Returns the natural logarithm, or NaN for a negative value.
double fxpLog(double aValue);

/// Returns aBase to the power of aExponent. Unlike `pow`, a NaN in either argument always gives NaN.
double fxpPow(double aBase, double aExponent);
