/*
 * Checks that large sets of values logged in parallel end up in one correct log. The dispatcher
 * logs up to 100000 values serially and larger sets in parallel, so the first test crosses that
 * limit by one value. The parallel path sorts magnitudes one bin higher than the serial one, and
 * the expected histogram is built accordingly. The second test calls the parallel function
 * directly with fewer values.
 */
#include <ktvarnex/client/instrumentation.h>

#include "client/testClient.h"
#include "ownNames.h"

#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <map>

namespace {

TEST(ParallelInstrumentation, PutsMagnitudesOneBinHigher)
{
    // With the data manager switched off, the values go into the block's own log, which the test
    // reads.
    const TsScopedValue noManager(*TSFEAT_DataManagerInstrumentation, 0);
    std::vector<double> values;
    std::map<int, std::pair<unsigned, unsigned>> expected;
    for (int index = 0; index < 99997; ++index) {
        const int exponent = index % 40 - 20;
        const bool isNegative = index % 3 == 0;
        // 1.5 times a power of two lies well inside its bin. An exponent of 3 gives 12, which the
        // parallel path counts under 4.
        values.push_back(std::ldexp(isNegative ? -1.5 : 1.5, exponent));
        ++(isNegative ? expected[exponent + 1].second : expected[exponent + 1].first);
    }
    // These three bring the number to exactly 100000. The last one belongs in bin 71 here, but in
    // bin 70 when logged serially.
    values.insert(values.end(), {0.0, std::numeric_limits<double>::quiet_NaN(), -0x1p70});
    expected[71].second = 1;

    TestBlock serial, parallel;
    for (TestBlock* const block : {&serial, &parallel}) fxpLogStruct_Init(block, 0, false);
    instrumentationDispatcher(&serial, values, &kDoubleType, true); // 100000 values are still logged serially
    EXPECT_EQ(serial.log().histogram.back().exponent, 70);

    values.push_back(std::numeric_limits<double>::infinity());
    // The parallel path counts infinity and NaN in bin 0, infinity as positive and NaN in the
    // other column.
    ++expected[0].first;
    ++expected[0].second; // the NaN
    // An earlier count that merging the partial logs must not lose.
    parallel.log().overflows = 3;
    instrumentationDispatcher(&parallel, values, &kDoubleType, true);
    fxpLogStruct_tag const& log = parallel.log();
    // Checked first because expected[exponent] would silently insert an empty entry for an unknown
    // bin.
    ASSERT_EQ(log.histogram.size(), expected.size());
    for (auto const& [exponent, positive, other] : log.histogram)
        EXPECT_EQ(std::pair(positive, other), expected[exponent]) << exponent;
    EXPECT_EQ(log.zeros, 1U);
    EXPECT_EQ(log.minimum, -0x1p70);
    EXPECT_EQ(log.maximum, std::numeric_limits<double>::infinity());
    EXPECT_EQ(log.alwaysInteger, 0);
    EXPECT_EQ(log.overflows, 3U);
}

TEST(ParallelInstrumentation, FindsTheOneValueThatIsNoInteger)
{
    std::vector<double> values(5000, 7.0);
    const fxpDataTypeProp integer = makeFixedPoint(true, 16);
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    parallelInstrumentation(&block, values, &kDoubleType);
    EXPECT_EQ(block.log().alwaysInteger, 1);
    // One fraction among 5000 values falls to just one part of the work, yet must decide the
    // merged result.
    values[4321] = 0.5;
    parallelInstrumentation(&block, values, &kDoubleType);
    EXPECT_EQ(block.log().alwaysInteger, 0);
    // An integer type sets the state to 1 without regard to the 0.5 or to the earlier 0. The call
    // after it goes by the values again.
    parallelInstrumentation(&block, values, &integer);
    EXPECT_EQ(block.log().alwaysInteger, 1);
    instrumentIsAlwaysInteger(&block, &kDoubleType, values);
    EXPECT_EQ(block.log().alwaysInteger, 0);
}

} // namespace
