/*
 * Compares array differences, running sums, products and order comparisons with the same work done
 * element by element, over 700 rounds of random fixed-point types and modes. Each operand is a
 * scalar or a row of 260 elements, and both results must agree in their bytes and in the order of
 * their events. Two further tests fix what happens when the operand overlaps the totals and when
 * the client throws. The bias field must be set before types are drawn, because randomType reads
 * it.
 */
#include "number/arrayOperations.h"

namespace numberTests {
namespace {

/// Checks array sums, products and comparisons against the element operations, for random types with word lengths
/// below and above the limit of a lane.
struct PairsOnLanes : WholeArrayTest {
    fxpDataTypeProp randomType()
    {
        constexpr int kLengths[] = {1, 5, 8, 12, 16, 17, 30, 31, 32, 33, 61, 62, 63};
        const bool hasSign = random() % 3 != 0;
        // Three times in four the exponent lies between -2 and 1, so that operands are nearly
        // aligned; otherwise it lies between -35 and 34, which forces large shifts.
        const int length = kLengths[random() % std::size(kLengths)], reach = random() % 4 != 0 ? 2 : 35;
        const int exponent = int(random() % (2 * reach)) - reach;
        return makeFixedPoint(hasSign, length, exponent, random() % 12 == 0 ? 1.5 : 1.0, bias);
    }

    /// Returns a scalar, or an array slightly longer than one batch of lanes.
    Number randomOperand(fxpDataTypeProp const& aSmall)
    {
        const Side side = {randomType(), random() % 3 == 0};
        // Half of the operands hold values around the small type instead of their own. Small
        // values make equal elements and results without overflow more likely.
        return randomRow(side, random() % 5 == 0 ? 1 : 260, random() % 2 == 0 ? side.type : aSmall);
    }

    /// Expects `aWhole` to give the same bytes, and the same events in the same order, as `aElement` on each element.
    template <class Whole, class Element>
    void expectSame(Number aExpected, Number const& aLeft, Number const& aRight, Whole const& aWhole,
                    Element const& aElement)
    {
        // The modulo lets a scalar operand serve every element. The loop follows the length of the
        // expected number, so a scalar total takes only the first element of a longer right side.
        for (unsigned long index = 0; index < aExpected.getNumberOfElements(); ++index)
            aElement(aExpected[index], aLeft[index % aLeft.getNumberOfElements()],
                     aRight[index % aRight.getNumberOfElements()]);
        // Takes the events of the element loop out of the record, so that the whole operation
        // starts with an empty one.
        const std::string events = client.heard();
        const Number result = aWhole();
        EXPECT_TRUE(bytesOf(result) == bytesOf(aExpected));
        EXPECT_EQ(client.heard(), events);
    }

    double bias = 0.0; ///< of all random types
};

TEST_F(PairsOnLanes, AgreeWithTheElementOperations)
{
    // Stops after the first failing round, whose types and number are in the trace.
    for (int round = 0; round < 700 && !HasFailure(); ++round) {
        rounding = fxpModeRounding(round % 7);
        // 7 and 2 have no common factor, so 14 successive rounds cover every pair of rounding and
        // overflow modes.
        overflow = fxpModeOverflow(round % 2);
        bias = round % 5 == 0 ? 3.0 : 0.0;
        const fxpDataTypeProp type = randomType(), productType = round % 3 == 0 ? type : randomType();
        const Number left = randomOperand(s(4)), right = randomOperand(s(4));
        SCOPED_TRACE(textOf(left.getDataType()) + ", " + textOf(right.getDataType()) + " by " + textOf(productType) +
                     " into " + textOf(type) + ", round " + std::to_string(round));
        const unsigned long count = std::max(left.getNumberOfElements(), right.getNumberOfElements());
        const Number empty = zeros({1, count}, type, left.isComplex() || right.isComplex());

        expectSame(
            empty, left, right, [&] { return Number::arrayMinus(left, right, type); },
            [](Number& aOut, Number const& aLeft, Number const& aRight) { (aOut = aLeft) -= aRight; });

        Number total(left, left.getDataType(), rounding, overflow); // without stray bits
        // The expected number is a copy made when the call begins, so the element loop leaves
        // total unchanged for the array operation.
        expectSame(
            total, left, right, [&] { return total.arrayPlusEquals(right), total; },
            [](Number& aOut, Number const&, Number const& aRight) { aOut += aRight; });

        // Holds one product at a time in the product type. It is converted to the result type in a
        // second step, so a value can round or overflow twice.
        Number product = zeros({1, 1}, productType, empty.isComplex());
        expectSame(
            empty, left, right, [&] { return Number::arrayTimes(left, right, productType, type); },
            [&](Number& aOut, Number const& aLeft, Number const& aRight) {
                if (aLeft.isComplex() && aRight.isComplex()) return aOut.isComplexProductOf(aLeft, aRight, productType);
                // With only one complex operand, that operand is passed first.
                aRight.isComplex() ? product.isProductOf(aRight, aLeft) : product.isProductOf(aLeft, aRight);
                aOut = product;
            });

        checkEquality(left, right);
        const std::unique_ptr<bool[]> less(left.arrayIsLessThan(right, nullptr));
        const std::unique_ptr<bool[]> notLess(left.arrayIsGreaterThanOrEqualTo(right, nullptr));
        for (unsigned long index = 0; index < count; ++index) {
            const bool isLess = left[index % left.getNumberOfElements()] < right[index % right.getNumberOfElements()];
            // Fixed-point values include no NaN, so the second result must be the exact opposite
            // of the first.
            ASSERT_EQ(std::pair(less[index], notLess[index]), std::pair(isLess, !isLess)) << "element " << index;
        }
    }
}

TEST_F(PairsOnLanes, AnOperandWithinTheTotalsIsReadAsItChanges)
{
    std::int16_t data[] = {1, 1, 1, 1};
    // Each sum reads the total written just before it: 1 + 1 = 2, 1 + 2 = 3, 1 + 3 = 4. Reading
    // the operand in advance would give 2 three times.
    external(data + 1, 3, s(16)).arrayPlusEquals(external(data, 3, s(16)));
    EXPECT_EQ(std::vector(data, data + 4), std::vector<std::int16_t>({1, 2, 3, 4}));
}

TEST_F(PairsOnLanes, AThrowingClientStopsTheTotalsAtItsElement)
{
    Number totals = row({1, 120, 3}, s(8));
    client.stopsAt = 1;
    // 120 + 10 saturates to 127, which is stored before the client throws. The 3 after it is not
    // reached, and the index stays at 0.
    EXPECT_THROW(totals.arrayPlusEquals(scalar(10, s(8))), Stop);
    EXPECT_EQ(valuesOf(totals), Values({11, 127, 3}));
    EXPECT_EQ(totals.getIndex(), 0u);
}

} // namespace
} // namespace numberTests
