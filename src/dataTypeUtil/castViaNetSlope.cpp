#include "dataTypeUtil/castViaNetSlope.h"

#include "client/raiseEvent.h"
#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/element.h"
#include "ownNames.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>
#include <ktvarnex/dataTypeUtil/castIntermediateType.h>
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include <cmath>

using mpr::ExactValue;

namespace {

void store(VarnexClientInterface& aClient, Integer& aOut, mpr::Fitted<Integer> const& aResult)
{
    aOut = aResult.value;
    raiseEvent(aClient, aResult.event);
}

void storeQuotient(VarnexClientInterface& aClient, Integer& aOut, mpr::Quotient const& aResult)
{
    if (aResult.eventComesFirst) raiseEvent(aClient, aResult.event);
    aOut = aResult.value;
    if (!aResult.eventComesFirst) raiseEvent(aClient, aResult.event);
}

/// A constant as it is stored in a type. The client hears of what happened to it, and may look at it.
Integer quantizeConstant(VarnexClientInterface& aClient, double aValue, fxpDataTypeProp const& aType,
                         fxpDataTypeProp const& aOutType, fxpModeRounding aRounding, fxpModeOverflow aOverflow,
                         bool aIsSlope)
{
    const mpr::Fitted<Integer> stored = mpr::quantize(aValue, aType, aRounding, aOverflow);
    raiseEvent(aClient, stored.event);
    const Int128 bits = stored.value.lowBits128();
    const unsigned long words[] = {static_cast<unsigned long>(bits), static_cast<unsigned long>(bits >> 64)};
    aClient.reportNetScalingDiagnostic(words, aOutType, aValue, aIsSlope);
    return stored.value;
}

} // namespace

void castStoredViaNetSlope(VarnexClientInterface& aClient, Integer& aOut, fxpDataTypeProp const& aOutType,
                           Integer const& aStored, fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow)
{
    const fxpDataTypeProp outPoint = toBinaryPoint(aOutType);
    const ExactValue in = {aStored, toBinaryPoint(aInType)};
    if (aInType.slopeAdjustmentFactor == aOutType.slopeAdjustmentFactor) {
        store(aClient, aOut, mpr::cast(in, outPoint, aRounding, aOverflow));
    } else if (const auto slope = findRationalNetSlope(aClient, aOutType, aInType, aRounding)) {
        // The fraction stands for the whole net slope, powers of two included.
        const ExactValue product = {aStored * Integer(Int128(slope->numerator)), kUint8Type};
        const ExactValue denominator = {Int128(slope->denominator), kUint8Type};
        storeQuotient(aClient, aOut,
                      mpr::divide(product, denominator, withoutScaling(outPoint), slope->rounding, aOverflow, false));
    } else {
        const VARNEX::NetSlopeAdjustQuantizer quantizer(aClient, aInType, aOutType, aRounding);
        const Integer constant = quantizeConstant(aClient, quantizer.Value(), quantizer.Type(), outPoint,
                                                  FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP, true);
        store(aClient, aOut, mpr::cast(multiply({constant, quantizer.Type()}, in), outPoint, aRounding, aOverflow));
    }

    if (aInType.bias == aOutType.bias) return;
    const double bias = (aInType.bias - aOutType.bias) / aOutType.slopeAdjustmentFactor;
    // An unsigned type holds no negative constant: its magnitude is taken off instead.
    const bool isSubtracted = bias < 0.0 && !isSigned(aOutType);
    const Integer constant = quantizeConstant(aClient, isSubtracted ? -bias : bias, outPoint, outPoint, FXP_ROUND_NEAR,
                                              FXP_OVERFLOW_SATURATE, false);
    store(aClient, aOut, mpr::fit(isSubtracted ? aOut - constant : aOut + constant, outPoint, aOverflow));
}

void castStoredToContainer(VarnexClientInterface& aClient, Integer& aOut, fxpDataTypeProp const& aOutType,
                           Integer const& aStored, fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow)
{
    if (sameType(aOutType, aInType)) {
        aOut = aStored;
        return;
    }
    fxpDataTypeProp between;
    fxpOperationChoices first, last;
    const fxpOperationChoices choices = {aRounding, aOverflow, 2};
    VARNEX::selectCastIntermediateDataType(aClient, &between, &first, &last, &aOutType, &aInType, &choices);
    Integer value = aStored;
    if (!sameType(between, aInType))
        castStoredViaNetSlope(aClient, value, between, aStored, aInType, first.rounding, first.overflow);
    castStoredViaNetSlope(aClient, aOut, aOutType, value, between, last.rounding, last.overflow);
}
