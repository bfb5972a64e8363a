#include <ktvarnex/fx1/fxp_util/elementwise/thinRegions.h>

#include "fx1/fxp_util/elementwise/lengthInContainer.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktvarnex/type_basic/thinValue.h>

static bool isThinNegative(void const* aThin, fxpDataTypeProp const& aType)
{
    if (isFloating(aType)) {
        fxpScalarOversized value = readFat(aThin, aType);
        return value.FltPt < 0.0;
    }
    return isSigned(aType) && readContainer(aThin, aType.wordLength) >> (8 * usedContainerSize(aType) - 1) != 0;
}

static unsigned int topRegion(int aLength) { return unsigned(aLength - 1) / 32; }

unsigned int fxpGetU32BitRegion(void const* aThin, fxpDataTypeProp const* aType, unsigned int aRegion)
{
    const int length = lengthInContainer(*aType);
    const bool isNegative = isThinNegative(aThin, *aType);
    if (aRegion > topRegion(length)) return isNegative ? ~0U : 0;

    // A word of up to 32 bits is masked to its length. A longer one is not masked, only sign-extended when negative.
    Uint128 bits = readContainer(aThin, length);
    if (length <= 32) bits &= lowBits(length);
    if (isNegative) bits |= ~lowBits(length <= 32 ? length : length - 1);
    return unsigned(bits >> (32 * aRegion));
}

unsigned int fxpSetU32BitRegion(void* aThin, fxpDataTypeProp const* aType, unsigned int aValue, unsigned int aRegion)
{
    const int length = lengthInContainer(*aType);
    if (aRegion > topRegion(length)) return fxpGetU32BitRegion(aThin, aType, aRegion);

    const unsigned int position = 32 * aRegion;
    Uint128 bits = (readContainer(aThin, length) & ~(lowBits(32) << position)) | Uint128{aValue} << position;
    if (aRegion == topRegion(length))
        bits = isBoolean(*aType) ? aValue != 0 : extendWord(bits, length, isSigned(*aType));
    writeContainer(aThin, length, bits);
    return unsigned(bits >> position);
}
