#pragma once

#include <ktvarnex/fx1/fxp_data/MathControl.h>

/// The mode that takes a value to the nearest one of another type.
inline FXP::MathMode nearestMode() { return {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE}; }
