#include "fx1/fxp_data/values.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktvarnex/Range/FixptRange.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_data/messages.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>
#include <vector>

using namespace ValueTest;
using namespace FXP;
using namespace TessarilFixedPoint::data;
using foundation::core::except::Exception;

namespace {

// A signed type whose values are stored * aSlope * 2^aExponent + aBias. Decimal units are split
// into a slope from 1 up to 2 and a power of two: s(16, -4, 1.6) counts in tenths, as 1.6 / 16 =
// 0.1.
DataType s(int aLength, int aExponent = 0, double aSlope = 1.0, double aBias = 0.0)
{
    return makeFixedPoint(true, aLength, aExponent, aSlope, aBias);
}
DataType u(int aLength, int aExponent = 0, double aSlope = 1.0, double aBias = 0.0)
{
    return makeFixedPoint(false, aLength, aExponent, aSlope, aBias);
}
// Rounds to the nearest value of the type and saturates, so a number outside the type becomes its
// limit instead of wrapping round to an unrelated value. With singleT, 0.3 becomes the nearest
// single, which differs from the double 0.3.
DataValue number(DataType const& aType, double aValue)
{
    return DataValue::fromDouble(aType, aValue, MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));
}
DataValue number(double aValue) { return number(DataType::doubleT(), aValue); }
// Sets the stored double directly, without a conversion. The value it stands for is aStored *
// 2^aExponent, so scaledDouble(3.0, -1) is 1.5.
DataValue scaledDouble(double aStored, int aExponent)
{
    return {DataType::scaledDoubleT(true, 16, aExponent, 1.0, 0.0), fatDouble(aStored)};
}

/// All values of a short type.
std::vector<DataValue> valuesOf(DataType const& aType)
{
    std::vector<DataValue> values;
    const Range range(aType.getFxpDataTypeProp());
    // The counter is an int and is raised once past range.max, so the type must be short enough
    // for max + 1 to fit. A signed type of one bit gives two values, stored -1 and 0.
    for (int stored = range.min; stored <= range.max; ++stored) values.push_back(valueOf(aType, stored));
    return values;
}

// The independent answer for fitsIn: a number fits if some value of the type equals it. Comparing
// doubles is exact just for scalings like those of shortTypes(), whose values are short binary
// fractions; under a slope such as 1.6 rounding would spoil the equality.
bool holds(DataType const& aType, double aNumber)
{
    for (DataValue const& value : valuesOf(aType))
        if (value.toDouble() == aNumber) return true;
    return false;
}

std::vector<DataType> shortTypes()
{
    std::vector<DataType> types;
    for (const bool isSigned : {false, true})
        for (const int length : {1, 3, 4})
            for (const int exponent : {-2, 0, 1})
                for (const double slope : {1.0, 1.5})
                    for (const double bias : {0.0, 0.5})
                        types.push_back(makeFixedPoint(isSigned, length, exponent, slope, bias));
    return types;
}

} // namespace

// Runs through each pair of short types, in both directions, and through floating values. The
// overloads of fitsIn taking a null block, a block and a MathControl must agree with each other
// and with the listing.
TEST(DataValueFits, InShortTypesThatListIt)
{
    CastBlock block;
    MathControl control;
    for (DataType const& to : shortTypes()) {
        char text[200];
        to.toString(text, sizeof text);
        for (DataType const& from : shortTypes())
            for (DataValue const& value : valuesOf(from)) {
                // Worked out once per value, before the three calls, so that they are measured
                // against the same answer.
                const bool expected = holds(to, value.toDouble());
                EXPECT_EQ(value.fitsIn(to, nullptr), expected) << value.toDouble() << " in " << text;
                EXPECT_EQ(value.fitsIn(to, &block), expected) << value.toDouble() << " in " << text;
                EXPECT_EQ(value.fitsIn(to, control), expected) << value.toDouble() << " in " << text;
            }
        // Steps from -12.5 to 12.5 in eighths. The finest unit of the short types is a quarter, so
        // many of these numbers fall between two values and must be refused. Eighths up to 100
        // need 7 bits, so number() rounds nothing, even for a half.
        for (int eighths = -100; eighths <= 100; ++eighths)
            for (DataType const& from : {DataType::doubleT(), DataType::singleT(), DataType::halfT()})
                EXPECT_EQ(number(from, eighths / 8.0).fitsIn(to, nullptr), holds(to, eighths / 8.0))
                    << eighths << "/8 in " << text;
    }
}

// Fitting means that the target has this very number, not that it has a near one. The rows come in
// pairs or groups in which one bit, one unit or the bias tips the answer.
TEST(DataValueFits, WithoutLosingABit)
{
    const DataType full = DataType::doubleT(), single = DataType::singleT(), half = DataType::halfT();
    const double infinity = std::numeric_limits<double>::infinity();
    // Rows aimed at doubles turn on significant bits and on range. 2^53 + 1 needs 54 bits and is
    // refused, while 2^53 + 2 is even and fits. With the exponent -1075 the stored 1 is 2^-1075,
    // half the smallest double, and the stored 2 is exactly that double.
    const struct {
        char const* name;
        // Source values may lie where no double can follow: 16 * 2^1020 is 2^1024, past the
        // largest double. They are therefore given by type and stored integer, and through
        // number() just where the source is itself a floating value.
        DataValue value;
        // The target's slope has to divide what is left after the bias. 2046 / 1.5 = 1364 is
        // whole, so the half 2046 fits s(16, 0, 1.5); 2048 / 1.5 is not whole, so 2048 doesn't. A
        // scaled double as target also wants a matching slope: 4.5 is refused though it is 9
        // halves.
        DataType type;
        // Decimal scalings get an allowance for the rounding of their slope: the double 0.3 counts
        // as 3 tenths, but the single 0.3 is too far off. The allowance must not let near misses
        // through, such as 7.1 in a word with the unit 2^-56, since 7.1 is no binary fraction.
        bool expected;
    } cases[] = {
        {"54 bits in a double", valueOf(s(64), (Int128{1} << 53) + 1), full, false},
        {"an even one in a double", valueOf(s(64), (Int128{1} << 53) + 2), full, true},
        {"a bias far above in a double", valueOf(u(8, 0, 1.0, 0x1p60), 1), full, false},
        {"a bias near by in a double", valueOf(u(8, 0, 1.0, 0x1p50), 1), full, true},
        {"beyond all doubles", valueOf(u(8, 1020), 16), full, false},
        {"beyond all doubles with the bias", valueOf(u(8, 1020, 1.0, 0x1p1023), 8), full, false},
        {"below all doubles", valueOf(u(8, -1075), 1), full, false},
        {"the smallest double", valueOf(u(8, -1075), 2), full, true},
        {"a slope that only rounds", valueOf(u(8, -4, 1.6), 7), full, true},
        {"a short slope that rounds", valueOf(s(64, 0, 1.5), (Int128{1} << 52) + 1), full, false},
        {"an eighth beside 2^47", valueOf(s(64), Int128{1} << 47), s(64, 0, 1.0, 0.125), false},
        {"a billionth beside 2^47", valueOf(s(64), Int128{1} << 47), s(64, 0, 1.0, 1e-9), false},
        {"a tenth beside 2^47", valueOf(s(64, 0, 1.0, 0.1), Int128{1} << 47), s(64), false},
        {"a third of a large decimal unit", valueOf(s(64, -4, 1.6), (Int128{3} << 50) + 1), s(64, -2, 1.2), false},
        {"a half that the slope doesn't divide", number(half, 2048), s(16, 0, 1.5), false},
        {"a half that it does", number(half, 2046), s(16, 0, 1.5), true},
        {"a single that the slope doesn't divide", number(single, 0x1p24), s(32, 0, 1.5), false},
        {"a double that the slope doesn't divide", number(0x1p53), s(64, 0, 1.5), false},
        {"a bias below a double's last bit", number(0x1p60), s(64, 0, 1.0, 0.5), false},
        {"0.3 in tenths", number(0.3), s(8, -4, 1.6), true},
        {"the single 0.3 in tenths", number(single, 0.3), s(8, -4, 1.6), false},
        {"100.0 of tenths in a long word", valueOf(s(16, -4, 1.6), 1000), s(64, -32), true},
        {"100.0 of tenths in a word finer than a double", valueOf(s(16, -4, 1.6), 1000), s(64, -56), true},
        {"7.1 of tenths, which such a word only comes close to", valueOf(s(16, -4, 1.6), 71), s(64, -56), false},
        {"15.692 of thousandths, close to a multiple of 2^-40", valueOf(s(32, -10, 1.024), 15692), s(64, -40), false},
        {"7.1 of tenths in a fine word with a bias", valueOf(s(16, -4, 1.6), 71), s(64, -50, 1.0, 0.5), false},
        {"7.5 of tenths in a fine word with a bias", valueOf(s(16, -4, 1.6), 75), s(64, -50, 1.0, 0.5), true},
        {"7.1 of tenths in ten-thousandths", valueOf(s(16, -4, 1.6), 71), s(32, -14, 1.6384), true},
        {"0.5 of tenths in a sign bit", valueOf(s(16, -4, 1.6), 5), s(1), false},
        {"-0.5 of tenths in a sign bit", valueOf(s(16, -4, 1.6), -5), s(1), false},
        {"-1.0 of tenths in a sign bit", valueOf(s(16, -4, 1.6), -10), s(1), true},
        {"a decimal beyond all doubles", valueOf(s(16, 1100, 1.6), 3), s(32), false},
        {"a decimal below all doubles", valueOf(s(16, -1100, 1.6, 0.1), 3), s(32), false},
        {"1.85 of a biased type in hundredths", valueOf(u(16, 0, 1.0, -273.15), 275), s(32, -7, 1.28), true},
        {"1.1 above a tenth", number(1.1), s(8, 0, 1.0, 0.1), true},
        {"25 bits in a single", valueOf(s(32), (1 << 24) + 1), single, false},
        {"beyond all singles", number(1e300), single, false},
        {"an infinity in a half", number(infinity), half, true},
        {"12 bits in a half", valueOf(s(16), 2049), half, false},
        {"the largest half", valueOf(u(16), 65504), half, true},
        {"beyond all halves", valueOf(u(17), 65536), half, false},
        {"an infinity in an integer", number(infinity), s(8), false},
        {"53 bits behind the point", number(1.0 + 0x1p-52), s(64, -51), false},
        {"53 bits with their place", number(1.0 + 0x1p-52), s(64, -52), true},
        {"all bits of 128", DataValue::finiteMin(s(128)), s(128, 1), true},
        {"one of 128 too many", DataValue::finiteMax(s(128)), s(128, 1), false},
        {"true in one bit", number(DataType::booleanT(), 1), u(1), true},
        {"true in a sign", number(DataType::booleanT(), 1), s(1), false},
        {"two in a boolean", valueOf(u(8), 2), DataType::booleanT(), false},
        {"a scaled double", scaledDouble(3.0, -1), s(8), false},
        {"a scaled double at its point", scaledDouble(3.0, -1), s(8, -1), true},
        {"a scaled double that is no number", scaledDouble(infinity, 0), s(8), false},
        {"in a scaled double", valueOf(s(8), 3), scaledDouble(0, -1).getDataType(), true},
        {"in a scaled double of another slope", valueOf(s(8, 0, 1.5), 3), scaledDouble(0, -1).getDataType(), false},
    };
    for (auto const& [name, value, type, expected] : cases) EXPECT_EQ(value.fitsIn(type, nullptr), expected) << name;
    // 0.5 is a power of two and survives in a half. The double 0.1 has more significant bits than
    // the 24 of a single.
    EXPECT_TRUE(bool(number(0.5).fitsInHalf()));
    EXPECT_TRUE(bool(!number(0.1).fitsInSingle()));
    // 2^31 is one more than the largest 32-bit int.
    EXPECT_FALSE(valueOf(u(32), 1U << 31).fitsInHostInt(nullptr));
    // 1.0 would be in range of a 200-bit type, yet a target wider than 128 bits is an error and
    // not a plain "no".
    EXPECT_THROW(number(1.0).fitsIn(s(200), nullptr), Exception<UnrecognizedFxpEncoding>);
}

// Neither 0.1 nor 0.3 is exact as a double, and their multiples are rounded again.
TEST(DataValueFits, BetweenDecimalSlopes)
{
    // The units are 1.6 / 16 = 0.1 and 1.2 / 4 = 0.3. The first type ends at 25.5 and the second
    // at 4095 * 0.3 = 1228.5, so range matters only on the way from threeTenths to tenths.
    const DataType tenths = u(8, -4, 1.6), threeTenths = u(12, -2, 1.2);
    for (int stored = 0; stored < 256; ++stored) {
        // n tenths are n / 3 units of 0.3, so 6 fits as 2 and 7 doesn't fit.
        EXPECT_EQ(valueOf(tenths, stored).fitsIn(threeTenths, nullptr), stored % 3 == 0) << stored;
        // n units of 0.3 are 3n tenths: 85 gives 255, the last stored value of 8 bits, and 86
        // gives 258.
        EXPECT_EQ(valueOf(threeTenths, stored).fitsIn(tenths, nullptr), stored * 3 < 256) << stored;
    }
    // Beyond the precision of a double there is no allowance for rounding.
    const Int128 large = Int128{1} << 100;
    // Taking off the bias 3 leaves 2^100 - 2, a whole number of units.
    EXPECT_TRUE(valueOf(s(128), large + 1).fitsIn(s(128, 0, 1.0, 3.0), nullptr));
    // The exponent -1 halves the odd stored integer, so half a unit remains that the target can't
    // hold.
    EXPECT_FALSE(valueOf(s(128, -1), large + 1).fitsIn(s(128, 0, 1.0, 3.0), nullptr));
    // (3 * 2^100 + 3) / 1.5 is 2^101 + 2, which is whole. In the next line the same division
    // leaves two thirds of a unit, tiny beside the value but still a reason to refuse.
    EXPECT_TRUE(valueOf(s(128), 3 * large + 3).fitsIn(s(128, 0, 1.5), nullptr));
    EXPECT_FALSE(valueOf(s(128), 3 * large + 1).fitsIn(s(128, 0, 1.5), nullptr));
    // The division is exact here too, but 2^101 + 2 exceeds the limit 2^99 - 1 of 100 signed bits.
    EXPECT_FALSE(valueOf(s(128), 3 * large + 3).fitsIn(s(100, 0, 1.5), nullptr));
    // The value is 3 + 2^-50, in easy reach of a double. Less the bias it is 2 + 2^-50, so the
    // last bit must still count.
    EXPECT_FALSE(valueOf(s(64, -50), 3 * (Int128{1} << 50) + 1).fitsIn(s(8, 0, 1.0, 1.0), nullptr));
}

// Checks what a call leaves in the client's log. The counts describe the latest call and don't add
// up over calls.
TEST(DataValueFits, TellsTheClientOfABlockOnly)
{
    const DataValue tooLarge = valueOf(s(64), 300);
    CastBlock block;
    fxpLogStruct_tag& log = *block.client->getFxpLogs();
    // Both counters start at 7 so that a reset shows: fitsIn clears the overflows and leaves the
    // divisions by zero alone.
    log.overflows = log.divisionsByZero = 7;
    EXPECT_FALSE(tooLarge.fitsIn(s(8), &block));
    EXPECT_EQ(log.overflows, 0U);
    EXPECT_EQ(log.saturations, 2U); // rounded up and down
    EXPECT_EQ(log.divisionsByZero, 7U);

    // The control asks for floor and wrap, yet the two saturations are counted again, so the check
    // doesn't take over the caller's overflow mode.
    MathControl control(block.client, MathMode(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP), nullptr);
    EXPECT_FALSE(tooLarge.fitsIn(s(8), control));
    EXPECT_EQ(control.getCurrentOverflowLogs().saturations, 2U);

    EXPECT_FALSE(number(1e300).fitsIn(s(64), &block));
    // Just one saturation for 1e300, where the fixed-point 300 above brought two.
    EXPECT_EQ(log.saturations, 1U);
    EXPECT_FALSE(number(std::numeric_limits<double>::infinity()).fitsIn(s(8), &block));
    // The count still drops from 1 to 0, so the log is cleared even when the value is refused
    // early.
    EXPECT_EQ(log.saturations, 0U) << "refused before any cast";

    // The answer is the same when the client counts nothing.
    block.client->setWrapSaturationDisableStatus(true);
    // With this status set the saturation count can't be what decides, and 300 must still be
    // refused.
    EXPECT_FALSE(tooLarge.fitsIn(s(8), &block));
    EXPECT_FALSE(tooLarge.fitsIn(s(8), DataValue::getDefaultBlockProperties()));
}

// Asks the same questions from two threads at once, through a null block and through the default
// block properties. A result kept in state shared between the calls could show up as a wrong
// answer.
TEST(DataValueFits, AnswersTwoThreadsAsOne)
{
    // Adds 1 for each wrong answer. 300 is above the 127 of s(8), 100 fits, and 300 / 1.5 = 200 is
    // again above 127, so each term should be 0.
    const auto countWrong = [](int& aWrong) {
        const DataValue tooLarge = valueOf(s(64), 300), small = valueOf(s(64), 100);
        for (int round = 0; round < 20000; ++round)
            aWrong += tooLarge.fitsIn(s(8), nullptr) + !small.fitsIn(s(8), nullptr) +
                      tooLarge.fitsIn(s(8, 0, 1.5), DataValue::getDefaultBlockProperties());
    };
    // One counter per thread, so the counting itself doesn't race; the main thread reads first
    // only after join().
    int first = 0, second = 0;
    // std::thread copies its arguments, and a copy wouldn't bind to the int& parameter, hence
    // std::ref.
    std::thread other(countWrong, std::ref(first));
    countWrong(second);
    other.join();
    EXPECT_EQ(first + second, 0);
}

// If a value fits an integer type, comparing it with that integer must also say "equal". Otherwise
// code that checks the fit and then compares could contradict itself.
TEST(DataValueFits, MeansThatTheValuesAreEqual)
{
    // The biases 0, -40 and 0.7 are whole numbers of tenths, so each integer has its own stored
    // value: 3 is stored as 30, 430 and 23.
    for (DataType const& tenths : {s(16, -4, 1.6), s(16, -4, 1.6, -40), s(16, -4, 1.6, 0.7)})
        for (int whole = -20; whole <= 20; ++whole) {
            const DataValue value = number(tenths, whole);
            // The neighbours on both sides are tried too, so an allowance for rounding that is too
            // generous would be noticed.
            for (int other = whole - 1; other <= whole + 1; ++other) {
                const DataValue integer = valueOf(s(16), other);
                const bool isSame = other == whole;
                EXPECT_EQ(value.isEqual(integer, nullptr), isSame) << whole << ", " << other;
                EXPECT_EQ(value.isGreaterThan(integer, nullptr), whole > other) << whole << ", " << other;
                // A range with equal ends holds a single number, which turns the range check into
                // a test for equality.
                EXPECT_EQ(FixptRange(integer, integer).isValueWithinRange(value), isSame) << whole << ", " << other;
            }
            EXPECT_TRUE(value.fitsIn(s(16), nullptr));
            // The difference of the two comparisons gives 1, 0 or -1, the form that compareToZero
            // returns.
            EXPECT_EQ(value.compareToZero(nullptr), (whole > 0) - (whole < 0)) << whole;
        }
}

// Short types are compared with their exact doubles. After them come values whose sign a double
// gets wrong, exponents far too large to write the sum out, and the special floating values.
TEST(DataValueQueries, FindTheSign)
{
    for (DataType const& type : shortTypes())
        for (DataValue const& value : valuesOf(type)) {
            const double number = value.toDouble();
            EXPECT_EQ(value.compareToZero(nullptr), (number > 0.0) - (number < 0.0)) << number;
            EXPECT_EQ(value.isZero(nullptr), number == 0.0) << number;
        }
    // As a double the value is 0.
    EXPECT_TRUE(valueOf(u(64, 0, 1.0, -0x1p60), (Int128{1} << 60) + 1).isLargeThanZero(nullptr));
    // The product differs from 1 by less than a double resolves.
    EXPECT_TRUE(valueOf(u(8, -4, 1.6, -1.0), 10).isZero(nullptr));

    // The sum with the bias would have two billion bits.
    for (const int length : {8, 64})
        for (const int stored : {-1, 0, 1}) {
            // The product dwarfs the bias of 3 unless the stored integer is 0, and then the
            // positive bias remains. So only -1 gives a negative value.
            EXPECT_EQ(valueOf(s(length, 2000000000, 1.5, 3.0), stored).isNegative(nullptr), stored < 0) << stored;
            // Now the product is next to nothing and the bias of -3 decides, whichever integer is
            // stored.
            EXPECT_TRUE(valueOf(s(length, -2000000000, 1.5, -3.0), stored).isNegative(nullptr)) << stored;
        }

    // A NaN is neither zero nor negative; isNegative must not answer from the sign bit or by
    // negating "at least 0".
    const DataValue nan = number(std::numeric_limits<double>::quiet_NaN());
    EXPECT_TRUE(nan.isNaN() && !nan.isInf() && !nan.isFinite() && !nan.isZero(nullptr) && !nan.isNegative(nullptr));
    const DataValue infinity = number(DataType::halfT(), -std::numeric_limits<double>::infinity());
    EXPECT_TRUE(infinity.isInf() && !infinity.isNaN() && !infinity.isFinite() && infinity.isNegative(nullptr));
}

// Covers isInteger and isEvenInteger together, with products too long for a double or for 128
// bits, and with slopes that doubles hold only roughly.
TEST(DataValueQueries, FindIntegers)
{
    // 2^126 leaves room for + 1 and + 2 below the limit 2^127 of a signed 128-bit word, and lies
    // far beyond the 53 bits of a double, which would lose these additions.
    const Int128 large = Int128{1} << 126;
    const double nan = std::numeric_limits<double>::quiet_NaN();
    const struct {
        char const* name;
        // For long values the parity follows from the factors. Under 1.25 * 2 = 2.5, the stored
        // 2^126 + 2 becomes 5 * (2^125 + 1), whole and odd. The -2 in 128 unsigned bits is 2^128 -
        // 2, and 1.5 times that is 3 * (2^127 - 1), also odd.
        DataValue value;
        // isEven is true only in rows where isInteger is too: a fraction is neither odd nor even,
        // and isEvenInteger answers false for it.
        bool isInteger, isEven;
    } cases[] = {
        {"6.0", number(6.0), true, true},
        {"7.0", number(7.0), true, false},
        {"2.5", number(2.5), false, false},
        {"infinite", number(1.0 / 0.0), false, false},
        {"6", valueOf(s(8), 6), true, true},
        {"7", valueOf(s(8), 7), true, false},
        {"3.5 with a bias", valueOf(s(16, 0, 1.0, 0.5), 3), false, false},
        {"4 with a bias", valueOf(s(16, -1, 1.0, 0.5), 7), true, true},
        {"1.5 as a scaled double", scaledDouble(3.0, -1), false, false},
        {"6 as a scaled double", scaledDouble(3.0, 1), true, true},
        {"a half that a double rounds away", valueOf(s(64, 0, 1.5), (Int128{1} << 52) + 1), false, false},
        {"odd and long", valueOf(s(128), large + 1), true, false},
        {"odd by its bias, and long", valueOf(s(128, 0, 1.0, 3.0), large + 2), true, false},
        {"even and long", valueOf(s(128), large + 2), true, true},
        {"long, with a half", valueOf(s(128, -1), large + 1), false, false},
        {"beyond 128 bits", valueOf(s(128, 5), large + 1), true, true},
        {"beyond 128 bits, below zero", valueOf(s(128, 5), -large - 1), true, true},
        {"times 2.5, odd", valueOf(s(128, 1, 1.25), large + 1), false, false},
        {"times 2.5, even", valueOf(s(128, 1, 1.25), large + 2), true, false},
        {"times 24 by a slope below 1", valueOf(s(128, 5, 0.75), large + 1), true, true},
        {"times 1.5, beyond 128 bits", valueOf(u(128, 0, 1.5), -2), true, false},
        {"33, though 33 / 1.1 isn't 30 in doubles", valueOf(u(16, 0, 1.1), 30), true, false},
        {"333, 10 times the slope 33.3", valueOf(s(16, 5, 33.3 / 32), 10), true, false},
        {"-333, too", valueOf(s(16, 5, 33.3 / 32), -10), true, false},
        {"166.5, 5 times that slope", valueOf(s(16, 5, 33.3 / 32), 5), false, false},
        {"a slope that is no number", valueOf(s(128, 5, nan), large + 1), false, false},
        {"no slope", valueOf(s(128, 5, 0.0), large + 1), false, false},
    };
    for (auto const& [name, value, isInteger, isEven] : cases) {
        EXPECT_EQ(value.isInteger(), isInteger) << name;
        EXPECT_EQ(value.isEvenInteger(), isEven) << name;
    }
    // Long words with a fractional or NaN bias end in an exception instead of an answer, while the
    // table's 128-bit row with the whole bias 3 is answered. Callers must be ready for both.
    EXPECT_THROW(valueOf(s(128, 0, 1.0, 0.5), large + 1).isInteger(), Exception<DTBiasNotZero>);
    EXPECT_THROW(valueOf(s(64, 0, 1.0, 0.1), Int128{1} << 47).isInteger(), Exception<DTBiasNotZero>);
    EXPECT_THROW(valueOf(s(128, 0, 1.0, nan), large + 1).isInteger(), Exception<DTBiasNotZero>);
    EXPECT_THROW(number(DataType::booleanT(), 1).isEvenInteger(), Exception<NotSupportBoolean>);
}

// Tests isPower2 together with log2Value: where the first says no, the second throws, so callers
// should ask first.
TEST(DataValueQueries, FindPowersOfTwo)
{
    const struct {
        DataValue value;
        // The exponent is put together from parts and may exceed that of any double: 2^127 with
        // the exponent 1000 gives 1127. The bias counts as well: 3 + 1 = 4 gives 2.
        int log2;
    } powers[] = {
        {number(8.0), 3},
        {valueOf(s(8, -3), 4), -1},
        {valueOf(u(8, 0, 1.0, 1.0), 3), 2},
        {valueOf(u(128, 1000), Int128{1} << 127), 1127},
        {scaledDouble(0.25, 2000), 1998},
    };
    for (auto const& [value, log2] : powers) {
        EXPECT_TRUE(value.isPower2(nullptr)) << log2;
        EXPECT_EQ(value.log2Value(nullptr), log2);
    }
    // Near misses: a negative power, a zero, the infinite and the undefined, and 4 * 1.5 = 6,
    // where the stored integer is a power of two but the value isn't.
    const DataValue others[] = {number(0.75),
                                number(0.0),
                                number(-4.0),
                                number(1.0 / 0.0),
                                valueOf(s(8), -128),
                                valueOf(s(8), 6),
                                valueOf(u(8, 0, 1.5), 4),
                                scaledDouble(3.0, 1),
                                scaledDouble(0.0 / 0.0, 1)};
    for (DataValue const& other : others) {
        EXPECT_FALSE(other.isPower2(nullptr)) << other.toDouble();
        EXPECT_THROW(other.log2Value(nullptr), Exception<DTNotPower2>) << other.toDouble();
    }

    // 200 lies between 128 = 2^7 and 256, so the result is rounded down to 7.
    EXPECT_EQ(valueOf(u(8), 200).floorLog2Value(), 7);
    EXPECT_EQ(DataValue::finiteMax(u(128)).floorLog2Value(), 127);
    // Zero and -1 have no such logarithm. The stored 1 with the exponent 1 and the double 4.0 are
    // powers of two, yet they are refused for their types.
    for (DataValue const& other : {valueOf(s(8), 0), valueOf(s(8), -1), valueOf(s(8, 1), 1), number(4.0)})
        EXPECT_THROW(other.floorLog2Value(), Exception<fxpDefaultMsg>) << other.toDouble();

    MathControl control;
    EXPECT_TRUE(valueOf(s(16), -1).isNegativeOne(control, nullptr));
    EXPECT_FALSE(valueOf(s(16), -2).isNegativeOne(control, nullptr));
    EXPECT_FALSE(valueOf(s(16), 1).isNegativeOne(control, nullptr));
    MathControl saturating = MathControl::createFullPrecisionFloorSatMathControl();
    // Two signed bits end at 1, so a negation of -2 that saturates gives 1, just like the negation
    // of -1. The two must still be told apart.
    EXPECT_FALSE(valueOf(s(2), -2).isNegativeOne(saturating, nullptr));
    // A single signed bit holds -1 and 0 but not 1, and -1 must be recognised all the same.
    EXPECT_TRUE(valueOf(s(1), -1).isNegativeOne(saturating, nullptr));
}

// A double reads the 100.00 of such a sensor as 100.00000000000006, so plain integers tell what is meant.
TEST(DataValueQueries, FindIntegersAndPowersUnderDecimalScalings)
{
    // Slope and bias counted in hundredths, so the expected answers come from exact integer
    // arithmetic: {1, -27315} means the unit 0.01 and the bias -273.15.
    struct Hundredths {
        int slope, bias;
    };
    for (auto const& [slope, bias] : {Hundredths{1, -27315}, {1, 27315}, {10, 0}, {10, -4000}, {5, 1234}, {160, 0}})
        for (const int length : {16, 40, 128})
            for (int hundredths = -2100; hundredths <= 5400; ++hundredths) {
                // Skips numbers that the scaling has no stored integer for, such as 1.05 under the
                // slope 0.1. After this the division below is exact.
                if ((hundredths - bias) % slope != 0) continue;
                const DataValue value =
                    valueOf(DataType::fixptT(true, length, slope / 100.0, bias / 100.0), (hundredths - bias) / slope);
                // Names the number in a failure message. The checks are ASSERTs, so the first
                // wrong number ends the test instead of flooding the log.
                SCOPED_TRACE(hundredths);
                const bool isWhole = hundredths % 100 == 0;
                ASSERT_EQ(value.fitsIn(s(32), nullptr), isWhole);
                if (isWhole || bias % 100 == 0) { // a fraction under a fractional bias may throw
                    ASSERT_EQ(value.isInteger(), isWhole);
                    ASSERT_EQ(value.isEvenInteger(), hundredths % 200 == 0);
                }
                // Finds the smallest power of two not below the number, with 25 hundredths as
                // 2^-2. For 1600 the loop stops at 25 << 6, so log2 is 4. No lower start is
                // needed, as 2^-3 would be 12.5 hundredths. Numbers of 25 and less, negative ones
                // too, stop at once, and only 25 itself is then equal.
                int log2 = -2;
                while (25 << (log2 + 2) < hundredths) ++log2;
                const bool isPower = 25 << (log2 + 2) == hundredths;
                ASSERT_EQ(value.isPower2(nullptr), isPower);
                if (isPower) {
                    ASSERT_EQ(value.log2Value(nullptr), log2);
                }
            }
    // -922337203685477580.8: the double 0.1 is a multiple of 2^-63, so the product with the stored integer is whole.
    EXPECT_FALSE(DataValue::finiteMin(s(64, -4, 1.6)).isInteger());
    // The double 1.6 has at most 52 bits behind the point, and 2^200 moves them all in front of
    // it, so the product is whole.
    EXPECT_TRUE(valueOf(s(16, 200, 1.6), 1).isInteger());
    EXPECT_TRUE(valueOf(s(64, -4, 1.6), 1'000'000'000'000'010).isInteger()); // odd, and beyond 2^46
}
