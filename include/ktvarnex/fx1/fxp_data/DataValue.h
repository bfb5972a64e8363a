#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstddef>
#include <utility>
#include <vector>

/// A single value together with its type, with casts, arithmetic, comparisons and bit operations. For whole buffers,
/// the array operations are much faster.

/// Whether `fxpQuantizeStoredInteger` moves the trailing zeros of the stored integer into the type's exponent.
enum fxpRemoveTrailingZerosChoice : std::int32_t { FXP_REMOVE_TRAILING_ZEROS = 0, FXP_KEEP_TRAILING_ZEROS = 1 };

namespace FXP {

using DataStorage = fxpScalarOversized;

enum LogicalOp : std::int32_t { LOGICAL_AND = 0, LOGICAL_OR = 1 };

/// One value with its type. Operations return new values. Failures throw an exception that carries one of the messages
/// of `messages.h`.
///
///     const DataType type = DataType::fixptT(true, 16, 8);
///     MathControl control(MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));
///     const DataValue gain = DataValue::fromDouble(type, 1.5, control.getMathMode());
///     const DataValue square = gain.multiplyBy(type, gain, control);
///
/// An operation that takes a `MathMode` doesn't report wraps, saturations or divisions by zero. One that takes a
/// `MathControl` reports them to the control's logger. One that takes a block reports them to the block's client, or
/// nowhere when the block is null.
class KTVARNEX_API DataValue {
public:
    /// Constructs the double 0.
    DataValue() : fType(DataType::doubleT()) {}
    /// Takes the storage as it is. Like every operation of this class, it throws for a stored integer of fewer than 1
    /// or more than 128 bits.
    DataValue(DataType const& aType, DataStorage const& aStorage);

    static DataValue fromDouble(DataType const& aType, double aValue, MathMode const& aMode);
    static DataValue fromInt64(long aValue);
    static DataValue fromUint64(unsigned long aValue);
    /// Reads one element of a buffer (a thin value).
    static DataValue fromCompact(DataType const& aType, void const* aContainer);
    /// Assembles a stored integer from the `aChunkSize` low bits of each chunk, least significant chunk first. Throws
    /// unless the type is fixed point and at least as long as one chunk.
    static DataValue fromUint64ChunkVector(DataType const& aType, std::vector<unsigned long> const& aChunks,
                                           int aChunkSize);
    /// For a fixed-point type the text is the stored integer; for any other type it is the real-world value. The
    /// prefixes "0x", "0b" and "0o" select a radix. A text with a "." is read as a double. Reading stops at the first
    /// character that is not a digit, and an integer's magnitude is taken modulo 2^128.
    static DataValue fromString(DataType const& aType, char const* aText, MathMode const& aMode);
    /// Returns a finite double exactly, as a signed 54-bit fixed-point value with the best-precision exponent.
    static DataValue canonicalFixpt(double aValue);

    static DataValue finiteMin(DataType const& aType);
    static DataValue finiteMax(DataType const& aType);
    /// Like `finiteMin` and `finiteMax`, but a type that has infinities gives those.
    static DataValue min(DataType const& aType);
    static DataValue max(DataType const& aType);
    /// Returns 2^aExponent. For fixed point it sets the bit of that weight and ignores the slope adjustment; it throws
    /// when the word has no such bit or the type has a bias. The second form chooses the type itself.
    static DataValue power2(DataType const& aType, int aExponent);
    static DataValue power2(int aExponent);
    /// Returns 2^aExponent - 1. Throws unless the type is an unscaled integer that holds it and `aExponent` is at least
    /// 1. The second form chooses the type itself and accepts 0.
    static DataValue power2MinusOne(DataType const& aType, unsigned int aExponent);
    static DataValue power2MinusOne(unsigned int aExponent);
    /// Returns the limit up to which a floating type holds every integer: 2^53 for double, 2^24 for single and 2^11 for
    /// half. Any other type gives the value nearest to 2^11 that it holds.
    static DataValue flintMax(DataType const& aType);
    /// These return the largest or smallest value of a plain integer type.
    static DataValue limitValueForContainer(int aWordLength, bool aIsSigned, fixptTypeLimit aLimit);
    static DataValue maxValueForContainer(int aWordLength, bool aIsSigned);
    static DataValue minValueForContainer(int aWordLength, bool aIsSigned);
    /// Returns the stored value 1 in the type with its bias set to 0: the slope, or 1 for a type without a scaling.
    static DataValue getEpsFromType(DataType const& aType);

    DataType const& getDataType() const { return fType; }
    DataStorage const& getFatVal() const { return fStorage; }
    void setFatVal(DataStorage const& aStorage) { fStorage = aStorage; }
    int getWordLength() const { return fType.wordLength(); }
    bool isSigned() const { return ktvarnex::isSigned(record()); }
    double toDouble() const;
    static std::size_t sizeofCompact(DataType const& aType) { return aType.sizeofCompact(); }
    std::size_t sizeofCompact() const { return fType.sizeofCompact(); }
    /// Writes the value as one element of a buffer. Throws when `aSize` is less than `sizeofCompact()`.
    void toCompact(void* aBuffer, std::size_t aSize) const;
    void toBool(bool* aOut, MathControl& aControl) const;

    /// Returns the block that a null block stands for. It has no limit on word lengths, reports no wrap or saturation,
    /// and may be shared by threads.
    static fxpBlockProperties* getDefaultBlockProperties();

    // Casts, and other representations of the same value.

    /// Between different slopes the result can be inexact; scalarConversions.h tells why.
    DataValue convert(DataType const& aType, MathMode const& aMode) const;
    DataValue convert(DataType const& aType, MathControl& aControl) const;
    /// Reinterprets the stored bits under another type. Throws unless signedness and word length agree.
    DataValue rescale(DataType const& aType) const;
    /// Returns the stored value without its scaling.
    DataValue nominallyScaledValue() const { return {fType.nominallyScaledType(), fStorage}; }
    /// Returns the same value, exactly, in a fixed-point type. Throws for an infinity or NaN.
    DataValue toFixpt() const;
    /// These three keep the real-world value and change the type, as `fsoNormalize`, `fsoRemoveTrailingZeros` and
    /// `fsoShrinkWordLength` do. A value that is not fixed point is returned unchanged.
    DataValue normalize(int* aShift) const;
    DataValue removeTrailingZeros() const;
    DataValue fixptShrinkWordLength() const;
    /// Casts this value into `aType` with its scaling removed. With `FXP_REMOVE_TRAILING_ZEROS` the trailing zeros of
    /// the result are shifted out, and the exponent of `aType` is raised to match.
    DataValue fxpQuantizeStoredInteger(DataType& aType, fxpRemoveTrailingZerosChoice aChoice,
                                       MathMode const& aMode) const;

    // The result has this value's type, widened to 128 bits if it is fixed point. The scaling stays, so a product or
    // quotient is rounded to this value's slope. A sum first casts `aOther` into that type: a negative one saturates or
    // wraps when this value is unsigned. If this value's type has a bias, only the sum is limited.

    DataValue add(DataValue const& aOther, MathMode const& aMode) const;
    DataValue minus(DataValue const& aOther, MathMode const& aMode) const;
    DataValue multiplyBy(DataValue const& aOther, MathMode const& aMode) const;
    DataValue divideBy(DataValue const& aOther, MathMode const& aMode) const;

    // The result has the type `aType` and is computed as the control's target would compute it. A sum or difference
    // first rounds both operands to that type's slope: in integers, 0.5 + 0.5 is 2 to nearest. It also limits them to
    // that type, unless one of the three types has a bias. With a bias, a product or quotient can be many units off,
    // also without a target; scalarProducts.h tells why.

    DataValue add(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    DataValue minus(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    DataValue multiplyBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    DataValue divideBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    /// A negation in an unsigned type under saturate gives 0 and no event, whatever the output type, as generated code
    /// does. An unsigned value is negated in its own type unless the target widens it to a signed int. A value with a
    /// bias is negated exactly and rounded once, on every target.
    DataValue uminus(DataType const& aType, MathControl& aControl) const;
    /// The magnitude of a negative value gets the unsigned form of its type; any other value is returned unchanged. The
    /// lowest value saturates first: -128 in 8 bits gives 127, unless the control wraps. The type stays signed where a
    /// positive bias lifts the unsigned form above the small magnitudes.
    DataValue abs(MathControl& aControl) const;

    /// Returns 1, 0 or -1 when this value is greater than, equal to or less than the other, 2 when either is NaN, and
    /// -10 when the client holds an error.
    int compare(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    int compare(DataValue const& aOther, MathControl& aControl) const;
    // All of these are false when either value is NaN.
    bool isEqual(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    bool isEqual(DataValue const& aOther, MathControl& aControl) const;
    bool isLessThan(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    bool isLessThan(DataValue const& aOther, MathControl& aControl) const;
    bool isLessThanOrEqual(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    bool isLessThanOrEqual(DataValue const& aOther, MathControl& aControl) const;
    bool isGreaterThan(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    bool isGreaterThan(DataValue const& aOther, MathControl& aControl) const;
    bool isGreaterThanOrEqual(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    bool isGreaterThanOrEqual(DataValue const& aOther, MathControl& aControl) const;
    /// Returns the sign of the real-world value: 1, 0 or -1, and 0 for NaN.
    int compareToZero(fxpBlockProperties* aBlock) const;
    bool isZero(fxpBlockProperties* aBlock) const { return !isNaN() && compareToZero(aBlock) == 0; }
    bool isLargeThanZero(fxpBlockProperties* aBlock) const { return !isNaN() && compareToZero(aBlock) == 1; }
    bool isNegative(fxpBlockProperties* aBlock) const { return !isNaN() && compareToZero(aBlock) == -1; }

    bool isNaN() const;
    bool isInf() const;
    bool isFinite() const { return !isNaN() && !isInf(); }
    /// These two may throw `DTBiasNotZero` for a fraction in a type with a fractional bias, when no double holds the
    /// value exactly. `isEvenInteger` throws for a boolean.
    bool isInteger() const;
    bool isEvenInteger() const;
    bool isPower2(fxpBlockProperties* aBlock) const;
    /// Returns k for the value 2^k. Throws when the value is not a power of two.
    int log2Value(fxpBlockProperties* aBlock) const;
    /// Returns floor(log2) of the stored integer. Throws unless that is positive and the fixed exponent is 0.
    int floorLog2Value() const;
    /// Whether the value is -1. It is meant for unscaled integers, and may throw for a negative value of another type.
    bool isNegativeOne(MathControl& aControl, fxpBlockProperties* aBlock) const;

    // Bit operations on the stored integer; the result keeps this value's type. The bits of `aOther` are read as if
    // they had this type too. They throw for a type that is not fixed point and for a negative count. The exceptions
    // are `fixptShiftArith`, the logical operations, which take any type and return a boolean, and `fixptBitwiseNot`
    // and the bit regions, which also take a boolean.

    DataValue fixptShiftLeft(int aCount) const;
    DataValue fixptShiftRightLogical(int aCount) const;
    DataValue fixptShiftRightArith(int aCount) const;
    DataValue fixptShiftArith(int aCount) const; ///< shifts right, or left for a negative count
    DataValue fixptBitwiseOr(DataValue const& aOther) const;
    DataValue fixptBitwiseAnd(DataValue const& aOther) const;
    DataValue fixptBitwiseXor(DataValue const& aOther) const;
    DataValue fixptBitwiseNot(MathControl& aControl) const;
    DataValue fixptLogicalNot(MathControl& aControl) const;
    DataValue performLogicalOperator(DataValue const& aOther, MathControl& aControl, LogicalOp aOperator) const;
    DataValue fixptLogicalAnd(DataValue const& aOther, MathControl& aControl) const;
    DataValue fixptLogicalOr(DataValue const& aOther, MathControl& aControl) const;
    /// Returns `aCount` bits, from `aLowestBit` up, as an unsigned integer.
    DataValue getBitRegion(int aLowestBit, int aCount) const;
    /// These read and write one 32-bit chunk of the sign-extended stored integer. The setter returns the chunk as
    /// stored.
    unsigned int getU32BitRegion(unsigned int aIndex) const;
    unsigned int setU32BitRegion(unsigned int aValue, unsigned int aIndex);

    /// Whether a type holds the value exactly. A decimal slope or bias such as 0.1 is taken as the number that it was
    /// rounded from, so 3 * 0.1 fits where 0.3 does. A query about a fixed-point type may reset the block's counts of
    /// wraps and saturations, which then show the events of its trial casts. A control is left untouched.
    bool fitsIn(DataType const& aType, fxpBlockProperties* aBlock) const;
    bool fitsIn(DataType const& aType, MathControl& aControl) const;
    boost::logic::tribool fitsInDouble() const { return fitsIn(DataType::doubleT(), nullptr); }
    boost::logic::tribool fitsInSingle() const { return fitsIn(DataType::singleT(), nullptr); }
    boost::logic::tribool fitsInHalf() const { return fitsIn(DataType::halfT(), nullptr); }
    bool fitsInHostInt(fxpBlockProperties* aBlock) const { return fitsIn(DataType::signedT(32), aBlock); }

    /// Writes the value; for fixed point that is the stored integer. The verbose form shows the type and the storage.
    /// Returns the length of the text. When the buffer is too small, the result may be less than the full length.
    int toString(char* aBuffer, std::size_t aSize, bool aIsVerbose) const;
    /// Returns the number of digits before the "." of a number's text, or after its radix prefix. Throws for other
    /// text.
    static int bitLen(char const* aText);
    /// True for 'b', 'o' and 'x' in either case.
    static bool isRadixFlag(char aCharacter);

private:
    fxpDataTypeProp const& record() const { return fType.getFxpDataTypeProp(); }

    DataType fType;
    DataStorage fStorage = {};
};

inline void swap(DataValue& aFirst, DataValue& aSecond) { std::swap(aFirst, aSecond); }

struct DataValueComparator {
    static bool equal(DataValue aFirst, DataValue aSecond) { return aFirst.compare(aSecond, nullptr) == 0; }
};

} // namespace FXP
