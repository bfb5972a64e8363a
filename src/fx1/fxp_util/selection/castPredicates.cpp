#include "fx1/fxp_util/selection/castPredicates.h"

#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include <cmath>

bool VARNEX::castCanLosePrecision(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    if (sameType(aInType, aOutType)) return false;
    const fxpDataTypeProp in = withoutBoolean(aInType), out = withoutBoolean(aOutType);
    if (sameSlopeAndBias(in, out)) return in.fixedExponent < out.fixedExponent;
    const auto isWhole = [](double aValue) { return std::trunc(aValue) == aValue; };
    return !isWhole(totalSlope(in) / totalSlope(out)) || !isWhole((in.bias - out.bias) / totalSlope(out));
}

bool VARNEX::signalCastCanBeOutOfBounds(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                                        fxpDataTypeProp const& aOutType, fxpModeRounding aRounding)
{
    if (sameType(aInType, aOutType) || (isBoolean(aInType) && isBoolean(aOutType))) return false;
    const fxpDataTypeProp in = withoutBoolean(aInType), out = withoutBoolean(aOutType);
    if (sameSlopeAndBias(in, out)) {
        const auto topOf = [](fxpDataTypeProp const& aType) {
            return std::int64_t{aType.fixedExponent} + aType.wordLength - isSigned(aType);
        };
        if (isSigned(in) && !isSigned(out)) return true;
        if (topOf(in) != topOf(out)) return topOf(out) < topOf(in);
    }
    FxpClientWithReporting client(hardwareOf(aClient));
    Integer unused;
    for (Integer const& limit : {mpr::minStored<Integer>(in), mpr::maxStored<Integer>(in)})
        castStoredToContainer(client, unused, out, limit, in, aRounding, FXP_OVERFLOW_SATURATE);
    return client.getOverFlowOccurred();
}
