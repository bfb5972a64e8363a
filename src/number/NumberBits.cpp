// The bit operations of numbers, for the current element and for whole arrays.

#include <ktvarnex/number/Number.h>

#include "number/numberSteps.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <algorithm>
#include <limits>

namespace VARNEX {

using namespace numberSteps;

namespace {

using Combine = void (Number::*)(Number const&);
using Shift = void (Number::*)(unsigned int);

constexpr fxpDataTypeProp kBitType = makeFixedPoint(false, 1);

template <class Step> void forAllElements(Number const& aNumber, Step const& aStep)
{
    walk(aNumber.getNumberOfElements(), {&aNumber}, aStep);
}

Number combineFirst(Number aCopy, Number const& aOther, Combine aCombine)
{
    (aCopy.*aCombine)(aOther);
    return aCopy;
}

Number combinePairs(Number const& aLeft, Number const& aRight, Combine aCombine)
{
    // The operations are commutative, so an array on the right can take the place of a scalar on the left.
    const bool swaps = pairedShape(aLeft, aRight).getNumberOfElements() != aLeft.getNumberOfElements();
    Number result(swaps ? aRight : aLeft);
    Number const& other = swaps ? aLeft : aRight;
    walk(result.getNumberOfElements(), {&result, &other}, [&](unsigned long) { (result.*aCombine)(other); });
    result.setIndex(0);
    return result;
}

void shiftAll(Number& aNumber, Shift aShift, unsigned int aCount)
{
    if (aCount != 0) forAllElements(aNumber, [&](unsigned long) { (aNumber.*aShift)(aCount); });
}

enum class Direction { left, right };
enum class Elements { current, all };

/// Rotates the current element of a fixed-point number by 1 to word length - 1 bits, as the OR of two logical shifts
/// in opposite directions. `aScratch` is a scalar of the same type.
void rotateWord(Number& aNumber, Number& aScratch, Direction aDirection, int aCount)
{
    Shift along = &Number::bitShiftLeftLogical, against = &Number::bitShiftRightLogical;
    if (aDirection == Direction::right) std::swap(along, against);
    aScratch = aNumber;
    (aScratch.*along)(aCount);
    (aNumber.*against)(aNumber.getWordLength() - aCount);
    aNumber.bitOrEqual(aScratch);
}

/// The left shift of a scaled double neither wraps nor drops the fraction, so its word is rotated in the integer type
/// of `aScratch`.
void rotateScaledDouble(Number& aNumber, Number& aScratch, Direction aDirection, int aCount)
{
    Number word(aNumber.getSIDoubleValue(), aScratch.getDataType(), aNumber.getFxpClient(), FXP_ROUND_FLOOR,
                FXP_OVERFLOW_WRAP);
    rotateWord(word, aScratch, aDirection, aCount);
    writeUnaligned(static_cast<double*>(aNumber.getSIArray()) + aNumber.getIndex(), word.getSIDoubleValue());
}

void rotate(Number& aNumber, Elements aElements, Direction aDirection, unsigned int aCount)
{
    const int length = aNumber.getWordLength();
    if (length < 1 || !aNumber.isScaledType()) return;
    const int remainder = int(aCount) % length, count = remainder < 0 ? remainder + length : remainder;
    if (count == 0) return;

    const fxpDataTypeProp wordType =
        aNumber.isFixed() ? aNumber.getDataType() : makeFixedPoint(aNumber.isSigned(), length);
    Number scratch = zeroScalar(aNumber, wordType, aNumber.isComplex());
    const auto rotateElement = aNumber.isFixed() ? rotateWord : rotateScaledDouble;
    const auto rotateCurrent = [&](unsigned long) { rotateElement(aNumber, scratch, aDirection, count); };
    aElements == Elements::all ? forAllElements(aNumber, rotateCurrent) : rotateCurrent(0);
}

unsigned int checkedPosition(Number const& aNumber, int aPosition)
{
    if (aPosition < 1 || aPosition > aNumber.getWordLength()) throwMessage("bitIndexOutOfRange");
    return aPosition;
}

double bitOf(Number const& aNumber, int aPosition)
{
    return aNumber.getBody()->bitGet(checkedPosition(aNumber, aPosition));
}

/// Returns how many bits a list of positions addresses: its length for a scalar, and one bit in each element for an
/// array. Throws if the list for an array has neither one position nor one for each element.
unsigned long listedCount(Number const& aNumber, std::vector<int> const& aPositions)
{
    if (aNumber.isScalar()) return aPositions.size();
    if (aPositions.size() != 1 && aPositions.size() != aNumber.getNumberOfElements()) throwMessage();
    return aNumber.getNumberOfElements();
}

/// Returns the listed bits as a row of one-bit numbers.
Number listedBits(Number const& aNumber, std::vector<int> const& aPositions)
{
    std::vector<double> bits(listedCount(aNumber, aPositions));
    walk(bits.size(), {&aNumber},
         [&](unsigned long aIndex) { bits[aIndex] = bitOf(aNumber, aPositions[aPositions.size() == 1 ? 0 : aIndex]); });
    return Number(bits.data(), kBitType, aNumber.getFxpClient(), bits.size(), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE,
                  false);
}

Number withShapeOf(Number const& aShape, Number aNumber)
{
    aNumber.setNDims(aShape.getNDims());
    aNumber.setDims(aShape.getDims());
    return aNumber;
}

} // namespace

Number Number::bitAnd(Number const& aLeft, Number const& aRight)
{
    return combineFirst(aLeft, aRight, &Number::bitAndEqual);
}

Number Number::bitOr(Number const& aLeft, Number const& aRight)
{
    return combineFirst(aLeft, aRight, &Number::bitOrEqual);
}

Number Number::bitXor(Number const& aLeft, Number const& aRight)
{
    return combineFirst(aLeft, aRight, &Number::bitXorEqual);
}

Number Number::arrayBitAnd(Number const& aLeft, Number const& aRight)
{
    return combinePairs(aLeft, aRight, &Number::bitAndEqual);
}

Number Number::arrayBitOr(Number const& aLeft, Number const& aRight)
{
    return combinePairs(aLeft, aRight, &Number::bitOrEqual);
}

Number Number::arrayBitXor(Number const& aLeft, Number const& aRight)
{
    return combinePairs(aLeft, aRight, &Number::bitXorEqual);
}

Number Number::bitCmp(Number const& aNumber)
{
    Number result(aNumber);
    result.bitCmp();
    return result;
}

Number Number::arrayBitCmp(Number const& aNumber)
{
    Number result(aNumber);
    forAllElements(result, [&](unsigned long) { result.bitCmp(); });
    return result;
}

// Shifts and rotations

void Number::bitShiftRightArith(unsigned int aCount)
{
    if (aCount != 0) fBody->bitShiftRightArith(aCount);
}

void Number::bitShiftRightLogical(unsigned int aCount)
{
    if (aCount != 0) fBody->bitShiftRightLogical(aCount);
}

void Number::bitShiftLeftLogical(unsigned int aCount)
{
    if (aCount != 0) fBody->bitShiftLeftLogical(aCount);
}

void Number::bitShiftArith(int aCount)
{
    // Negating INT_MIN would overflow, so it is replaced by -INT_MAX, which also shifts out all bits.
    fBody->bitShiftArith(-std::max(aCount, -std::numeric_limits<int>::max()));
}

void Number::arrayBitShiftRightArith(unsigned int aCount) { shiftAll(*this, &Number::bitShiftRightArith, aCount); }
void Number::arrayBitShiftRightLogical(unsigned int aCount) { shiftAll(*this, &Number::bitShiftRightLogical, aCount); }
void Number::arrayBitShiftLeftLogical(unsigned int aCount) { shiftAll(*this, &Number::bitShiftLeftLogical, aCount); }

void Number::arrayBitShiftArith(int aCount)
{
    forAllElements(*this, [&](unsigned long) { bitShiftArith(aCount); });
}

void Number::bitRotateLeft(unsigned int aCount) { rotate(*this, Elements::current, Direction::left, aCount); }
void Number::bitRotateRight(unsigned int aCount) { rotate(*this, Elements::current, Direction::right, aCount); }
void Number::arrayBitRotateLeft(unsigned int aCount) { rotate(*this, Elements::all, Direction::left, aCount); }
void Number::arrayBitRotateRight(unsigned int aCount) { rotate(*this, Elements::all, Direction::right, aCount); }

// Single bits

void Number::bitSet(int aPosition, bool aValue) { fBody->bitSet(checkedPosition(*this, aPosition), aValue); }

Number Number::bitGet(int aPosition) const
{
    return {bitOf(*this, aPosition), kBitType, getFxpClient(), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE};
}

void Number::arrayBitSet(std::vector<int> const& aPositions, std::vector<bool> const& aValues)
{
    if (aValues.size() < aPositions.size()) throwMessage();
    walk(listedCount(*this, aPositions), {this}, [&](unsigned long aIndex) {
        const unsigned long entry = aPositions.size() == 1 ? 0 : aIndex;
        bitSet(aPositions[entry], aValues[entry]);
    });
}

void Number::arrayBitSet(std::vector<int> const& aPositions)
{
    arrayBitSet(aPositions, std::vector<bool>(aPositions.size(), true));
}

Number Number::arrayBitGet(std::vector<int> const& aPositions) const
{
    return isScalar() ? listedBits(*this, aPositions) : withShapeOf(*this, listedBits(*this, aPositions));
}

Number Number::arrayGetLSB() const { return withShapeOf(*this, listedBits(*this, {1})); }
Number Number::arrayGetMSB() const { return withShapeOf(*this, listedBits(*this, {getWordLength()})); }

} // namespace VARNEX
