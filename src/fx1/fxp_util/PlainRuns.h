#pragma once

#include "fx1/fxp_util/CastPlan.h"
#include "type_basic/fxpScalarOversized.h"

#include <cstddef>

/// Conversions at the speed of a loop that is written for their two types.
///
/// A larger input never gives a smaller result, so the inputs that convert without a wrap or a saturation are one
/// interval. It is found once. Blocks that lie inside it are converted as a whole; the few other elements take the road
/// on which clients hear of them.
class PlainRuns {
public:
    /// How many elements are looked at together.
    static constexpr std::size_t kBlock = 1024;

    PlainRuns() = default;
    /// False when there is no loop for the plan: then `CastPlan::apply` does it alone.
    explicit PlainRuns(CastPlan const& aPlan);
    explicit operator bool() const { return fConvert != nullptr; }

    std::size_t inSize() const { return fInSize; }
    std::size_t outSize() const { return fOutSize; }

    /// Converts a block that doesn't overlap its output. An element outside the interval goes to `aElement(index)` when
    /// all before it are written; false ends the conversion.
    template <class Element>
    bool convert(char const* aIn, char* aOut, std::size_t aCount, Element const& aElement) const
    {
        if (fAreAllPlain(aIn, aCount, fMap)) {
            fConvert(aIn, aOut, aCount, fMap);
            return true;
        }
        for (std::size_t index = 0; index < aCount; ++index) {
            const std::size_t run = fCountPlain(aIn + index * fInSize, aCount - index, fMap);
            fConvert(aIn + index * fInSize, aOut + index * fOutSize, run, fMap);
            index += run;
            if (index < aCount && !aElement(index)) return false;
        }
        return true;
    }

    /// What rounding still asks of a number before its lowest bits are dropped.
    enum class Tie { none, sign, odd, any };

    /// What the loops know of the two types.
    struct Map {
        /// The inputs inside the interval.
        Int128 least = 0, greatest = -1;

        // Between integers: (p + add + (p < 0 ? addNegative : 0) + (lowest kept bit of p & addOdd)) >> drop with
        // p = x * factor + bias.
        Int128 factor = 1, bias = 0, add = 0, addNegative = 0, addOdd = 0;
        int drop = 0;

        // With a floating side: y = x * slope + offset, or (x + offset) / slope. An integer grows or falls when the
        // fraction of y reaches `up` or `down`.
        double slope = 1.0, offset = 0.0;
        bool divides = false;
        double leastResult = 0.0, greatestResult = 0.0, up = 0.0, down = 0.0;
    };

private:
    void planCopy();
    void planTruth(CastPlan const& aPlan);
    void planIntegers(CastPlan const& aPlan);
    void planFloating(CastPlan const& aPlan);
    /// Only what lies inside the interval is plain.
    void useRange(fxpDataTypeProp const& aInType);

    Map fMap;
    bool (*fAreAllPlain)(void const*, std::size_t, Map const&) = nullptr;
    std::size_t (*fCountPlain)(void const*, std::size_t, Map const&) = nullptr;
    void (*fConvert)(void const*, void*, std::size_t, Map const&) = nullptr;
    std::size_t fInSize = 0, fOutSize = 0;
};
