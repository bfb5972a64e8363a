/*
 * Converts between linear indices and subscripts through column-major strides, which both
 * directions work out anew from the dimensions.
 */
#include "type_basic/subscripts.h"

#include <functional>
#include <numeric>

std::uint64_t getElementCountFromDims(std::vector<std::uint64_t> const& aDims)
{
    return std::accumulate(aDims.begin(), aDims.end(), std::uint64_t{1}, std::multiplies{});
}

std::vector<std::uint64_t> getStridesFromDims(std::vector<std::uint64_t> const& aDims)
{
    std::vector<std::uint64_t> strides(aDims.size());
    // The scan leaves out the last dimension: 3, 4, 5 gives strides 1, 3, 12.
    std::exclusive_scan(aDims.begin(), aDims.end(), strides.begin(), std::uint64_t{1}, std::multiplies{});
    return strides;
}

std::vector<std::uint64_t> getSubscriptsFromLinearIndex(std::vector<std::uint64_t> const& aDims, std::uint64_t aIndex)
{
    std::vector<std::uint64_t> const strides = getStridesFromDims(aDims);
    std::vector<std::uint64_t> subscripts(aDims.size(), 1);
    // Goes from the largest stride down. For dimensions 3 and 4, index 7 gives 7 / 3 = 2 with
    // remainder 1, so the subscripts are 2, 3.
    for (std::size_t k = aDims.size(); k-- > 0;) {
        // A dimension of 0 makes all later strides 0; dividing by them would be undefined.
        if (strides[k] == 0) continue;
        subscripts[k] += aIndex / strides[k];
        aIndex %= strides[k];
    }
    return subscripts;
}

std::uint64_t getLinearIndexFromSubscripts(std::vector<std::uint64_t> const& aDims,
                                           std::vector<std::uint64_t> const& aSubscripts)
{
    std::vector<std::uint64_t> const strides = getStridesFromDims(aDims);
    return std::inner_product(strides.begin(), strides.end(), aSubscripts.begin(), std::uint64_t{0});
}
