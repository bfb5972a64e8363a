#include "UnifiedDatatypeRules/ExactBounds.h"

#include "UnifiedDatatypeRules/RangeEvaluation.h"
#include "UnifiedDatatypeRules/ruleSteps.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "util/exactMath.h"

#include <ktvarnex/type_basic/ScalingBase.h>

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

using VARNEX::NormalizedScaling;

namespace DatatypeRules::FullPrecisionUtilities {

namespace {

struct Interval {
    Integer low, high;
};

Interval hull(std::initializer_list<Integer> aValues) { return {std::min(aValues), std::max(aValues)}; }

Interval operator*(Interval const& a, Interval const& b)
{
    return hull({a.low * b.low, a.low * b.high, a.high * b.low, a.high * b.high});
}
Interval operator*(Interval const& a, Integer const& b) { return hull({a.low * b, a.high * b}); }
Interval operator+(Interval const& a, Interval const& b) { return {a.low + b.low, a.high + b.high}; }

Interval storedIntegersOf(Signal const& aInput)
{
    const auto stored = [](FXP::DataValue const& aEnd) {
        return storedInteger(aEnd.getFatVal(), aEnd.getDataType().getFxpDataTypeProp());
    };
    return hull({stored(aInput.Range()->getMin()), stored(aInput.Range()->getMax())});
}

/// Returns the reciprocals of an interval's non-zero integers, as numerators and their positive denominator.
std::pair<Interval, Integer> reciprocalsOf(Interval const& aInterval)
{
    if (aInterval.low < 0 && aInterval.high > 0) return {{-1, 1}, 1};
    const Integer low = aInterval.low == 0 ? 1 : aInterval.low, high = aInterval.high == 0 ? -1 : aInterval.high;
    return {{low, high}, low * high};
}

/// Returns an interval of integers times a factor and 2^aExponent.
ExactBounds scaled(Interval const& aInterval, double aFactor, std::int64_t aExponent)
{
    auto [mantissa, type] = mpr::exactFloat(aFactor);
    type.fixedExponent = checkedInt(type.fixedExponent + aExponent);
    const auto [low, high] = aInterval * mantissa;
    return {{low, type}, {high, type}};
}

} // namespace

bool ExactBounds::fitIn(fxpDataTypeProp const& aType) const
{
    return mpr::cast(low, aType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE).event == mpr::Event::none &&
           mpr::cast(high, aType, FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE).event == mpr::Event::none;
}

ExactBounds boundsOfSum(PortProperties const& aInputs, unsigned long aCopies, fxpDataTypeProp const& aType)
{
    // The terms are added on one grid. It holds them exactly, unless they lie so far apart that this would take very
    // long.
    constexpr int kRatioBits = 48, kFarApart = 1 << 16;
    int grid = aType.fixedExponent - kRatioBits;
    for (Signal const& input : aInputs) grid = std::max(grid, input.DataType()->fixedExponent - kFarApart);

    const auto term = [&](Interval const& aStored, double aSlope, std::int64_t aExponent) {
        // The sum's slope is a common divisor of the inputs' slopes, so their ratio has few bits: 1.1 / 0.1 is 11.
        // Rounding removes the error that the two doubles carry.
        const double ratio = std::round(std::ldexp(aSlope / aType.slopeAdjustmentFactor, kRatioBits));
        const ExactBounds bounds = scaled(aStored, ratio, aExponent - kRatioBits);
        return Interval{mpr::roundTo(bounds.low, grid, FXP_ROUND_FLOOR),
                        mpr::roundTo(bounds.high, grid, FXP_ROUND_CEIL)};
    };

    Interval sum, imaginary;
    for (Signal const& input : aInputs) {
        const Integer weight = isMinusInput(input) ? -Integer(aCopies) : Integer(aCopies);
        const NormalizedScaling scaling(*input.DataType());
        const Interval part =
            term(storedIntegersOf(input) * weight, scaling.SlopeAdjustmentFactor(), scaling.FixedExponent());
        sum = sum + part;
        if (isComplex(input)) {
            imaginary = imaginary + part;
        } else if (scaling.Bias() != 0.0) {
            // A real input adds 0 to the imaginary part. In a sum without the biases, that is its negative bias.
            int exponent;
            const double mantissa = fxpFrexp(scaling.Bias(), &exponent);
            imaginary = imaginary + term(Interval{-1, -1} * weight, mantissa, exponent);
        }
    }
    if (std::ranges::any_of(aInputs, isComplex)) sum = hull({sum.low, sum.high, imaginary.low, imaginary.high});
    return scaled(sum, 1.0, grid);
}

std::optional<ExactBounds> boundsOfProduct(PortProperties const& aInputs, int aCopies, Integer const& aTerms,
                                           fxpDataTypeProp const& aType)
{
    // The real-world product lies in `product` times `slope`, divided by `denominator`.
    Interval product = {aTerms, aTerms};
    Integer denominator = 1;
    NormalizedScaling slope(1.0, 0, 0.0);
    int complexFactors = 0, complexDivisors = 0;
    for (Signal const& input : aInputs) {
        Interval factor = storedIntegersOf(input);
        Integer below = 1;
        NormalizedScaling scaling(*input.DataType());
        if (isDivideInput(input)) {
            if (factor.low == 0 && factor.high == 0) return {};
            std::tie(factor, below) = reciprocalsOf(factor);
            scaling = {1.0 / scaling.SlopeAdjustmentFactor(), -scaling.FixedExponent(), 0.0};
        }
        if (isComplex(input)) (isDivideInput(input) ? complexDivisors : complexFactors) += aCopies;
        for (int copy = 0; copy < aCopies; ++copy) {
            product = product * factor;
            denominator = denominator * below;
        }
        // This rounds as the slope of `aType` was rounded, so that the two cancel exactly.
        slope = {slope.SlopeAdjustmentFactor() * fxpPow(scaling.SlopeAdjustmentFactor(), aCopies),
                 slope.FixedExponent() + scaling.FixedExponent() * aCopies, 0.0};
    }

    // Two complex factors give the difference and the sum of two real products. With k of them, a part is largest when
    // each factor is a multiple of 1 + i, and the parts of (1 + i)^k are at most 2^floor(k / 2).
    const auto [low, high] = product;
    if (complexFactors == 2) product = hull({low - high, high - low, low + low, high + high});
    if (complexFactors > 2) product = product * (Integer(1) << complexFactors / 2);
    // A complex divisor gives at most the magnitude that a real one gives, with either sign. A real number gets only
    // half of that if neither part of the divisor can be zero.
    if (complexFactors > 2 || complexDivisors > 0) product = product * Interval{-1, 1};
    if (complexFactors == 0 && complexDivisors == 1 &&
        !bool(std::ranges::find_if(aInputs, isComplex)->Range()->checkZeroInRange()))
        denominator = denominator << 1;

    // The quotient is rounded outwards, with more significant bits than a limited type has.
    const std::int64_t fractionBits = denominator.length() + FXP_MAX_BITS;
    const auto quotient = [&](Integer const& aEnd, fxpModeRounding aRounding) {
        return mpr::shiftRounded(mpr::quotientInQuarters(aEnd << (fractionBits + 1), denominator), 2, aRounding);
    };
    return scaled({quotient(product.low, FXP_ROUND_FLOOR), quotient(product.high, FXP_ROUND_CEIL)},
                  slope.SlopeAdjustmentFactor() / aType.slopeAdjustmentFactor, slope.FixedExponent() - fractionBits);
}

} // namespace DatatypeRules::FullPrecisionUtilities
