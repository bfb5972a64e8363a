/*
 * Puts the values 1 and -1 into a fat or a thin scalar: the fat pair quantizes the number to the
 * given type, while the thin pair goes through fxpThinSetSign with the sign.
 */
#include <ktvarnex/fx1/fxp_util/scalar/unitValues.h>

#include "fx1/fxp_util/scalar/fatQueries.h"

#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>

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
