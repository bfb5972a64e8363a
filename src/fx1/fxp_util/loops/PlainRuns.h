#pragma once

#include "fx1/fxp_util/scalar/CastPlan.h"

#include <ktvarnex/type_basic/dataType.h>

#include <cstddef>

/// Conversions at the speed of a loop that is written for their two types.
///
/// A larger input never gives a smaller result, so the inputs that convert without a wrap or a saturation are one
/// interval. It is found once. Runs of elements inside it are converted together; the caller converts the few others
/// and reports their overflows. The object is plain data and doesn't refer to its plan.
class PlainRuns {
public:
    /// How many elements are best converted at a time: they and their results stay in the processor's first cache.
    static constexpr std::size_t kBlock = 1024;

    PlainRuns() = default;
    /// The object converts to false when there is no loop for the plan; use `CastPlan::apply` then.
    explicit PlainRuns(CastPlan const& aPlan) : PlainRuns(aPlan, aPlan.fOutType) {}
    /// The cast into a fixed-point type without its last step: the results are rounded, but not yet wrapped or
    /// saturated. They come in the type `kUnfitted`.
    static PlainRuns unfitted(CastPlan const& aPlan) { return {aPlan, kUnfitted}; }
    static constexpr fxpDataTypeProp kUnfitted = makeFixedPoint(true, 51);

    explicit operator bool() const { return fConvert.call != nullptr; }

    std::size_t inSize() const { return fInSize; }
    std::size_t outSize() const { return fOutSize; }

    /// Converts the elements before the first one outside the interval, and returns how many these are. They must not
    /// overlap their outputs.
    std::size_t convertLeading(char const* aIn, char* aOut, std::size_t aCount) const
    {
        const std::size_t run = fCountPlain.call == nullptr ? aCount : fCountPlain(aIn, aCount);
        fConvert(aIn, aOut, run);
        return run;
    }

    /// Converts elements that don't overlap their outputs. One outside the interval goes to `aElement(index)` when all
    /// before it are written; false ends the conversion.
    template <class Element>
    bool convert(char const* aIn, char* aOut, std::size_t aCount, Element const& aElement) const
    {
        for (std::size_t index = 0; index < aCount; ++index) {
            index += convertLeading(aIn + index * fInSize, aOut + index * fOutSize, aCount - index);
            if (index < aCount && !aElement(index)) return false;
        }
        return true;
    }

    /// A function object of up to `kSize` bytes that is plain data. There are hundreds of loops, and `std::function`
    /// would double the code of each.
    template <std::size_t kSize, class Result, class... Arguments> struct Loop {
        Result operator()(Arguments... aArguments) const { return call(data, aArguments...); }

        Result (*call)(char const*, Arguments...) = nullptr;
        alignas(16) char data[kSize];
    };

private:
    /// The loops follow the plan, but take the output's range and container from `aOutType`.
    PlainRuns(CastPlan const& aPlan, fxpDataTypeProp const& aOutType);
    void planTruth(CastPlan const& aPlan);
    void planIntegers(CastPlan const& aPlan, fxpDataTypeProp const& aOutType);
    /// In the precision of the cast: double or float.
    template <class Calc> void planFloating(CastPlan const& aPlan, fxpDataTypeProp const& aOutType);

    std::size_t fInSize = 0, fOutSize = 0;
    /// Returns how many leading elements lie inside the interval. Empty when all inputs do.
    Loop<48, std::size_t, void const*, std::size_t> fCountPlain;
    Loop<96, void, void const*, void*, std::size_t> fConvert;
};
