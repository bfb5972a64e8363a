/*
 * Checks how values are made, converted, rescaled, read and written. Most tests build the expected
 * value from a type and its raw stored bits and compare type and bits exactly, which also catches
 * a right number in the wrong scaling. Calls that must fail run through thrownBy, whose text is
 * compared with the name of the expected exception. The tests don't depend on each other, but
 * inside some of them a variable is passed from call to call, so the order of the lines matters
 * there.
 */
#include <ktvarnex/fx1/fxp_data/DataValue.h>

#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/values.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/exception.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <string>

using namespace ValueTest;
using FXP::DataType;
using FXP::DataValue;
using FXP::kNearest;
using FXP::MathControl;
using FXP::MathMode;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
// Rounds towards minus infinity and wraps; the counterpart to kNearest in the conversion tests.
const MathMode kFloor(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);

// The arguments give stored * aSlope * 2^aFixedExponent + aBias. Expected bits elsewhere are
// written unsigned, so 200 in 8 signed bits means -56.
DataType fixed(bool aIsSigned, int aWordLength, int aFixedExponent = 0, double aSlope = 1.0, double aBias = 0.0)
{
    return makeFixedPoint(aIsSigned, aWordLength, aFixedExponent, aSlope, aBias);
}

/// Returns a floating value with the given stored double.
DataValue numberOf(DataType const& aType, double aStored)
{
    // Zeroed first because operator== below compares the whole storage, including the part that
    // the double doesn't fill.
    FXP::DataStorage storage = {};
    // Stored as a double for half and single types too. For a scaled double this is the number
    // before slope and bias: 48.0 with the exponent -4 stands for 3.
    storage.FltPt = aStored;
    return {aType, storage};
}

Uint128 bits(DataValue const& aValue) { return loadBits(aValue.getFatVal()); }

// Equal means the same type and the same bits: 40 in units of 1 and 5 in units of 8 are different
// here, though both are 40. The tests write EXPECT_TRUE(a == b) since the lookup inside EXPECT_EQ
// wouldn't find an operator from this unnamed namespace.
bool operator==(DataValue const& aFirst, DataValue const& aSecond)
{
    return sameType(aFirst.getDataType().getFxpDataTypeProp(), aSecond.getDataType().getFxpDataTypeProp()) &&
           bits(aFirst) == bits(aSecond);
}

std::string textOf(DataValue const& aValue, bool aIsVerbose = false)
{
    char text[300] = {};
    const int length = aValue.toString(text, sizeof text, aIsVerbose);
    // The returned length has to match what was written. A text too long for the buffer would also
    // show up here, as toString then returns at least the buffer's size.
    EXPECT_EQ(length, int(std::strlen(text)));
    return text;
}

} // namespace

TEST(DataValue, ComesFromMachineNumbersAndContainers)
{
    // A default value is the double 0.0 and not an integer; power2MinusOne(0) is compared with it
    // below.
    EXPECT_TRUE(DataValue() == DataValue::fromDouble(DataType::doubleT(), 0.0, kNearest));
    EXPECT_TRUE(DataValue::fromInt64(-1) == valueOf(fixed(true, 64), ~std::uint64_t{0}));
    EXPECT_EQ(DataValue::fromInt64(-1).toDouble(), -1.0);
    // 2^64 - 1 needs 64 significant bits, so the nearest double is 2^64.
    EXPECT_EQ(DataValue::fromUint64(~0UL).toDouble(), 0x1p64);

    // Storing and loading must give back the same bits for each kind of type. The 100-bit integer
    // type can't hold -2.5 and rounds it first, so the round trip is compared with the rounded
    // value and not with -2.5.
    for (DataType const& type : {DataType::doubleT(), DataType::singleT(), DataType::halfT(), fixed(true, 12, -3),
                                 fixed(true, 100), DataType::scaledDoubleT(true, 16, -3, 1.0, 0.0)}) {
        const DataValue value = DataValue::fromDouble(type, -2.5, kNearest);
        // 16 bytes are 128 bits, the widest value there is.
        char buffer[16];
        value.toCompact(buffer, type.sizeofCompact());
        EXPECT_TRUE(DataValue::fromCompact(type, buffer) == value) << textOf(value, true);
        // A buffer one byte too short is refused with an exception instead of being filled in
        // part.
        EXPECT_EQ(thrownBy([&] { value.toCompact(buffer, type.sizeofCompact() - 1); }), "fxpDefaultMsg");
    }
}

// Each way to make a value must refuse a type of 200 bits, even where the number itself would be
// small, as with the text "1".
TEST(DataValue, HasNoRoomForMoreThan128Bits)
{
    const DataType type = fixed(false, 200);
    // 32 bytes are more than 200 bits need, so the refusal is about the type and not about the
    // length of the container.
    const char container[32] = {};
    const std::string message = "UnrecognizedFxpEncoding";
    EXPECT_EQ(thrownBy([&] { DataValue::fromDouble(type, 0x1p150, kNearest); }), message);
    // The word length is also checked for a half, where 200 makes no sense, and a fixed-point type
    // with no bits at all is refused as well.
    for (fxpDataTypeProp const& other : {makeType(FXP_MODE_HALF, true, 200), makeFixedPoint(false, 0)})
        EXPECT_EQ(thrownBy([&] { DataValue::fromDouble(other, 1.0, kNearest); }), message) << other.wordLength;
    EXPECT_EQ(thrownBy([&] { DataValue::fromCompact(type, container); }), message);
    EXPECT_EQ(thrownBy([&] { DataValue::fromString(type, "1", kNearest); }), message);
    EXPECT_EQ(thrownBy([&] { DataValue::power2(type, 150); }), message);
    EXPECT_EQ(thrownBy([&] { DataValue::finiteMax(type); }), message);
    EXPECT_EQ(thrownBy([&] { DataValue().convert(type, kNearest); }), message);
    MathControl control;
    EXPECT_EQ(thrownBy([&] { DataValue().convert(type, control); }), message);
}

TEST(DataValue, KnowsTheLimitsOfItsType)
{
    struct Case {
        DataType type;
        // For the first row the unit is 1.5 / 16 = 0.09375, so the limits are -128 * 0.09375 + 1 =
        // -11 and 127 * 0.09375 + 1 = 12.90625. The largest 128-bit integer, 2^128 - 1, reads as
        // 2^128 in a double.
        double finiteMin, finiteMax;
        // Tells the two pairs of limits apart: min and max are infinite for floating types and
        // scaled doubles, and otherwise equal finiteMin and finiteMax.
        bool hasInfinities;
    };
    constexpr double kLargest = std::numeric_limits<double>::max(), kLargestSingle = std::numeric_limits<float>::max();
    for (auto const& [type, finiteMin, finiteMax, hasInfinities] : {
             Case{fixed(true, 8, -4, 1.5, 1.0), -11.0, 12.90625, false},
             Case{fixed(false, 128), 0.0, 0x1p128, false},
             Case{DataType::booleanT(), 0.0, 1.0, false},
             Case{DataType::halfT(), -65504.0, 65504.0, true},
             Case{DataType::singleT(), -kLargestSingle, kLargestSingle, true},
             Case{DataType::doubleT(), -kLargest, kLargest, true},
             Case{DataType::scaledDoubleT(true, 16, -3, 1.0, 0.0), -kLargest / 8, kLargest / 8, true},
         }) {
        EXPECT_EQ(DataValue::finiteMin(type).toDouble(), finiteMin);
        EXPECT_EQ(DataValue::finiteMax(type).toDouble(), finiteMax);
        EXPECT_EQ(DataValue::min(type).toDouble(), hasInfinities ? -kInfinity : finiteMin);
        EXPECT_EQ(DataValue::max(type).toDouble(), hasInfinities ? kInfinity : finiteMax);
    }
    EXPECT_TRUE(DataValue::maxValueForContainer(8, true) == valueOf(fixed(true, 8), 127));
    // The expected 128 is the bit pattern of -128 in 8 bits.
    EXPECT_TRUE(DataValue::minValueForContainer(8, true) == valueOf(fixed(true, 8), 128));
    EXPECT_EQ(thrownBy([] { DataValue::limitValueForContainer(8, true, fixptTypeLimit(2)); }), "InvalidTypeLimit");

    // The largest number up to which each integer is exact: 2^53, 2^24 and 2^11 for the floating
    // types. A fixed-point integer type answers with its maximum.
    EXPECT_EQ(DataValue::flintMax(DataType::doubleT()).toDouble(), 9007199254740992.0);
    EXPECT_EQ(DataValue::flintMax(DataType::singleT()).toDouble(), 16777216.0);
    EXPECT_EQ(DataValue::flintMax(DataType::halfT()).toDouble(), 2048.0);
    EXPECT_EQ(DataValue::flintMax(fixed(true, 8)).toDouble(), 127.0);

    // The step between neighbouring values, 1.5 * 2^-4. The bias of 7 moves the values but not
    // their distance, so it must not enter.
    EXPECT_EQ(DataValue::getEpsFromType(fixed(true, 8, -4, 1.5, 7.0)).toDouble(), 0.09375);
    EXPECT_EQ(DataValue::getEpsFromType(DataType::scaledDoubleT(true, 8, -4, 1.5, 7.0)).toDouble(), 0.09375);
    EXPECT_EQ(DataValue::getEpsFromType(DataType::singleT()).toDouble(), 1.0);
}

TEST(DataValue, MakesPowersOfTwo)
{
    // Without a type the function picks one: a single unsigned bit with the exponent -3 here, and
    // a full 128-bit integer for 2^127. From 2^128 on no such integer has room, and a double is
    // returned.
    EXPECT_TRUE(DataValue::power2(-3) == valueOf(fixed(false, 1, -3), 1));
    EXPECT_TRUE(DataValue::power2(127) == valueOf(fixed(false, 128), Uint128{1} << 127));
    EXPECT_TRUE(DataValue::power2(128) == DataValue::fromDouble(DataType::doubleT(), 0x1p128, kNearest));
    // 2^5 in units of a quarter is the stored 128, the top bit of the word.
    EXPECT_TRUE(DataValue::power2(fixed(false, 8, -2), 5) == valueOf(fixed(false, 8, -2), 128));
    // 2^-24 is the smallest half above zero.
    EXPECT_EQ(DataValue::power2(DataType::halfT(), -24).toDouble(), 0x1p-24);

    // 2^0 - 1 is 0 and needs no bits, so the result is the default value, a double.
    EXPECT_TRUE(DataValue::power2MinusOne(0) == DataValue());
    EXPECT_TRUE(DataValue::power2MinusOne(128) == valueOf(fixed(false, 128), ~Uint128{0}));
    EXPECT_TRUE(DataValue::power2MinusOne(fixed(false, 8), 8) == valueOf(fixed(false, 8), 255));
    EXPECT_TRUE(DataValue::power2MinusOne(fixed(true, 8), 7) == valueOf(fixed(true, 8), 127));

    const DataType scaled = DataType::scaledDoubleT(true, 16, -3, 1.0, 0.0);
    const auto power2 = [](DataType const& aType, int aExponent) {
        return thrownBy([&] { DataValue::power2(aType, aExponent); });
    };
    // 2^7 = 128 is one above the limit 127, and 2^-1 in the next line is finer than the unit 1.
    // Both count as "no power of two in this type" instead of being rounded or saturated.
    EXPECT_EQ(power2(fixed(true, 8), 7), "DTNotPower2");
    EXPECT_EQ(power2(fixed(true, 8), -1), "DTNotPower2");
    // 2 could be stored as 1 above the bias 1, but a type with a bias is refused before that
    // matters.
    EXPECT_EQ(power2(fixed(true, 8, 0, 1.0, 1.0), 1), "DTBiasNotZero");
    EXPECT_EQ(power2(scaled, 1), "DTNotNominallyScaled");
    EXPECT_EQ(power2(DataType::booleanT(), 0), "ShouldNotHere");

    const auto power2MinusOne = [](DataType const& aType, unsigned int aExponent) {
        return thrownBy([&] { DataValue::power2MinusOne(aType, aExponent); });
    };
    // 255 doesn't fit 8 signed bits, whose limit of 127 is 2^7 - 1. Unsigned, 8 is the last
    // exponent that fits.
    EXPECT_EQ(power2MinusOne(fixed(true, 8), 8), "DTNotPower2");
    EXPECT_EQ(power2MinusOne(fixed(false, 8), 9), "DTNotPower2");
    // 3 would be the stored 6 in halves, yet only types with the unit 1 are accepted.
    EXPECT_EQ(power2MinusOne(fixed(false, 8, -1), 2), "DTNotNominallyScaled");
    EXPECT_EQ(power2MinusOne(DataType::doubleT(), 2), "ShouldNotHere");
}

// canonicalFixpt uses one format for each double: 54 bits, enough for the 53 significant bits and
// a sign. The exponent does the rest, so the value comes back exactly even at the ends of the
// range.
TEST(DataValue, HoldsEveryFiniteDoubleAsFixedPoint)
{
    struct Case {
        double value;
        // If the value is m * 2^e with m from 0.5 up to 1, this is e - 53. 1.0 is 0.5 * 2^1 and
        // gives -52. The smallest double is 0.5 * 2^-1073 and gives -1126; it is brought to the
        // same form, though doubles store it with fewer bits.
        int fixedExponent;
    };
    for (auto const& [value, fixedExponent] : {
             Case{0.0, -53},
             Case{1.0, -52},
             Case{-0.1, -56},
             Case{std::numeric_limits<double>::max(), 971},
             Case{std::numeric_limits<double>::denorm_min(), -1126},
             Case{-0x1.8p-1070, -1122},
         }) {
        const DataValue canonical = DataValue::canonicalFixpt(value);
        EXPECT_EQ(canonical.getDataType().fixedExponent(), fixedExponent) << value;
        EXPECT_EQ(canonical.getWordLength(), 54);
        EXPECT_EQ(canonical.toDouble(), value);
        EXPECT_EQ(DataValue::fromDouble(DataType::doubleT(), value, kNearest).toFixpt().toDouble(), value);
    }
}

TEST(DataValue, BecomesFixedPointExactly)
{
    // -2.5 is -5 halves. -5 takes 4 signed bits, in which it is written as 16 - 5 = 11. So toFixpt
    // picks the shortest word, unlike the 54 bits of canonicalFixpt.
    EXPECT_TRUE(DataValue::fromDouble(DataType::halfT(), -2.5, kNearest).toFixpt() == valueOf(fixed(true, 4, -1), 11));
    EXPECT_TRUE(DataValue::fromDouble(DataType::booleanT(), 1.0, kNearest).toFixpt() == valueOf(fixed(false, 1), 1));
    const DataValue biased = valueOf(fixed(true, 8, 2, 1.5, 7.0), 200);
    EXPECT_TRUE(biased.toFixpt() == biased);

    // 5 units of 1.5 * 2^-4 above 7
    const DataValue scaled = numberOf(DataType::scaledDoubleT(true, 16, -4, 1.5, 7.0), 5.0);
    // Slope, exponent and bias are kept and just the stored 5.0 becomes an integer, in 3 bits and
    // a sign.
    EXPECT_TRUE(scaled.toFixpt() == valueOf(fixed(true, 4, -4, 1.5, 7.0), 5));
    EXPECT_EQ(thrownBy([&] { numberOf(scaled.getDataType(), kInfinity).toFixpt(); }),
              "fxpGeneralMsg(Double value must be finite.)");
    EXPECT_EQ(thrownBy([] { DataValue::max(DataType::singleT()).toFixpt(); }),
              "fxpGeneralMsg(Double value must be finite.)");
    // 8.0 is 1 * 2^3, and moving this 3 into an exponent that is already the largest int would
    // overflow. An exception has to come instead.
    const DataValue far = numberOf(DataType::scaledDoubleT(true, 16, std::numeric_limits<int>::max(), 1.0, 0.0), 8.0);
    EXPECT_EQ(thrownBy([&] { far.toFixpt(); }), "fxpGeneralMsg(Exponent too large for host int.)");
}

TEST(DataValue, ConvertsWithoutATargetsLimits)
{
    // Differs from kNearest in the overflow alone, so the first two rows show what saturating and
    // wrapping make of the same rounded number.
    const MathMode wrap(FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP);
    struct Case {
        DataValue from;
        DataType to;
        MathMode mode;
        // The stored 0x7F80 with the exponent -8 is 127.5. The nearest integer 128 saturates to
        // 127 or wraps to the bits of -128, while floor gives 127 without any overflow. A
        // conversion to boolean asks for "not zero" instead of rounding, so 1/256 becomes true.
        DataValue expected;
    };
    // The value is 3 * 2^89 + 1.5 and has to become 3 * 2^89 + 2. A detour through a double would
    // lose the small part altogether.
    const DataValue big = valueOf(fixed(false, 100, 0, 1.5), (Uint128{1} << 90) + 1);
    for (auto const& [from, to, mode, expected] : {
             Case{valueOf(fixed(true, 16, -8), 0x7F80), fixed(true, 8), kNearest, valueOf(fixed(true, 8), 127)},
             Case{valueOf(fixed(true, 16, -8), 0x7F80), fixed(true, 8), wrap, valueOf(fixed(true, 8), 128)},
             Case{valueOf(fixed(true, 16, -8), 0x7F80), fixed(true, 8), kFloor, valueOf(fixed(true, 8), 127)},
             // 10 * 1.5 + 3.25 = 73 quarters
             Case{valueOf(fixed(false, 8, 0, 1.5, 3.25), 10), fixed(true, 16, -2), kNearest,
                  valueOf(fixed(true, 16, -2), 73)},
             Case{valueOf(fixed(true, 16, -2), 73), fixed(false, 8, 0, 1.5, 3.25), kNearest,
                  valueOf(fixed(false, 8, 0, 1.5, 3.25), 10)},
             Case{big, fixed(false, 128), kNearest, valueOf(fixed(false, 128), (Uint128{3} << 89) + 2)},
             Case{valueOf(fixed(true, 16, -8), 1), DataType::booleanT(), kNearest, valueOf(DataType::booleanT(), 1)},
             Case{valueOf(fixed(true, 16, -8), 0xFF80), DataType::doubleT(), kNearest,
                  numberOf(DataType::doubleT(), -0.5)},
             Case{numberOf(DataType::doubleT(), kInfinity), fixed(true, 8), kNearest, valueOf(fixed(true, 8), 127)},
         })
        EXPECT_TRUE(from.convert(to, mode) == expected) << textOf(from, true) << "\n"
                                                        << textOf(from.convert(to, mode), true) << "\n"
                                                        << textOf(expected, true);
}

TEST(DataValue, TellsTheControlOfAConversion)
{
    // Writes down each report in the order heard, so the comparison at the end also finds reports
    // that are doubled or out of turn.
    struct : FXP::MathLogger {
        void logOverflow() override { heard += "overflow "; }
        void logSaturation() override { heard += "saturation "; }
        std::string heard;
    } logger;
    const DataValue value = DataValue::fromInt64(300);
    for (const int overflow : {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE}) {
        MathControl control(nullptr, MathMode(FXP_ROUND_FLOOR, overflow), &logger);
        // 300 wraps to 300 - 256 = 44 or saturates at 127.
        EXPECT_EQ(value.convert(fixed(true, 8), control).toDouble(), overflow == FXP_OVERFLOW_WRAP ? 44.0 : 127.0);
        // 300 fits 16 bits, so nothing may be reported; otherwise the text below would hold more
        // than two words.
        value.convert(fixed(true, 16), control);
    }
    EXPECT_EQ(logger.heard, "overflow saturation ");

    MathControl control;
    bool isTrue = false;
    value.toBool(&isTrue, control);
    EXPECT_TRUE(isTrue);
    // isTrue is still true from the call before, so the zero must actually write false to it.
    DataValue().toBool(&isTrue, control);
    EXPECT_FALSE(isTrue);
}

TEST(DataValue, TakesAnotherScalingWithTheSameBits)
{
    const DataValue value = valueOf(fixed(true, 16, -4), 40);
    // The stored 40 stays while the number changes from 2.5 to 40 * 12 + 1 = 481. This is a new
    // reading of the bits and not a conversion.
    EXPECT_TRUE(value.rescale(fixed(true, 16, 3, 1.5, 1.0)) == valueOf(fixed(true, 16, 3, 1.5, 1.0), 40));
    EXPECT_TRUE(value.nominallyScaledValue() == valueOf(fixed(true, 16), 40));
    // Sign and word length have to match, since the bits would otherwise mean another integer or
    // not fill the word.
    EXPECT_EQ(thrownBy([&] { value.rescale(fixed(false, 16)); }), "RescalingIncompatibleType");
    EXPECT_EQ(thrownBy([&] { value.rescale(fixed(true, 17)); }), "RescalingIncompatibleType");

    const DataValue scaled = numberOf(DataType::scaledDoubleT(false, 16, -4, 1.0, 0.0), 40.0);
    EXPECT_EQ(scaled.nominallyScaledValue().toDouble(), 40.0);
    EXPECT_EQ(thrownBy([&] { scaled.rescale(DataType::doubleT()); }), "RescalingIncompatibleType");
    // Has to come after the refusal above: with this switch set to 1 the same call succeeds and
    // hands out the stored 40.0, not the scaled 2.5.
    const TsScopedValue enabled{*TSTH_FixedPointEnableSclDblReinterp, 1};
    EXPECT_EQ(scaled.rescale(DataType::doubleT()).toDouble(), 40.0);
}

// Trades zero bits of the stored integer against the exponent. The number itself, 40 / 16 = 2.5,
// is the same in the first three results.
TEST(DataValue, MovesZerosBetweenBitsAndScaling)
{
    const DataValue value = valueOf(fixed(true, 16, -4), 40);
    int shift = 0;
    // 40 has its top bit at position 5, and the highest place below the sign of 16 bits is 14. So
    // it moves up by 9, and the exponent falls from -4 to -13 to make up for it.
    EXPECT_TRUE(value.normalize(&shift) == valueOf(fixed(true, 16, -13), 40 << 9));
    EXPECT_EQ(shift, 9);
    // 40 = 5 * 2^3, so three zeros go and the exponent rises by 3. The word keeps its 16 bits
    // here; fixptShrinkWordLength also cuts it to the 4 that 5 and its sign need.
    EXPECT_TRUE(value.removeTrailingZeros() == valueOf(fixed(true, 16, -1), 5));
    EXPECT_TRUE(value.fixptShrinkWordLength() == valueOf(fixed(true, 4, -1), 5));

    const DataValue number = numberOf(DataType::doubleT(), 40.0);
    EXPECT_TRUE(number.normalize(&shift) == number);
    // shift was 9, so normalize must write the 0 even when it leaves a floating value as it is.
    EXPECT_EQ(shift, 0);
    EXPECT_TRUE(number.removeTrailingZeros() == number);
    EXPECT_TRUE(number.fixptShrinkWordLength() == number);

    // 40 is cast as a plain integer; the type's slope of 1.5 * 2^-1 plays no part in the cast.
    DataType type = fixed(true, 8, -1, 1.5, 3.0);
    EXPECT_TRUE(number.fxpQuantizeStoredInteger(type, FXP_KEEP_TRAILING_ZEROS, kNearest) ==
                valueOf(fixed(true, 8), 40));
    // type is passed in to be changed, so it is checked after each call. Keeping the zeros must
    // leave it alone, and the next call relies on that.
    EXPECT_EQ(type.fixedExponent(), -1);
    EXPECT_TRUE(number.fxpQuantizeStoredInteger(type, FXP_REMOVE_TRAILING_ZEROS, kNearest) ==
                valueOf(fixed(true, 8), 5));
    // The three zeros taken from 40 went into the type: its exponent grew from -1 to 2, while
    // slope and bias stayed.
    EXPECT_TRUE(type.equals(fixed(true, 8, 2, 1.5, 3.0)));
}

TEST(DataValue, ReadsNumbers)
{
    const Uint128 top = Uint128{1} << 127;
    const DataType sfix16 = fixed(true, 16, -4), s128 = fixed(true, 128), u128 = fixed(false, 128);
    struct Case {
        char const* text;
        // For fixed-point types the text gives the stored integer, so "0x1F" is 31 whatever the
        // exponent. For a scaled double it gives the real value: "3" is stored as 3 * 16 = 48.
        DataValue expected;
    };
    // Reading stops quietly at the first character that doesn't belong to the number: "0b102" is
    // binary 10, hence 2, and "1e5" is 1. With a decimal point the exponent counts, so "2.5e1" is
    // 25. A leading plus sign gives 0.
    for (auto const& [text, expected] : {
             Case{"0x1F", valueOf(sfix16, 31)}, // the stored integer
             Case{"-0xff", valueOf(sfix16, -255)},
             Case{"0b102", valueOf(sfix16, 2)},
             Case{"0O17", valueOf(sfix16, 15)},
             Case{"12Z", valueOf(sfix16, 12)},
             Case{"12:3", valueOf(sfix16, 12)},
             Case{"1e5", valueOf(sfix16, 1)},
             Case{"+7", valueOf(sfix16, 0)},
             Case{"2.5e1", valueOf(sfix16, 25)},
             Case{"40000", valueOf(sfix16, 32767)},
             Case{"340282366920938463463374607431768211455", valueOf(u128, ~Uint128{0})},
             Case{"340282366920938463463374607431768211457", valueOf(u128, 1)}, // the digits count modulo 2^128
             Case{"-170141183460469231731687303715884105728", valueOf(s128, top)},
             Case{"170141183460469231731687303715884105728", numberOf(DataType::doubleT(), 0x1p127)},
             Case{"-170141183460469231731687303715884105729", valueOf(s128, top)}, // saturates below, not above
             Case{"-0xC0000000000000000000000000000000", numberOf(DataType::doubleT(), -0x1.8p127)},
             Case{"-2.5", numberOf(DataType::doubleT(), -2.5)},
             Case{"-3", numberOf(DataType::halfT(), -3.0)},
             Case{"3", numberOf(DataType::scaledDoubleT(true, 16, -4, 1.0, 0.0), 48.0)},
         }) {
        const DataValue value = DataValue::fromString(expected.getDataType(), text, kNearest);
        EXPECT_TRUE(value == expected) << text << " reads " << textOf(value, true);
    }
    // Missing text is an error and doesn't read as 0.
    EXPECT_THROW(DataValue::fromString(sfix16, nullptr, kNearest), std::logic_error);
}

TEST(DataValue, WritesItselfAsText)
{
    const DataValue lowest = valueOf(fixed(true, 128, -4), Uint128{1} << 127);
    // The exponent of -4 doesn't show: the short form writes the stored integer, and for this
    // reason fromString can read it back exactly. The lowest value is the hard case, as its
    // magnitude 2^127 is more than the type's maximum.
    EXPECT_EQ(textOf(lowest), "-170141183460469231731687303715884105728");
    EXPECT_TRUE(DataValue::fromString(lowest.getDataType(), textOf(lowest).c_str(), kNearest) == lowest);
    EXPECT_EQ(textOf(valueOf(DataType::booleanT(), 1)), "1");
    EXPECT_EQ(textOf(numberOf(DataType::doubleT(), 0.1)), "0.1000000000000000055511");

    const DataValue value = valueOf(fixed(true, 40, -4), 0xABCDEF0123);
    const std::string whole = textOf(value, true);
    // The storage is written as 32-bit words in hexadecimal, lowest first, so 0xABCDEF0123 appears
    // as cdef0123 and ab.
    EXPECT_EQ(whole, "DataValue{ type={mode='fixpt' signed=true bits=40 slope=1*2^-4 bias=0} storage=cdef0123,ab,0,0}");
    EXPECT_TRUE(textOf(DataValue(), true).ends_with(" storage=0}"));
    EXPECT_EQ(value.toString(nullptr, 0, true), 16) << "the first piece is counted";
    // Tries each buffer size from 0 to one short of what the whole text and its terminator need,
    // so the cut falls once at each place, inside and between the pieces.
    for (std::size_t size = 0; size <= whole.size(); ++size) {
        char text[200];
        // The filler shows which characters were written; it must not occur in the text itself.
        std::memset(text, '#', sizeof text);
        // A result of at least the buffer's size tells the caller that the text was cut. It is not
        // promised to be the full length.
        EXPECT_GE(value.toString(text, size, true), int(size));
        // One place goes to the terminator, so size - 1 characters remain. With size 0 not even
        // the terminator may be written.
        EXPECT_EQ(std::string(text, size), size == 0 ? "" : whole.substr(0, size - 1) + '\0');
        EXPECT_EQ(text[size], '#');
    }
}

TEST(DataValue, CountsTheDigitsOfAText)
{
    // Sign, prefix and fraction don't count: 123 has 3 digits, 1F has 2 and 1010 has 4. The result
    // counts digits in the base of the text, so it is a number of bits only for binary.
    EXPECT_EQ(DataValue::bitLen("-123.45"), 3);
    EXPECT_EQ(DataValue::bitLen("-0x1F"), 2);
    EXPECT_EQ(DataValue::bitLen("0b1010"), 4);
    EXPECT_EQ(DataValue::bitLen("0"), 1);
    // A letter after decimal digits is refused here, whereas fromString stops reading "12Z" after
    // the 12.
    EXPECT_EQ(thrownBy([] { DataValue::bitLen("12a"); }), "NeedProperInput");
    EXPECT_EQ(thrownBy([] { DataValue::bitLen(nullptr); }), "NeedProperInput");
}
