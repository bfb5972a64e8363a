/*
 * Rounds real values to what a type can hold, and shortens types that have grown too long. For
 * scaled types, a value is brought to a stored number by removing bias, slope adjustment and power
 * of two, and the same three are applied in reverse to get the result.
 */
#include <ktvarnex/dataTypeUtil/quantize.h>

#include "client/raiseEvent.h"
#include "dataTypeUtil/exceedsWord.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "util/exactMath.h"

#include <ktplatform/half.h>
#include <ktvarnex/client/reporting.h>

#include <algorithm>
#include <cmath>

namespace VARNEX {

static double quantizeScaledDouble(VarnexClientInterface& aClient, double aValue, fxpDataTypeProp const& aType)
{
    // Infinities and NaN skip this arithmetic. The value is neither rounded to an integer nor
    // limited; a stored value beyond the word is only reported to the client.
    if (std::isfinite(aValue)) aValue = (aValue - aType.bias) / aType.slopeAdjustmentFactor;
    const double stored = fxpScalbn(-aType.fixedExponent, aValue);
    if (exceedsWord(stored, aType)) aClient.handleScaledDoublePotentialOverflow();
    return aType.bias + fxpScalbn(aType.fixedExponent, stored) * aType.slopeAdjustmentFactor;
}

double mpr_quantize(VarnexClientInterface& aClient, double aValue, fxpDataTypeProp const& aType, int aRounding,
                    int aOverflow)
{
    using namespace half_scalar::impl;
    switch (aType.mode) {
    case FXP_MODE_DOUBLE: return aValue;
    case FXP_MODE_SINGLE: return float(aValue);
    case FXP_MODE_BOOLEAN: return aValue != 0.0;
    case FXP_MODE_HALF: return convertHalfToDouble(convertDoubleToHalf(aValue));
    case FXP_MODE_SCALED_DOUBLE: return quantizeScaledDouble(aClient, aValue, aType);
    case FXP_MODE_FIXPT: break;
    }
    // NaN takes the value of a stored 0, which is the bias.
    if (std::isnan(aValue) || aValue == aType.bias) return aType.bias;

    if (std::isfinite(aValue)) aValue = (aValue - aType.bias) / aType.slopeAdjustmentFactor;
    // With bias 10, slope adjustment 1.5 and exponent -1, the value 16 becomes 4, is stored as 8
    // and returns as 10 + 4 * 1.5 = 16.
    const auto [stored, event] = mpr::quantize(aValue, aType, fxpModeRounding(aRounding), fxpModeOverflow(aOverflow));
    raiseEvent(aClient, event);
    return aType.bias + mpr::toDouble(stored, aType.fixedExponent) * aType.slopeAdjustmentFactor;
}

void discardBitsForMaxSize(int aLimit, fxpDataTypeProp* aType, fxpDataTypeProp const* aReference, int* aLowBits,
                           int* aHighBits, bool* aSign)
{
    const int allowed = std::max(aReference->wordLength, aLimit);
    const int excess = std::max(aType->wordLength - allowed, 0);
    const std::int64_t finer = std::int64_t{aReference->fixedExponent} - aType->fixedExponent;
    // Low bits finer than the reference go first, and the rest comes off the top. For 40 bits at
    // exponent -20, a 16-bit reference at -15 and a limit of 32, 8 bits are in excess: 5 low and 3
    // high.
    const int low = int(std::clamp<std::int64_t>(finer, 0, excess)), high = excess - low;

    aType->fixedExponent += low;
    aType->wordLength -= excess;
    // If the top bit is now that of an unsigned reference, the dropped bits included the sign.
    const bool sign = high > 0 && !isSigned(*aReference) && isSigned(*aType) &&
                      std::int64_t{aType->wordLength} + aType->fixedExponent ==
                          std::int64_t{aReference->wordLength} + aReference->fixedExponent;
    if (sign) aType->isSigned = 0;

    if (aLowBits != nullptr) *aLowBits = low;
    if (aHighBits != nullptr) *aHighBits = high;
    if (aSign != nullptr) *aSign = sign;
}

} // namespace VARNEX
