/*
 * Squares and doubles 0.8 in a 16-bit type, with one control passed through both operations for
 * its modes and saturation count.
 */
#include <ktvarnex/ktvarnex.h>

#include <cstdio>

int main()
{
    using namespace FXP;
    const DataType type = DataType::fixptT(true, 16, 15); // signed, 16 bits, 15 of them behind the point
    MathControl control(MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));

    const DataValue gain = DataValue::fromDouble(type, 0.8, control.getMathMode());
    // The gain is stored as 26214 / 32768. Doubled, 52428 exceeds the largest integer, 32767, so
    // `twice` saturates just below 1.
    const DataValue square = gain.multiplyBy(type, gain, control), twice = gain.add(type, gain, control);
    std::printf("%.8f squared is %.8f, and doubled %.8f; saturations: %u\n", gain.toDouble(), square.toDouble(),
                twice.toDouble(), unsigned(control.getCurrentOverflowLogs().saturations));
}
