/*
 * Chooses the word lengths and types in which an interpolation computes, from the given types and
 * the integers of the target hardware. One part sizes the intermediate result so that it keeps the
 * bits of table value and fractions as far as the limit allows. The other finds a type for the
 * difference of two values and the way of subtracting that goes with it. Floating types pass
 * through unchanged.
 */
#include <ktvarnex/fx1/fxp_util/lookup/interpolationTypes.h>

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/client/HWIntegerWordLengths.h>

#include <algorithm>

/// The mode, slope adjustment and bias of `aModel` in another word. A double, single or half stays as it is.
static fxpDataTypeProp inOtherWord(fxpDataTypeProp const& aModel, bool aIsSigned, int aWordLength, int aExponent)
{
    if (isTrueFloat(aModel)) return aModel;
    return makeType(aModel.mode, aIsSigned, aWordLength, aExponent, aModel.slopeAdjustmentFactor, aModel.bias);
}

static int largestIntegerOf(fxpProdHardware const& aHardware)
{
    return int(aHardware.getHWIntegerWordlengths()->getBitsPerLargestInteger());
}

// Returns 0 for a length that takes several words, so callers must treat 0 as "no single
// container".
unsigned int fxpGetContainerSize(fxpBlockProperties const* aBlock, unsigned int aWordLength)
{
    HWIntegerWordLengths& integers = *hardwareOf(clientOrNullClient(aBlock)).getHWIntegerWordlengths();
    return integers.isMultiWord(aWordLength) ? 0 : integers.getContainerWordLength(aWordLength, HW_CONTAINER_ANY);
}

// A 16-bit table type with exponent -8 and one fraction of exponent -15 need 16 + 15 + 1 = 32
// bits, the last for the sign, and get exponent -23. With two factors 47 bits are needed; if the
// limit is 32, the lowest 15 are dropped and the exponent is -8 - 30 + 15 = -23. `aOtherType`
// affects only the limit.
void fxpGetInterpIntermediate(fxpBlockProperties const* aBlock, fxpDataTypeProp const* aOtherType,
                              fxpDataTypeProp const* aFractionType, fxpDataTypeProp const* aTableType, int aFactors,
                              fxpDataTypeProp* aResult)
{
    fxpProdHardware const& hardware = hardwareOf(clientOrNullClient(aBlock));
    const int largest = largestIntegerOf(hardware);
    const int longestGiven = std::max({aOtherType->wordLength, aFractionType->wordLength, aTableType->wordLength});
    const int limit = longestGiven > largest ? FXP_MAX_BITS : largest;

    // A positive exponent of the fractions takes bits away, and may leave none.
    const std::int64_t fractionBits = -std::int64_t{aFactors} * aFractionType->fixedExponent;
    const std::int64_t needed = std::max<std::int64_t>(aTableType->wordLength + fractionBits + 1, 1);
    // Bits are dropped at the low end, so the range survives and the precision suffers. The
    // exponent has to rise by the same count.
    const std::int64_t dropped = std::max<std::int64_t>(needed - limit, 0);
    const int wordLength = dropped > 0 ? limit : std::min(containerOf(hardware, int(needed)), FXP_MAX_BITS);
    *aResult = inOtherWord(*aTableType, true, wordLength, int(aTableType->fixedExponent - fractionBits + dropped));
}

unsigned int fxpGetDifferenceTypeContainerWordLength(fxpProdHardware const* aHardware, bool aUsesMultiWord,
                                                     unsigned int aWordLength)
{
    HWIntegerWordLengths& integers = *aHardware->getHWIntegerWordlengths();
    unsigned int container = integers.getContainerWordLength(aWordLength, HW_CONTAINER_ANY);
    // A container that the value fills has no spare bit for the sign of a difference, so the next
    // longer integer is taken: 16 bits move on to 32, but 12 bits in a container of 16 stay there.
    if (container <= aWordLength) {
        const bool takesMultiWord = aUsesMultiWord && aHardware->isHWDeviceTypeMicropcessor() &&
                                    container >= integers.getBitsPerLargestInteger();
        container = takesMultiWord ? integers.getNextLargestMultiWordInteger(container)
                                   : integers.getNextLargestSingleWordInteger(container, HW_CONTAINER_ANY);
    }
    // The result is never shorter than the value, even where the value exceeds the maximum.
    return std::max(std::min(container, unsigned{FXP_MAX_BITS}), aWordLength);
}

// A longer word holds a difference of either sign: for 8-bit unsigned values, 3 - 250 = -247 fits
// 16 signed bits. At the same length the type is unsigned and the smaller value is subtracted from
// the larger: -100 and 100 differ by 200, which fits 8 unsigned bits but not 8 signed ones.
void fxpMakeDifferenceType(fxpBlockProperties const* aBlock, fxpDataTypeProp const* aValueType,
                           fxpDataTypeProp const* aFirstType, fxpDataTypeProp const* aSecondType,
                           fxpDataTypeProp* aResult, HowLinInterp* aMethod)
{
    fxpProdHardware const& hardware = hardwareOf(clientOrNullClient(aBlock));
    const int largest = largestIntegerOf(hardware), valueLength = aValueType->wordLength;
    const auto isMultiWord = [&](fxpDataTypeProp const& aType) {
        return isFixedPoint(aType) && aType.wordLength > largest;
    };
    const bool usesMultiWord = valueLength > largest || isMultiWord(*aFirstType) || isMultiWord(*aSecondType);
    const int length = int(fxpGetDifferenceTypeContainerWordLength(&hardware, usesMultiWord, unsigned(valueLength)));
    const bool isLonger = length != valueLength;
    *aResult = inOtherWord(*aValueType, isLonger, length, aValueType->fixedExponent);
    *aMethod = isLonger ? kSignedDifference : kUnsignedDifference;
}
