#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <sstream>
#include <string>

/// Returns a type as text, so that a failed comparison shows what differs: "s11 e-2", "u8 e0 *1.5 +3".
inline std::string textOf(fxpDataTypeProp const& aType)
{
    std::ostringstream text;
    text.precision(17);
    text << (aType.isSigned == 1 ? "s" : "u") << aType.wordLength << " e" << aType.fixedExponent;
    if (aType.slopeAdjustmentFactor != 1.0 || aType.bias != 0.0)
        text << " *" << aType.slopeAdjustmentFactor << " +" << aType.bias;
    if (aType.mode != FXP_MODE_FIXPT) text << " mode " << aType.mode;
    return text.str();
}
