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

/// The promotion that one input asks of a common type. A scaled double counts as fixed point.
FloatPromotion promotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);

/// The promotion that one operand asks of an arithmetic operation. A scaled double counts as a double.
FloatPromotion operationPromotionOf(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType);

/// Like `combine`, but half becomes single unless the client computes in half.
FloatPromotion combineForOperation(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                   FloatPromotion const& aSecond);

/// If an operation on two inputs has a floating output, writes that type and returns true.
bool selectFloatingOutput(VarnexClientInterface const* aClient, fxpDataTypeProp& aOutType,
                          fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);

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

/// The input decides alone, unless it is fixed point and half precision suffices for it.
FloatPromotion combineForMixedCast(VarnexClientInterface const* aClient, FloatPromotion const& aIn,
                                   FloatPromotion const& aOut);

/// The floating format in which the whole cast is computed.
FloatPriority mixedCastPriority(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
                                CastScaling const& aScaling);

} // namespace DatatypeRules
