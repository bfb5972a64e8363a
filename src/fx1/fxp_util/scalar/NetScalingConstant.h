#pragma once

#include "client/raiseEvent.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// How the quantized slope or bias of a cast differs from the ideal one. The comparison is costly, so it is made once
/// and its result is reported for each element.
struct NetScalingConstant {
    FxpConversionLoss loss = FXP_LOSS_NONE;
    double quantized = 0.0, ideal = 0.0;

    tssvDiagnosticImpl* report(fxpBlockProperties* aBlock, FxpDiagnosticType aWhat) const
    {
        return reportNetScaling(aBlock, loss, quantized, ideal, aWhat);
    }
};

/// Returns whether the block reports inexact constants at all.
bool hearsOfNetScaling(fxpBlockProperties const* aBlock);

/// Compares a quantized constant with the ideal one. Returns "no loss" at once if the block reports no constants.
NetScalingConstant examineNetScaling(fxpBlockProperties const* aBlock, fxpScalarOversized const& aQuantized,
                                     fxpDataTypeProp const& aType, double aIdeal);
