/*
 * Ranks operands by the floating format they need and by whether they force floating point at all.
 * An operand first yields a promotion, a pair of priority and status; two such pairs are then
 * merged, and only afterwards is half raised to single for clients that do not compute in half.
 * Casts between floating and other types follow their own path, where the net slope and bias also
 * count and the input outweighs the output.
 */
#include "dataTypeUtil/promotionSteps.h"

#include "dataTypeUtil/selectionSteps.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktplatform/half.h>
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>

#include <algorithm>
#include <cmath>

namespace DatatypeRules {

fxpDataTypeProp floatingType(FloatPriority aPriority)
{
    return aPriority == FloatPriority::Half     ? kHalfType
           : aPriority == FloatPriority::Single ? kSingleType
                                                : kDoubleType;
}

FloatPromotion combine(FloatPromotion const& aFirst, FloatPromotion const& aSecond)
{
    const bool isFloating = aFirst.needPromoteToFloat() || aSecond.needPromoteToFloat();
    // The status does not depend on which side had the higher priority: a fixed-point side with
    // Double and a floating side with Half give Double and YES. The maximum is the wider format
    // only while the enumerators rise from Half to Double.
    return {std::max(aFirst.priority, aSecond.priority), isFloating ? FXP_DTRULE_FLOATPT_YES : FXP_DTRULE_FLOATPT_NO};
}

FloatPromotion promotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType)
{
    if (isSingleMode(aType)) return {FloatPriority::Single, FXP_DTRULE_FLOATPT_YES};
    if (isDoubleMode(aType)) return {FloatPriority::Double, FXP_DTRULE_FLOATPT_YES};
    const bool isFloating = aType.mode == FXP_MODE_HALF;
    // Fixed-point types carry a priority too, though their status stays NO; it still takes part in
    // the maximum when promotions are combined.
    return {floatPriorityFromCustomRule(aClient, aType), isFloating ? FXP_DTRULE_FLOATPT_YES : FXP_DTRULE_FLOATPT_NO};
}

FloatPromotion operationPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType)
{
    if (isScaledDouble(aType)) return {FloatPriority::Double, FXP_DTRULE_FLOATPT_YES};
    return promotionOf(aClient, aType);
}

FloatPromotion combineForOperation(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                   FloatPromotion const& aSecond)
{
    FloatPromotion both = combine(aFirst, aSecond);
    adjustHalfPriorityForStrictHalf(aClient, both.priority);
    return both;
}

/// Whether half precision is good enough for one side of a cast.
static bool halfServes(fxpDataTypeProp const& aType, CastScaling const& aScaling)
{
    using namespace half_scalar;
    const half_t slope = impl::convertDoubleToHalf(aScaling.netSlope);
    // A slope too large for half has become infinite by now: 100000 is refused, as the largest
    // finite half is 65504.
    if (!isfinite(slope) || isSingleMode(aType) || (isFixedPoint(aType) && typeExceedsHalf(aType))) return false;
    if (aScaling.netSlope <= kHalfFormat.smallestNormal) { // a subnormal half has fewer significant bits
        const double rounded = impl::convertHalfToDouble(slope);
        // The allowed error shrinks with the rounded slope. A positive slope that rounds to 0 gets
        // a tolerance of exp2(-infinity) = 0 and is refused.
        if (std::fabs(rounded - aScaling.netSlope) >
            std::exp2(std::ceil(std::log2(rounded)) - kHalfFormat.mantissaBits))
            return false;
    }
    if (aScaling.netBias == 0.0) return true;

    constexpr int kExactBits = 12;
    const int exponentBits = int(aType.exponentBits);
    // With a bias, a half of 16 bits with 5 exponent bits passes, since 16 - 5 = 11 is below 12; a
    // fixed-point type may have at most 11 magnitude bits.
    return aScaling.netSlopeAdjustment == 1.0 && isfinite(impl::convertDoubleToHalf(aScaling.netBias)) &&
           !(isFixedPoint(aType) && magnitudeBits(aType) >= kExactBits) &&
           !(aType.mode == FXP_MODE_HALF && (aType.wordLength - exponentBits >= kExactBits || exponentBits >= 6));
}

FloatPromotion mixedCastPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType,
                                    CastScaling const& aScaling)
{
    if (isDoubleOrScaledDouble(aType)) return operationPromotionOf(aClient, aType);
    const bool isFloating = hasFloatingPointMode(aType);
    const fxpDtRuleFloatPtStatus status = isFloating ? FXP_DTRULE_FLOATPT_YES : FXP_DTRULE_FLOATPT_NO;
    if (halfServes(aType, aScaling)) return {FloatPriority::Half, status};
    // With strictSingle set, the answer stops at single and the test for double is not even run.
    const bool needsDouble = !aScaling.strictSingle &&
                             typeExceedsSingle(aType, aScaling.netSlope, aScaling.netSlopeAdjustment, aScaling.netBias);
    return {needsDouble ? FloatPriority::Double : FloatPriority::Single, status};
}

FloatPromotion combineForMixedCast(VarnexClientInterface const* aClient, FloatPromotion const& aIn,
                                   FloatPromotion const& aOut)
{
    if (!aIn.needPromoteToFloat() && aIn.priority == FloatPriority::Half)
        return combineForOperation(aClient, aIn, aOut);
    // The output's needs are dropped here: an input that asks for Single beside an output that
    // asks for Double gives Single.
    FloatPromotion result = {aIn.priority, FXP_DTRULE_FLOATPT_YES};
    adjustHalfPriorityForStrictHalf(aClient, result.priority);
    return result;
}

FloatPriority mixedCastPriority(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                                CastScaling const& aScaling)
{
    const FloatPromotion in = mixedCastPromotionOf(nullptr, aInType, aScaling);
    return combineForMixedCast(nullptr, in, mixedCastPromotionOf(nullptr, aOutType, aScaling)).priority;
}

bool selectFloatingOutput(VarnexClientInterface const* aClient, fxpDataTypeProp& aOutType,
                          fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    fxpDtRuleFloatPtStatus status;
    fxpDataTypeRuleFloatPriority(aClient, aOutType, &aFirst, &aSecond, &status);
    return status == FXP_DTRULE_FLOATPT_YES;
}

} // namespace DatatypeRules
