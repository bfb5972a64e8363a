#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// The data types in which a block has `fxpKFInterpND` compute, chosen for the block's target. No word is longer than
/// 128 bits, and nothing is reported.

/// How a fixed-point interpolation subtracts two neighbouring values.
enum HowLinInterp : std::uint32_t {};

namespace ktvarnex {

inline constexpr HowLinInterp kSignedDifference{0};   ///< y1 - y0, in a wider signed type
inline constexpr HowLinInterp kUnsignedDifference{1}; ///< the larger minus the smaller, in the values' own length

} // namespace ktvarnex

/// The length of the target's integer that holds a word; 0 when the word needs several integers.
KTVARNEX_API unsigned int fxpGetContainerSize(fxpBlockProperties const* aBlock, unsigned int aWordLength);

/// The signed type that holds a table value after `aFactors` multiplications by fractions, in full precision as far as
/// the target allows. Least significant bits are dropped to fit its largest integer, or to fit 128 bits when one of the
/// three types is longer than that integer. Of `aOtherType` only the word length counts.
KTVARNEX_API void fxpGetInterpIntermediate(fxpBlockProperties const* aBlock, fxpDataTypeProp const* aOtherType,
                                           fxpDataTypeProp const* aFractionType, fxpDataTypeProp const* aTableType,
                                           int aFactors, fxpDataTypeProp* aResult);

/// The shortest container that is longer than a word, or the word's own length when there is none. A microprocessor's
/// largest integer is followed by rows of several only with `aUsesMultiWord`.
KTVARNEX_API unsigned int fxpGetDifferenceTypeContainerWordLength(fxpProdHardware const* aHardware, bool aUsesMultiWord,
                                                                  unsigned int aWordLength);

/// The type of the difference of two values, with their scaling, and the method that goes with it: signed if there is a
/// longer container, otherwise unsigned. Rows of several integers count as containers only when the values or one of
/// the two other types of the computation need such a row anyway.
KTVARNEX_API void fxpMakeDifferenceType(fxpBlockProperties const* aBlock, fxpDataTypeProp const* aValueType,
                                        fxpDataTypeProp const* aFirstType, fxpDataTypeProp const* aSecondType,
                                        fxpDataTypeProp* aResult, HowLinInterp* aMethod);
