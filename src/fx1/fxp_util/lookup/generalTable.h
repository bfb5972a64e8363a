#pragma once

#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/lookup/Breakpoints.h"
#include "fx1/fxp_util/lookup/FixedInterpolation.h"
#include "fx1/fxp_util/lookup/tableRequest.h"
#include "fx1/fxp_util/scalar/SumPlan.h"

/// The axis and the stage of a table lookup in any types, on fat values. `tableRequest.h` explains the roles.
namespace lookup {

class GeneralAxis {
public:
    GeneralAxis(TableRequest const& aRequest, Dimension const& aDimension, LoggedSteps& aSteps);
    /// Must be called once, before any other member.
    bool prepare(TableRequest const& aRequest);

    void read(std::uint64_t aIndex) { fhpReformatThin2Fat(&fInput, &fInType, inputAddress(fIn, aIndex)); }
    bool isAtOrBelowFirst() const { return isAtOrBelow(0); }
    bool isBelowLast() const { return fBreakpoints.compare(fInput, fBreakpoints.last) < 0; }
    bool isAtOrBelow(std::uint64_t aIndex) const { return fBreakpoints.compare(fInput, aIndex) <= 0; }
    bool isAt(std::uint64_t aIndex) const { return fBreakpoints.compare(fInput, aIndex) == 0; }
    /// For an input strictly between the first and the last breakpoint.
    bool search(std::uint64_t& aLow) const;
    bool isNearerToLow(Bracket const& aBracket, bool& aIsNearer) const;
    bool hasWidth(Bracket const& aBracket) const;

    /// An input at a breakpoint of the bracket has the same double as that breakpoint.
    double realInput(Bracket const& aBracket) const;
    double real(std::uint64_t aIndex) const { return fBreakpoints.real(aIndex); }
    Integer storedInput() const { return storedInteger(fInput, fInType); }
    Integer stored(std::uint64_t aIndex) const { return storedInteger(fBreakpoints[aIndex], fBreakpoints.type()); }

private:
    LoggedSteps& fSteps;
    const ArrayView fIn;
    fxpDataTypeProp const& fInType;
    Breakpoints fBreakpoints;
    fxpScalarOversized fInput = {};
    std::optional<CastPlan> fToBreakpointType, fToInputType;
    SumPlan fDistance;
};

/// Logs every value that it makes.
class GeneralStage {
public:
    using Value = fxpScalarOversized;

    /// `aIsFloating`: some type of the whole lookup is floating.
    GeneralStage(TableRequest const& aRequest, fxpDataTypeProp const& aTableType, Dimension const& aDimension,
                 bool aIsFloating, LoggedSteps& aSteps);
    /// Must be called once, before any other member.
    bool prepare();

    Value read(char const* aElement) const { return readAs(aElement, fTableType, fTableType); }
    double real(Value const& aTableValue) const { return fhpConvertFat2RwvDbl(&aTableValue, &fTableType); }
    void write(char* aElement, Value const& aValue) const { fhpReformatFat2Thin(aElement, &aValue, &fOutType); }

    bool convert(Value& aOut, Value const& aTableValue) const { return fSteps(fCast.apply(aOut, aTableValue), aOut); }
    bool quantize(Value& aOut, double aValue) const;
    /// The two breakpoints of the bracket must differ.
    bool interpolate(Value& aOut, Value const& aY0, Value const& aY1, GeneralAxis const& aAxis,
                     Bracket const& aBracket) const;

private:
    TableRequest const& fRequest;
    LoggedSteps& fSteps;
    fxpDataTypeProp const &fOutType, &fTableType;
    CastPlan fCast;
    const bool fIsFloating, fIsSingle;
    std::optional<FixedInterpolation> fFixed; ///< none if the step computes in double or single
};

} // namespace lookup
