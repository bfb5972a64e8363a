#include "castKernels/floatElements.h"

#include "client/raiseEvent.h"
#include "dataTypeUtil/exceedsWord.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"
#include "util/exactMath.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>
#include <cstring>

template <class Calc>
void storeCalcValue(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aType, fxpModeRounding aRounding,
                    fxpModeOverflow aOverflow, Calc aValue)
{
    if (isScaledDouble(aType)) {
        double stored = asDouble(aValue);
        if (std::isfinite(stored))
            stored = fxpScalbn(-aType.fixedExponent, (stored - aType.bias) / aType.slopeAdjustmentFactor);
        std::memcpy(aOut, &stored, sizeof stored);
        if (VARNEX::exceedsWord(stored, aType)) aClient.handleScaledDoublePotentialOverflow();
        return;
    }
    const QuantizedFat quantized = quantizeToFat(aType, aValue, aRounding, aOverflow);
    fhpReformatFat2Thin(aOut, &quantized.value, &aType);
    raiseEvent(aClient, quantized.event);
}
template void storeCalcValue(VarnexClientInterface&, void*, fxpDataTypeProp const&, fxpModeRounding, fxpModeOverflow,
                             double);
template void storeCalcValue(VarnexClientInterface&, void*, fxpDataTypeProp const&, fxpModeRounding, fxpModeOverflow,
                             float);
template void storeCalcValue(VarnexClientInterface&, void*, fxpDataTypeProp const&, fxpModeRounding, fxpModeOverflow,
                             half_t);

void castFloatElement(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aOutType, void const* aIn,
                      fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    const CastMixFloatFixptRealization cast(aOutType, aInType, aClient.getUseFloatMulNetSlope(),
                                            isStrictSingleMathOn());
    fxpScalarOversized in;
    fhpReformatThin2Fat(&in, &aInType, aIn);
    const auto castIn = [&]<class Calc>(Calc) {
        const Calc value = applyCastRealization(fatStoredTo<Calc>(in, aInType), cast);
        storeCalcValue(aClient, aOut, *cast.pFxpDtpYNet(), aRounding, aOverflow, value);
    };
    if (cast.CalcUseDouble())
        castIn(double{});
    else if (cast.CalcUseSingle())
        castIn(float{});
    else
        castIn(half_t{});
}

template <class Calc> Calc convertStored(Int128 aStored, fxpDataTypeProp const& aType)
{
    return scaledInteger<Calc>(aStored, isSigned(aType), aType.fixedExponent) *
               toCalc<Calc>(aType.slopeAdjustmentFactor) +
           toCalc<Calc>(aType.bias);
}
template float convertStored(Int128, fxpDataTypeProp const&);
template half_t convertStored(Int128, fxpDataTypeProp const&);

half_t convertDoubleToHalfValue(double aStored, fxpDataTypeProp const& aType)
{
    if (isDoubleMode(aType)) return toCalc<half_t>(aStored);
    return toCalc<half_t>(fxpScalbn(aType.fixedExponent, aStored)) * toCalc<half_t>(aType.slopeAdjustmentFactor) +
           toCalc<half_t>(aType.bias);
}
