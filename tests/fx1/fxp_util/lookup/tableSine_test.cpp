#include <ktvarnex/fx1/fxp_util/lookup/tableSine.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/lookup/interpolationCall.h"
#include "fx1/fxp_util/lookup/randomTables.h"

#include <ktvarnex/fx1/fxp_util/typeTable/typeRegistration.h>

#include <gtest/gtest.h>

using namespace lookupTest;

namespace {

constexpr double kUntouched = InterpolationCall::kUntouched;

/// The table is the straight line from 0 to 64, so the results show the mirrored angles exactly.
struct SineCall {
    /// Calls `aOperation` with the outputs in their place among the arguments.
    template <class Operation, class... Output>
    void call(Operation* aOperation, Values const& aAngles, std::size_t aCount, int aMode, Output&... aOutputs)
    {
        const Values zeros(aCount);
        TestInputs inputs;
        ValueArray& indices = inputs.indices.emplace_back(u(32), zeros, 0, 1).values;
        ValueArray& fractions = inputs.fractions.emplace_back(kDoubleType, zeros, 0, 1).values;
        for (auto& work : inputs.work) work.resize(1);
        inputs.block = block;
        ValueArray in(inType, aAngles), points(angleType, {0, 0.125, 0.25}), table(outType, {0, 32, 64});
        ValueArray angles(angleType, zeros);
        if (isScattered) in.scatter();
        if (angleSize != 0) angles.fTag.elementSize = points.fTag.elementSize = angleSize;
        int id = isDoubleMode(angleType) ? 0 : 1;
        if (isFixedPoint(angleType)) fxpDataTypeRegister(block, &id, &angleType);
        aOperation(block, nullptr, aOutputs.data()..., &indices.fTag, in.data(), &in.fTag, nullptr, block,
                   static_cast<char*>(indices.data()), indices.fTag, static_cast<char*>(fractions.data()),
                   fractions.fTag, points.data(), points.fTag, &angles.fTag, inputs.choices, isEven, nullptr,
                   table.data(), hasKnownType ? id : 999, 2, aMode, inputs, table.fTag,
                   std::get<0>(std::tie(aOutputs...)).fTag, indices.fTag, fractions.fTag, false);
    }
    Values run(TableSine* aOperation, Values const& aAngles, std::size_t aCount, int aMode = 0)
    {
        const bool isComplex = aMode == kWritesComplexPart || aOperation == fxpLUTcExp;
        ValueArray out(outType, Values(aCount << isComplex, kUntouched), isComplex);
        call(aOperation, aAngles, aCount, aMode, out);
        return out.values();
    }

    fxpBlockProperties* block;
    fxpDataTypeProp inType = kDoubleType, angleType = kDoubleType, outType = kDoubleType;
    bool isEven = false, isScattered = false, hasKnownType = true;
    unsigned int angleSize = 0; ///< if not 0, the element size of the angles and the breakpoints
};

/// The wave that such a table makes of the sine.
double triangle(double aTurns) { return 256 * (std::fabs(std::remainder(aTurns + 0.25, 1.0)) - 0.25); }

TEST(TableSine, TakesAnglesModuloOneTurnInEveryType)
{
    const fxpDataTypeProp inTypes[] = {kDoubleType, kSingleType, s(16, -8), s(64, -40), s(12, -8, 1, 3)};
    const fxpDataTypeProp angleTypes[] = {kDoubleType, kSingleType, u(16, -16), s(16, -16),  s(32, -20),
                                          u(8, -9),    u(8, -4),    u(64, -64), s(128, -127)};
    Values angles;
    for (int step = -150; step <= 150; ++step) angles.push_back(step / 64.0);
    for (fxpDataTypeProp const& inType : inTypes) {
        for (fxpDataTypeProp const& angleType : angleTypes) {
            Values sines, cosines;
            for (const double angle : angles) {
                const int exponent = isFloating(angleType) ? -6 : angleType.fixedExponent;
                const double held = std::ldexp(std::floor(std::ldexp(angle, -exponent)), exponent);
                sines.push_back(triangle(held));
                cosines.push_back(triangle(held + 0.25));
            }
            CastBlock block;
            SineCall call = {&block, inType, angleType};
            EXPECT_EQ(call.run(fxpLUTSin, angles, angles.size()), sines) << textOf(inType) << ", " << textOf(angleType);
            call.isEven = call.isScattered = true;
            call.outType = s(8);
            EXPECT_EQ(call.run(fxpLUTCos, angles, angles.size()), cosines)
                << textOf(inType) << ", " << textOf(angleType);
            EXPECT_EQ(block.heard(), std::pair(0U, 0U)) << textOf(inType) << ", " << textOf(angleType);
        }
    }
}

TEST(TableSine, FollowsTheWaveOverTheWholeRangeOfDecimalSlopes)
{
    constexpr double kTolerance = 0.01; // the coarser angle type has steps of 0.004
    for (const double slope : {0.01, 0.05, 1.0 / 360, 5.0 / 1023})
        for (const double bias : {0.0, -40.0, 100.0, -273.15})
            for (const bool isSigned : {false, true}) {
                Values angles;
                for (int step = 0; step < 1 << 16; step += 7)
                    angles.push_back((step - (isSigned ? 1 << 15 : 0)) * slope + bias);
                for (fxpDataTypeProp const& angleType : {u(16, -16), s(32, -30)}) {
                    CastBlock block;
                    SineCall call = {&block, sensorType(isSigned, 16, slope, bias), angleType};
                    const Values sines = call.run(fxpLUTSin, angles, angles.size());
                    const Values cosines = call.run(fxpLUTCos, angles, angles.size());
                    std::size_t wrong = 0;
                    for (std::size_t index = 0; index < angles.size(); ++index)
                        wrong += std::fabs(sines[index] - triangle(angles[index])) > kTolerance ||
                                 std::fabs(cosines[index] - triangle(angles[index] + 0.25)) > kTolerance;
                    EXPECT_EQ(wrong, 0U) << textOf(call.inType) << ", " << textOf(angleType);
                    EXPECT_EQ(block.heard(), std::pair(0U, 0U)) << textOf(call.inType) << ", " << textOf(angleType);
                }
            }

    // The angle is a little less than a turn, and the rounded slope brings it beyond the turn.
    CastBlock block;
    const Values turn = {187 * (1.0 / 187)};
    EXPECT_NEAR((SineCall{&block, sensorType(false, 16, 1.0 / 187), u(32, -32)}.run(fxpLUTSin, turn, 1)[0]), 0, 0.01);
}

TEST(TableSine, ReducesAnAngleThatTheInputTypeCannotHoldAfterwards)
{
    CastBlock block;
    SineCall call = {&block, u(8, -4, 1, 10.03125), u(16, -16)};
    EXPECT_EQ(call.run(fxpLUTSin, {10.03125, 12.78125}, 2), (Values{8, -56}));
    call = {&block, kDoubleType, u(16, -16)};
    EXPECT_EQ(call.run(fxpLUTSin, {-1e-30, 1e300}, 2), (Values{-1.0 / 256, 0}));
}

TEST(TableSine, MirrorsInAnAngleTypeWithSlopeAndBias)
{
    CastBlock block;
    const Values angles = {0.0625, 0.4375, -0.1875, 2.5625};
    const Values results = SineCall{&block, kDoubleType, u(24, -22, 1.5, -0.375)}.run(fxpLUTSin, angles, 4);
    for (std::size_t index = 0; index < angles.size(); ++index)
        EXPECT_NEAR(results[index], triangle(angles[index]), 1e-3) << angles[index];
}

TEST(TableSine, FillsTwoOutputsOrThePartsOfAComplexOne)
{
    CastBlock block;
    SineCall call = {.block = &block, .outType = s(16)};
    const Values angles = {0.0625, 0.5625, 0.375};
    EXPECT_EQ(call.run(fxpLUTcExp, angles, 3), (Values{48, 16, -48, -16, -32, 32}));
    EXPECT_EQ(call.run(fxpLUTSin, {0.5625}, 2, kWritesComplexPart), (Values{kUntouched, -16, kUntouched, -16}));
    EXPECT_EQ(call.run(fxpLUTCos, {0.5625}, 2, kWritesComplexPart), (Values{-48, kUntouched, -48, kUntouched}));
    EXPECT_EQ(call.run(fxpLUTSin, {}, 0), Values());

    ValueArray sines(call.outType, Values(3)), cosines(call.outType, Values(3));
    call.call(fxpLUTSinCos, angles, 3, kWritesComplexPart, sines, cosines);
    EXPECT_EQ(sines.values(), (Values{16, -16, 32}));
    EXPECT_EQ(cosines.values(), (Values{48, -48, -32}));

    call.outType = u(8);
    EXPECT_EQ(call.run(fxpLUTSin, angles, 3), (Values{16, 0, 32}));
    EXPECT_EQ(block.heard(), std::pair(0U, 1U));
}

TEST(TableSine, ThrowsForAnAngleThatIsNotFiniteUnlessTheClientLetsItPass)
{
    for (const double angle : {kNaN, -kInfinity}) {
        CastBlock strict;
        ValueArray out(kDoubleType, {kUntouched, kUntouched});
        EXPECT_ANY_THROW(SineCall{&strict}.call(fxpLUTSin, {0.25, angle}, 2, 0, out));
        EXPECT_EQ(out.values(), (Values{kUntouched, kUntouched}));

        fxpBlockProperties lenient;
        lenient.setFxpClientProp(new LenientClient);
        EXPECT_EQ(SineCall{&lenient}.run(fxpLUTCos, {angle, 0.5}, 2)[1], -64);
    }
}

TEST(TableSine, HasRoomForAnglesThatLieFurtherApartThanFatValues)
{
    CastBlock block;
    EXPECT_EQ((SineCall{.block = &block, .angleSize = 48}.run(fxpLUTSin, {0.125}, 100)), Values(100, 32));
}

TEST(TableSine, WritesNothingForAnUnknownAngleType)
{
    CastBlock block;
    EXPECT_EQ((SineCall{.block = &block, .hasKnownType = false}.run(fxpLUTcExp, {0.25}, 1)), Values(2, kUntouched));
}

} // namespace
