#pragma once

#include "fx1/fxp_util/lookup/PlainBreakpoints.h"
#include "fx1/fxp_util/lookup/prelookupRequest.h"
#include "fx1/fxp_util/lookup/unlimitedSteps.h"

#include <cmath>
#include <cstdlib>
#include <limits>

namespace lookup {

/// The arithmetic of a prelookup in machine numbers, with the steps and the results of `GeneralPrelookup`. Inputs and
/// breakpoints are held as doubles, in which the differences of words are exact.
///
/// It never talks to the client. A step returns false for an element that might raise an event, and the element road
/// then takes that element.
class PlainPrelookup {
public:
    static bool suits(PrelookupRequest const& aRequest)
    {
        fxpDataTypeProp const &in = aRequest.inType(), &points = aRequest.breakpointType(), &index = aRequest.indexType;
        const auto isSame = [](fxpDataTypeProp const* aType, fxpDataTypeProp const& aOther) {
            return aType == nullptr || aType == &aOther || sameType(*aType, aOther);
        };
        if (!PlainFormat::suits(in) || !PlainFormat::suits(points) || !PlainFormat::isWord(index) ||
            index.fixedExponent != 0 || (aRequest.fractionType && !PlainFormat::suits(*aRequest.fractionType)) ||
            !isSame(aRequest.in.array.loggingDataType, in) || !isSame(aRequest.previousType, index) ||
            !isSame(aRequest.breakpointArray.loggingDataType, points) || aRequest.search > kSearchBinary ||
            (aRequest.search == kSearchEven && aRequest.last >= kMostEvenPoints))
            return false;

        fxpDataTypeProp const* const subtraction = aRequest.subtractionType;
        if (subtraction == nullptr) return isSame(&in, points) && (isDoubleMode(in) || suitsWords(aRequest));
        if (isFixedPoint(in) && isFixedPoint(points)) return subtractsExactly(aRequest) && suitsWords(aRequest);
        // A double that is scaled down to the grid of the breakpoints may underflow.
        return isDoubleMode(*subtraction) && PlainFormat::suits(*subtraction) && points.fixedExponent <= 0;
    }

    explicit PlainPrelookup(PrelookupRequest const& aRequest)
        : fRequest(aRequest), fIn(aRequest.inType()), fIndex(aRequest.indexType),
          fFractionFormat(aRequest.fractionType != nullptr ? *aRequest.fractionType : kDoubleType),
          fPoints(aRequest.breakpoints, aRequest.last, aRequest.breakpointType()),
          fAreWords(!fIn.isDouble() && !fPoints.format.isDouble()), fFirst(fPoints[0])
    {
        if (fAreWords) {
            fPerFinerUnit = std::max(fIn.perUnit, fPoints.format.perUnit);
            fRounding = divisionRounding(aRequest.fractionBlock, aRequest.choices.rounding);
            fIsQuotientShort = quotientBits(aRequest) <= 63;
        }
        if (aRequest.search == kSearchEven)
            readSpacing();
        else
            fEnd = fPoints[aRequest.last];
    }

    void read(PrelookupElement const& aElement)
    {
        fInput = fIn.real(inputAddress(fRequest.in, aElement.number));
        fFraction = 0.0;
        fStoredFraction = 0;
    }
    bool locate(PrelookupElement const& aElement, Position& aPosition, std::uint64_t& aIndex)
    {
        aPosition = Position::belowFirst;
        if (fInput < fFirst) return true;
        if (fRequest.search == kSearchEven) return locateEvenly(aPosition, aIndex);
        if (!(fInput < fEnd) || fRequest.last == 0) return locateAtEnd(aPosition);

        aPosition = Position::inside;
        const bool isLinear = fRequest.search == kSearchLinear;
        if (aElement.previous == nullptr) {
            aIndex = isLinear ? fPoints.searchFrom(fRequest.last / 2, fInput, true)
                              : fPoints.searchElement(fInput, fRequest.in, fIn, aElement.number);
            return true;
        }
        const std::int64_t previous = fIndex.stored(aElement.previous);
        aIndex = fPoints.searchFrom(std::min(std::uint64_t(previous), fRequest.last - 1), fInput, isLinear);
        return previous >= 0;
    }
    std::uint64_t findEqual() const
    {
        std::uint64_t index = 0;
        while (index <= fRequest.last && fPoints[index] != fInput) ++index;
        return index;
    }
    bool isAbove(std::uint64_t aIndex) const { return fInput > point(aIndex); }
    bool isNearerToNext(std::uint64_t aIndex) const
    {
        if (fRequest.roundsToEvenPoints()) return evenPoint(aIndex + 1) - fInput <= fInput - evenPoint(aIndex);
        return fPoints[aIndex + 1] - fInput <= fInput - fPoints[aIndex];
    }

    bool computeFraction(std::uint64_t aIndex)
    {
        if (fRequest.search != kSearchEven || fRequest.subtractionType == nullptr) {
            const double low = point(aIndex);
            return divideIntoFraction(fInput - low, point(aIndex + 1) - low);
        }
        if (!fRequest.isAllFloating()) return divideIntoFraction(fInput - fFirst - double(aIndex) * fSpacing, fSpacing);
        fFraction = fractionOfSpacing<double, double>(fInput, fFirst, fSpacing, aIndex);
        return true;
    }
    void extrapolateFraction(std::uint64_t aIndex)
    {
        fFraction = fractionBetween<double, double>(fInput, point(aIndex), point(aIndex + 1));
    }
    void setFractionToOne() { setFraction(1.0, FXP_ROUND_NEAR); }

    bool write(PrelookupElement const& aElement, std::uint64_t aIndex) const
    {
        const std::int64_t index = std::int64_t(aIndex);
        if (!fIndex.holds(index)) return false;
        fIndex.writeStored(aElement.index, index);
        if (aElement.fraction != nullptr)
            fFractionFormat.isDouble() ? writeUnaligned(aElement.fraction, fFraction)
                                       : fFractionFormat.writeStored(aElement.fraction, fStoredFraction);
        if (aElement.previous != nullptr) fIndex.writeStored(aElement.previous, index);
        return true;
    }

private:
    /// With fewer points, first + i * spacing of a 32-bit word is exact in a double.
    static constexpr std::uint64_t kMostEvenPoints = 1 << 20;

    static int finerExponent(PrelookupRequest const& aRequest)
    {
        return std::min(aRequest.inType().fixedExponent, aRequest.breakpointType().fixedExponent);
    }
    /// The bits of the longer operand when a distance within an interval is divided into the fraction type.
    static int quotientBits(PrelookupRequest const& aRequest)
    {
        fxpDataTypeProp const& points = aRequest.breakpointType();
        return points.wordLength + points.fixedExponent - finerExponent(aRequest) +
               (aRequest.fractionType != nullptr ? std::abs(aRequest.fractionType->fixedExponent) : 0);
    }
    static bool suitsWords(PrelookupRequest const& aRequest)
    {
        constexpr int kExactBits = 50; // a double's 53 bits, less one for the sign and two for carries
        return std::max(magnitudeTop(aRequest.inType()), magnitudeTop(aRequest.breakpointType())) -
                       finerExponent(aRequest) <=
                   kExactBits &&
               quotientBits(aRequest) <= 125;
    }
    /// Whether the subtraction type is fine enough for both words, and long enough for any distance between two
    /// breakpoints, which a signed one may have to read as unsigned.
    static bool subtractsExactly(PrelookupRequest const& aRequest)
    {
        fxpDataTypeProp const &type = *aRequest.subtractionType, &points = aRequest.breakpointType();
        return isFixedPoint(type) && isBinaryPoint(type) && type.wordLength <= FXP_MAX_BITS &&
               type.fixedExponent <= finerExponent(aRequest) &&
               magnitudeTop(type) >= magnitudeTop(points) + (isSigned(points) && !isSigned(type));
    }

    void readSpacing()
    {
        PlainFormat const& format = fPoints.format;
        char const* const given = static_cast<char const*>(fRequest.spacing);
        if (format.isDouble()) {
            fSpacing = given != nullptr ? format.real(given) : fPoints[1] - fFirst;
            return;
        }
        const std::int64_t stored = given != nullptr ? format.stored(given) : fPoints.stored(1) - fPoints.stored(0);
        fSpacing = double(stored & (format.range.greatest - format.range.least)) * format.unit;
        if (!fAreWords || sameType(fRequest.inType(), fRequest.breakpointType())) return;
        // The element road counts the wraps of operands that the subtraction type doesn't hold.
        fxpDataTypeProp const& type = *fRequest.subtractionType;
        fEnd = fFirst < 0.0 && !isSigned(type) ? fFirst : fxpScalbn(int(magnitudeTop(type)), 1.0);
    }
    double evenPoint(std::uint64_t aIndex) const { return fFirst + double(aIndex) * fSpacing; }
    double point(std::uint64_t aIndex) const
    {
        return fRequest.spacing != nullptr ? evenPoint(aIndex) : fPoints[aIndex];
    }
    /// A difference of words in units of the finer one.
    std::int64_t toInteger(double aDifference) const { return std::int64_t(aDifference * fPerFinerUnit); }

    bool locateAtEnd(Position& aPosition) const
    {
        PlainFormat const& format = fPoints.format;
        if (!format.isDouble() && fInput > double(format.range.greatest) * format.unit) return false;
        const bool isAtLast = format.isDouble() ? fInput == fEnd : fInput >= fEnd && fInput < fEnd + format.unit;
        aPosition = isAtLast ? Position::atLast : Position::beyondLast;
        return true;
    }
    bool locateEvenly(Position& aPosition, std::uint64_t& aIndex) const
    {
        if (!(fSpacing > 0.0) || fInput >= fEnd) return false;
        if (!fAreWords) {
            aPosition = searchEvenFloating(fInput, fFirst, fSpacing, fRequest.last, aIndex);
            return true;
        }
        const std::int64_t distance = toInteger(fInput - fFirst), spacing = toInteger(fSpacing);
        aIndex = std::uint64_t(distance / spacing);
        aPosition = aIndex < fRequest.last                               ? Position::inside
                    : aIndex == fRequest.last && distance % spacing == 0 ? Position::atLast
                                                                         : Position::beyondLast;
        return true;
    }

    bool divideIntoFraction(double aDistance, double aWidth)
    {
        if (!fAreWords) return setFraction(aDistance / aWidth, castRounding(fRequest.choices.rounding));
        // The input can lie outside its interval if an even search has run on unevenly spaced breakpoints.
        if (aDistance < 0.0 || aDistance >= aWidth) return false;
        if (fFractionFormat.isDouble()) return setFraction(aDistance / aWidth, fRounding);

        const std::int64_t distance = toInteger(aDistance), width = toInteger(aWidth), up = -fFractionFormat.exponent;
        const Int128 stored = fIsQuotientShort ? scaledQuotient(distance, width, up, fRounding)
                                               : scaledQuotient<Int128>(distance, width, up, fRounding);
        fStoredFraction = std::int64_t(stored);
        return stored <= fFractionFormat.range.greatest;
    }
    /// False when the fraction saturates.
    bool setFraction(double aValue, fxpModeRounding aRounding)
    {
        fFraction = aValue;
        if (fFractionFormat.isDouble()) return true;
        const auto [stored, event] = mpr::castDouble(aValue, *fRequest.fractionType, aRounding, FXP_OVERFLOW_SATURATE);
        fStoredFraction = std::int64_t(stored);
        return event == mpr::Event::none;
    }

    PrelookupRequest const& fRequest;
    const PlainFormat fIn, fIndex, fFractionFormat;
    PlainBreakpoints fPoints;
    const bool fAreWords; ///< both the input and the breakpoints
    const double fFirst;
    /// The last breakpoint; in an even search, the least input that is left to the element road.
    double fEnd = std::numeric_limits<double>::infinity();
    double fSpacing = 0.0;

    // Used only when the input and the breakpoints are words.
    double fPerFinerUnit = 1.0;
    fxpModeRounding fRounding = FXP_ROUND_FLOOR;
    bool fIsQuotientShort = true;

    // These belong to the current element.
    double fInput = 0.0, fFraction = 0.0;
    std::int64_t fStoredFraction = 0;
};

} // namespace lookup
