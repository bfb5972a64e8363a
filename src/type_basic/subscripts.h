#pragma once

#include <cstdint>
#include <vector>

/// Conversions between an element's linear index and its subscripts.

/// The product of the dimensions: 1 if there are none.
std::uint64_t getElementCountFromDims(std::vector<std::uint64_t> const& aDims);

/// Column-major order: the first dimension varies fastest.
std::vector<std::uint64_t> getStridesFromDims(std::vector<std::uint64_t> const& aDims);

/// Returns subscripts that count from 1, as in the host language. An array without elements gives 1, 1, ...
std::vector<std::uint64_t> getSubscriptsFromLinearIndex(std::vector<std::uint64_t> const& aDims, std::uint64_t aIndex);

/// Takes subscripts that count from 0, unlike those of `getSubscriptsFromLinearIndex`.
std::uint64_t getLinearIndexFromSubscripts(std::vector<std::uint64_t> const& aDims,
                                           std::vector<std::uint64_t> const& aSubscripts);
