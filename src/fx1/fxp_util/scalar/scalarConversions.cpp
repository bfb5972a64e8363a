/*
 * Converts fat values between types, usually with a plan or step object that is set up for the two
 * types and then applied to the value. Thin input is first read into a fat value, and its result
 * is logged once the conversion has succeeded. The Rad variant works without a plan: it casts the
 * stored integer directly and reports the event itself.
 */
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/instrumentation.h>

tssvDiagnosticImpl* fhpFsoConvertFat2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                         fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                         fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    CastPlan plan;
    // Preparation does not receive aOut, so a diagnostic from it leaves the output unwritten.
    tssvDiagnosticImpl* const diagnostic = plan.prepare(aBlock, *aOutType, *aInType, aRounding, aOverflow);
    return diagnostic != nullptr ? diagnostic : plan.apply(*aOut, aIn);
}

tssvDiagnosticImpl* fhpFsoConvertFat2FatNetScaling(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                   fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                   fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    return NetScalingStep(aBlock, *aOutType, *aInType, aRounding, aOverflow).apply(aBlock, *aOut, aIn);
}

tssvDiagnosticImpl* fhpConvertThinAndLog(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                         fxpDataTypeProp const* aOutType, void const* aIn,
                                         fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices)
{
    fxpScalarOversized in = readFat(aIn, *aInType);
    tssvDiagnosticImpl* const diagnostic =
        fhpFsoConvertFat2Fat(aBlock, aOut, aOutType, in, aInType, int(aChoices->rounding), int(aChoices->overflow));
    // An error can be held by the block while the returned pointer is null, so both are tested
    // before the result enters the log.
    if (diagnostic == nullptr && !holdsError(aBlock)) fxpLogUpdateMinMax(aBlock, aOut, aOutType);
    return diagnostic;
}

tssvDiagnosticImpl* fhpFsoConvertFat2FatRad(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                            fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                            fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    const auto [value, event] =
        mpr::cast(loadStored(aIn, *aInType), *aInType, *aOutType, castRounding(aRounding), fxpModeOverflow(aOverflow));
    // The value is stored before the event is reported, so *aOut is already filled when a
    // diagnostic comes back.
    storeBits(*aOut, *aOutType, Uint128(value));
    return reportEvent(aBlock, event);
}
