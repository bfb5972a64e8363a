#pragma once

#include "platform/export.h"

#include <cstdint>
#include <functional>
#include <numeric>
#include <vector>

/// An array of the host language, column by column. Only arrays of doubles exist so far.
struct KTPLATFORM_API cxArray_tag {
    std::vector<std::uint64_t> dimensions; ///< two or more
    bool isComplex = false;
    std::vector<double> doubles; ///< complex: a real part, then its imaginary part
};

/// The host's column count: the product of all dimensions but the first.
inline std::uint64_t cxGetN(cxArray_tag const& aArray)
{
    return std::reduce(aArray.dimensions.begin() + 1, aArray.dimensions.end(), std::uint64_t{1}, std::multiplies{});
}
