/*
 * Checks casts of stored integers between fixed-point types, whose real-world value is stored *
 * slope + bias. A cast takes one step, or two through an intermediate type, and reports overflows
 * and the constants it uses to a client that logs them. The tests compare results and logs with
 * fixed rows, with real-world values within a tolerance, and with castInSteps, which does the same
 * steps on exact integers. Each comparison of logs starts from clients with equal state, since the
 * logs grow with every cast.
 */
#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/targetClient.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/dataTypeUtil/castIntermediateType.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <optional>
#include <random>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace {

struct Case {
    char const* name;
    fxpDataTypeProp in, out;
    int stored;
    fxpModeOverflow overflow;
    int expected;
    // The expected log of overflows: "+" for a saturation to the maximum, "-" for one to the
    // minimum and "w" for a wrap. Two steps that both overflow still leave one character.
    char const* events;
    std::size_t constants;
};

const fxpDataTypeProp kByte = makeFixedPoint(true, 8);
const fxpDataTypeProp kFarUp = makeFixedPoint(true, 32, 0, 1.0, 0x1p31);

// In the row "one step", 40 * 2^-4 is 2.5, which rounds to 3. The net slope is a power of two and
// there is no bias, so no constant is reported.
const Case kCases[] = {
    {"the same type stays as it is", kByte, kByte, -100, FXP_OVERFLOW_SATURATE, -100, "", 0},
    {"a boolean is no bit", kBooleanType, makeFixedPoint(true, 1), 1, FXP_OVERFLOW_SATURATE, 0, "+", 0},
    {"-0.75 in one signed bit", makeFixedPoint(true, 1, -1, 1.5), kByte, -1, FXP_OVERFLOW_SATURATE, -1, "", 1},
    {"one step", makeFixedPoint(true, 16, -4), kByte, 40, FXP_OVERFLOW_SATURATE, 3, "", 0},
    // Quarters and a bias of 0.75: rounded once, 1.5 + 0.75 is 2. The bias alone would have become 1.
    {"the type between keeps the fraction", makeFixedPoint(true, 8, -2, 1.0, 0.75), kByte, 6, FXP_OVERFLOW_SATURATE, 2,
     "", 1},
    // 2^31 + 5 overflows the 32 bits between the steps, and the result the 8 bits of the output.
    {"one report of a wrap", kFarUp, kByte, 5, FXP_OVERFLOW_WRAP, 5, "w", 1},
    {"one report of a saturation", kFarUp, kByte, 5, FXP_OVERFLOW_SATURATE, 127, "+", 1},
    // Both terms lie thousands of bits above the output's unit.
    {"11 - 1, far above the range", u(16, 0, 1, -1), s(16, -5100), 11, FXP_OVERFLOW_SATURATE, 32767, "+", 1},
    {"1 - 1, in far smaller units", u(16, 0, 1, -1), s(16, -5100), 1, FXP_OVERFLOW_SATURATE, 0, "", 1},
    {"0 - 1, far below the range", u(16, 0, 1, -1), s(16, -9000), 0, FXP_OVERFLOW_SATURATE, -32768, "-", 1},
    {"-11 + 1, far below the range", s(16, 0, 1, 1), s(16, -9000), -11, FXP_OVERFLOW_SATURATE, -32768, "-", 1},
    {"2^7000 - 1e300", u(16, 7000, 1, -1e300), s(16), 1, FXP_OVERFLOW_SATURATE, 32767, "+", 1},
};

/// Casts one stored integer in place, through the containers of both types.
Integer castElement(VarnexClientInterface& aClient, fxpDataTypeProp const& aOut, Integer const& aStored,
                    fxpDataTypeProp const& aIn, fxpModeOverflow aOverflow)
{
    char element[32];
    mpr::writeStoredInteger(element, aIn, aStored);
    // The output type and the output buffer come before those of the input. Both buffers are the
    // same, so the cast must have read the element before it writes the result.
    FixedPointCast(aClient, aOut, aIn, FXP_ROUND_NEAR, aOverflow).apply(element, element);
    return mpr::storedInteger({element, aOut});
}

TEST(FixedPointCast, TakesOneStepOrTwo)
{
    for (Case const& row : kCases) {
        SCOPED_TRACE(row.name);
        TargetClient client(micro32());
        EXPECT_EQ(int(castElement(client, row.out, row.stored, row.in, row.overflow).asShort()), row.expected);
        EXPECT_EQ(client.events, row.events);
        EXPECT_EQ(client.constants.size(), row.constants);
    }
}

/// Returns the stored integer nearest to a real-world value, if the type holds it.
std::optional<std::int64_t> storedOf(double aValue, fxpDataTypeProp const& aType)
{
    // Inverts value = stored * slope + bias. For 20 in u(8, -1, 1.0, -40.0), that is (20 + 40) /
    // 0.5 = 120.
    const double stored = std::round((aValue - aType.bias) / totalSlope(aType));
    // The range is half open: [-span / 2, span / 2) if signed, [0, span) if not. In the same 8-bit
    // type, 300 would need 680, beyond 255, and gives no result.
    const double span = std::ldexp(1.0, aType.wordLength), min = isSigned(aType) ? -span / 2 : 0.0;
    return stored >= min && stored < min + span ? std::optional(std::int64_t(stored)) : std::nullopt;
}

TEST(FixedPointCast, KeepsTheRealWorldValueBetweenSensorTypes)
{
    const fxpDataTypeProp kTypes[] = {sensorType(false, 16, 0.01, -273.15),
                                      sensorType(true, 16, 0.1, -40.0),
                                      u(8, -1, 1.0, -40.0),
                                      s(32, 0, 1.0, 1000.0),
                                      u(32),
                                      u(32, 0, 1.0, -0x1p31),
                                      s(32, -24),
                                      s(16, -6),
                                      s(32, -8, 1.0, 100.0)};
    for (fxpDataTypeProp const& in : kTypes)
        for (fxpDataTypeProp const& out : kTypes)
            for (const double value : {0.0, 20.0, 60.0, 300.0}) {
                const auto stored = storedOf(value, in);
                // Both types must hold the value, or the cast would rightly saturate and the check
                // for an empty log would fail.
                if (!stored || !storedOf(value, out)) continue;
                SCOPED_TRACE(std::to_string(value) + " in " + textOf(in) + " into " + textOf(out));

                TargetClient client(micro32());
                const Integer result = castElement(client, out, *stored, in, FXP_OVERFLOW_SATURATE);
                // The cast rounds the net slope to the length of the input.
                const double slopeError = std::fabs(value - in.bias) * std::ldexp(1.0, -in.wordLength);
                // The tolerance adds up half an input step, lost when storedOf rounded the value,
                // one output step, of which rounding to nearest uses at most half, and the error
                // of the net slope. That last part grows with the distance from the input's bias:
                // for 60 in the 8-bit type with bias -40, it is 100 / 256, about 0.39.
                EXPECT_NEAR(mpr::toDouble(result, 0) * totalSlope(out) + out.bias, value,
                            totalSlope(in) / 2 + totalSlope(out) + slopeError);
                EXPECT_EQ(client.events, "");
            }
}

/// The cast of one value step by step, never in machine integers. Of its overflows only the last one is reported.
Integer castInSteps(TargetClient& aClient, fxpDataTypeProp const& aOut, Integer aValue, fxpDataTypeProp const& aIn,
                    fxpOperationChoices const& aChoices)
{
    fxpDataTypeProp between;
    fxpOperationChoices first, last;
    VARNEX::selectCastIntermediateDataType(aClient, &between, &first, &last, &aOut, &aIn, &aChoices);
    // Sets the earlier events aside, so that the log holds just those of this value when its last
    // character is picked below.
    const std::string before = std::exchange(aClient.events, "");
    // If the intermediate type equals the input's, there is no first step, and the last step reads
    // the input directly as `between`.
    if (!sameType(between, aIn)) {
        // The intermediate type of so long a word sets no limit.
        if (hasLongWord(aIn))
            between = makeFixedPoint(true, 1000, between.fixedExponent, aOut.slopeAdjustmentFactor, aOut.bias);
        castStoredViaNetSlope(aClient, aValue, between, aValue, aIn, first.rounding, first.overflow);
    }
    castStoredViaNetSlope(aClient, aValue, aOut, aValue, between, last.rounding, last.overflow);
    // Keeps one character at most: "++" adds a single "+". If just the first step overflowed, its
    // event is the last one and is kept.
    aClient.events = before + (aClient.events.empty() ? "" : aClient.events.substr(aClient.events.size() - 1));
    return aValue;
}

TEST(FixedPointCast, TreatsEachElementAsACastOfItsOwn)
{
    constexpr int kLengths[] = {1, 8, 16, 31, 32, 33, 48, 62, 63, 64, 65, 94, 95, 125, 126, 127, 128, 129, 200};
    // Repeated entries act as weights: half of the picks give slope 1 and half give bias 0, so
    // that casts without a constant come up often too.
    constexpr double kSlopes[] = {1.0, 1.0, 1.5, 1.1}, kBiases[] = {0.0, 0.0, 0.0, 2.75, -100.0, 0x1p126};
    std::mt19937_64 random(15);
    const auto pick = [&](auto const& aChoices) { return aChoices[random() % std::size(aChoices)]; };
    const auto anyType = [&] {
        // Each number is drawn in a declaration of its own because the order in which function
        // arguments are evaluated is unspecified. With the fixed seed, this makes every run test
        // the same types.
        const int length = pick(kLengths), exponent = int(random() % 9) - 4;
        const double slope = pick(kSlopes), bias = pick(kBiases);
        return makeFixedPoint(random() % 2 == 0, length, exponent, slope, bias);
    };
    for (int round = 0; round < 3000; ++round) {
        const fxpDataTypeProp in = anyType(), out = round % 50 == 0 ? in : anyType();
        // The 7 rounding modes, the 2 overflow modes and the 3 client settings have cycle lengths
        // without a common factor, so all 42 combinations come up in every 42 rounds.
        const auto rounding = fxpModeRounding(round % 7);
        const auto overflow = fxpModeOverflow(round % 2);
        SCOPED_TRACE(textOf(in) + " into " + textOf(out) + ", round " + std::to_string(round));
        // `single` is copied before anything is logged. From here on `client` logs the cast under
        // test and `single` the reference.
        TargetClient client(micro64(), round % 3), single = client;
        const FixedPointCast cast(client, out, in, rounding, overflow);
        // Building the cast must not report anything; reports belong to the elements that are
        // cast.
        ASSERT_TRUE(client.events.empty() && client.constants.empty());

        const Integer min = mpr::minStored<Integer>(in), max = mpr::maxStored<Integer>(in);
        // The shift stays below the word length, so it gives positive values of varied magnitude
        // wherever the maximum isn't 0. For unsigned types, min and min / 5 are both 0.
        for (Integer const& stored : {min, max, max / 3, min / 5, max >> (random() % in.wordLength)}) {
            char element[32], expectedElement[32];
            mpr::writeStoredInteger(element, in, stored);
            cast.apply(element, element);
            const Integer expected = castInSteps(single, out, stored, in, {rounding, overflow, 2});
            mpr::writeStoredInteger(expectedElement, out, expected);
            // Compares the whole container of the output type, so the bits above the word length
            // count too, such as bits 33 to 63 of a 33-bit type kept in 64 bits.
            ASSERT_EQ(std::memcmp(element, expectedElement, fxpDataTypeProp_GetSize(&out)), 0);
        }
        ASSERT_EQ(client.events, single.events);
        ASSERT_EQ(client.constants, single.constants);
    }
}

/// Reads as many chunks of a constant as the type passed with it has, and throws at a saturation.
struct ChunkReader final : FxpIdleClient {
    ChunkReader() : FxpIdleClient(micro64()) {}
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
    {
        return FxpUseDivisionForNetSlopeComputation(2);
    }
    void reportNetScalingDiagnostic(unsigned long const* aChunks, fxpDataTypeProp const& aType, double,
                                    bool) const override
    {
        // The length is rounded up to whole chunks of 64 bits: 140 bits take (140 + 63) / 64 = 3
        // chunks.
        constants.push_back(Integer::ofChunks({aChunks, std::size_t(aType.wordLength + 63) / 64}, isSigned(aType)));
    }
    void handleSaturationToMax() override { throw std::range_error("saturated"); }
    ChunkReader* clone() const override { return new ChunkReader(*this); }

    // Mutable because the client is told of constants through a const method.
    mutable std::vector<Integer> constants;
};

TEST(FixedPointCast, HandsWholeConstantsOfLongWordsToTheClient)
{
    ChunkReader client;
    Integer result =
        castElement(client, makeFixedPoint(true, 150), 1000, makeFixedPoint(true, 140, 0, 1.5), FXP_OVERFLOW_SATURATE);
    EXPECT_TRUE(result == 1500);
    ASSERT_EQ(client.constants.size(), 1u);
    // The slope 1.5 is 3 * 2^-1, so in any longer word it is 3 followed by zero bits. Removing
    // these makes the check independent of the constant's scaling.
    EXPECT_TRUE(client.constants[0] >> client.constants[0].trailingZeros() == 3);

    // The slope is 1, so the constant is the bias, -2^280. It spans several chunks, and the result
    // 7 - 2^280 is right only if none of them is lost.
    castStoredViaNetSlope(client, result, makeFixedPoint(true, 300), 7, makeFixedPoint(true, 8, 0, 1.0, -0x1p280),
                          FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    EXPECT_TRUE(client.constants.back() == Integer(-1) << 280);
    EXPECT_TRUE(result == client.constants.back() + 7);

    // 11 - 1 = 10 in units of 2^-6050 is 10 * 2^6050, which fits into the 6100 bits.
    castStoredViaNetSlope(client, result, makeFixedPoint(true, 6100, -6050), 11, makeFixedPoint(false, 16, 0, 1.0, -1),
                          FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    EXPECT_TRUE(result == Integer(10) << 6050);
}

TEST(FixedPointCast, StoresBeforeTheClientThrows)
{
    // A shift, a fraction (5/3, rounded as the target divides) and a constant.
    for (auto const& [slope, rounding] :
         {std::pair(1.5, FXP_ROUND_ZERO), std::pair(1.25, FXP_ROUND_ZERO), std::pair(1.25, FXP_ROUND_NEAR)}) {
        ChunkReader client;
        const FixedPointCast cast(client, makeFixedPoint(true, 8, 0, 1.5), makeFixedPoint(true, 8, 1, slope), rounding,
                                  FXP_OVERFLOW_SATURATE);
        std::int8_t element = 100;
        // The exact results are 100 * 2 = 200 and 100 * 5/3 = 166.7, both above 127. As input and
        // output share one byte, it would still be 100 if the client were called before the result
        // was stored.
        EXPECT_THROW(cast.apply(&element, &element), std::range_error);
        EXPECT_EQ(element, 127) << slope << ", rounding " << rounding;
    }
}

} // namespace
