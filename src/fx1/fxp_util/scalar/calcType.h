#pragma once

#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktplatform/half.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

/// Helpers for templates on `Calc` (double, float or half_t), so that a computation is written once and still rounds
/// each step in its own format.

inline double asDouble(double aValue) { return aValue; }
inline double asDouble(float aValue) { return aValue; }
inline double asDouble(half_t aValue) { return half_scalar::impl::convertHalfToDouble(aValue); }

template <class Calc> Calc toCalc(double aValue)
{
    if constexpr (std::is_same_v<Calc, half_t>)
        return half_scalar::impl::convertDoubleToHalf(aValue);
    else
        return Calc(aValue);
}

/// Calls `aFunction` with a zero of the C++ type that matches `aCalcType`: double, float or half_t.
template <class Function> auto withCalcType(fxpDataTypeProp const& aCalcType, Function const& aFunction)
{
    if (isDoubleMode(aCalcType)) return aFunction(double{});
    return isSingleMode(aCalcType) ? aFunction(float{}) : aFunction(half_t{});
}

/// Returns whether `Calc` would lose the product of a stored value and a slope: the slope narrows to 0 or infinity, or
/// the stored value to infinity. The product itself may well fit `Calc`, so callers compute it in double and round
/// once.
template <class Calc> bool exceedsCalcType(Calc aStored, double aSlope)
{
    const double slope = asDouble(toCalc<Calc>(aSlope));
    return std::isinf(asDouble(aStored)) || slope == 0.0 || std::isinf(slope);
}

/// Whether scaling a finite half overflowed in half although the result may fit the output. The output's word may hold
/// larger integers than a half does (1.0 with 16 fraction bits is 65536), or its bias may bring the product back into
/// range. Such a value is computed in double instead.
inline bool exceedsHalf(half_t aIn, half_t aScaled, fxpDataTypeProp const& aOutType)
{
    return std::isinf(asDouble(aScaled)) && std::isfinite(asDouble(aIn)) && isFixedPoint(aOutType) &&
           (magnitudeBits(aOutType) > kHalfFormat.largestExponent || aOutType.bias != 0.0);
}

/// Returns aWord * 2^aExponent. For a float the word is rounded before it is scaled, as the target does it.
template <class Calc> Calc scaledWord(std::uint64_t aWord, int aExponent)
{
    if constexpr (std::is_same_v<Calc, half_t>) {
        // Round to the precision of a half first; going through a double would round twice.
        const int drop =
            std::max({0, topBit(aWord) + 1 - kHalfFormat.mantissaBits, kHalfFormat.smallestExponent - aExponent});
        const std::uint64_t kept = mpr::shiftRounded(aWord, drop, FXP_ROUND_CONVERGENT);
        return toCalc<half_t>(std::ldexp(double(kept), aExponent + drop));
    } else {
        return aExponent == 0 ? Calc(aWord) : std::ldexp(Calc(aWord), aExponent);
    }
}

/// Returns aStored * 2^aExponent. The 64-bit words are converted and added from the lowest up, and each step rounds.
template <class Calc> Calc scaledInteger(Int128 aStored, bool aIsSigned, int aExponent)
{
    const bool isNegative = aIsSigned && aStored < 0;
    const Uint128 magnitude = isNegative ? -Uint128(aStored) : Uint128(aStored);
    Calc sum = scaledWord<Calc>(std::uint64_t(magnitude), aExponent);
    if (const std::uint64_t high = std::uint64_t(magnitude >> 64); high != 0)
        sum = sum + scaledWord<Calc>(high, aExponent + 64);
    return isNegative ? -sum : sum;
}

/// The same for a stored integer of any length.
template <class Calc> Calc scaledInteger(Integer const& aStored, int aExponent)
{
    Calc sum = {};
    for (int bit = 0; bit < aStored.length(); bit += 64)
        sum = sum + scaledWord<Calc>(aStored.magnitudeWord(bit / 64), aExponent + bit);
    return aStored < 0 ? -sum : sum;
}

/// Removes the bias and the slope adjustment of a fixed-point type from a real-world value. Infinities and NaN are
/// returned unchanged.
template <class Calc> double withoutSlopeAndBias(Calc aValue, fxpDataTypeProp const& aType)
{
    const double value = asDouble(aValue);
    if (value == aType.bias) return 0.0;
    if (!std::isfinite(value)) return value;
    return asDouble((aValue - toCalc<Calc>(aType.bias)) / toCalc<Calc>(aType.slopeAdjustmentFactor));
}
