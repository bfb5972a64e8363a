/*
 * Expresses the net slope of a fixed-point cast as an integer factor and an integer divisor, for
 * targets that can compute both in single words. The configuration and types are checked first,
 * then a fraction is sought within a tolerance, and last come the rounding of the division and the
 * word lengths. A step that fails ends the search with an empty result.
 */
#include "dataTypeUtil/netSlopeFraction.h"

#include "type_basic/ratSteps.h"
#include "util/exactMath.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/rat.h>

#include <bit>
#include <cmath>

using VARNEX::kRatTolerance;
using VARNEX::roundToInteger;

namespace {

// Equal slope adjustments are excluded because their net slope is a pure power of two. Missing
// hardware is excluded as well, and findRationalNetSlope relies on that when it dereferences the
// hardware pointer.
bool isExcluded(VarnexClientInterface const& aClient, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType)
{
    if (aClient.getNetSlopeCorrectionMethod() == FxpUseDivisionForNetSlopeComputation::Never ||
        aOutType.slopeAdjustmentFactor == aInType.slopeAdjustmentFactor || !isFixedPoint(aOutType) ||
        !isFixedPoint(aInType))
        return true;
    fxpProdHardware const* const hardware = aClient.getProductionHardware();
    if (hardware == nullptr || !hardware->isHWDeviceTypeMicropcessor()) return true;
    HWIntegerWordLengths const& model = *hardware->getHWIntegerWordlengths();
    return model.isMultiWord(unsigned(aInType.wordLength)) || model.isMultiWord(unsigned(aOutType.wordLength));
}

using Fraction = VARNEX::RatResult<double>;

/// Returns the net slope as a fraction. It first tries an integer or, below 1, the reciprocal of one.
std::optional<Fraction> fractionOf(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                                   bool aOnlyReciprocals)
{
    // An input adjustment of 1.5 at exponent 0 and an output adjustment of 1 at exponent -1 give
    // 1.5 * 2 = 3, hence the fraction 3/1.
    const double slope = fxpScalbn(aInType.fixedExponent - aOutType.fixedExponent,
                                   aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor);
    // Written as a negation so that NaN is rejected too.
    if (!(slope > 0.0) || std::isinf(slope)) return {};
    if (slope >= 1.0) {
        if (aOnlyReciprocals) return {};
        const double whole = roundToInteger(slope);
        if (std::fabs(1.0 - whole / slope) <= kRatTolerance) return Fraction{whole, 1.0};
    } else {
        // Derived from the types again, which avoids rounding the quotient twice. An input
        // adjustment of 1 and an output adjustment of 1.5, with the output's exponent larger by
        // one, give 3 and so the fraction 1/3.
        const double reciprocal = fxpScalbn(aOutType.fixedExponent - aInType.fixedExponent,
                                            aOutType.slopeAdjustmentFactor / aInType.slopeAdjustmentFactor);
        // The reciprocal of a tiny slope can overflow to infinity.
        if (!std::isfinite(reciprocal)) return {};
        const double whole = roundToInteger(reciprocal);
        if (std::fabs(1.0 - 1.0 / whole / slope) <= kRatTolerance) return Fraction{1.0, whole};
        if (aOnlyReciprocals) return {};
    }
    return VARNEX::rat(slope, kRatTolerance);
}

/// Whether the target's division rounds as `aRounding` asks. For unsigned numbers, floor and zero are the same.
bool divisionRounds(fxpModeRounding aRounding, bool aIsSigned, FxpHardwareRounding aHardware)
{
    if (!aIsSigned) return aRounding == FXP_ROUND_ZERO || aRounding == FXP_ROUND_FLOOR;
    // The two differ for negative quotients: -7 / 2 is -3 towards zero, but -4 with floor. Other
    // roundings, such as nearest, don't match a plain division.
    return (aHardware == HW_ROUND_ZERO && aRounding == FXP_ROUND_ZERO) ||
           (aHardware == HW_ROUND_FLOOR && aRounding == FXP_ROUND_FLOOR);
}

} // namespace

std::optional<RationalNetSlope> findRationalNetSlope(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                                     fxpDataTypeProp const& aInType, fxpModeRounding aRounding)
{
    constexpr double kMostNumerator = 2147483647;
    if (isExcluded(aClient, aOutType, aInType)) return {};
    const bool onlyReciprocals =
        aClient.getNetSlopeCorrectionMethod() == FxpUseDivisionForNetSlopeComputation::IntegerReciprocal;
    const std::optional<Fraction> fraction = fractionOf(aOutType, aInType, onlyReciprocals);
    if (!fraction || fraction->numerator > kMostNumerator) return {};

    fxpProdHardware const& hardware = *aClient.getProductionHardware();
    const double denominator = fraction->denominator;
    if (denominator != 1.0) {
        int exponent;
        if (fxpFrexp(denominator, &exponent) == 0.5) return {}; // a power of two needs no division
        // Has to be resolved before the check, which accepts only zero and floor. The resolved
        // mode also goes into the result.
        if (aRounding == FXP_ROUND_SIMPLEST) aRounding = VARNEX::resolveSimplestForDivision(aClient);
        if (!divisionRounds(aRounding, isSigned(aInType), hardware.getHWIntDivRndMode())) return {};
    }

    HWIntegerWordLengths& model = *hardware.getHWIntegerWordlengths();
    const auto typeFor = [&](double aNumber) {
        int bits;
        // The exponent is the number of bits in the integer: 5 is 0.625 * 2^3 and needs 3 bits, or
        // 4 with a sign.
        fxpFrexp(aNumber, &bits);
        const unsigned int length = model.getContainerWordLength(unsigned(bits) + isSigned(aInType), HW_CONTAINER_ANY);
        return makeFixedPoint(isSigned(aInType), int(length));
    };
    const fxpDataTypeProp numeratorType = typeFor(fraction->numerator), denominatorType = typeFor(denominator);
    const auto numerator = std::uint64_t(fraction->numerator);
    // The bits of both factors add up to a bound for the product: a numerator of 5 and a 16-bit
    // input need 19 bits. A numerator of 1 needs no multiplication, so the check below skips this
    // length then.
    const unsigned int product =
        model.getContainerWordLength(unsigned(std::bit_width(numerator) + aInType.wordLength), HW_CONTAINER_FROM_INT);
    if (model.isMultiWord(unsigned(numeratorType.wordLength)) ||
        model.isMultiWord(unsigned(denominatorType.wordLength)) ||
        (numerator != 1 && product > model.getBitsPerLargestInteger()))
        return {};
    return RationalNetSlope{numerator, Uint128(denominator), numeratorType, denominatorType, aRounding};
}
