/*
 * These tests pin down the types and values that sums, differences, products, quotients and
 * comparisons produce, for single elements, arrays and complex numbers. Most results go through
 * `shown`, so one string checks type and values together. Without explicit types, an operation
 * derives its result type from both operands; types set on the left operand or passed as arguments
 * replace it and add rounding or saturation between the steps. The static array functions walk all
 * elements and expand a scalar, whereas the operators work on the selected element.
 */
#include "number/numbers.h"

#include <memory>

namespace numberTests {
namespace {

using NumberArithmetic = NumberTest;

/// Returns the type and the values as text, such as "s9 e0: 1 2".
std::string shown(Number const& aNumber)
{
    std::ostringstream text;
    text << textOf(aNumber.getDataType()) << ':';
    // A complex element prints as two numbers, real part first, so "5 10" can be one element or
    // two real ones.
    for (const double value : valuesOf(aNumber)) text << ' ' << value;
    return text.str();
}

TEST_F(NumberArithmetic, OperatorsComputeInFullPrecision)
{
    // The sum takes the finer exponent, -4, and one bit more than the larger integer part: 4 + 8 +
    // 1 = 13. A product adds word lengths and exponents, 8 + 10 and -4 - 2. The index chosen by
    // `a[1]` stays, so the later lines also use -7.5.
    const Number a = row({0, -7.5}, s(8, -4)), b = scalar(100.25, u(10, -2));
    EXPECT_EQ(shown(a[1] + b), "s13 e-4: 92.75");
    EXPECT_EQ(shown(a - b), "s13 e-4: -107.75");
    EXPECT_EQ(shown(a * b), "s18 e-6: -751.875");
    EXPECT_EQ(shown(a + complex(1, 2, s(8))), "s13 e-4: -6.5 2");
    EXPECT_EQ(shown(scalar(5, s(8)) * complex(1, 2, s(8))), "s16 e0: 5 10");
    // A complex product adds two products and gets one more bit: 128 * 128 - 3 * 5 = 16369 and
    // -640 - 384 = -1024.
    EXPECT_EQ(shown(complex(-128, 3, s(8)) * complex(-128, 5, s(8))), "s17 e0: 16369 -1024");
    EXPECT_EQ(shown(scalar(1.25, kDoubleType) + scalar(2.25, kDoubleType)), "s65 e0: 3");
    EXPECT_EQ((scalar(0x1p127, u(128)) * scalar(-0x1p99, s(100))).getRWDoubleValue(), -0x1p226);
    EXPECT_EQ(client.heard(), "");

    // These two results overflow the plus type.
    EXPECT_EQ(shown(scalar(127, s(8)) + scalar(255, u(8))), "s9 e0: 255");
    // 382 saturates at 255, the top of s9, and -1 at 0, because a difference of unsigned operands
    // stays unsigned.
    EXPECT_EQ(shown(scalar(1, u(8)) - scalar(2, u(8))), "u9 e0: 0");
    EXPECT_EQ(client.heard(), "+-");
    // A common exponent for these operands would need a word of some four billion bits.
    EXPECT_THROW(scalar(0, s(8, 2'000'000'000)) + scalar(0, s(8, -2'000'000'000)), std::length_error);
}

TEST_F(NumberArithmetic, DerivedTypesFollowBothOperands)
{
    Number a = scalar(1, s(8));
    const Number b = scalar(2, s(8));
    EXPECT_EQ(shown(a + b) + ", " + shown(a * b), "s9 e0: 3, s16 e0: 2");
    // A result type kept from the first sum would be s9, which ends at 255 and can't hold 1002.
    a.setWordLength(32);
    a = 1000.0;
    EXPECT_EQ(shown(a + b) + ", " + shown(a * b), "s33 e0: 1002, s40 e0: 2000");
}

TEST_F(NumberArithmetic, TheCallersTypesHoldUntilTheyAreReset)
{
    Number a = complex(1.25, 0.5, s(8, -2));
    const Number b(a);
    a.setDataTypeForNonAssignmentOpTimes(s(8, -1));
    EXPECT_EQ(shown(a * b), "s9 e-1: 1 1"); // 1.5 - 0.5, 0.5 + 0.5
    a.setDataTypeForNonAssignmentOpPlus(s(12));
    // Each partial product is first rounded to the times type and then to the plus type: 1.5 and
    // 0.5 become 2 and 1, giving 2 - 1 and 1 + 1.
    EXPECT_EQ(shown(a * b), "s12 e0: 1 2");
    EXPECT_EQ(shown(a + b), "s12 e0: 2 2");
    EXPECT_EQ(shown(Number::arrayMinus(a, b)), "s12 e0: 0 0");
    // `arrayPlus` ignores the plus type set on `a`, though `arrayMinus` in the line above follows
    // it.
    EXPECT_EQ(shown(Number::arrayPlus(a, b)), "s9 e-2: 2.5 1");

    a.resetDataTypeForNonAssignmentOpPlus();
    a.setDataTypeForBinaryOpOutput(s(4));
    // The output type applies after the full-precision sum, so 2.5 rounds to 3. Rounding the
    // operands first would have given 2.
    EXPECT_EQ(shown(a + b), "s4 e0: 3 1");
    a.resetDataTypeMembers();
    EXPECT_EQ(shown(a * b), "s17 e-4: 1.3125 1.25");
}

TEST_F(NumberArithmetic, ArraysPairTheirElementsAndExpandScalars)
{
    const Number array = row({1, 2.5, 7}, s(8, -1)), two = scalar(2, u(4));
    EXPECT_EQ(shown(Number::arrayPlus(two, array)), "s9 e-1: 3 4.5 9");
    EXPECT_EQ(array.getIndex(), 2u);
    EXPECT_EQ(shown(Number::arrayMinus(array, two, s(8))), "s8 e0: -1 1 5");
    // The differences -1, 0.5 and 5 are halved for exponent 1, and ties round upward: -0.5 to 0
    // and 2.5 to 3, which reads as 6.
    EXPECT_EQ(shown(Number::arrayMinus(array, two, s(8, -1), s(4, 1))), "s4 e1: 0 0 6");
    EXPECT_EQ(shown(Number::arrayTimes(array, array)), "s16 e-2: 1 6.25 49");
    // The product type rounds before the output type does, so 6.25 is already 6 when it reaches
    // the quarter steps.
    EXPECT_EQ(shown(Number::arrayTimes(array, array, s(8), s(16, -2))), "s16 e-2: 1 6 49");
    // The sum type `s(2)` has no effect on real factors; it couldn't hold 49.
    EXPECT_EQ(shown(Number::arrayTimes(array, array, s(16, -2), s(2), s(8, -1))), "s8 e-1: 1 6.5 49");
    EXPECT_EQ(shown(Number::arrayDivide(two, array, s(8, -3))), "s8 e-3: 2 0.75 0.25");
    EXPECT_EQ(Number::arrayPlus(array, array).getIndex(), 0u);
    EXPECT_EQ(client.heard(), "");

    const Number narrowed = Number::arrayPlus(array, array, s(16, -1), s(4));
    EXPECT_EQ(shown(narrowed), "s4 e0: 2 5 7");
    // Conversion to an output type leaves the index on the last element, while the result without
    // one, above, starts at 0.
    EXPECT_EQ(narrowed.getIndex(), 2u);
    EXPECT_EQ(client.heard(), "+");
    // A scalar expands to an empty array too, and the result keeps all its dimensions.
    EXPECT_EQ(dimsOf(Number::arrayTimes(two, zeros({2, 0, 3}, s(8)))), std::vector<unsigned long>({2, 0, 3}));

    Number total = row({1, 1, 1}, s(8, -1)), first = scalar(1, s(8));
    // The selected elements don't matter: every element pairs with its counterpart, and both
    // indices stay put. A scalar target, in the next line, takes in just the first element, 1 + 1
    // = 2.
    total[1].arrayPlusEquals(array[2]);
    first.arrayPlusEquals(array);
    EXPECT_EQ(shown(total) + ", " + shown(first), "s8 e-1: 2 3.5 8, s8 e0: 2");
    EXPECT_EQ(std::pair(total.getIndex(), array.getIndex()), std::pair(1ul, 2ul));
}

TEST_F(NumberArithmetic, ArraysOfComplexElements)
{
    const Number pairs = row({1, 2, 3, -4}, s(8), true), reals = row({5, 2}, s(8));
    EXPECT_EQ(shown(Number::arrayTimes(reals, pairs)), "s16 e0: 5 10 6 -8");
    EXPECT_EQ(shown(Number::arrayTimes(reals, pairs, s(16), s(8))), "s8 e0: 5 10 6 -8");
    EXPECT_EQ(shown(Number::arrayTimes(pairs, pairs)), "s17 e0: -3 4 -7 -24");
    EXPECT_EQ(shown(Number::arrayMinus(reals, pairs)), "s9 e0: 4 -2 -1 4");
    // In steps of 0.5, 1 / 5 rounds to 0 and 2 / 5 to 0.5.
    EXPECT_EQ(shown(Number::arrayDivide(pairs, reals, s(8, -1))), "s8 e-1: 0 0.5 1.5 -2");
    EXPECT_EQ(shown(Number::arrayDivide(reals, pairs, s(8))), "s8 e0: 5 1");

    const Number quotient = Number::divide(reals[0], pairs[1], s(8));
    EXPECT_EQ(shown(quotient), "s8 e0: 2 0");
    EXPECT_EQ(quotient.getNDims(), 1u);
    EXPECT_EQ(quotient.getNumberOfColumns(), 1u);
}

// Sums and products combine stored integers, so a bias shifts them. What a real operand lacks must not add to that.
TEST_F(NumberArithmetic, AMissingImaginaryPartAddsNothingUnderABias)
{
    const fxpDataTypeProp biased = s(16, 0, 1, -40), aboveZero = u(16, 0, 1, 3);
    // With bias -40, 20 is stored as 60 and 1 + 5i as 41 and 45. The sum is stored as 101 and 45,
    // which reads as 61 and 5; a stored imaginary zero would have added 40 more.
    const Number real = row({20, 30}, biased), pairs = row({1, 5, 2, 6}, biased, true);
    for (Number const& sums : {Number::arrayPlus(real, pairs, biased), Number::arrayPlus(pairs, real, biased)})
        EXPECT_EQ(shown(sums), "s16 e0 *1 +-40: 61 5 72 6");
    EXPECT_EQ(shown(Number::arrayPlus(real, pairs)), "s17 e0: 21 5 32 6");

    // Stored 60 times stored 41 + 45i.
    Number product = zeros({1, 1}, s(32), true);
    product.isComplexProductOf(real[0], pairs[0], s(32));
    EXPECT_EQ(shown(product), "s32 e0: 2460 2700");
    product.isComplexProductOf(real, complex(0.5, 2, s(8, -1)), s(32));
    EXPECT_EQ(shown(product), "s32 e0: 30 120");
    // A floating-point factor multiplies the real-world value, 20 * 0.5 = 10, not the stored 60 as
    // in the products above.
    product.isComplexProductOf(real, scalar(0.5, kDoubleType), s(32));
    EXPECT_EQ(shown(product), "s32 e0: 10 0");

    // No step stores an imaginary 0, which `aboveZero` can't hold: (3 + i)(2 + i) = 5 + 5i.
    const Number whole = Number::arrayTimes(complex(3, 1, s(8)), complex(2, 1, s(8)), aboveZero, aboveZero);
    EXPECT_EQ(storedOf(whole), Values({5, 5}));
    EXPECT_EQ(client.heard(), "");
}

TEST_F(NumberArithmetic, ComparesArrays)
{
    // NaN differs from everything and fails every ordering, hence the last digit of each expected
    // string.
    const Number array = row({1, 2, 3, kNaN}, kDoubleType), two = scalar(2, s(8));
    const std::pair<bool* (Number::*)(Number const&, bool*) const, std::string> rows[] = {
        {&Number::arrayIsEqual, "0100"},
        {&Number::arrayIsNotEqual, "1011"},
        {&Number::arrayIsLessThan, "1000"},
        {&Number::arrayIsGreaterThan, "0010"},
        {&Number::arrayIsLessThanOrEqualTo, "1100"},
        {&Number::arrayIsGreaterThanOrEqualTo, "0110"}};
    for (auto const& [relation, expected] : rows) {
        // A lambda can't portably capture a structured binding before C++20, so the pointer gets a
        // variable of its own.
        const auto compare = relation;
        // Given no buffer, the comparison allocates the flags, and the caller must free them with
        // `delete[]`.
        const std::unique_ptr<bool[]> flags((array[1].*compare)(two, nullptr));
        for (int index = 0; index < 4; ++index) EXPECT_EQ(flags[index], expected[index] == '1') << expected;
        EXPECT_EQ(array.getIndex(), 1u);
        EXPECT_EQ(thrownBy([&] { (row({}, s(8)).*compare)(two, nullptr); }), kDimsDisagree);
    }
}

TEST_F(NumberArithmetic, RefusesShapesThatDisagree)
{
    // `wide` and `tall` both have three elements, so a check of the counts alone would let them
    // pass.
    Number wide = zeros({1, 3}, s(8)), one = scalar(1, s(8)), none = row({}, s(8));
    const Number tall = zeros({3, 1}, s(8));
    EXPECT_EQ(thrownBy([&] { Number::arrayPlus(wide, tall); }), kDimsDisagree);
    EXPECT_EQ(thrownBy([&] { Number::arrayTimes(wide, tall); }), kDimsDisagree);
    EXPECT_EQ(thrownBy([&] { Number::arrayDivide(wide, tall, s(8)); }), kDimsDisagree);
    EXPECT_EQ(thrownBy([&] { Number::arrayBitOr(wide, tall); }), kDimsDisagree);
    EXPECT_EQ(thrownBy([&] { wide.arrayPlusEquals(tall); }), kDimsDisagree);
    EXPECT_EQ(thrownBy([&] { wide.arrayIsEqual(tall, nullptr); }), kDimsDisagree);

    const std::string mismatch = "Varnex:number:IndexAssignElementCountMismatch";
    EXPECT_EQ(thrownBy([&] { Number::arrayEquals(wide, tall); }), mismatch);
    EXPECT_EQ(thrownBy([&] { Number::arrayEquals(one, tall); }), mismatch);
    // Assignment doesn't grow its target: an empty one refuses even a scalar.
    EXPECT_EQ(thrownBy([&] { Number::arrayEquals(none, one); }), mismatch);
}

} // namespace
} // namespace numberTests
