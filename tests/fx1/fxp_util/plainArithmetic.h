#pragma once

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

/// Reference arithmetic on small numbers, independent of the library, and helpers that build fat values.

inline fxpScalarOversized fat(fxpDataTypeProp const& aType, Int128 aStored)
{
    fxpScalarOversized value;
    storeBits(value, aType, Uint128(aStored));
    return value;
}

inline fxpScalarOversized fatDouble(double aValue)
{
    fxpScalarOversized value = {};
    value.FltPt = aValue;
    return value;
}

/// Rounds to an integer as a cast does; the simplest mode rounds down.
inline double rounded(double aValue, int aRounding)
{
    switch (aRounding) {
    case FXP_ROUND_ZERO: return std::trunc(aValue);
    case FXP_ROUND_NEAR: return std::floor(aValue + 0.5);
    case FXP_ROUND_CEIL: return std::ceil(aValue);
    case FXP_ROUND_NEAR_CV: return std::round(aValue);
    case FXP_ROUND_CONVERGENT: return std::nearbyint(aValue);
    default: return std::floor(aValue);
    }
}

/// The range of a short type.
struct Range {
    explicit Range(fxpDataTypeProp const& aType)
        : count(1 << aType.wordLength), min(isSigned(aType) ? -count / 2 : 0), max(min + count - 1)
    {
    }
    int wrap(int aValue) const { return ((aValue - min) % count + count) % count + min; }
    const int count, min, max;
};

/// A stored value and the number of wraps or saturations reported for it.
struct Outcome {
    int stored;
    unsigned reports;
    bool operator==(Outcome const&) const = default;
};

/// Long division, one quotient bit at a time from the top. The quotient is a stored integer of `aType`. The simplest
/// mode rounds towards zero.
inline Outcome divideByHand(int aDividend, int aDivisor, fxpDataTypeProp const& aType, int aRounding, bool aWraps)
{
    const Range range(aType);
    const bool isNegative = (aDividend < 0) != (aDivisor < 0);
    const int divisor = std::abs(aDivisor), magnitudeBits = aType.wordLength - isSigned(aType);
    int rest = std::abs(aDividend), magnitude = 0;
    unsigned reports = 0;
    for (int bit = 15; bit >= 0; --bit) {
        if (rest < divisor << bit) continue;
        rest -= divisor << bit;
        magnitude += 1 << bit;
        const bool isMinimum = isNegative && isSigned(aType) && bit == magnitudeBits && rest == 0;
        if (bit < magnitudeBits || isMinimum) continue;
        if (!aWraps) return {isNegative ? range.min : range.max, 1};
        ++reports;
    }

    const int away = isNegative ? -1 : 1, beyondHalf = 2 * rest - divisor;
    int step = 0;
    switch (rest == 0 ? int(FXP_ROUND_ZERO) : aRounding) {
    case FXP_ROUND_NEAR: step = beyondHalf > 0 || (beyondHalf == 0 && !isNegative) ? away : 0; break;
    case FXP_ROUND_CEIL: step = isNegative ? 0 : 1; break;
    case FXP_ROUND_FLOOR: step = isNegative ? -1 : 0; break;
    case FXP_ROUND_NEAR_CV: step = beyondHalf >= 0 ? away : 0; break;
    case FXP_ROUND_CONVERGENT: step = beyondHalf > 0 || (beyondHalf == 0 && magnitude % 2 != 0) ? away : 0; break;
    default: break;
    }
    const int truncated = range.wrap(isNegative ? -magnitude : magnitude);
    int stored = range.wrap(truncated + step);
    if (stored != truncated + step) {
        if (!aWraps) return {truncated, 1};
        ++reports;
    }
    if (isNegative && !isSigned(aType) && stored != 0) {
        if (!aWraps) stored = 0;
        ++reports;
    }
    const bool isChanged = stored != (isNegative ? -magnitude : magnitude) + step;
    return {stored, std::max(reports, unsigned(isChanged))};
}
