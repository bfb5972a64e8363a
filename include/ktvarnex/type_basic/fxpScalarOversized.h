#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>

#include <cstdint>

/// The fat value and its elementary operations. `thinValue.h` converts between it and the elements of a buffer.

/// The fat value: one value of any data type, in the form that all scalar operations work on. It doesn't know its type,
/// so every function takes an `fxpDataTypeProp` beside it.
///
/// `FixPt` holds a stored integer in two's complement, least significant 32-bit chunk first. All bits above the word
/// length are 0, also for a negative value. `FltPt` holds the value of a floating type, widened to double.
union fxpScalarOversized {
    std::uint32_t FixPt[4];
    double FltPt;

    /// Returns 1, 0 or -1 when this value is greater than, equal to or less than the other. Returns -101 when this
    /// value is NaN, -102 when the other is, and -100 when both are.
    KTVARNEX_API int compareSameDT(fxpDataTypeProp const* aType, fxpScalarOversized const* aOther) const;

    /// Stores `aValue` in `FltPt`, rounded to single or half if that is the type.
    KTVARNEX_API void setStoredFloatValue(fxpDataTypeProp const* aType, double aValue);

    /// Returns 32-bit chunk number `aRegion` of the stored integer, which is sign-extended beyond its word length.
    KTVARNEX_API unsigned int getU32BitRegion(fxpDataTypeProp const* aType, unsigned int aRegion) const;

    /// Writes chunk number `aRegion`. The top chunk is masked to the word length, and a chunk above it is not written.
    /// A boolean stores 0 or 1 in any of the four chunks.
    KTVARNEX_API void setU32BitRegion(fxpDataTypeProp const* aType, unsigned int aValue, unsigned int aRegion);
};
static_assert(sizeof(fxpScalarOversized) == 16);

struct fxpScalarOversizedComplex_tag {
    fxpScalarOversized fReal;
    fxpScalarOversized fImag;
};

/// These write the smallest and the largest stored integer of a type.
KTVARNEX_API void fxp_FATPT_SetMin(fxpScalarOversized* aValue, fxpDataTypeProp const* aType);
KTVARNEX_API void fxp_FATPT_SetMax(fxpScalarOversized* aValue, fxpDataTypeProp const* aType);

/// Returns 1, 0 or -1 when the first value is greater than, equal to or less than the second, and 2 when either is NaN.
KTVARNEX_API int fxp_FAT_ValueCompareSameDT(fxpScalarOversized const* aFirst, fxpScalarOversized const* aSecond,
                                            fxpDataTypeProp const* aType);

// These change a fixed-point value and its type together, so that the real-world value stays the same.

/// Shifts the value left until it has no redundant leading bit, lowers the exponent to match, and returns the shift.
KTVARNEX_API int fsoNormalize(fxpScalarOversized* aValue, fxpDataTypeProp* aType);

/// Shifts the trailing zeros out and raises the exponent to match. With `aAdjustWordLength` the word shrinks by as many
/// bits, down to 2 bits for a signed type and 1 for an unsigned one.
KTVARNEX_API void fsoRemoveTrailingZeros(fxpDataTypeProp* aType, fxpScalarOversized* aValue, bool aAdjustWordLength);

/// Shrinks the word to the fewest bits that hold the value, but keeps 2 bits of a signed type. With `aAllowUnsigned` a
/// value that is not negative becomes unsigned.
KTVARNEX_API void fsoShrinkWordLength(fxpDataTypeProp* aType, fxpScalarOversized* aValue, bool aAllowUnsigned);

/// Constant tables of bit masks. Entry n of `nthBitOne` has bit n set, and entry n of `lsNBitsOne` has the n + 1 least
/// significant bits set; both have 32 or 64 entries. Entry n of `lsNBitsZero` has the n least significant bits clear
/// and all others set; it has 33 or 65 entries.
KTVARNEX_API std::uint32_t const* get_pu32_nthBitOne();
KTVARNEX_API std::uint32_t const* get_pu32_lsNBitsOne();
KTVARNEX_API std::uint32_t const* get_pu32_lsNBitsZero();
KTVARNEX_API std::uint64_t const* get_pu64_nthBitOne();
KTVARNEX_API std::uint64_t const* get_pu64_lsNBitsOne();
KTVARNEX_API std::uint64_t const* get_pu64_lsNBitsZero();
