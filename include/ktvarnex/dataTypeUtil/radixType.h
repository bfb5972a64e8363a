#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>

/// The radix type of a type with any slope and bias is a binary-point type that covers its range and represents its
/// slope and its bias exactly. The slope adjustment is first rounded to the type's word length (at least 8 bits), and
/// a bias that no allowed word length can hold is rounded too. Double, single, half and boolean are their own radix
/// types. An invalid slope is reported to the client.

/// Flags that a selection sets. It never clears any, so the caller initializes them.
enum fxpSelectRadixTypeConditions : std::uint32_t {
    FXP_RADIX_AS_ASKED = 0,
    FXP_RADIX_SLOPE_INEXACT = 1, ///< the slope adjustment had to be rounded to the type's word length
};

namespace VARNEX {

/// Chooses among the word lengths of the hardware; a null hardware means the client's. `aConditions` may be null.
KTVARNEX_API void selectRadixDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                      fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                      fxpSelectRadixTypeConditions* aConditions);
/// The same, but the range also covers every stored integer times the slope, before the bias is added.
KTVARNEX_API void selectRadixDataType_WithTerms(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware);
/// Chooses among all word lengths up to a microprocessor's largest integer, or else the client's maximum.
KTVARNEX_API void selectRadixDataTypeMax(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                         fxpDataTypeProp const* aInType);
/// Chooses among all word lengths up to 129. A result of 129 bits is too long to use: the caller must shorten it.
KTVARNEX_API void selectRadixDataTypeMaxWL(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aInType);

} // namespace VARNEX

/// The same for the client's own hardware. An exception is reported to the client, which must not be null, and what the
/// client leaves of it is returned.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectRadixDataType(VarnexClientInterface* aClient, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aInType,
                                                        fxpSelectRadixTypeConditions* aConditions);
KTVARNEX_API tssvDiagnosticImpl* fxpSelectRadixDataTypeMax(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                           fxpDataTypeProp const* aInType);

/// Whether a cast between binary-point types can exceed the output's maximum. It ignores the negative values that an
/// unsigned output can't hold.
KTVARNEX_API bool fxpRadixUnsignedCastMayOverflow(fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                                  fxpModeRounding_tag aRounding);
/// Whether a cast between binary-point types can saturate, at either end. It is false for every cast that wraps, and
/// otherwise true if a side is floating.
KTVARNEX_API bool fxpRadixCastMayOverflow(fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                          fxpModeRounding_tag aRounding, fxpModeOverflow_tag aOverflow);
