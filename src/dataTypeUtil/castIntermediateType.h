#pragma once

#include "client/fxpBlockProperties.h"
#include "export.h"
#include "type_basic/fxpDataTypeProp.h"
#include "type_basic/modes.h"

/// A cast between types of different biases takes two steps. The type between them has the output's slope and bias, and
/// is fine and long enough for the input's, as far as the target allows.

namespace VARNEX {

/// Cast into the intermediate type with the first choices, from there with the second ones. When the intermediate type
/// is the input type, one step with the second choices does it.
KTVARNEX_API void selectCastIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aIntermediate,
                                                 fxpOperationChoices* aFirstChoices,
                                                 fxpOperationChoices* aSecondChoices, fxpDataTypeProp const* aOutType,
                                                 fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices);

} // namespace VARNEX

/// The same for a block. Without a client the cast is done in one step, and the choices may be null.
KTVARNEX_API tssvDiagnosticImpl*
fxpSelectCastIntermediateDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aIntermediate,
                                  fxpOperationChoices* aFirstChoices, fxpOperationChoices* aSecondChoices,
                                  fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                  fxpOperationChoices const* aChoices);

/// A cast's scaling in units of the output: slope adjustments divided, exponents subtracted, and the bias that is left.
/// The net input is the input type with a byte for a boolean, the net output the output type without scaling.
void fxpCastGetNetNominalDatatypes_StepOne(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                           fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                           double& aSlopeRatio, int& aExponentDifference, double& aNetBias);

/// The input type in units of the output, and the output type without scaling.
KTVARNEX_API tssvDiagnosticImpl* fxpCastGetNetNominalDatatypes(fxpBlockProperties* aBlock, fxpDataTypeProp* aNetInType,
                                                               fxpDataTypeProp* aNetOutType,
                                                               fxpDataTypeProp const* aOutType,
                                                               fxpDataTypeProp const* aInType);
