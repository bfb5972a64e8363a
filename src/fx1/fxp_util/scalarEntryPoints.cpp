/*
 * Passes scalar conversions, fat and thin reformatting and min-max logging on to the internal
 * functions. A thin-to-thin conversion has two stages: the input is converted to a fat value in
 * the output type, which is then reformatted into the caller's thin storage. The other functions
 * are wrappers around one call.
 */
#include "fx1/fxp_util/scalarEntryPoints.h"

#include "client/instrumentation.h"
#include "fx1/fxp_util/CastPlan.h"
#include "fx1/fxp_util/fixedCast.h"
#include "type_basic/thinValue.h"

tssvDiagnosticImpl* fxpScConvert_WithErrmsg(fxpBlockProperties* aBlock, void* aOut, fxpDataTypeProp const* aOutType,
                                            void const* aIn, fxpDataTypeProp const* aInType,
                                            fxpOperationChoices const* aChoices)
{
    fxpScalarOversized out;
    tssvDiagnosticImpl* const diagnostic = fhpConvertThinAndLog(aBlock, &out, aOutType, aIn, aInType, aChoices);
    // A failure can come back as a diagnostic or be held in the block, so both are tested. After
    // either one, this function leaves aOut unwritten.
    if (diagnostic == nullptr && !holdsError(aBlock)) fhpReformatFat2Thin(aOut, &out, aOutType);
    return diagnostic;
}

int fxpScConvert(fxpBlockProperties* aBlock, void* aOut, fxpDataTypeProp const* aOutType, void const* aIn,
                 fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices)
{
    tssvDiagnosticImpl* diagnostic = fxpScConvert_WithErrmsg(aBlock, aOut, aOutType, aIn, aInType, aChoices);
    // The signature has no way to hand the diagnostic on, so it is given up here.
    tssvDiscardDiagnostic(diagnostic);
    return 1;
}

tssvDiagnosticImpl* FatPt_ConvertFat2FatRad_Prime(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                  fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                                  fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    return fhpFsoConvertFat2FatRad(aBlock, aOut, aOutType, aIn, aInType, aRounding, aOverflow);
}

void fxp_CRUDE_LogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue, fxpDataTypeProp const* aType)
{
    fxpLogUpdateMinMax(aBlock, aValue, aType);
}

void fhpConvertThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin)
{
    fhpReformatThin2Fat(aFat, aType, aThin);
}
void fhpConvertFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType)
{
    fhpReformatFat2Thin(aThin, aFat, aType);
}
