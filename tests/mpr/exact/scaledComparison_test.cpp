/*
 * Tests comparisons, floors and signs of stored integers whose slopes and biases are decimals such
 * as 0.1, which a double holds only approximately. The results must be those of the decimals that
 * were meant. Hundredths supplies them in plain integer arithmetic and also makes the matching
 * type, so both sides of a check come from the same slope and bias. Further tests cover long
 * words, where the rounding error of a slope can outweigh a step, and binary scalings, which are
 * taken as exact.
 */
#include "mpr/exact/scaledComparison.h"

#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <vector>

namespace {

/// A type whose slope and bias are whole hundredths, so that plain integers tell what each stored integer stands for.
struct Hundredths {
    // In hundredths: slope 10 and bias -4000 mean 0.1 and -40, so a stored 650 stands for 6500 -
    // 4000 = 2500 hundredths, or 25. Slopes must be positive, as the tests divide by them and
    // expect larger integers to mean larger values.
    int slope, bias;

    fxpDataTypeProp type(int aLength) const { return sensorType(true, aLength, slope / 100.0, bias / 100.0); }
    std::int64_t valueOf(std::int64_t aStored) const { return aStored * slope + bias; }
};

constexpr Hundredths kSensors[] = {{100, 0},  {10, 0},   {1, 0},      {5, 0},     {10, -4000},   {1, -27315},
                                   {5, 1234}, {7, -777}, {100, 1010}, {10, -390}, {110, -27310}, {25, 10}};

int signOf(std::int64_t aValue) { return (aValue > 0) - (aValue < 0); }

} // namespace

TEST(CompareScaled, OrdersDecimalValuesAsTheyAreMeant)
{
    for (Hundredths const& first : kSensors) {
        for (Hundredths const& second : kSensors) {
            // The second word has 32 bits because a value in steps of 1.1 can need millions of
            // steps of 0.01.
            const fxpDataTypeProp firstType = first.type(16), secondType = second.type(32);
            for (std::int64_t stored = -32768; stored <= 32767; stored += 97) {
                // The nearest value of the second type, and both neighbours.
                const std::int64_t value = first.valueOf(stored), near = (value - second.bias) / second.slope;
                // The division for near cuts towards zero and is off by less than one step, so
                // these three lie around the value. For 1234 hundredths in whole units, near is
                // 12, and 11, 12 and 13 give 1, 1 and -1.
                for (std::int64_t other = near - 1; other <= near + 1; ++other)
                    ASSERT_EQ(mpr::compareScaled(stored, firstType, other, secondType),
                              signOf(value - second.valueOf(other)))
                        << value << " and " << second.valueOf(other) << " hundredths, in steps of " << first.slope
                        << " and " << second.slope;
            }
        }
    }
}

TEST(CompareScaled, RecognisesADecimalInALongWord)
{
    const fxpDataTypeProp tenths = Hundredths{10, 0}.type(16);
    for (const mpr::Unit unit : {mpr::Unit::finer, mpr::Unit::coarser})
        // Beyond 40 fraction bits the finer unit is less than the rounding error of the slope.
        for (const int fractionBits :
             unit == mpr::Unit::finer ? std::vector{20, 28, 32, 40} : std::vector{28, 40, 48, 56})
            for (const int number : {-100, -5, 5, 100}) {
                const fxpDataTypeProp binary = makeFixedPoint(true, 64, -fractionBits);
                // The same number in binary steps: 5 is 50 tenths and also 5 * 2^20 with 20
                // fraction bits.
                const Integer same = Integer(number) << fractionBits;
                for (const int tenth : {-1, 0, 1})
                    EXPECT_EQ(mpr::compareScaled(10 * number + tenth, tenths, same, binary, unit), tenth)
                        << number << " with " << fractionBits << " fraction bits";
                if (unit == mpr::Unit::coarser) {
                    // The double nearest to 0.1 is slightly above a tenth, so 50 of it exceed 5.
                    // Taken literally, the floor of 5 would be 49 and not 50.
                    EXPECT_EQ(mpr::floorScaled(same, binary, tenths), 10 * number) << fractionBits;
                    continue;
                }
                for (const int step : {-1, 1})
                    EXPECT_EQ(mpr::compareScaled(same + step, binary, 10 * number, tenths), step) << fractionBits;
            }
}

TEST(CompareScaled, TakesAFloatingPointNumberForTheDecimalItWasRoundedFrom)
{
    for (Hundredths const& sensor : kSensors)
        for (int stored = -2000; stored <= 2000; ++stored)
            for (const int step : {-1, 0, 1}) {
                // The number lies step places above the stored integer, hence the order -step. It
                // must hold after rounding to single precision too, where 6.3 is no longer the
                // same number as in double.
                const double number = double(sensor.valueOf(stored + step)) / 100.0;
                EXPECT_EQ(mpr::compareScaled(stored, sensor.type(32), number), -step) << number;
                EXPECT_EQ(mpr::compareWithFloating(stored, sensor.type(32), float(number), kSingleType), -step)
                    << number;
            }
    // A binary value is not rounded, so it equals only itself.
    EXPECT_EQ(mpr::compareWithFloating(101, makeFixedPoint(true, 16, -4), 6.3F, kSingleType), 1);

    // In a search, a second of today's dates is found among nanoseconds, and microseconds differ.
    const std::int64_t seconds = 1'700'000'003;
    const auto compareWithSeconds = [&](std::int64_t aStored, double aSlope) {
        return mpr::compareWithFloating(aStored, sensorType(true, 64, aSlope), double(seconds), kDoubleType,
                                        mpr::Unit::coarser);
    };
    EXPECT_EQ(compareWithSeconds(seconds * 1'000'000'000, 1e-9), 0);
    for (const int step : {-1, 0, 1}) EXPECT_EQ(compareWithSeconds(seconds * 1'000'000 + step, 1e-6), step);
}

TEST(FloorScaled, FindsTheValueOfAnotherTypeBelow)
{
    for (Hundredths const& first : kSensors)
        for (Hundredths const& second : kSensors)
            for (const int length : {12, 32})
                for (std::int64_t stored = -32768; stored <= 32767; stored += 97) {
                    const std::int64_t above = first.valueOf(stored) - second.bias,
                                       limit = std::int64_t{1} << (length - 1);
                    // C++ division cuts towards zero, so a negative remainder takes one more off:
                    // -7 / 5 is -1 with remainder -2, and the floor is -2.
                    const std::int64_t floor = above / second.slope - (above % second.slope < 0);
                    // A floor outside the word saturates, for 12 bits at -2048 and 2047.
                    ASSERT_EQ(std::int64_t(mpr::floorScaled(stored, first.type(16), second.type(length))),
                              std::clamp(floor, -limit, limit - 1))
                        << above + second.bias << " hundredths, in steps of " << second.slope;
                }
}

TEST(SignOfScaled, FindsTheZeroOfEachType)
{
    // Runs through all 16-bit integers. With slope 0.1 and bias -40 the zero is at 400, while
    // slope 1 and bias 10.1 have none: -11 gives -0.9 and -10 gives 0.1.
    for (Hundredths const& sensor : kSensors)
        for (std::int64_t stored = -32768; stored <= 32767; ++stored)
            ASSERT_EQ(mpr::signOfScaled(stored, sensor.type(16)), signOf(sensor.valueOf(stored)))
                << stored << " in steps of " << sensor.slope << " from " << sensor.bias;
}

TEST(CompareScaled, TellsNeighboursApartInLongWords)
{
    const fxpDataTypeProp first = Hundredths{10, 0}.type(128), second = Hundredths{10, -4000}.type(128);
    for (const int shift : {40, 60, 100, 125}) {
        const Int128 stored = Int128{1} << shift;
        // Starts above any order, so that the first step passes the check below.
        int last = 2;
        for (int step = 390; step <= 410; ++step) {
            const int order = mpr::compareScaled(stored, first, stored + step, second);
            // The bias of -40 is worth 400 steps, so the order must fall from 1 to -1 within this
            // range. It may be 0 once at most: two zeros in a row would mean that neighbours look
            // equal.
            EXPECT_TRUE(order < last || (order == last && order != 0)) << "2^" << shift << " + " << step;
            last = order;
        }
        EXPECT_EQ(last, -1) << "2^" << shift;
    }
}

TEST(SignOfScaled, TakesShortBinaryConstantsAsExact)
{
    const fxpDataTypeProp type = makeFixedPoint(true, 64, -60, 1.0, 0.25);
    // -2^58 * 2^-60 = -0.25 cancels the bias exactly, so one step to either side must already
    // show.
    for (const int step : {-1, 0, 1}) EXPECT_EQ(mpr::signOfScaled(step - (Int128{1} << 58), type), step);
}

TEST(SignOfScaled, TakesTheNearestValueOfALongWordForZero)
{
    const fxpDataTypeProp type = makeFixedPoint(true, 70, -60, 1.5, -40.0);
    // Times the slope, 40 / 1.5 cancels the bias. In steps of 2^-60 it is about 2^64.7, more than
    // a 64-bit word holds.
    const Integer nearest = mpr::quantize(40 / 1.5, type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
    EXPECT_EQ(mpr::signOfScaled(nearest, type), 0);
    // The bias is not a multiple of the slope, and a double reads all of these as 0.
    EXPECT_EQ(mpr::signOfScaled(nearest - 2000, type), -1);
    EXPECT_EQ(mpr::signOfScaled(nearest + 2000, type), 1);
}
