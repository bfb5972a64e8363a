/*
 * Checks casts between elements in their containers, which is the thin form, unlike the fat values
 * of the scalar functions. Element builds and reads such containers by way of a fat value, and
 * Listener records what a cast reports to its client. Tables cover floating point to and from
 * fixed point, while random fixed-point types are compared with the fat cast that blocks use. The
 * remaining tests cover strict single and half arithmetic, results that must be written before a
 * client throws, real values stored by slope and bias, and stored integers longer than 128 bits.
 */
#include "fx1/fxp_util/scalar/elementCasts.h"

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <random>
#include <string>
#include <utility>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8), kByte = makeFixedPoint(false, 8);
constexpr fxpDataTypeProp kScaledInt8 = makeType(FXP_MODE_SCALED_DOUBLE, true, 8);

/// An element in its container, written and read as its stored number.
struct Element {
    fxpDataTypeProp type;
    // The container has room for 128 bits, so longer types need buffers of their own. Zeroing it
    // gives the bytes that a short type doesn't use a known value, which allows whole containers
    // to be compared.
    alignas(16) char bytes[16] = {};

    // The default of 99 marks an output that hasn't been written, since no row below expects it.
    explicit Element(fxpDataTypeProp const& aType, double aStored = 99.0) : type(aType)
    {
        fxpScalarOversized fat = {};
        if (isFloating(type))
            fat.FltPt = aStored;
        else
            storeBits(fat, type, Uint128(Int128(aStored)));
        fhpReformatFat2Thin(bytes, &fat, &type);
    }
    double stored() const
    {
        fxpScalarOversized fat;
        fhpReformatThin2Fat(&fat, &type, bytes);
        // Integers come back as doubles, so stored numbers of more than 53 significant bits may be
        // rounded here.
        return isFloating(type) ? fat.FltPt : double(loadStored(fat, type));
    }
};

/// Records the events that it receives, and throws each one if `throws` is set.
struct Listener final : FxpIdleClient {
    Listener() : FxpIdleClient(fxpProdHardware()) {}
    void hear(char const* aEvent)
    {
        // The event is recorded before the throw, so it can still be read afterwards. Several
        // events are joined without a separator.
        heard += aEvent;
        if (throws) throw std::string(aEvent);
    }
    void handleOverflowWrap() override { hear("wrap"); }
    void handleSaturationToMin() override { hear("min"); }
    void handleSaturationToMax() override { hear("max"); }
    void handleScaledDoublePotentialOverflow() override { hear("beyond"); }
    Listener* clone() const override { return new Listener(*this); }

    std::string heard;
    bool throws = false;
};

/// Like ==, but NaNs are equal and zeros of different signs are not.
bool isSame(double aFirst, double aSecond)
{
    return (std::isnan(aFirst) && std::isnan(aSecond)) ||
           (aFirst == aSecond && std::signbit(aFirst) == std::signbit(aSecond));
}

// Both numbers are stored numbers, in units of their own type's slope, and not real values. An
// empty `heard` means that the cast must report nothing.
struct Case {
    char const* name;
    fxpDataTypeProp in;
    double stored;
    fxpDataTypeProp out;
    fxpModeRounding rounding;
    fxpModeOverflow overflow;
    double expected;
    char const* heard;
};

// Some rows have intermediate values that leave the format. For 538 into exponent -7 with bias
// 500, 538 * 128 = 68864 is beyond the largest half, 65504, but (538 - 500) * 128 = 4864 is right.
// A stored zero with slope 2^130 must give 0, although that slope would be infinite as a single. A
// scaled double keeps 127.3 and reports that it is beyond its 8-bit word, while a double that
// becomes infinite as a half reports nothing.
TEST(FloatElements, CastsInBothDirections)
{
    constexpr auto kNear = FXP_ROUND_NEAR, kSimplest = FXP_ROUND_SIMPLEST, kCeil = FXP_ROUND_CEIL;
    constexpr auto kWrap = FXP_OVERFLOW_WRAP, kSaturate = FXP_OVERFLOW_SATURATE;
    const fxpDataTypeProp scaled = makeFixedPoint(true, 8, 1, 1.5, 10.0); // 3 * stored + 10
    for (Case const& row : {
             Case{"nearest", kDoubleType, 2.5, kInt8, kNear, kWrap, 3, ""},
             {"simplest is towards zero", kDoubleType, -2.75, kInt8, kSimplest, kWrap, -2, ""},
             {"smallest double", kDoubleType, 0x1p-1074, kInt8, kCeil, kWrap, 1, ""},
             {"wraps", kSingleType, 130.0, kInt8, kNear, kWrap, -126, "wrap"},
             {"saturates", kHalfType, -1.0, kByte, kNear, kSaturate, 0, "min"},
             {"infinity wraps", kHalfType, kInfinity, kInt8, kNear, kWrap, 0, "wrap"},
             {"infinity saturates", kSingleType, kInfinity, kByte, kNear, kSaturate, 255, "max"},
             {"minus infinity saturates", kDoubleType, -kInfinity, kInt8, kNear, kSaturate, -128, "min"},
             {"NaN", kDoubleType, kNaN, makeFixedPoint(true, 100), kNear, kSaturate, 0, ""},
             {"NaN is true", kHalfType, kNaN, kBooleanType, kNear, kSaturate, 1, ""},
             {"minus zero is false", kSingleType, -0.0, kBooleanType, kNear, kSaturate, 0, ""},
             {"scaling", kDoubleType, 25.0, scaled, kNear, kWrap, 5, ""},
             {"scaling back", scaled, -5, kSingleType, kNear, kWrap, -5.0, ""},
             {"boolean", kBooleanType, 1, kHalfType, kNear, kWrap, 1.0, ""},
             {"-2^64 in two words", makeFixedPoint(true, 128, -3), -0x1p64, kSingleType, kNear, kWrap, -0x1p61, ""},
             {"zero with a huge slope", makeFixedPoint(false, 8, 130), 0, kSingleType, kNear, kWrap, 0, ""},
             {"stored beyond a half", kHalfType, -1.5, makeFixedPoint(true, 32, -16), kNear, kSaturate, -98304, ""},
             {"bias undoes an overflow", kHalfType, 538, makeFixedPoint(true, 16, -7, 1, 500), kNear, kWrap, 4864, ""},
             {"beyond half", kDoubleType, -1e6, kHalfType, kNear, kSaturate, -kInfinity, ""},
             {"minus zero", kDoubleType, -0.0, kHalfType, kNear, kWrap, -0.0, ""},

             {"into scaled double", kDoubleType, 12.3, kScaledInt8, kNear, kSaturate, 12.3, ""},
             {"its largest", kDoubleType, 127.0, kScaledInt8, kNear, kSaturate, 127.0, ""},
             {"beyond its word", kDoubleType, 127.3, kScaledInt8, kNear, kSaturate, 127.3, "beyond"},
             {"infinite", kSingleType, -kInfinity, kScaledInt8, kNear, kWrap, -kInfinity, "beyond"},
             {"no number", kHalfType, kNaN, kScaledInt8, kNear, kWrap, kNaN, ""},
             {"minus zero stays", kDoubleType, -0.0, kScaledInt8, kNear, kWrap, -0.0, ""},
             {"from scaled double", makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 2), 1.5, kInt8, kNear, kWrap, 6, ""},
         })
        for (const int strictHalf : {0, 1}) {
            // The expected numbers hold with and without strict half arithmetic.
            const TsScopedValue half(*TSFEAT_FxpUseStrictHalf, strictHalf);
            const Element in(row.in, row.stored);
            Element out(row.out);
            Listener client;
            castFloatElement(client, out.bytes, out.type, in.bytes, in.type, row.rounding, row.overflow);
            EXPECT_TRUE(isSame(out.stored(), row.expected)) << row.name << ": " << out.stored();
            EXPECT_EQ(client.heard, row.heard) << row.name;
        }
}

TEST(FixedPointElements, AreCastAsBlocksCastThem)
{
    constexpr int kLengths[] = {8, 16, 24, 31, 32, 33, 48, 63, 64, 65, 100, 128};
    constexpr double kSlopes[] = {1.0, 1.25, 1.28, 1.6}, kBiases[] = {0.0, -40.0, 100.0, -273.15, 0x1p31};
    // The fixed seed makes a failing round reproducible.
    std::mt19937_64 random(27);
    const auto pick = [&](auto const& aChoices) { return aChoices[random() % std::size(aChoices)]; };
    const auto anyType = [&] {
        // The exponents run from -12 to 7.
        const int length = pick(kLengths), exponent = int(random() % 20) - 12;
        const double slope = pick(kSlopes), bias = pick(kBiases);
        return makeFixedPoint(random() % 2 == 0, length, exponent, slope, bias);
    };
    for (fxpProdHardware const& hardware : {micro32(), micro64(), fxpProdHardware::getASICTypeHardware()}) {
        CastBlock block(hardware);
        for (int round = 0; round < 1000; ++round) {
            const fxpDataTypeProp in = anyType(), out = anyType();
            // As 7 and 2 have no common factor, any 14 successive rounds go through all pairs of
            // rounding and overflow modes.
            const auto rounding = fxpModeRounding(round % 7);
            const auto overflow = fxpModeOverflow(round % 2);
            const Int128 bits = Int128(random()) << 64 | random();
            // The first shift leaves as many bits as the type has, and the second drops a random
            // number of them to get small numbers as well as large ones. For 8 bits these are a
            // shift by 120 and one by 0 to 7. Both keep the sign.
            fxpScalarOversized value = fat(in, bits >> (128 - in.wordLength) >> random() % in.wordLength);
            Element element(in), expected(out), result(out);
            // The element must take its bytes before the next line, which replaces the value by
            // its cast.
            fhpReformatFat2Thin(element.bytes, &value, &in);
            fhpFsoConvertFat2Fat(&block, &value, &out, value, &in, int(rounding), int(overflow));
            fhpReformatFat2Thin(expected.bytes, &value, &out);

            TargetClient client(hardware);
            ElementCast(client, out, in, rounding, overflow).apply(result.bytes, element.bytes);
            // All 16 bytes are compared. Both outputs started from the same bytes, so a cast that
            // writes past its element's container is noticed too.
            ASSERT_EQ(std::memcmp(result.bytes, expected.bytes, sizeof result.bytes), 0)
                << textOf(in) << " into " << textOf(out) << ", round " << round;
            // The size is compared with a truth value, so a cast that overflows must send exactly
            // one event and any other none.
            ASSERT_EQ(client.events.size(), block.heard() != std::pair(0U, 0U));
        }
    }
}

// The value is 2^62 * 2^-160 = 2^-98, which a single holds. The slope alone is below the smallest
// single, 2^-149, so rounding it to single before multiplying would give 0.
TEST(FloatElements, KeepUnderStrictSingleWhatASingleHolds)
{
    const TsScopedValue strict(*TSFEAT_StrictSingleMath, 1);
    const Element in(makeFixedPoint(true, 64, -160), 0x1p62);
    Element out(kSingleType);
    castFloatElement(getNullClient(), out.bytes, out.type, in.bytes, in.type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    EXPECT_EQ(out.stored(), 0x1p-98);
}

TEST(FloatElements, RoundEach64BitsUnderStrictSingle)
{
    // The low word rounds up to 2^63, which makes the sum a tie. The nearest single is the one below 2^88.
    const TsScopedValue strict(*TSFEAT_StrictSingleMath, 1);
    // The number is 2^24 - 1 in the high word and 1024 less than half of a high unit in the low
    // word. Exactly rounded it would go down to (2^24 - 1) * 2^64. Singles near 2^63 are far more
    // than 1024 apart, so the low word becomes 2^63, and the tie then goes to the even neighbour,
    // 2^88.
    const Int128 stored = (Int128(16777215) << 64) + (Int128(1) << 63) - 1024;
    for (const int length : {128, 200}) {
        const fxpDataTypeProp type = makeFixedPoint(true, length);
        char in[32];
        float out = 0;
        mpr::writeStoredInteger(in, type, stored);
        castFloatElement(getNullClient(), &out, kSingleType, in, type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        EXPECT_EQ(out, 0x1p88F) << length;
    }
}

// An exception from the client must not lose the result. The signed byte holds the saturated 127
// and the scaled double the full 300 when the exception arrives.
TEST(FloatElements, AreWrittenBeforeTheClientThrows)
{
    Listener client;
    client.throws = true;
    const Element in(kDoubleType, 300.0);
    for (auto const& [type, expected] : {std::pair(kInt8, 127.0), std::pair(kScaledInt8, 300.0)}) {
        Element out(type);
        EXPECT_THROW(
            castFloatElement(client, out.bytes, type, in.bytes, in.type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE),
            std::string);
        EXPECT_EQ(out.stored(), expected);
    }
}

// The real value is divided by the slope in the value's own format, and rounding down reveals the
// slightest shortfall. As singles, 3.3 / 1.1 is 3, but the same single taken as a double is just
// below 3.3 and gives 2. As halves, 2.2 and 1.1 become 2.19921875 and 1.099609375, whose quotient
// is exactly 2.
TEST(FloatElements, TakeRealWorldValues)
{
    const auto store = [](fxpDataTypeProp const& aType, auto aValue) {
        Element out(aType);
        storeCalcValue(getNullClient(), out.bytes, aType, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, aValue);
        return out.stored();
    };
    // The quotient of the rounded numbers is whole in their own format, and in double it isn't.
    const fxpDataTypeProp sloped = makeFixedPoint(true, 16, 0, 1.1);
    EXPECT_EQ(store(sloped, 3.3f), 3.0);
    EXPECT_EQ(store(sloped, double(3.3f)), 2.0);
    EXPECT_EQ(store(sloped, toCalc<half_t>(2.2)), 2.0);
    EXPECT_EQ(store(sloped, asDouble(toCalc<half_t>(2.2))), 1.0);
    // The slope is 1.25 * 8 = 10 and the bias 1, so 26 is stored as 25 / 10 = 2.5, which a scaled
    // double keeps without rounding.
    EXPECT_EQ(store(makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 3, 1.25, 1.0), 26.0f), 2.5);
    EXPECT_EQ(store(makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -1100), 0x1p-1070), 0x1p30); // no double holds the slope
}

// Each row is cast from floating point to fixed point and back, and must return to the same value
// without a report. With slope 1.5 * 2^-160 and bias 8, the value 2 is stored as -6 / 1.5 * 2^160
// = -2^162. In other rows the stored integer or the slope is beyond what the floating type holds,
// although the value itself fits.
TEST(FloatElements, ReachWordsAbove128Bits)
{
    struct LongCase {
        char const* name;
        fxpDataTypeProp fixed, floating;
        Integer stored;
        double value;
    };
    const Integer one = 1;
    for (LongCase const& row : {
             LongCase{"top bit of u129", makeFixedPoint(false, 129, -128), kDoubleType, Integer(3) << 127, 1.5},
             {"slope and bias", makeFixedPoint(true, 200, -160, 1.5, 8.0), kDoubleType, -(one << 162), 2.0},
             {"a small stored integer", makeFixedPoint(true, 200, -2), kHalfType, -11, -2.75},
             {"stored beyond a half", makeFixedPoint(true, 140, -130), kHalfType, Integer(-3) << 129, -1.5},
             {"stored beyond a single", makeFixedPoint(true, 200, -10), kSingleType, one << 137, 0x1p127},
             {"slope below a single", makeFixedPoint(true, 200, -190), kSingleType, one << 100, 0x1p-90},
             {"slope above a single", makeFixedPoint(true, 200, -190), kSingleType, one << 190, 1.0},
             {"stored beyond a double", makeFixedPoint(true, 2000, -1990), kDoubleType, Integer(-5) << 1990, -5.0},
         })
        for (const int strict : {0, 1}) {
            const TsScopedValue half(*TSFEAT_FxpUseStrictHalf, strict);
            const TsScopedValue single(*TSFEAT_StrictSingleMath, strict);
            Listener client;
            // The longest type here has 2000 bits, or 250 bytes.
            char fixed[256];
            Element floating(row.floating, row.value), back(row.floating);
            ElementCast(client, row.fixed, row.floating, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE)
                .apply(fixed, floating.bytes);
            EXPECT_TRUE(mpr::storedInteger({fixed, row.fixed}) == row.stored) << row.name << ", strict " << strict;
            ElementCast(client, row.floating, row.fixed, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE)
                .apply(back.bytes, fixed);
            EXPECT_EQ(back.stored(), row.value) << row.name << ", strict " << strict;
            EXPECT_EQ(client.heard, "") << row.name;
        }

    const fxpDataTypeProp type = makeFixedPoint(false, 130);
    Listener client;
    const auto store = [&](double aValue, fxpModeOverflow aOverflow) {
        char bytes[24];
        storeCalcValue(client, bytes, type, FXP_ROUND_SIMPLEST, aOverflow, aValue);
        return mpr::storedInteger({bytes, type});
    };
    // 2^130 is one more than the largest value, so it saturates. -2.75 is first rounded towards
    // zero to -2 and then wraps to 2^130 - 2. NaN is stored as 0 and reports nothing, which leaves
    // just two events in the client's record.
    EXPECT_TRUE(store(0x1p130, FXP_OVERFLOW_SATURATE) == (one << 130) - 1);
    EXPECT_TRUE(store(-2.75, FXP_OVERFLOW_WRAP) == (one << 130) - 2);
    EXPECT_TRUE(store(kNaN, FXP_OVERFLOW_WRAP) == 0);
    EXPECT_EQ(client.heard, "maxwrap");
}

} // namespace
