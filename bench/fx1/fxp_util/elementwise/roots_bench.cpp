/*
 * Times square roots, reciprocal square roots and the CORDIC sine and cosine against loops by
 * hand, and reports an error if one output bit pattern doesn't match. Operations with one output
 * go through `timeMap`, which runs both sides and then compares; the sine and cosine have two
 * outputs and do this themselves. The integer loops repeat the operation's steps with the same
 * intermediate precision, since the last bits depend on it.
 */
#include "benchBlock.h"
#include "fx1/fxp_util/elementwise/againstHand.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/elementwise/cordic.h>
#include <ktvarnex/fx1/fxp_util/elementwise/roots.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <bit>
#include <cmath>

// `other` is a loop written for the types of the row, in a function that isn't inlined. It must give the same bits.

namespace {

using Short = std::int16_t;

template <class In, class Out, class Function>
[[gnu::noinline]] void mapByHand(Out* aOut, In const* aIn, std::size_t aCount, Function aFunction)
{
    // The conversion to an integer `Out` drops the fraction, which for roots, never negative, is
    // the rounding down of `kFloorAndSaturate`.
    for (std::size_t index = 0; index < aCount; ++index) aOut[index] = Out(aFunction(aIn[index]));
}

template <class In, class Out, class Ours, class Function>
void timeMap(benchmark::State& aState, BenchSignal<In>& aIn, BenchSignal<Out>& aOut, Ours const& aOurs,
             Function aFunction)
{
    std::vector<Out> expected(aOut.values.size());
    timeAgainst(aState, aOurs, [&] { mapByHand(expected.data(), aIn.data(), expected.size(), aFunction); });
    if (aOut.values != expected) aState.SkipWithError("the bits differ");
}

template <class In, class Out>
void timeSqrt(benchmark::State& aState, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    // The root of the largest input, 2^32 - 1, lies just below 65536, so its whole part still fits
    // 16 bits.
    BenchSignal<In> in(aInType, std::size_t(aState.range(0)), 0, 0xFFFF'FFFF);
    BenchSignal<Out> out(aOutType, in.values.size());
    BenchBlock block;
    timeMap(
        aState, in, out,
        [&] { fxpSqrt(&block, out.data(), &out.array, in.data(), &in.array, &in.type, &kFloorAndSaturate); },
        [](In aValue) { return std::sqrt(double(aValue)); });
}

void sqrtOfDoubles(benchmark::State& aState) { timeSqrt<double, double>(aState, kDoubleType, kDoubleType); }
BENCHMARK(sqrtOfDoubles)->Apply(oneAndAMillion);

void sqrtOfU32(benchmark::State& aState)
{
    timeSqrt<std::uint32_t, std::uint16_t>(aState, makeFixedPoint(false, 32), makeFixedPoint(false, 16));
}
BENCHMARK(sqrtOfU32)->Apply(oneAndAMillion);

/// s16e-8 through s32e-27 into s16e-10, with three iterations.
void rcpSqrtOfS16(benchmark::State& aState)
{
    // Starts at 1, as zero has no reciprocal root. For these inputs `pairs` lies between 0 and 7.
    BenchSignal<Short> in(makeFixedPoint(true, 16, -8), std::size_t(aState.range(0)), 1, 32767);
    BenchSignal<Short> out(makeFixedPoint(true, 16, -10), in.values.size());
    const fxpDataTypeProp type = makeFixedPoint(true, 32, -27);
    BenchBlock block;
    const auto byHand = [](Short aValue) {
        // An even shift of the input changes the root by a whole number of bits, `pairs`. It
        // brings `x` to at least 2^14 and below 2^16: with 16 fraction bits, from 0.25 to 1.
        const int pairs = std::countl_zero(std::uint16_t(aValue)) / 2;
        const std::int64_t x = aValue << 2 * pairs;
        const auto constant = [](double aConstant, int aBits) { return std::int64_t(aConstant * (1 << aBits) + 0.5); };
        // A quadratic in `x` gives the first guess, with 27 fraction bits.
        std::int64_t y = (constant(1.59320045511401, 30) * x >> 19) - (constant(3.18258902474452, 29) >> 2);
        y = (y * x >> 16) + (constant(2.62566612941744, 29) >> 2);
        // Newton's step y * (3 - x * y * y) / 2, shifted back to 27 fraction bits after each
        // product.
        for (int step = 0; step < 3; ++step) y = y * (((3 << 27) - ((x * y >> 16) * y >> 27)) >> 1) >> 27;
        // An input of 256 stands for 1: `pairs` is 3, `x` is 0.25, `y` is about 2 * 2^27, and the
        // shift by 18 leaves about 1024, which is 1 in the output type.
        return y >> (21 - pairs);
    };
    timeMap(
        aState, in, out,
        [&] { fxpRcpSqrt(&block, out.data(), &out.array, in.data(), &in.array, &type, &kFloorAndSaturate, 1, 3); },
        byHand);
}
BENCHMARK(rcpSqrtOfS16)->Apply(oneAndAMillion);

constexpr int kIterations = 14;

/// s16e-12 into s16e-14, which is the table's type too. Nothing can overflow in these types, so nothing is saturated.
[[gnu::noinline]] void sinCosByHand(Short* aSines, Short* aCosines, Short const* aAngles, std::size_t aCount,
                                    Short const* aTable, Short aGain)
{
    constexpr int kHalfPi = 6434, kPi = 12868, kTwoPi = 25736;
    for (std::size_t index = 0; index < aCount; ++index) {
        // Angles beyond a quarter turn are brought back into it by pi, or by 2 pi from three
        // quarters on. 12000 becomes 12000 - 12868 = -868 and needs a flip; 25000 becomes 25000 -
        // 25736 = -736 and needs none.
        const int angle = aAngles[index], side = (angle > kHalfPi) - (angle < -kHalfPi);
        const bool isFar = std::abs(angle) - kPi > kHalfPi;
        // Starting at the gain cancels the growth of the vector over the steps. The factor 4 takes
        // the angle from 12 to 14 fraction bits, those of the table.
        int x = aGain, y = 0, z = (angle - side * (isFar ? kTwoPi : kPi)) * 4;
        for (int step = 0; step < kIterations; ++step) {
            // Both shifted values are taken before `x` and `y` change, as each update needs the
            // other's old value. `(v ^ sign) - sign` negates `v` when `sign` is -1 and keeps it
            // when 0.
            const int sign = z >> 31, xShifted = x >> step, yShifted = y >> step;
            z -= (aTable[step] ^ sign) - sign;
            x -= (yShifted ^ sign) - sign;
            y += (xShifted ^ sign) - sign;
        }
        // A shift by pi negates both sine and cosine, one by 2 pi neither.
        const int flip = -int((side != 0) & !isFar);
        aSines[index] = Short((y ^ flip) - flip);
        aCosines[index] = Short((x ^ flip) - flip);
    }
}

void cordicSinCosOfS16(benchmark::State& aState)
{
    const std::size_t count = std::size_t(aState.range(0));
    const fxpDataTypeProp type = makeFixedPoint(true, 16, -14);
    // The angles stay within one turn either way, as the hand loop subtracts just once.
    BenchSignal<Short> angles(makeFixedPoint(true, 16, -12), count, -25735, 25735), sines(type, count),
        cosines(type, count);
    std::vector<Short> expectedSines(count), expectedCosines(count);
    Short table[kIterations], gain = 0;
    // Both sides use this table and gain, made for the same number of steps; other values would
    // change the bits.
    fxp_cordic_getLutData(nullptr, kIterations, reinterpret_cast<char*>(table), &type);
    fxp_cordic_getKFactor(nullptr, kIterations, reinterpret_cast<char*>(&gain), &type);
    BenchBlock block;
    timeAgainst(
        aState,
        [&] {
            fxpCordicSinCos(&block, &block, sines.data(), cosines.data(), &sines.array, angles.data(), &angles.array,
                            &type, &gain, table, &kFloorAndSaturate, 2, kIterations);
        },
        [&] { sinCosByHand(expectedSines.data(), expectedCosines.data(), angles.data(), count, table, gain); });
    if (sines.values != expectedSines || cosines.values != expectedCosines) aState.SkipWithError("the bits differ");
}
BENCHMARK(cordicSinCosOfS16)->Apply(oneAndAMillion);

} // namespace
