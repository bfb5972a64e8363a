#pragma once

#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>

/// The steps by which operands decide whether, and in which format, an operation is computed in floating point.

namespace DatatypeRules {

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

/// The net scaling of a cast between a single or half and any other type but a double.
struct CastScaling {
    double netSlope;
    double netSlopeAdjustment;
    double netBias;
    bool strictSingle;
};

/// The precision in which such a cast is exact enough.
FloatPriority mixedCastPriority(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                                CastScaling const& aScaling);

} // namespace DatatypeRules
