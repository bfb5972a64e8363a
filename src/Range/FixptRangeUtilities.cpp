/*
 * Works out the widest range of a type, whether one range lies inside another, and the shortest
 * word that still holds a range. Scaled doubles go through their fixed-point equivalent, both for
 * the full range and for shrinking.
 */
#include <ktvarnex/Range/FixptRangeUtilities.h>

#include "fx1/fxp_data/arithmeticContext.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/Range/FixptRangeMath.h>

#include <algorithm>

using FXP::DataType;
using FXP::DataValue;

namespace FixptRangeUtilities {

static bool isReversed(FixptRange const& aRange) { return aRange.getMax().isLessThan(aRange.getMin(), nullptr); }

FixptRange getFullRangeFromType(DataType const& aType)
{
    if (!isScaledDouble(aType.getFxpDataTypeProp())) return {DataValue::finiteMin(aType), DataValue::finiteMax(aType)};
    FixptRange range = getFullRangeFromType(aType.scaledDoubleToFixpt());
    range.convert(aType);
    return range;
}

boost::logic::tribool rangeOneFitsInRangeTwo(FixptRange const& aFirst, FixptRange const& aSecond)
{
    // A range with an infinite end or with its ends swapped allows neither yes nor no, whichever
    // argument it is.
    for (FixptRange const* const range : {&aFirst, &aSecond})
        if (!range->minMaxIsFinite() || isReversed(*range)) return boost::logic::indeterminate;
    auto control = FXP::MathControl::createFullPrecisionNearSatMathControl();
    return aFirst.getMax().isLessThanOrEqual(aSecond.getMax(), control) &&
           aFirst.getMin().isGreaterThanOrEqual(aSecond.getMin(), control);
}

FixptRange changeScaledDoubleToFixpt(FixptRange const& aRange)
{
    if (!isScaledDouble(aRange.getType().getFxpDataTypeProp())) return aRange;
    return FixptRangeMath::cast(aRange, aRange.getType().scaledDoubleToFixpt(), FXP::kNearest);
}

/// Returns how many leading bits of the stored integer are redundant. One value bit always remains, and the sign bit of
/// a signed type.
static int spareBits(DataValue const& aEnd)
{
    // Zero has no leading value bit to count from, so the word length decides: 8 signed bits give
    // 8 - 1 - 1 = 6. The max keeps a 1-bit signed word from giving -1.
    if (loadBits(aEnd.getFatVal()) == 0) return std::max(aEnd.getWordLength() - 1 - aEnd.isSigned(), 0);
    int count;
    aEnd.normalize(&count);
    return count;
}

fxpDataTypeProp getShrunkenTypeFromRange(FixptRange const& aRange)
{
    fxpDataTypeProp type = aRange.getType().getFxpDataTypeProp();
    if (isReversed(aRange) || aRange.getType().isTrueFloat()) return type;
    if (isScaledDouble(type)) {
        type.wordLength = getShrunkenTypeFromRange(changeScaledDoubleToFixpt(aRange)).wordLength;
        return type;
    }
    if (isBoolean(type)) type = makeFixedPoint(false, type.wordLength);
    // Both ends must still fit, so the smaller count decides: with 5 and 3 spare bits, 8 bits
    // become 5. The exponent stays as it was.
    type.wordLength -= std::min(spareBits(aRange.getMin()), spareBits(aRange.getMax()));
    return type;
}

} // namespace FixptRangeUtilities
