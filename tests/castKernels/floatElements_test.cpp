#include "castKernels/floatElements.h"

#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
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
    alignas(16) char bytes[16] = {};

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
        return isFloating(type) ? fat.FltPt : double(loadStored(fat, type));
    }
};

/// Writes down what it hears, and throws it if it is told so.
struct Listener final : FxpIdleClient {
    Listener() : FxpIdleClient(fxpProdHardware()) {}
    void hear(char const* aEvent)
    {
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

/// Tells a NaN and the sign of zero.
bool isSame(double aFirst, double aSecond)
{
    return (std::isnan(aFirst) && std::isnan(aSecond)) ||
           (aFirst == aSecond && std::signbit(aFirst) == std::signbit(aSecond));
}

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
            const TsScopedValue half(*TSFEAT_FxpUseStrictHalf, strictHalf);
            const Element in(row.in, row.stored);
            Element out(row.out);
            Listener client;
            castFloatElement(client, out.bytes, out.type, in.bytes, in.type, row.rounding, row.overflow);
            EXPECT_TRUE(isSame(out.stored(), row.expected)) << row.name << ": " << out.stored();
            EXPECT_EQ(client.heard, row.heard) << row.name;
        }
}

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
    EXPECT_EQ(store(makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 3, 1.25, 1.0), 26.0f), 2.5);
    EXPECT_EQ(store(makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -1100), 0x1p-1070), 0x1p30); // no double holds the slope
}

TEST(FloatElements, BecomeRealWorldValuesStepByStep)
{
    const auto toHalf = [](Int128 aStored, fxpDataTypeProp const& aType) {
        return asDouble(convertStored<half_t>(aStored, aType));
    };
    EXPECT_EQ(toHalf(-5, makeFixedPoint(true, 8, 1, 1.5, 10.0)), -5.0);
    EXPECT_EQ(toHalf(2049, makeFixedPoint(true, 16, 0, 1.0, 1.0)), 2048.0); // a tie, twice
    EXPECT_EQ(toHalf(Int128(-1) << 64, makeFixedPoint(true, 128, -60)), -16.0);
    EXPECT_EQ(convertStored<float>(-5, makeFixedPoint(true, 8, 1, 1.5, 10.0)), -5.0f);
    EXPECT_EQ(convertStored<float>(16777217, makeFixedPoint(true, 32, 0, 1.0, 1.0)), 16777216.0f);
    // The lower word rounds up to a half of the upper one's last bit.
    EXPECT_EQ(convertStored<float>((Int128(16777215) << 64) + (Int128(1) << 63) - 1024, makeFixedPoint(true, 128)),
              0x1p88f);

    EXPECT_EQ(asDouble(convertDoubleToHalfValue(3.0, makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 1, 1.5, 1.0))), 10.0);
    EXPECT_EQ(asDouble(convertDoubleToHalfValue(0.1, kDoubleType)), 0x1.998p-4);
}

} // namespace
