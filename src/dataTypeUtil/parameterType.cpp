#include "dataTypeUtil/parameterType.h"

#include "client/clients.h"
#include "tools/featureSwitches.h"
#include "type_basic/dataType.h"
#include "type_basic/dataTypeFunctions.h"

#include <algorithm>

fxpDataTypeProp VARNEX::getParameterQuantizationDataType(VarnexClientInterface const& aClient,
                                                         fxpDataTypeProp const& aType,
                                                         DatatypeRules::DblValMinMaxCxArray const& aParameter)
{
    if (isDoubleMode(aType) || isSingleMode(aType) || aType.mode == FXP_MODE_HALF) return aType;

    fxpDataTypeProp type = aType;
    if (isBoolean(aType)) type = makeFixedPoint(false, aType.wordLength);
    if (isScaledDouble(aType)) type.mode = FXP_MODE_FIXPT;
    type.fixedExponent = 0;
    type.slopeAdjustmentFactor = 1.0;
    type.bias = 0.0;
    if (TSFEAT_BetterParameterQuantization->value() != 0) {
        VarnexClientInterface const& client = aClient.isNullClient() ? FxpClientCalvaneHost::getInstance() : aClient;
        type.wordLength = std::max(type.wordLength, int(getHalfHardwareWordLength(client)));
    }
    int exponent = fxpCxParameterGetFixExp(aParameter.values.get(), &type, true);
    for (cxArrayPtr const* const limit : {&aParameter.minimum, &aParameter.maximum})
        if (*limit != nullptr) exponent = std::max(exponent, fxpCxParameterGetFixExp(limit->get(), &type, true));
    type.fixedExponent = exponent;
    return type;
}
