/*
 * Writes 1 or -1 in a given type, either as a fat value or straight into thin storage; the fat
 * setters return a null diagnostic in every case.
 */
#include "fx1/fxp_util/unitValues.h"

#include "fx1/fxp_util/fatTests.h"

tssvDiagnosticImpl* fhpFatSetOne(fxpDataTypeProp const* aType, fxpScalarOversized* aValue)
{
    *aValue = quantizeTruth(1, *aType);
    return nullptr;
}
tssvDiagnosticImpl* fhpFatSetMinusOne(fxpDataTypeProp const* aType, fxpScalarOversized* aValue)
{
    *aValue = quantizeTruth(-1, *aType);
    return nullptr;
}
void fhpThinSetOne(fxpDataTypeProp const* aType, void* aThin) { fxpThinSetSign(aThin, aType, 1); }
void fhpThinSetMinusOne(fxpDataTypeProp const* aType, void* aThin) { fxpThinSetSign(aThin, aType, -1); }
