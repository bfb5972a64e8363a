#include <ktvarnex/ktvarnex.h>

#include <cstdio>

int main()
{
    using namespace FXP;
    const DataType type = DataType::fixptT(true, 16, 15); // signed, 16 bits, 15 of them behind the point
    MathControl control(MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));

    const DataValue gain = DataValue::fromDouble(type, 0.8, control.getMathMode());
    const DataValue square = gain.multiplyBy(type, gain, control), twice = gain.add(type, gain, control);
    std::printf("0.8 is stored as %.8f, its square as %.8f\n", gain.toDouble(), square.toDouble());
    std::printf("Twice as much is %.8f; saturations: %u\n", twice.toDouble(),
                unsigned(control.getCurrentOverflowLogs().saturations));
}
