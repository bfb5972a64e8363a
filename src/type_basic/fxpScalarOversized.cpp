#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/half.h>

#include <algorithm>
#include <cmath>

namespace {

template <class Word> struct MaskTables {
    static constexpr int kBits = 8 * sizeof(Word);

    Word fNthBitOne[kBits] = {};
    Word fLowBitsOne[kBits] = {};
    Word fLowBitsZero[kBits + 1] = {};

    constexpr MaskTables()
    {
        for (int bit = 0; bit < kBits; ++bit) {
            fNthBitOne[bit] = Word{1} << bit;
            fLowBitsOne[bit] = ~Word{0} >> (kBits - 1 - bit);
            fLowBitsZero[bit] = ~Word{0} << bit;
        }
    }
};

constexpr MaskTables<std::uint32_t> kMasks32;
constexpr MaskTables<std::uint64_t> kMasks64;

template <class Number> int compare(Number aFirst, Number aSecond) { return (aFirst > aSecond) - (aFirst < aSecond); }

} // namespace

std::uint32_t const* get_pu32_nthBitOne() { return kMasks32.fNthBitOne; }
std::uint32_t const* get_pu32_lsNBitsOne() { return kMasks32.fLowBitsOne; }
std::uint32_t const* get_pu32_lsNBitsZero() { return kMasks32.fLowBitsZero; }
std::uint64_t const* get_pu64_nthBitOne() { return kMasks64.fNthBitOne; }
std::uint64_t const* get_pu64_lsNBitsOne() { return kMasks64.fLowBitsOne; }
std::uint64_t const* get_pu64_lsNBitsZero() { return kMasks64.fLowBitsZero; }

int fxpScalarOversized::compareSameDT(fxpDataTypeProp const* aType, fxpScalarOversized const* aOther) const
{
    if (isFloating(*aType)) {
        const bool thisIsNaN = std::isnan(FltPt), otherIsNaN = std::isnan(aOther->FltPt);
        if (thisIsNaN || otherIsNaN) return thisIsNaN && otherIsNaN ? -100 : thisIsNaN ? -101 : -102;
        return compare(FltPt, aOther->FltPt);
    }
    // With the sign bit inverted, two's complement has the order of unsigned numbers.
    const Uint128 sign = isSigned(*aType) ? Uint128{1} << (fatLength(*aType) - 1) : 0;
    return compare(loadBits(*this) ^ sign, loadBits(*aOther) ^ sign);
}

void fxpScalarOversized::setStoredFloatValue(fxpDataTypeProp const* aType, double aValue)
{
    using namespace half_scalar::impl;
    if (isSingleMode(*aType)) aValue = float(aValue);
    if (aType->mode == FXP_MODE_HALF) aValue = convertHalfToDouble(convertDoubleToHalf(aValue));
    FltPt = aValue;
}

unsigned int fxpScalarOversized::getU32BitRegion(fxpDataTypeProp const* aType, unsigned int aRegion) const
{
    const bool negative = isStoredNegative(*this, *aType);
    if (aRegion > 3) return negative ? ~0U : 0;
    const Uint128 above = negative ? ~lowBits(fatLength(*aType)) : 0;
    return unsigned((loadBits(*this) | above) >> (32 * aRegion));
}

void fxpScalarOversized::setU32BitRegion(fxpDataTypeProp const* aType, unsigned int aValue, unsigned int aRegion)
{
    const unsigned int topPosition = fatLength(*aType) - 1, top = topPosition / 32;
    if (aRegion > 3 || (aRegion > top && !isBoolean(*aType))) return;

    if (isBoolean(*aType)) aValue = aValue != 0;
    if (aRegion == top) aValue &= kMasks32.fLowBitsOne[topPosition % 32];
    FixPt[aRegion] = aValue;
    if (aRegion >= top) std::fill(FixPt + aRegion + 1, FixPt + 4, 0);
}

void fxp_FATPT_SetMin(fxpScalarOversized* aValue, fxpDataTypeProp const* aType)
{
    storeBits(*aValue, *aType, isSigned(*aType) ? Uint128{1} << (fatLength(*aType) - 1) : 0);
}

void fxp_FATPT_SetMax(fxpScalarOversized* aValue, fxpDataTypeProp const* aType)
{
    storeBits(*aValue, *aType, lowBits(fatLength(*aType)) >> isSigned(*aType));
}

int fxp_FAT_ValueCompareSameDT(fxpScalarOversized const* aFirst, fxpScalarOversized const* aSecond,
                               fxpDataTypeProp const* aType)
{
    const int order = aFirst->compareSameDT(aType, aSecond);
    return order < -1 ? 2 : order;
}

int fxp_FAT_ValueCompareBinPt(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType)
{
    const bool negative = isStoredNegative(*aFirst, *aFirstType);
    if (negative != isStoredNegative(*aSecond, *aSecondType)) return negative ? -1 : 1;

    const Uint128 first = loadBits(*aFirst), second = loadBits(*aSecond);
    const std::int64_t up = std::int64_t{aFirstType->fixedExponent} - aSecondType->fixedExponent;
    if (!negative) return compareBinaryPoints(first, up, second);
    return compareBinaryPoints(signExtend(first, fatLength(*aFirstType)), up,
                               signExtend(second, fatLength(*aSecondType)));
}

int fsoNormalize(fxpScalarOversized* aValue, fxpDataTypeProp* aType)
{
    const Uint128 bits = loadBits(*aValue);
    if (bits == 0) return 0;

    // Find the highest bit that differs from the sign. -1 has no such bit; its bit 0 is taken instead.
    const bool negative = isStoredNegative(*aValue, *aType);
    const int top = std::max(topBit(negative ? ~bits & lowBits(fatLength(*aType)) : bits), 0);
    const int shift = std::max(fatLength(*aType) - 1 - isSigned(*aType) - top, 0);
    chunkShiftLeft(aValue, aType, shift);
    aType->fixedExponent -= shift;
    return shift;
}

void fsoRemoveTrailingZeros(fxpDataTypeProp* aType, fxpScalarOversized* aValue, bool aAdjustWordLength)
{
    const int shortest = isSigned(*aType) ? 2 : 1;
    const Uint128 bits = loadBits(*aValue);
    if (bits == 0) {
        if (aAdjustWordLength) aType->wordLength = shortest;
        return;
    }
    const int zeros = topBit(bits & -bits);
    if (zeros == 0) return;

    chunkShiftRightArith(aValue, aType, zeros);
    aType->fixedExponent += zeros;
    if (aAdjustWordLength) {
        aType->wordLength = std::max(aType->wordLength - zeros, shortest);
        storeBits(*aValue, *aType, loadBits(*aValue));
    }
}

void fsoShrinkWordLength(fxpDataTypeProp* aType, fxpScalarOversized* aValue, bool aAllowUnsigned)
{
    // A signed word of one bit can't shrink, and the steps below would shift its only bit out.
    if (isSigned(*aType) && aType->wordLength == 1) return;

    if (aAllowUnsigned && isSigned(*aType) && !chunkIsMsbSet(aValue, aType)) {
        aType->isSigned = 0;
        --aType->wordLength;
    }
    fsoNormalize(aValue, aType);
    fsoRemoveTrailingZeros(aType, aValue, true);

    // Store a negative power of two as -2, the sign bit alone, instead of -1.
    if (aType->wordLength <= 2 && isStoredNegative(*aValue, *aType) && (aValue->FixPt[0] & 1) != 0) {
        chunkShiftLeft(aValue, aType, 1);
        --aType->fixedExponent;
    }
}
