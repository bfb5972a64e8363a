#pragma once

#include "fx1/fxp_util/lookup/Breakpoints.h"
#include "fx1/fxp_util/lookup/prelookupRequest.h"
#include "fx1/fxp_util/scalar/LazyProduct.h"
#include "fx1/fxp_util/scalar/SumPlan.h"

#include <optional>

namespace lookup {

/// The arithmetic of a prelookup in any types, on fat values. It holds the input and the fraction of one element.
///
/// A diagnostic that the client returns is thrown. A step that returns false has found a held error, which ends the
/// element. Each cast and quotient is planned when the first element needs it.
class GeneralPrelookup {
public:
    explicit GeneralPrelookup(PrelookupRequest const& aRequest);

    /// Reads the input and sets the fraction to 0.
    void read(PrelookupElement const& aElement);
    /// Writes the index only for an input inside the range.
    bool locate(PrelookupElement const& aElement, Position& aPosition, std::uint64_t& aIndex);
    /// The first breakpoint that equals the input, or the last index + 1 if none does.
    std::uint64_t findEqual() const;
    bool isAbove(std::uint64_t aIndex) const;
    /// Whether breakpoint `aIndex` + 1 is at least as near to the input as breakpoint `aIndex`.
    bool isNearerToNext(std::uint64_t aIndex) const;

    bool computeFraction(std::uint64_t aIndex);
    /// The fraction in the interval that begins at `aIndex`, for an input outside it.
    void extrapolateFraction(std::uint64_t aIndex);
    void setFractionToOne();
    bool write(PrelookupElement const& aElement, std::uint64_t aIndex);

private:
    /// The input minus a breakpoint. Its type may be signed for one element and unsigned for the next.
    struct Difference {
        fxpScalarOversized value;
        fxpDataTypeProp type;
    };
    /// The casts of both operands into the subtraction type.
    struct OperandCasts {
        std::optional<CastPlan> input, breakpoint;
    };

    bool locateAmongPoints(PrelookupElement const& aElement, Position& aPosition, std::uint64_t& aIndex);
    bool castInput(fxpScalarOversized& aKey);
    bool locateAtEnd(Position& aPosition);
    void locateByComparison(Position& aPosition, std::uint64_t& aIndex) const;
    bool locateEvenly(Position& aPosition, std::uint64_t& aIndex);
    bool locateEvenlyInFixedPoint(Position& aPosition, std::uint64_t& aIndex);

    bool subtract(OperandCasts& aCasts, fxpBlockProperties* aBlock, fxpModeRounding aRounding,
                  fxpScalarOversized const& aBreakpoint, Difference& aDifference) const;
    bool subtractFirstPoint(OperandCasts& aCasts, fxpBlockProperties* aBlock, Difference& aDifference) const;

    bool computeFractionInOwnType(std::uint64_t aIndex);
    bool computeFractionInSubtractionType(std::uint64_t aIndex);
    bool computeEvenFraction(std::uint64_t aIndex);
    bool computeFloatingFraction(std::uint64_t aIndex, bool aIsSingle);
    bool divideInsideInterval(Difference aDistance, Difference const& aWidth, std::uint64_t aIndex);
    bool divideIntoFraction(Difference aDividend, Difference aDivisor);
    Difference widthOf(std::uint64_t aIndex) const;
    template <class Formula> void setAllFloatingFraction(Formula const& aFormula);
    double realInput() const;

    PrelookupRequest const& fRequest;
    fxpDataTypeProp const &fInType, &fBreakpointType;
    const bool fHasSameTypes;
    Breakpoints fBreakpoints;
    fxpScalarOversized fZero = {}, fInput = {}, fFraction = {};

    std::optional<CastPlan> fToBreakpointType, fFromPreviousType, fToIndexType, fToPreviousType;
    OperandCasts fSearchCasts, fFractionCasts;
    // One plan for an unsigned difference and one for a signed one.
    LazyQuotient fIndexQuotient[2], fIndexCeiling[2], fFractionQuotient[2];
    std::optional<CastPlan> fOffsetCast[2];
    std::optional<SumPlan> fRemainder[2];
};

} // namespace lookup
