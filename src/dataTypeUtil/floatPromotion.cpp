#include <ktvarnex/dataTypeUtil/floatPromotion.h>

#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/arithmetic.h"
#include "mpr/exact/element.h"
#include "ownNames.h"

#include <ktplatform/half.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace DatatypeRules {

fxpDataTypeProp floatingType(FloatPriority aPriority)
{
    return aPriority == FloatPriority::Half     ? kHalfType
           : aPriority == FloatPriority::Single ? kSingleType
                                                : kDoubleType;
}

FloatPromotion combine(FloatPromotion const& aFirst, FloatPromotion const& aSecond)
{
    const bool isFloating = aFirst.isFloating() || aSecond.isFloating();
    return {std::max(aFirst.priority, aSecond.priority), isFloating ? FXP_DTRULE_FLOATPT_YES : FXP_DTRULE_FLOATPT_NO};
}

bool typeExceedsHalf(fxpDataTypeProp const& aType)
{
    using namespace half_scalar;
    if (isBoolean(aType) || isHalf(aType)) return false;
    if (isFloating(aType)) return true;
    if (aType.mode == FXP_MODE_HALF &&
        (aType.exponentBits > 5 || (aType.exponentBits == 5 && (aType.wordLength < 5 || aType.wordLength > 16))))
        return true;

    const int bits = aType.wordLength - isSigned(aType);
    if ((isFixedPoint(aType) && bits > 15) || std::int64_t{bits} + aType.fixedExponent > 15) return true;
    const auto isFiniteAsHalf = [&](Int128 aStored) {
        const half_t slope = impl::convertDoubleToHalf(totalSlope(aType));
        const half_t stored = impl::convertInt64ToHalf(std::int64_t(aStored));
        return isfinite(slope * stored + impl::convertDoubleToHalf(aType.bias));
    };
    return !isFiniteAsHalf(mpr::minStored<Int128>(aType)) || !isFiniteAsHalf(mpr::maxStored<Int128>(aType));
}

/// What halves and types that aren't floating ask for is the client's choice.
static FloatPriority customPriority(VarnexClientInterface const* aClient, fxpDataTypeProp aType)
{
    if (aClient == nullptr) return FloatPriority::Half;
    fxpChangeScaledDoubleToFixpt(&aType);
    const auto rule = std::int32_t(aClient->getCustomFloatOutputTypeRule());
    const bool isSingle = rule == 0 || (rule != 2 && typeExceedsHalf(aType));
    return isSingle ? FloatPriority::Single : FloatPriority::Half;
}

FloatPromotion promotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType)
{
    if (isSingleMode(aType)) return {FloatPriority::Single, FXP_DTRULE_FLOATPT_YES};
    if (isDoubleMode(aType)) return {FloatPriority::Double, FXP_DTRULE_FLOATPT_YES};
    const bool isFloating = aType.mode == FXP_MODE_HALF;
    return {customPriority(aClient, aType), isFloating ? FXP_DTRULE_FLOATPT_YES : FXP_DTRULE_FLOATPT_NO};
}

FloatPromotion operationPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType)
{
    if (isScaledDouble(aType)) return {FloatPriority::Double, FXP_DTRULE_FLOATPT_YES};
    return promotionOf(aClient, aType);
}

static FloatPriority withoutLooseHalf(VarnexClientInterface const* aClient, FloatPriority aPriority)
{
    return aPriority == FloatPriority::Half && !clientSupportsStrictHalf(aClient) ? FloatPriority::Single : aPriority;
}

FloatPromotion combineForOperation(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                   FloatPromotion const& aSecond)
{
    const FloatPromotion both = combine(aFirst, aSecond);
    return {withoutLooseHalf(aClient, both.priority), both.status};
}

fxpDataTypeProp getMixedFloatMulDivOperationType(VarnexClientInterface const* aClient, fxpDataTypeProp const& aFirst,
                                                 fxpDataTypeProp const& aSecond, fxpDataTypeProp const& aThird)
{
    fxpDataTypeProp const* const types[] = {&aFirst, &aSecond, &aThird};
    const auto fitsSingle = [](fxpDataTypeProp const* aType) {
        return fxpDataTypeUseStrictSingleIfNeeded(aType, isStrictSingleMathOn());
    };
    const auto isWide = [](fxpDataTypeProp const* aType) { return isFloating(*aType) && !isHalf(*aType); };
    if (std::ranges::any_of(types, isWide)) return std::ranges::all_of(types, fitsSingle) ? kSingleType : kDoubleType;

    FloatPriority priority = FloatPriority::Half;
    for (fxpDataTypeProp const* type : types) {
        const FloatPriority custom = customPriority(aClient, *type);
        if (custom == FloatPriority::Single && !fitsSingle(type)) return kDoubleType;
        priority = std::max(priority, withoutLooseHalf(aClient, custom));
    }
    return floatingType(priority);
}

/// Whether single precision would change the result of a cast.
static bool typeExceedsSingle(fxpDataTypeProp const& aType, CastScaling const& aScaling)
{
    const int bits = aType.wordLength - isSigned(aType), exponentBits = int(aType.exponentBits);
    if (std::isinf(float(aScaling.netSlope)) || aScaling.netSlope < double(std::numeric_limits<float>::min()) ||
        (isFixedPoint(aType) && bits > 127))
        return true;
    if (aType.mode == FXP_MODE_HALF &&
        (exponentBits > 8 || (exponentBits == 8 && (aType.wordLength < 8 || aType.wordLength > 32))))
        return true;
    if (aScaling.netBias == 0.0) return false;
    return aScaling.netSlopeAdjustment != 1.0 || double(float(aScaling.netBias)) != aScaling.netBias ||
           (isFixedPoint(aType) && bits > 24) || (aType.mode == FXP_MODE_HALF && aType.wordLength - exponentBits > 24);
}

/// Whether half precision is good enough for one side of a cast.
static bool halfServes(fxpDataTypeProp const& aType, CastScaling const& aScaling)
{
    using namespace half_scalar;
    const half_t slope = impl::convertDoubleToHalf(aScaling.netSlope);
    if (!isfinite(slope) || isSingleMode(aType) || (isFixedPoint(aType) && typeExceedsHalf(aType))) return false;
    if (aScaling.netSlope <= 0x1p-14) { // subnormal: fewer bits are left
        const double rounded = impl::convertHalfToDouble(slope);
        if (std::fabs(rounded - aScaling.netSlope) > std::exp2(std::ceil(std::log2(rounded)) - 11)) return false;
    }
    if (aScaling.netBias == 0.0) return true;

    constexpr int kExactBits = 12;
    const int exponentBits = int(aType.exponentBits);
    return aScaling.netSlopeAdjustment == 1.0 && isfinite(impl::convertDoubleToHalf(aScaling.netBias)) &&
           !(isFixedPoint(aType) && aType.wordLength - isSigned(aType) >= kExactBits) &&
           !(aType.mode == FXP_MODE_HALF && (aType.wordLength - exponentBits >= kExactBits || exponentBits >= 6));
}

FloatPriority mixedCastPriority(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                                CastScaling const& aScaling)
{
    const auto priorityOf = [&](fxpDataTypeProp const& aType) {
        if (halfServes(aType, aScaling)) return FloatPriority::Half;
        return !aScaling.strictSingle && typeExceedsSingle(aType, aScaling) ? FloatPriority::Double
                                                                            : FloatPriority::Single;
    };
    // The output only has a say when the input is an integer that a half holds.
    FloatPriority priority = priorityOf(aInType);
    if (isFixedPointOrBoolean(aInType) && priority == FloatPriority::Half) priority = priorityOf(aOutType);
    return withoutLooseHalf(nullptr, priority);
}

} // namespace DatatypeRules
