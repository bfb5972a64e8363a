#pragma once

#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/half.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <type_traits>

/// Double, single and half behind one set of names, so that a computation is written once and still rounds each step in
/// its own format.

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

/// Whether singles would lose a value on the way from a stored value to its product with a slope: the slope narrows to
/// 0 or infinity, or the stored value is infinite as a single. The product may still be an ordinary single, so such a
/// value is computed in double and rounded once.
inline bool exceedsSingle(float aStored, double aSlope)
{
    const float slope = float(aSlope);
    return std::isinf(aStored) || slope == 0.0F || std::isinf(slope);
}

/// Whether scaling a finite half overflowed in half although the output's word holds larger integers than a half does:
/// 1.0 with 16 fraction bits is 65536. Such a value is computed in double instead.
inline bool exceedsHalf(half_t aIn, half_t aScaled, fxpDataTypeProp const& aOutType)
{
    return std::isinf(asDouble(aScaled)) && std::isfinite(asDouble(aIn)) && isFixedPoint(aOutType) &&
           aOutType.wordLength - isSigned(aOutType) > 15;
}

/// A word times a power of two. A single is rounded before it is scaled, as the target does it.
template <class Calc> Calc scaledWord(std::uint64_t aWord, int aExponent)
{
    if constexpr (std::is_same_v<Calc, half_t>) {
        // Cut to the bits of a half first: a double would round a second time.
        const int drop = std::max({0, topBit(aWord) - 10, -24 - aExponent});
        const std::uint64_t kept = mpr::shiftRounded(aWord, drop, FXP_ROUND_CONVERGENT);
        return toCalc<half_t>(std::ldexp(double(kept), aExponent + drop));
    } else {
        return aExponent == 0 ? Calc(aWord) : std::ldexp(Calc(aWord), aExponent);
    }
}

/// A stored integer times a power of two, 64 bits at a time, from the lowest up: each step rounds.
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

/// Takes the bias and the slope adjustment of a fixed-point type out of a real-world value. Infinities stay.
template <class Calc> double withoutSlopeAndBias(Calc aValue, fxpDataTypeProp const& aType)
{
    const double value = asDouble(aValue);
    if (value == aType.bias) return 0.0;
    if (!std::isfinite(value)) return value;
    return asDouble((aValue - toCalc<Calc>(aType.bias)) / toCalc<Calc>(aType.slopeAdjustmentFactor));
}
