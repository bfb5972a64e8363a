#pragma once

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/loops/laneArithmetic.h"

#include <algorithm>

/// The frame of the operations that reduce many input elements to one, along a dimension or over the whole array.

/// The indices of the input elements that make up one output element.
class CollapseRun {
public:
    CollapseRun(fxpArrayProp_tag const& aIn, std::uint64_t aStart, std::uint64_t aSpacing, std::uint64_t aCount,
                bool aIsRowMajor = false)
        : fIn(aIn), fStart(aStart), fSpacing(aSpacing), fCount(aCount), fIsRowMajor(aIsRowMajor)
    {
    }
    std::uint64_t size() const { return fCount; }
    std::uint64_t operator[](std::uint64_t aIndex) const
    {
        if (fIn.numElements == 1) return 0; // a scalar is expanded to any size
        return fIsRowMajor ? columnMajorIndex(aIndex) : fStart + aIndex * fSpacing;
    }

private:
    /// Converts a row-major index into the column-major index of the same element.
    std::uint64_t columnMajorIndex(std::uint64_t aIndex) const
    {
        std::uint64_t index = 0, stride = fIn.numElements;
        for (int dimension = fIn.numDimensions - 1; dimension >= 0; --dimension) {
            const std::uint64_t length = fIn.dimensions[dimension];
            stride /= length;
            index += aIndex % length * stride;
            aIndex /= length;
        }
        return index;
    }

    fxpArrayProp_tag const& fIn;
    std::uint64_t fStart, fSpacing, fCount;
    bool fIsRowMajor;
};

/// The `aFastRoad` argument for an operation without a fast road.
inline constexpr auto kNoFastCollapse = [](CollapseShape const&, ElementFunction) { return FastOutcome(); };

/// Calls `aReduce(output element, run)` for each output element in order, until it returns a diagnostic or the block
/// holds an error. Dimension -1 reduces the whole input to one element, in row-major order if `aHeedsRows` and the
/// output's `isRowMajor` are set. An output that is too short is filled only to its end. `aFastRoad` is tried first.
template <class Reduce>
tssvDiagnosticImpl*
collapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray, fxpArrayProp_tag const& aIn,
         int aDimension, Reduce const& aReduce, bool aHeedsRows = true,
         FunctionRef<FastOutcome(CollapseShape const&, ElementFunction)> aFastRoad = kNoFastCollapse)
{
    const bool isWhole = aDimension < 0;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, "fxpSumPosCollapse", {{isWhole && aOutArray.width != 1, "_outputbescalar"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    std::uint64_t inner = 1, length = aIn.numElements == 1 ? aIn.width : aIn.numElements, outer = 1;
    if (!isWhole) {
        length = 1;
        for (int dimension = 0; dimension < aIn.numDimensions; ++dimension)
            (dimension < aDimension ? inner : dimension == aDimension ? length : outer) *= aIn.dimensions[dimension];
    }
    const bool isRowMajor = aHeedsRows && isWhole && aOutArray.isRowMajor != 0 && aIn.isDiscontiguous == 0;
    const auto reduceElement = [&](std::uint64_t aIndex) {
        const CollapseRun run(aIn, aIndex / inner * inner * length + aIndex % inner, inner, length, isRowMajor);
        return aReduce(outputAddress(aOut, aOutArray, aIndex), run);
    };
    if (const FastOutcome outcome = aFastRoad({inner, length, outer, isRowMajor}, reduceElement)) return *outcome;
    return forEachElement(aBlock, std::min(outer * inner, aOutArray.numElements), reduceElement);
}
