/*
 * Hands out the net slope of a cast as a fraction of two stored integers, each with its own type.
 * One overload fills oversized scalars; the other calls it and copies the result into plain words.
 * Both return false when no fraction is found, and then leave the caller's outputs as they were.
 */
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>

#include "dataTypeUtil/netSlopeFraction.h"
#include "type_basic/storedBits.h"

#include <cstring>

namespace VARNEX {

bool canComputeNetSlopeViaRationalApprox(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                         fxpDataTypeProp const& aInType, fxpDataTypeProp* aNumeratorType,
                                         fxpScalarOversized* aNumerator, fxpDataTypeProp* aDenominatorType,
                                         fxpScalarOversized* aDenominator, int& aRounding)
{
    const auto slope = findRationalNetSlope(aClient, aOutType, aInType, fxpModeRounding(aRounding));
    if (!slope) return false;
    // The rounding is both input and output: the caller must go on with the mode that belongs to
    // this fraction.
    aRounding = int(slope->rounding);
    *aNumeratorType = slope->numeratorType;
    *aDenominatorType = slope->denominatorType;
    storeBits(*aNumerator, slope->numeratorType, slope->numerator);
    storeBits(*aDenominator, slope->denominatorType, slope->denominator);
    return true;
}

bool canComputeNetSlopeViaRationalApprox(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                         fxpDataTypeProp const& aInType, fxpDataTypeProp* aNumeratorType,
                                         unsigned long* aNumerator, fxpDataTypeProp* aDenominatorType,
                                         unsigned long* aDenominator, int& aRounding)
{
    fxpScalarOversized numerator, denominator;
    if (!canComputeNetSlopeViaRationalApprox(aClient, aOutType, aInType, aNumeratorType, &numerator, aDenominatorType,
                                             &denominator, aRounding))
        return false;
    const auto store = [](unsigned long* aWords, fxpDataTypeProp const& aType, fxpScalarOversized const& aNumber) {
        // Up to 64 bits take 8 bytes and longer types take 16, so the caller's buffer needs room
        // for 16 bytes if a type can exceed 64 bits.
        std::memcpy(aWords, &aNumber, aType.wordLength > 64 ? 16 : 8);
    };
    store(aNumerator, *aNumeratorType, numerator);
    store(aDenominator, *aDenominatorType, denominator);
    return true;
}

} // namespace VARNEX
