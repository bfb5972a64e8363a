#pragma once

#include "fx1/fxp_util/lookup/inputAddress.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/fx1/fxp_util/lookup/lookupMethods.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <algorithm>
#include <cstdint>

/// What the two roads of a prelookup share. `prelookup.cpp` holds the rules for an element, and asks a road for the
/// arithmetic: `PlainPrelookup` for doubles and short words, `GeneralPrelookup` for everything.
namespace lookup {

/// The arguments that are the same for all elements.
struct PrelookupRequest {
    fxpDataTypeProp const& inType() const { return *in.array.dataType; }
    fxpDataTypeProp const& breakpointType() const { return *breakpointArray.dataType; }
    /// Whether input, breakpoints and fraction are all floating. Only then is a fraction extrapolated, and the fraction
    /// of an even search formed with the reciprocal of the spacing.
    bool isAllFloating() const
    {
        return fractionType != nullptr && isFloating(*fractionType) && isFloating(inType()) &&
               isFloating(*breakpointArray.loggingDataType);
    }
    /// Whether the nearest breakpoint is chosen among first + i * spacing, even where a vector exists.
    bool roundsToEvenPoints() const { return search == kSearchEven && (spacing != nullptr || isTrueFloat(inType())); }

    fxpBlockProperties *block, *fractionBlock;
    ArrayView in;
    fxpArrayProp_tag const& breakpointArray;
    void const* breakpoints; ///< the vector, or the first point
    void const* spacing;     ///< null with a vector
    std::uint64_t last;      ///< the index of the last breakpoint
    fxpDataTypeProp const& indexType;
    fxpDataTypeProp const *previousType, *fractionType, *subtractionType; ///< each null when there is none
    fxpOperationChoices const& choices;
    LookupSearch search;
    LookupIntrp interpolation;
    bool extrapolates, staysBelowLast, isUnordered;
    bool& isOutOfRange;
};

/// Where one element lies in each output; null where there is no such array.
struct PrelookupElement {
    std::uint64_t number; ///< counted from 0
    char *index, *previous, *fraction;
};

enum class Position { belowFirst, inside, atLast, beyondLast };

/// The even search in floating point. It multiplies by the reciprocal of the spacing, as generated code does.
template <class Calc>
Position searchEvenFloating(Calc aInput, Calc aFirst, Calc aSpacing, std::uint64_t aLast, std::uint64_t& aIndex)
{
    const Calc quotient = Calc{1} / aSpacing * (aInput - aFirst);
    if (!(quotient < Calc(aLast))) return quotient == Calc(aLast) ? Position::atLast : Position::beyondLast;
    aIndex = quotient > 0 ? std::min(std::uint64_t(quotient), aLast - 1) : 0;
    return Position::inside;
}

// Floating fractions. `Point` is the precision of the terms that hold only breakpoints, `Calc` that of the rest.

template <class Point, class Calc> double fractionBetween(double aInput, double aLow, double aHigh)
{
    return (Calc(aInput) - Calc(Point(aLow))) / Calc(Point(aHigh) - Point(aLow));
}

template <class Point, class Calc>
double fractionOfSpacing(double aInput, double aFirst, double aSpacing, std::uint64_t aIndex)
{
    return (Calc(aInput) - Calc(Point(aIndex) * Point(aSpacing) + Point(aFirst))) * Calc(Point{1} / Point(aSpacing));
}

} // namespace lookup
