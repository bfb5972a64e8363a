#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cmath>
#include <concepts>

/// Inline predicates and constructors for `fxpDataTypeProp`. Use them instead of testing the record's fields.
namespace ktvarnex {

/// A record of the half mode is a half only with 16 bits, 5 of them exponent bits.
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
inline bool isDoubleOrSingle(fxpDataTypeProp const& aType) { return isDoubleMode(aType) || isSingleMode(aType); }
inline bool isSingleOrHalf(fxpDataTypeProp const& aType) { return isSingleMode(aType) || isHalf(aType); }
inline bool isFixedPointOrBoolean(fxpDataTypeProp const& aType) { return isFixedPoint(aType) || isBoolean(aType); }

/// These are the types whose scaling fields have a meaning.
inline bool isFixedPointOrScaledDouble(fxpDataTypeProp const& aType)
{
    return isFixedPoint(aType) || isScaledDouble(aType);
}

/// Double, single, half and scaled double: the value is a floating-point number.
inline bool isFloating(fxpDataTypeProp const& aType)
{
    return aType.mode == FXP_MODE_SCALED_DOUBLE || aType.mode == FXP_MODE_DOUBLE || aType.mode == FXP_MODE_SINGLE ||
           isHalf(aType);
}

/// Double, single and half: the floating types without a scaling.
inline bool isTrueFloat(fxpDataTypeProp const& aType) { return isDoubleOrSingle(aType) || isHalf(aType); }
inline bool isFloatingButNotHalf(fxpDataTypeProp const& aType)
{
    return isDoubleOrSingle(aType) || isScaledDouble(aType);
}

/// Fixed point, boolean, and a record of half mode that is not a half: the value is an integer in a container
/// of the word length's size.
inline bool holdsStoredInteger(fxpDataTypeProp const& aType)
{
    return aType.mode == FXP_MODE_FIXPT || aType.mode == FXP_MODE_BOOLEAN ||
           (aType.mode == FXP_MODE_HALF && !isHalf(aType));
}

inline bool isSigned(fxpDataTypeProp const& aType) { return aType.isSigned == 1; }

/// Whether the real-world value is just the stored integer times a power of two: slope adjustment 1 and no bias.
inline bool isBinaryPoint(fxpDataTypeProp const& aType)
{
    return aType.slopeAdjustmentFactor == 1.0 && aType.bias == 0.0;
}

/// Whether the real-world value is the stored integer itself: total slope 1 and no bias.
inline bool hasNoScaling(fxpDataTypeProp const& aType) { return aType.fixedExponent == 0 && isBinaryPoint(aType); }

/// Compares slope adjustments and biases; the fixed exponents may differ.
inline bool sameSlopeAndBias(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return aFirst.slopeAdjustmentFactor == aSecond.slopeAdjustmentFactor && aFirst.bias == aSecond.bias;
}

inline fxpDataTypeProp withoutBias(fxpDataTypeProp aType)
{
    aType.bias = 0.0;
    return aType;
}
/// Returns the type with slope adjustment 1 and bias 0.
inline fxpDataTypeProp toBinaryPoint(fxpDataTypeProp aType)
{
    aType.slopeAdjustmentFactor = 1.0;
    aType.bias = 0.0;
    return aType;
}
/// Also sets the fixed exponent to 0, so that the real-world value is the stored integer.
inline fxpDataTypeProp withoutScaling(fxpDataTypeProp aType)
{
    aType.fixedExponent = 0;
    return toBinaryPoint(aType);
}

/// Compares all fields except `dtoMode`. A type with a NaN in its scaling equals no type, not even itself.
inline bool sameType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return aFirst.mode == aSecond.mode && aFirst.isEqualIgnoreMode(aSecond);
}

constexpr std::uint32_t exponentBitsOfMode(fxpModeDataType aMode)
{
    return aMode == FXP_MODE_DOUBLE ? 11 : aMode == FXP_MODE_SINGLE ? 8 : aMode == FXP_MODE_HALF ? 5 : 0;
}

/// Builds a record without checking or normalizing it; `FXP::DataType` has a constructor that does both.
constexpr fxpDataTypeProp makeType(fxpModeDataType aMode, bool aIsSigned, int aWordLength, int aFixedExponent = 0,
                                   double aSlopeAdjustment = 1.0, double aBias = 0.0)
{
    return {aMode,          aIsSigned,        aWordLength, exponentBitsOfMode(aMode),
            aFixedExponent, aSlopeAdjustment, aBias,       FXP_DTO_ALLOWED};
}

/// The same for fixed point. The slope adjustment must lie in [1, 2): under 0.5, 20.0 would be converted to 40. For any
/// other slope, use `FXP::DataType::fixptT`, which splits it into slope adjustment and fixed exponent.
constexpr fxpDataTypeProp makeFixedPoint(bool aIsSigned, int aWordLength, int aFixedExponent = 0,
                                         double aSlopeAdjustment = 1.0, double aBias = 0.0)
{
    return makeType(FXP_MODE_FIXPT, aIsSigned, aWordLength, aFixedExponent, aSlopeAdjustment, aBias);
}
/// The third argument is an exponent. A slope such as 0.1 would be taken for the exponent 0.
template <std::floating_point Slope>
fxpDataTypeProp makeFixedPoint(bool, int, Slope, double = 0.0, double = 0.0) = delete;

inline constexpr fxpDataTypeProp kDoubleType = makeType(FXP_MODE_DOUBLE, true, 64);
inline constexpr fxpDataTypeProp kSingleType = makeType(FXP_MODE_SINGLE, true, 32);
inline constexpr fxpDataTypeProp kHalfType = makeType(FXP_MODE_HALF, true, 16);
inline constexpr fxpDataTypeProp kBooleanType = makeType(FXP_MODE_BOOLEAN, false, 1);

/// Returns the weight of the least significant bit. Extreme exponents make it underflow to 0 or overflow to infinity.
inline double totalSlope(fxpDataTypeProp const& aType)
{
    return std::ldexp(aType.slopeAdjustmentFactor, aType.fixedExponent);
}

/// Normalizes a slope adjustment into [1, 2) and adjusts the exponent, so that the total slope stays the same. A slope
/// adjustment that is not positive and finite is left unchanged.
inline void splitSlope(double& aSlopeAdjustment, int& aFixedExponent)
{
    if (!(aSlopeAdjustment > 0.0) || std::isinf(aSlopeAdjustment)) return;

    int exponent = 0;
    aSlopeAdjustment = 2.0 * std::frexp(aSlopeAdjustment, &exponent);
    aFixedExponent += exponent - 1;
}

} // namespace ktvarnex
