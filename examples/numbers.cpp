// Numbers: arrays of any word length. Between types that only a power of two scales, real products are exact.

#include <ktvarnex/ktvarnex.h>

#include <cstdio>

static void print(char const* aName, VARNEX::Number const& aNumber)
{
    std::printf("%-8s %3d bits:", aName, aNumber.getWordLength());
    for (unsigned long index = 0; index < aNumber.getNumberOfElements(); ++index)
        std::printf(" %8.4f", aNumber[index].getRWDoubleValue());
    std::printf("\n");
}

int main()
{
    using ktvarnex::makeFixedPoint; // signed, word length, fixed exponent
    using VARNEX::Number;
    FxpClientWithReporting client(fxpProdHardware::getASICTypeHardware());

    const double values[] = {1.5, -2.25, 3.0};
    const Number x(values, makeFixedPoint(true, 100, -8), client, 3, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false);
    const Number squares = Number::arrayTimes(x, x);
    const VARNEX::Cast toByte(makeFixedPoint(true, 8, -4), client, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);

    print("x", x);
    print("x * x", squares);
    print("as bytes", toByte(squares));

    // A number has one current element, so `x[1] - x[0]` subtracts an element from itself. A view has its own.
    const Number view(x, VARNEX::NumberUtils::CopyIndexOnly{});
    print("x1 - x0", x[1] - view[0]);

    std::printf("something saturated: %s\n", client.getOverFlowOccurred() ? "yes" : "no");
}
