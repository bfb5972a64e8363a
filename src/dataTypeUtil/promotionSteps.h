#pragma once

#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>

/// The steps by which operands decide whether, and in which format, an operation is computed in floating point.

namespace DatatypeRules {

/// The floating type of a priority.
fxpDataTypeProp floatingType(FloatPriority aPriority);

using FloatPromotion = FloatingPointPromotionResult;

FloatPromotion combine(FloatPromotion const& aFirst, FloatPromotion const& aSecond);

// The client may be null.

/// For the common type of several inputs.
FloatPromotion promotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);

/// For arithmetic: a scaled double counts as a double, and a half as a single unless the client computes in half.
FloatPromotion operationPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);

FloatPromotion combineForOperation(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                   FloatPromotion const& aSecond);

/// The net scaling of a cast between a floating type and any other.
struct CastScaling {
    double netSlope;
    double netSlopeAdjustment;
    double netBias;
    bool strictSingle;
};

/// The precision that one side of such a cast needs.
FloatPromotion mixedCastPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType,
                                    CastScaling const& aScaling);

/// The output only has a say when the input is an integer that a half holds.
FloatPromotion combineForMixedCast(VarnexClientInterface const* aClient, FloatPromotion const& aIn,
                                   FloatPromotion const& aOut);

/// The precision in which the whole cast is exact enough.
FloatPriority mixedCastPriority(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                                CastScaling const& aScaling);

} // namespace DatatypeRules
