#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

struct cxArray_tag;
class fxpBlockProperties;

/// Exported queries about a data type that need neither a client nor the type table. No pointer may be null, except the
/// block, which these functions don't use.

/// Selects one end of a type's range. Any value other than 0 selects the minimum.
enum fixptTypeLimit : std::uint32_t { FIXPT_LIMIT_MAX = 0, FIXPT_LIMIT_MIN = 1 };

/// Whether the mode is a known one; no other field is checked. The two relaxed forms always return true.
KTVARNEX_API bool fxpDataTypeIsProper(fxpDataTypeProp const* aType);
KTVARNEX_API bool fxpDataTypeIsProperRelaxed(fxpDataTypeProp const* aType);
KTVARNEX_API bool fxpDataTypeIsProperPartsRelaxed(bool aIsSigned, int aWordLength, double aSlopeAdjustment,
                                                  int aFixedExponent, double aBias, bool aIsScaledDouble);

/// Returns the size in bytes of the container that holds one value. Fixed point above 128 bits takes 8 bytes for each
/// 64-bit chunk.
KTVARNEX_API unsigned int fxpDataTypeProp_GetSize(fxpDataTypeProp const* aType);

/// Returns 64 for a stored integer of more than 32 bits, otherwise 32.
KTVARNEX_API int fxpDataTypeProp_GetChunkSize(fxpDataTypeProp const* aType);
/// Returns 64, the width of the words that make up a long stored integer in memory.
KTVARNEX_API int fxpGetChunkSizeOfHost();

/// True for double, single, boolean and unscaled integers of 8, 16 or 32 bits; false for half and 64-bit integers.
KTVARNEX_API bool fxpDataTypeProp_IsHostBuiltIn(fxpDataTypeProp const* aType);

/// Returns the largest or smallest stored integer, rounded to a double.
KTVARNEX_API double fxpDataTypeStoredIntLimit(fxpDataTypeProp const* aType, fixptTypeLimit aLimit);

/// Returns the largest or smallest real-world value. Half and scaled double return the limits of double.
KTVARNEX_API double fxpDataTypeRWVLimit(fxpDataTypeProp const* aType, fixptTypeLimit aLimit);

/// Returns the stored integer of real-world zero, not rounded: -bias / slope.
KTVARNEX_API double fxpDataTypeGetGround(fxpDataTypeProp const* aType);

namespace ktvarnex {

/// The next two functions return this for a value that has no best exponent: zero, an infinity, NaN, or a negative
/// value in an unsigned type.
inline constexpr int kNoExponent = -1000;

} // namespace ktvarnex

/// Returns the fixed exponent that gives the value the most precision in the type's word length, or 0 for double and
/// single. The type's own scaling is ignored.
KTVARNEX_API int fxpBestPrecisionExponent(double aValue, fxpDataTypeProp const* aType);

/// Returns the largest `fxpBestPrecisionExponent` over a host array of doubles. Without `aBestPrecision`, and for
/// double, single and boolean, it returns the type's own fixed exponent.
KTVARNEX_API int fxpCxParameterGetFixExp(cxArray_tag const* aParameter, fxpDataTypeProp const* aType,
                                         bool aBestPrecision);

/// True for single, half, boolean, and binary-point fixed point whose word fits the mantissa of a single. The fixed
/// exponent is not checked against the range of single.
KTVARNEX_API bool fxpDataTypeFitsInFloatSingle(fxpDataTypeProp const* aType);

/// Whether to compute with the type in single precision. Always false for double and scaled double.
KTVARNEX_API bool fxpDataTypeUseStrictSingleIfNeeded(fxpDataTypeProp const* aType, bool aStrictSingle);

/// Whether generated code can write the cast as a plain shift expression.
KTVARNEX_API bool fxpConversionIsExpressionFriendly(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                                    fxpDataTypeProp const* aInType, int aRounding, int aOverflow);

/// Returns the type id under which a run-time parameter is stored: uint8 for boolean, otherwise `aTypeId`.
KTVARNEX_API int fxpDataTypeForRunTimeParam(fxpBlockProperties* aBlock, int aTypeId);

/// Sets whether the calling thread's floating-point unit flushes subnormal results to zero. Acts on x86-64 and on
/// 64-bit ARM, and does nothing on other machines.
KTVARNEX_API void fxpSetDenormalBehavior(int aFlushToZero);
