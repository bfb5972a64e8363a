/*
 * Checks that -1.5, in a signed 16-bit type with 8 fraction bits, squares to exactly 2.25 after
 * conversion back.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

static const Check values("values", [] {
    using namespace FXP;
    const DataType type = DataType::fixptT(true, 16, 8);
    const MathMode mode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    const DataValue gain = DataValue::fromDouble(type, -1.5, mode);
    return gain.multiplyBy(gain, mode).convert(type, mode).toDouble() == 2.25;
});
