#pragma once

#include <ktvarnex/dataTypeUtil/NumericUtilities.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>
#include <utility>
#include <vector>

namespace VARNEX {

/// The stored integers on which the constant for a net slope is tried, each with its exact product: spread over the
/// range, dense at zero, next to powers of two, and where the rounding is most easily missed.
struct ExaminedIntegers {
    ExaminedIntegers(NormalizedScaling const& aNetSlope, fxpModeRounding aRounding, std::int64_t aLow,
                     std::int64_t aHigh, std::size_t aCount);

    /// The inputs whose products lie next to a power of two, where a product first needs one more bit.
    void addPow2Boundaries();

    /// These integers and those whose products come closer than `aDistance` to where the rounding decides; all of them
    /// when the range has no more than `aBudget`.
    ExaminedIntegers refined(double aDistance, std::uint64_t aBudget) const;

    /// A range as an unsigned number.
    std::uint64_t span() const { return std::uint64_t(fMax.storedInteger()) - std::uint64_t(fMin.storedInteger()); }
    /// "[-5, 0, 3]" and a newline.
    std::string getStoredIntegerString() const;

    NormalizedScaling fNetSlope;
    fxpModeRounding fRounding;
    std::vector<NumericUtilities::ScaledStoredInteger> fValues;
    NumericUtilities::ScaledStoredInteger fMin;
    NumericUtilities::ScaledStoredInteger fMax;

private:
    void add(std::int64_t aStored) { fValues.emplace_back(aStored, fNetSlope, fRounding); }
    void collectNear(struct RoundingZone const& aZone, std::vector<std::uint64_t>& aPeriods,
                     NumericUtilities::ScaledStoredInteger const& aStart, std::uint64_t aBudget);
};

/// The inputs whose products stay in the output's range, of up to 64 bits.
std::pair<std::int64_t, std::int64_t> getInputStoredIntegerRange(fxpDataTypeProp const& aInType,
                                                                 fxpDataTypeProp const& aOutType,
                                                                 NormalizedScaling const& aNetSlope);

constexpr std::uint64_t magnitude(std::int64_t aValue)
{
    return aValue < 0 ? -std::uint64_t(aValue) : std::uint64_t(aValue);
}

/// The power of two that is next, away from zero.
std::int64_t pow2AwayFromZero(std::int64_t aValue);

} // namespace VARNEX
