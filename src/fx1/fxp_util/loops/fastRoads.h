#pragma once

#include "client/clientQueries.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <algorithm>
#include <cstdint>
#include <initializer_list>

/// A fast road computes many elements before it writes any. It must leave the same memory, reports and log as the road
/// that goes element by element, so it is only taken where the arrays lie as described here.

/// An array with its descriptor.
struct ArrayView {
    void const* data;
    fxpArrayProp_tag const& array;
};

/// How an operation reads its inputs.
enum class Reading {
    inStep,  ///< each output element from the input elements of the same index, or from an input's only element
    anyOrder ///< as sums along a dimension and matrix products do; the operation checks the counts itself
};

/// Whether no array is empty, all words have 1 to 128 bits and lie side by side in the containers of their types, and
/// writing the output changes no input that is still to be read. When they are read in step, the inputs must also have
/// the output's count or a single element, and may then be the output itself if their elements are no shorter than the
/// output's.
///
/// Types, complexity and logging are the caller's to check. Elements need not be aligned.
bool suitsFastRoad(ArrayView aOut, std::initializer_list<ArrayView> aInputs, Reading aReading = Reading::inStep);

/// An element in a caller's buffer: it may be unaligned, and the caller may have declared it with any type.
template <class Value> struct [[gnu::packed, gnu::may_alias]] Unaligned { Value value; };

inline std::uint64_t partsPerElement(fxpArrayProp_tag const& aArray) { return aArray.isComplex != 0 ? 2 : 1; }

/// The bytes of one element, both parts of a complex one together.
inline std::uint64_t bytesPerElement(fxpArrayProp_tag const& aArray)
{
    return aArray.elementSize * partsPerElement(aArray);
}

/// Whether `logWritten` leaves the same log as the element road: the logging type must find the same bits in the
/// output.
inline bool canLogWritten(fxpBlockProperties const* aBlock, fxpArrayProp_tag const& aOutArray)
{
    fxpDataTypeProp const *const type = aOutArray.dataType, *const loggingType = aOutArray.loggingDataType;
    return type == loggingType || !logsValues(aBlock) ||
           (type->mode == loggingType->mode && type->wordLength == loggingType->wordLength);
}

/// Logs `aCount` written parts, of which a complex element has two. Call it before the client hears of a later part.
inline void logWritten(fxpBlockProperties* aBlock, char const* aParts, fxpArrayProp_tag const& aOutArray,
                       std::uint64_t aCount)
{
    if (!logsValues(aBlock)) return;
    constexpr std::uint64_t kMost = 1 << 16; // a call takes its count as an int
    for (std::uint64_t start = 0; start < aCount; start += kMost)
        fxpLogUpdateMinMaxVec(aBlock, aParts + start * aOutArray.elementSize, aOutArray.loggingDataType,
                              int(std::min(aCount - start, kMost)));
}
