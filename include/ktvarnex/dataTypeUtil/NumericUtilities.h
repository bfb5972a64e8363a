#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

/// Exact products of stored integers with slopes, and the sample integers on which slopes are tried.
namespace VARNEX::NumericUtilities {

/// aStored * aSlope * 2^aShift, rounded; the lower 64 bits of it.
KTVARNEX_API std::int64_t storedIntegerMul(std::int64_t aStored, std::uint64_t aSlope, int aShift,
                                           fxpModeRounding aRounding);

KTVARNEX_API std::uint64_t integerMultiplyMod(std::uint64_t aLeft, std::uint64_t aRight, std::uint64_t aModulus);

/// A stored integer times a fraction and a power of two: its whole part towards zero, the fraction of its magnitude,
/// and the rounded value.
class KTVARNEX_API ScaledStoredInteger {
public:
    ScaledStoredInteger() = default;
    ScaledStoredInteger(std::int64_t aStored, std::uint64_t aNumerator, std::uint64_t aDenominator, int aExponent,
                        fxpModeRounding aRounding);
    /// The scaling's total slope as a fraction, or else its slope adjustment, which has one.
    ScaledStoredInteger(std::int64_t aStored, ScalingBase const& aScaling, fxpModeRounding aRounding);

    std::int64_t storedInteger() const { return fStored; }
    double fraction() const { return fFraction; }
    std::int64_t roundedValue() const { return std::int64_t(fRounded); }
    bool isRoundedZero() const { return fRounded == 0; }
    /// Lax for negative integers: down to -2^64 they count as within, but one that rounds to 0 as beyond.
    bool roundedExceedsInt64() const;
    /// For values of the same sign.
    double distanceTo(ScaledStoredInteger const& aOther) const;

    bool operator==(ScaledStoredInteger const& aOther) const
    {
        return fWhole == aOther.fWhole && fFraction == aOther.fFraction && fRounded == aOther.fRounded;
    }
    std::string toString() const;

private:
    std::int64_t fStored = 0;
    ktvarnex::Int128 fWhole = 0;
    double fFraction = 0;
    ktvarnex::Int128 fRounded = 0;
};
KTVARNEX_API std::ostream& operator<<(std::ostream& aStream, ScaledStoredInteger const& aValue);

/// The integers from aFirst to aLast that are 0, or a power of two or beside one, of either sign.
KTVARNEX_API std::vector<std::int64_t> pow2DataVect(std::int64_t aFirst, std::int64_t aLast);

/// About aCount integers at even distances, both ends included; all of them when there are no more.
KTVARNEX_API std::vector<std::int64_t> linspaceRoundedUnique(std::int64_t aFirst, std::int64_t aLast,
                                                             std::size_t aCount);
KTVARNEX_API std::vector<std::uint32_t> linspaceRoundedUnique(std::uint32_t aFirst, std::uint32_t aLast,
                                                              std::size_t aCount);

/// The same with half of them next to zero, and those of pow2DataVect.
KTVARNEX_API std::vector<std::int64_t>
linspaceRoundedUnique_ZeroFocused_MergePow2(std::int64_t aFirst, std::int64_t aLast, std::size_t aCount);

} // namespace VARNEX::NumericUtilities
