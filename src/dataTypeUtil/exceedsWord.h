#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

namespace VARNEX {

/// Whether a scaled double, divided by its slope, is more than its word length allows.
bool exceedsWord(double aStored, fxpDataTypeProp const& aType);

} // namespace VARNEX
