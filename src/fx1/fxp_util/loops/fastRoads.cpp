/*
 * Decides from addresses, counts and element sizes alone whether an operation may compute many
 * elements before it writes any, without overwriting input it has yet to read.
 */
#include "fx1/fxp_util/loops/fastRoads.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cstdint>

/// Whether there are elements, their words fit a machine integer, and no gaps lie between them.
static bool isPacked(fxpArrayProp_tag const& aArray)
{
    const int length = aArray.dataType->wordLength;
    return aArray.numElements != 0 && length >= 1 && length <= FXP_MAX_BITS &&
           aArray.elementSize == fxpDataTypeProp_GetSize(aArray.dataType);
}

// The end is exclusive, so arrays that touch count as apart.
static bool endsBefore(ArrayView aFirst, ArrayView aSecond)
{
    return reinterpret_cast<std::uintptr_t>(aFirst.data) + aFirst.array.numElements * bytesPerElement(aFirst.array) <=
           reinterpret_cast<std::uintptr_t>(aSecond.data);
}

bool suitsFastRoad(ArrayView aOut, std::initializer_list<ArrayView> aInputs, Reading aReading)
{
    for (ArrayView const& in : aInputs) {
        if (!isPacked(in.array) || in.array.isDiscontiguous != 0) return false;
        const bool isInStep = aReading == Reading::inStep && in.array.numElements == aOut.array.numElements;
        if (aReading == Reading::inStep && !isInStep && in.array.numElements != 1) return false;
        // With 2-byte outputs over 4-byte inputs, output 3 covers bytes 6 and 7, which belong to
        // input 1 and have been read. Longer outputs would run ahead into unread inputs.
        const bool isInPlace =
            isInStep && in.data == aOut.data && bytesPerElement(aOut.array) <= bytesPerElement(in.array);
        if (!isInPlace && !endsBefore(aOut, in) && !endsBefore(in, aOut)) return false;
    }
    return isPacked(aOut.array);
}
