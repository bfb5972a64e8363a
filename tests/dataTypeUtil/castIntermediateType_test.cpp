/*
 * Checks how a cast between fixed-point types with a bias is split into two steps, through an
 * intermediate type that depends on the target's word lengths. The helper split returns the chosen
 * type and the choices for both steps, which a table compares for several targets. Other tests
 * carry out the two steps with castStoredViaNetSlope and compare them with ideal arithmetic, or
 * feed in degenerate slopes. The last test records answers on one thread and then expects the same
 * from eight threads that share the clients.
 */
#include <ktvarnex/dataTypeUtil/castIntermediateType.h>

#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <limits>
#include <thread>
#include <utility>
#include <vector>

namespace {

// The overflow mode differs from the wrapping that SplitCase expects by default, so a row shows
// whether the first step took it over.
constexpr fxpOperationChoices kSaturating = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

// The first choices belong to the step from the input to this type, the second to the step from
// this type to the output.
struct Split {
    fxpDataTypeProp type;
    fxpOperationChoices first, second;
};

// Takes the output type before the input type, like the function it calls, whereas the rows of the
// table list the input first.
Split split(VarnexClientInterface& aClient, fxpDataTypeProp const& aOut, fxpDataTypeProp const& aIn)
{
    Split result = {};
    VARNEX::selectCastIntermediateDataType(aClient, &result.type, &result.first, &result.second, &aOut, &aIn,
                                           &kSaturating);
    return result;
}

// An intermediate type equal to the input means that the cast takes one step. The overflow mode of
// the first step is checked on the 32-bit target only, where long types have to be shortened;
// where nothing is shortened, wrapping is expected.
struct SplitCase {
    fxpDataTypeProp in, out, on64, on32, onAsic;
    fxpModeOverflow firstOn32 = FXP_OVERFLOW_WRAP;
};

// The bias of kHalfUp is 8 units of 2^-4. Added to the largest stored integer, 32767, it gives
// 32775, which needs 17 bits: exactly what the ASIC gets, while the other targets go up to 32.
constexpr fxpDataTypeProp kPlain = makeFixedPoint(true, 16, -4), kHalfUp = makeFixedPoint(true, 16, -4, 1.0, 0.5),
                          kFine = makeFixedPoint(true, 16, -8, 1.0, 3);

// In the second row the bias of 4 is 1024 units of 2^-8, so the sum needs 33 bits. The ASIC takes
// just these and the 64-bit target its next length; the 32-bit target has nothing longer and moves
// from 2^-8 to the output's 2^-4, which gains four bits of range.
const SplitCase kSplitCases[] = {
    {kHalfUp, kPlain, makeFixedPoint(true, 32, -4), makeFixedPoint(true, 32, -4), makeFixedPoint(true, 17, -4)},
    // If the intermediate type is shortened, the first step saturates. Bits finer than the output's are dropped first.
    {makeFixedPoint(true, 32, -8, 1.0, 4), kPlain, makeFixedPoint(true, 64, -8), makeFixedPoint(true, 32, -4),
     makeFixedPoint(true, 33, -8), FXP_OVERFLOW_SATURATE},
    // The shortened intermediate type equals the output type.
    {makeFixedPoint(true, 32, -8, 1.0, 4), makeFixedPoint(true, 32, -4), makeFixedPoint(true, 64, -8),
     makeFixedPoint(true, 32, -8, 1.0, 4), makeFixedPoint(true, 33, -8)},
    // An input too long for the bias to be added keeps the output's precision, and gives up most significant bits.
    {makeFixedPoint(true, 128), makeFixedPoint(true, 16, -8, 1.0, 0.3), makeFixedPoint(true, 64, -8, 1.0, 0.3),
     makeFixedPoint(true, 32, -8, 1.0, 0.3), makeFixedPoint(true, 128, -8, 1.0, 0.3), FXP_OVERFLOW_SATURATE},
    {makeFixedPoint(true, 128, 0, 1.0, 2), kPlain, makeFixedPoint(true, 64, -4), makeFixedPoint(true, 32, -4),
     makeFixedPoint(true, 128, -4), FXP_OVERFLOW_SATURATE},
    // The longest input that needs no such help: its intermediate type is exact, although coarser than the output.
    {makeFixedPoint(true, 127, 0, 1.0, 2), kPlain, makeFixedPoint(true, 64), makeFixedPoint(true, 32),
     makeFixedPoint(true, 128), FXP_OVERFLOW_SATURATE},
    // These casts take one step.
    {kPlain, makeFixedPoint(true, 8), kPlain, kPlain, kPlain},
    {kHalfUp, kDoubleType, kHalfUp, kHalfUp, kHalfUp},
    {kHalfUp, kBooleanType, kHalfUp, kHalfUp, kHalfUp},
    {kDoubleType, kHalfUp, kDoubleType, kDoubleType, kDoubleType},
    {kHalfType, kFine, kHalfType, kHalfType, kHalfType},
    {kFine, kHalfType, kFine, kFine, kFine},
    {makeFixedPoint(true, 16, 0, 1.0, 1e-300), makeFixedPoint(true, 16, 200), makeFixedPoint(true, 16, 0, 1.0, 1e-300),
     makeFixedPoint(true, 16, 0, 1.0, 1e-300), makeFixedPoint(true, 16, 0, 1.0, 1e-300)},
};

TEST(CastIntermediateType, FollowsTheTarget)
{
    TargetClient on64(micro64()), on32(micro32()), onAsic(fxpProdHardware::getASICTypeHardware());
    for (int time = 0; time < 2; ++time) // the second answer comes from the cache
        for (SplitCase const& row : kSplitCases) {
            SCOPED_TRACE(textOf(row.in) + " into " + textOf(row.out));
            EXPECT_EQ(textOf(split(on64, row.out, row.in).type), textOf(row.on64));
            EXPECT_EQ(textOf(split(onAsic, row.out, row.in).type), textOf(row.onAsic));
            // Neither the host client nor the null client is given hardware here, and both must
            // answer like the 64-bit target.
            EXPECT_EQ(textOf(split(FxpClientCalvaneHost::getInstance(), row.out, row.in).type), textOf(row.on64));
            EXPECT_EQ(textOf(split(getNullClient(), row.out, row.in).type), textOf(row.on64));

            const Split result = split(on32, row.out, row.in);
            EXPECT_EQ(textOf(result.type), textOf(row.on32));
            // Only the overflow mode of the first step may differ from the requested choices. The
            // rounding stays the same in both steps, and the second step keeps the requested
            // overflow mode.
            EXPECT_EQ(result.first.overflow, row.firstOn32);
            EXPECT_EQ(result.first.rounding, kSaturating.rounding);
            EXPECT_EQ(result.second.overflow, kSaturating.overflow);
            EXPECT_EQ(result.second.rounding, kSaturating.rounding);
        }
}

TEST(CastIntermediateType, KeepsTargetsApartThatDifferOnlyInInt)
{
    // The index picks the length of int from the list, 32 at 2 and 64 at 3. Returning to 2 after 3
    // shows that an answer remembered for one target is not handed to the other, although their
    // lists of lengths are equal.
    for (unsigned int intIndex : {2u, 3u, 2u}) {
        fxpProdHardware hardware = micro64();
        hardware.setProdHW(
            std::make_shared<MicroIntegerWordLengths>(std::vector<unsigned int>{8, 16, 32, 64}, intIndex));
        TargetClient client(hardware);
        EXPECT_EQ(textOf(split(client, kPlain, kHalfUp).type),
                  textOf(makeFixedPoint(true, intIndex == 2 ? 32 : 64, -4)));
    }
}

TEST(CastIntermediateType, LosesNothingBetweenTheSteps)
{
    TargetClient client(micro64());
    const fxpDataTypeProp in = makeFixedPoint(true, 8, -3, 1.0, 0.25), out = makeFixedPoint(true, 8, -1, 1.0, -5.5);
    const auto [type, first, second] = split(client, out, in);
    // Runs through every 8-bit input. The ideal results reach from -20.5 to 43.25, inside the
    // 8-bit output, so saturation never hides a difference.
    for (int stored = -128; stored < 128; ++stored) {
        Integer between, result;
        castStoredViaNetSlope(client, between, type, stored, in, first.rounding, first.overflow);
        // The integer in between counts in units of the chosen type, so that type has to be passed
        // as the input of the second step.
        castStoredViaNetSlope(client, result, out, between, type, second.rounding, second.overflow);
        // The input's bias of 0.25 is added and the output's bias of -5.5 removed before dividing
        // by the output slope. A stored 0 gives 5.75 / 0.5 = 11.5, expected as 12, a tie that
        // comes out right only if the first step drops no bits.
        const double ideal = (stored * 0.125 + 0.25 + 5.5) / 0.5;
        EXPECT_EQ(int(result.asShort()), int(std::floor(ideal + 0.5))) << stored;
    }
}

// With a client this pair would get a longer type. Without one the input type comes back
// unchanged, a null result reports no error, and the two pointers for the choices may be null.
TEST(CastIntermediateType, WithoutAClientIsTheInput)
{
    fxpDataTypeProp type = {};
    EXPECT_EQ(fxpSelectCastIntermediateDataType(nullptr, &type, nullptr, nullptr, &kPlain, &kHalfUp, &kSaturating),
              nullptr);
    EXPECT_EQ(textOf(type), textOf(kHalfUp));
}

TEST(CastIntermediateType, EndsForEverySlope)
{
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    // The exponents of -1100 and 1100 take the total slope outside the range of a double, where it
    // becomes zero or infinite. The odd type stands on either side of the cast, and the test asks
    // only that the choice ends with a positive word length.
    TargetClient client(micro64());
    for (double slope : {1.5, 0.0, -1.5, kInfinity, std::nan("")})
        for (int exponent : {0, -1100, 1100})
            for (double bias : {0.0, 3.0, kInfinity, std::nan("")}) {
                const fxpDataTypeProp odd = makeFixedPoint(true, 16, exponent, slope, bias);
                EXPECT_GT(split(client, kPlain, odd).type.wordLength, 0);
                EXPECT_GT(split(client, odd, kPlain).type.wordLength, 0);
            }
}

TEST(CastIntermediateType, ReportsNegativeSlopesAtEveryCall)
{
    struct Client final : FxpIdleClient {
        Client() : FxpIdleClient(micro32()) {}
        // Counts the report and returns, so the cast carries on after it.
        void handleDiagnostic(tssvDiagnosticImpl*&, BDErrorValue const&) override { ++errors; }
        Client* clone() const override { return new Client(*this); }
        int errors = 0;
    } client;
    // The loop value is the total expected so far. One call counts once although both slopes are
    // negative, and repeating the same cast must report again even if its answer was remembered.
    for (const int calls : {1, 2}) {
        split(client, makeFixedPoint(true, 16, 0, -1.25), makeFixedPoint(true, 16, 0, -1.5, 8));
        EXPECT_EQ(client.errors, calls);
    }
}

TEST(NetNominalTypes, CountInUnitsOfTheOutput)
{
    const fxpDataTypeProp out = makeFixedPoint(true, 16, 2, 1.5, 1), in = makeFixedPoint(false, 8, 1, 1.125, 13);
    fxpDataTypeProp netIn = {}, netOut = {};
    // The bias is converted as well: (13 - 1) / 6 is 2 steps of the output. The output itself
    // becomes a plain integer type with slope 1 and no bias.
    EXPECT_EQ(fxpCastGetNetNominalDatatypes(nullptr, &netIn, &netOut, &out, &in), nullptr);
    EXPECT_EQ(textOf(netIn), textOf(makeFixedPoint(false, 8, -2, 1.5, 2))); // 2.25 / 6 = 1.5 / 4
    EXPECT_EQ(textOf(netOut), textOf(makeFixedPoint(true, 16)));
    // A boolean input is presented as a fixed-point type of 8 bits.
    fxpCastGetNetNominalDatatypes(nullptr, &netIn, &netOut, &out, &kBooleanType);
    EXPECT_EQ(netIn.mode, FXP_MODE_FIXPT);
    EXPECT_EQ(netIn.wordLength, 8);
}

/// The choices that one client gets for a cast between two types.
struct Answer {
    Split split;
    std::uint64_t denominator;
    Integer result;
};

Answer answerOf(VarnexClientInterface& aClient, fxpDataTypeProp const& aOut, fxpDataTypeProp const& aIn)
{
    const auto slope = findRationalNetSlope(aClient, aOut, aIn, FXP_ROUND_ZERO);
    // A denominator of 0, which no fraction can have, records that no rational slope was found, so
    // this outcome is compared too.
    Answer answer = {split(aClient, aOut, aIn), slope ? std::uint64_t(slope->denominator) : 0, 0};
    castStoredViaNetSlope(aClient, answer.result, aOut, 77, aIn, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    return answer;
}

TEST(CastDecisions, AreTheSameInEveryThread)
{
    FxpClientFullPrecision on64(micro64()), on32(micro32()), onAsic;
    VarnexClientInterface* const clients[] = {&on64, &on32, &onAsic, &FxpClientCalvaneHost::getInstance(),
                                              &getNullClient()};
    // Each pair is the output followed by the input, so the slopes and biases vary on the output
    // side. Nine casts for five clients make 45 answers.
    std::vector<std::pair<fxpDataTypeProp, fxpDataTypeProp>> casts;
    for (double slope : {1.0, 1.25, 1.7})
        for (double bias : {0.0, 0.5, -3.0})
            casts.emplace_back(makeFixedPoint(true, 16, -3, slope, bias), makeFixedPoint(true, 16, -4, 1.5, 1));

    // Filled client by client before any thread starts, so the answer at an index belongs to
    // client index / 9 and cast index % 9; index 20 is cast 2 of client 2.
    std::vector<Answer> expected;
    for (VarnexClientInterface* client : clients)
        for (auto const& [out, in] : casts) expected.push_back(answerOf(*client, out, in));

    std::atomic<int> differences = 0;
    std::vector<std::thread> threads;
    for (std::size_t number = 0; number < 8; ++number)
        threads.emplace_back([&, number] {
            for (std::size_t step = 0; step < 3 * expected.size(); ++step) {
                // Each thread starts at its own number and moves in its own odd stride, so
                // different casts are decided at the same moment; thread 1 visits 1, 4, 7 and so
                // on. Thread 0 moves by 1 and passes through all answers three times.
                const std::size_t index = (step * (2 * number + 1) + number) % expected.size();
                auto const& [out, in] = casts[index % casts.size()];
                const Answer answer = answerOf(*clients[index / casts.size()], out, in);
                // Adds 1 for an answer that differs in any part. The counter is atomic because all
                // threads share it, and it is compared only once they have finished.
                differences += !sameType(answer.split.type, expected[index].split.type) ||
                               answer.split.first.overflow != expected[index].split.first.overflow ||
                               answer.denominator != expected[index].denominator ||
                               answer.result != expected[index].result;
            }
        });
    // The threads hold references to the locals of this test, so they must end before the counter
    // is read and before those locals are destroyed.
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(differences, 0);
}

} // namespace
