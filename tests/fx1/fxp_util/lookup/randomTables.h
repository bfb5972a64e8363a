#pragma once

#include "fx1/fxp_util/plainArithmetic.h"
#include "mpr/exact/plainValue.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

/// Random types and values for table lookups, and exact fractions to compute what they must give.
namespace lookupTest {

using Values = std::vector<double>;

inline constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
inline constexpr double kInfinity = std::numeric_limits<double>::infinity();

/// A real-world value in units of 2^-kFinest, below the grid of every random type.
inline constexpr int kFinest = 128;
inline Wide exact(double aValue) { return Wide(std::ldexp(aValue, kFinest)); }

/// aAbove / aBelow, rounded to an integer. The denominator is positive, and the simplest rounding is floor.
inline Wide roundRatio(Wide const& aAbove, Wide const& aBelow, int aRounding)
{
    const Wide even = aAbove / (2 * aBelow) * 2, rest = aAbove - even * aBelow;
    const Wide quarters = 4 * rest / aBelow, sticky = quarters * aBelow == 4 * rest ? 0 : rest.sign();
    return even + int(rounded(double(2 * quarters + sticky) / 8, aRounding));
}
/// The same ratio, of two exact values, rounded to a multiple of 2^aExponent and given as an exact value.
inline Wide roundToGrid(Wide const& aAbove, Wide const& aBelow, int aExponent, int aRounding)
{
    const Wide unit = Wide(1) << (kFinest + aExponent);
    return roundRatio(aAbove << kFinest, aBelow * unit, aRounding) * unit;
}

struct Random {
    int between(int aLeast, int aMost) { return std::uniform_int_distribution(aLeast, aMost)(engine); }
    bool oneIn(int aCount) { return between(1, aCount) == 1; }

    /// Most types reach up to about 2^10, so that their ranges overlap. The lengths cluster at the borders of
    /// containers.
    fxpDataTypeProp word(int aLongest)
    {
        constexpr int kLengths[] = {8, 9, 15, 16, 16, 16, 17, 30, 31, 32, 32, 32, 33, 63, 64};
        int length = oneIn(3) ? between(2, aLongest) : kLengths[between(0, std::size(kLengths) - 1)];
        length = std::min(length, aLongest);
        return makeFixedPoint(oneIn(2), length, (oneIn(8) ? between(-30, 50) : between(8, 12)) - length);
    }
    /// Mostly types that only the element roads take.
    fxpDataTypeProp anyType()
    {
        const fxpDataTypeProp types[] = {
            kDoubleType,  kSingleType,  kHalfType,     kBooleanType,           scaledDouble(s(16, -4, 1.5)),
            s(128, -116), u(128, -100), s(12, 0, 1.3), u(16, -5, 1.1, -700.0), word(64)};
        return types[between(0, std::size(types) - 1)];
    }
    fxpOperationChoices choices() { return {fxpModeRounding(between(0, 6)), fxpModeOverflow(between(0, 1)), 2}; }

    /// Often an end of the type's range. A double holds it exactly.
    double value(fxpDataTypeProp const& aType)
    {
        if (isFloating(aType)) return between(-2000, 2000) / (oneIn(2) ? 1.0 : 7.0);
        const int bits = std::min(aType.wordLength, 48);
        const double count = std::ldexp(1.0, bits), least = isSigned(aType) ? -count / 2 : 0.0;
        const double offset = oneIn(10) ? 0.0 : oneIn(10) ? count - 1 : double(engine() >> (64 - bits));
        return std::ldexp(least + offset, aType.fixedExponent + aType.wordLength - bits);
    }
    Values values(fxpDataTypeProp const& aType, int aCount)
    {
        Values result(aCount);
        for (double& each : result) each = value(aType);
        return result;
    }
    Values ascending(fxpDataTypeProp const& aType, int aCount)
    {
        Values result = values(aType, aCount);
        std::ranges::sort(result);
        return result;
    }
    /// Values of the type, and values at and between breakpoints. An array rounds them into the type.
    Values inputs(fxpDataTypeProp const& aType, Values const& aPoints, int aCount)
    {
        const auto point = [&] { return aPoints[between(0, int(aPoints.size()) - 1)]; };
        Values result(aCount);
        for (double& each : result) {
            const double low = point();
            each = oneIn(4) ? value(aType) : oneIn(3) ? low : low + (point() - low) * between(0, 64) / 64;
            // A double doesn't hold the largest value of a long word, to which a larger input would saturate.
            const double top = std::ldexp(1.0, aType.fixedExponent + aType.wordLength - isSigned(aType));
            if (isFixedPoint(aType) && aType.wordLength > 48 && each >= top) each = top / 2;
        }
        return result;
    }
    /// Now and then unsorts breakpoints, and puts NaNs and infinities among them and the inputs.
    void spoil(Values& aPoints, Values& aInputs)
    {
        if (oneIn(6)) std::shuffle(aPoints.begin(), aPoints.end(), engine);
        for (Values* const values : {&aPoints, &aInputs, &aInputs})
            if (oneIn(8)) (*values)[between(0, int(values->size()) - 1)] = oneIn(2) ? kNaN : kInfinity * between(-1, 1);
    }

    std::mt19937_64 engine{20};
};

/// Makes NaNs comparable.
inline Values withoutNaN(Values aValues)
{
    std::ranges::replace_if(
        aValues, [](double aValue) { return std::isnan(aValue); }, -1.234e300);
    return aValues;
}

} // namespace lookupTest
