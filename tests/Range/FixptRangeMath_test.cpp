#include "Range/rangeEnds.h"
#include "platform/brokenInvariant.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktvarnex/Range/FixptRangeMath.h>
#include <ktvarnex/client/fxpClientProp.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <vector>

using namespace FixptRangeMath;

namespace {

constexpr double kInf = std::numeric_limits<double>::infinity();
const FXP::MathMode kFloorWrap(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);

struct RangeMath : testing::Test {
    /// The client of a math control, which has a target and counts events without reporting them.
    FXP::MathControl control;
    fxpClientProp* const client = control.getBlockProperties().getFxpClientProp();
    FixptRangeMathLogger logger;

    /// Returns the events that were logged since the last call.
    std::string events()
    {
        const FixptRangeMathLogger heard = std::exchange(logger, {});
        return std::string(heard.overflowOccurred(), 'o') + std::string(heard.saturationOccurred(), 's') +
               std::string(heard.divideByZeroOccurred(), 'z');
    }
};

/// Returns all ranges of a signed 3-bit type with a slope of 0.5.
std::vector<Ends> smallRanges()
{
    std::vector<Ends> ranges;
    for (int min = -4; min < 4; ++min)
        for (int max = min; max < 4; ++max) ranges.emplace_back(min / 2.0, max / 2.0);
    return ranges;
}

/// Returns the lowest and the highest finite result over all pairs of operands, in steps of 0.5.
Ends plainEnds(Ends aFirst, Ends aSecond, std::function<double(double, double)> const& aOperation)
{
    Ends ends(kInf, -kInf);
    for (int first = int(2 * aFirst.first); first <= 2 * aFirst.second; ++first)
        for (int second = int(2 * aSecond.first); second <= 2 * aSecond.second; ++second)
            if (const double result = aOperation(first / 2.0, second / 2.0); std::isfinite(result))
                ends = {std::min(ends.first, result), std::max(ends.second, result)};
    return ends;
}

} // namespace

TEST_F(RangeMath, BoundsAllResultsInFinerAndCoarserTypes)
{
    const fxpDataTypeProp in = s(3, -1);
    for (const int exponent : {-2, 0, 1, 2}) {
        const fxpDataTypeProp out = s(16, exponent);
        const double step = std::ldexp(1.0, exponent);
        const auto outwards = [&](Ends aEnds) {
            return Ends(std::floor(aEnds.first / step) * step, std::ceil(aEnds.second / step) * step);
        };
        for (const Ends& first : smallRanges())
            for (const Ends& second : smallRanges()) {
                const FixptRange a = rangeOf(first, in), b = rangeOf(second, in);
                SCOPED_TRACE(a.toString() + b.toString() + textOf(out));
                const Ends product = plainEnds(first, second, std::multiplies());
                ASSERT_EQ(endsOf(cast(a, out, logger)), outwards(first));
                ASSERT_EQ(endsOf(uminus(a, out, logger)), outwards({-first.second, -first.first}));
                ASSERT_EQ(endsOf(multiply(a, b, out, logger)), outwards(product));

                // A sum may round each of its operands, but always away from the result.
                const Ends x = outwards(first), y = outwards(second);
                ASSERT_EQ(endsOf(add(a, b, out, logger)), Ends(x.first + y.first, x.second + y.second));
                ASSERT_EQ(endsOf(minus(a, b, out, logger)), Ends(x.first - y.second, x.second - y.first));
                const Ends parts = endsOf(complexMultiply(a, b, out, logger));
                ASSERT_LE(parts.first, std::min(product.first - product.second, 2 * product.first));
                ASSERT_GE(parts.second, std::max(product.second - product.first, 2 * product.second));

                if (second == Ends(0, 0)) continue;
                ASSERT_EQ(endsOf(divide_IgnoreDivByZero(a, b, out, logger)),
                          outwards(plainEnds(first, second, std::divides())));
            }
    }
    EXPECT_EQ(events(), "");
}

TEST_F(RangeMath, ABiasShiftsTheBounds)
{
    const auto shifted = [](Ends aEnds, double aBias) { return Ends(aEnds.first + aBias, aEnds.second + aBias); };
    const auto contains = [](FixptRange const& aRange, Ends aExact) {
        const auto [min, max] = endsOf(aRange);
        return min <= aExact.first && aExact.second <= max;
    };
    const fxpDataTypeProp out = s(16, 1, 1.0, 0.25); // has a step of 2
    for (const Ends& first : smallRanges())
        for (const Ends& second : smallRanges()) {
            const FixptRange a = rangeOf(shifted(first, 10), s(3, -1, 1.0, 10)),
                             b = rangeOf(shifted(second, -0.75), s(3, -1, 1.0, -0.75));
            SCOPED_TRACE(a.toString() + b.toString());
            ASSERT_TRUE(contains(add(a, b, out, logger), shifted(plainEnds(first, second, std::plus()), 9.25)));
            ASSERT_TRUE(contains(minus(a, b, out, logger), shifted(plainEnds(first, second, std::minus()), 10.75)));
        }
    EXPECT_EQ(events(), "");
}

TEST_F(RangeMath, ComparisonsAndLogicDecideWhatAllPairsAgreeOn)
{
    using Comparison = FixptRange (*)(FixptRange const&, FixptRange const&, fxpClientProp*, FXP::MathMode const&);
    const std::pair<Comparison, std::function<double(double, double)>> kComparisons[] = {
        {isLessThan, std::less()},       {isLessThanOrEqual, std::less_equal()},
        {isGreaterThan, std::greater()}, {isGreaterThanOrEqual, std::greater_equal()},
        {isEqual, std::equal_to()},      {isNotEqual, std::not_equal_to()}};
    for (const Ends& first : smallRanges())
        for (const Ends& second : smallRanges()) {
            const FixptRange a = rangeOf(first, s(3, -1)), b = rangeOf(second, s(8, -3));
            SCOPED_TRACE(a.toString() + b.toString());
            const bool areSingle = first.first == first.second && second.first == second.second;
            const bool touch = !areSingle && (first.second == second.first || second.second == first.first);
            for (const auto& [onRanges, onValues] : kComparisons)
                ASSERT_EQ(endsOf(onRanges(a, b, client, kFloorWrap)),
                          touch ? Ends(0, 1) : plainEnds(first, second, onValues));
            ASSERT_EQ(endsOf(logicalAnd(a, b)), plainEnds(first, second, std::logical_and()));
            ASSERT_EQ(endsOf(logicalOr(a, b)), plainEnds(first, second, std::logical_or()));
            ASSERT_EQ(endsOf(logicalNot(a, client, kFloorWrap)), plainEnds(first, {0, 0}, std::equal_to()));

            // A boolean result is true unless it is zero, also if only the ends of its range are not.
            const Ends truth = plainEnds(first, {0, 0}, std::not_equal_to());
            ASSERT_EQ(endsOf(cast(a, kBooleanType, logger)), truth);
            ASSERT_EQ(endsOf(cast(a, kBooleanType, client, kFloorWrap)), truth);
            ASSERT_EQ(endsOf(uminus(a, kBooleanType, logger)), truth);
            ASSERT_EQ(endsOf(multiply(b, a, kBooleanType, client, kFloorWrap)), endsOf(logicalAnd(a, b)));
            ASSERT_EQ(endsOf(minus(rangeOf(first, kDoubleType), rangeOf(second, kDoubleType), kBooleanType, logger)),
                      plainEnds(first, second, std::not_equal_to()));
        }
}

TEST_F(RangeMath, TheModeFormsRoundOnceAndAWrapGivesTheFullRange)
{
    const FixptRange a(0.25, 2.75, s(8, -2)), b(2, 4, u(8));
    EXPECT_EQ(endsOf(cast(a, s(8), kFloorWrap)), Ends(0, 2));
    EXPECT_EQ(endsOf(cast(a, s(8), logger)), Ends(0, 3));
    EXPECT_EQ(endsOf(cast(a, s(2), client, kFloorWrap)), Ends(-2, 1));
    EXPECT_EQ(endsOf(uminus(a, s(8), nullptr, kFloorWrap)), Ends(-3, -1));
    EXPECT_EQ(endsOf(add(a, b, s(8), client, kFloorWrap)), Ends(2, 6));
    EXPECT_EQ(endsOf(minus(a, b, s(8), client, kFloorWrap)), Ends(-4, 0));
    EXPECT_EQ(endsOf(multiply(a, b, s(8), client, kFloorWrap)), Ends(0, 11));
    EXPECT_EQ(endsOf(multiply(a, b, u(3), client, kFloorWrap)), Ends(0, 7));
    EXPECT_EQ(endsOf(divide(a, b, s(8, -1), client, kFloorWrap)), Ends(0, 1));
    EXPECT_EQ(endsOf(divide(a, {0L, 1L}, s(8), client, kFloorWrap)), Ends(-128, 127));
}

TEST_F(RangeMath, EventsGiveTheFullRangeAndReachTheLogger)
{
    const FixptRange a(100, 200, u(8)), zero(0L, 0L);
    EXPECT_EQ(endsOf(add(a, a, u(8), logger)), Ends(0, 255));
    EXPECT_EQ(events(), "s");
    EXPECT_EQ(endsOf(uminus(a, u(8), logger)), Ends(0, 255));
    EXPECT_EQ(events(), "s");
    EXPECT_EQ(endsOf(uminus(a, s(9), logger)), Ends(-200, -100));
    EXPECT_EQ(events(), "");
    EXPECT_EQ(endsOf(divide(a, {-1L, 1L}, s(16), logger)), Ends(-32768, 32767));
    EXPECT_EQ(events(), "z");
    for (const auto divideByZero :
         {divide_IgnoreDivByZero, complexDivide_IgnoreDivByZero, realDivideComplex_IgnoreDivByZero}) {
        EXPECT_EQ(endsOf(divideByZero(a, zero, u(4), logger)), Ends(0, 15));
        EXPECT_EQ(events(), "z");
    }
}

TEST_F(RangeMath, FloatingResultsMayBeInfiniteOrNaN)
{
    const FixptRange large(1, 1e300, kDoubleType), infinite(kInf, kInf, kSingleType);
    EXPECT_EQ(endsOf(multiply(large, large, kDoubleType, logger)), Ends(1, kInf));
    EXPECT_EQ(events(), "s");
    EXPECT_EQ(endsOf(minus(infinite, {0, kInf, kSingleType}, kSingleType, logger)), Ends(kInf, kInf));
    const FixptRange allNaN = minus(infinite, infinite, kSingleType, logger);
    EXPECT_EQ(endsOf(allNaN), Ends(-kInf, kInf));
    EXPECT_TRUE(allNaN.getType().equals(kDoubleType));
    EXPECT_EQ(events(), "") << "the operands were infinite already";
}

TEST_F(RangeMath, ADivisorComesAsCloseToZeroAsItsTypeAllows)
{
    const FixptRange one(1L, 1L);
    for (const auto& [type, bound] : {std::pair(kDoubleType, kInf), {kSingleType, 0x1p149}, {kHalfType, 0x1p24}})
        EXPECT_EQ(endsOf(divide_IgnoreDivByZero(one, {-2, 2, type}, kDoubleType, logger)), Ends(-bound, bound));
    EXPECT_EQ(events(), "s");
    EXPECT_EQ(endsOf(divide_IgnoreDivByZero(one, {-2, 2, s(128, -100)}, s(128), logger)), Ends(-0x1p100, 0x1p100));
    EXPECT_EQ(endsOf(divide_IgnoreDivByZero(one, {-1, 0, s(1)}, s(8), logger)), Ends(-1, -1));
    EXPECT_EQ(endsOf(divide_IgnoreDivByZero(one, {0, 1, kBooleanType}, s(8), logger)), Ends(1, 1));
    EXPECT_EQ(events(), "");
}

TEST_F(RangeMath, OneRangeBoundsBothPartsOfAComplexResult)
{
    const FixptRange a(1L, 2L);
    EXPECT_EQ(endsOf(complexMultiply(a, {3L, 4L}, s(16), logger)), Ends(-8, 16));
    // (2 + 2i) / (2 + 2i) = 1 and 2 / 2i = -i.
    EXPECT_EQ(endsOf(complexDivide_IgnoreDivByZero(a, {2L, 4L}, s(16, -4), logger)), Ends(-1, 1));
    // 2 / 2 = 1 and 2 / 2i = -i; with a negative numerator the bounds come from the other parts.
    EXPECT_EQ(endsOf(realDivideComplex_IgnoreDivByZero(a, {2L, 4L}, s(16, -4), logger)), Ends(-1, 1));
    EXPECT_EQ(endsOf(realDivideComplex_IgnoreDivByZero({-6L, 1L}, {0L, 4L}, s(16, -4), logger)), Ends(-6, 6));
    EXPECT_EQ(events(), "");

    // The quotient would fit, but the squared magnitude 32 doesn't.
    EXPECT_EQ(endsOf(complexDivide_IgnoreDivByZero(a, {2L, 4L}, s(6), logger)), Ends(-32, 31));
    EXPECT_EQ(events(), "s");
}

// With a bias, an operand may lie outside the type of the difference.
TEST_F(RangeMath, OnlyTheResultOfABiasedDifferenceIsLimited)
{
    const fxpDataTypeProp oneUp = s(16, 0, 1.0, 1.0);
    EXPECT_EQ(endsOf(minus({1000, 1000, oneUp}, {995, 995, oneUp}, s(8), logger)), Ends(5, 5));
    EXPECT_EQ(endsOf(minus({1000, 1001, oneUp}, {1990, 1999, s(16)}, s(11), logger)), Ends(-999, -989));
    EXPECT_EQ(endsOf(minus({2, 2, u(1, 0, 1.0, 1.0)}, {1, 8, s(4, 0, 1.0, 3.0)}, kBooleanType, logger)), Ends(0, 1));
    EXPECT_EQ(events(), "");
}

// The real part of (x + xi)(x + xi) is 0, however large x is.
TEST_F(RangeMath, AComplexProductMayCancelWhereAllRealProductsOverflow)
{
    const auto single = [](double aValue) { return FixptRange(aValue, aValue, u(8, 0, 1.0, aValue)); };
    const struct {
        fxpDataTypeProp out;
        double large;
    } cases[] = {{kHalfType, 1000}, {kSingleType, 1e30}, {kDoubleType, 1e200}, {scaledDouble(s(16)), 1e200}};
    for (auto const& [out, large] : cases)
        for (const double other : {large, -large}) {
            const FixptRange parts = complexMultiply(single(large), single(other), out, logger);
            EXPECT_EQ(endsOf(parts), Ends(-kInf, kInf)) << textOf(out) << other;
            EXPECT_TRUE(parts.getType().equals(out)) << textOf(out) << other;
            EXPECT_EQ(events(), "s") << textOf(out) << other;
        }
}

TEST_F(RangeMath, RescalingKeepsTheStoredIntegers)
{
    const FixptRange range(-3, 100, s(8));
    EXPECT_EQ(endsOf(rescale(range, s(8, 1))), Ends(-6, 200));
    EXPECT_EQ(endsOf(rescale(range, s(16, -1, 1.0, 10))), Ends(8.5, 60));
}

TEST_F(RangeMath, BrokenInvariantsAreFatal)
{
    const InvariantsThrow guard;
    const FixptRange range(1, 100, s(8)), nan(0, std::nan(""), kDoubleType);
    EXPECT_THROW(cast(nan, s(8), logger), BrokenInvariant);
    EXPECT_THROW(complexMultiply(range, nan, s(8), logger), BrokenInvariant);
    EXPECT_THROW(logicalOr(range, nan), BrokenInvariant);
    EXPECT_THROW(divide(range, {4, 5, s(8, 0, 1.0, 3)}, s(8), logger), BrokenInvariant);
    EXPECT_THROW(add(range, range, s(8), nullptr, kFloorWrap), BrokenInvariant);
    EXPECT_THROW(isEqual(range, range, nullptr, kFloorWrap), BrokenInvariant);
    EXPECT_THROW(logicalNot(range, nullptr, kFloorWrap), BrokenInvariant);
    EXPECT_THROW(rescale(range, s(7)), BrokenInvariant);
}
