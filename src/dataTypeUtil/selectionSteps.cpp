/*
 * Supplies the defaults and substitute types that the type rules build on. A missing client or
 * hardware is replaced by the null client or the host's hardware, so that the word length helpers
 * can go straight on to the target's integer lengths.
 */
#include "dataTypeUtil/selectionSteps.h"

#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/mpr/exact/valueFits.h>
#include <ktvarnex/tools/featureGetters.h>

#include <cmath>

VarnexClientInterface& clientOrNullClient(fxpInterfaceHolder const* aBlock)
{
    VarnexClientInterface* const client = aBlock == nullptr ? nullptr : aBlock->getVarnexClientInterface();
    return client == nullptr ? getNullClient() : *client;
}

fxpProdHardware const& hardwareOf(VarnexClientInterface const& aClient)
{
    fxpProdHardware const* const hardware = aClient.getProductionHardware();
    return hardware == nullptr ? *FxpClientCalvaneHost::getInstance().getProductionHardware() : *hardware;
}

unsigned int longestWordOf(VarnexClientInterface const& aClient)
{
    fxpProdHardware const& hardware = hardwareOf(aClient);
    return hardware.isHWDeviceTypeMicropcessor() ? hardware.getHWIntegerWordlengths()->getBitsPerLargestInteger()
                                                 : aClient.getMaxSupportedWordLength();
}

int containerOf(fxpProdHardware const& aHardware, int aWordLength, HWContainerEnum aFrom)
{
    return int(aHardware.getHWIntegerWordlengths()->getContainerWordLength(unsigned(aWordLength), aFrom));
}

tssvDiagnosticImpl* normalizeOrReportSlope(VarnexClientInterface& aClient, fxpDataTypeProp& aType)
{
    double& slope = aType.slopeAdjustmentFactor;
    if (slope > 0.0 && std::isfinite(slope)) {
        splitSlope(slope, aType.fixedExponent);
        return nullptr;
    }
    // Negative infinity counts as finite here, so it is reported as not strictly positive, like
    // zero and negative slopes.
    const bool isFinite = !std::isnan(slope) && slope != HUGE_VAL;
    // The slope is usable even after an error, while the exponent stays as it was.
    slope = 1.0;
    return VARNEX::ReportDiagnosticError(
        &aClient, {"Varnex:typeBasic", isFinite ? "SlopeWasNotStrictlyPositive" : "SlopeWasNotFinite"});
}

fxpDataTypeProp toStoredIntegerType(fxpDataTypeProp aType)
{
    if (isBoolean(aType)) return kUint8Type;
    fxpChangeScaledDoubleToFixpt(&aType);
    return withoutScaling(aType);
}

bool isStrictSingleMathOn() { return fxpGetFeature_StrictSingleMath() != 0; }

bool clientSupportsStrictHalf(VarnexClientInterface const* aClient)
{
    return aClient != nullptr ? aClient->getSupportStrictHalf() : fxpGetFeature_StrictHalfMath();
}

bool formatHolds(fxpDataTypeProp const& aFloatingType, fxpDataTypeProp const& aType)
{
    if (isBoolean(aType)) return true;
    const fxpDataTypeProp radix = VARNEX::getFullPrecisionRadixTypeFromFixptType(&aType);
    const FloatingFormat format = floatingFormat(aFloatingType);
    // Three things must fit: the lowest bit, the highest bit and the count of magnitude bits. A
    // signed 8-bit type with exponent -4 needs exponents from -4 to 3 and seven bits; the 3
    // belongs to its most negative value, -8. The sum is taken in 64 bits so that a large exponent
    // can't overflow it.
    return radix.fixedExponent >= format.smallestExponent &&
           std::int64_t{radix.fixedExponent} + radix.wordLength - 1 <= format.largestExponent &&
           magnitudeBits(radix) <= format.mantissaBits;
}
