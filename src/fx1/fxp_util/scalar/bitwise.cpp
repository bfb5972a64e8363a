/*
 * Computes AND, XOR and NOT on stored integers one 32-bit word at a time, ignoring scaling and
 * sign. The output may be one of the inputs, since each word is read before it is overwritten.
 */
#include <ktvarnex/fx1/fxp_util/scalar/bitwise.h>

#include "type_basic/storedBits.h"

/// Sets each 32-bit word that the type occupies to `aCombine(first word, second word)`.
template <class Combine>
static void combineWords(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst, fxpScalarOversized const& aSecond,
                         fxpDataTypeProp const& aType, Combine const& aCombine)
{
    // A length of 32 gives word 0 only, and 33 gives words 0 and 1. Higher words of the output
    // keep their content, while the top word is combined whole, including bits above the length.
    for (int word = 0; word <= (fatLength(aType) - 1) / 32; ++word)
        aOut.FixPt[word] = aCombine(aFirst.FixPt[word], aSecond.FixPt[word]);
}

void fxp_FATPT_BitwiseAndEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                               fxpDataTypeProp const* aType)
{
    combineWords(*aValue, *aValue, *aOther, *aType, [](auto aFirst, auto aSecond) { return aFirst & aSecond; });
}
void fxp_FATPT_BitwiseXorEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                               fxpDataTypeProp const* aType)
{
    combineWords(*aValue, *aValue, *aOther, *aType, [](auto aFirst, auto aSecond) { return aFirst ^ aSecond; });
}
void fxp_FATPT_BitwiseNot(fxpScalarOversized* aOut, fxpScalarOversized const* aValue, fxpDataTypeProp const* aType)
{
    combineWords(*aOut, *aValue, *aValue, *aType, [](auto aFirst, auto) { return ~aFirst; });
}
