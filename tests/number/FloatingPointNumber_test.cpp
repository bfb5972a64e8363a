/*
 * These tests hold numbers of double, single, half and scaled-double type to their limits,
 * conversions, shifts and bit operations. Each builds its operands with `row` or `scalar`, acts on
 * them, and compares either the stored values or the real-world ones, which differ by the slope
 * and bias of a scaled double. Where reports matter, `client.heard()` gives as text what the
 * client was told. The expectations show where a scaled double acts like a plain double, keeping
 * fractions and excess range, and where it acts like an integer of its word length.
 */
#include "number/numbers.h"

#include <cfloat>
#include <cmath>

namespace numberTests {
namespace {

using FloatingPointNumber = NumberTest;

TEST_F(FloatingPointNumber, RoundsToItsFormatAndKnowsItsLimits)
{
    const struct {
        fxpDataTypeProp type;
        // For `s(16, -4)` the stored value is 0.1 / 2^-4 = 1.6, with the fraction kept. The
        // largest value of `u(200)`, 2^200 - 1, needs more bits than a double has and becomes
        // 2^200.
        Values stored; ///< of 0.1, the largest, the smallest and the smallest positive value
    } rows[] = {{kDoubleType, {0.1, DBL_MAX, -DBL_MAX, DBL_MIN}},
                {kSingleType, {0.1f, FLT_MAX, -FLT_MAX, FLT_MIN}},
                {kHalfType, {0x1.998p-4, 65504, -65504, 0x1p-14}},
                {scaledDouble(s(16, -4)), {1.6, 32767, -32768, 1}},
                {scaledDouble(u(200)), {0.1, 0x1p200, 0, 1}}};
    for (auto const& [type, stored] : rows) {
        Number number = row({0.1, 0, 0, 0}, type);
        number[1].setMaxRWValue();
        number[2].setMinRWValue();
        number[3].setMinPositiveRWValue();
        EXPECT_EQ(storedOf(number), stored) << textOf(type);
        // The 200-bit source must arrive exactly in every row, even in the unsigned scaled double,
        // which keeps the negative value.
        EXPECT_EQ((number[0] = scalar(-1.5, s(200, -190))).getRWDoubleValue(), -1.5) << textOf(type);
    }
}

TEST_F(FloatingPointNumber, AScaledDoubleIsNeitherRoundedNorSaturated)
{
    // With slope 2 and bias 2, 3.75 is stored as (3.75 - 2) / 2 = 0.875 and 1000 as 499. An 8-bit
    // integer would stop at 127; here the value survives and the client gets a report.
    const Number number = row({3.75, 1000}, scaledDouble(s(8, 1, 1, 2)));
    EXPECT_EQ(storedOf(number), Values({0.875, 499}));
    EXPECT_EQ(valuesOf(number), Values({3.75, 1000}));
    EXPECT_EQ(client.heard(), "!");

    double negativeZero = -0.0;
    EXPECT_FALSE(std::signbit(external(&negativeZero, 1, scaledDouble(s(8))).getRWDoubleValue()));
}

TEST_F(FloatingPointNumber, IntegerGettersDropTheFraction)
{
    constexpr std::uint64_t kTop = 1ul << 63;
    // Fractions go toward zero, so -2.9 gives -2. What the signed getter can't hold, such as 1e19
    // or NaN, gives the bit pattern of the lowest 64-bit integer. The unsigned getter still
    // returns 1e19 in full.
    const std::tuple<double, std::uint64_t, std::uint64_t> rows[] = {
        {-2.9, -2ul, -2ul}, {1e19, kTop, 10'000'000'000'000'000'000ul}, {kNaN, kTop, kTop}, {-1e30, kTop, kTop}};
    for (auto const& [value, asSigned, asUnsigned] : rows) {
        const Number number = scalar(value, kDoubleType);
        EXPECT_EQ(std::uint64_t(number.getBody()->getSIArrayValueSigned()), asSigned) << value;
        EXPECT_EQ(number.getBody()->getSIArrayValueUnsigned(), asUnsigned) << value;
    }
    EXPECT_EQ(scalar(-kInfinity, kHalfType).getBody()->getSIArrayValueUnsigned(), kTop);
}

TEST_F(FloatingPointNumber, AHalfStaysAHalfUnderAnotherWordLength)
{
    Number half = row({1.5, -2.25}, kHalfType);
    half.setWordLength(12);
    Number copy(half);
    // Only the first element is assigned, so -2.25 shows that the copy kept its second half
    // intact. Both values are multiples of 0.25 and therefore exact in `s(16, -2)`.
    copy = 0.75;
    EXPECT_EQ(valuesOf(Number(copy, s(16, -2), rounding, overflow)), Values({0.75, -2.25}));
}

TEST_F(FloatingPointNumber, ADoubleIsSetAndReadWithoutTheScalingOfItsRecord)
{
    Number number = scalar(0, kDoubleType);
    number.setSlope(3);
    number.setBias(2);
    // Applied on reading alone, slope 3 and bias 2 would turn 1.5 into 6.5.
    EXPECT_EQ((number = 1.5).getRWDoubleValue(), 1.5);
}

TEST_F(FloatingPointNumber, HasNoArithmetic)
{
    Number number = scalar(3, kSingleType), scaledNumber = scalar(3, scaledDouble(s(8)));
    EXPECT_EQ(printedBy([&] { number += number; }), "Need to do floating-point plusEquals!\n");
    EXPECT_EQ(printedBy([&] { scaledNumber -= number; }), "Need to do scaled-double minusEquals!\n");
    // Unlike the two calls above, these print nothing that is checked here; they must merely leave
    // the 3 as it was.
    number *= number;
    number.bitCmp();
    number.bitXorEqual(number);
    number.bitShiftRightLogical(1);
    number.bitShiftArith(1);
    number.bitRotateRight(1);
    EXPECT_EQ(number.getRWDoubleValue(), 3);
    EXPECT_EQ(scaledNumber.getRWDoubleValue(), 3);
}

TEST_F(FloatingPointNumber, Shifts)
{
    const auto left = &Number::bitShiftLeftLogical, right = &Number::bitShiftRightArith;
    const fxpDataTypeProp unsignedHalf = makeType(FXP_MODE_HALF, false, 16);
    const struct {
        fxpDataTypeProp type;
        double value;
        void (Number::*shift)(unsigned int);
        // The member functions take an unsigned count, so -1 arrives as 4294967295. A double reads
        // it as a shift the other way, 10 to 20, while a half shifts that far and leaves only the
        // sign, -10 to -1.
        int count;
        double expected;
    } rows[] = {
        {kDoubleType, 10, right, 2, 2.5},
        {kDoubleType, 10, right, -1, 20},
        {kDoubleType, 0x1p1023, right, 1024, 0.5},
        {kDoubleType, 0, right, INT32_MIN, 0},
        {kSingleType, 1e30, left, 200, kInfinity},
        {scaledDouble(s(8)), 100, left, 3, 800},
        {scaledDouble(s(8)), -2, &Number::bitShiftRightLogical, 1, 127},
        {scaledDouble(s(200, 1)), -2, &Number::bitShiftRightLogical, 197, 14},
        {scaledDouble(u(8)), 5.75, &Number::bitRotateRight, 1, 130},
        {scaledDouble(s(8, -2)), -26.5, &Number::bitRotateLeft, 3, -19},
        {kHalfType, -10, right, 1, -5},
        {kHalfType, -10, right, -1, -1},
        {kHalfType, 0.5, right, 1, 0.5},
        {kHalfType, -2.5, left, 2, -8},
        {kHalfType, 3, left, 15, -32768},
        {unsignedHalf, 3, left, 15, 32768},
        {kHalfType, 3, left, 64, 0},
        {kHalfType, -kInfinity, left, 1, -kInfinity},
        {kHalfType, kInfinity, right, 1, kInfinity},
    };
    for (auto const& [type, value, shift, count, expected] : rows) {
        Number number = scalar(value, type);
        (number.*shift)(count);
        EXPECT_EQ(number.getRWDoubleValue(), expected) << value << " in " << textOf(type) << " by " << count;
    }
    EXPECT_EQ(client.heard(), "");
}

TEST_F(FloatingPointNumber, AScaledDoubleCombinesTheBitsOfItsFloor)
{
    // Fractions are floored before the bits combine: 12.7 counts as 12, and -0.5 as -1, all ones.
    // The result keeps the first operand's width, so 1 | 32 in six signed bits is 33 - 64 = -31.
    EXPECT_EQ(Number::bitAnd(scalar(12.7, scaledDouble(s(8))), scalar(10, scaledDouble(s(8)))).getRWDoubleValue(), 8);
    EXPECT_EQ(Number::bitOr(scalar(1, scaledDouble(s(6))), scalar(32, s(8))).getRWDoubleValue(), -31);
    EXPECT_EQ(Number::bitXor(scalar(1, scaledDouble(s(8))), scalar(-0.5, kHalfType)).getRWDoubleValue(), -2);
    EXPECT_EQ(Number::bitCmp(scalar(5.5, scaledDouble(u(8)))).getRWDoubleValue(), 250);
    EXPECT_EQ(client.heard(), "");

    const Number infinite = scalar(kInfinity, scaledDouble(s(8)));
    // This call takes out anything reported while the operand was built, so the last check hears
    // `bitCmp` alone.
    client.heard();
    EXPECT_EQ(Number::bitCmp(infinite).getRWDoubleValue(), -1);
    EXPECT_EQ(client.heard(), "w");
}

} // namespace
} // namespace numberTests
