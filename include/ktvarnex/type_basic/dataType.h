#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cmath>

/// The questions that everybody asks about a data type, each answered once.
namespace ktvarnex {

inline bool isHalf(fxpDataTypeProp const& aType)
{
    return aType.mode == FXP_MODE_HALF && aType.exponentBits == 5 && aType.wordLength == 16;
}

inline bool isDoubleMode(fxpDataTypeProp const& aType) { return aType.mode == FXP_MODE_DOUBLE; }
inline bool isSingleMode(fxpDataTypeProp const& aType) { return aType.mode == FXP_MODE_SINGLE; }
inline bool isScaledDouble(fxpDataTypeProp const& aType) { return aType.mode == FXP_MODE_SCALED_DOUBLE; }
inline bool isBoolean(fxpDataTypeProp const& aType) { return aType.mode == FXP_MODE_BOOLEAN; }
inline bool isFixedPoint(fxpDataTypeProp const& aType) { return aType.mode == FXP_MODE_FIXPT; }
inline bool isDoubleOrScaledDouble(fxpDataTypeProp const& aType)
{
    return isDoubleMode(aType) || isScaledDouble(aType);
}
inline bool isFixedPointOrBoolean(fxpDataTypeProp const& aType) { return isFixedPoint(aType) || isBoolean(aType); }

/// Double, single, half and scaled double: the value is a floating-point number.
inline bool isFloating(fxpDataTypeProp const& aType)
{
    return aType.mode == FXP_MODE_SCALED_DOUBLE || aType.mode == FXP_MODE_DOUBLE || aType.mode == FXP_MODE_SINGLE ||
           isHalf(aType);
}

/// Fixed point, boolean, and a record of half mode that is not a half: the value is an integer in a container
/// of the word length's size.
inline bool holdsStoredInteger(fxpDataTypeProp const& aType)
{
    return aType.mode == FXP_MODE_FIXPT || aType.mode == FXP_MODE_BOOLEAN ||
           (aType.mode == FXP_MODE_HALF && !isHalf(aType));
}

inline bool isSigned(fxpDataTypeProp const& aType) { return aType.isSigned == 1; }

/// Only a power of two stands between the stored integer and the real-world value.
inline bool isBinaryPoint(fxpDataTypeProp const& aType)
{
    return aType.slopeAdjustmentFactor == 1.0 && aType.bias == 0.0;
}

/// Only the exponents may differ: one binary point is as good as another.
inline bool sameSlopeAndBias(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return aFirst.slopeAdjustmentFactor == aSecond.slopeAdjustmentFactor && aFirst.bias == aSecond.bias;
}
inline bool sameScaling(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return aFirst.fixedExponent == aSecond.fixedExponent && sameSlopeAndBias(aFirst, aSecond);
}

/// The type with nothing but its power of two, and the type without that either.
inline fxpDataTypeProp toBinaryPoint(fxpDataTypeProp aType)
{
    aType.slopeAdjustmentFactor = 1.0;
    aType.bias = 0.0;
    return aType;
}
inline fxpDataTypeProp withoutScaling(fxpDataTypeProp aType)
{
    aType.fixedExponent = 0;
    return toBinaryPoint(aType);
}

/// Seven fields agree; the override field is no part of the type. A NaN in the scaling never agrees.
inline bool sameType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return aFirst.mode == aSecond.mode && aFirst.isEqualIgnoreMode(aSecond);
}

constexpr std::uint32_t exponentBitsOfMode(fxpModeDataType aMode)
{
    return aMode == FXP_MODE_DOUBLE ? 11 : aMode == FXP_MODE_SINGLE ? 8 : aMode == FXP_MODE_HALF ? 5 : 0;
}

constexpr fxpDataTypeProp makeType(fxpModeDataType aMode, bool aIsSigned, int aWordLength, int aFixedExponent = 0,
                                   double aSlopeAdjustment = 1.0, double aBias = 0.0)
{
    return {aMode,          aIsSigned,        aWordLength, exponentBitsOfMode(aMode),
            aFixedExponent, aSlopeAdjustment, aBias,       FXP_DTO_ALLOWED};
}

constexpr fxpDataTypeProp makeFixedPoint(bool aIsSigned, int aWordLength, int aFixedExponent = 0,
                                         double aSlopeAdjustment = 1.0, double aBias = 0.0)
{
    return makeType(FXP_MODE_FIXPT, aIsSigned, aWordLength, aFixedExponent, aSlopeAdjustment, aBias);
}

inline constexpr fxpDataTypeProp kDoubleType = makeType(FXP_MODE_DOUBLE, true, 64);
inline constexpr fxpDataTypeProp kSingleType = makeType(FXP_MODE_SINGLE, true, 32);
inline constexpr fxpDataTypeProp kHalfType = makeType(FXP_MODE_HALF, true, 16);
inline constexpr fxpDataTypeProp kBooleanType = makeType(FXP_MODE_BOOLEAN, false, 1);

/// The weight of the stored integer's lowest bit; 0 or infinite when no double holds it.
inline double totalSlope(fxpDataTypeProp const& aType)
{
    return std::ldexp(aType.slopeAdjustmentFactor, aType.fixedExponent);
}

/// Brings a slope adjustment into [1, 2) and moves the powers of two into the exponent.
/// One that is not positive and finite stays as it is.
inline void splitSlope(double& aSlopeAdjustment, int& aFixedExponent)
{
    if (!(aSlopeAdjustment > 0.0) || std::isinf(aSlopeAdjustment)) return;

    int exponent = 0;
    aSlopeAdjustment = 2.0 * std::frexp(aSlopeAdjustment, &exponent);
    aFixedExponent += exponent - 1;
}

} // namespace ktvarnex
