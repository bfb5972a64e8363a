#include <ktvarnex/ktvarnex.h>

#include <cstdio>

int main()
{
    using namespace FXP;
    const DataType type = DataType::fixptT(true, 16, 8); // signed, 16 bits, 8 of them behind the point
    const MathMode mode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);

    const DataValue gain = DataValue::fromDouble(type, 0.3, mode);
    const DataValue square = gain.multiplyBy(gain, mode).convert(type, mode);
    std::printf("0.3 is stored as %.8f, its square as %.8f\n", gain.toDouble(), square.toDouble());
}
