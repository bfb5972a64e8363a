#pragma once

#include "dataTypeUtil/promotionSteps.h"

#include <ktvarnex/type_basic/FxpVector.h>

/// The first pass of the common type: whether it is floating, and whose slope and bias it takes.
struct CommonScaling {
    DatatypeRules::FloatPromotion promotion;
    fxpDataTypeProp reference = {}; ///< its slope and bias are those of the result
    bool isAllBoolean = true;
    fxpModeDataType mode = FXP_MODE_FIXPT; ///< scaled double if any input is
};

/// Defined in commonType.cpp, whose other passes build on it.
CommonScaling findCommonScaling(VarnexClientInterface const& aClient,
                                VARNEX::FxpVector<fxpDataTypeProp> const& aInputs);
