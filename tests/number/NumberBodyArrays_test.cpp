/*
 * Checks whole-array conversion on rows of at most 1000 elements, where the order of the effects
 * is part of the result. Events must come in element order on the caller's thread, a throwing
 * client must leave later elements untouched, and overlapping storage must change as if the
 * elements were converted one after another.
 */
#include "number/arrayOperations.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <numeric>

namespace numberTests {
namespace {

using WholeArrays = WholeArrayTest;

TEST_F(WholeArrays, AgreeWithTheElementOperationsInOrderOnTheCallersThread)
{
    for (int modes = 0; modes < 14; ++modes) {
        rounding = fxpModeRounding(modes % 7);
        overflow = fxpModeOverflow(modes / 7);
        // Modes n and n + 7 share a rounding mode but differ in parity, so each rounding mode
        // meets both settings of the switch.
        const TsScopedValue strict(*TSFEAT_StrictSingleMath, modes % 2);
        for (auto const& [to, from] : kPairs)
            for (const unsigned long count : {31, to.isComplex || from.isComplex ? 250 : 500})
                checkAgainstElements(to, from, count);
    }
    EXPECT_FALSE(client.heardOtherThread);
}

TEST_F(WholeArrays, AThrowingClientStopsThemAtItsElement)
{
    Values values(500, 1);
    values[300] = 1000;
    Values expected(500, 0);
    std::fill_n(expected.begin(), 300, 1);
    // The saturated value is stored before the client hears of it.
    expected[300] = 127;

    const Number source = row(values, s(16));
    Number assigned = zeros({1, 500}, s(8)), set(assigned);
    client.stopsAt = 1;
    EXPECT_THROW(Number::arrayEquals(assigned[7], source), Stop);
    client.heard();
    EXPECT_THROW(set.setValue(values.data()), Stop);
    EXPECT_EQ(valuesOf(assigned), expected);
    EXPECT_EQ(valuesOf(set), expected);
    EXPECT_EQ(assigned.getIndex(), 7u);
}

TEST_F(WholeArrays, OverlappingStorageIsConvertedInOrder)
{
    std::vector<std::int16_t> data(1001);
    std::iota(data.begin(), data.end(), 5);
    Number halves = external(data.data(), 1000, s(16, -1));
    Number::arrayEquals(halves, external(data.data(), 1000, s(16)));
    EXPECT_EQ(std::pair(data[0], data[999]), (std::pair<std::int16_t, std::int16_t>(10, 2008)));

    Number shifted = external(data.data() + 1, 1000, s(16, -1));
    // Each element is read after the previous write, so the 10 in data[0] spreads to the end; a
    // block move would only shift the values.
    Number::arrayEquals(shifted, halves);
    EXPECT_EQ(data, std::vector<std::int16_t>(1001, 10));
}

} // namespace
} // namespace numberTests
