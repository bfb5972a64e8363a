#pragma once

#include "client/fxpBlockProperties.h"

namespace FXP {

/// For arithmetic without a target: all its integers have 128 bits, and nobody hears of events.
fxpBlockProperties* getArithmeticContext();

} // namespace FXP
