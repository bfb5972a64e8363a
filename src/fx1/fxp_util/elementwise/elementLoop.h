#pragma once

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/elementwise/Operand.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>

/// The frame of the element-wise operations: their checks, and the loop over their elements.
///
/// An operation is written twice. Its element road computes one element of any type on fat values, and reports and logs
/// it. Its plain loop computes a run of elements in machine types (plainLoops.h), and stops before an element that
/// would raise a report. Bits, reports and log never depend on the road.

/// The outcome of checks: empty when the operation goes on, otherwise the value that it has to return.
using Stop = std::optional<tssvDiagnosticImpl*>;

/// An operation stops after a report if the client returned a diagnostic or holds an error.
inline Stop stopAfterReport(fxpBlockProperties const* aBlock, tssvDiagnosticImpl* aDiagnostic)
{
    if (aDiagnostic == nullptr && !holdsError(aBlock)) return {};
    return aDiagnostic;
}

/// Reports the failed checks. If none has failed the operation goes on, even if the block already holds an error.
inline Stop stopAtChecks(fxpBlockProperties* aBlock, char const* aOperation, std::initializer_list<ArrayCheck> aChecks)
{
    if (std::ranges::none_of(aChecks, &ArrayCheck::hasFailed)) return {};
    return stopAfterReport(aBlock, reportFailedChecks(aBlock, aOperation, aChecks));
}

// The checks that many of these operations share.

inline ArrayCheck checkBothReal(fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    return {aOut.isComplex != 0 || aIn.isComplex != 0, "_inputandoutputarenotallowedbecomplex"};
}
inline ArrayCheck checkScalar(fxpArrayProp_tag const& aOut) { return {aOut.numElements != 1, "_outputbescalar"}; }

/// Where a client lets a complex array pass for a real one, it counts as a real array of its element size.
inline fxpArrayProp_tag asReal(fxpArrayProp_tag aArray)
{
    aArray.isComplex = 0;
    return aArray;
}

/// Whether a call is what a simulation makes at each time step: one element in each array, real inputs that have the
/// operation's type already, no log and no held error. The operation may then try its plain loop on the caller's memory
/// at once, which halves the time of the call.
template <class... Arrays>
bool isSingleStep(fxpBlockProperties const* aBlock, fxpArrayProp_tag const& aOut, fxpDataTypeProp const& aType,
                  Arrays const&... aInputs)
{
    const auto suits = [&](fxpArrayProp_tag const& aIn) {
        return aIn.numElements == 1 && (aIn.isComplex | aIn.isDiscontiguous) == 0 && sameType(*aIn.dataType, aType);
    };
    return aOut.numElements == 1 && (suits(aInputs) && ...) && !holdsError(aBlock) && !logsValues(aBlock);
}

/// Logs elements that lie in containers of the output's type, and returns their count. `canLogWritten` must hold.
inline std::size_t logRun(fxpBlockProperties* aBlock, char const* aElements, fxpArrayProp_tag const& aOutArray,
                          std::size_t aCount)
{
    logWritten(aBlock, aElements, aOutArray, aCount * partsPerElement(aOutArray));
    return aCount;
}

/// Goes through the indices below `aCount` in order. Returns false when the element road has stopped the operation.
///
/// `aElement(index)` is the element road and returns whether to go on. `aPlainLoop(index, count)` finds the inputs at
/// their `run()`, computes as many leading elements as it can, and returns that number. It is only called with
/// `aIsPlain`, for which all inputs must have their runs prepared, and never while the block holds an error.
template <class PlainLoop, class Element>
bool walkElements(fxpBlockProperties const* aBlock, std::uint64_t aCount, std::initializer_list<Operand*> aInputs,
                  bool aIsPlain, PlainLoop const& aPlainLoop, Element const& aElement)
{
    // A repeated input is cast, reported and logged once: by the element road, with the first element.
    const bool anyIsRepeated = std::ranges::any_of(aInputs, [](Operand* aIn) { return aIn->isRepeated(); });
    std::uint64_t elementEnd = !aIsPlain ? aCount : anyIsRepeated ? 1 : 0; // up to here the element road is taken
    // Where overflows are dense, attempts at a run cost more than they save. So the number of elements between two
    // attempts doubles.
    constexpr std::size_t kWorthwhileRun = 8, kLongestPause = 256;
    std::size_t pause = 1;
    for (std::uint64_t index = 0; index < aCount;) {
        if (index >= elementEnd && !holdsError(aBlock)) {
            std::size_t run = aCount - index;
            for (Operand* const input : aInputs) run = input->openRun(index, run);
            if (run != 0) run = aPlainLoop(index, run);
            index += run;
            if (run >= kWorthwhileRun) pause = 1;
            if (run != 0) continue;
            elementEnd = index + pause;
            pause = std::min(2 * pause, kLongestPause);
        }
        if (!aElement(index++)) return false;
    }
    return true;
}
