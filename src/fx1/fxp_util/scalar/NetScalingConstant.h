#pragma once

#include "client/raiseEvent.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// How a constant of a cast, a slope or a bias, differs from the ideal one. That is costly to find, so it is found
/// once, and the client hears of it at each element.
struct NetScalingConstant {
    FxpConversionLoss loss = FXP_LOSS_NONE;
    double quantized = 0.0, ideal = 0.0;

    tssvDiagnosticImpl* report(fxpBlockProperties* aBlock, FxpDiagnosticType aWhat) const
    {
        return reportNetScaling(aBlock, loss, quantized, ideal, aWhat);
    }
};

/// Whether anybody would hear of a constant that isn't ideal.
bool hearsOfNetScaling(fxpBlockProperties const* aBlock);

/// Finds no difference where nobody would hear of one.
NetScalingConstant examineNetScaling(fxpBlockProperties const* aBlock, fxpScalarOversized const& aQuantized,
                                     fxpDataTypeProp const& aType, double aIdeal);
