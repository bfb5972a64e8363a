/*
 * Compares whole-array conversion with element-by-element conversion on target rows of 1024
 * elements and more, then lets the listener throw halfway through 300'000 elements and expects the
 * exception in the caller.
 */
#include "number/arrayOperations.h"

namespace numberTests {
namespace {

using WholeArraysOnThreads = WholeArrayTest;

TEST_F(WholeArraysOnThreads, AgreeWithTheElementOperations)
{
    for (const fxpModeOverflow mode : {kWrap, kSaturate}) {
        overflow = mode;
        for (auto const& [to, from] : kPairs) checkAgainstElements(to, from, 2048);
    }
    checkAgainstElements({s(16, -8), true}, {s(16)}, 1024);
    // The vectorized loops use several threads only for very large arrays.
    checkAgainstElements({s(8, -4)}, {s(16, -10)}, 300'000);
}

TEST_F(WholeArraysOnThreads, PassAnExceptionFromAnyThreadToTheCaller)
{
    const Values values(300'000, 900);
    const Number source = row(values, s(16));
    for (fxpDataTypeProp const& type : {s(8), s(8, 0, 1.5)}) {
        Number target = zeros({1, values.size()}, type);
        // Every 900 saturates in both types and raises one event, so the 150'000th event throws.
        client.stopsAt = values.size() / 2;
        EXPECT_THROW(Number::arrayEquals(target, source), Stop);
        // Empties the record of events, against whose length stopsAt is compared.
        client.heard();
        EXPECT_THROW(target.setValue(values.data()), Stop);
        client.heard();
    }
    EXPECT_EQ(valuesOf(source), values);
}

} // namespace
} // namespace numberTests
