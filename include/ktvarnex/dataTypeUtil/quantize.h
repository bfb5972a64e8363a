#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Quantizes a real-world value to a type, and shortens a type to a word-length limit.

namespace VARNEX {

/// Returns the real-world value that `aValue` has once it is stored in the type. Wraps and saturations are reported to
/// the client. A scaled double keeps its value, and the client is told if that exceeds the word length. In fixed point
/// a NaN gives the bias. `aRounding` is an `fxpModeRounding`, `aOverflow` an `fxpModeOverflow`.
KTVARNEX_API double mpr_quantize(VarnexClientInterface& aClient, double aValue, fxpDataTypeProp const& aType,
                                 int aRounding, int aOverflow);

/// Shortens a type to `aLimit` bits, or to the reference's word length if that is larger. It first drops the least
/// significant bits that are finer than the reference, then most significant bits. If that leaves the same top bit as
/// an unsigned reference has, the type becomes unsigned. The last three arguments, which may be null, receive the
/// numbers of dropped bits and whether the sign was dropped.
KTVARNEX_API void discardBitsForMaxSize(int aLimit, fxpDataTypeProp* aType, fxpDataTypeProp const* aReference,
                                        int* aLowBits, int* aHighBits, bool* aSign);

} // namespace VARNEX
