#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstddef>
#include <utility>
#include <vector>

/// Whether trailing zeros of a quantized stored integer move into its type.
enum fxpRemoveTrailingZerosChoice : std::int32_t { FXP_REMOVE_TRAILING_ZEROS = 0, FXP_KEEP_TRAILING_ZEROS = 1 };

namespace FXP {

using DataStorage = fxpScalarOversized;

enum LogicalOp : std::int32_t { LOGICAL_AND = 0, LOGICAL_OR = 1 };

/// One value with its type. Operations give new values; what can't be done is thrown, see `messages.h`.
///
///     const DataValue gain = DataValue::fromDouble(DataType::fixptT(true, 16, 8), 1.5, {FXP_ROUND_NEAR, 1});
///     const DataValue twice = gain.add(gain, {FXP_ROUND_FLOOR, 0});
///
/// An operation under a `MathMode` reports nothing, one under a `MathControl` reports to that, and one that takes a
/// block to the block's client. A null block reports nothing either.
class KTVARNEX_API DataValue {
public:
    /// The double 0.
    DataValue() : fType(DataType::doubleT()) {}
    /// A stored integer has 1 to 128 bits; any other length is thrown.
    DataValue(DataType const& aType, DataStorage const& aStorage);

    static DataValue fromDouble(DataType const& aType, double aValue, MathMode const& aMode);
    static DataValue fromInt64(long aValue);
    static DataValue fromUint64(unsigned long aValue);
    /// An element in the container of its type.
    static DataValue fromCompact(DataType const& aType, void const* aContainer);
    /// Words of a stored integer, the lowest first. The type must be fixed point.
    static DataValue fromUint64ChunkVector(DataType const& aType, std::vector<unsigned long> const& aChunks,
                                           int aChunkSize);
    /// For a fixed-point type the text is the stored integer, otherwise the value. "0x", "0b" and "0o" tell another
    /// radix; whatever follows the digits is ignored.
    static DataValue fromString(DataType const& aType, char const* aText, MathMode const& aMode);
    /// A double in the one type of 54 bits that holds it exactly.
    static DataValue canonicalFixpt(double aValue);

    static DataValue finiteMin(DataType const& aType);
    static DataValue finiteMax(DataType const& aType);
    static DataValue min(DataType const& aType); ///< an infinity, if the type has one
    static DataValue max(DataType const& aType);
    static DataValue power2(DataType const& aType, int aExponent);
    static DataValue power2(int aExponent);
    static DataValue power2MinusOne(DataType const& aType, unsigned int aExponent);
    static DataValue power2MinusOne(unsigned int aExponent);
    /// Up to here a floating type holds all integers.
    static DataValue flintMax(DataType const& aType);
    static DataValue limitValueForContainer(int aWordLength, bool aIsSigned, fixptTypeLimit aLimit);
    static DataValue maxValueForContainer(int aWordLength, bool aIsSigned);
    static DataValue minValueForContainer(int aWordLength, bool aIsSigned);
    /// One unit of a type, without its bias.
    static DataValue getEpsFromType(DataType const& aType);

    DataType const& getDataType() const { return fType; }
    DataStorage const& getFatVal() const { return fStorage; }
    void setFatVal(DataStorage const& aStorage) { fStorage = aStorage; }
    int getWordLength() const { return fType.wordLength(); }
    bool isSigned() const { return ktvarnex::isSigned(record()); }
    double toDouble() const;
    static std::size_t sizeofCompact(DataType const& aType) { return aType.sizeofCompact(); }
    std::size_t sizeofCompact() const { return fType.sizeofCompact(); }
    void toCompact(void* aBuffer, std::size_t aSize) const;
    void toBool(bool* aOut, MathControl& aControl) const;

    /// The context that a null block stands for: no target limits it, and nobody hears of its events.
    static fxpBlockProperties* getDefaultBlockProperties();

    // The value in another type, or the same bits in another one.

    DataValue convert(DataType const& aType, MathMode const& aMode) const;
    DataValue convert(DataType const& aType, MathControl& aControl) const;
    DataValue rescale(DataType const& aType) const;
    DataValue nominallyScaledValue() const { return {fType.nominallyScaledType(), fStorage}; }
    DataValue toFixpt() const; ///< exactly
    DataValue normalize(int* aShift) const;
    DataValue removeTrailingZeros() const;
    DataValue fixptShrinkWordLength() const;
    /// The stored integer in a type, which takes over the trailing zeros if wanted.
    DataValue fxpQuantizeStoredInteger(DataType& aType, fxpRemoveTrailingZerosChoice aChoice,
                                       MathMode const& aMode) const;

    // In this value's type, with 128 bits if it is fixed point.

    DataValue add(DataValue const& aOther, MathMode const& aMode) const;
    DataValue minus(DataValue const& aOther, MathMode const& aMode) const;
    DataValue multiplyBy(DataValue const& aOther, MathMode const& aMode) const;
    DataValue divideBy(DataValue const& aOther, MathMode const& aMode) const;

    // In a given type, as the control's target computes it.

    DataValue add(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    DataValue minus(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    DataValue multiplyBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    DataValue divideBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const;
    /// A negation in an unsigned type under saturate gives 0 and no event, whatever the output type, as generated code
    /// does. An unsigned value is negated in its own type unless the target widens it to a signed int.
    DataValue uminus(DataType const& aType, MathControl& aControl) const;
    /// A negative value becomes unsigned.
    DataValue abs(MathControl& aControl) const;

    /// 1, 0 or -1, 2 with a NaN, and -10 when the client stopped it.
    int compare(DataValue const& aOther, fxpBlockProperties* aBlock) const;
    int compare(DataValue const& aOther, MathControl& aControl) const;
    // A NaN is neither equal nor less nor greater.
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
    int compareToZero(fxpBlockProperties* aBlock) const;
    bool isZero(fxpBlockProperties* aBlock) const { return !isNaN() && compareToZero(aBlock) == 0; }
    bool isLargeThanZero(fxpBlockProperties* aBlock) const { return !isNaN() && compareToZero(aBlock) == 1; }
    bool isNegative(fxpBlockProperties* aBlock) const { return !isNaN() && compareToZero(aBlock) == -1; }

    bool isNaN() const;
    bool isInf() const;
    bool isFinite() const { return !isNaN() && !isInf(); }
    bool isInteger() const;
    bool isEvenInteger() const;
    bool isPower2(fxpBlockProperties* aBlock) const;
    int log2Value(fxpBlockProperties* aBlock) const; ///< of a power of two
    int floorLog2Value() const;                      ///< of a positive integer
    bool isNegativeOne(MathControl& aControl, fxpBlockProperties* aBlock) const;

    // Bits of a fixed-point value. Another value's bits are read as if they had this one's type. Other types, and
    // negative counts where no direction is given for them, are thrown.

    DataValue fixptShiftLeft(int aCount) const;
    DataValue fixptShiftRightLogical(int aCount) const;
    DataValue fixptShiftRightArith(int aCount) const;
    DataValue fixptShiftArith(int aCount) const; ///< to the right, or left for a negative count
    DataValue fixptBitwiseOr(DataValue const& aOther) const;
    DataValue fixptBitwiseAnd(DataValue const& aOther) const;
    DataValue fixptBitwiseXor(DataValue const& aOther) const;
    DataValue fixptBitwiseNot(MathControl& aControl) const;
    DataValue fixptLogicalNot(MathControl& aControl) const;
    DataValue performLogicalOperator(DataValue const& aOther, MathControl& aControl, LogicalOp aOperator) const;
    DataValue fixptLogicalAnd(DataValue const& aOther, MathControl& aControl) const;
    DataValue fixptLogicalOr(DataValue const& aOther, MathControl& aControl) const;
    DataValue getBitRegion(int aLowestBit, int aCount) const;
    unsigned int getU32BitRegion(unsigned int aIndex) const;
    unsigned int setU32BitRegion(unsigned int aValue, unsigned int aIndex);

    /// Whether a type holds the value exactly. A decimal slope or bias such as 0.1 stands for the number that it was
    /// rounded from, so 3 * 0.1 is 0.3. A block's counts of wraps and saturations start anew and tell of the cast.
    bool fitsIn(DataType const& aType, fxpBlockProperties* aBlock) const;
    bool fitsIn(DataType const& aType, MathControl& aControl) const;
    boost::logic::tribool fitsInDouble() const { return fitsIn(DataType::doubleT(), nullptr); }
    boost::logic::tribool fitsInSingle() const { return fitsIn(DataType::singleT(), nullptr); }
    boost::logic::tribool fitsInHalf() const { return fitsIn(DataType::halfT(), nullptr); }
    bool fitsInHostInt(fxpBlockProperties* aBlock) const { return fitsIn(DataType::signedT(32), aBlock); }

    /// Writes as `snprintf` does, but the length may end with the buffer. A fixed-point value is written as its stored
    /// integer.
    int toString(char* aBuffer, std::size_t aSize, bool aIsVerbose) const;
    /// The digits of a number's text, up to the point.
    static int bitLen(char const* aText);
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
