#pragma once

#include "fx1/fxp_util/loops/fastRoads.h"

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// The few sums and products for which a loop in the machine's own integers is several times as fast as lanes. They
/// neither report nor log: where a result might not fit they stop, and the lanes go on from there. The caller has
/// checked the arrays with `suitsFastRoad`.

/// Whether the elements are integers as the processor knows them: real, aligned, of 8, 16 or 32 bits, and scaled by
/// nothing but a power of two.
bool holdsMachineIntegers(ArrayView aArray);

/// Whether a type holds all values of another one with the same stored integers. Both have the same slope adjustment
/// and bias. A double extends a single.
bool extends(fxpDataTypeProp const& aType, fxpDataTypeProp const& aOther);

/// Adds as many inputs as there are outputs, or subtracts them, and returns how many leading elements are done.
std::uint64_t accumulateLeadingBlocks(void* aOut, fxpArrayProp_tag const& aOutArray, ArrayView aIn, bool aIsSubtracted);

/// Adds machine integers to a total whose type extends theirs and ends at `aGreatest`. Returns how many leading
/// elements are added.
std::uint64_t sumLeadingBlocks(std::int64_t& aTotal, std::int64_t aGreatest, void const* aIn,
                               fxpDataTypeProp const& aInType, std::uint64_t aCount);

/// Multiplies words of 8 or 16 bits into the 32 bits that hold every product. False, with nothing written, for any
/// other call.
bool multiplyExactly(void* aOut, fxpArrayProp_tag const& aOutArray, ArrayView aFirst, ArrayView aSecond);

/// The product of two matrices of doubles, singles or machine integers, all of them real. Every output adds its terms
/// in their order. False, with nothing written, where there is no loop for the types or a sum might not fit.
bool multiplyMatrixBlock(void* aOut, fxpArrayProp_tag const& aOutArray, ArrayView aFirst, ArrayView aSecond);
