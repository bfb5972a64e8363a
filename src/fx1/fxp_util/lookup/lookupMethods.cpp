/*
 * Decides whether a lookup can do with indices alone, and which type its fractions have if it
 * can't.
 */
#include <ktvarnex/fx1/fxp_util/lookup/lookupMethods.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>

bool fxpDetermineLookupndIndexOnly(LookupIntrp aInterpolation, LookupExtrp aExtrapolation)
{
    return aExtrapolation == kExtrapClip &&
           (aInterpolation == kInterpBelow || aInterpolation == kInterpAbove || aInterpolation == kInterpNearest);
}

// A fixed-point result has the longest word of all the types and one bit before the binary point.
// With 16 bits the exponent is -15, so 1 is stored exactly, as 32768.
void fxpDetermineCommonFractionDataType(unsigned int aDimensions, fxpDataTypeProp const* const* aInputTypes,
                                        fxpDataTypeProp const* const* aBreakpointTypes,
                                        fxpDataTypeProp const* aTableType, fxpDataTypeProp const* aOutType,
                                        fxpDataTypeProp* aFractionType)
{
    int wordLength = 0;
    bool hasSingles = false, needsDouble = false;
    const auto addPair = [&](fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond) {
        wordLength = std::max({wordLength, aFirst.wordLength, aSecond.wordLength});
        // Types are judged in pairs: single with single asks for single, but single with
        // fixed-point asks for double. One such mixed pair decides for double, whatever the other
        // pairs hold.
        if (isSingleMode(aFirst) && isSingleMode(aSecond))
            hasSingles = true;
        else if (isFloating(aFirst) || isFloating(aSecond))
            needsDouble = true;
    };
    for (unsigned int index = 0; index < aDimensions; ++index) addPair(*aInputTypes[index], *aBreakpointTypes[index]);
    addPair(*aTableType, *aOutType);
    *aFractionType = needsDouble  ? kDoubleType
                     : hasSingles ? kSingleType
                                  : makeFixedPoint(false, wordLength, 1 - wordLength);
}
