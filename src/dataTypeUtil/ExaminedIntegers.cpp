/*
 * Chooses the stored integers on which a scaling constant is tested, and pairs each with its
 * scaled product. The constructor spreads samples over a range, `addPow2Boundaries` maps powers of
 * two among the products back to inputs, and `refined` hunts for inputs whose products almost hit
 * a rounding boundary. That hunt works on residues in integer arithmetic: `collectNear` walks from
 * an end of the range towards zero, and `RoundingZone` tells it how far it can jump. All of them
 * append to `fValues`, which may hold an input twice.
 */
#include "dataTypeUtil/ExaminedIntegers.h"

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/exception.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <optional>

namespace VARNEX {

using NumericUtilities::integerMultiplyMod;
using NumericUtilities::ScaledStoredInteger;

static constexpr std::int64_t kLowest = std::numeric_limits<std::int64_t>::min();
static constexpr std::int64_t kHighest = std::numeric_limits<std::int64_t>::max();

static std::pair<std::int64_t, std::int64_t> storedIntegerRange(fxpDataTypeProp const& aType)
{
    // The cap at 63 bits keeps the limits within a signed 64-bit integer, and the shift below
    // would overflow for 63. With 7 magnitude bits and a sign, the range is -128 to 127.
    const int bits = std::min(magnitudeBits(aType), 63);
    const std::int64_t high = bits == 63 ? kHighest : (std::int64_t{1} << bits) - 1;
    return {isSigned(aType) ? -high - 1 : 0, high};
}

std::pair<std::int64_t, std::int64_t> getInputStoredIntegerRange(fxpDataTypeProp const& aInType,
                                                                 fxpDataTypeProp const& aOutType,
                                                                 NormalizedScaling const& aNetSlope)
{
    const auto [inLow, inHigh] = storedIntegerRange(aInType);
    const auto [outLow, outHigh] = storedIntegerRange(aOutType);
    const auto fraction = *aNetSlope.SlopeAdjustRationalApproximation();
    const auto product = [&](std::int64_t aStored) {
        return ScaledStoredInteger(aStored, aNetSlope, FXP_ROUND_SIMPLEST);
    };
    // Swapping the fraction's two parts and negating the exponent divides by the net slope. For a
    // slope of 4 and an output limit of -128 the input limit is -32. Pairing low with low relies
    // on a positive slope.
    const auto preimage = [&](std::int64_t aStored) {
        return ScaledStoredInteger(aStored, fraction.second, fraction.first, -aNetSlope.FixedExponent(),
                                   FXP_ROUND_SIMPLEST);
    };
    const ScaledStoredInteger low = preimage(outLow), high = preimage(outHigh);
    const bool productsFit = !product(inLow).roundedExceedsInt64() && !product(inHigh).roundedExceedsInt64();
    // An output limit whose input does not fit in 64 bits has no usable rounded value. If the
    // products at both input ends fit, the whole input range is taken instead.
    if (productsFit && (low.roundedExceedsInt64() || high.roundedExceedsInt64())) return {inLow, inHigh};
    return {std::max(inLow, low.roundedValue()), std::min(inHigh, high.roundedValue())};
}

std::int64_t pow2AwayFromZero(std::int64_t aValue)
{
    // Zero needs its own case because `bit_ceil(0)` is 1.
    const std::uint64_t power = aValue == 0 ? 0 : std::bit_ceil(magnitude(aValue));
    return std::int64_t(aValue < 0 ? -power : power);
}

ExaminedIntegers::ExaminedIntegers(NormalizedScaling const& aNetSlope, fxpModeRounding aRounding, std::int64_t aLow,
                                   std::int64_t aHigh, std::size_t aCount)
    : fNetSlope(aNetSlope), fRounding(aRounding)
{
    fNetSlope.slopeSupportsRationalApproximation(); // computes the approximations that every sample uses
    for (const std::int64_t stored : NumericUtilities::linspaceRoundedUnique_ZeroFocused_MergePow2(aLow, aHigh, aCount))
        add(stored);
    fMin = ScaledStoredInteger(aLow, fNetSlope, fRounding);
    fMax = ScaledStoredInteger(aHigh, fNetSlope, fRounding);

    // The largest inputs of the range whose products are integers.
    const std::uint64_t denominator = fNetSlope.TotalSlopeRationalApproximation()->second;
    for (const std::int64_t end : {aLow, aHigh}) {
        // With a slope of 3/7 and an end of 127 this gives 126, whose product is exactly 54. An
        // end closer to zero than the denominator gives 0, which is skipped.
        const std::uint64_t multiple = magnitude(end) / denominator * denominator;
        if (multiple != 0) add(std::int64_t(end < 0 ? -multiple : multiple));
    }
}

void ExaminedIntegers::addPow2Boundaries()
{
    constexpr std::uint64_t kCoveredAlready = 32; // smaller magnitudes are among the samples around zero
    const std::int64_t first = fMin.roundedValue(), last = fMax.roundedValue();
    const auto [numerator, denominator] = *fNetSlope.SlopeAdjustRationalApproximation();

    std::int64_t power = pow2AwayFromZero(first);
    // Starts at the first power inside the product range: -100 is rounded to -128 and then halved
    // to -64.
    if (first < 0 && first != power) power /= 2;
    std::int64_t best = kLowest;
    while (last > power) {
        // Each power and its neighbours are divided by the slope and rounded both ways, which
        // gives the inputs on either side. For a slope of 3 and the power 128, the quotients of
        // 127, 128 and 129 yield the inputs 42 and 43, with products 126 and 129. As candidates
        // mostly rise, comparing with `best` drops repeats.
        for (std::int64_t offset = first < power ? -1 : 0; offset <= 1; ++offset)
            for (const fxpModeRounding side : {FXP_ROUND_FLOOR, FXP_ROUND_CEIL}) {
                const std::int64_t stored =
                    ScaledStoredInteger(power + offset, denominator, numerator, -fNetSlope.FixedExponent(), side)
                        .roundedValue();
                if (stored > best && magnitude(stored) >= kCoveredAlready && stored >= fMin.storedInteger() &&
                    stored <= fMax.storedInteger())
                    add(stored);
                best = std::max(best, stored);
            }
        // Doubling 2^62 would overflow. Below that, the powers run on through -2, -1, 0, 1, 2.
        if (power >= std::int64_t{1} << 62) return;
        power = power < 0 ? power / 2 : power == 0 ? 1 : power * 2;
    }
}

/// A residue is the fractional part of a product in units of 1/modulus; it grows by `step` from one input to the next.
/// The zone holds the residues near a rounding boundary: near an integer, or near one half for the nearest roundings.
struct RoundingZone {
    bool contains(std::uint64_t aResidue) const
    {
        // Zone around an integer wraps past 0, so it consists of the two ends of the residue
        // range.
        return nearest ? aResidue >= low && aResidue <= high : aResidue <= low || aResidue >= high;
    }

    /// Returns the residue of the input that is `aSteps` closer to zero.
    std::uint64_t after(std::uint64_t aResidue, std::uint64_t aSteps) const
    {
        const std::uint64_t down = integerMultiplyMod(aSteps, step, modulus);
        // Adding the modulus first avoids an unsigned wrap: with modulus 10, residue 2 and step 3,
        // the result is 9. The residue must be below the modulus, and the result is too.
        return aResidue >= down ? aResidue - down : aResidue + (modulus - down);
    }

    /// Returns how many steps towards zero first reach the zone, or `aMost` if the walk gets that far outside it. The
    /// result is empty if the residues cycle without entering the zone.
    std::optional<std::uint64_t> stepsInto(std::uint64_t aResidue, std::uint64_t aMost) const
    {
        constexpr int kMostRounds = 32768;
        if (aMost <= 1) return aMost;

        std::array<std::uint64_t, 3> seen;
        std::size_t seenCount = 0;
        std::uint64_t steps = 1;
        for (int round = 0;; ++round) {
            aResidue = after(aResidue, 1);
            const auto seenEnd = seen.begin() + seenCount;
            // Each residue determines the next, so meeting an early one again proves a cycle.
            // Three remembered residues keep the test cheap, and the limit on rounds also ends the
            // search with an empty result.
            if (round == kMostRounds || std::find(seen.begin(), seenEnd, aResidue) != seenEnd) return {};
            if (contains(aResidue)) return steps;
            if (seenCount < seen.size()) seen[seenCount++] = aResidue;

            // Jump down to just above the zone's upper end.
            const std::uint64_t gap = !nearest          ? aResidue - low
                                      : aResidue > high ? aResidue - high
                                                        : modulus + aResidue - high - 1;
            // With modulus 100, step 7, low 5 and high 95, residue 60 first moves to 53. The gap
            // of 48 allows 6 more steps, to 11, without passing the zone. The next round reaches
            // 4, so the result is 8 steps.
            if (step <= gap) {
                steps += gap / step;
                aResidue = after(aResidue, gap / step);
                if (contains(aResidue)) return steps;
            }
            if (++steps >= aMost) return aMost;
        }
    }

    std::uint64_t modulus, step, low, high;
    bool nearest;
};

ExaminedIntegers ExaminedIntegers::refined(double aDistance, std::uint64_t aBudget) const
{
    const auto [numerator, denominator] = *fNetSlope.TotalSlopeRationalApproximation();
    std::uint64_t modulus = denominator, step = numerator % denominator;
    // A step of 0 means an integer slope: no product has a fraction, so there is no boundary to
    // search for.
    if (span() <= aBudget || step == 0)
        return {fNetSlope, fRounding, fMin.storedInteger(), fMax.storedInteger(), std::size_t(aBudget)};

    std::uint64_t reach = std::max<std::uint64_t>(std::uint64_t(std::ceil(aDistance * double(denominator))), 1);
    // For 3/7 the modulus becomes 14 and the step 6, so one half is residue 7. The reach doubles
    // too, to cover the same distance.
    if (denominator % 2 != 0) { // one half must be an integer residue
        modulus *= 2;
        step = step * 2 % modulus;
        reach *= 2;
    }
    const bool nearest = fRounding == FXP_ROUND_NEAR || fRounding >= FXP_ROUND_NEAR_CV;
    const RoundingZone zone = nearest ? RoundingZone{modulus, step, modulus / 2 - reach, modulus / 2 + reach, true}
                                      : RoundingZone{modulus, step, reach, modulus - reach, false};

    ExaminedIntegers result = *this;
    std::vector<std::uint64_t> periods;
    // Both walks share `periods`, so distances found on the negative side are tried again on the
    // positive side.
    if (fMin.storedInteger() < 0) {
        aBudget /= 2;
        result.collectNear(zone, periods, fMin, aBudget);
    }
    result.collectNear(zone, periods, fMax, aBudget);
    return result;
}

/// Walks from one end of the range towards zero and adds the inputs in the zone. `aPeriods` collects the distances
/// between them. After 100 inputs, or if the shortest known distance that hits the zone is long, the walk jumps by that
/// distance without looking for a nearer input.
void ExaminedIntegers::collectNear(RoundingZone const& aZone, std::vector<std::uint64_t>& aPeriods,
                                   ScaledStoredInteger const& aStart, std::uint64_t aBudget)
{
    constexpr std::uint64_t kEnough = 100, kFar = 2047;
    const bool negative = aStart.storedInteger() < 0;
    std::uint64_t stored = magnitude(aStart.storedInteger()), previous = stored, count = 0;
    auto residue = std::uint64_t(std::nearbyint(double(aZone.modulus) * aStart.fraction()));
    while (stored != 0) {
        std::uint64_t step = 1;
        if (!aZone.contains(residue)) {
            const auto steps = aZone.stepsInto(residue, stored);
            if (!steps) return;
            step = *steps;
        } else {
            add(std::int64_t(negative ? -stored : stored));
            // This is 0 if the walk starts inside the zone, which is why zero periods are ignored
            // below.
            const std::uint64_t period = previous - stored;
            if (std::find(aPeriods.begin(), aPeriods.end(), period) == aPeriods.end()) aPeriods.push_back(period);
            ++count;
            previous = stored;

            std::uint64_t best = 0;
            for (const std::uint64_t known : aPeriods)
                if (known != 0 && (best == 0 || known < best) && aZone.contains(aZone.after(residue, known)))
                    best = known;
            // The known distance bounds the search for a shorter one and replaces it if that
            // search gives up.
            if (best != 0) step = count > kEnough || best > kFar ? best : aZone.stepsInto(residue, best).value_or(best);
        }
        if (count > aBudget || step >= stored) return;
        // Residue and stored integer must move by the same step, or the zone test would judge the
        // wrong input.
        residue = aZone.after(residue, step);
        stored -= step;
    }
}

std::string ExaminedIntegers::getStoredIntegerString() const
{
    // The opening bracket comes with the first value, so an empty list could not be printed
    // properly.
    if (fValues.empty()) fl_diag_terminate("!fRealDataVect.empty()", __FILE__, __LINE__, __func__);
    std::string text;
    for (ScaledStoredInteger const& value : fValues)
        text += (text.empty() ? "[" : ", ") + std::to_string(value.storedInteger());
    return text + "]\n";
}

} // namespace VARNEX
