/*
 * Accesses one 32-bit word of a stored integer in a plain array by way of a temporary
 * fxpScalarOversized. The array must span that whole struct, even for a short type, because memcpy
 * moves all of it in either direction.
 */
#include "fx1/fxp_util/scalar/bitRegions.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstring>

unsigned int fxpGetU32BitRegionOfWords(std::uint32_t const* aWords, fxpDataTypeProp const* aType, unsigned int aIndex)
{
    fxpScalarOversized value;
    std::memcpy(&value, aWords, sizeof value);
    return value.getU32BitRegion(aType, aIndex);
}

unsigned int fxpSetU32BitRegionOfWords(std::uint32_t* aWords, fxpDataTypeProp const* aType, unsigned int aValue,
                                       unsigned int aIndex)
{
    fxpScalarOversized value;
    std::memcpy(&value, aWords, sizeof value);
    value.setU32BitRegion(aType, aValue, aIndex);
    std::memcpy(aWords, &value, sizeof value);
    return value.getU32BitRegion(aType, aIndex);
}
