#pragma once

#include "dataTypeUtil/promotionSteps.h"

#include <ktvarnex/type_basic/FxpVector.h>

/// What the inputs have in common before their lengths are looked at.
struct CommonScaling {
    DatatypeRules::FloatPromotion promotion;
    fxpDataTypeProp reference = {}; ///< its slope and bias are those of the result
    bool isAllBoolean = true;
    fxpModeDataType mode = FXP_MODE_FIXPT; ///< a scaled double makes the result one
};

CommonScaling findCommonScaling(VarnexClientInterface const& aClient,
                                VARNEX::FxpVector<fxpDataTypeProp> const& aInputs);
