#include "Range/rangeEnds.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktvarnex/Range/FixptRangeMath.h>
#include <ktvarnex/Range/FixptRangeUtilities.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace FixptRangeUtilities;

static constexpr fxpDataTypeProp kScaledDouble = makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -4);

TEST(FixptRangeUtilities, FullRangesEndAtTheFiniteLimits)
{
    EXPECT_EQ(endsOf(getFullRangeFromType(u(8, 1, 1.5, 3))), Ends(3, 768));
    EXPECT_EQ(endsOf(getFullRangeFromType(kHalfType)), Ends(-65504, 65504));
    EXPECT_EQ(endsOf(getFullRangeFromType(kBooleanType)), Ends(0, 1));

    const FixptRange scaled = getFullRangeFromType(kScaledDouble);
    EXPECT_EQ(endsOf(scaled), Ends(-8, 7.9375));
    EXPECT_TRUE(scaled.getType().equals(kScaledDouble));
}

TEST(FixptRangeUtilities, OnlyFiniteAndOrderedRangesFitOrDoNot)
{
    const FixptRange outer(0, 5, u(8));
    EXPECT_TRUE(bool(rangeOneFitsInRangeTwo({0, 5, kDoubleType}, outer)));
    EXPECT_TRUE(bool(!rangeOneFitsInRangeTwo({-0.5, 2, s(8, -1)}, outer)));
    EXPECT_TRUE(bool(!rangeOneFitsInRangeTwo({1, 5.5, s(8, -1)}, outer)));
    EXPECT_TRUE(indeterminate(rangeOneFitsInRangeTwo({2L, 1L}, outer)));
    EXPECT_TRUE(
        indeterminate(rangeOneFitsInRangeTwo(outer, {0, std::numeric_limits<double>::infinity(), kDoubleType})));
}

TEST(FixptRangeUtilities, ShrinksOnlyTheWordLength)
{
    const struct {
        FixptRange range;
        char const* type;
    } kCases[] = {
        {{3, 100, u(8)}, "u7 e0"},
        {{-1, 1, s(8)}, "s2 e0"},
        {{0, 0, u(8)}, "u1 e0"},
        {{0, 0, s(8)}, "s2 e0"},
        {{-1, 0, s(1)}, "s1 e0"},
        {{0, 0, s(1)}, "s1 e0"},
        {{0.25, 0.75, u(16, -2)}, "u2 e-2"},
        {{10, 15, u(8, 0, 1.0, 10)}, "u3 e0 *1 +10"},
        {{5, 1, s(8)}, "s8 e0"},
        {{0, 1, kDoubleType}, "s64 e0 mode 2"},
        {{0, 1, kBooleanType}, "u1 e0"},
        {{-0.26, 0.1, kScaledDouble}, "s3 e-4 mode 1"},
        {{0, 100, kScaledDouble}, "s8 e-4 mode 1"},
    };
    for (const auto& [range, type] : kCases) EXPECT_EQ(textOf(getShrunkenTypeFromRange(range)), type) << range;
}

TEST(FixptRangeUtilities, TheShrunkenTypeIsTheShortestThatACastDoesNotSaturate)
{
    const auto saturates = [](FixptRange const& aRange, fxpDataTypeProp const& aType) {
        FixptRangeMath::FixptRangeMathLogger logger;
        FixptRangeMath::cast(aRange, aType, logger);
        return logger.fullRangeEventOccurred();
    };
    for (const bool isSigned : {false, true})
        for (const double bias : {0.0, -2.5})
            for (int bit = 2; bit < 127; ++bit)
                for (const long step : {-1L, 0L, 1L})
                    for (const long sign : {1L, isSigned ? -1L : 1L}) {
                        // A stored integer next to a power of two.
                        const FXP::MathMode mode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
                        const auto end = FXP::DataValue::fromDouble(makeFixedPoint(isSigned, 128),
                                                                    std::ldexp(double(sign), bit), mode)
                                             .add(FXP::DataValue::fromInt64(step + 1), mode)
                                             .minus(FXP::DataValue::fromInt64(1), mode)
                                             .rescale(makeFixedPoint(isSigned, 128, -3, 1.25, bias));
                        const FixptRange range(end, end);
                        fxpDataTypeProp type = getShrunkenTypeFromRange(range);
                        ASSERT_FALSE(saturates(range, type)) << range;
                        --type.wordLength;
                        ASSERT_TRUE(saturates(range, type)) << range;
                    }
}
