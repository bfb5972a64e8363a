#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

/// A cast between fixed-point types of different biases takes two steps. The intermediate type has the output's slope
/// adjustment and bias, and enough precision and range for the input, as far as the target allows.

namespace VARNEX {

/// Selects the intermediate type and the modes of both steps. The caller casts into the intermediate type with
/// `aFirstChoices`, and from there into the output with `aSecondChoices`. If the intermediate type equals the input
/// type, only the second step is needed. No pointer may be null. Any number of threads may call it.
KTVARNEX_API void selectCastIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aIntermediate,
                                                 fxpOperationChoices* aFirstChoices,
                                                 fxpOperationChoices* aSecondChoices, fxpDataTypeProp const* aOutType,
                                                 fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices);

} // namespace VARNEX

/// The same for a block: an exception is reported to its client, and what the client leaves of it is returned. Without
/// a block or a client it selects a cast in one step, and the two outputs for the choices may be null.
KTVARNEX_API tssvDiagnosticImpl*
fxpSelectCastIntermediateDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aIntermediate,
                                  fxpOperationChoices* aFirstChoices, fxpOperationChoices* aSecondChoices,
                                  fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                  fxpOperationChoices const* aChoices);

/// Restates a cast in stored integers of its output: `aNetInType` becomes the input type with the net slope and net
/// bias, `aNetOutType` the output type without scaling. A boolean input becomes an unsigned byte.
KTVARNEX_API tssvDiagnosticImpl* fxpCastGetNetNominalDatatypes(fxpBlockProperties* aBlock, fxpDataTypeProp* aNetInType,
                                                               fxpDataTypeProp* aNetOutType,
                                                               fxpDataTypeProp const* aOutType,
                                                               fxpDataTypeProp const* aInType);
