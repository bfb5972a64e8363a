/*
 * These tests check bitwise logic, shifts, rotations and access to numbered bits. Functions whose
 * names begin with `array` treat all elements, while their counterparts change one and leave the
 * others alone. Most results are compared as real-world values, so a changed sign bit shows up as
 * a negative number.
 */
#include "number/numbers.h"

namespace numberTests {
namespace {

using NumberBits = NumberTest;

TEST_F(NumberBits, CombinesOneElementOrAll)
{
    const Number array = row({12, 10}, u(8)), six = scalar(6, s(16));
    // The result is a copy of the whole array with only its first element combined, 12 & 6 = 4,
    // although `array[1]` selects the second.
    EXPECT_EQ(valuesOf(Number::bitAnd(array[1], six)), Values({4, 10}));
    EXPECT_EQ(valuesOf(Number::bitCmp(array)), Values({243, 10}));
    EXPECT_EQ(valuesOf(Number::arrayBitAnd(array, six)), Values({4, 2}));
    EXPECT_EQ(valuesOf(Number::arrayBitXor(array, row({1, 2}, s(8)))), Values({13, 8}));
    EXPECT_EQ(valuesOf(Number::arrayBitCmp(array)), Values({243, 245}));

    // The array operand sets type and shape even when it comes second, so the result is u8, not
    // the s16 of the scalar.
    const Number ored = Number::arrayBitOr(six, array);
    EXPECT_EQ(valuesOf(ored), Values({14, 14}));
    EXPECT_EQ(textOf(ored.getDataType()), "u8 e0");
    EXPECT_EQ(ored.getIndex(), 0u);
}

TEST_F(NumberBits, ShiftsAndRotatesOneElementOrAll)
{
    // As a byte, -5 is 251: an arithmetic right shift gives -3, a logical one 125, and a left
    // rotation 247, or -9. Shifting 64 left wraps to -128.
    const std::pair<void (Number::*)(unsigned int), Values> rows[] = {
        {&Number::arrayBitShiftRightArith, {-3, 32}},     {&Number::arrayBitShiftRightLogical, {125, 32}},
        {&Number::arrayBitShiftLeftLogical, {-10, -128}}, {&Number::arrayBitRotateLeft, {-9, -128}},
        {&Number::arrayBitRotateRight, {-3, 32}},         {&Number::bitRotateLeft, {-9, 64}}};
    for (auto const& [shift, expected] : rows) {
        Number number = row({-5, 64}, s(8));
        (number.*shift)(1);
        EXPECT_EQ(valuesOf(number), expected);
        EXPECT_EQ(number.getIndex(), shift == &Number::bitRotateLeft ? 0u : 1u);
    }
    Number number = row({-5, 64}, s(8));
    // This left shift saturates 128 to 127 and reports it, unlike the logical one above.
    number.arrayBitShiftArith(1);
    EXPECT_EQ(valuesOf(number), Values({-10, 127}));
    EXPECT_EQ(client.heard(), "+");
}

TEST_F(NumberBits, SetsAndGetsListedBits)
{
    Number one = scalar(128, u(8)), array = zeros({3, 1}, s(4));
    // Bits count from 1 at the low end. A scalar takes the whole list, so bit 1 is set and bit 8
    // cleared, turning 128 into 1.
    one.arrayBitSet({1, 8}, {true, false});
    EXPECT_EQ(valuesOf(one.arrayBitGet({1, 8, 1})), Values({1, 0, 1}));

    // An array pairs its elements with the list: bit 4 of the third element is the sign of `s(4)`,
    // hence -8. A single listed bit, as in the next call, applies to every element.
    array.arrayBitSet({1, 2, 4});
    array.arrayBitSet({2}, {false});
    EXPECT_EQ(valuesOf(array), Values({1, 0, -8}));
    EXPECT_EQ(valuesOf(array.arrayBitGet({1, 1, 4})), Values({1, 0, 1}));
    EXPECT_EQ(valuesOf(array.arrayGetLSB()), Values({1, 0, 0}));
    const Number signs = array.arrayGetMSB();
    EXPECT_EQ(valuesOf(signs), Values({0, 0, 1}));
    EXPECT_TRUE(signs.isSameSize(array));
    EXPECT_EQ(textOf(signs.getDataType()), "u1 e0");

    EXPECT_EQ(thrownBy([&] { array.arrayBitSet({1, 2}); }), kDimsDisagree);
    EXPECT_EQ(thrownBy([&] { array.arrayBitSet({3, 3, 3}, {true, true}); }), kDimsDisagree);
    const std::string outside = "Varnex:number:bitIndexOutOfRange";
    EXPECT_EQ(thrownBy([&] { array.bitSet(5, true); }), outside);
    EXPECT_EQ(thrownBy([&] { array.arrayBitGet({0}); }), outside);
    // A word of length zero has no lowest bit to return.
    EXPECT_EQ(thrownBy([&] { scalar(0, u(0)).getLSB(); }), outside);
    // The refused calls must not have changed any element before they threw.
    EXPECT_EQ(valuesOf(array), Values({1, 0, -8}));
}

} // namespace
} // namespace numberTests
