#pragma once

#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <cstdint>
#include <vector>

/// A column of real elements, all zero at first, with its type and its descriptor.
template <class Value> struct BenchArray {
    /// The descriptor counts `aCallCount` of the `aCount` elements.
    BenchArray(fxpDataTypeProp const& aType, std::uint64_t aCount, std::uint64_t aCallCount)
        : type(aType), values(aCount)
    {
        fxpArrayProp_Set_Scalar(&array, false, &type, &type);
        array.numElements = array.numRows = array.width = aCallCount;
    }
    BenchArray(BenchArray const&) = delete;
    Value* data() { return values.data(); }
    Value* at(std::uint64_t aIndex) { return values.data() + aIndex; }

    const fxpDataTypeProp type;
    std::vector<Value> values;
    fxpArrayProp_tag array;
};
