#include "fx1/fxp_util/lookup/GeneralPrelookup.h"

#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/lookup/SilencedReport.h"
#include "fx1/fxp_util/lookup/search.h"
#include "fx1/fxp_util/lookup/unlimitedSteps.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/fx1/fxp_util/scalar/unitValues.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cmath>

namespace lookup {

/// Indices are computed in this type.
static constexpr fxpDataTypeProp kCounterType = makeFixedPoint(false, 32);

static bool goesOn(fxpBlockProperties* aBlock, tssvDiagnosticImpl* aDiagnostic)
{
    throwIfAny(aDiagnostic);
    return !holdsError(aBlock);
}

static bool passesCheck(fxpBlockProperties* aBlock, char const* aMessageId, bool aHasFailed)
{
    throwFailedCheck(aBlock, aMessageId, aHasFailed);
    return !holdsError(aBlock);
}

/// Casts a value in place. The plan is made at its first use, and later calls must name the same types.
static bool cast(std::optional<CastPlan>& aPlan, fxpBlockProperties* aBlock, fxpScalarOversized& aValue,
                 fxpDataTypeProp const& aTo, fxpDataTypeProp const& aFrom, int aRounding, int aOverflow)
{
    return goesOn(aBlock, aPlan ? nullptr : aPlan.emplace().prepare(aBlock, aTo, aFrom, aRounding, aOverflow)) &&
           goesOn(aBlock, aPlan->apply(aValue, aValue));
}

static bool fitsSingle(fxpDataTypeProp const& aType) { return fxpDataTypeFitsInFloatSingle(&aType); }

GeneralPrelookup::GeneralPrelookup(PrelookupRequest const& aRequest)
    : fRequest(aRequest), fInType(aRequest.inType()), fBreakpointType(aRequest.breakpointType()),
      fHasSameTypes(sameType(fInType, fBreakpointType)),
      fBreakpoints(aRequest.breakpoints, fxpDataTypeProp_GetSize(aRequest.breakpointArray.loggingDataType),
                   aRequest.last, aRequest.isUnordered ? fBreakpointType : *aRequest.breakpointArray.loggingDataType,
                   fBreakpointType, fInType)
{
    if (aRequest.search == kSearchEven) fBreakpoints.setSpacing(aRequest.spacing);
    if (aRequest.fractionType != nullptr) fhpDtpZeroRwv2Oversized(aRequest.fractionType, &fZero);
}

void GeneralPrelookup::read(PrelookupElement const& aElement)
{
    fInput = readAs(inputAddress(fRequest.in, aElement.number), *fRequest.in.array.loggingDataType, fInType);
    fFraction = fZero;
}

double GeneralPrelookup::realInput() const { return fhpConvertFat2RwvDbl(&fInput, &fInType); }

bool GeneralPrelookup::write(PrelookupElement const& aElement, std::uint64_t aIndex)
{
    fxpScalarOversized index;
    storeBits(index, kCounterType, aIndex);
    fxpScalarOversized previous = index;
    if (!cast(fToIndexType, fRequest.block, index, fRequest.indexType, kCounterType, FXP_ROUND_FLOOR,
              FXP_OVERFLOW_SATURATE))
        return false;
    if (aElement.previous != nullptr && !cast(fToPreviousType, fRequest.block, previous, *fRequest.previousType,
                                              kCounterType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE))
        return false;
    fhpReformatFat2Thin(aElement.index, &index, &fRequest.indexType);
    if (aElement.fraction != nullptr) fhpReformatFat2Thin(aElement.fraction, &fFraction, fRequest.fractionType);
    if (aElement.previous != nullptr) fhpReformatFat2Thin(aElement.previous, &previous, &fRequest.indexType);
    return true;
}

// The index

bool GeneralPrelookup::locate(PrelookupElement const& aElement, Position& aPosition, std::uint64_t& aIndex)
{
    aPosition = Position::belowFirst;
    if (fBreakpoints.compare(fInput, fBreakpoints.first, fBreakpointType) == -1) return true;
    return fRequest.search == kSearchEven ? locateEvenly(aPosition, aIndex)
                                          : locateAmongPoints(aElement, aPosition, aIndex);
}

/// An input beyond the range of the breakpoints' type is expected, so its saturation makes no message.
bool GeneralPrelookup::castInput(fxpScalarOversized& aKey)
{
    aKey = fInput;
    if (fHasSameTypes || fBreakpoints.differFromInput) return true;
    const SilencedReport silenced(fRequest.block, FXP_OVERFLOW_SATURATE);
    return cast(fToBreakpointType, fRequest.block, aKey, fBreakpointType, fInType, FXP_ROUND_FLOOR,
                FXP_OVERFLOW_SATURATE);
}

bool GeneralPrelookup::locateAmongPoints(PrelookupElement const& aElement, Position& aPosition, std::uint64_t& aIndex)
{
    const std::uint64_t last = fRequest.last;
    aPosition = Position::beyondLast;
    if (isFloating(fInType) && std::isnan(fInput.FltPt)) return true;
    fxpScalarOversized key = fBreakpoints.keyOf(fInput);
    const bool needsCast = fBreakpoints.needsCast();
    if (needsCast && !castInput(key)) return false;
    if (last == 0 || !fBreakpoints.isBelow(key, last)) {
        // An input beyond the type of the breakpoints counts as a saturation in the log, even if its key is no cast.
        fxpScalarOversized unused;
        return (needsCast || castInput(unused)) && locateAtEnd(aPosition);
    }

    aPosition = Position::inside;
    aIndex = last / 2;
    if (aElement.previous != nullptr) {
        fxpScalarOversized previous = readAs(aElement.previous, fRequest.indexType, *fRequest.previousType);
        if (!cast(fFromPreviousType, fRequest.block, previous, kCounterType, *fRequest.previousType, FXP_ROUND_FLOOR,
                  FXP_OVERFLOW_SATURATE))
            return false;
        aIndex = std::min(std::uint64_t(loadBits(previous)), last - 1);
    }
    const auto isBelow = [&](std::uint64_t aProbe) { return fBreakpoints.isBelow(key, aProbe); };
    if (fRequest.search == kSearchLinear) aIndex = linearSearch(last, aIndex, isBelow);
    if (fRequest.search == kSearchBinary) aIndex = binarySearch(last, aIndex, isBelow);
    return true;
}

/// An input counts as the last breakpoint when the two agree in the breakpoints' precision. But a double among singles
/// has to be that number itself, and so has a double or a single among halves.
bool GeneralPrelookup::locateAtEnd(Position& aPosition)
{
    const fxpScalarOversized end = fBreakpoints[fRequest.last];
    bool isAtLast = false;
    if (!fHasSameTypes && isDoubleOrSingle(fInType) && isSingleOrHalf(fBreakpointType)) {
        constexpr double kTolerance = 2e-16;
        isAtLast = fInput.FltPt - end.FltPt < kTolerance;
    } else if (fBreakpoints.differFromInput) {
        isAtLast = fBreakpoints.compare(fInput, fRequest.last) == 0;
    } else {
        fxpScalarOversized key;
        if (!castInput(key)) return false;
        // Every larger input saturates to the type's largest value, so for a last breakpoint at that value the uncast
        // input has to be compared too.
        const bool mayHaveSaturated = holdsStoredInteger(fBreakpointType) &&
                                      storedInteger(end, fBreakpointType) == mpr::maxStored<Integer>(fBreakpointType);
        isAtLast = (fxp_FAT_ValueCompareSameDT(&key, &end, &fBreakpointType) == 0 &&
                    !(mayHaveSaturated && isAbove(fRequest.last))) ||
                   (fBreakpoints.mixesFloating && fBreakpoints.compare(fInput, fRequest.last) == 0);
    }
    aPosition = isAtLast ? Position::atLast : Position::beyondLast;
    return true;
}

bool GeneralPrelookup::locateEvenly(Position& aPosition, std::uint64_t& aIndex)
{
    constexpr char kTypesDiffer[] = "fhpEvenSearch_inputandxdatahavesamedatatype";
    fxpBlockProperties* const block = fRequest.block;
    fxpDataTypeProp const* const subtractionType = fHasSameTypes ? &fInType : fRequest.subtractionType;
    if (!passesCheck(block, kTypesDiffer, subtractionType == nullptr && fRequest.spacing == nullptr) ||
        !passesCheck(block, "fhpEvenSearch_inputandxdatahasnontrivialbias", fBreakpoints.spacingType.bias != 0.0) ||
        !passesCheck(block, kTypesDiffer, subtractionType == nullptr))
        return false;

    if (fBreakpoints.castsRoundScaling()) {
        locateByComparison(aPosition, aIndex);
        return true;
    }
    if (!isFloating(fInType) && !isFloating(fBreakpointType) &&
        (subtractionType == nullptr || !isFloating(*subtractionType)))
        return locateEvenlyInFixedPoint(aPosition, aIndex);

    const auto searchIn = [&]<class Calc>(Calc) {
        return searchEvenFloating(
            fatToRealWorld<Calc>(fInput, fInType), fatToRealWorld<Calc>(fBreakpoints.first, fBreakpointType),
            fatToRealWorld<Calc>(fBreakpoints.spacing, fBreakpoints.spacingType), fRequest.last, aIndex);
    };
    const bool isSingle = fitsSingle(fInType) && fitsSingle(fBreakpointType) && fitsSingle(fBreakpoints.spacingType);
    aPosition = isSingle ? searchIn(float{}) : searchIn(double{});
    return true;
}

bool GeneralPrelookup::locateEvenlyInFixedPoint(Position& aPosition, std::uint64_t& aIndex)
{
    Difference distance;
    if (!subtractFirstPoint(fSearchCasts, fRequest.block, distance)) return false;

    const fxpDataTypeProp type = makeFixedPoint(isSigned(distance.type), distance.type.wordLength,
                                                distance.type.fixedExponent - fBreakpoints.spacingType.fixedExponent);
    const auto compareWithLast = [&](fxpScalarOversized const& aQuotient) {
        return mpr::compare(storedInteger(aQuotient, type), type.fixedExponent, Int128(fRequest.last), 0);
    };
    fxpScalarOversized quotient;
    const auto divide = [&](LazyQuotient& aQuotient, fxpModeRounding aRounding, fxpModeOverflow aOverflow) {
        return goesOn(fRequest.block,
                      aQuotient.apply(fRequest.block, quotient, type, distance.value, distance.type,
                                      fBreakpoints.spacing, fBreakpoints.spacingType, aRounding, aOverflow));
    };
    if (!divide(fIndexQuotient[isSigned(type)], FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)) return false;

    const int order = compareWithLast(quotient);
    aPosition = order < 0 ? Position::inside : Position::beyondLast;
    if (order == 0) {
        // Only the ceiling tells whether a remainder was dropped.
        if (!divide(fIndexCeiling[isSigned(type)], FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE)) return false;
        if (compareWithLast(quotient) <= 0) aPosition = Position::atLast;
    }
    if (order >= 0) return true;

    const Integer whole = mpr::rescale(storedInteger(quotient, type), type.fixedExponent, FXP_ROUND_FLOOR);
    fxpScalarOversized index;
    if (!goesOn(fRequest.block, storeFitted(fRequest.block, index, kCounterType, whole, FXP_OVERFLOW_SATURATE)))
        return false;
    aIndex = std::uint64_t(loadBits(index));
    return true;
}

/// A quotient of doubles finds the neighbourhood of the input, and comparisons decide.
void GeneralPrelookup::locateByComparison(Position& aPosition, std::uint64_t& aIndex) const
{
    const auto compareWithEvenPoint = [&](std::uint64_t aProbe) {
        // In floating point the even points can miss the elements of the vector by their rounding errors.
        if (fBreakpoints.mixesFloating && fBreakpoints.compare(fInput, aProbe) == 0) return 0;
        return fBreakpoints.compare(fInput, fBreakpoints.evenPoint(aProbe), fBreakpoints.evenPointType);
    };
    const int order = compareWithEvenPoint(fRequest.last);
    aPosition = order < 0 ? Position::inside : order == 0 ? Position::atLast : Position::beyondLast;
    if (order >= 0) return;

    const double distance = realInput() - fhpConvertFat2RwvDbl(&fBreakpoints.first, &fBreakpointType);
    const double quotient = distance / fhpConvertFat2RwvDbl(&fBreakpoints.spacing, &fBreakpoints.spacingType);
    aIndex = linearSearch(fRequest.last, quotient > 0 ? std::min(std::uint64_t(quotient), fRequest.last - 1) : 0,
                          [&](std::uint64_t aProbe) { return compareWithEvenPoint(aProbe) < 0; });
}

std::uint64_t GeneralPrelookup::findEqual() const
{
    std::uint64_t index = 0;
    while (index <= fRequest.last && fBreakpoints.compare(fInput, index) != 0) ++index;
    return index;
}

bool GeneralPrelookup::isAbove(std::uint64_t aIndex) const { return fBreakpoints.compare(fInput, aIndex) == 1; }

bool GeneralPrelookup::isNearerToNext(std::uint64_t aIndex) const
{
    const bool isEven = fRequest.roundsToEvenPoints();
    fxpDataTypeProp const& type = isEven ? fBreakpoints.evenPointType : fBreakpointType;
    const fxpScalarOversized low = isEven ? fBreakpoints.evenPoint(aIndex) : fBreakpoints[aIndex];
    const fxpScalarOversized high = isEven ? fBreakpoints.evenPoint(aIndex + 1) : fBreakpoints[aIndex + 1];
    if (fBreakpoints.mixesFloating || (hasExactValues(fInType) && hasExactValues(type)))
        return fBreakpoints.compareWithMiddle(fInput, low, high, type) >= 0;
    // Floating values of one type have their distances rounded to it.
    const auto distance = [&](double aDistance) {
        return fHasSameTypes ? quantizeToFat(type, aDistance, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP).value.FltPt
                             : aDistance;
    };
    return distance(fhpConvertFat2RwvDbl(&high, &type) - realInput()) <=
           distance(realInput() - fhpConvertFat2RwvDbl(&low, &type));
}

// Differences

/// Both operands wrap into the subtraction type. A difference above the range of a signed one is read as unsigned.
bool GeneralPrelookup::subtract(OperandCasts& aCasts, fxpBlockProperties* aBlock, fxpModeRounding aRounding,
                                fxpScalarOversized const& aBreakpoint, Difference& aDifference) const
{
    fxpDataTypeProp const& type = *fRequest.subtractionType;
    fxpScalarOversized input = fInput, point = aBreakpoint;
    if (!cast(aCasts.input, aBlock, input, type, fInType, aRounding, FXP_OVERFLOW_WRAP) ||
        !cast(aCasts.breakpoint, aBlock, point, type, fBreakpointType, aRounding, FXP_OVERFLOW_WRAP))
        return false;
    fhpFsoSubtract(nullptr, &aDifference.value, &aDifference.type, input, &type, point);
    if (isFloating(type)) return true;
    const bool isAboveRange =
        isStoredNegative(aDifference.value, type) && fxp_FAT_ValueCompareSameDT(&input, &point, &type) > 0;
    aDifference.type.isSigned = isSigned(type) && !isAboveRange;
    return true;
}

bool GeneralPrelookup::subtractFirstPoint(OperandCasts& aCasts, fxpBlockProperties* aBlock,
                                          Difference& aDifference) const
{
    if (fHasSameTypes || fRequest.subtractionType == nullptr) {
        fhpFsoSubtract(nullptr, &aDifference.value, &aDifference.type, fInput, &fInType, fBreakpoints.first);
        return true;
    }
    const SilencedReport silenced(aBlock, FXP_OVERFLOW_WRAP);
    return subtract(aCasts, aBlock, FXP_ROUND_FLOOR, fBreakpoints.first, aDifference);
}

GeneralPrelookup::Difference GeneralPrelookup::widthOf(std::uint64_t aIndex) const
{
    Difference width;
    fhpFsoSubtract(nullptr, &width.value, &width.type, fBreakpoints[aIndex + 1], &fBreakpoints.type(),
                   fBreakpoints[aIndex]);
    return width;
}

// The fraction

void GeneralPrelookup::setFractionToOne() { fhpFatSetOne(fRequest.fractionType, &fFraction); }

/// Evaluates `aFormula(Point{}, Calc{})` in the precisions that the types ask for, a half counting as a single. With
/// single breakpoints, the terms that contain only breakpoints are computed in single. If the input is single too,
/// everything is.
template <class Formula> void GeneralPrelookup::setAllFloatingFraction(Formula const& aFormula)
{
    double value = isDoubleOrScaledDouble(*fRequest.breakpointArray.loggingDataType) ? aFormula(double{}, double{})
                   : isDoubleOrScaledDouble(fInType)                                 ? aFormula(float{}, double{})
                                                                                     : aFormula(float{}, float{});
    if (!isDoubleOrScaledDouble(*fRequest.fractionType)) value = float(value);
    fFraction = quantizeToFat(*fRequest.fractionType, value, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE).value;
}

void GeneralPrelookup::extrapolateFraction(std::uint64_t aIndex)
{
    setAllFloatingFraction([&]<class Point, class Calc>(Point, Calc) {
        return fractionBetween<Point, Calc>(realInput(), fBreakpoints.real(aIndex), fBreakpoints.real(aIndex + 1));
    });
}

bool GeneralPrelookup::computeFraction(std::uint64_t aIndex)
{
    // The fraction is still 0. The two numbers can have different rounding errors, which would make it negative.
    if (fBreakpoints.mixesFloating && fBreakpoints.compare(fInput, aIndex) == 0)
        return !holdsError(fRequest.fractionBlock);
    if (fRequest.subtractionType == nullptr) return computeFractionInOwnType(aIndex);
    if (fRequest.search != kSearchEven) return computeFractionInSubtractionType(aIndex);
    if (!fRequest.isAllFloating()) return computeEvenFraction(aIndex);

    setAllFloatingFraction([&]<class Point, class Calc>(Point, Calc) {
        return fractionOfSpacing<Point, Calc>(realInput(), fhpConvertFat2RwvDbl(&fBreakpoints.first, &fBreakpointType),
                                              fhpConvertFat2RwvDbl(&fBreakpoints.spacing, &fBreakpoints.spacingType),
                                              aIndex);
    });
    return !holdsError(fRequest.fractionBlock);
}

bool GeneralPrelookup::computeFractionInOwnType(std::uint64_t aIndex)
{
    // The index type takes part in the choice of the arithmetic, and the fraction type does not.
    const std::initializer_list<fxpDataTypeProp> types = {fRequest.indexType, fInType,
                                                          *fRequest.breakpointArray.loggingDataType};
    if (std::ranges::any_of(types, isFloating))
        return computeFloatingFraction(aIndex, std::ranges::none_of(types, isDoubleOrScaledDouble));

    if (!passesCheck(fRequest.fractionBlock, "fhpCalculateFraction_inputandxdatahavesamedatatype", !fHasSameTypes))
        return false;
    Difference distance;
    fhpFsoSubtract(nullptr, &distance.value, &distance.type, fInput, &fInType, fBreakpoints[aIndex]);
    return divideIntoFraction(distance, widthOf(aIndex));
}

bool GeneralPrelookup::computeFractionInSubtractionType(std::uint64_t aIndex)
{
    fxpDataTypeProp const& type = *fRequest.subtractionType;
    if (isFloating(type) &&
        ((fHasSameTypes && fitsSingle(*fRequest.fractionType)) || isDoubleOrScaledDouble(fBreakpointType)))
        return computeFloatingFraction(aIndex, fitsSingle(type) && fitsSingle(fBreakpointType));

    Difference distance;
    return subtract(fFractionCasts, nullptr, fRequest.choices.rounding, fBreakpoints[aIndex], distance) &&
           divideInsideInterval(distance, widthOf(aIndex), aIndex);
}

/// (u - first - index * spacing) / spacing
bool GeneralPrelookup::computeEvenFraction(std::uint64_t aIndex)
{
    fxpBlockProperties* const block = fRequest.fractionBlock;
    Difference rest;
    if (!subtractFirstPoint(fFractionCasts, block, rest)) return false;

    const bool sign = isSigned(rest.type);
    std::optional<SumPlan>& minus = fRemainder[sign];
    fxpScalarOversized offset = fBreakpoints.offset(aIndex);
    return cast(fOffsetCast[sign], block, offset, rest.type, fBreakpoints.offsetType, fRequest.choices.rounding,
                FXP_OVERFLOW_WRAP) &&
           goesOn(block,
                  minus ? nullptr
                        : minus.emplace().prepare(block, rest.type, rest.type, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)) &&
           goesOn(block, minus->subtract(rest.value, offset)) &&
           divideInsideInterval(rest, {fBreakpoints.spacing, fBreakpoints.spacingType}, aIndex);
}

bool GeneralPrelookup::computeFloatingFraction(std::uint64_t aIndex, bool aIsSingle)
{
    const auto inPrecision = aIsSingle ? fractionBetween<float, float> : fractionBetween<double, double>;
    const double value = inPrecision(realInput(), fBreakpoints.real(aIndex), fBreakpoints.real(aIndex + 1));
    return goesOn(fRequest.fractionBlock, storeRealWorldValue(fRequest.fractionBlock, fFraction, *fRequest.fractionType,
                                                              value, fRequest.choices.rounding, FXP_OVERFLOW_SATURATE));
}

/// An input lies on the breakpoint of its index, or between it and the next one. Between different slopes the casts
/// round their constants, which can move the input off the breakpoint or out of the interval. Below the breakpoint, an
/// unsigned difference wraps and lies far above the expected one.
bool GeneralPrelookup::divideInsideInterval(Difference aDistance, Difference const& aWidth, std::uint64_t aIndex)
{
    if (fBreakpoints.castsRoundScaling()) {
        const double distance = fhpConvertFat2RwvDbl(&aDistance.value, &aDistance.type);
        const double expected = realInput() - fBreakpoints.real(aIndex);
        const double halfRange = std::ldexp(totalSlope(aDistance.type), aDistance.type.wordLength - 1);
        if (distance < 0.0 || distance - expected > halfRange || fBreakpoints.compare(fInput, aIndex) == 0) {
            aDistance.value = {};
        } else if (distance > fhpConvertFat2RwvDbl(&aWidth.value, &aWidth.type)) {
            setFractionToOne();
            return true;
        }
    }
    return divideIntoFraction(aDistance, aWidth);
}

bool GeneralPrelookup::divideIntoFraction(Difference aDividend, Difference aDivisor)
{
    // A common slope adjustment cancels, and would only add rounding errors to a floating quotient.
    if (fRequest.subtractionType != nullptr && isFloating(*fRequest.fractionType) && !isFloating(aDividend.type) &&
        !isFloating(aDivisor.type) && aDividend.type.slopeAdjustmentFactor == aDivisor.type.slopeAdjustmentFactor)
        aDividend.type.slopeAdjustmentFactor = aDivisor.type.slopeAdjustmentFactor = 1.0;
    fxpBlockProperties* const block = fRequest.fractionBlock;
    return goesOn(block, fFractionQuotient[isSigned(aDividend.type)].apply(
                             block, fFraction, *fRequest.fractionType, aDividend.value, aDividend.type, aDivisor.value,
                             aDivisor.type, fRequest.choices.rounding, FXP_OVERFLOW_SATURATE));
}

} // namespace lookup
