#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

struct cxArray_tag;
class fxpBlockProperties;

/// The questions about a data type that need no client and no type table, as callers outside ask them.
/// No pointer may be null, except that of the block context, which nothing here reads.

/// Which end of a type's range is asked for; every value but 0 means the smallest.
enum fixptTypeLimit : std::uint32_t { FIXPT_LIMIT_MAX = 0, FIXPT_LIMIT_MIN = 1 };

/// Only the mode is judged. The relaxed forms accept everything and leave the judgement to registration.
KTVARNEX_API bool fxpDataTypeIsProper(fxpDataTypeProp const* aType);
KTVARNEX_API bool fxpDataTypeIsProperRelaxed(fxpDataTypeProp const* aType);
KTVARNEX_API bool fxpDataTypeIsProperPartsRelaxed(bool aIsSigned, int aWordLength, double aSlopeAdjustment,
                                                  int aFixedExponent, double aBias, bool aIsScaledDouble);

/// The bytes of the container that holds one value. Fixed point above 128 bits takes 8 for each 64-bit chunk.
KTVARNEX_API unsigned int fxpDataTypeProp_GetSize(fxpDataTypeProp const* aType);

/// The bits of one word of the container, and of one word of a container that needs several.
KTVARNEX_API int fxpDataTypeProp_GetChunkSize(fxpDataTypeProp const* aType);
KTVARNEX_API int fxpGetChunkSizeOfHost();

/// The host computes with 64-bit integers too, but has no built-in type of them.
KTVARNEX_API bool fxpDataTypeProp_IsHostBuiltIn(fxpDataTypeProp const* aType);

KTVARNEX_API double fxpDataTypeStoredIntLimit(fxpDataTypeProp const* aType, fixptTypeLimit aLimit);

/// The real-world value at one end of the range. Half and scaled double answer like double.
KTVARNEX_API double fxpDataTypeRWVLimit(fxpDataTypeProp const* aType, fixptTypeLimit aLimit);

/// The stored integer of real-world zero, not rounded.
KTVARNEX_API double fxpDataTypeGetGround(fxpDataTypeProp const* aType);

namespace ktvarnex {

/// What the next two answer for a value that has no exponent: zero, not finite, or negative in an unsigned type.
inline constexpr int kNoExponent = -1000;

} // namespace ktvarnex

/// The fixed exponent that keeps most of the value's precision in the type's word length; 0 for double and single.
KTVARNEX_API int fxpBestPrecisionExponent(double aValue, fxpDataTypeProp const* aType);

/// The fixed exponent that suits every element of an array of doubles. Without `aBestPrecision`, and for double,
/// single and boolean, the type keeps its own.
KTVARNEX_API int fxpCxParameterGetFixExp(cxArray_tag const* aParameter, fxpDataTypeProp const* aType,
                                         bool aBestPrecision);

/// Single precision holds every value of the type exactly.
KTVARNEX_API bool fxpDataTypeFitsInFloatSingle(fxpDataTypeProp const* aType);

/// Whether to compute with the type in single precision; never with a double.
KTVARNEX_API bool fxpDataTypeUseStrictSingleIfNeeded(fxpDataTypeProp const* aType, bool aStrictSingle);

/// Whether generated code can write the cast as a plain shift expression.
KTVARNEX_API bool fxpConversionIsExpressionFriendly(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                                    fxpDataTypeProp const* aInType, int aRounding, int aOverflow);

/// The type-table id under which a run-time parameter is kept: a boolean becomes uint8.
KTVARNEX_API int fxpDataTypeForRunTimeParam(fxpBlockProperties* aBlock, int aTypeId);

/// Whether the calling thread's floating-point unit replaces subnormal results by zero. Acts on x86-64 and on
/// 64-bit ARM, and does nothing on other machines.
KTVARNEX_API void fxpSetDenormalBehavior(int aFlushToZero);
