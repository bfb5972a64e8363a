#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/number/NumberBody.h>
#include <ktvarnex/number/messages.h>
#include <ktvarnex/type_basic/dataType.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace VARNEX {

/// A value or an array, real or complex, of fixed point of any word length; or a real one of half, single, double or
/// scaled double, which can be cast and compared but has no arithmetic.
///
///     const double values[] = {1.5, -2.25, 3.0};
///     Number x(values, type, client, 3, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false);
///     const Number square = x[1] * x;          // 5.0625, in a type of twice the word length
///     const Number sums = Number::arrayPlus(x, square);
///
/// Operators and getters work on the *current element*, which `operator[]` chooses; functions named `array…` work on
/// all elements. There is one current element per number, even in a constant one, so `x[0] + x[1]` adds one element to
/// itself: take a view for the second operand. Assignment writes the current element and keeps type and shape.
///
/// `NumberBody` tells what each element operation does and which events it raises. A type without a body (see
/// `NumberBodyFactory`) throws `std::invalid_argument`. Results have the client and the modes of the first operand. The
/// client must outlive the number, and one thread at a time uses a number and its views.
class KTVARNEX_API Number {
public:
    /// Has no body, and is good for nothing but `set`.
    Number() = default;
    Number(double aValue, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow);
    Number(double aReal, double aImag, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow);
    /// One row from real-world values; a complex number takes real and imaginary parts in turn.
    Number(double const* aValues, fxpDataTypeProp const& aType, VarnexClientInterface& aClient, unsigned long aCount,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow, bool aIsComplex);
    Number(double const* aReal, double const* aImag, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
           unsigned long aCount, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow);
    /// One row in the caller's storage. Pass doubles as `void*`, or they count as real-world values and are copied.
    Number(void* aData, fxpDataTypeProp const& aType, VarnexClientInterface& aClient, unsigned long aCount,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow, bool aIsComplex);
    /// Real-world zeros. Where the type has no zero, they are rounded and fitted without an event.
    Number(unsigned long aCount, unsigned long aNDims, unsigned long const* aDims, fxpDataTypeProp const& aType,
           VarnexClientInterface& aClient, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
           bool aIsComplex);
    /// Copies the elements and the shape. The copy starts at element 0 and has no operation types.
    Number(Number const& aOther);
    /// A view. It starts at element 0, with the operation types of its source.
    Number(Number const& aOther, NumberUtils::CopyIndexOnly);
    /// Casts all elements as `arrayEquals` does.
    Number(Number const& aOther, fxpDataTypeProp const& aType, fxpModeRounding const& aRounding,
           fxpModeOverflow const& aOverflow);
    /// Takes everything over, the current element too, and leaves the other without a body.
    Number(Number&&) noexcept = default;

    /// The body that the constructor of zeros makes. The caller owns it.
    NumberBody* createAllZeroNumberBodyWithSpecifiedType(unsigned long aCount, unsigned long aNDims,
                                                         unsigned long const* aDims, fxpDataTypeProp const& aType,
                                                         VarnexClientInterface& aClient,
                                                         fxpModeRounding const& aRounding,
                                                         fxpModeOverflow const& aOverflow, bool aIsComplex) const;
    /// Replaces the body with such a one.
    void set(unsigned long aCount, unsigned long aNDims, unsigned long const* aDims, fxpDataTypeProp const& aType,
             VarnexClientInterface& aClient, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
             bool aIsComplex);

    // Shape and storage. Elements lie column by column. Count and shape are set separately: the caller keeps them
    // consistent.

    unsigned long getNumberOfElements() const { return fBody->fNumberOfElements; }
    int getNumChunks() const { return fBody->getNumChunks(); }
    unsigned long getNDims() const;
    /// Valid until the number of dimensions changes.
    unsigned long const* getDims() const;
    /// An extent that the shape doesn't have is 1.
    unsigned long getNumberOfRows() const;
    unsigned long getNumberOfColumns() const;
    void setIndex(unsigned long aIndex) const { fBody->setIndex(aIndex); }
    unsigned long getIndex() const { return fBody->getIndex(); }
    Number& operator[](unsigned long aIndex) { return setIndex(aIndex), *this; }
    Number const& operator[](unsigned long aIndex) const { return setIndex(aIndex), *this; }

    bool isScalar() const { return getNumberOfElements() == 1; }
    bool isVector() const { return isRow() || isColumn(); }
    bool isRow() const { return getNDims() == 2 && getNumberOfRows() == 1; }
    bool isColumn() const { return getNDims() == 2 && getNumberOfColumns() == 1; }
    bool isEmpty() const { return getNumberOfElements() == 0; }
    bool isComplex() const { return fBody->fIsComplex; }
    bool isReal() const { return !isComplex(); }
    bool isSameSize(Number const& aOther) const;

    void setNumberOfElements(unsigned long aCount);
    /// A new number of dimensions sets all extents to 1, in the views too.
    void setNDims(unsigned long aNDims);
    void setDims(unsigned long const* aDims);
    void* getSIArray() const { return fBody->getSIArray(); }
    void setSIArray(void* aData) { fBody->setSIArray(aData); }
    void copyDataIntoSIArray(void const* aData, unsigned long aCount) { fBody->copyDataIntoSIArray(aData, aCount); }
    bool dataIsExternal() const { return fBody->fDataIsExternal; }
    NumberBody* getBody() const { return fBody.get(); }
    VarnexClientInterface& getFxpClient() const { return *fBody->fClient; }

    // Values. RW is the real-world value, SI the stored integer.

    double getRWDoubleValue() const { return fBody->getRWDoubleValue(); }
    double getImagRWDoubleValue() const { return fBody->getImagRWDoubleValue(); }
    double getSIDoubleValue() const { return fBody->getSIDoubleValue(); }
    double getImagSIDoubleValue() const { return fBody->getImagSIDoubleValue(); }
    std::int64_t getImagSIArrayValueSigned() const { return fBody->getImagSIArrayValueSigned(); }
    std::uint64_t getImagSIArrayValueUnsigned() const { return fBody->getImagSIArrayValueUnsigned(); }
    /// These write all elements, real and imaginary parts in turn, and return `aOut`. For null they return a new array,
    /// which the caller frees with `delete[]`.
    double* getAllRWDoubleValues(double* aOut) const;
    float* getAllRWSingleValues(float* aOut) const;
    double* getAllSIDoubleValues(double* aOut) const;

    void setValue(double const* aValues) { fBody->setValue(aValues); }
    Number& operator=(Number const& aOther);
    Number& operator=(double const& aValue);
    /// A complex number takes two values.
    Number& operator=(double const* aParts);
    void imagEquals(Number const& aOther) { fBody->imagEquals(aOther.getBody()); }
    void imagPlusEquals(Number const& aOther) { fBody->imagPlusEquals(aOther.getBody()); }
    void setMaxRWValue() { fBody->setMaxRWValue(); }
    void setMinRWValue() { fBody->setMinRWValue(); }
    void setMinPositiveRWValue() { fBody->setMinPositiveRWValue(); }

    // The type. Its setters leave the storage alone: the same bits then stand for other values.

    fxpDataTypeProp const& getDataType() const { return fBody->fDataType; }
    bool isSigned() const { return ktvarnex::isSigned(getDataType()); }
    void setIsSigned(bool aIsSigned);
    int getWordLength() const { return getDataType().wordLength; }
    /// Outside the present bucket this re-types the number to binary-point fixed point, and all values become 0.
    void setWordLength(int aWordLength);
    /// The buckets end at 8, 16, 32 and 64 bits and at every further 64: the word lengths of one share a storage form.
    bool newWordLengthIsInSameBucket(int aWordLength) const;
    int getFractionLength() const { return -getFixedExponent(); }
    void setFractionLength(int aLength) { setFixedExponent(-aLength); }
    int getFixedExponent() const { return getDataType().fixedExponent; }
    void setFixedExponent(int aExponent);
    double getSlope() const { return ktvarnex::totalSlope(getDataType()); }
    void setSlope(double aSlope);
    double getSlopeAdjustmentFactor() const { return getDataType().slopeAdjustmentFactor; }
    void setSlopeAdjustmentFactor(double aFactor);
    double getBias() const { return getDataType().bias; }
    void setBias(double aBias);
    fxpModeRounding getRoundMode() const { return fBody->fRoundMode; }
    void setRoundMode(fxpModeRounding aRounding) { fBody->fRoundMode = aRounding; }
    fxpModeOverflow getOverflowMode() const { return fBody->fOverflowMode; }
    void setOverflowMode(fxpModeOverflow aOverflow) { fBody->fOverflowMode = aOverflow; }

    bool isFixed() const { return ktvarnex::isFixedPoint(getDataType()); }
    bool isScaledDouble() const { return ktvarnex::isScaledDouble(getDataType()); }
    bool isScaledType() const { return isFixed() || isScaledDouble(); }
    /// Double or single, but not half.
    bool isFloat() const { return isDouble() || isSingle(); }
    bool isDouble() const { return ktvarnex::isDoubleMode(getDataType()); }
    bool isSingle() const { return ktvarnex::isSingleMode(getDataType()); }
    bool isBoolean() const { return ktvarnex::isBoolean(getDataType()); }
    bool isHalf() const { return ktvarnex::isHalf(getDataType()); }

    /// These give the number new storage of another type, filled with zeros or with its values cast. They do nothing
    /// while the data is external, and change nothing when they throw.
    void setDataTypeComplexityAndReAllocateData(fxpDataTypeProp const& aType, bool aIsComplex);
    void setDataTypeComplexityReAllocateAndCopyData(fxpDataTypeProp const& aType, bool aIsComplex);

    // Derived numbers.

    Number real() const;
    /// For a real fixed-point number this is stored integer 0.
    Number imag() const;
    /// Leaves this number at its last element.
    Number realArray() const;
    /// The caller owns the result.
    Number* imagArray() const;
    /// Throws "ArrayDimMustAgree" unless rows × columns is the count. Leaves both numbers at their last element.
    Number transpose() const;
    Number ctranspose() const;
    /// The stored integers as values, with floor and wrap as modes.
    Number stripScaling() const;
    /// The same stored integers in another type; those that it doesn't hold wrap without an event.
    Number rescale(fxpDataTypeProp const& aType) const;
    /// As `rescale`, with floor and wrap as modes. When mode or signedness changes, wraps are reported and both numbers
    /// are left at their last element.
    Number reinterpretCast(fxpDataTypeProp const& aType) const;
    /// The largest and the smallest stored integer as a value.
    Number getMaxSIValue();
    Number getMinSIValue();

    // Operation types. `+` and `-` compute in the plus type, `*` in the times type; each is the full-precision type of
    // the operands unless the caller has set one. The result is cast into the output type, if one is set. The getters
    // return null for a type that is neither set nor derived yet; the record changes with the next derivation.

    fxpDataTypeProp const* getDataTypeForBinaryOpOutput() const { return fOutput.get(); }
    void setDataTypeForBinaryOpOutput(fxpDataTypeProp const& aType) const { fOutput = {aType, true}; }
    void resetDataTypeForBinaryOpOutput() const { fOutput = {}; }
    bool isDataTypeForBinaryOpOutputUserSpecified() const { return fOutput.fIsUserSpecified; }

    fxpDataTypeProp const* getDataTypeForNonAssignmentOpPlus() const { return fPlus.get(); }
    fxpDataTypeProp const* getDataTypeForNonAssignmentOpPlus(Number const& aOther) const;
    void setDataTypeForNonAssignmentOpPlus(fxpDataTypeProp const& aType) const { fPlus = {aType, true}; }
    void resetDataTypeForNonAssignmentOpPlus() const { fPlus = {}; }
    bool isDataTypeForNonAssignmentOpPlusUserSpecified() const { return fPlus.fIsUserSpecified; }
    /// The type spans both words with one more bit, and is signed if either is. A signed plus an unsigned operand, and
    /// an unsigned difference, can overflow it.
    void setFullPrecisionTypeForNonAssignmentOpPlus(Number const& aOther) const;

    fxpDataTypeProp const* getDataTypeForNonAssignmentOpTimes() const { return fTimes.get(); }
    fxpDataTypeProp const* getDataTypeForNonAssignmentOpTimes(Number const& aOther) const;
    void setDataTypeForNonAssignmentOpTimes(fxpDataTypeProp const& aType) const { fTimes = {aType, true}; }
    void resetDataTypeForNonAssignmentOpTimes() const { fTimes = {}; }
    bool isDataTypeForNonAssignmentOpTimesUserSpecified() const { return fTimes.fIsUserSpecified; }
    /// The type adds the word lengths and the fixed exponents.
    void setFullPrecisionTypeForNonAssignmentOpTimes(Number const& aOther) const;

    /// Resets all three.
    void resetDataTypeMembers() { fOutput = fPlus = fTimes = {}; }

    // Arithmetic and comparisons of current elements.

    Number operator+(Number const& aOther) const;
    Number operator-(Number const& aOther) const;
    /// Two complex operands add their products in the plus type if the caller has set one, else in one more bit.
    Number operator*(Number const& aOther) const;
    Number& operator+=(Number const& aOther);
    Number& operator-=(Number const& aOther);
    Number& operator*=(Number const& aOther);
    bool operator==(Number const& aOther) const { return fBody->isEqual(aOther.getBody()); }
    bool operator!=(Number const& aOther) const { return !(*this == aOther); }
    /// These see only real parts, and are false with a NaN.
    bool operator<(Number const& aOther) const { return fBody->compare(aOther.getBody()) == -1; }
    bool operator>(Number const& aOther) const { return fBody->compare(aOther.getBody()) == 1; }
    bool operator<=(Number const& aOther) const { return fBody->compare(aOther.getBody()) <= 0; }
    bool operator>=(Number const& aOther) const { return aOther <= *this; }

    /// These two use only the real part of `aRight`.
    void isProductOf(Number const& aLeft, Number const& aRight);
    void isQuotientOf(Number const& aLeft, Number const& aRight);
    /// Forms each of the four real products in `aProductType`, and adds them in this number's type.
    void isComplexProductOf(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType);
    /// `isQuotientOf` into a new number of one dimension.
    static Number divide(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);

    // Whole arrays. Two operands have the same size, or one is a scalar and serves every element; otherwise
    // "ArrayDimMustAgree" is thrown.

    /// Casts every element. Throws "IndexAssignElementCountMismatch" for an empty destination, and for a source that is
    /// neither a scalar nor of its size. Above 500 elements the client may be called from several threads.
    static void arrayEquals(Number& aDestination, Number const& aSource);

    /// These write one flag per pair and return `aOut`. For null they return a new array, which the caller frees with
    /// `delete[]`. Empty operands throw.
    bool* arrayIsEqual(Number const& aOther, bool* aOut) const;
    bool* arrayIsNotEqual(Number const& aOther, bool* aOut) const;
    bool* arrayIsLessThan(Number const& aOther, bool* aOut) const;
    bool* arrayIsGreaterThan(Number const& aOther, bool* aOut) const;
    bool* arrayIsLessThanOrEqualTo(Number const& aOther, bool* aOut) const;
    bool* arrayIsGreaterThanOrEqualTo(Number const& aOther, bool* aOut) const;

    /// These leave their operands at the last element. Without a type `arrayPlus` computes in the full-precision plus
    /// type, and `arrayMinus` in the plus type of `aLeft`. With `aOutType` the result is cast once more, and is left at
    /// its last element.
    static Number arrayPlus(Number const& aLeft, Number const& aRight);
    static Number arrayPlus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);
    static Number arrayPlus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType,
                            fxpDataTypeProp const& aOutType);
    static Number arrayMinus(Number const& aLeft, Number const& aRight);
    static Number arrayMinus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);
    static Number arrayMinus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType,
                             fxpDataTypeProp const& aOutType);
    /// A scalar adds only the first element of the other.
    void arrayPlusEquals(Number const& aOther);

    /// Products are formed in the product type and delivered in the sum type; one that is left out has full precision.
    /// With `aOutType` the sum type counts only for two complex operands.
    static Number arrayTimes(Number const& aLeft, Number const& aRight);
    static Number arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType);
    static Number arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                             fxpDataTypeProp const& aSumType);
    static Number arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                             fxpDataTypeProp const& aSumType, fxpDataTypeProp const& aOutType);
    /// Divides by the real parts of `aRight`.
    static Number arrayDivide(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);

    // Bits of the stored integers. Position 1 is the least significant bit; a position outside the word length throws
    // "bitIndexOutOfRange". Single bits come back as unsigned numbers of one bit. The array forms leave the number at
    // its last element.

    void bitAndEqual(Number const& aOther) { fBody->bitAndEqual(aOther.getBody()); }
    void bitOrEqual(Number const& aOther) { fBody->bitOrEqual(aOther.getBody()); }
    void bitXorEqual(Number const& aOther) { fBody->bitXorEqual(aOther.getBody()); }
    void bitCmp() { fBody->bitCmp(); }
    /// These return a copy of the first operand in which only element 0 is changed.
    static Number bitAnd(Number const& aLeft, Number const& aRight);
    static Number bitOr(Number const& aLeft, Number const& aRight);
    static Number bitXor(Number const& aLeft, Number const& aRight);
    static Number bitCmp(Number const& aNumber);
    /// The result has the type of `aLeft`, unless only that operand is a scalar.
    static Number arrayBitAnd(Number const& aLeft, Number const& aRight);
    static Number arrayBitOr(Number const& aLeft, Number const& aRight);
    static Number arrayBitXor(Number const& aLeft, Number const& aRight);
    static Number arrayBitCmp(Number const& aNumber);

    void bitShiftRightArith(unsigned int aCount);
    void bitShiftRightLogical(unsigned int aCount);
    void bitShiftLeftLogical(unsigned int aCount);
    /// A positive count shifts left and, under saturation, saturates; a negative one shifts right.
    void bitShiftArith(int aCount);
    /// The count is read as a signed number. Half, single and double stay unchanged.
    void bitRotateLeft(unsigned int aCount);
    void bitRotateRight(unsigned int aCount);
    void arrayBitShiftRightArith(unsigned int aCount);
    void arrayBitShiftRightLogical(unsigned int aCount);
    void arrayBitShiftLeftLogical(unsigned int aCount);
    void arrayBitShiftArith(int aCount);
    void arrayBitRotateLeft(unsigned int aCount);
    void arrayBitRotateRight(unsigned int aCount);

    void bitSet(int aPosition, bool aValue);
    Number bitGet(int aPosition) const;
    Number getLSB() const { return bitGet(1); }
    Number getMSB() const { return bitGet(getWordLength()); }
    /// A scalar takes any number of positions. An array takes one position for all elements, or one for each.
    void arrayBitSet(std::vector<int> const& aPositions, std::vector<bool> const& aValues);
    void arrayBitSet(std::vector<int> const& aPositions);
    Number arrayBitGet(std::vector<int> const& aPositions) const;
    Number arrayGetLSB() const;
    Number arrayGetMSB() const;

    std::string getSIArrayInHex() const { return fBody->getSIArrayInHex(); }
    /// Prints the values and the type to the standard output.
    void disp() const;

private:
    struct OperationType {
        fxpDataTypeProp const* get() const { return fType ? &*fType : nullptr; }

        std::optional<fxpDataTypeProp> fType;
        bool fIsUserSpecified;
    };

    /// Casts all elements in order on this thread. The current element of the result is 0.
    Number castInOrder(fxpDataTypeProp const& aType, bool aIsComplex) const;
    /// The stored integers cast into those of `aType`, with floor and wrap; `aListener` gets the events.
    Number withStoredIntegers(fxpDataTypeProp const& aType, VarnexClientInterface& aListener) const;
    /// All real and imaginary parts, read under `aType`.
    double* castIntoDoubles(fxpDataTypeProp const& aType, double* aOut) const;
    template <class Field> void setTypeField(Field fxpDataTypeProp::*aField, Field aValue);

    std::unique_ptr<NumberBody> fBody;
    mutable OperationType fOutput = {}, fPlus = {}, fTimes = {};
};

} // namespace VARNEX
