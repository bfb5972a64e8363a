/*
 * Asks about one cast, from 16 bits with 4 fraction bits to 8-bit integers, first with a known
 * input range and then from the types alone, and finally fuses a chain of two casts.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

static const Check castOracle("cast oracle", [] {
    using namespace VARNEX;
    FxpClientFullPrecision client;
    const fxpDataTypeProp u16 = ktvarnex::makeFixedPoint(false, 16, -4), u8 = ktvarnex::makeFixedPoint(false, 8);

    const CastOracle oracle(&client, u16, u8, FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, Range(&client, 0, 99, u16, false));
    // Values from 0 to 99 fit in 0 to 255, so saturation has nothing to do and wrapping suffices.
    // None is negative, so rounding to zero equals floor.
    if (oracle.getSimplifiedMathModes() != std::pair(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)) return false;
    const ktboost::optional<SplitCastDiagnostic> unsplit = oracle.getSplitCastInfo();
    if (!unsplit || unsplit->toString().empty()) return false;

    ktboost::logic::tribool isOutside = false;
    if (signalCastCanBeOutOfBounds_mayHoldError(client, isOutside, u16, u8, FXP_ROUND_ZERO) != nullptr) return false;
    // Without the range, u16 reaches 4095.9375, far above 255. An indeterminate answer converts to
    // false and so fails the check.
    if (!bool(isOutside && castCanLosePrecision(u16, u8))) return false;
    if (getEquivalentRoundingModesForDivision(client, u16, u8, u8, FXP_ROUND_ZERO)->size() != 3) return false;

    // u16 has 12 integer bits and 4 fraction bits, so a u8 value passes through both steps
    // unchanged.
    const auto [status, fused] = FXP::FuseCastChain(
        u8, {{u16, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE}, {u8, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP}}, &client);
    return status == FXP::FusionStatus::Fused && fused->anyOverflow;
});
