#pragma once

#include "client/clientQueries.h"
#include "client/logIntegers.h"
#include "fx1/fxp_util/loops/blockArithmetic.h"
#include "fx1/fxp_util/loops/lanes.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <tuple>

/// What the sums, products and quotients of `laneArithmetic.h` share: which calls suit them, real and complex values in
/// lanes, and sums of many terms.
namespace laneSteps {

/// What the element road logs of each output element: one value, or several steps.
enum class Logged { oneValue, steps };

/// Whether lanes produce the same log as the element road. They log step by step for many elements, so with several
/// steps the values come in another order.
inline bool logsAlike(fxpBlockProperties const* aBlock, fxpArrayProp_tag const& aOut, Logged aLogged)
{
    return !logsValues(aBlock) ||
           (canLogWritten(aBlock, aOut) && (aLogged == Logged::oneValue || !logKeepsOrder(aBlock)));
}

/// Whether a call suits lanes in all but its types. A real output with a complex input doesn't: it has failed a check.
inline bool suitsLanes(fxpBlockProperties const* aBlock, ArrayView aOut, std::initializer_list<ArrayView> aInputs,
                       Logged aLogged, Reading aReading = Reading::inStep)
{
    const bool isComplex = std::ranges::any_of(aInputs, [](ArrayView aIn) { return aIn.array.isComplex != 0; });
    return (aOut.array.isComplex != 0 || !isComplex) && suitsFastRoad(aOut, aInputs, aReading) &&
           logsAlike(aBlock, aOut.array, isComplex ? Logged::steps : aLogged);
}

inline bool fitsLanesUnbiased(fxpDataTypeProp const& aType) { return fitsLanes(aType) && aType.bias == 0.0; }

/// Stands for the number of terms where they are added to whatever the output holds.
constexpr std::uint64_t kAnyTotal = std::numeric_limits<std::uint64_t>::max();

/// Whether lanes can hold an output that receives a sum of `aTerms` values of magnitudes up to 2^aBits. A signed output
/// of 64 bits is longer than lanes allow, but serves where no sum can grow beyond them.
inline bool holdsSums(fxpDataTypeProp const& aOut, std::int64_t aBits, std::uint64_t aTerms)
{
    if (aOut.wordLength != 64) return fitsLanesUnbiased(aOut);
    return isFixedPoint(aOut) && isSigned(aOut) && aOut.bias == 0.0 &&
           std::max<std::int64_t>(aBits, 0) + int(std::bit_width(aTerms - 1)) <= kLaneBits;
}

/// The exponent of a net slope that only moves the binary point of a result. Slope adjustments lie in [1, 2), so it is
/// 0.5, 1 or 2. `ProductPlan` first stores the net slope in the output's word, which needs a value bit.
inline std::optional<int> exponentOfNetSlope(double aSlope, fxpDataTypeProp const& aOut)
{
    if (aSlope == 1.0) return 0;
    if (magnitudeBits(aOut) == 0 || (aSlope != 0.5 && aSlope != 2.0)) return {};
    return aSlope == 2.0 ? 1 : -1;
}

/// Where the elements of an array lie, in the order in which an operation takes them.
struct Elements {
    Strided real;
    std::size_t imaginaryOffset; ///< 0 for a real array

    /// The elements in the order of their indexes; a single element is repeated.
    Elements(void const* aData, fxpArrayProp_tag const& aArray)
        : real(realParts(aData, aArray)), imaginaryOffset(aArray.isComplex != 0 ? aArray.elementSize : 0)
    {
    }
    /// Returns the same elements in another order. The arguments are those of `Strided`, but count elements, not bytes.
    Elements reordered(std::uint64_t aStep, std::uint64_t aLineLength = 0, std::uint64_t aLineStep = 0) const
    {
        if (aLineLength == 1) return reordered(aLineStep);
        Elements other = *this;
        other.real = {real.data, real.type, aStep * real.step, aLineLength, aLineStep * real.step};
        return other;
    }
    Elements shifted(std::size_t aBytes) const
    {
        Elements other = *this;
        other.real.data += aBytes;
        return other;
    }
    bool isComplex() const { return imaginaryOffset != 0; }

    /// Leaves the imaginary lanes alone for a real array.
    void load(LaneBatch const& aBatch, Lane* aReal, Lane* aImaginary) const
    {
        aBatch.load(aReal, real);
        if (isComplex()) aBatch.load(aImaginary, real.shifted(imaginaryOffset));
    }
};

/// Real or complex values between the passes.
struct Values {
    alignas(64) Lanes real, imaginary;
};

/// Sets the lanes to the number 0. Both as an integer and as a double, it has no bit set.
inline void setZero(LaneBatch const& aBatch, Lane* aLanes) { std::fill_n(aLanes, aBatch.count, 0); }

/// Adds terms to the results of a batch, and logs the sums.
struct Adder {
    LaneRange const& range;
    fxpDataTypeProp const& loggingType;
    bool isComplex; ///< of the terms
    bool isSubtracted = false;

    void add(LaneBatch& aBatch, Values const& aTerms) const
    {
        aBatch.add(aBatch.real, aTerms.real, range, isSubtracted);
        aBatch.log(aBatch.real, loggingType);
        if (!isComplex) return;
        aBatch.add(aBatch.imaginary, aTerms.imaginary, range, isSubtracted);
        aBatch.log(aBatch.imaginary, loggingType);
    }
    /// Adds the results of a batch of terms, one after the other, to a single total. The first term of a new sum is not
    /// added but becomes the total, and so isn't logged again.
    void addInOrder(LaneBatch& aTerms, Lane& aReal, Lane& aImaginary, bool aStartsAnew) const
    {
        const auto addPart = [&](Lane& aTotal, Lane* aLanes) {
            const std::size_t first = aStartsAnew;
            LaneBatch added = aTerms.forTerms(0, aTerms.count - first);
            aTotal = added.addInOrder(aStartsAnew ? aLanes[0] : aTotal, aLanes + first, range, isSubtracted);
            added.log(aLanes + first, loggingType);
            aTerms.takeMarks(0, added);
        };
        addPart(aReal, aTerms.real);
        if (isComplex) addPart(aImaginary, aTerms.imaginary);
    }
};

/// An input of a sum with many terms for each output element.
struct Runs {
    Elements beginnings; ///< the first element of each run
    Elements firstRun;   ///< all elements of the first run

    /// One element of each run.
    Elements across(std::uint64_t aTerm) const { return beginnings.shifted(firstRun.real.offsetOf(aTerm)); }
    /// All elements of one run.
    Elements along(std::uint64_t aRun) const { return firstRun.shifted(beginnings.real.offsetOf(aRun)); }
};

/// Sums of `length` terms each: along a dimension, or in a dot or matrix product. Every output adds its terms in their
/// order. Only the number of its wraps or saturations matters, since it isn't written before the last one.
template <std::size_t kInputs> struct Reduction {
    std::array<Runs, kInputs> inputs;
    std::uint64_t length;
    Adder adder;
    bool startsAnew;
    bool sumsMachineIntegers = false; ///< the terms are those of the only input, and `sumLeadingBlocks` takes them

    /// Adds to the results of a batch. `aTerms(batch, real, imaginary, elements of each input)` computes terms.
    template <class Terms> void addTo(LaneBatch& aOutputs, Terms const& aTerms) const
    {
        // The lanes are either the outputs or the terms of one output, whichever fills them better.
        constexpr std::size_t kFew = 32, kWorthARun = 64;
        const bool areSideBySide = std::ranges::all_of(inputs, [](Runs const& aRuns) {
            Strided const& run = aRuns.firstRun.real;
            return run.step <= 2 * std::size_t(fxpDataTypeProp_GetSize(run.type));
        });
        if ((aOutputs.count < kFew && length > aOutputs.count) || (length >= kWorthARun && areSideBySide)) {
            for (std::size_t lane = 0; lane < aOutputs.count; ++lane) addAlong(aOutputs, lane, aTerms);
            return;
        }
        Values terms;
        for (std::uint64_t term = 0; term < length; ++term) {
            const auto compute = [&](Lane* aReal, Lane* aImaginary) {
                std::apply([&](auto const&... aIn) { aTerms(aOutputs, aReal, aImaginary, aIn.across(term)...); },
                           inputs);
            };
            if (startsAnew && term == 0) {
                compute(aOutputs.real, aOutputs.imaginary);
            } else {
                compute(terms.real, terms.imaginary);
                adder.add(aOutputs, terms);
            }
        }
    }

private:
    template <class Terms> void addAlong(LaneBatch& aOutputs, std::size_t aLane, Terms const& aTerms) const
    {
        const std::uint64_t run = aOutputs.start + aLane;
        std::uint64_t start = 0;
        if (sumsMachineIntegers) {
            const Strided in = inputs[0].along(run).real;
            if (startsAnew) aOutputs.real[aLane] = 0;
            start = sumLeadingBlocks(aOutputs.real[aLane], adder.range.greatest, in.data, *in.type, length);
        }
        for (; start < length; start += kLanes) {
            LaneBatch terms = aOutputs.forTerms(start, std::min<std::uint64_t>(length - start, kLanes));
            std::apply([&](auto const&... aIn) { aTerms(terms, terms.real, terms.imaginary, aIn.along(run)...); },
                       inputs);
            adder.addInOrder(terms, aOutputs.real[aLane], aOutputs.imaginary[aLane], startsAnew && start == 0);
            aOutputs.takeMarks(aLane, terms);
        }
    }
};

/// Runs a computation whose results are only complex if an input is. Imaginary parts that no input reaches become 0.
inline tssvDiagnosticImpl* runInStep(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray,
                                     bool aAreResultsComplex, LaneFunction aCompute, ElementFunction aElement)
{
    if (aOutArray.isComplex == 0 || aAreResultsComplex) return runLanes(aBlock, aOut, aOutArray, aCompute, aElement);
    const auto compute = [&](LaneBatch& aBatch) {
        aCompute(aBatch);
        setZero(aBatch, aBatch.imaginary);
    };
    return runLanes(aBlock, aOut, aOutArray, compute, aElement);
}

} // namespace laneSteps
