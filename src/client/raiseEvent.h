#pragma once

#include "mpr/exact/arithmetic.h"
#include "ownNames.h"

#include <ktvarnex/client/reporting.h>

#include <cmath>
#include <string>

/// Reporting functions for the library's own use. Defined in reporting.cpp, beside the public ones.

/// Reports an event to a client without a block. A diagnostic that the client does not consume is thrown, so store the
/// result before calling this.
void raiseEvent(VarnexClientInterface& aClient, mpr::Event aEvent);

/// Reports that quantisation changed a constant of a cast, at the level that the environment's type table sets.
tssvDiagnosticImpl* reportNetScaling(fxpBlockProperties* aBlock, FxpConversionLoss aLoss, double aQuantized,
                                     double aIdeal, FxpDiagnosticType aWhat);

/// Returns a precision loss if a rational slope differs from the ideal one by more than the rounding error of a double.
inline FxpConversionLoss lossOfRatio(double aRatio, double aIdeal)
{
    return std::fabs(1.0 - aRatio / aIdeal) > 0x1p-52 ? FXP_LOSS_PRECISION : FXP_LOSS_NONE;
}

/// Returns the text "This originated from …" for the end of a message; empty for a client without a name.
std::u16string originTextOf(VarnexClientInterface const& aClient);
