#include <ktvarnex/harness/FixptRandomizerTestTools.h>

#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <set>
#include <stdexcept>
#include <thread>

namespace VARNEX::FixptRandomizerTestTools {
namespace {

std::string listed(std::vector<fxpDataTypeProp> const& aTypes)
{
    std::string text;
    for (fxpDataTypeProp const& type : aTypes) text += textOf(type) + "; ";
    return text;
}

// The sequences in the next two tests were computed with a separate Mersenne twister, without Boost.

TEST(RandomTools, ASeedFixesModesAndIntegers)
{
    EXPECT_TRUE(std::ranges::equal(getRandOvMode(8, 42), std::vector<unsigned>{0, 1, 1, 0, 1, 1, 1, 1}));
    EXPECT_EQ(getRandOvMode(42), FXP_OVERFLOW_WRAP);
    EXPECT_EQ(getRandOvMode(4), FXP_OVERFLOW_SATURATE);
    EXPECT_TRUE(std::ranges::equal(getRandRndMode(10, 42), std::vector<unsigned>{6, 1, 5, 2, 1, 1, 0, 0, 3, 6}));
    EXPECT_EQ(std::ranges::count(getRandRndMode(1000, 1), FXP_ROUND_SIMPLEST), 0);

    std::vector<unsigned> singles;
    for (unsigned seed = 0; seed < 12; ++seed) singles.push_back(getRandRndMode(seed));
    EXPECT_EQ(singles, (std::vector<unsigned>{0, 6, 0, 0, 5, 2, 5, 3, 5, 3, 4, 2}));

    EXPECT_EQ(getIntegerValues<unsigned long>(4, 10, 1000, 42), (std::vector<unsigned long>{381, 799, 952, 191}));
}

TEST(RandomTools, ASeedFixesTypes)
{
    EXPECT_EQ(listed(getRandType(4, 64, 10, 4, true, NAN, 42)), listed({u(52, 9), u(48, 6), s(40, -7), u(13, -8)}));
    EXPECT_EQ(listed(getRandType(32, 10, 3, false, 0.0, 7)),
              listed({u(9, 6, 1.3189722276292741), u(32, 5, 1.4555849076714367), s(11, 1, 1.263870840659365)}));
    EXPECT_EQ(
        listed(getRandType(4, 64, 10, 2, false, 5.0, 42)),
        listed({u(52, 9, 1.183434787672013, 2.3199393833056092), s(40, 2, 1.1560186385177076, -0.5416724248789251)}));
    EXPECT_EQ(listed(getIntRandType(128, 4, 1)), listed({u(128), s(120), u(18), u(128)}));
    // The slopes are 5/6, 6/12 and 7/9; the seeds of numerators and denominators wrap to 0 and 1.
    EXPECT_EQ(listed(getRandType(8, 16, 1, 9, 2, 12, 3, UINT_MAX)),
              listed({u(9, -1, 10.0 / 6), s(15, -1), s(14, -1, 14.0 / 9)}));
    EXPECT_EQ(listed(getIntRandType(8, 0, 1)), "");
}

TEST(RandomTools, RefusesRangesThatHoldNothing)
{
    const std::function<void()> calls[] = {
        [] { getRandType(9, 8, 0, 1, true, 0.0, 1); },
        [] { getRandType(1, 0, 1, true, 0.0, 1); },
        [] { getRandType(8, -1, 1, true, 0.0, 1); },
        [] { getRandType(8, INT_MIN, 1, true, 0.0, 1); },
        [] { getRandType(8, 1, 1, false, -1.0, 1); },
        [] { getRandType(8, 1, 1, false, NAN, 1); },
        [] { getRandType(8, 1, 1, false, INFINITY, 1); },
        [] { getRandType(2, 8, 0, 3, 1, 3, 1, 1); },
        [] { getRandType(2, 8, 1, 3, 0, 3, 1, 1); },
        [] { getRandType(2, 8, 1, 3, 4, 3, 1, 1); },
        [] { getIntRandType(1, 0, 1); },
        [] { getIntegerValues<unsigned long>(1, 2, 1, 1); },
    };
    for (auto const& call : calls) EXPECT_THROW(call(), std::invalid_argument) << "call " << &call - calls;
}

TEST(RandomTools, ThreadsGetConsecutiveSeedsAndNoneTwice)
{
    const unsigned first = getNewSeed();
    std::vector<unsigned> offsets(4000);
    std::vector<std::jthread> threads;
    for (std::size_t start = 0; start < 4; ++start)
        threads.emplace_back([&, start] {
            for (std::size_t index = start; index < offsets.size(); index += 4) offsets[index] = getNewSeed() - first;
        });
    threads.clear();

    EXPECT_EQ(std::set(offsets.begin(), offsets.end()).size(), offsets.size());
    EXPECT_EQ(std::ranges::max(offsets), offsets.size());
}

TEST(RandomTools, ReadsTheRangeOfEveryTypeAsFixedPoint)
{
    const struct {
        fxpDataTypeProp type;
        double min, max;
    } cases[] = {
        {s(8, -4), -8, 7.9375},
        {u(16), 0, 65535},
        {s(53), -0x1p52, 0x1p52 - 1},
        {u(128, -128), 0, 1},
        {scaledDouble(s(4, 1, 1.5, 10)), -14, 31},
        {kHalfType, -32768, 32767},
        {u(8, 2000, 1.0, 3), 3, INFINITY}, // no double holds the slope, but the minimum doesn't need it
    };
    for (auto const& [type, min, max] : cases) {
        EXPECT_EQ(getMinFromFxpDtp(type), min) << textOf(type);
        EXPECT_EQ(getMaxFromFxpDtp(type), max) << textOf(type);
    }
}

} // namespace
} // namespace VARNEX::FixptRandomizerTestTools
