#pragma once

#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/lookup/FixedInterpolation.h"
#include "fx1/fxp_util/lookup/PlainBreakpoints.h"
#include "fx1/fxp_util/lookup/tableRequest.h"

/// The axis and two stages of a table lookup in machine numbers, for types that suit `PlainFormat` and a block that
/// logs no values. They give the bits and the events of those in `generalTable.h`.
namespace lookup {

/// Whether the stored integers of a word, brought to another binary point, leave room in 64 bits for a sum.
inline bool shiftsWithinLane(fxpDataTypeProp const& aTo, fxpDataTypeProp const& aFrom)
{
    return aFrom.wordLength + aFrom.fixedExponent - aTo.fixedExponent < kLaneBits;
}

/// Tells the client of the events of a plain loop.
class PlainEvents {
public:
    PlainEvents(fxpBlockProperties* aBlock, LoggedSteps& aSteps) : fBlock(aBlock), fSteps(aSteps) {}

    bool report(mpr::Event aEvent) const { return aEvent == mpr::Event::none || fSteps(reportEvent(fBlock, aEvent)); }
    /// Wraps or saturates a value into the format and reports that. Returns false if the client stops the operation.
    bool fit(std::int64_t& aValue, PlainFormat const& aFormat, fxpModeOverflow aOverflow) const
    {
        if (aFormat.holds(aValue)) return true;
        const bool wraps = aOverflow == FXP_OVERFLOW_WRAP;
        const mpr::Event event = wraps        ? mpr::Event::wrap
                                 : aValue < 0 ? mpr::Event::saturateToMin
                                              : mpr::Event::saturateToMax;
        aValue = wraps ? aFormat.range.wrap(aValue) : aFormat.range.saturate(aValue);
        return report(event);
    }

private:
    fxpBlockProperties* const fBlock;
    LoggedSteps& fSteps;
};

class PlainAxis {
public:
    static bool suits(Dimension const& aDimension, Method aMethod)
    {
        fxpDataTypeProp const &in = aDimension.inType(), &breakpoints = aDimension.breakpointType();
        return PlainFormat::suits(in) && PlainFormat::suits(breakpoints) &&
               aDimension.breakpoints.array.elementSize == PlainFormat::sizeOf(breakpoints) &&
               (aMethod != Method::nearest || isDoubleMode(in) ||
                (isFixedPoint(breakpoints) && shiftsWithinLane(in, breakpoints)));
    }
    PlainAxis(TableRequest const& aRequest, Dimension const& aDimension, LoggedSteps& aSteps)
        : fChoices(aRequest.choices), fEvents(aRequest.block, aSteps), fIn(aDimension.in), fFormat(aDimension.inType()),
          fBreakpoints(aDimension.breakpoints.data, aDimension.last(), aDimension.breakpointType()),
          fFirstPoint(fBreakpoints[0]), fLastPoint(fBreakpoints[aDimension.last()])
    {
    }
    bool prepare(TableRequest const&) const { return true; }

    void read(std::uint64_t aIndex)
    {
        char const* const element = inputAddress(fIn, aIndex);
        fIndex = aIndex;
        if (!fFormat.isDouble()) fStored = fFormat.stored(element);
        fInput = fFormat.isDouble() ? readUnaligned<double>(element) : double(fStored) * fFormat.unit;
    }
    bool isAtOrBelowFirst() const { return fInput <= fFirstPoint; }
    bool isBelowLast() const { return fInput < fLastPoint; }
    bool isAtOrBelow(std::uint64_t aIndex) const { return fInput <= fBreakpoints[aIndex]; }
    bool search(std::uint64_t& aLow)
    {
        aLow = fBreakpoints.searchElement(fInput, fIn, fFormat, fIndex);
        return true;
    }
    bool isNearerToLow(Bracket const& aBracket, bool& aIsNearer) const
    {
        if (fFormat.isDouble()) {
            aIsNearer = fInput - fBreakpoints[aBracket.low] < fBreakpoints[aBracket.high] - fInput;
            return true;
        }
        const int up = fBreakpoints.format.exponent - fFormat.exponent;
        std::int64_t low = mpr::rescale(stored(aBracket.low), up, castRounding(fChoices.rounding));
        std::int64_t high = mpr::rescale(stored(aBracket.high), up, castRounding(fChoices.rounding));
        if (!fEvents.fit(low, fFormat, fChoices.overflow) || !fEvents.fit(high, fFormat, fChoices.overflow))
            return false;
        std::int64_t toHigh = high - fStored, toLow = fStored - low;
        if (!fEvents.fit(toHigh, fFormat, FXP_OVERFLOW_SATURATE) || !fEvents.fit(toLow, fFormat, FXP_OVERFLOW_SATURATE))
            return false;
        aIsNearer = toLow < toHigh;
        return true;
    }
    /// An input that is a word is compared exactly, so its search always ends between two breakpoints that differ.
    bool hasWidth(Bracket const& aBracket) const
    {
        return !fFormat.isDouble() || fBreakpoints[aBracket.low] != fBreakpoints[aBracket.high];
    }

    double realInput(Bracket const&) const { return fInput; }
    double real(std::uint64_t aIndex) const { return fBreakpoints[aIndex]; }
    std::int64_t storedInput() const { return fStored; }
    std::int64_t stored(std::uint64_t aIndex) const { return fBreakpoints.stored(aIndex); }

private:
    const fxpOperationChoices fChoices;
    const PlainEvents fEvents;
    const ArrayView fIn;
    const PlainFormat fFormat;
    PlainBreakpoints fBreakpoints;
    const double fFirstPoint, fLastPoint;
    std::uint64_t fIndex = 0; ///< of the current input
    double fInput = 0.0;
    std::int64_t fStored = 0; ///< of an input that is a word
};

/// What the two plain stages share.
class PlainStage {
public:
    bool prepare() const { return true; }

protected:
    PlainStage(TableRequest const& aRequest, fxpDataTypeProp const& aTableType, LoggedSteps& aSteps)
        : fOutType(*aRequest.outArray.dataType), fRounding(castRounding(aRequest.choices.rounding)),
          fOverflow(aRequest.choices.overflow), fEvents(aRequest.block, aSteps), fOut(fOutType), fTable(aTableType)
    {
    }
    /// For an output that is a word.
    bool quantizeStored(std::int64_t& aOut, double aValue, fxpModeRounding aRounding) const
    {
        const auto [stored, event] = mpr::castDouble(aValue, fOutType, aRounding, fOverflow);
        aOut = std::int64_t(stored);
        return fEvents.report(event);
    }

    fxpDataTypeProp const& fOutType;
    const fxpModeRounding fRounding;
    const fxpModeOverflow fOverflow;
    const PlainEvents fEvents;
    const PlainFormat fOut, fTable;
};

/// Computes in double, and keeps real-world values. It serves a lookup in which some type is double.
class DoubleStage : public PlainStage {
public:
    using Value = double;

    /// A cast that scales a double down may underflow before it rounds, which `convert` doesn't imitate.
    static bool suits(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aTableType)
    {
        return isFixedPoint(aTableType) || aOutType.fixedExponent <= 0;
    }
    DoubleStage(TableRequest const& aRequest, fxpDataTypeProp const& aTableType, Dimension const&, bool,
                LoggedSteps& aSteps)
        : PlainStage(aRequest, aTableType, aSteps)
    {
    }

    double read(char const* aElement) const { return fTable.real(aElement); }
    double real(double aTableValue) const { return aTableValue; }
    void write(char* aElement, double aValue) const
    {
        fOut.isDouble() ? writeUnaligned(aElement, aValue)
                        : fOut.writeStored(aElement, std::int64_t(aValue * fOut.perUnit));
    }

    bool convert(double& aOut, double aTableValue) const
    {
        // The simplest rounding is floor for a word, and towards zero for a double.
        const bool floors = fRounding == FXP_ROUND_SIMPLEST && !fTable.isDouble();
        return quantize(aOut, aTableValue, floors ? FXP_ROUND_FLOOR : fRounding);
    }
    bool quantize(double& aOut, double aValue) const { return quantize(aOut, aValue, fRounding); }
    bool interpolate(double& aOut, double aY0, double aY1, PlainAxis const& aAxis, Bracket const& aBracket) const
    {
        return quantize(aOut, interpolateFloating<double>(aY0, aY1, aAxis.realInput(aBracket), aAxis.real(aBracket.low),
                                                          aAxis.real(aBracket.high)));
    }

private:
    bool quantize(double& aOut, double aValue, fxpModeRounding aRounding) const
    {
        aOut = aValue;
        if (fOut.isDouble()) return true;
        std::int64_t stored;
        const bool goesOn = quantizeStored(stored, aValue, aRounding);
        aOut = double(stored) * fOut.unit;
        return goesOn;
    }
};

/// Computes on stored integers. It serves a lookup in which all types are words.
class WordStage : public PlainStage {
public:
    using Value = std::int64_t;

    static bool suits(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aTableType)
    {
        return shiftsWithinLane(aOutType, aTableType);
    }
    WordStage(TableRequest const& aRequest, fxpDataTypeProp const& aTableType, Dimension const& aDimension, bool,
              LoggedSteps& aSteps)
        : PlainStage(aRequest, aTableType, aSteps), fFixed(aRequest.block, fOutType, aTableType, aDimension.inType(),
                                                           aDimension.breakpointType(), aRequest.choices.rounding)
    {
    }

    Value read(char const* aElement) const { return fTable.stored(aElement); }
    double real(Value aTableValue) const { return double(aTableValue) * fTable.unit; }
    void write(char* aElement, Value aValue) const { fOut.writeStored(aElement, aValue); }

    bool convert(Value& aOut, Value aTableValue) const
    {
        aOut = toOutputGrid(aTableValue);
        return fEvents.fit(aOut, fOut, fOverflow);
    }
    bool quantize(Value& aOut, double aValue) const { return quantizeStored(aOut, aValue, fRounding); }
    bool interpolate(Value& aOut, Value aY0, Value aY1, PlainAxis const& aAxis, Bracket const& aBracket) const
    {
        const Value u = aAxis.storedInput(), x0 = aAxis.stored(aBracket.low), x1 = aAxis.stored(aBracket.high);
        if (fFixed.bitsNeeded() > 63) return interpolateLong(aOut, aY0, aY1, u, x0, x1);
        aOut = toOutputGrid(aY0) + fFixed.term(aY0, aY1, u, x0, x1);
        return fEvents.fit(aOut, fOut, fOverflow);
    }

private:
    Value toOutputGrid(Value aTableValue) const
    {
        return mpr::rescale(aTableValue, fTable.exponent - fOut.exponent, fRounding);
    }
    [[gnu::noinline]] bool interpolateLong(Value& aOut, Value aY0, Value aY1, Value aU, Value aX0, Value aX1) const
    {
        const Integer term = fFixed.bitsNeeded() > 125 ? fFixed.term<Integer>(aY0, aY1, aU, aX0, aX1)
                                                       : fFixed.term<Int128>(aY0, aY1, aU, aX0, aX1);
        const auto [value, event] = mpr::fit(term + toOutputGrid(aY0), fOutType, fOverflow);
        aOut = Value(value.lowBits128());
        return fEvents.report(event);
    }

    const FixedInterpolation fFixed;
};

} // namespace lookup
