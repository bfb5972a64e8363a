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

/// A scalar or an array that carries its data type, rounding mode, overflow mode and client. Fixed-point numbers may be
/// real or complex and have any word length. Half, single, double and scaled-double numbers are real; they can be cast,
/// compared and used as operands, but can't receive the result of arithmetic.
///
///     const double values[] = {1.5, -2.25, 3.0};
///     Number x(values, type, client, 3, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false);
///     const Number square = x[1] * x;          // 5.0625, in a type of twice the word length
///     const Number sums = Number::arrayPlus(x, square);
///
/// Operators and getters work on the *current element*, which `operator[]` chooses; functions named `array…` work on
/// all elements. There is one current element per number, even in a constant one, so `x[0] + x[1]` adds one element to
/// itself: take a view for the second operand. Assignment casts into the current element and keeps type and shape.
/// Before you keep numbers in a `std::vector`, read at `operator=` what that means.
///
/// Arithmetic is for types that only a power of two scales, and for real divisors. It combines stored integers, so a
/// slope adjustment or a bias can make it wrong: under the slope 0.1, 3 * 3 is 3.52, and with the bias -40, `x += 5`
/// turns 20 into 65. Doubles are added as integers, and a complex divisor counts with its real part. The sum of a
/// signed and an unsigned number can saturate, as 255 + 127 does in 8 bits. Cast the operands into a type that suits
/// first, or compute with `FXP::DataValue` or with the array functions (fxpConvert.h).
///
/// The elements are held by a `NumberBody`, whose header tells what each element operation does and which events it
/// raises. Asking for a boolean or a complex floating-point number throws `std::invalid_argument`. Results have the
/// client and the modes of the first operand. The client must outlive the number. Only one thread at a time may use a
/// number and its views, even for reading.
class KTVARNEX_API Number {
public:
    /// Makes a number without a body, which can only be copied, moved and destroyed. Assign a number to it, or call
    /// `set`, before any other function.
    Number() = default;
    /// These two quantize a real or complex real-world value into a scalar.
    Number(double aValue, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow);
    Number(double aReal, double aImag, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow);
    /// Quantizes real-world values into a row of `aCount` elements. A complex number reads twice as many values, with
    /// real and imaginary parts interleaved.
    Number(double const* aValues, fxpDataTypeProp const& aType, VarnexClientInterface& aClient, unsigned long aCount,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow, bool aIsComplex);
    /// Quantizes separate arrays of real and imaginary parts into a complex row.
    Number(double const* aReal, double const* aImag, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
           unsigned long aCount, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow);
    /// Makes a row that uses the caller's storage, laid out as `NumberBody` describes, and never frees it. Cast a
    /// `double*` to `void*`: otherwise it selects the constructor from real-world values, which copies.
    Number(void* aData, fxpDataTypeProp const& aType, VarnexClientInterface& aClient, unsigned long aCount,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow, bool aIsComplex);
    /// Singles would be taken for stored integers. Convert them to doubles, or cast the pointer to `void*` if the
    /// storage of a single type is meant.
    Number(float const* aData, fxpDataTypeProp const& aType, VarnexClientInterface& aClient, unsigned long aCount,
           fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow, bool aIsComplex) = delete;
    /// Makes an array of real-world zeros. If a bias keeps the type from representing zero, the zeros are rounded, and
    /// wrapped or saturated, without an event.
    Number(unsigned long aCount, unsigned long aNDims, unsigned long const* aDims, fxpDataTypeProp const& aType,
           VarnexClientInterface& aClient, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
           bool aIsComplex);
    /// Copies the elements and the shape. The copy starts at element 0 and has no operation types.
    Number(Number const& aOther);
    /// Makes a view, which shares storage and shape with `aOther` and keeps them alive. It starts at element 0, with a
    /// copy of the operation types.
    Number(Number const& aOther, NumberUtils::CopyIndexOnly);
    /// Casts all elements as `arrayEquals` does, and like it throws for an empty number. Shape, complexity and client
    /// are those of `aOther`.
    Number(Number const& aOther, fxpDataTypeProp const& aType, fxpModeRounding const& aRounding,
           fxpModeOverflow const& aOverflow);
    /// Keeps the current element and the operation types, unlike a copy. The source is left without a body.
    Number(Number&&) noexcept = default;

    /// Returns a new body of real-world zeros, which the caller owns. This number is neither read nor changed.
    NumberBody* createAllZeroNumberBodyWithSpecifiedType(unsigned long aCount, unsigned long aNDims,
                                                         unsigned long const* aDims, fxpDataTypeProp const& aType,
                                                         VarnexClientInterface& aClient,
                                                         fxpModeRounding const& aRounding,
                                                         fxpModeOverflow const& aOverflow, bool aIsComplex) const;
    /// Replaces this number's elements, shape, type, modes and client with a new array of real-world zeros.
    void set(unsigned long aCount, unsigned long aNDims, unsigned long const* aDims, fxpDataTypeProp const& aType,
             VarnexClientInterface& aClient, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
             bool aIsComplex);

    // Shape and storage. Elements are stored in column-major order. The element count and the shape are set
    // separately: the caller keeps them consistent.

    unsigned long getNumberOfElements() const { return fBody->fNumberOfElements; }
    int getNumChunks() const { return fBody->getNumChunks(); }
    unsigned long getNDims() const;
    /// The pointer is valid until the number of dimensions changes or the number is re-typed.
    unsigned long const* getDims() const;
    /// These two return 1 if the shape has too few dimensions.
    unsigned long getNumberOfRows() const;
    unsigned long getNumberOfColumns() const;
    /// `setIndex` and `operator[]` choose the current element. They accept any index; using an element that doesn't
    /// exist throws `std::out_of_range`.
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
    /// Compares the element count and all extents, so a row and a column differ.
    bool isSameSize(Number const& aOther) const;

    /// Keeps the leading elements and appends stored integers 0. The shape stays as it is.
    void setNumberOfElements(unsigned long aCount);
    /// If the number of dimensions changes, all extents become 1, in the views too.
    void setNDims(unsigned long aNDims);
    /// Reads `getNDims()` extents.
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
    /// These write all elements to `aOut`, with real and imaginary parts interleaved, and return it. If `aOut` is null
    /// they return a new array, which the caller frees with `delete[]`.
    double* getAllRWDoubleValues(double* aOut) const;
    float* getAllRWSingleValues(float* aOut) const;
    double* getAllSIDoubleValues(double* aOut) const;

    /// Quantizes real-world values into all elements; the parts of complex ones are interleaved.
    void setValue(double const* aValues) { fBody->setValue(aValues); }
    /// Casts the other's current element into the current element. It doesn't copy the array: see `arrayEquals`. Only a
    /// number without a body becomes a copy of the other, or takes its body if the other is moved.
    ///
    /// So `std::swap`, `std::sort` and `std::vector::insert` handle whole numbers: they move a number away before they
    /// assign to its place. But `std::vector::erase`, `std::remove` and copying one vector over another assign to
    /// numbers that have a body, and write only single elements. To remove a number from a vector, swap it with the
    /// last one and call `pop_back`.
    Number& operator=(Number const& aOther);
    Number& operator=(Number&& aOther) noexcept(false); // the client may throw
    Number& operator=(double const& aValue);
    /// Reads the real part and, for a complex number, the imaginary part after it.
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
    /// Within the present bucket (see below) this changes only the word length. Otherwise the number becomes fixed
    /// point without slope adjustment and bias, and all values become 0; with external storage nothing happens then.
    void setWordLength(int aWordLength);
    /// A bucket is a range of word lengths that need the same storage: up to 8, 16, 32 or 64 bits, and then one bucket
    /// for each further 64 bits.
    bool newWordLengthIsInSameBucket(int aWordLength) const;
    int getFractionLength() const { return -getFixedExponent(); }
    void setFractionLength(int aLength) { setFixedExponent(-aLength); }
    int getFixedExponent() const { return getDataType().fixedExponent; }
    void setFixedExponent(int aExponent);
    double getSlope() const { return ktvarnex::totalSlope(getDataType()); }
    /// Splits the slope into an adjustment factor in [1, 2) and a fixed exponent.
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
    /// Returns true for double and single, but not for half.
    bool isFloat() const { return isDouble() || isSingle(); }
    bool isDouble() const { return ktvarnex::isDoubleMode(getDataType()); }
    bool isSingle() const { return ktvarnex::isSingleMode(getDataType()); }
    bool isBoolean() const { return ktvarnex::isBoolean(getDataType()); }
    bool isHalf() const { return ktvarnex::isHalf(getDataType()); }

    /// These re-type the number and give it new storage: the first fills it with zeros, the second casts the old values
    /// into it. They do nothing while the storage is external, and change nothing when they throw.
    void setDataTypeComplexityAndReAllocateData(fxpDataTypeProp const& aType, bool aIsComplex);
    void setDataTypeComplexityReAllocateAndCopyData(fxpDataTypeProp const& aType, bool aIsComplex);

    // Derived numbers.

    /// These two return a part of the current element as a real scalar of the same type. The imaginary part of a real
    /// number is zero.
    Number real() const;
    Number imag() const;
    /// Returns the real parts of all elements. The last element of this number becomes its current one.
    Number realArray() const;
    /// Returns the imaginary parts of all elements in a new number, which the caller deletes.
    Number* imagArray() const;
    /// Throws "ArrayDimMustAgree" unless rows × columns is the element count. Afterwards the last element is the
    /// current one, here and in the result.
    Number transpose() const;
    /// Transposes and conjugates. A negated imaginary part that overflows wraps, or under a bias saturates, without an
    /// event.
    Number ctranspose() const;
    /// Returns the same stored integers with slope 1 and bias 0. The result rounds to floor and wraps.
    Number stripScaling() const;
    /// Returns the same stored integers in another type; those that don't fit into it wrap without an event.
    Number rescale(fxpDataTypeProp const& aType) const;
    /// Works like `rescale`, but the result rounds to floor and wraps. If the kind of type or the signedness changes,
    /// wraps raise events, and afterwards the last element is the current one, here and in the result.
    Number reinterpretCast(fxpDataTypeProp const& aType) const;
    /// These return the largest and the smallest stored integer of the type, as a scalar with slope 1 and bias 0.
    Number getMaxSIValue();
    Number getMinSIValue();

    // Operation types. `+` and `-` compute in the plus type, `*` in the times type; each is the full-precision type of
    // the operands unless the caller has set one. The result is cast into the output type, if one is set. The getters
    // without an operand return null for a type that is neither set nor derived yet; those with one derive the type
    // unless the caller has set it. A getter's pointer points into this number: the next operation may overwrite the
    // type there.

    fxpDataTypeProp const* getDataTypeForBinaryOpOutput() const { return fOutput.get(); }
    void setDataTypeForBinaryOpOutput(fxpDataTypeProp const& aType) const { fOutput = {aType, true}; }
    void resetDataTypeForBinaryOpOutput() const { fOutput = {}; }
    bool isDataTypeForBinaryOpOutputUserSpecified() const { return fOutput.fIsUserSpecified; }

    fxpDataTypeProp const* getDataTypeForNonAssignmentOpPlus() const { return fPlus.get(); }
    fxpDataTypeProp const* getDataTypeForNonAssignmentOpPlus(Number const& aOther) const;
    void setDataTypeForNonAssignmentOpPlus(fxpDataTypeProp const& aType) const { fPlus = {aType, true}; }
    void resetDataTypeForNonAssignmentOpPlus() const { fPlus = {}; }
    bool isDataTypeForNonAssignmentOpPlusUserSpecified() const { return fPlus.fIsUserSpecified; }
    /// Derives the type that covers the bits of both operands plus one carry bit, and is signed if either is. The sum
    /// of a signed and an unsigned operand can still overflow it, and so can an unsigned difference.
    void setFullPrecisionTypeForNonAssignmentOpPlus(Number const& aOther) const;

    fxpDataTypeProp const* getDataTypeForNonAssignmentOpTimes() const { return fTimes.get(); }
    fxpDataTypeProp const* getDataTypeForNonAssignmentOpTimes(Number const& aOther) const;
    void setDataTypeForNonAssignmentOpTimes(fxpDataTypeProp const& aType) const { fTimes = {aType, true}; }
    void resetDataTypeForNonAssignmentOpTimes() const { fTimes = {}; }
    bool isDataTypeForNonAssignmentOpTimesUserSpecified() const { return fTimes.fIsUserSpecified; }
    /// Derives the type whose word length and fixed exponent are the sums of those of the operands.
    void setFullPrecisionTypeForNonAssignmentOpTimes(Number const& aOther) const;

    /// Resets the output, plus and times types.
    void resetDataTypeMembers() { fOutput = fPlus = fTimes = {}; }

    // Arithmetic and comparisons of current elements.

    Number operator+(Number const& aOther) const;
    Number operator-(Number const& aOther) const;
    /// For two complex operands the partial products are added in the plus type if the caller has set one, and
    /// otherwise in the times type widened by one bit.
    Number operator*(Number const& aOther) const;
    /// These three compute in this number's own type, whatever the operation types are.
    Number& operator+=(Number const& aOther);
    Number& operator-=(Number const& aOther);
    Number& operator*=(Number const& aOther);
    /// Between different slopes or biases, all comparisons are of rounded doubles: 20 under the slope 0.01 and the bias
    /// -273.15 differs from the integer 20. `FXP::DataValue::isEqual` allows for such rounding errors.
    bool operator==(Number const& aOther) const { return fBody->isEqual(aOther.getBody()); }
    bool operator!=(Number const& aOther) const { return !(*this == aOther); }
    /// The four orderings compare only the real parts, and return false if one of them is NaN.
    bool operator<(Number const& aOther) const { return fBody->compare(aOther.getBody()) == -1; }
    bool operator>(Number const& aOther) const { return fBody->compare(aOther.getBody()) == 1; }
    bool operator<=(Number const& aOther) const { return fBody->compare(aOther.getBody()) <= 0; }
    bool operator>=(Number const& aOther) const { return aOther <= *this; }

    /// These two store the product or the quotient in the current element. They use only the real part of `aRight`.
    void isProductOf(Number const& aLeft, Number const& aRight);
    void isQuotientOf(Number const& aLeft, Number const& aRight);
    /// Forms each of the four real products in `aProductType`, and adds them in this number's type.
    void isComplexProductOf(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType);
    /// Returns what `isQuotientOf` gives, in a new scalar whose shape has one dimension.
    static Number divide(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);

    // Whole arrays. Two operands have the same size, or one is a scalar that is paired with every element; otherwise
    // "ArrayDimMustAgree" is thrown.

    /// Casts every element. Throws "IndexAssignElementCountMismatch" for an empty destination, and for a source that is
    /// neither a scalar nor of its size. Above 500 elements the client may be called from several threads.
    static void arrayEquals(Number& aDestination, Number const& aSource);

    /// These write one flag for each pair of elements to `aOut` and return it. If `aOut` is null they return a new
    /// array, which the caller frees with `delete[]`. An empty operand throws "ArrayDimMustAgree".
    bool* arrayIsEqual(Number const& aOther, bool* aOut) const;
    bool* arrayIsNotEqual(Number const& aOther, bool* aOut) const;
    bool* arrayIsLessThan(Number const& aOther, bool* aOut) const;
    bool* arrayIsGreaterThan(Number const& aOther, bool* aOut) const;
    bool* arrayIsLessThanOrEqualTo(Number const& aOther, bool* aOut) const;
    bool* arrayIsGreaterThanOrEqualTo(Number const& aOther, bool* aOut) const;

    /// These compute in `aType`. Without it, `arrayPlus` uses the full-precision plus type, and `arrayMinus` the plus
    /// type of `aLeft`. Afterwards the last element of each operand is its current one, as after `arrayTimes` and
    /// `arrayDivide`. With `aOutType` the result is cast into that type, and its last element is the current one too.
    static Number arrayPlus(Number const& aLeft, Number const& aRight);
    static Number arrayPlus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);
    static Number arrayPlus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType,
                            fxpDataTypeProp const& aOutType);
    static Number arrayMinus(Number const& aLeft, Number const& aRight);
    static Number arrayMinus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);
    static Number arrayMinus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType,
                             fxpDataTypeProp const& aOutType);
    /// Adds in place, in this number's type. If this number is a scalar, only the first element of `aOther` is added.
    void arrayPlusEquals(Number const& aOther);

    /// These multiply element by element in `aProductType` and cast into `aSumType`, in which the partial products of
    /// two complex operands are added. An omitted type has full precision. With `aOutType` the result is cast into that
    /// type, and `aSumType` is ignored unless both operands are complex.
    static Number arrayTimes(Number const& aLeft, Number const& aRight);
    static Number arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType);
    static Number arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                             fxpDataTypeProp const& aSumType);
    static Number arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                             fxpDataTypeProp const& aSumType, fxpDataTypeProp const& aOutType);
    /// Divides by the real parts of `aRight`.
    static Number arrayDivide(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType);

    // Bits of the stored integers. Position 1 is the least significant bit; a position outside the word length throws
    // "bitIndexOutOfRange". Single bits are returned as unsigned numbers of one bit. After an array form that is not
    // static, the last element is the current one.

    void bitAndEqual(Number const& aOther) { fBody->bitAndEqual(aOther.getBody()); }
    void bitOrEqual(Number const& aOther) { fBody->bitOrEqual(aOther.getBody()); }
    void bitXorEqual(Number const& aOther) { fBody->bitXorEqual(aOther.getBody()); }
    /// Complements all bits of the current element.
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
    /// These rotate within the word length. The count is read as a signed number. A scaled double is first rounded down
    /// and wrapped into its word; half, single and double stay unchanged.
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
    /// The lists of these three may name any number of positions in a scalar. For an array they name one position for
    /// all elements, or one for each. Without `aValues` the bits are set to 1.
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

    /// Returns all elements cast into `aType`, in order and on this thread. The result starts at element 0.
    Number castInOrder(fxpDataTypeProp const& aType, bool aIsComplex) const;
    /// Casts the stored integers into stored integers of `aType`, with floor and wrap; `aListener` gets the events.
    Number withStoredIntegers(fxpDataTypeProp const& aType, VarnexClientInterface& aListener) const;
    /// Converts all real and imaginary parts into doubles, reading the storage as if its type were `aType`.
    double* castIntoDoubles(fxpDataTypeProp const& aType, double* aOut) const;
    template <class Field> void setTypeField(Field fxpDataTypeProp::*aField, Field aValue);

    std::unique_ptr<NumberBody> fBody;
    mutable OperationType fOutput = {}, fPlus = {}, fTimes = {};
};

} // namespace VARNEX
