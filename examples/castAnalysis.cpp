// Cast analysis: what a cast can do to its values, and which cheaper modes give the same bits.

#include <ktvarnex/ktvarnex.h>

#include <cstdio>

// Asks about one cast twice, first without a range and then for values from 0 to 100, so the two
// printouts show what a known range changes. An undecided answer fails both tests in `text` and
// prints as unknown.
static char const* text(ktboost::logic::tribool aAnswer) { return aAnswer ? "yes" : !aAnswer ? "no" : "unknown"; }

static void print(char const* aTitle, VARNEX::CastOracle const& aOracle)
{
    const auto [rounding, overflow] = aOracle.getSimplifiedMathModes();
    std::printf("%s\n  can overflow: %s, can lose precision: %s\n  cheapest modes: %s, %s\n", aTitle,
                text(aOracle.CanOverflow()), text(aOracle.CanLosePrecision()), getStringFromRoundMode(rounding).c_str(),
                overflow == FXP_OVERFLOW_WRAP ? "wrap" : "saturate");
}

int main()
{
    FxpClientFullPrecision client;
    const fxpDataTypeProp word = ktvarnex::makeFixedPoint(true, 16, -4), byte = ktvarnex::makeFixedPoint(false, 8);
    // The input type reaches from -2048 to 2047.9375 in steps of 1/16, beyond the 0 to 255 of
    // uint8. This range fits, but fractions can still be lost.
    const VARNEX::Range percent(&client, 0.0, 100.0, word, false);

    print("sfix16_En4 into uint8, towards zero and saturating",
          {&client, word, byte, FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE});
    print("the same cast of values from 0 to 100",
          {&client, word, byte, FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, percent});
}
