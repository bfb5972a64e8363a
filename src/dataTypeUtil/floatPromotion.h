#pragma once

#include "client/VarnexClientInterface.h"
#include "type_basic/fxpDataTypeProp.h"

#include <cstdint>

/// Whether an operation on mixed types is computed in floating point, and in which format.

/// Whether the result is floating: yes, no (then it is fixed point), or not decided.
enum fxpDtRuleFloatPtStatus : std::int32_t {
    FXP_DTRULE_FLOATPT_YES = 0,
    FXP_DTRULE_FLOATPT_NO = 1,
    FXP_DTRULE_FLOATPT_UNDECIDED = 2,
};

namespace DatatypeRules {

/// The larger one wins.
enum class FloatPriority : std::int32_t { Half = 0, Single = 1, Double = 2 };

/// The floating type of a priority.
fxpDataTypeProp floatingType(FloatPriority aPriority);

/// What one type, or several together, ask for.
struct FloatPromotion {
    FloatPriority priority = FloatPriority::Half;
    fxpDtRuleFloatPtStatus status = FXP_DTRULE_FLOATPT_NO;

    bool isFloating() const { return status == FXP_DTRULE_FLOATPT_YES; }
    bool operator==(FloatPromotion const&) const = default;
};
FloatPromotion combine(FloatPromotion const& aFirst, FloatPromotion const& aSecond);

// The client may be null.

/// For the common type of several inputs.
FloatPromotion promotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);
/// For arithmetic: a scaled double counts as a double, and a half as a single unless the client computes in half.
FloatPromotion operationPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);
FloatPromotion combineForOperation(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                   FloatPromotion const& aSecond);

/// Whether half precision doesn't hold all values of a type.
bool typeExceedsHalf(fxpDataTypeProp const& aType);

/// The floating type in which a product or quotient is computed that involves these three types, in any order.
fxpDataTypeProp getMixedFloatMulDivOperationType(VarnexClientInterface const* aClient, fxpDataTypeProp const& aFirst,
                                                 fxpDataTypeProp const& aSecond, fxpDataTypeProp const& aThird);

} // namespace DatatypeRules
