/*
 * Models the integer widths of a target and finds the container for a given number of bits. The
 * microprocessor model searches a list of widths and remembers the position of the int, while the
 * ASIC model computes its answers from a largest width. Searches in the list expect ascending
 * widths, so adding or removing one ends in sortWidths, which also renews the hash. The factory
 * supplies ready-made models.
 */
#include <ktvarnex/client/HWIntegerWordLengths.h>

#include "client/combineHash.h"

#include <ktplatform/hostInfo.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <algorithm>
#include <numeric>
#include <stdexcept>
#include <utility>

WordLengthBasePredicate::~WordLengthBasePredicate() = default;
HWIntegerWordLengths::~HWIntegerWordLengths() = default;

MicroIntegerWordLengths::MicroIntegerWordLengths(std::vector<unsigned int> aWidths, unsigned int aNominalIndex)
    : fWidths(std::move(aWidths)), fNominalIndex(aNominalIndex)
{
    // Widths are capped before hashing, so the hash describes the list as it is stored.
    for (unsigned int& width : fWidths) width = std::min<unsigned int>(width, FXP_MAX_BITS);
    rehash();
}

void MicroIntegerWordLengths::rehash()
{
    // The position of the int is left out, in agreement with isEqual, which compares only the
    // widths.
    fHash = std::accumulate(fWidths.begin(), fWidths.end(), std::uint64_t{0}, combineHash);
}

// The list must have an element, since the iterator is dereferenced at once.
unsigned int MicroIntegerWordLengths::getBitsPerSmallestInteger() const { return *std::ranges::min_element(fWidths); }
unsigned int MicroIntegerWordLengths::getBitsPerLargestInteger() const { return *std::ranges::max_element(fWidths); }

unsigned int MicroIntegerWordLengths::getContainerWordLength(unsigned int aWidth, HWContainerEnum aFrom)
{
    // The first match is the shortest container because the widths ascend.
    for (unsigned int index = aFrom == HW_CONTAINER_FROM_INT ? fNominalIndex : 0; index < fWidths.size(); ++index)
        if (fWidths[index] >= aWidth) return fWidths[index];
    // Subtracting 1 lets an exact multiple fit: with 32-bit words, 64 gives 63 / 32 + 1 = 2 words,
    // where 64 / 32 + 1 would give 3.
    return getNextLargestMultiWordInteger(aWidth - 1);
}

unsigned int MicroIntegerWordLengths::getNextLargestSingleWordInteger(unsigned int aWidth, HWContainerEnum aFrom)
{
    // The match must be strictly wider than the request, unlike in getContainerWordLength. If
    // there is none, the largest width is returned, although it is not wider.
    for (unsigned int index = aFrom != HW_CONTAINER_ANY ? fNominalIndex : 0; index < fWidths.size(); ++index)
        if (fWidths[index] > aWidth) return fWidths[index];
    return getBitsPerLargestInteger();
}

/// The width of each word of a multi-word integer. A file may describe a processor whose widths are all 0.
static unsigned int wordWidthOf(MicroIntegerWordLengths const& aModel)
{
    const unsigned int largest = aModel.getBitsPerLargestInteger();
    // The callers divide by this width, so 0 must not get through.
    if (largest == 0) throw std::logic_error("The microprocessor has no integer with a width above 0.");
    return largest;
}

unsigned int MicroIntegerWordLengths::getNextLargestMultiWordInteger(unsigned int aWidth)
{
    const unsigned int word = wordWidthOf(*this);
    return (aWidth / word + 1) * word;
}

bool MicroIntegerWordLengths::isMultiWord(unsigned int aWidth) const { return getBitsPerLargestInteger() < aWidth; }

bool MicroIntegerWordLengths::isWordLengthEmulated(unsigned int aWidth)
{
    // Beyond the largest integer, only whole words count as not emulated: with 32-bit words, 64
    // bits are not emulated and 40 are.
    return isMultiWord(aWidth) ? aWidth % wordWidthOf(*this) != 0 : !isHWBuiltInWordLength(aWidth);
}

bool MicroIntegerWordLengths::isHWBuiltInWordLength(unsigned int aWidth)
{
    return std::ranges::find(fWidths, aWidth) != fWidths.end();
}

/// The target's int is identified by its position, because a short or a long may have the same width. If that position
/// no longer exists, the last integer becomes the int.
void MicroIntegerWordLengths::sortWidths()
{
    std::ranges::sort(fWidths);
    // The subtraction is unsigned and needs at least one width in the list, or it would wrap
    // around.
    fNominalIndex = std::min(fNominalIndex, getNumIntegers() - 1);
    rehash();
}

void MicroIntegerWordLengths::addNewWordLength(unsigned int aWidth)
{
    // Adding 24 to 8, 16, 32, 32 with the int at position 2 moves it to 3, which is again the
    // first 32 after sorting. The comparison has to use the position from before the insertion.
    if (aWidth < getBitsPerNominalInteger()) ++fNominalIndex; // the new width sorts in before the int
    fWidths.push_back(aWidth);
    sortWidths();
}

void MicroIntegerWordLengths::removeLargestWordLength()
{
    // The last width stays, because the minimum, the maximum and the position of the int all need
    // one.
    if (fWidths.size() == 1) return;
    fWidths.pop_back();
    sortWidths();
}

std::shared_ptr<HWIntegerWordLengths> MicroIntegerWordLengths::clone() const
{
    return std::make_shared<MicroIntegerWordLengths>(*this);
}

unsigned int MicroIntegerWordLengths::find_first(unsigned int aWidth, WordLengthBasePredicate& aPasses)
{
    for (const unsigned int width : fWidths)
        if (width >= aWidth && aPasses(width)) return width;
    // This fallback is returned even if the predicate rejected it, so callers cannot take the
    // result as proof of a match.
    return getBitsPerLargestInteger();
}

bool MicroIntegerWordLengths::isEqual(HWIntegerWordLengths const* aOther) const
{
    // The kind is compared first, because the cast is valid only for a microprocessor model.
    return aOther->kind() == Micro && static_cast<MicroIntegerWordLengths const*>(aOther)->fWidths == fWidths;
}

std::uint64_t AsicIntegerWordLengths::getHashValue() const
{
    return combineHash(combineHash(combineHash(combineHash(0, 1), fLargest), kEnd), kNominal);
}

unsigned int AsicIntegerWordLengths::getContainerWordLength(unsigned int aWidth, HWContainerEnum aFrom)
{
    return aFrom == HW_CONTAINER_FROM_INT ? std::max(aWidth, kNominal) : aWidth;
}

unsigned int AsicIntegerWordLengths::getNextLargestSingleWordInteger(unsigned int aWidth, HWContainerEnum aFrom)
{
    // At the largest width there is nothing wider to offer, so the result stops there.
    if (fLargest <= aWidth) return fLargest;
    return aFrom == HW_CONTAINER_FROM_INT ? std::max(aWidth + 1, kNominal) : aWidth + 1;
}

std::shared_ptr<HWIntegerWordLengths> AsicIntegerWordLengths::clone() const
{
    return std::make_shared<AsicIntegerWordLengths>(*this);
}

unsigned int AsicIntegerWordLengths::find_first(unsigned int aWidth, WordLengthBasePredicate& aPasses)
{
    // This bisection needs a predicate that, once it passes a width, also passes each larger one
    // up to the largest. The linear search of the microprocessor model has no such condition.
    unsigned int low = aWidth, high = fLargest;
    while (low < high) {
        const unsigned int middle = low + (high - low) / 2;
        if (aPasses(middle))
            high = middle;
        else
            low = middle + 1;
    }
    return aPasses(low) ? low : fLargest;
}

bool AsicIntegerWordLengths::isEqual(HWIntegerWordLengths const* aOther) const
{
    // An ASIC model's number of integers equals its largest width, so no cast is needed.
    return aOther->kind() == Asic && aOther->getNumIntegers() == fLargest;
}

std::shared_ptr<HWIntegerWordLengths> HWIntegerWordLengthsFactory::getCalvaneHostHardware()
{
    using Host = VARNEX::CalvaneHostInfo;
    // All callers share this object. Clone it before changing widths, or the change would reach
    // everyone.
    static const std::shared_ptr<HWIntegerWordLengths> host = std::make_shared<MicroIntegerWordLengths>(
        Host::bitsPerChar(), Host::bitsPerShort(), Host::bitsPerInt(), Host::bitsPerLong(), Host::bitsPerLongLong());
    return host;
}

std::shared_ptr<HWIntegerWordLengths> HWIntegerWordLengthsFactory::get32BitDefaultHardware()
{
    return std::make_shared<MicroIntegerWordLengths>(8, 16, 32, 32);
}

std::shared_ptr<HWIntegerWordLengths> HWIntegerWordLengthsFactory::getQBXHardware()
{
    // The width 32 appears twice, and index 3 makes the second one the int. From 33 up each width
    // is listed, so the container of 40 bits is 40.
    std::vector<unsigned int> widths = {8, 16, 32, 32};
    for (unsigned int width = 33; width <= FXP_MAX_BITS; ++width) widths.push_back(width);
    return std::make_shared<MicroIntegerWordLengths>(std::move(widths), 3);
}
