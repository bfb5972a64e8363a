#include <ktvarnex/type_basic/dataTypeText.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <charconv>

namespace {

/// Writes 17 significant digits, which read back as the same double, regardless of the locale.
std::string textOf(double aValue)
{
    char text[32];
    return {text, std::to_chars(text, text + sizeof text, aValue, std::chars_format::general, 17).ptr};
}

std::string nameOf(fxpDataTypeProp const& aType)
{
    switch (aType.mode) {
    case FXP_MODE_DOUBLE: return "double";
    case FXP_MODE_SINGLE: return "single";
    case FXP_MODE_BOOLEAN: return "boolean";
    case FXP_MODE_HALF: return isHalf(aType) ? "half" : "double";
    default: break;
    }
    return (isScaledDouble(aType) ? "scldbl(" : "fixpt(") + std::to_string(aType.isSigned) + ", " +
           std::to_string(aType.wordLength) + ", " + textOf(aType.slopeAdjustmentFactor) + ", " +
           std::to_string(aType.fixedExponent) + ", " + textOf(aType.bias) + ")";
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
