#pragma once

#include <ktvarnex/dataTypeUtil/NumericUtilities.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>
#include <utility>
#include <vector>

namespace VARNEX {

/// The sample inputs on which the net-slope search tests a constant, each with its exact product. They are spread over
/// the range, dense around zero and next to powers of two. The net slope must have a rational approximation.
struct ExaminedIntegers {
    ExaminedIntegers(NormalizedScaling const& aNetSlope, fxpModeRounding aRounding, std::int64_t aLow,
                     std::int64_t aHigh, std::size_t aCount);

    /// Adds the inputs whose products lie next to a power of two, where a product first needs one more bit.
    void addPow2Boundaries();

    /// Returns these samples plus about `aBudget` inputs whose products lie within `aDistance` of a rounding boundary.
    /// For a range of at most `aBudget` it returns every integer of the range.
    ExaminedIntegers refined(double aDistance, std::uint64_t aBudget) const;

    /// The highest input minus the lowest.
    std::uint64_t span() const { return std::uint64_t(fMax.storedInteger()) - std::uint64_t(fMin.storedInteger()); }
    /// Lists the inputs in the form "[-5, 0, 3]", followed by a newline.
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

/// Returns the lowest and the highest input whose product stays in the output's range, counting at most 64 bits.
std::pair<std::int64_t, std::int64_t> getInputStoredIntegerRange(fxpDataTypeProp const& aInType,
                                                                 fxpDataTypeProp const& aOutType,
                                                                 NormalizedScaling const& aNetSlope);

/// Rounds the magnitude up to a power of two and keeps the sign; 0 stays 0.
std::int64_t pow2AwayFromZero(std::int64_t aValue);

} // namespace VARNEX
