/*
 * Runs a chain of element-wise operations on one array of 16-bit integers and checks only the end
 * result. The signal is input and output at once, so each call works on what the one before left,
 * and their order matters.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <array>
#include <cstdint>

static const Check elementwise("element-wise operations", [] {
    using Signal = std::array<std::int16_t, 3>;
    const fxpDataTypeProp type = ktvarnex::makeFixedPoint(true, 16);
    const fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
    fxpArrayProp_tag one;
    fxpArrayProp_Set_Scalar(&one, false, &type, &type);
    fxpArrayProp_tag three = one;
    three.numElements = 3;

    Signal signal = {-9, 1, 20000}, isLarge = {};
    const std::int16_t lower = -2, upper = 2;
    std::int16_t least = 0, any = 0;
    // Step by step, the dead zone gives -7, 0, 19998; the gain of 2 to the power 2 gives -28, 0
    // and a saturated 32767; the absolute value gives 28, 0, 32767; OR with 2 gives 30, 2, 32767.
    fxpDeadZone(nullptr, signal.data(), &three, signal.data(), &three, &lower, &one, &upper, &one, &choices);
    fxpPower2Gain(nullptr, signal.data(), &three, signal.data(), &three, reinterpret_cast<char const*>(&upper), &one,
                  &choices);
    fxpAbs(nullptr, signal.data(), &three, signal.data(), &three, &choices);
    fxpBitwiseOrEqual(nullptr, signal.data(), &three, &upper, &one, &choices);
    // The least element is 2, and the comparison is strict, so the middle element gives 0 and the
    // others 1.
    fxpMinCollapse(nullptr, &least, &one, signal.data(), &three, &choices);
    fxpCompare(nullptr, FXP_COMPARE_GT, isLarge.data(), &three, &type, signal.data(), &three, &least, &one, &choices);
    fxpOrCollapse(nullptr, &any, &one, isLarge.data(), &three, nullptr);
    // The last term reads the 32 bits above the lowest 32. For the 16-bit value -2 these are all
    // copies of the sign bit.
    return signal == Signal{30, 2, 32767} && isLarge == Signal{1, 0, 1} && any == 1 &&
           fxpGetU32BitRegion(&lower, &type, 1) == ~0U;
});
