/*
 * Casts single elements in their containers when a floating type is involved, and quantises
 * real-world values into elements. ElementCast chooses between this cast and FixedPointCast once,
 * at construction. In FloatElementCast the input is loaded as a number without its scaling,
 * scaleInput applies the net slope, and storeCalcValue quantises the result. Words too long for a
 * fat value take separate branches through mpr when loading and storing.
 */
#include "fx1/fxp_util/scalar/elementCasts.h"

#include "client/raiseEvent.h"
#include "dataTypeUtil/exceedsWord.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "util/exactMath.h"

#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>
#include <cstring>

template <class Calc>
void storeCalcValue(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aType, fxpModeRounding aRounding,
                    fxpModeOverflow aOverflow, Calc aValue)
{
    // A scaled double holds the stored integer as a double, so bias, slope adjustment and exponent
    // are all taken out: 1.25 with exponent -3 is stored as 10. Infinities and NaN are stored as
    // they are.
    if (isScaledDouble(aType)) {
        double stored = asDouble(aValue);
        if (std::isfinite(stored))
            stored = fxpScalbn(-aType.fixedExponent, (stored - aType.bias) / aType.slopeAdjustmentFactor);
        std::memcpy(aOut, &stored, sizeof stored);
        // A value outside the word is kept, and the client hears of it only after the write
        // because it may throw.
        if (VARNEX::exceedsWord(stored, aType)) aClient.handleScaledDoublePotentialOverflow();
        return;
    }
    // withoutSlopeAndBias works in the precision of Calc and leaves the power of two in place for
    // mpr::quantize.
    if (hasLongWord(aType)) {
        const auto [stored, event] = mpr::quantize(withoutSlopeAndBias(aValue, aType), aType, aRounding, aOverflow);
        mpr::writeStoredInteger(aOut, aType, stored);
        return raiseEvent(aClient, event);
    }
    const QuantizedFat quantized = quantizeToFat(aType, aValue, aRounding, aOverflow);
    fhpReformatFat2Thin(aOut, &quantized.value, &aType);
    raiseEvent(aClient, quantized.event);
}
// The template body is visible only here, so other source files link against these three
// instances. A further Calc type needs its own line.
template void storeCalcValue(VarnexClientInterface&, void*, fxpDataTypeProp const&, fxpModeRounding, fxpModeOverflow,
                             double);
template void storeCalcValue(VarnexClientInterface&, void*, fxpDataTypeProp const&, fxpModeRounding, fxpModeOverflow,
                             float);
template void storeCalcValue(VarnexClientInterface&, void*, fxpDataTypeProp const&, fxpModeRounding, fxpModeOverflow,
                             half_t);

/// The stored integer or the floating number of an element, without its scaling.
template <class Calc> static Calc loadCalcValue(mpr::Element const& aElement)
{
    // The exponent is 0 because the scaling is applied later, as part of the net slope.
    if (hasLongWord(aElement.type)) return scaledInteger<Calc>(mpr::storedInteger(aElement), 0);
    fxpScalarOversized fat = readFat(aElement.data, aElement.type);
    if (isScaledDouble(aElement.type)) fat.FltPt += 0.0; // turns -0.0 into +0.0: a stored integer has only one zero
    return fatStoredTo<Calc>(fat, aElement.type);
}

FloatElementCast::FloatElementCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                   fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
    : fClient(&aClient), fRealization(aOutType, aInType, aClient.getUseFloatMulNetSlope(), isStrictSingleMathOn()),
      fRounding(aRounding), fOverflow(aOverflow)
{
}

void FloatElementCast::apply(void* aOut, void const* aIn) const
{
    const mpr::Element in = {aIn, *fRealization.pFxpDtpU()};
    fxpDataTypeProp const& outType = *fRealization.pFxpDtpY();
    const auto load = [&]<class Calc>(Calc) { return loadCalcValue<Calc>(in); };
    scaleInput(fRealization, load, [&]<class Calc>(Calc aValue) {
        // The stored integer of a long word, and its slope, can lie outside the range of `Calc` although the real-world
        // value is an ordinary one: 1.0 with 2000 fraction bits, even in double. That value is then cast instead.
        if (hasLongWord(in.type) || hasLongWord(outType)) {
            // The slope is tested after narrowing to Calc, since 2^-30 is an ordinary double but
            // becomes 0 as a half.
            const double slope = asDouble(toCalc<Calc>(fRealization.ApproachNetSlope()));
            if (!std::isfinite(asDouble(aValue)) || !std::isfinite(slope) || slope == 0.0)
                return storeCalcValue(*fClient, aOut, outType, fRounding, fOverflow, mpr::toDouble(in));
        }
        storeCalcValue(*fClient, aOut, *fRealization.pFxpDtpYNet(), fRounding, fOverflow, aValue);
    });
}

ElementCast::ElementCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                         fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
    : fCast(isFloating(aOutType) || isFloating(aInType)
                ? Either(std::in_place_type<FloatElementCast>, aClient, aOutType, aInType, aRounding, aOverflow)
                : Either(std::in_place_type<FixedPointCast>, aClient, aOutType, aInType, aRounding, aOverflow))
{
}

// The realization is rebuilt on each call, so a loop over many elements should keep one
// FloatElementCast instead.
void castFloatElement(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aOutType, void const* aIn,
                      fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    FloatElementCast(aClient, aOutType, aInType, aRounding, aOverflow).apply(aOut, aIn);
}
