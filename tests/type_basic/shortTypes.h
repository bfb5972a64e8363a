#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

/// Short names for fixed-point types in test tables: `u` is unsigned, `s` is signed.

constexpr fxpDataTypeProp u(int aWordLength, int aExponent = 0, double aSlope = 1.0, double aBias = 0.0)
{
    return makeFixedPoint(false, aWordLength, aExponent, aSlope, aBias);
}
constexpr fxpDataTypeProp s(int aWordLength, int aExponent = 0, double aSlope = 1.0, double aBias = 0.0)
{
    return makeFixedPoint(true, aWordLength, aExponent, aSlope, aBias);
}

/// A fixed-point type with this total slope, which for sensors is mostly a decimal number.
inline fxpDataTypeProp sensorType(bool aIsSigned, int aWordLength, double aSlope, double aBias = 0.0)
{
    int exponent = 0;
    splitSlope(aSlope, exponent);
    return makeFixedPoint(aIsSigned, aWordLength, exponent, aSlope, aBias);
}

/// The scaled double with the word length and scaling of a fixed-point type.
constexpr fxpDataTypeProp scaledDouble(fxpDataTypeProp aType)
{
    aType.mode = FXP_MODE_SCALED_DOUBLE;
    return aType;
}
