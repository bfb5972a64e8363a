#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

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

/// The input type in units of the output, and the output type without scaling.
KTVARNEX_API tssvDiagnosticImpl* fxpCastGetNetNominalDatatypes(fxpBlockProperties* aBlock, fxpDataTypeProp* aNetInType,
                                                               fxpDataTypeProp* aNetOutType,
                                                               fxpDataTypeProp const* aOutType,
                                                               fxpDataTypeProp const* aInType);
