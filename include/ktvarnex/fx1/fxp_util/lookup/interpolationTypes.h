#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// Chooses the data types in which `fxpKFInterpND` computes, to suit the block's target hardware. No word is longer
/// than 128 bits, and nothing is reported. Double, single and half are kept as they are.

/// How a fixed-point interpolation subtracts two neighbouring values.
enum HowLinInterp : std::uint32_t {};

namespace ktvarnex {

inline constexpr HowLinInterp kSignedDifference{0};   ///< y1 - y0, in a wider signed type
inline constexpr HowLinInterp kUnsignedDifference{1}; ///< the larger minus the smaller, in the values' own length

} // namespace ktvarnex

/// Returns the length in bits of the target's integer that holds a word length, or 0 if that takes a multi-word
/// integer.
KTVARNEX_API unsigned int fxpGetContainerSize(fxpBlockProperties const* aBlock, unsigned int aWordLength);

/// Chooses the signed type that holds a table value after `aFactors` multiplications by fractions, in full precision as
/// far as the target allows. Least significant bits are dropped to fit its largest integer, or to fit 128 bits when one
/// of the three types is longer than that integer. Of `aOtherType` only the word length counts.
KTVARNEX_API void fxpGetInterpIntermediate(fxpBlockProperties const* aBlock, fxpDataTypeProp const* aOtherType,
                                           fxpDataTypeProp const* aFractionType, fxpDataTypeProp const* aTableType,
                                           int aFactors, fxpDataTypeProp* aResult);

/// Returns the length of the shortest container that is longer than `aWordLength`, or `aWordLength` if there is none.
/// After a microprocessor's largest integer, a multi-word container is chosen only with `aUsesMultiWord`.
KTVARNEX_API unsigned int fxpGetDifferenceTypeContainerWordLength(fxpProdHardware const* aHardware, bool aUsesMultiWord,
                                                                  unsigned int aWordLength);

/// Chooses the type of the difference of two values, and the method that goes with it. The type has the values'
/// scaling; it is signed if there is a longer container, and otherwise unsigned. Multi-word containers are considered
/// only when the value type or one of the two other types of the computation needs one anyway.
KTVARNEX_API void fxpMakeDifferenceType(fxpBlockProperties const* aBlock, fxpDataTypeProp const* aValueType,
                                        fxpDataTypeProp const* aFirstType, fxpDataTypeProp const* aSecondType,
                                        fxpDataTypeProp* aResult, HowLinInterp* aMethod);
