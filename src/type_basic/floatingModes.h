#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

/// Tests for pairs of floating-point formats. A scaled double belongs to neither pair.

inline bool isDoubleOrSingle(fxpDataTypeProp const& aType) { return isDoubleMode(aType) || isSingleMode(aType); }
inline bool isSingleOrHalf(fxpDataTypeProp const& aType) { return isSingleMode(aType) || isHalf(aType); }
