#include <ktvarnex/type_basic/dataTypeText.h>

#include "ownNames.h"

#include <ktplatform/text.h>
#include <ktvarnex/type_basic/dataType.h>

namespace {

std::string nameOf(fxpDataTypeProp const& aType)
{
    switch (aType.mode) {
    case FXP_MODE_DOUBLE: return "double";
    case FXP_MODE_SINGLE: return "single";
    case FXP_MODE_BOOLEAN: return "boolean";
    case FXP_MODE_HALF: return isHalf(aType) ? "half" : "double";
    default: break;
    }
    char text[128];
    utSNprintf(text, sizeof text, "%s(%u, %d, %.17g, %d, %.17g)", isScaledDouble(aType) ? "scldbl" : "fixpt",
               aType.isSigned, aType.wordLength, aType.slopeAdjustmentFactor, aType.fixedExponent, aType.bias);
    return text;
}

} // namespace

std::string getStringFromSignalType(ktboost::optional<fxpDataTypeProp> const& aType)
{
    return "SignalType: " + (aType ? nameOf(*aType) : "DYNAMICALLY_TYPED") + "\n";
}

std::string getStringFromRoundMode(fxpModeRounding_tag aMode)
{
    switch (aMode) {
    case FXP_ROUND_ZERO: return "fxpModeRounding::FXP_ROUND_ZERO";
    case FXP_ROUND_CEIL: return "fxpModeRounding::FXP_ROUND_CEIL";
    case FXP_ROUND_FLOOR: return "fxpModeRounding::FXP_ROUND_FLOOR";
    case FXP_ROUND_SIMPLEST: return "fxpModeRounding::FXP_ROUND_SIMPLEST";
    case FXP_ROUND_NEAR_CV: return "fxpModeRounding::FXP_ROUND_NEAR_CV";
    case FXP_ROUND_CONVERGENT: return "fxpModeRounding::FXP_ROUND_CONVERGENT";
    case FXP_ROUND_NEAR: break;
    }
    return "fxpModeRounding::FXP_ROUND_NEAR";
}
