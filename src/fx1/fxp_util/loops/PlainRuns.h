#pragma once

#include "fx1/fxp_util/scalar/CastPlan.h"

#include <cstddef>
#include <cstring>
#include <type_traits>

/// Conversions at the speed of a loop that is written for their two types.
///
/// A larger input never gives a smaller result, so the inputs that convert without a wrap or a saturation are one
/// interval. It is found once. Runs of elements inside it are converted together; the few others take the road on which
/// clients hear of them.
class PlainRuns {
public:
    /// How many elements are best converted at a time: they and their results stay close to the processor.
    static constexpr std::size_t kBlock = 1024;

    PlainRuns() = default;
    /// False when there is no loop for the plan: then `CastPlan::apply` does it alone.
    explicit PlainRuns(CastPlan const& aPlan);
    explicit operator bool() const { return fConvert.fCall != nullptr; }

    std::size_t inSize() const { return fInSize; }
    std::size_t outSize() const { return fOutSize; }

    /// Converts elements that don't overlap their outputs. One outside the interval goes to `aElement(index)` when all
    /// before it are written; false ends the conversion.
    template <class Element>
    bool convert(char const* aIn, char* aOut, std::size_t aCount, Element const& aElement) const
    {
        for (std::size_t index = 0; index < aCount; ++index) {
            char const* const in = aIn + index * fInSize;
            const std::size_t run = fCountPlain(in, aCount - index);
            fConvert(in, aOut + index * fOutSize, run);
            index += run;
            if (index < aCount && !aElement(index)) return false;
        }
        return true;
    }

private:
    /// A function object that is plain data. There are hundreds, and `std::function` would double the code of each.
    template <class Result, class... Arguments> struct Loop {
        Loop() = default;
        template <class Function>
        Loop(Function const& aFunction)
            : fCall([](char const* aData, Arguments... aArguments) {
                  return (*reinterpret_cast<Function const*>(aData))(aArguments...);
              })
        {
            static_assert(std::is_trivially_copyable_v<Function> && sizeof aFunction <= sizeof fData);
            std::memcpy(fData, &aFunction, sizeof aFunction);
        }
        Result operator()(Arguments... aArguments) const { return fCall(fData, aArguments...); }

        Result (*fCall)(char const*, Arguments...) = nullptr;
        alignas(16) char fData[96];
    };

    void planTruth(CastPlan const& aPlan);
    void planIntegers(CastPlan const& aPlan);
    /// In the precision of the cast: double or float.
    template <class Calc> void planFloating(CastPlan const& aPlan);

    std::size_t fInSize = 0, fOutSize = 0;
    /// How many elements from the first one on lie inside the interval.
    Loop<std::size_t, void const*, std::size_t> fCountPlain = [](void const*, std::size_t aCount) { return aCount; };
    Loop<void, void const*, void*, std::size_t> fConvert;
};
