#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <boost/logic/tribool.hpp>

#include <cstddef>

namespace FXP {

/// One data type as a value of its own.
///
///     const DataType type = DataType::fixptT(true, 16, 8); // signed, 16 bits, 8 of them behind the point
///
/// The constructor from parts checks them and brings the slope adjustment into [1, 2); a record is taken as it is. What
/// doesn't hold is thrown, see `messages.h`.
class KTVARNEX_API DataType {
public:
    /// A signed integer of 16 bits.
    DataType() = default;
    DataType(fxpDataTypeProp const& aRecord);
    DataType(fxpModeDataType aMode, bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent,
             double aBias, fxpDataTypeDTOMode aOverride);

    static DataType booleanT();
    static DataType doubleT();
    static DataType singleT();
    static DataType halfT();
    static DataType fixptT(fxpModeDataType aMode, bool aIsSigned, int aWordLength, double aSlopeAdjustment,
                           int aFixedExponent, double aBias, fxpDataTypeDTOMode aOverride);
    static DataType internalFixptT(bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent,
                                   double aBias);
    static DataType fixptT(bool aIsSigned, int aWordLength, int aFractionLength);
    /// Any positive slope.
    static DataType fixptT(bool aIsSigned, int aWordLength, double aSlope, double aBias);
    /// The slope adjustment must lie in [1, 2) already.
    static DataType fixptT(bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent, double aBias);
    static DataType intT(bool aIsSigned, int aWordLength);
    static DataType signedT(int aWordLength) { return intT(true, aWordLength); }
    static DataType unsignedT(int aWordLength) { return intT(false, aWordLength); }
    /// Mind the order: the exponent comes first.
    static DataType scaledDoubleT(bool aIsSigned, int aWordLength, int aFixedExponent, double aSlopeAdjustment,
                                  double aBias);
    [[noreturn]] static void ThrowExceptionForDTFromNotRight();

    fxpDataTypeProp const& getFxpDataTypeProp() const { return fRecord; }
    void setFxpDataTypeProp(fxpDataTypeProp const& aRecord) { *this = DataType(aRecord); }

    /// -1 for an unknown mode.
    int wordLength() const { return fRecord.mode <= FXP_MODE_HALF ? fRecord.wordLength : -1; }
    // Only fixed point and scaled doubles have a scaling.
    int fixedExponent() const { return isScaled() ? fRecord.fixedExponent : 0; }
    double slopeAdjustmentFactor() const { return isScaled() ? fRecord.slopeAdjustmentFactor : 1.0; }
    double bias() const { return isScaled() ? fRecord.bias : 0.0; }
    double totalSlope() const { return isScaled() ? ktvarnex::totalSlope(fRecord) : 1.0; }
    std::size_t sizeofCompact() const { return fxpDataTypeProp_GetSize(&fRecord); }

    bool isTrueFixpt() const { return ktvarnex::isFixedPoint(fRecord); }
    bool isDoubleOrScaledDouble() const { return ktvarnex::isDoubleOrScaledDouble(fRecord); }
    bool isTrueFloat() const { return ktvarnex::isFloating(fRecord) && !ktvarnex::isScaledDouble(fRecord); }
    bool isFloat() const { return ktvarnex::isFloating(fRecord); }
    bool hasNaNs() const { return ktvarnex::isFloating(fRecord) || fRecord.mode == FXP_MODE_HALF; }
    bool hasInfs() const { return hasNaNs(); }
    bool isTrivialFixpt() const { return isTrueFixpt() && isNominallyScaled(); }
    bool isNominallyScaled() const
    {
        return isScaled() && fRecord.fixedExponent == 0 && ktvarnex::isBinaryPoint(fRecord);
    }
    bool isFxpBinaryPoint() const;
    bool canRepresentZero() const;
    /// Types without a scaling are equal when their modes are.
    bool equals(DataType const& aOther) const;

    /// The integer of the target in which it is kept.
    DataType container(fxpBlockProperties const* aBlock) const;
    DataType nominallyScaledType() const;
    DataType binaryPart() const;
    DataType fixptToScaledDouble() const;
    DataType scaledDoubleToFixpt() const;

    // Whether all values of the type are values of another one. Undecided where the quick look isn't enough.

    boost::logic::tribool fitsInDouble() const;
    boost::logic::tribool fitsInSingle() const;
    boost::logic::tribool fitsInHalf() const;
    boost::logic::tribool fitsIn(DataType const& aOther) const;

    /// Writes as `snprintf` does, and returns the same.
    int toString(char* aBuffer, std::size_t aSize) const;

private:
    bool isScaled() const { return ktvarnex::isFixedPoint(fRecord) || ktvarnex::isScaledDouble(fRecord); }
    /// The record of a fixed-point type; anything else is thrown.
    fxpDataTypeProp const& fixedPointRecord() const;

    fxpDataTypeProp fRecord = ktvarnex::makeFixedPoint(true, 16);
};

} // namespace FXP
