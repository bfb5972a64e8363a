/*
 * Gives a parameter a binary-point type whose exponent follows from its data. The requested type
 * is first brought to fixed point without scaling, and then the values and their range are each
 * asked for an exponent.
 */
#include <ktvarnex/dataTypeUtil/parameterType.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <limits>

fxpDataTypeProp VARNEX::getParameterQuantizationDataType(VarnexClientInterface const& aClient,
                                                         fxpDataTypeProp const& aType,
                                                         DatatypeRules::DblValMinMaxCxArray const& aParameter)
{
    if (hasFloatingPointMode(aType)) return aType;

    fxpDataTypeProp type = aType;
    if (isBoolean(aType)) type = makeFixedPoint(false, aType.wordLength);
    if (isScaledDouble(aType)) type.mode = FXP_MODE_FIXPT;
    type = withoutScaling(type);
    // This must come before the exponent search, which is given the type with its final word
    // length.
    if (TSFEAT_BetterParameterQuantization->value() != 0)
        type.wordLength = std::max(type.wordLength, int(getHalfHardwareWordLength(aClient)));

    int exponent = std::numeric_limits<int>::min();
    // Missing arrays are skipped and the largest exponent wins, so -7, -5 and -6 give -5.
    for (cxArrayPtr const* const array : {&aParameter.values, &aParameter.minimum, &aParameter.maximum})
        if (*array != nullptr) exponent = std::max(exponent, fxpCxParameterGetFixExp(array->get(), &type, true));
    type.fixedExponent = exponent;
    return type;
}
