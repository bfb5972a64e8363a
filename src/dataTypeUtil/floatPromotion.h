#pragma once

#include "client/VarnexClientInterface.h"
#include "export.h"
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
KTVARNEX_API fxpDataTypeProp floatingType(FloatPriority aPriority);

/// What one type, or several together, ask for.
struct FloatPromotion {
    FloatPriority priority = FloatPriority::Half;
    fxpDtRuleFloatPtStatus status = FXP_DTRULE_FLOATPT_NO;

    bool isFloating() const { return status == FXP_DTRULE_FLOATPT_YES; }
    bool operator==(FloatPromotion const&) const = default;
};
KTVARNEX_API FloatPromotion combine(FloatPromotion const& aFirst, FloatPromotion const& aSecond);

// The client may be null.

/// For the common type of several inputs.
KTVARNEX_API FloatPromotion promotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);
/// For arithmetic: a scaled double counts as a double, and a half as a single unless the client computes in half.
KTVARNEX_API FloatPromotion operationPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);
KTVARNEX_API FloatPromotion combineForOperation(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                                FloatPromotion const& aSecond);

/// Whether half precision doesn't hold all values of a type.
KTVARNEX_API bool typeExceedsHalf(fxpDataTypeProp const& aType);

/// The floating type in which a product or quotient is computed that involves these three types, in any order.
KTVARNEX_API fxpDataTypeProp getMixedFloatMulDivOperationType(VarnexClientInterface const* aClient,
                                                              fxpDataTypeProp const& aFirst,
                                                              fxpDataTypeProp const& aSecond,
                                                              fxpDataTypeProp const& aThird);

/// The net scaling of a cast between a single or half and any other type but a double.
struct CastScaling {
    double netSlope;
    double netSlopeAdjustment;
    double netBias;
    bool strictSingle;
};

/// The precision in which such a cast is exact enough.
KTVARNEX_API FloatPriority mixedCastPriority(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                                             CastScaling const& aScaling);

} // namespace DatatypeRules
