#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

namespace VARNEX {

/// The real-world value that a number has once it is stored in a type. The client hears of a wrap or saturation, and
/// of a scaled double beyond its word length, which keeps its value. The modes are those of `modes.h`.
KTVARNEX_API double mpr_quantize(VarnexClientInterface& aClient, double aValue, fxpDataTypeProp const& aType,
                                 int aRounding, int aOverflow);

/// Shortens a type to `aLimit` bits, or to the reference type's length if that is longer: first at the lower end, down
/// to the reference's precision, then at the upper one. Tells how many bits went, and whether the sign did.
KTVARNEX_API void discardBitsForMaxSize(int aLimit, fxpDataTypeProp* aType, fxpDataTypeProp const* aReference,
                                        int* aLowBits, int* aHighBits, bool* aSign);

} // namespace VARNEX
