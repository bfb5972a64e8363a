/*
 * Stores what is known about one signal and presents its range in the signal's own type. The given
 * range is kept apart from the one derived from it: Range() casts on first use and caches the
 * result, and the setters of type and range drop that cache. A range given through a setter is
 * therefore cast afresh from its given form after each change of type.
 */
#include <ktvarnex/UnifiedDatatypeRules/Signal.h>

#include "ownNames.h"

#include <ktvarnex/Range/FixptRangeMath.h>
#include <ktvarnex/Range/FixptRangeUtilities.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataType.h>

namespace DatatypeRules {

/// The type in which a signal's range is expressed: a scaled double counts as the fixed-point type that it stands for.
static FXP::DataType rangeTypeOf(fxpDataTypeProp aType)
{
    // The parameter is a copy, so the caller's type keeps its scaled double.
    fxpChangeScaledDoubleToFixpt(&aType);
    return aType;
}

static FixptRange castOutwards(FixptRange const& aRange, FXP::DataType const& aType)
{
    if (aRange.getType().equals(aType)) return aRange;
    // Overflow events end in this local logger, so callers don't learn that a range did not fit.
    FixptRangeMath::FixptRangeMathLogger ignored;
    return FixptRangeMath::cast(aRange, aType, ignored);
}

// Comparing two tribools directly gives indeterminate if either is; comparing the stored states
// makes two unknowns equal.
static bool sameState(boost::tribool aFirst, boost::tribool aSecond) { return aFirst.value == aSecond.value; }

Signal::Signal(SignalType const& aType, PortOperator const& aOperator, SignalDimensions const& aDimensions,
               boost::tribool const& aIsComplex, boost::tribool const& aIsVariableSize, SignalRange const& aRange)
    : fType(aType), fOperator(aOperator), fDimensions(aDimensions), fIsComplex(aIsComplex),
      fIsVariableSize(aIsVariableSize), fGivenRange(aRange)
{
    // With both known, the given range itself is replaced by its rounded form, which is also what
    // comparisons then see.
    if (aType && aRange) fGivenRange = castOutwards(*aRange, rangeTypeOf(*aType));
}

// Without a type this is the given range, possibly empty. With a type it is filled: a missing
// range becomes the full range of the type. The reference points into the signal, so a later
// change of type or range alters what it shows.
SignalRange const& Signal::Range() const
{
    if (!fType) return fGivenRange;
    if (!fRangeInType) {
        const FXP::DataType type = rangeTypeOf(*fType);
        fRangeInType = fGivenRange ? castOutwards(*fGivenRange, type) : FixptRangeUtilities::getFullRangeFromType(type);
    }
    return fRangeInType;
}

void Signal::setType(SignalType const& aType)
{
    fType = aType;
    fRangeInType.reset();
}

void Signal::setRange(SignalRange const& aRange)
{
    fGivenRange = aRange.map(FixptRangeUtilities::changeScaledDoubleToFixpt);
    fRangeInType.reset();
}

void Signal::setRange(double aMinimum, double aMaximum)
{
    // The ends are expressed in the type known at the time of the call, or in double if there is
    // none, so set the type first.
    setRange(FixptRange(aMinimum, aMaximum, rangeTypeOf(fType.value_or(kDoubleType))));
}

bool Signal::operator==(Signal const& aOther) const
{
    // Compares the given ranges, not the derived ones: a signal without a range differs from one
    // that was given the full range explicitly.
    return isEqual(fType, aOther.fType) && fOperator == aOther.fOperator && isEqual(fDimensions, aOther.fDimensions) &&
           sameState(fIsComplex, aOther.fIsComplex) && sameState(fIsVariableSize, aOther.fIsVariableSize) &&
           isEqual(fGivenRange, aOther.fGivenRange);
}

bool isEqual(SignalType const& aFirst, SignalType const& aSecond)
{
    return aFirst && aSecond ? sameType(*aFirst, *aSecond) : !aFirst && !aSecond;
}

bool isEqual(SignalDimensions const& aFirst, SignalDimensions const& aSecond) { return aFirst == aSecond; }

bool isEqual(SignalRange const& aFirst, SignalRange const& aSecond)
{
    if (!aFirst || !aSecond) return !aFirst && !aSecond;
    return aFirst->getType().equals(aSecond->getType()) && aFirst->getMax().isEqual(aSecond->getMax(), nullptr) &&
           aFirst->getMin().isEqual(aSecond->getMin(), nullptr);
}

} // namespace DatatypeRules
