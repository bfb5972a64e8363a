#pragma once

#include "mpr/exact/ExactValue.h"
#include "ownNames.h"
#include "type_basic/typeText.h"

#include <boost/multiprecision/cpp_int.hpp>

#include <cstdlib>
#include <sstream>
#include <string>

/// The reference arithmetic of the tests: Boost's unlimited integers and fractions.
using Wide = boost::multiprecision::number<boost::multiprecision::cpp_int_backend<>, boost::multiprecision::et_off>;
using Fraction =
    boost::multiprecision::number<boost::multiprecision::cpp_rational_backend, boost::multiprecision::et_off>;

inline Wide wide(Integer const& aInteger)
{
    Wide magnitude = 0;
    for (std::int64_t index = 0; 64 * index < aInteger.length(); ++index)
        magnitude |= Wide(aInteger.magnitudeWord(index)) << (64 * index);
    return aInteger.sign() * magnitude;
}

inline Fraction timesPowerOfTwo(Fraction const& aValue, int aExponent)
{
    const Fraction power = Wide(1) << std::abs(aExponent); // Boost divides a fraction by an integer wrongly
    return aExponent < 0 ? aValue / power : aValue * power;
}

inline Fraction valueOf(mpr::ExactValue const& aValue)
{
    return timesPowerOfTwo(wide(aValue.value), aValue.type.fixedExponent);
}

/// Whether the value lies in the range of its type.
inline bool isInRange(mpr::ExactValue const& aValue)
{
    const bool isSigned = aValue.type.isSigned == 1;
    const Wide value = wide(aValue.value), end = Wide(1) << (aValue.type.wordLength - isSigned);
    return value < end && value >= (isSigned ? -end : Wide(0));
}

/// Formats a value as "22 in s11 e-2". A long integer is written as an odd one with a shift: "3<<51 in s54 e-52".
inline std::string textOf(mpr::ExactValue const& aValue)
{
    Wide value = wide(aValue.value);
    int shift = 0;
    if (abs(value) >> 32 != 0)
        for (; value % 2 == 0; value /= 2) ++shift;
    return value.str() + (shift == 0 ? "" : "<<" + std::to_string(shift)) + " in " + textOf(aValue.type);
}
