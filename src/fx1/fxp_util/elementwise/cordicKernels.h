#pragma once

#include "fx1/fxp_util/scalar/SumPlan.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/diagnosticResults.h"

#include <algorithm>
#include <cstdint>
#include <numbers>

/// CORDIC for one element of any type. Step i turns a vector by atan(2^-i), one way or the other, with two shifts and
/// two additions, and adds that angle to an accumulator or subtracts it. Rotation steers the angle toward 0; vectoring
/// steers y toward 0.
///
/// Every operation is one of the scalar engine, which reports to the block's client. A diagnostic is thrown.

/// What all elements of a call share.
struct CordicCall {
    fxpBlockProperties* block;
    fxpDataTypeProp const& outType;
    fxpDataTypeProp const& tableType;
    void const* table;
    fxpOperationChoices const& choices;
    unsigned int iterations;
};

struct CordicPoint {
    fxpScalarOversized x = {}, y = {};
};

constexpr double kCordicPi = std::numbers::pi;

/// False for a NaN too.
inline bool isCordicAngle(double aAngle) { return aAngle >= -2 * kCordicPi && aAngle < 2 * kCordicPi; }

/// Adds most significant bits. If the word would exceed 128 bits, least significant bits are dropped to make room.
inline void addIntegerBits(fxpDataTypeProp& aType, int aCount)
{
    aType.wordLength += aCount;
    if (!isFloating(aType)) aType = limitedToMaxBits(aType);
}

/// The types in which an angle is brought into the range from -pi/2 to pi/2.
struct AngleTypes {
    explicit AngleTypes(fxpDataTypeProp const& aAngleType)
        : input(isBoolean(aAngleType) ? makeFixedPoint(false, 1) : aAngleType), withSign(input), comparison(input)
    {
        if (isTrueFloat(input)) return;
        if (!isSigned(input)) {
            withSign.isSigned = 1;
            addIntegerBits(withSign, 1);
            comparison = withSign;
        }
        const std::int64_t integerBits = std::int64_t{withSign.wordLength} + withSign.fixedExponent; // with the sign
        needsReduction = integerBits >= 2;
        if (integerBits == 2) addIntegerBits(comparison, 1);
    }

    fxpDataTypeProp input;      ///< a boolean counts as one unsigned bit
    fxpDataTypeProp withSign;   ///< of the reduced angle
    fxpDataTypeProp comparison; ///< holds pi as well
    bool needsReduction = true; ///< false for a type that ends below pi/2
};

/// The type in which vectoring turns its vector: signed, and with room for the length to grow.
inline fxpDataTypeProp fxpCordicVectorType(fxpDataTypeProp const& aYType)
{
    if (isFloating(aYType)) return aYType;
    fxpDataTypeProp type = makeFixedPoint(true, aYType.wordLength, aYType.fixedExponent);
    addIntegerBits(type, isSigned(aYType) ? 2 : 3);
    return type;
}

class CordicKernel {
public:
    /// x and y have `aVectorType`: the output's type for rotation, `fxpCordicVectorType` for vectoring.
    CordicKernel(CordicCall const& aCall, fxpDataTypeProp const& aVectorType);

    /// Turns the vector (aLength, 0) by an angle.
    CordicPoint rotate(fxpScalarOversized const& aLength, fxpScalarOversized const& aAngle,
                       fxpDataTypeProp const& aAngleType) const;
    /// The angle of a point, in the output's type.
    fxpScalarOversized angleOf(CordicPoint const& aPoint, fxpDataTypeProp const& aXType,
                               fxpDataTypeProp const& aYType) const;

private:
    /// Gives the angle the table's type. Returns whether pi was added or subtracted, so that the results change sign.
    bool reduce(fxpScalarOversized& aAngle, AngleTypes const& aTypes) const;
    /// Turning clockwise adds the step's angle to `aAngle`, turning the other way subtracts it.
    void turn(CordicPoint& aPoint, fxpScalarOversized& aAngle, unsigned int aStep, bool aIsClockwise) const;

    fxpScalarOversized shifted(fxpScalarOversized aValue, unsigned int aCount) const;
    fxpScalarOversized cast(fxpScalarOversized const& aValue, fxpDataTypeProp const& aFrom,
                            fxpDataTypeProp const& aTo) const;
    fxpScalarOversized widened(fxpScalarOversized const& aValue, fxpDataTypeProp const& aFrom,
                               fxpDataTypeProp const& aTo) const;
    void negate(fxpScalarOversized& aValue, fxpDataTypeProp const& aType) const;

    CordicCall const& fCall;
    const fxpDataTypeProp fVectorType;
    SumPlan fVectorSum, fAngleSum;
};
