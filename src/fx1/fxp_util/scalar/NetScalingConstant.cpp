/*
 * Compares a quantized slope or bias with its ideal value, for blocks that report such
 * differences, and returns the kind of loss with both doubles for later reports.
 */
#include "fx1/fxp_util/scalar/NetScalingConstant.h"

#include "client/clientQueries.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/thinValue.h>

bool hearsOfNetScaling(fxpBlockProperties const* aBlock)
{
    fxpClientProp const* const client = clientOf(aBlock);
    TSTypeSys::DataTypeTable const* const table = dataTypeTableOf(client);
    if (table == nullptr) return false;
    // With the shared report switched off, a client still initializing its parameters counts as
    // hearing nothing.
    if (TSFEAT_FxpSharedDiagnosticReport->value() == 0 && client->getDoingParameterInit()) return false;
    return table->getFixptConstOverflowDiagnostic() != 0 || table->getFixptConstPrecisionLossDiagnostic() != 0 ||
           table->getFixptConstUnderflowDiagnostic() != 0;
}

NetScalingConstant examineNetScaling(fxpBlockProperties const* aBlock, fxpScalarOversized const& aQuantized,
                                     fxpDataTypeProp const& aType, double aIdeal)
{
    if (!hearsOfNetScaling(aBlock)) return {};
    fxpScalarOversized ideal = {};
    // The diagnosis takes two fat values with their types, so the ideal is wrapped as a double.
    ideal.FltPt = aIdeal;
    return {fhpFsoDiagnoseConvertedDataWithOriginal(&aQuantized, &aType, &ideal, &kDoubleType),
            fhpConvertFat2RwvDbl(&aQuantized, &aType), aIdeal};
}
