#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

namespace VARNEX {

/// Whether the stored value of a scaled double lies outside the range that its word length and sign allow.
bool exceedsWord(double aStored, fxpDataTypeProp const& aType);

} // namespace VARNEX
