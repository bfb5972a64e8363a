#pragma once

#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstddef>
#include <cstdint>

/// Sums and products of many elements at the speed of a loop that is written for their types. They are for values of
/// which no client has to hear: where a result might not fit, the functions write nothing and answer false, and the
/// elements take the road on which each is looked at.

constexpr std::size_t kArithmeticBlock = 1024; ///< as many elements as the functions for blocks take at most

/// Whether the elements are integers as the processor knows them: real, side by side, of 8, 16 or 32 bits, and scaled
/// by nothing but a power of two.
bool holdsMachineIntegers(void const* aData, fxpArrayProp_tag const& aArray);

/// Whether a type of machine integers holds all values of another one, with the same stored integers.
bool extends(fxpDataTypeProp const& aType, fxpDataTypeProp const& aOther);

/// Adds inputs to outputs, or subtracts them. The output's type extends the input's.
bool accumulateBlock(void* aOut, fxpDataTypeProp const& aOutType, void const* aIn, fxpDataTypeProp const& aInType,
                     std::size_t aCount, bool aIsSubtracted);

/// Adds inputs to one value, of a type that extends theirs.
bool sumBlock(fxpScalarOversized& aTotal, fxpDataTypeProp const& aTotalType, void const* aIn,
              fxpDataTypeProp const& aInType, std::size_t aCount);

/// The type of the products that `multiplyBlock` makes: it holds them all.
fxpDataTypeProp blockProductType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
void multiplyBlock(void* aOut, void const* aFirst, fxpDataTypeProp const& aFirstType, void const* aSecond,
                   fxpDataTypeProp const& aSecondType, std::size_t aCount);

/// The product of two matrices of doubles, singles or machine integers, all of them real. Every output adds its terms
/// in their order. False also where there is no loop for the types.
bool multiplyMatrixBlock(void* aOut, fxpArrayProp_tag const& aOutArray, void const* aFirst,
                         fxpArrayProp_tag const& aFirstArray, void const* aSecond,
                         fxpArrayProp_tag const& aSecondArray);
