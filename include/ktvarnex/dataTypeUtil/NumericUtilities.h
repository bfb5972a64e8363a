#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

/// Exact products of stored integers with slopes, and the sample inputs on which the net-slope search tests a constant.
namespace VARNEX::NumericUtilities {

/// Returns the low 64 bits of aStored * aSlope * 2^aShift, rounded to an integer.
KTVARNEX_API std::int64_t storedIntegerMul(std::int64_t aStored, std::uint64_t aSlope, int aShift,
                                           fxpModeRounding aRounding);

/// Returns (aLeft * aRight) mod aModulus, without overflow in the product. The modulus must not be 0.
KTVARNEX_API std::uint64_t integerMultiplyMod(std::uint64_t aLeft, std::uint64_t aRight, std::uint64_t aModulus);

/// The value aStored * aNumerator / aDenominator * 2^aExponent, kept as its integer part (truncated towards zero), the
/// fractional part of its magnitude, and its rounded value. The integers wrap at 128 bits.
class KTVARNEX_API ScaledStoredInteger {
public:
    ScaledStoredInteger() = default;
    /// The denominator must not be 0.
    ScaledStoredInteger(std::int64_t aStored, std::uint64_t aNumerator, std::uint64_t aDenominator, int aExponent,
                        fxpModeRounding aRounding);
    /// Multiplies by the rational approximation of the total slope or, if there is none, by that of the slope
    /// adjustment and the power of two. One of the two must exist. The bias is ignored.
    ScaledStoredInteger(std::int64_t aStored, ScalingBase const& aScaling, fxpModeRounding aRounding);

    std::int64_t storedInteger() const { return fStored; }
    double fraction() const { return fFraction; }
    /// The low 64 bits of the rounded value.
    std::int64_t roundedValue() const { return std::int64_t(fRounded); }
    bool isRoundedZero() const { return fRounded == 0; }
    /// For a negative stored integer the test is coarse: it returns false for rounded values from -2^64 to -1, and
    /// true for all others, 0 included.
    bool roundedExceedsInt64() const;
    /// The absolute difference of the unrounded values. Both stored integers must have the same sign.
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

// The functions below take their bounds in either order, include them, and return integers in ascending order.

/// Returns the integers between the bounds whose magnitude is 0, 2^k, 2^k - 1 or 2^k + 1.
KTVARNEX_API std::vector<std::int64_t> pow2DataVect(std::int64_t aFirst, std::int64_t aLast);

/// Returns about `aCount` evenly spaced integers, or all of them if the range is that small. A count below 3 gives
/// just the two bounds; a count above 32768 ends the process.
KTVARNEX_API std::vector<std::int64_t> linspaceRoundedUnique(std::int64_t aFirst, std::int64_t aLast,
                                                             std::size_t aCount);
KTVARNEX_API std::vector<std::uint32_t> linspaceRoundedUnique(std::uint32_t aFirst, std::uint32_t aLast,
                                                              std::size_t aCount);

/// Like `linspaceRoundedUnique`, but adds the values of `pow2DataVect`. If the range contains 0 and the count is at
/// least 32, half of the points are consecutive integers around 0.
KTVARNEX_API std::vector<std::int64_t>
linspaceRoundedUnique_ZeroFocused_MergePow2(std::int64_t aFirst, std::int64_t aLast, std::size_t aCount);

} // namespace VARNEX::NumericUtilities
