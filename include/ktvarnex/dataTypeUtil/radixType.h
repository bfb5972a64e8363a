#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>

/// The radix type of a type with any slope and bias: one without slope adjustment and bias that holds its range, and
/// its slope and bias exactly, as far as the allowed word lengths let it.

/// What a selection met on its way; the caller clears it first.
enum fxpSelectRadixTypeConditions : std::uint32_t {
    FXP_RADIX_AS_ASKED = 0,
    FXP_RADIX_SLOPE_INEXACT = 1, ///< the slope adjustment had to be rounded to the type's word length
};

namespace VARNEX {

/// Among the word lengths of the given hardware. `aConditions` may be null.
KTVARNEX_API void selectRadixDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                      fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                      fxpSelectRadixTypeConditions* aConditions);
/// It also holds the stored integers times the slope, without the bias.
KTVARNEX_API void selectRadixDataType_WithTerms(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware);
/// Among all word lengths up to the client's longest, or up to 129: one more than any type may keep.
KTVARNEX_API void selectRadixDataTypeMax(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                         fxpDataTypeProp const* aInType);
KTVARNEX_API void selectRadixDataTypeMaxWL(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aInType);

} // namespace VARNEX

/// The same with messages reported instead of thrown; the client must not be null.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectRadixDataType(VarnexClientInterface* aClient, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aInType,
                                                        fxpSelectRadixTypeConditions* aConditions);
KTVARNEX_API tssvDiagnosticImpl* fxpSelectRadixDataTypeMax(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                           fxpDataTypeProp const* aInType);

/// Whether a cast between binary-point types can leave the output's range. The first form doesn't look at negative
/// values of a signed input; a cast that wraps never counts as an overflow.
KTVARNEX_API bool fxpRadixUnsignedCastMayOverflow(fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                                  fxpModeRounding_tag aRounding);
KTVARNEX_API bool fxpRadixCastMayOverflow(fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                          fxpModeRounding_tag aRounding, fxpModeOverflow_tag aOverflow);
