// The operations of NumberBody on all elements. Values, flags and the number of events are those of the element
// operations, whether the elements are processed one by one, by vectorized loops (`PlainRuns`), or on several threads.

#include <ktvarnex/number/NumberBody.h>

#include "fx1/fxp_util/loops/forEachIndex.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "mpr/exact/element.h"
#include "number/bodyTypes.h"
#include "number/overlap.h"
#include "number/pairsOnLanes.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cstring>

namespace {

/// Up to this many elements the client is called in order, on the caller's thread.
constexpr unsigned long kMostInOrder = 500;
/// Below this many values, setting up the vectorized loops costs more time than they save.
constexpr unsigned long kFewestForRuns = 64;

/// Returns the vectorized loops of the block casts for those pairs of types where they give the same bits as the cast
/// of a number, and empty runs for all others. Where slopes or biases differ, a number tells its client of each
/// constant, which the loops don't do. And the block casts scale a double before they round it, which can underflow.
PlainRuns runsFor(fxpDataTypeProp aOut, fxpDataTypeProp const& aIn, fxpModeRounding aRounding,
                  fxpModeOverflow aOverflow, unsigned long aCount)
{
    if (aCount < kFewestForRuns || std::max(aOut.wordLength, aIn.wordLength) > FXP_MAX_BITS) return {};
    const bool fromDouble = sameType(aIn, kDoubleType);
    const bool isShift = isFixedPoint(aOut) && isFixedPoint(aIn) && sameSlopeAndBias(aOut, aIn);
    const bool quantizes = fromDouble && isFixedPoint(aOut) && isBinaryPoint(aOut) && aOut.fixedExponent <= 0;
    const bool toFloating =
        (fromDouble || isFixedPoint(aIn)) && (sameType(aOut, kDoubleType) || sameType(aOut, kSingleType));
    if (!isShift && !quantizes && !toFloating) return {};

    // A plain copy would also copy stray bits above the word length. A cast into the full container doesn't.
    if (isShift && sameType(aOut, aIn)) aOut.wordLength = 8 * int(fxpDataTypeProp_GetSize(&aIn));
    CastPlan plan;
    plan.prepare(nullptr, aOut, aIn, int(aRounding), int(aOverflow));
    return PlainRuns(plan);
}

template <class Word> Word wordAt(void const* aData, unsigned long aIndex)
{
    return readUnaligned<Word>(static_cast<char const*>(aData) + aIndex * sizeof(Word));
}

/// Tests elements of the size of `Word` for equality, ignoring the bits outside `aMask`.
template <class Word>
void compareWords(void const* aArray, void const* aOther, bool aOtherIsScalar, void const* aMask,
                  bool* __restrict aResults, unsigned long aCount)
{
    const Word mask = wordAt<Word>(aMask, 0), scalar = wordAt<Word>(aOther, 0);
    if (aOtherIsScalar)
        for (unsigned long index = 0; index < aCount; ++index)
            aResults[index] = Word((wordAt<Word>(aArray, index) ^ scalar) & mask) == 0;
    else
        for (unsigned long index = 0; index < aCount; ++index)
            aResults[index] = Word((wordAt<Word>(aArray, index) ^ wordAt<Word>(aOther, index)) & mask) == 0;
}

} // namespace

unsigned long NumberBody::stepFor(unsigned long aCount) const
{
    checkCount(fNumberOfElements == 1 ? 1 : aCount);
    return fNumberOfElements != 1;
}

void NumberBody::setValue(double const* aValues)
{
    checkCount(fNumberOfElements);
    const unsigned long count = fNumberOfElements * partCount();
    if (count == 0) return;
    char* const out = address(0, kReal);
    if (fIsWordless) return void(std::memset(out, 0, count * fPartSize));

    const bool overlaps = overlap(bytesOf(*this), std::as_bytes(std::span(aValues, count)));
    const bool inOrder = overlaps || count <= kMostInOrder;
    if (isScaledDouble(fElementType)) {
        const CastFrom cast(kDoubleType, *this);
        return forEachIndex(count, inOrder, false,
                            [&](std::size_t aIndex) { cast.apply(out + aIndex * fPartSize, aValues + aIndex); });
    }
    forEachIndex(
        count, inOrder, hasLongWord(fElementType),
        [&](std::size_t aIndex) { storeRealWorldValue(*fClient, out + aIndex * fPartSize, aValues[aIndex]); },
        overlaps ? PlainRuns() : runsFor(fElementType, kDoubleType, fRoundMode, fOverflowMode, count),
        reinterpret_cast<char const*>(aValues), out);
}

void NumberBody::arrayAssign(NumberBody const* aOther, unsigned long aCount)
{
    assignElements(*aOther, aCount, aCount <= kMostInOrder);
}

void NumberBody::assignElements(NumberBody const& aOther, unsigned long aCount, bool aInOrder)
{
    if (aCount == 0) return;
    const unsigned long step = stepFor(aCount), otherStep = aOther.stepFor(aCount);
    char *const out = address(0, kReal), *const in = aOther.address(0, kReal);
    if (fIsWordless) return void(std::memset(out, 0, (step != 0 ? aCount : 1) * partCount() * fPartSize));

    const bool overlaps = overlap(bytesOf(*this), bytesOf(aOther));
    const bool inOrder = aInOrder || overlaps || step == 0;
    const bool hasLongWords = hasLongWord(fElementType) || hasLongWord(aOther.fElementType);
    const CastFrom cast(aOther.fElementType, *this);

    if (step != 0 && otherStep != 0 && fIsComplex == aOther.fIsComplex && !aOther.fIsWordless) {
        // Real and imaginary parts are cast alike, so both storages are treated as flat arrays of parts.
        const unsigned long count = aCount * partCount();
        const std::size_t outPart = fPartSize, inPart = aOther.fPartSize;
        return forEachIndex(
            count, inOrder, hasLongWords,
            [=, &cast](std::size_t aIndex) { cast.apply(out + aIndex * outPart, in + aIndex * inPart); },
            overlaps ? PlainRuns() : runsFor(fElementType, aOther.fElementType, fRoundMode, fOverflowMode, count), in,
            out);
    }
    forEachIndex(aCount, inOrder, hasLongWords,
                 [&](std::size_t aIndex) { castElement(cast, aIndex * step, aOther, aIndex * otherStep); });
}

void NumberBody::arrayIsEqual(NumberBody const* aOther, bool* aResults, unsigned long aCount) const
{
    if (aCount == 0) return;
    const unsigned long step = stepFor(aCount), otherStep = aOther->stepFor(aCount);
    if (step < otherStep) return aOther->arrayIsEqual(this, aResults, aCount);

    // Fixed-point elements of one type are equal when the bits within their word lengths are.
    const std::size_t size = partCount() * fPartSize;
    if (step != 0 && size <= sizeof(Uint128) && isFixedPoint(fDataType) && !fIsWordless &&
        sameType(fDataType, aOther->fDataType) && fIsComplex == aOther->fIsComplex) {
        char mask[sizeof(Uint128)];
        for (int part = 0; part < partCount(); ++part)
            mpr::writeStoredInteger(mask + part * fPartSize, makeFixedPoint(false, fDataType.wordLength), -1);
        const auto compareAll = size == 1   ? compareWords<std::uint8_t>
                                : size == 2 ? compareWords<std::uint16_t>
                                : size == 4 ? compareWords<std::uint32_t>
                                : size == 8 ? compareWords<std::uint64_t>
                                            : compareWords<Uint128>;
        return compareAll(getSIArray(), aOther->getSIArray(), otherStep == 0, mask, aResults, aCount);
    }
    if (!fIsComplex && !aOther->fIsComplex &&
        VARNEX::numberSteps::compareOnLanes(*this, *aOther, {false, true, false}, aResults, aCount))
        return;
    forEachIndex(aCount, aCount <= kMostInOrder, hasLongWord(fElementType) || hasLongWord(aOther->fElementType),
                 [&](std::size_t aIndex) { aResults[aIndex] = isEqualAt(aIndex * step, *aOther, aIndex * otherStep); });
}
