#pragma once

#include <bit>
#include <cerrno>
#include <cmath>
#include <cstdint>

/// Mathematical functions that give the same bits on every machine. None of them changes `errno`.

/// aValue × 2^aExponent, rounded once.
inline double fxpScalbn(int aExponent, double aValue)
{
    // Multiplying by a normal power of two gives the same bits as `ldexp`, and the compiler can hoist it out of a loop.
    if (aExponent >= -1022 && aExponent <= 1023)
        return aValue * std::bit_cast<double>(std::uint64_t(aExponent + 1023) << 52);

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
