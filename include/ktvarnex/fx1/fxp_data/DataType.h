#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <boost/logic/tribool.hpp>

#include <concepts>
#include <cstddef>

/// A data type as a C++ value class, with named constructors and queries. `DataValue.h` adds the values.

namespace FXP {

/// Wraps one `fxpDataTypeProp`.
///
///     const DataType type = DataType::fixptT(true, 16, 8); // signed, 16 bits, 8 of them fraction bits
///
/// Failures throw an exception that carries one of the messages of `messages.h`.
class KTVARNEX_API DataType {
public:
    /// Constructs a signed 16-bit integer type.
    DataType() = default;
    /// Takes the record as it is. Only a boolean with a word length below 1 throws.
    DataType(fxpDataTypeProp const& aRecord);
    /// Throws unless the mode is known, the word length is at least 1, the bias is finite and the slope adjustment is
    /// positive and finite. Normalizes the slope adjustment into [1, 2). The factories below check in the same way.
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
    /// A binary-point type: the slope is 2^-aFractionLength.
    static DataType fixptT(bool aIsSigned, int aWordLength, int aFractionLength);
    /// Takes the total slope and splits it into slope adjustment and fixed exponent.
    static DataType fixptT(bool aIsSigned, int aWordLength, double aSlope, double aBias);
    /// A slope needs its bias beside it, even 0.0. Alone, 0.1 would be taken for the fraction length 0.
    template <std::floating_point Slope> static DataType fixptT(bool aIsSigned, int aWordLength, Slope aSlope) = delete;
    /// Throws unless the slope adjustment lies in [1, 2).
    static DataType fixptT(bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent, double aBias);
    static DataType intT(bool aIsSigned, int aWordLength);
    static DataType signedT(int aWordLength) { return intT(true, aWordLength); }
    static DataType unsignedT(int aWordLength) { return intT(false, aWordLength); }
    /// Unlike `fixptT`, this takes the fixed exponent before the slope adjustment.
    static DataType scaledDoubleT(bool aIsSigned, int aWordLength, int aFixedExponent, double aSlopeAdjustment,
                                  double aBias);
    [[noreturn]] static void ThrowExceptionForDTFromNotRight();

    fxpDataTypeProp const& getFxpDataTypeProp() const& { return fRecord; }
    /// Returns a copy from a temporary, which takes its record with it.
    fxpDataTypeProp getFxpDataTypeProp() const&& { return fRecord; }
    void setFxpDataTypeProp(fxpDataTypeProp const& aRecord) { *this = DataType(aRecord); }

    /// Returns -1 for an unknown mode.
    int wordLength() const { return fRecord.mode <= FXP_MODE_HALF ? fRecord.wordLength : -1; }
    // Only fixed point and scaled double have a scaling; other types return exponent 0, slope 1 and bias 0.
    int fixedExponent() const { return isScaled() ? fRecord.fixedExponent : 0; }
    double slopeAdjustmentFactor() const { return isScaled() ? fRecord.slopeAdjustmentFactor : 1.0; }
    double bias() const { return isScaled() ? fRecord.bias : 0.0; }
    double totalSlope() const { return isScaled() ? ktvarnex::totalSlope(fRecord) : 1.0; }
    /// Returns the size in bytes of one element in a buffer.
    std::size_t sizeofCompact() const { return fxpDataTypeProp_GetSize(&fRecord); }

    bool isTrueFixpt() const { return ktvarnex::isFixedPoint(fRecord); }
    bool isDoubleOrScaledDouble() const { return ktvarnex::isDoubleOrScaledDouble(fRecord); }
    /// True for double, single and half. `isFloat` is true for scaled double as well.
    bool isTrueFloat() const { return ktvarnex::isTrueFloat(fRecord); }
    bool isFloat() const { return ktvarnex::isFloating(fRecord); }
    bool hasNaNs() const { return ktvarnex::isFloating(fRecord) || fRecord.mode == FXP_MODE_HALF; }
    bool hasInfs() const { return hasNaNs(); }
    /// True for a plain integer type. `isNominallyScaled` is also true for a scaled double with slope 1 and no bias.
    bool isTrivialFixpt() const { return isTrueFixpt() && isNominallyScaled(); }
    bool isNominallyScaled() const { return isScaled() && ktvarnex::hasNoScaling(fRecord); }
    /// Whether the slope adjustment is 1 and the bias 0. Throws unless the type is fixed point.
    bool isFxpBinaryPoint() const;
    bool canRepresentZero() const;
    /// Fixed-point and scaled-double types are compared field by field, all others by their mode alone.
    bool equals(DataType const& aOther) const;

    /// Returns the type widened to the integer that stores it on the block's target. A null block leaves it unchanged.
    DataType container(fxpBlockProperties const* aBlock) const;
    /// Returns the type of the stored value: fixed point loses its scaling, and a scaled double becomes a double.
    DataType nominallyScaledType() const;
    /// Returns the type with slope adjustment 1 and bias 0. Throws unless it is fixed point.
    DataType binaryPart() const;
    /// These change only the mode, and throw unless the type has the mode that they convert from.
    DataType fixptToScaledDouble() const;
    DataType scaledDoubleToFixpt() const;

    // Whether another type holds every value of this type exactly. The answer is never indeterminate, and it is
    // conservative: fixed-point types with different slope adjustments or biases don't fit. The first three throw for
    // boolean and scaled double.

    boost::logic::tribool fitsInDouble() const;
    boost::logic::tribool fitsInSingle() const;
    boost::logic::tribool fitsInHalf() const;
    boost::logic::tribool fitsIn(DataType const& aOther) const;

    /// Writes a text such as "{mode='fixpt' signed=true bits=16 slope=1*2^-8 bias=0}". The result is that of
    /// `snprintf`.
    int toString(char* aBuffer, std::size_t aSize) const;

private:
    bool isScaled() const { return ktvarnex::isFixedPointOrScaledDouble(fRecord); }
    /// Returns the record, or throws when the type is not fixed point.
    fxpDataTypeProp const& fixedPointRecord() const;

    fxpDataTypeProp fRecord = ktvarnex::makeFixedPoint(true, 16);
};

} // namespace FXP
