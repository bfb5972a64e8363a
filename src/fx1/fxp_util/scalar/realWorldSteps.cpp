/*
 * Turns real-world numbers into stored fat values and back, for double, float and half_t. On the
 * way in, a number is freed of the type's slope and bias, then rounded and limited, and the event
 * this causes travels with the result until it is reported. On the way out, the stored value is
 * read in the working precision first and scaled afterwards. Boolean, scaled-double and plain
 * floating types leave the integer path early, so the order of the type checks matters.
 */
#include "fx1/fxp_util/scalar/realWorldSteps.h"

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/ExactValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <algorithm>
#include <cmath>
#include <limits>

template <class Calc>
QuantizedFat quantizeToFat(fxpDataTypeProp const& aType, Calc aValue, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow)
{
    QuantizedFat result;
    const double value = asDouble(aValue);
    if (isBoolean(aType)) {
        // A nonzero value becomes 1 without rounding, so 0.25 is stored as 1, and so is NaN, which
        // compares unequal to zero.
        result.value.FixPt[0] = value != 0.0;
    } else if (isScaledDouble(aType) && std::isfinite(value)) {
        // With slope 0.5 and bias 1, the value 3.0 is stored as (3 - 1) / 0.5 = 4. A zero distance
        // bypasses the division, which would give NaN if the total slope had underflowed to zero.
        const double distance = value - aType.bias;
        result.value.FltPt = distance == 0.0 ? 0.0 : distance / totalSlope(aType);
    } else if (!holdsStoredInteger(aType)) {
        result.value.setStoredFloatValue(&aType, value);
    } else {
        const double stored = withoutSlopeAndBias(aValue, aType);
        const auto [bits, event] = mpr::castDouble(stored, aType, aRounding, aOverflow);
        storeBits(result.value, aType, Uint128(bits));
        result.event = event;
        // The test is on the scaled number, because a finite aValue can also overflow when it is
        // divided by a small slope.
        result.eventComesFirst = std::isinf(stored);
    }
    return result;
}

template <class Calc>
tssvDiagnosticImpl* storeRealWorldValue(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                        fxpDataTypeProp const& aType, Calc aValue, int aRounding, int aOverflow)
{
    const QuantizedFat quantized = quantizeToFat(aType, aValue, castRounding(aRounding), fxpModeOverflow(aOverflow));
    // When the event comes first, the output is cleared and gets its value only if the report
    // returned no diagnostic and the block holds no error. In the other case the value is stored
    // before the report and stays there whatever the report returns.
    aOut = quantized.eventComesFirst ? fxpScalarOversized{} : quantized.value;
    tssvDiagnosticImpl* const diagnostic = reportEvent(aBlock, quantized.event);
    if (quantized.eventComesFirst && diagnostic == nullptr && !holdsError(aBlock)) aOut = quantized.value;
    return diagnostic;
}

template <class Calc> Integer quantizeUnlimited(fxpDataTypeProp const& aType, Calc aValue, int aRounding)
{
    if (isBoolean(aType)) return asDouble(aValue) != 0.0;
    constexpr double kMost = std::numeric_limits<double>::max();
    // An infinity is replaced by the largest finite double, so that the width below is derived
    // from a finite number.
    const double stored = std::clamp(withoutSlopeAndBias(aValue, aType), -kMost, kMost);
    int exponent;
    fxpFrexp(stored, &exponent);
    // Wide enough that saturation never cuts the result: one extra bit is for the sign and one for
    // rounding up to the next power of two. For 10.0 and a fixed exponent of -2, frexp gives
    // exponent 4, so the width is 4 + 2 + 2 = 8 bits, and the integer 40 fits.
    const fxpDataTypeProp roomy =
        makeFixedPoint(true, std::max(exponent - aType.fixedExponent, 0) + 2, aType.fixedExponent);
    return mpr::quantize(stored, roomy, castRounding(aRounding), FXP_OVERFLOW_SATURATE).value;
}

template <class Calc> Calc fatStoredTo(fxpScalarOversized const& aFat, fxpDataTypeProp const& aType)
{
    if (!holdsStoredInteger(aType)) return toCalc<Calc>(aFat.FltPt);
    if (isBoolean(aType)) return toCalc<Calc>(loadBits(aFat) != 0);
    return scaledInteger<Calc>(loadStored(aFat, aType), isSigned(aType), 0);
}

template <class Calc> Calc fatToRealWorld(fxpScalarOversized const& aFat, fxpDataTypeProp const& aType)
{
    const Calc stored = fatStoredTo<Calc>(aFat, aType);
    if (!holdsStoredInteger(aType) && !isScaledDouble(aType)) return stored;
    if (asDouble(stored) == 0.0) return toCalc<Calc>(aType.bias); // avoids 0 times an infinite slope
    // A half_t ends at 65504, so a stored 100000 with slope 0.01 would turn infinite although the
    // result, 1000, fits. The fallback reads aFat again because `stored` has already lost the
    // number.
    if constexpr (!std::is_same_v<Calc, double>)
        if (exceedsCalcType(stored, totalSlope(aType))) return toCalc<Calc>(fatToRealWorld<double>(aFat, aType));
    return toCalc<Calc>(totalSlope(aType)) * stored + toCalc<Calc>(aType.bias);
}

// The template bodies are visible only in this file, so a further `Calc` needs its own
// instantiations here.
template QuantizedFat quantizeToFat(fxpDataTypeProp const&, double, fxpModeRounding, fxpModeOverflow);
template tssvDiagnosticImpl* storeRealWorldValue(fxpBlockProperties*, fxpScalarOversized&, fxpDataTypeProp const&,
                                                 double, int, int);
template QuantizedFat quantizeToFat(fxpDataTypeProp const&, float, fxpModeRounding, fxpModeOverflow);
template tssvDiagnosticImpl* storeRealWorldValue(fxpBlockProperties*, fxpScalarOversized&, fxpDataTypeProp const&,
                                                 float, int, int);
template QuantizedFat quantizeToFat(fxpDataTypeProp const&, half_t, fxpModeRounding, fxpModeOverflow);
template tssvDiagnosticImpl* storeRealWorldValue(fxpBlockProperties*, fxpScalarOversized&, fxpDataTypeProp const&,
                                                 half_t, int, int);
template Integer quantizeUnlimited(fxpDataTypeProp const&, double, int);
template Integer quantizeUnlimited(fxpDataTypeProp const&, float, int);
template Integer quantizeUnlimited(fxpDataTypeProp const&, half_t, int);
template double fatStoredTo(fxpScalarOversized const&, fxpDataTypeProp const&);
template float fatStoredTo(fxpScalarOversized const&, fxpDataTypeProp const&);
template half_t fatStoredTo(fxpScalarOversized const&, fxpDataTypeProp const&);
template double fatToRealWorld(fxpScalarOversized const&, fxpDataTypeProp const&);
template float fatToRealWorld(fxpScalarOversized const&, fxpDataTypeProp const&);
template half_t fatToRealWorld(fxpScalarOversized const&, fxpDataTypeProp const&);
