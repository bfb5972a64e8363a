#include "ktvarnex.h"

#include <cstdio>

/// The smallest program of another project: types and values, and an answer to check.
int main()
{
    using namespace FXP;
    const DataType type = DataType::fixptT(true, 16, 8); // signed, 16 bits, 8 of them behind the point
    const MathMode mode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    const DataValue gain = DataValue::fromDouble(type, -1.5, mode);
    const double square = gain.multiplyBy(gain, mode).convert(type, mode).toDouble();
    std::printf("-1.5 squared is %g\n", square);
    return square == 2.25 ? 0 : 1;
}
