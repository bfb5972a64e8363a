/*
 * Works through tables of hand-calculated rows to pin down how a calculator measures the distance
 * between a value and a reference, and how it weighs that distance against a bound. Each row
 * builds its operands from stored numbers, hands them to a fresh calculator and compares the
 * answers exactly, so rows don't depend on each other's order. The first test covers the measured
 * numbers, the second the comparison with a single bound, and the third the verdict on up to three
 * optional bounds at once, seen from above, from below and from both sides.
 */
#include "mpr/numericError/NumericErrorCalculator.h"

#include "mpr/numericError/NumericErrorToleranceCheck.h"
#include "mpr/numericError/scalars.h"

#include <gtest/gtest.h>

#include <cmath>

namespace errorTests {
namespace {

using Calculator = mpr::NumericErrorCalculator;

// A plain == would reject NaN against NaN and would take -0.0 for 0.0. The tables need the
// opposite in both cases, so two NaNs match and the sign of a zero counts.
bool isSame(double aFirst, double aSecond)
{
    if (std::isnan(aFirst) || std::isnan(aSecond)) return std::isnan(aFirst) && std::isnan(aSecond);
    return aFirst == aSecond && std::signbit(aFirst) == std::signbit(aSecond);
}

TEST(NumericErrorCalculator, MeasuresZerosInfinitiesAndRoundedQuotients)
{
    const fxpDataTypeProp unscaled = scaledDouble(s(16));
    // The error is value minus reference, and inEps counts it in steps of the value's type. For
    // stored 3 in s(16, -4, 1.5, 10) the step is 1.5 / 16 = 0.09375, so the value is 10.28125;
    // against 10 the error is 0.28125, the relative error 0.028125 and the distance 3 steps. The
    // sign is -101 where the error is NaN. The order is -101 for a NaN value, -102 for a NaN
    // reference and -100 for both, but 0 for two equal infinities, although their error is NaN.
    const struct {
        Scalars value, reference;
        double error, relative, inEps;
        int sign, order;
    } cases[] = {
        {{s(8), 3}, {s(8), -2}, 5, -2.5, 5, 1, 1},
        {{s(8), -2}, {s(8), -2}, 0, 0.0, 0, 0, 0},
        {{s(16, -4, 1.5, 10), 3}, 10.0, 0.28125, 0.028125, 3, 1, 1},
        {{s(1, -2), -1}, 0.5, -0.75, -1.5, -3, -1, -1},
        // References of zero; only a floating one has a sign.
        {{s(8), -5}, {s(8), 0}, -5, -kInf, -5, -1, -1},
        {{s(8), 0}, {s(8), 0}, 0, kNaN, 0, 0, 0},
        {{s(8), 1}, {s(8, 0, 1.0, 2.0), -2}, 1, kInf, 1, 1, 1},
        {{s(8), 1}, -0.0, 1, -kInf, 1, 1, 1},
        {{s(8), 1}, half(-0.0), 1, -kInf, 1, 1, 1},
        {{s(8), 1}, {unscaled, -0.0}, 1, kInf, 1, 1, 1},
        // A reference that no double holds is not zero.
        {{s(8, -2000), 3}, {s(8, -2000), 1}, 0, 2, 2, 1, 1},
        {single(kInf), {s(8, -2000), -1}, kInf, -kInf, kNaN, 1, 1},
        // Values that are not finite.
        {single(kInf), {s(8), 0}, kInf, kInf, kNaN, 1, 1},
        {half(-kInf), 2.0, -kInf, -kInf, kNaN, -1, -1},
        {{unscaled, kInf}, -2.0, kInf, -kInf, kInf, 1, 1},
        {{s(8), 1}, kInf, -kInf, kNaN, -kInf, -1, -1},
        {single(1), -kInf, kInf, kNaN, kInf, 1, 1},
        {single(kInf), kInf, kNaN, kNaN, kNaN, -101, 0},
        {single(kNaN), 1.0, kNaN, kNaN, kNaN, -101, -101},
        {{s(8), 1}, kNaN, kNaN, kNaN, kNaN, -101, -102},
        // Two doubles round their difference.
        {1.0, -0x1.7ffp-52, 1 + 0x1p-52, (1 + 0x1p-52) / -0x1.7ffp-52, 0x1p52 + 1, 1, 1},
        {1e308, -1e308, kInf, -kInf, kInf, 1, 1},
        {0.0, -0x1p-1074, 0x1p-1074, -1, 1, 1, 1},
        {2.0, 2 - 0x1p-52, 0x1p-52, 0x1p-52 / (2 - 0x1p-52), 0.5, 1, 1},
        {kInf, 1.0, kInf, kInf, kNaN, 1, 1},
        {kNaN, kNaN, kNaN, kNaN, kNaN, -101, -100},
        // The quotient rounds up to 2^63, which its word doesn't hold.
        {0x1p64, {unscaled, 0x1p-10}, 0x1p64, 0x1p74, 0x1p52, 1, 1},
        {0.0, single(-1), 1, -1, kInf, 1, 1},
    };
    for (auto const& [value, reference, error, relative, inEps, sign, order] : cases) {
        SCOPED_TRACE(nameOf(value) + " against " + nameOf(reference));
        const Calculator calculator(value[0], reference[0]);
        EXPECT_PRED2(isSame, calculator.getError(), error);
        // An error of exactly zero has to give 0.0 even over a negative reference, as in the row
        // of -2 against -2, where dividing doubles would give -0.0.
        EXPECT_PRED2(isSame, calculator.getRelativeError(), relative);
        EXPECT_PRED2(isSame, calculator.getErrorInEps(), inEps);
        EXPECT_EQ(calculator.getErrorSign(), sign);
        EXPECT_EQ(calculator.compareValueWithReference(), order);
    }

    // 2^52 + 1.4995 becomes 2^52 + 1.5 in 64 bits, and that rounds to even.
    const Scalars one = 1.0, tiny = {unscaled, -0x1.7ffp-52};
    // The same numbers as two plain doubles give 2^52 + 1 in the table above, because their
    // difference is first rounded to 1 + 2^-52. A scaled double on one side keeps the longer
    // difference, and so the result is one higher.
    EXPECT_EQ(Calculator(one[0], tiny[0]).getErrorInEps(), 0x1p52 + 2);
}

TEST(NumericErrorCalculator, ComparesTheErrorWithEachKindOfBound)
{
    // The three methods share one signature, so a row can choose its kind of bound with a member
    // pointer.
    constexpr auto absolute = &Calculator::compareErrorWithAbsoluteTolerance,
                   relative = &Calculator::compareErrorWithRelativeTolerance,
                   bits = &Calculator::compareErrorWithBitTolerance;
    const fxpDataTypeProp unscaled = scaledDouble(s(16)), tenths = s(64, -4, 1.6);
    // The expected result is -1, 0 or 1 for an error below, on or above the bound, and -102 if the
    // bound is NaN, which an infinite relative tolerance times a reference of zero also gives. A
    // relative bound scales with the magnitude of the reference: for -10 against -8 with tolerance
    // -0.25, the error is -2 and the bound is -0.25 * 8 = -2, hence 0.
    const struct {
        Scalars value, reference;
        int (Calculator::*compare)(double) const;
        double tolerance;
        int expected;
    } cases[] = {
        {{s(8), 7}, {s(8), 5}, absolute, kNaN, -102},
        {{s(8), 7}, {s(8), 5}, bits, kInf, -1},
        {{s(8), 7}, {s(8), -5}, relative, -kInf, 1},
        {{s(8), 7}, {s(8), 0}, relative, kInf, -102},
        {{s(8), 3}, {s(8), 5}, relative, -0.0, -1},
        {7.0, 0.0, relative, kInf, -102},
        {7.0, 5.0, absolute, kNaN, -102},
        // Ten times the double 0.1 is a little more than 1, unless the product is rounded.
        {{s(8), 11}, 10.0, relative, 0.1, -1},
        {11.0, 10.0, relative, 0.1, 0},
        {-10.0, -8.0, relative, -0.25, 0},
        // The double of 0.1 is rounded, but the distance of two long words is still known to a fraction of a step.
        {{tenths, 0x1p52}, {tenths, 0x1p52 - 1}, absolute, 0.1, 0},
        {{tenths, 0x1p52}, {tenths, 0x1p52 - 1}, absolute, 0.09, 1},
        {{tenths, 0x1p52}, {s(64, -4, 1.6, -40.0), 0x1p52 + 399}, absolute, 0.1, 0},
        {{tenths, 0x1p52}, {s(64, -4, 1.6, -40.0), 0x1p52 + 399}, absolute, 0.09, 1},
        // Without a finite error, the tolerance doesn't count.
        {1e308, -1e308, absolute, kInf, 1},
        {{unscaled, 1e308}, -1e308, absolute, kInf, -1},
        {single(kInf), kInf, relative, kNaN, 0},
        {{s(8), 1}, -kInf, bits, kInf, 1},
        {half(-kInf), kNaN, bits, 1, -102},
        // The spacing at a power of two is halved towards zero only.
        {1.0, 1 - 0x1p-53, bits, 1, 0},
        {1.0, 1 + 0x1p-52, bits, -1, 0},
        {-2.0, -2 + 0x1p-52, bits, -1, 0},
        {-2.0, -2 - 0x1p-51, bits, 1, 0},
        {3.0, 3 - 0x1p-51, bits, 1, 0},
        {1.0, {unscaled, 1 - 0x1p-53}, bits, 1, 0},
        {{unscaled, 4}, 3.0, bits, 1, 0},
        // The lowest powers of two at which it is halved, and the ones below.
        {half(0x1p-14), 0x1p-14 - 0x1p-25, bits, 1, 0},
        {half(0x1p-15), 0x1p-15 - 0x1p-24, bits, 1, 0},
        {single(0x1p-125), 0x1p-125 - 0x1p-149, bits, 1, 0},
        {single(0x1p-126), 0x1p-126 - 0x1p-149, bits, 1, 0},
        {0x1p-1021, 0x1p-1021 - 0x1p-1074, bits, 1, 0},
        {0x1p-1022, 0x1p-1022 - 0x1p-1074, bits, 1, 0},
    };
    for (auto const& [value, reference, compare, tolerance, expected] : cases)
        EXPECT_EQ((Calculator(value[0], reference[0]).*compare)(tolerance), expected)
            << nameOf(value) << " against " << nameOf(reference) << ", tolerance " << tolerance;
}

TEST(NumericErrorToleranceCheck, CombinesItsTolerances)
{
    // Within is more than the absence of the other two. An error of zero is within even a negative
    // or NaN tolerance, though with -1 it also counts as above and below. An error of 0.5 with a
    // NaN tolerance is on neither side and still not within. Without tolerances, even an infinite
    // or NaN error passes. One exceeded bound is enough to fail: 1.5 against 2 keeps the absolute
    // 0.5 but misses the relative 0.125 * 2 = 0.25.
    const struct {
        NumericErrorToleranceCheck tolerances;
        double value, reference;
        bool above, below, within;
    } cases[] = {
        {{}, kInf, 1, false, false, true},
        {{}, kNaN, 1, false, false, true},
        {{0.5, 0.5, 0x1p52}, 2.5, 2, false, false, true},
        {{0.25, 0.5, 0x1p52}, 2.5, 2, true, false, false},
        {{0.5, 0.125, 0x1p52}, 1.5, 2, false, true, false},
        {{0.5, 0.5, 1.0}, 2.5, 2, true, false, false},
        {{-1.0, {}, {}}, 2, 2, true, true, true},
        {{-1.0, {}, {}}, 2.5, 2, true, true, false},
        {{kNaN, {}, {}}, 2.5, 2, false, false, false},
        {{kNaN, {}, {}}, 2, 2, false, false, true},
        {{kInf, {}, {}}, kInf, 2, true, false, false},
        {{0.0, {}, {}}, -kInf, -kInf, false, false, true},
        {{kInf, {}, {}}, kNaN, kNaN, false, false, false},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(&row - cases);
        const Calculator calculator({&row.value, kDoubleType}, {&row.reference, kDoubleType});
        EXPECT_EQ(row.tolerances.checkTolerances(calculator, ToleranceSide::Above), row.above);
        EXPECT_EQ(row.tolerances.checkTolerances(calculator, ToleranceSide::Below), row.below);
        EXPECT_EQ(row.tolerances.checkTolerances(calculator, ToleranceSide::Within), row.within);
    }
}

} // namespace
} // namespace errorTests
