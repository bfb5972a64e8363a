/*
 * Copies plain elements through their machine type, whose read wraps integers to the word length
 * and quiets NaNs of singles.
 */
#include "fx1/fxp_util/elementwise/plainLoops.h"

std::size_t copyPlain(void* aOut, void const* aIn, std::size_t aCount, fxpDataTypeProp const& aType)
{
    const auto copy = [=](auto aPlain) {
        return computeAll(aCount, [=](std::size_t aIndex) { aPlain.write(aOut, aIndex, aPlain.read(aIn, aIndex)); });
    };
    return isPlainInteger(aType) ? withPlainInteger(aType, copy) : withPlainFloating(aType, copy);
}
