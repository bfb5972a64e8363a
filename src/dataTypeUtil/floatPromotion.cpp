/*
 * Chooses the floating format for operations on mixed types by testing whether half or single
 * precision can take their values. The client's rule gives each type a priority, with
 * typeExceedsHalf deciding where the rule leaves it open. A half is then raised to single if the
 * client doesn't support strict half, and the largest priority wins. typeExceedsSingle is the
 * matching test for single, which also looks at a net slope and bias.
 */
#include <ktvarnex/dataTypeUtil/floatPromotion.h>

#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/arithmetic.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktplatform/half.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cmath>

namespace DatatypeRules {

void FloatingPointPromotionResult::toOutputFxpDataType(fxpDataTypeProp& aType) const
{
    if (needPromoteToFloat()) aType = floatingType(priority);
}

FloatingPointPromotionRule::~FloatingPointPromotionRule() = default;

bool typeExceedsHalf(fxpDataTypeProp const& aType)
{
    using namespace half_scalar;
    if (isBoolean(aType) || isHalf(aType)) return false;
    if (isFloating(aType)) return true;
    if (aType.mode == FXP_MODE_HALF &&
        (aType.exponentBits > 5 || (aType.exponentBits == 5 && (aType.wordLength < 5 || aType.wordLength > 16))))
        return true;

    const int bits = magnitudeBits(aType);
    // Summed in 64 bits so that a large exponent can't overflow an int. Twelve magnitude bits at
    // exponent 4 reach 16 and so exceed half.
    if ((isFixedPoint(aType) && bits > 15) || std::int64_t{bits} + aType.fixedExponent > 15) return true;
    // Calculates in half precision itself, so an overflow in the slope, the product or the bias
    // shows up as a value that isn't finite. Lost precision doesn't count. The value is linear in
    // the stored integer, so testing both ends is enough.
    const auto isFiniteAsHalf = [&](Int128 aStored) {
        const half_t slope = impl::convertDoubleToHalf(totalSlope(aType));
        const half_t stored = impl::convertInt64ToHalf(std::int64_t(aStored));
        return isfinite(slope * stored + impl::convertDoubleToHalf(aType.bias));
    };
    return !isFiniteAsHalf(mpr::minStored<Int128>(aType)) || !isFiniteAsHalf(mpr::maxStored<Int128>(aType));
}

FloatPriority floatPriorityFromCustomRule(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType)
{
    if (aClient == nullptr) return FloatPriority::Half;
    fxpDataTypeProp type = aType;
    fxpChangeScaledDoubleToFixpt(&type);
    const auto rule = std::int32_t(aClient->getCustomFloatOutputTypeRule());
    // Rule 0 gives single and rule 2 half, whatever the type; under other rules the range of the
    // type decides.
    const bool isSingle = rule == 0 || (rule != 2 && typeExceedsHalf(type));
    return isSingle ? FloatPriority::Single : FloatPriority::Half;
}

void adjustHalfPriorityForStrictHalf(VarnexClientInterface const* aClient, FloatPriority& aPriority)
{
    if (aPriority == FloatPriority::Half && !clientSupportsStrictHalf(aClient)) aPriority = FloatPriority::Single;
}

fxpDataTypeProp getMixedFloatMulDivOperationType(VarnexClientInterface const* aClient, fxpDataTypeProp const& aFirst,
                                                 fxpDataTypeProp const& aSecond, fxpDataTypeProp const& aThird)
{
    fxpDataTypeProp const* const types[] = {&aFirst, &aSecond, &aThird};
    const auto fitsSingle = [](fxpDataTypeProp const* aType) {
        return fxpDataTypeUseStrictSingleIfNeeded(aType, isStrictSingleMathOn());
    };
    const auto isWide = [](fxpDataTypeProp const* aType) { return isFloatingButNotHalf(*aType); };
    if (std::ranges::any_of(types, isWide)) return std::ranges::all_of(types, fitsSingle) ? kSingleType : kDoubleType;

    FloatPriority priority = FloatPriority::Half;
    for (fxpDataTypeProp const* type : types) {
        FloatPriority custom = floatPriorityFromCustomRule(aClient, *type);
        // Tested before the adjustment for strict half, so a type that is raised to single only
        // there doesn't lead to a double.
        if (custom == FloatPriority::Single && !fitsSingle(type)) return kDoubleType;
        adjustHalfPriorityForStrictHalf(aClient, custom);
        priority = std::max(priority, custom);
    }
    return floatingType(priority);
}

bool typeExceedsSingle(fxpDataTypeProp const& aType, double aNetSlope, double aNetSlopeAdjustment, double aNetBias)
{
    const int bits = magnitudeBits(aType), exponentBits = int(aType.exponentBits);
    if (std::isinf(float(aNetSlope)) || aNetSlope < kSingleFormat.smallestNormal || isDoubleOrScaledDouble(aType) ||
        (isFixedPoint(aType) && bits > kSingleFormat.largestExponent))
        return true;
    if (aType.mode == FXP_MODE_HALF &&
        (exponentBits > 8 || (exponentBits == 8 && (aType.wordLength < 8 || aType.wordLength > 32))))
        return true;
    // Without a bias only the range matters. With one, the sum has to be exact too: a net bias of
    // 0.1 changes on its way through float and so exceeds single, while 0.5 doesn't.
    if (aNetBias == 0.0) return false;
    return aNetSlopeAdjustment != 1.0 || double(float(aNetBias)) != aNetBias ||
           (isFixedPoint(aType) && bits > kSingleFormat.mantissaBits) ||
           (aType.mode == FXP_MODE_HALF && aType.wordLength - exponentBits > kSingleFormat.mantissaBits);
}

} // namespace DatatypeRules
