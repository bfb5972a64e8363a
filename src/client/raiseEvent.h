#pragma once

#include "mpr/exact/arithmetic.h"
#include "ownNames.h"

#include <ktvarnex/client/reporting.h>

#include <cmath>
#include <string>

/// Reports that only the library's own arithmetic makes.

/// Reports an event for code without a block: a diagnostic that comes back is thrown. Store the value first.
void raiseEvent(VarnexClientInterface& aClient, mpr::Event aEvent);

/// Reports a constant of a cast that isn't the ideal one, as loudly as the environment's type table wants.
tssvDiagnosticImpl* reportNetScaling(fxpBlockProperties* aBlock, FxpConversionLoss aLoss, double aQuantized,
                                     double aIdeal, FxpDiagnosticType aWhat);

/// Whether a fraction misses the ideal slope by more than doubles round.
inline FxpConversionLoss lossOfRatio(double aRatio, double aIdeal)
{
    return std::fabs(1.0 - aRatio / aIdeal) > 0x1p-52 ? FXP_LOSS_PRECISION : FXP_LOSS_NONE;
}

/// "This originated from …" for the end of a message, or nothing for a client without a name.
std::u16string originTextOf(VarnexClientInterface const& aClient);
