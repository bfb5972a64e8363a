#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>

#include <cstdint>

/// The fat value: one value of any data type, in the form that every scalar computation works on. It doesn't know
/// its type; an `fxpDataTypeProp` travels beside it.
///
/// `FixPt` holds a stored integer in two's complement, lowest chunk first, every bit above the word length 0.
/// `FltPt` holds the number of a floating type, a single or a half widened.
union fxpScalarOversized {
    std::uint32_t FixPt[4];
    double FltPt;

    /// 1, 0 or -1; with a NaN -101 when it is this value, -102 when it is the other one, -100 when both are.
    KTVARNEX_API int compareSameDT(fxpDataTypeProp const* aType, fxpScalarOversized const* aOther) const;

    /// Rounds to single or half where the type asks for it.
    KTVARNEX_API void setStoredFloatValue(fxpDataTypeProp const* aType, double aValue);

    /// 32 bits of the stored integer, which goes on above its word with copies of its sign.
    KTVARNEX_API unsigned int getU32BitRegion(fxpDataTypeProp const* aType, unsigned int aRegion) const;

    /// Fits the top region into the word and writes none above it. A boolean takes "not zero" into any region.
    KTVARNEX_API void setU32BitRegion(fxpDataTypeProp const* aType, unsigned int aValue, unsigned int aRegion);
};
static_assert(sizeof(fxpScalarOversized) == 16);

struct fxpScalarOversizedComplex_tag {
    fxpScalarOversized fReal;
    fxpScalarOversized fImag;
};

/// The smallest and the largest stored integer of a type.
KTVARNEX_API void fxp_FATPT_SetMin(fxpScalarOversized* aValue, fxpDataTypeProp const* aType);
KTVARNEX_API void fxp_FATPT_SetMax(fxpScalarOversized* aValue, fxpDataTypeProp const* aType);

/// 1, 0, -1, or 2 when a NaN is involved.
KTVARNEX_API int fxp_FAT_ValueCompareSameDT(fxpScalarOversized const* aFirst, fxpScalarOversized const* aSecond,
                                            fxpDataTypeProp const* aType);

// The same real-world value under another type: these change the value and its type together.

/// Shifts out the leading bits that only repeat the sign, and returns their number.
KTVARNEX_API int fsoNormalize(fxpScalarOversized* aValue, fxpDataTypeProp* aType);

/// Shifts out the trailing zeros, and on request takes them off the word length.
KTVARNEX_API void fsoRemoveTrailingZeros(fxpDataTypeProp* aType, fxpScalarOversized* aValue, bool aAdjustWordLength);

/// Finds the fewest bits that hold the value.
KTVARNEX_API void fsoShrinkWordLength(fxpDataTypeProp* aType, fxpScalarOversized* aValue, bool aAllowUnsigned);

/// Tables of masks. Entry n has bit n set; the n + 1 lowest bits set; the n lowest bits clear (one entry more).
KTVARNEX_API std::uint32_t const* get_pu32_nthBitOne();
KTVARNEX_API std::uint32_t const* get_pu32_lsNBitsOne();
KTVARNEX_API std::uint32_t const* get_pu32_lsNBitsZero();
KTVARNEX_API std::uint64_t const* get_pu64_nthBitOne();
KTVARNEX_API std::uint64_t const* get_pu64_lsNBitsOne();
KTVARNEX_API std::uint64_t const* get_pu64_lsNBitsZero();
