/*
 * Checks the fixed-point multiplication and scaling helpers, and then the generators of test
 * points. The randomised tests build each value exactly in Wide, round it with rounded, cut it to
 * 64 bits with low64 and compare that with the function under test, so a result too long for 64
 * bits is expected to wrap. Random supplies their operands from a fixed seed. The remaining tests
 * use values worked out by hand, mostly at the ends of ranges, and the point generators are
 * compared with complete vectors or with ones rebuilt from simpler generators.
 */
#include <ktvarnex/dataTypeUtil/NumericUtilities.h>

#include "mpr/exact/plainValue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <numeric>
#include <random>

namespace VARNEX::NumericUtilities {
namespace {

constexpr std::int64_t kMin = std::numeric_limits<std::int64_t>::min(), kMax = std::numeric_limits<std::int64_t>::max();
using Values = std::vector<std::int64_t>;

/// A fraction rounded by comparing its remainder with one half.
Wide rounded(Wide const& aNumerator, Wide const& aDenominator, int aMode)
{
    // Wide division truncates toward zero, so a negative inexact quotient comes out one too high
    // and is lowered on the next line: -7 / 2 gives -3, and since -3 * 2 > -7 it becomes -4. This
    // needs a positive denominator, which the callers provide as a power of two or as a shifted
    // value of at least 1.
    Wide floor = aNumerator / aDenominator;
    if (floor * aDenominator > aNumerator) --floor;
    const Wide rest = aNumerator - floor * aDenominator;
    // Negative below one half, 0 on a tie, positive above. As rest is measured from the floor it
    // is never negative, so the same comparison serves both signs: 7/2 and -7/2 both leave 1 of 2,
    // a tie.
    const int half = (2 * rest).compare(aDenominator);
    switch (aMode) {
    // The floor of a negative value lies farther from zero, so an inexact one goes back up: -7/2
    // has the floor -4 and yields -3.
    case FXP_ROUND_ZERO: return floor + int(aNumerator < 0 && rest != 0);
    // Ties go up, toward positive infinity: 7/2 becomes 4 and -7/2 becomes -3.
    case FXP_ROUND_NEAR: return floor + int(half >= 0);
    case FXP_ROUND_CEIL: return floor + int(rest != 0);
    // Ties go away from zero: 7/2 becomes 4, while -7/2 stays at its floor of -4.
    case FXP_ROUND_NEAR_CV: return floor + int(half > 0 || (half == 0 && aNumerator > 0));
    // Ties go to the even neighbour: 5/2 stays at 2 and 7/2 becomes 4. Comparing with 0 instead of
    // 1 matters, because the remainder of an odd negative floor is -1.
    case FXP_ROUND_CONVERGENT: return floor + int(half > 0 || (half == 0 && floor % 2 != 0));
    default: return floor;
    }
}

std::int64_t low64(Wide const& aValue)
{
    // The remainder of a negative value is negative, so 2^64 is added and the remainder taken once
    // more to land in 0 to 2^64 - 1. For -1 this gives 2^64 - 1, which converts back to -1.
    const Wide word = Wide(1) << 64;
    return std::int64_t(std::uint64_t((aValue % word + word) % word));
}

/// Integers of every length, so that short ones and ties are as frequent as long ones.
struct Random {
    int below(int aEnd) { return int(fEngine() % std::uint64_t(aEnd)); }
    // Shifts a full random word right by 64 - aMostBits up to 63 places, leaving at most aMostBits
    // bits and often far fewer. aMostBits must lie in 1 to 64; then the shift never reaches 64,
    // which would be undefined. The result can be 0.
    std::uint64_t word(int aMostBits = 64) { return fEngine() >> (64 - aMostBits + below(aMostBits)); }
    // The negation is done in unsigned arithmetic, where it wraps without overflow: 3 becomes 2^64
    // - 3, which converts to -3. Short words thus give small numbers of either sign.
    std::int64_t stored() { return std::int64_t(below(2) ? word() : -word()); }
    // The constant seed makes each run draw the same operands, so a reported failure can be
    // repeated. Adding or reordering draws changes the operands that follow.
    std::mt19937_64 fEngine{5};
};

TEST(StoredIntegerMul, RoundsTheExactProduct)
{
    Random random;
    for (int round = 0; round < 100'000; ++round) {
        const std::int64_t stored = random.stored();
        const std::uint64_t slope = random.word();
        // Shifts run from -140 to 69. The product has at most 127 bits, so the lowest shifts leave
        // nothing but a fraction, and those of 64 and more push every bit out of the low word.
        const int shift = random.below(210) - 140, mode = random.below(7);
        const Wide product = Wide(stored) * slope;
        const Wide expected = shift >= 0 ? product << shift : rounded(product, Wide(1) << -shift, mode);
        ASSERT_EQ(storedIntegerMul(stored, slope, shift, fxpModeRounding(mode)), low64(expected))
            << stored << " * " << slope << " * 2^" << shift << ", rounding mode " << mode;
    }
}

// Shifts far beyond any word length must still round by sign and mode. At the lowest shift a tiny
// negative value rounds down to -1 and a tiny positive one rounds up to 1, whereas to nearest it
// vanishes. The last two products are -7.5 and 7.5.
TEST(StoredIntegerMul, TakesAnyShiftAndMode)
{
    constexpr int kLowest = std::numeric_limits<int>::min();
    EXPECT_EQ(storedIntegerMul(1, 1, 63, FXP_ROUND_FLOOR), kMin);
    EXPECT_EQ(storedIntegerMul(-1, 1, std::numeric_limits<int>::max(), FXP_ROUND_FLOOR), 0);
    // The lowest int has no positive counterpart, so this shift cannot simply be negated to get a
    // right shift.
    EXPECT_EQ(storedIntegerMul(-1, 1, kLowest, FXP_ROUND_FLOOR), -1);
    EXPECT_EQ(storedIntegerMul(kMin, ~0ull, kLowest, FXP_ROUND_NEAR), 0);
    EXPECT_EQ(storedIntegerMul(kMax, ~0ull, kLowest, FXP_ROUND_CEIL), 1);
    EXPECT_EQ(storedIntegerMul(-3, 5, -1, fxpModeRounding(7)), -8); // an unknown mode rounds down
    EXPECT_EQ(storedIntegerMul(3, 5, -1, fxpModeRounding(7)), 7);
}

// The first product is 2^65, whose low 64 bits are 0 although its remainder by 10 is 2. In the
// second, 2^64 - 1 leaves 1 when divided by 2^64 - 2, so its square leaves 1 too.
TEST(IntegerMultiplyMod, NeverWraps)
{
    EXPECT_EQ(integerMultiplyMod(1ull << 63, 4, 10), 2u);
    EXPECT_EQ(integerMultiplyMod(~0ull, ~0ull, ~0ull - 1), 1u);
    EXPECT_EQ(integerMultiplyMod(6, 7, 10), 2u);
}

TEST(ScaledStoredInteger, RoundsTheExactValue)
{
    Random random;
    for (int round = 0; round < 100'000; ++round) {
        const std::int64_t stored = random.stored();
        // The denominator lies in 1 to 2^20, so it is never zero; the numerator may be.
        const std::uint64_t numerator = random.word(), denominator = random.word(20) + 1;
        const int exponent = random.below(41) - 20, mode = random.below(7);
        // The exponent moves to whichever side keeps both numbers whole: a positive one shifts the
        // numerator, a negative one the denominator.
        const Wide top = (Wide(stored) * numerator) << std::max(exponent, 0);
        const Wide bottom = Wide(denominator) << std::max(-exponent, 0);
        // Beyond 128 bits nothing is promised.
        if (abs(top) >> 100 > bottom) continue;

        SCOPED_TRACE(testing::Message() << stored << " * " << numerator << "/" << denominator << " * 2^" << exponent
                                        << ", rounding mode " << mode);
        const ScaledStoredInteger value(stored, numerator, denominator, exponent, fxpModeRounding(mode));
        const Wide expected = rounded(top, bottom, mode);
        ASSERT_EQ(value.roundedValue(), low64(expected));
        // Compared with the uncut value, because a rounded value such as 2^64 has a low word of 0
        // without being zero.
        ASSERT_EQ(value.isRoundedZero(), expected == 0);
        // The fraction belongs to the magnitude, not to the distance from the floor: -1/4 has the
        // fraction 0.25, not 0.75.
        ASSERT_NEAR(value.fraction(), double(Fraction(abs(top) % bottom, bottom)), 1e-15);
    }
}

TEST(ScaledStoredInteger, KeepsItsPlaceAtTheEndsOfItsRange)
{
    // 2 * (2^63 - 1)^2 / 3 needs 126 bits, and lies one third below an integer.
    const Wide most = 2 * Wide(kMax) * kMax;
    // The division by 3 leaves 2 and truncates, so the nearest integer is one farther from zero,
    // which is +1 here and -1 for the negative value below.
    EXPECT_EQ(ScaledStoredInteger(kMax, 2ull * kMax, 3, 0, FXP_ROUND_NEAR).roundedValue(), low64(most / 3 + 1));
    EXPECT_EQ(ScaledStoredInteger(-kMax, 2ull * kMax, 3, 0, FXP_ROUND_NEAR).roundedValue(), low64(-most / 3 - 1));

    // The shift drops all integer bits, so only a fraction remains.
    const ScaledStoredInteger small(kMin, 1ull << 63, 1, -127, FXP_ROUND_CONVERGENT);
    // 2^63 * 2^63 / 2^127 is one half. The value -0.5 is a tie, and the even neighbour is 0.
    EXPECT_EQ(small.fraction(), 0.5);
    EXPECT_TRUE(small.isRoundedZero());
    EXPECT_EQ(ScaledStoredInteger(3, 1, 1, -200, FXP_ROUND_CEIL).roundedValue(), 1);
    EXPECT_EQ(ScaledStoredInteger(-3, 5, 2, 0, fxpModeRounding(7)).roundedValue(), -8); // unknown: ties away from zero
}

// A slope of 1/1 makes each value exactly stored * 2^exponent, so the positive rows meet the limit
// precisely: 2^62 and 2^63 - 1 fit, 2^63 exceeds.
TEST(ScaledStoredInteger, TellsWhetherItExceeds64Bits)
{
    constexpr struct {
        std::int64_t stored;
        int exponent;
        bool exceeds;
    } kCases[] = {
        {kMax, 0, false}, {1, 63, true},    {1, 62, false},
        {0, 0, false},    {kMin, 0, false}, {kMin, 1, false}, // down to -2^64 nothing counts as exceeding
        {kMin, 2, true},  {-1, -3, true},                     // rounds to 0
    };
    for (const auto& [stored, exponent, exceeds] : kCases)
        EXPECT_EQ(ScaledStoredInteger(stored, 1, 1, exponent, FXP_ROUND_ZERO).roundedExceedsInt64(), exceeds)
            << stored << " * 2^" << exponent;
}

TEST(ScaledStoredInteger, MeasuresDistancesBetweenValuesOfOneSign)
{
    for (const int sign : {1, -1}) {
        // Quarters are exact in a double, so the distances can be compared without a tolerance.
        // Pairs such as 5 and 3 quarters, 1.25 and 0.75, have the smaller fraction on the larger
        // value, and both orders must give 0.5.
        const auto quarters = [=](int aCount) { return ScaledStoredInteger(sign * aCount, 1, 4, 0, FXP_ROUND_ZERO); };
        for (int first = 1; first <= 12; ++first)
            for (int second = 1; second <= 12; ++second)
                EXPECT_EQ(quarters(first).distanceTo(quarters(second)), std::abs(first - second) / 4.0)
                    << sign * first << " and " << sign * second << " quarters";
    }
    // On either side of 2^64.
    EXPECT_EQ(ScaledStoredInteger(-1, ~0ull, 1, 0, FXP_ROUND_ZERO)
                  .distanceTo(ScaledStoredInteger(-1, 1, 1, 64, FXP_ROUND_ZERO)),
              1.0);
    // On either side of 2^127, where the whole part wraps.
    const ScaledStoredInteger below(1, ~0ull, 1, 63, FXP_ROUND_ZERO), above(1, 1, 1, 127, FXP_ROUND_ZERO);
    // The lower value is (2^64 - 1) * 2^63 = 2^127 - 2^63, hence a distance of 2^63 in either
    // order.
    EXPECT_EQ(below.distanceTo(above), 0x1p63);
    EXPECT_EQ(above.distanceTo(below), 0x1p63);
}

TEST(ScaledStoredInteger, TakesTheTotalSlopeOfAScalingOrElseItsParts)
{
    // The total slope is 1.5 / 2 = 3/4, with no exponent left over. The bias of 9.0 has no part in
    // the value.
    EXPECT_EQ(ScaledStoredInteger(5, NormalizedScaling(1.5, -1, 9.0), FXP_ROUND_ZERO),
              ScaledStoredInteger(5, 3, 4, 0, FXP_ROUND_ZERO));
    // As one fraction this slope would need the numerator 3 * 2^69, too long for 64 bits, so 3/2
    // and the exponent 70 stay apart.
    EXPECT_EQ(ScaledStoredInteger(5, NormalizedScaling(1.5, 70, 9.0), FXP_ROUND_ZERO),
              ScaledStoredInteger(5, 3, 2, 70, FXP_ROUND_ZERO));
}

TEST(ScaledStoredInteger, PrintsItsWords)
{
    // The value is -7.5. The whole part is cut toward zero to -7 and printed as two's complement
    // with the high word first; the fraction carries no sign, and the floor is -8.
    EXPECT_EQ(ScaledStoredInteger(-3, 5, 2, 0, FXP_ROUND_FLOOR).toString(),
              "Whole Part: [0xffffffffffffffff, 0xfffffffffffffff9]\nFraction Part: 0.500000\n"
              "Rounded: [0xffffffffffffffff, 0xfffffffffffffff8]\n");
    EXPECT_EQ(ScaledStoredInteger().toString(),
              "Whole Part: [0x0, 0x0]\nFraction Part: 0.000000\nRounded: [0x0, 0x0]\n");
}

TEST(Pow2DataVect, HasTheNeighboursOfPowersOfTwo)
{
    // The bounds may come in either order. 6, -6 and 10 are absent because none is within one of a
    // power of two, and between 10 and 14 there is no such number at all.
    EXPECT_EQ(pow2DataVect(10, -6), (Values{-5, -4, -3, -2, -1, 0, 1, 2, 3, 4, 5, 7, 8, 9}));
    EXPECT_EQ(pow2DataVect(10, 14), Values());

    const Values all = pow2DataVect(kMin, kMax);
    // Above zero there are 1 to 5, three values around each of 2^3 to 2^62, and 2^63 - 1, which
    // makes 186. Below zero there is one more, as both -2^63 and its neighbour fit, and zero
    // itself completes the 374.
    EXPECT_EQ(all.size(), 374u);
    EXPECT_EQ(Values(all.begin(), all.begin() + 3), (Values{kMin, kMin + 1, kMin / 2 - 1}));
    EXPECT_EQ(Values(all.end() - 2, all.end()), (Values{kMax / 2 + 2, kMax}));
}

TEST(LinspaceRoundedUnique, SpreadsPointsEvenly)
{
    // Results ascend whichever end is given first. Two points are simply the two ends, even if
    // equal; from three on, duplicates disappear.
    const struct {
        std::int64_t first, last;
        std::size_t count;
        Values expected;
    } kCases[] = {
        {0, 10, 4, {0, 4, 7, 10}}, // 3.33 already rounds up
        {10, 0, 4, {0, 4, 7, 10}},
        {0, 100, 5, {0, 25, 50, 75, 100}},
        {0, 5, 5, {0, 1, 2, 3, 4, 5}}, // one more than asked for
        {7, 7, 2, {7, 7}},
        {7, 7, 3, {7}},
        {kMin, kMax, 3, {kMin, kMin / 2, -1}}, // the distance is cut to 63 bits
        {kMin, kMax, 5, {kMin, kMin / 2, 0, -(kMin / 2), kMax}},
    };
    for (const auto& [first, last, count, expected] : kCases)
        EXPECT_EQ(linspaceRoundedUnique(first, last, count), expected) << count << " from " << first << " to " << last;

    // The element type follows the arguments, and the full unsigned range must not overflow: its
    // length divided by 3 is exactly 0x55555555.
    EXPECT_EQ(linspaceRoundedUnique(0u, ~0u, 4), (std::vector<std::uint32_t>{0, 0x55555555, 0xaaaaaaaa, ~0u}));
}

TEST(ZeroFocusedLinspace, IsDenseAroundZeroAndKeepsTheNeighboursOfPowersOfTwo)
{
    constexpr auto points = linspaceRoundedUnique_ZeroFocused_MergePow2;
    const auto merged = [](Values aBase, std::int64_t aFirst, std::int64_t aLast) {
        for (const std::int64_t value : pow2DataVect(aFirst, aLast)) aBase.push_back(value);
        std::ranges::sort(aBase);
        // std::unique removes only adjacent duplicates, so the sort has to come first.
        aBase.erase(std::unique(aBase.begin(), aBase.end()), aBase.end());
        return aBase;
    };
    /// The integers from aStart to aTop, and evenly spread ones outside.
    const auto joined = [](std::int64_t aStart, std::int64_t aTop, std::initializer_list<Values> aTails) {
        // Parentheses set the number of elements, which std::iota then fills. Tails are appended
        // behind them even if they lie below aStart, so the result is in order only after merged
        // has sorted it.
        Values values(std::size_t(aTop - aStart + 1));
        std::iota(values.begin(), values.end(), aStart);
        for (Values const& tail : aTails) values.insert(values.end(), tail.begin(), tail.end());
        return values;
    };

    const Values both = points(1000, -1000, 32);
    // Zero and the neighbours of powers of two up to 513 account for 53 points; the dense middle
    // and the two tails add the other 16.
    EXPECT_EQ(both.size(), 69u);
    EXPECT_EQ(Values(both.begin(), both.begin() + 7), (Values{-1000, -858, -717, -575, -513, -512, -511}));
    EXPECT_EQ(Values(both.end() - 7, both.end()), (Values{511, 512, 513, 575, 717, 858, 1000}));

    // With 32 points, half go to the evenly spread tail and the integers around zero form the
    // dense run; a side shorter than that run is simply taken whole, as with -3. Over -1000 to
    // 1000 a count of 31 gets plain even spacing, where 32 still gets the dense middle.
    const struct {
        std::int64_t first, last;
        std::size_t count;
        Values base;
    } kCases[] = {
        {0, 1000, 32, joined(0, 15, {linspaceRoundedUnique(std::int64_t{16}, 1000, 16)})},
        {-1000, 0, 32, joined(-15, 0, {linspaceRoundedUnique(std::int64_t{-1000}, -16, 16)})},
        {-3, 1000, 32, joined(-3, 7, {linspaceRoundedUnique(std::int64_t{8}, 1000, 16)})},
        {-1000, 3, 32, joined(-8, 3, {linspaceRoundedUnique(std::int64_t{-1000}, -9, 16)})},
        {-20, 20, 40, joined(-20, 20, {})},
        {5, 1000, 8, linspaceRoundedUnique(std::int64_t{5}, 1000, 8)},
        {-1000, 1000, 31, linspaceRoundedUnique(std::int64_t{-1000}, 1000, 31)},
    };
    for (const auto& [first, last, count, base] : kCases)
        EXPECT_EQ(points(first, last, count), merged(base, first, last))
            << count << " from " << first << " to " << last;
}

} // namespace
} // namespace VARNEX::NumericUtilities
