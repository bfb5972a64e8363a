/*
 * Multiplies stored integers by slopes, rounds the products, and picks sample integers from a
 * range. `storedIntegerMul` gives the 64-bit result of an integer multiply and shift, whereas
 * `ScaledStoredInteger` works out the product with a rational slope in 128 bits. Its constructors
 * settle the whole part, fraction and rounded value once, and the other methods only read them.
 * The sampling functions build on each other: the zero-focused one merges the table values of
 * `pow2DataVect` with evenly spread points from `linspaceRoundedUnique`.
 */
#include <ktvarnex/dataTypeUtil/NumericUtilities.h>

#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktplatform/exception.h>
#include <ktplatform/text.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <ostream>

namespace VARNEX::NumericUtilities {

// The rounding mode matters only for a negative shift: 5 * 3 with shift -2 is 3.75, so floor gives
// 3 and nearest gives 4. Other shifts wrap modulo 2^64.
std::int64_t storedIntegerMul(std::int64_t aStored, std::uint64_t aSlope, int aShift, fxpModeRounding aRounding)
{
    // Shifting a 64-bit word by 64 or more is undefined in C++, and no product bit would remain in
    // it anyway.
    if (aShift > 63) return 0;
    if (aShift >= 0) return std::int64_t(std::uint64_t(aStored) * aSlope << aShift);

    if (aRounding > FXP_ROUND_CONVERGENT) aRounding = FXP_ROUND_FLOOR;
    // Widened before the negation, because negating the smallest int would overflow.
    const std::int64_t down = -std::int64_t{aShift};
    // A signed 32-bit value times an unsigned 32-bit one stays below 2^63 in magnitude, so the
    // signed 64-bit product cannot overflow. Loosening either test would break that.
    if (aStored == std::int32_t(aStored) && aSlope <= std::numeric_limits<std::uint32_t>::max())
        return mpr::shiftRounded(aStored * std::int64_t(aSlope), down, aRounding);
    return std::int64_t(mpr::shiftRounded(Int128{aStored} * aSlope, down, aRounding));
}

// The 128-bit division runs only if the product overflows 64 bits. `aModulus` must not be zero;
// the remainder is below it and so fits the result.
std::uint64_t integerMultiplyMod(std::uint64_t aLeft, std::uint64_t aRight, std::uint64_t aModulus)
{
    std::uint64_t product;
    if (!__builtin_mul_overflow(aLeft, aRight, &product)) return product % aModulus;
    return std::uint64_t(Uint128{aLeft} * aRight % aModulus);
}

/// aDropped / 2^aBits, for the bits that a shift drops.
static double fractionOf(Uint128 aDropped, int aBits)
{
    return fxpScalbn(64 - aBits, double(std::uint64_t(aDropped >> 64))) +
           fxpScalbn(-aBits, double(std::uint64_t(aDropped)));
}

// Computes |aStored| * aNumerator / aDenominator * 2^aExponent and applies the sign at the end.
// `aDenominator` must not be zero.
ScaledStoredInteger::ScaledStoredInteger(std::int64_t aStored, std::uint64_t aNumerator, std::uint64_t aDenominator,
                                         int aExponent, fxpModeRounding aRounding)
    : fStored(aStored)
{
    // The magnitude is at most 2^63 and the numerator is below 2^64, so the product fits 128 bits.
    const Uint128 product = Uint128{magnitude(aStored)} * aNumerator;
    Uint128 whole = product / aDenominator;
    const Uint128 rest = product % aDenominator;
    double fraction = double(std::uint64_t(rest)) / double(aDenominator);

    if (aExponent > 0) {
        // The remainder is scaled too, as it can yield further whole units. For 5 * 1/3 * 2^1,
        // whole 1 and rest 2 become 2 + 4/3, that is whole 3 and fraction 1/3.
        const Uint128 scaledRest = aExponent < 128 ? rest << aExponent : 0;
        whole = (aExponent < 128 ? whole << aExponent : 0) + scaledRest / aDenominator;
        fraction = double(std::uint64_t(scaledRest % aDenominator)) / double(aDenominator);
    } else if (aExponent < 0) {
        // The dropped bits join the fraction. For 7 * 1/2 * 2^-1, whole 3 and fraction 0.5 become
        // whole 1 and fraction 0.5 + 0.25.
        const Uint128 dropped = aExponent > -128 ? whole & lowBits(-aExponent) : whole;
        fraction = fractionOf(dropped, -aExponent) + fxpScalbn(aExponent, fraction);
        whole = aExponent > -128 ? whole >> -aExponent : 0;
    }
    // The sum of two rounded parts can reach the next integer.
    whole += Uint128(fraction);
    fraction -= std::floor(fraction);

    const bool negative = aStored < 0;
    // Only the whole part carries the sign; the fraction stays a magnitude. -1.75 is held as -1
    // and 0.75, and for -0.75 only `fStored` still tells the sign.
    fWhole = Int128(negative ? -whole : whole);
    fFraction = fraction;
    if (aRounding > FXP_ROUND_CONVERGENT) aRounding = FXP_ROUND_NEAR_CV;
    // Rounding needs the sign, whether the whole part is odd, and on which side of the half the fraction lies.
    const int quarters = fraction == 0.0 ? 0 : fraction < 0.5 ? 1 : fraction == 0.5 ? 2 : 3;
    // Only the parity and the quarters go through the rounding, in units of 1/4. For 3.5, odd is 1
    // and quarters is 2, so 6/4 rounds to 2 under a ties-to-even mode, and 3 - 1 + 2 gives 4.
    const int odd = int(fWhole % 2);
    fRounded = fWhole - odd + mpr::shiftRounded(odd * 4 + (negative ? -quarters : quarters), 2, aRounding);
}

namespace {

struct Factor {
    std::uint64_t numerator, denominator;
    int exponent;
};

Factor factorOf(ScalingBase const& aScaling)
{
    // The total slope is paired with exponent 0; only the slope adjustment still needs the fixed
    // exponent.
    if (const auto total = aScaling.TotalSlopeRationalApproximation()) return {total->first, total->second, 0};
    const auto adjustment = aScaling.SlopeAdjustRationalApproximation();
    return {adjustment->first, adjustment->second, aScaling.FixedExponent()};
}

} // namespace

ScaledStoredInteger::ScaledStoredInteger(std::int64_t aStored, ScalingBase const& aScaling, fxpModeRounding aRounding)
{
    const Factor factor = factorOf(aScaling);
    *this = ScaledStoredInteger(aStored, factor.numerator, factor.denominator, factor.exponent, aRounding);
}

bool ScaledStoredInteger::roundedExceedsInt64() const
{
    return fStored >= 0 ? fRounded >= Int128{1} << 63 : fRounded >> 64 != -1;
}

double ScaledStoredInteger::distanceTo(ScaledStoredInteger const& aOther) const
{
    // Unsigned, because the whole parts wrap at 128 bits and may lie that far apart.
    const Uint128 difference = Uint128(fWhole) - Uint128(aOther.fWhole),
                  further = fStored < 0 ? -difference : difference;
    const bool isFurther = Int128(further) >= 0;
    const double wholes = double(std::uint64_t(isFurther ? further : -further));
    // Skips adding and subtracting equal fractions, which could round a large whole distance.
    if (fFraction == aOther.fFraction) return wholes;
    return std::fabs(isFurther ? fFraction + wholes - aOther.fFraction : fFraction - (aOther.fFraction + wholes));
}

std::string ScaledStoredInteger::toString() const
{
    const auto high = [](Int128 aValue) { return static_cast<unsigned long>(Uint128(aValue) >> 64); };
    const auto low = [](Int128 aValue) { return static_cast<unsigned long>(aValue); };
    char text[256];
    utSNprintf(text, sizeof text, "Whole Part: [0x%lx, 0x%lx]\nFraction Part: %f\nRounded: [0x%lx, 0x%lx]\n",
               high(fWhole), low(fWhole), fFraction, high(fRounded), low(fRounded));
    return text;
}

std::ostream& operator<<(std::ostream& aStream, ScaledStoredInteger const& aValue)
{
    return aStream << aValue.toString();
}

static std::vector<std::int64_t> makePow2Table()
{
    std::vector<std::int64_t> values = {0};
    for (int bit = 0; bit <= 63; ++bit)
        for (const int beside : {-1, 0, 1})
            for (const int sign : {-1, 1}) {
                // Computed in 128 bits because 2^63 and its neighbour above do not fit 64. The
                // next line drops those, but keeps -2^63.
                const Int128 value = sign * ((Int128{1} << bit) + beside);
                if (value == std::int64_t(value)) values.push_back(std::int64_t(value));
            }
    // Small powers overlap, as 2^0 + 1 equals 2^1, and `std::unique` removes only adjacent
    // duplicates.
    std::ranges::sort(values);
    values.erase(std::unique(values.begin(), values.end()), values.end());
    return values;
}

// Both ends are inclusive and may come in either order. The range 5 to 9 gives 5, 7, 8 and 9,
// while 10 to 14 gives an empty result.
std::vector<std::int64_t> pow2DataVect(std::int64_t aFirst, std::int64_t aLast)
{
    static const std::vector<std::int64_t> table = makePow2Table();
    const auto [low, high] = std::minmax(aFirst, aLast);
    return {std::ranges::lower_bound(table, low), std::ranges::upper_bound(table, high)};
}

template <class Int> static std::vector<Int> spread(Int aFirst, Int aLast, std::size_t aCount)
{
    constexpr std::size_t kMost = 32768;
    if (aCount > kMost) fl_diag_terminate("aMaxNumElems <= 32768", __FILE__, __LINE__, __func__);

    const Int low = std::min(aFirst, aLast), high = std::max(aFirst, aLast);
    // Counts of 0 and 1 also give both ends. The code below needs `last` to be at least 2: with 1,
    // `last / 2` would be 0 and even a zero remainder would round up.
    if (aCount < 3) return {low, high};
    const std::uint64_t distance = std::uint64_t(high) - std::uint64_t(low);
    const std::uint64_t span =
        low < 0 && high >= 0 ? std::min<std::uint64_t>(distance, std::numeric_limits<std::int64_t>::max()) : distance;

    std::vector<Int> values;
    // Lists every integer, which can be one more than `aCount`: 0 to 3 with a count of 3 gives
    // four values.
    if (aCount >= span) {
        for (std::uint64_t step = 0; step <= distance; ++step) values.push_back(Int(std::uint64_t(low) + step));
        return values;
    }
    // For 0 to 10 with a count of 4, `last` is 3 and the points are 0, 4, 7 and 10.
    const std::uint64_t last = aCount - 1;
    std::uint64_t product;
    if (__builtin_mul_overflow(last, span, &product)) {
        // The step is truncated, so the end is appended separately and the last gap takes up the
        // difference.
        const auto step = std::uint64_t((double(high) - double(low)) / double(last));
        for (std::uint64_t index = 0; index < last; ++index) values.push_back(Int(std::uint64_t(low) + index * step));
        values.push_back(high);
    } else {
        // A remainder just below the half already rounds up.
        for (std::uint64_t index = 0; index <= last; ++index)
            values.push_back(Int(std::uint64_t(low) + index * span / last + (index * span % last >= last / 2)));
    }
    values.erase(std::unique(values.begin(), values.end()), values.end());
    return values;
}

std::vector<std::int64_t> linspaceRoundedUnique(std::int64_t aFirst, std::int64_t aLast, std::size_t aCount)
{
    return spread(aFirst, aLast, aCount);
}
std::vector<std::uint32_t> linspaceRoundedUnique(std::uint32_t aFirst, std::uint32_t aLast, std::size_t aCount)
{
    return spread(aFirst, aLast, aCount);
}

// Takes consecutive integers around zero and spreads the rest of the count over the remaining
// range. The values near powers of two come on top, so the result can be longer than `aCount`.
std::vector<std::int64_t> linspaceRoundedUnique_ZeroFocused_MergePow2(std::int64_t aFirst, std::int64_t aLast,
                                                                      std::size_t aCount)
{
    const auto [low, high] = std::minmax(aFirst, aLast);
    const std::int64_t half = std::int64_t(aCount / 2), quarter = std::int64_t(aCount / 4);

    std::vector<std::int64_t> values = pow2DataVect(low, high);
    const auto append = [&](std::vector<std::int64_t> const& aMore) {
        values.insert(values.end(), aMore.begin(), aMore.end());
    };
    if (low > 0 || high < 0 || aCount < 32 || aCount >= std::uint64_t(high) - std::uint64_t(low)) {
        append(linspaceRoundedUnique(low, high, aCount));
    } else {
        // For -1000 to 1000 with a count of 64, the dense run is -16 to 15, with 16 points spread
        // on each side. If zero is an end of the range, the run takes half the count on its one
        // side.
        const std::int64_t start = low == 0 ? 0 : std::max(low, high == 0 ? 1 - half : -quarter);
        const std::int64_t top = high == 0 ? 0 : std::min(high, (low == 0 ? half : quarter) - 1);
        const bool hasFront = low < start;
        const bool hasBack = high > top;
        // If the dense run already reaches one end, the other side gets both quarters.
        const std::int64_t tail = hasFront && hasBack ? quarter : half;
        if (hasFront) append(linspaceRoundedUnique(low, start - 1, std::size_t(tail)));
        for (std::int64_t value = start; value <= top; ++value) values.push_back(value);
        if (hasBack) append(linspaceRoundedUnique(top + 1, high, std::size_t(tail)));
    }
    std::ranges::sort(values);
    values.erase(std::unique(values.begin(), values.end()), values.end());
    return values;
}

} // namespace VARNEX::NumericUtilities
