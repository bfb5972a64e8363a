/*
 * Checks the fusing of a chain of fixed-point casts into one cast, first by brute force and then
 * by rows of expected text. The brute-force test draws small types, runs every source value
 * through the chain with castByHand, and compares that with the one cast in each mode the result
 * claims. The table tests turn the status, type, modes and flags into a single string through
 * fusionText, so one comparison covers both an answer and a refusal.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/FuseCastChain.h>

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <climits>
#include <random>

namespace {

using FXP::CastOperator, FXP::FuseCastChain, FXP::FusionResult, FXP::FusionStatus;
using Casts = std::vector<CastOperator>;

constexpr fxpModeRounding kZero = FXP_ROUND_ZERO, kNear = FXP_ROUND_NEAR, kCeil = FXP_ROUND_CEIL,
                          kFloor = FXP_ROUND_FLOOR, kSimplest = FXP_ROUND_SIMPLEST;
constexpr fxpModeOverflow kWrap = FXP_OVERFLOW_WRAP, kSaturate = FXP_OVERFLOW_SATURATE;

// The enum's value indexes the names, so their order must follow the enum and only values 0 to 6
// may be printed. The table row that casts with rounding 9 stays in bounds because the fused
// result it expects reports floor.
std::string modesText(fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    constexpr char const* kNames[] = {"zero", "near", "ceil", "floor", "simplest", "away", "even"};
    return std::string(" ") + kNames[aRounding] + (aOverflow == kWrap ? " wrap" : " saturate");
}

std::string chainText(fxpDataTypeProp const& aSource, Casts const& aCasts)
{
    std::string text = textOf(aSource);
    for (CastOperator const& cast : aCasts)
        text += " -> " + textOf(cast.type()) + modesText(cast.roundingMode(), cast.overflowMode());
    return text;
}

std::string fusionText(fxpDataTypeProp const& aSource, Casts const& aCasts, VarnexClientInterface* aClient = nullptr)
{
    // Indexed by the status. The entry for success is empty, so the text of a fused cast starts
    // with its type.
    constexpr char const* kStatuses[] = {"", "not fusable", "no common bits", "not binary point"};
    const auto [status, result] = FuseCastChain(aSource, aCasts, aClient);
    std::string text = kStatuses[int(status)];
    if (result)
        text += textOf(result->type) + modesText(result->roundingMode, result->overflowMode) +
                (result->anyRounding ? ", any rounding" : "") + (result->floorOrZeroRounding ? ", or zero" : "") +
                (result->anyOverflow ? ", any overflow" : "");
    return text;
}

// Finds the stored integer, fits it into the type, and scales it back to a real value. For
// example, 300 cast to u8 wraps to 44 or saturates to 255, and 5 rounded to nearest in steps of 4
// is 5 / 4 = 1.25, then 1, then 4 again. Bias is not applied, so the types passed in must have
// none.
double castByHand(double aValue, fxpDataTypeProp const& aType, int aRounding, int aOverflow)
{
    const Range range(aType);
    // The quotient must fit an int. The drawn types stay far below that limit: the largest value
    // is 63 * 4 = 252, which at the finest slope of 0.25 is 1008.
    const int stored = int(rounded(aValue / totalSlope(aType), aRounding));
    return totalSlope(aType) * (aOverflow == kWrap ? range.wrap(stored) : std::clamp(stored, range.min, range.max));
}

/// Whether the one cast gives the chain's result for every value, in every mode that it claims to be as good.
bool doesTheSame(fxpDataTypeProp const& aSource, Casts const& aCasts, FusionResult const& aFused)
{
    const Range range(aSource);
    for (int stored = range.min; stored <= range.max; ++stored) {
        const double value = stored * totalSlope(aSource);
        double expected = value;
        // Each cast receives the real value that the previous one produced, so rounding and
        // overflow errors add up as they do in the chain.
        for (CastOperator const& cast : aCasts)
            expected = castByHand(expected, cast.type(), cast.roundingMode(), cast.overflowMode());
        for (unsigned rounding = kZero; rounding <= FXP_ROUND_CONVERGENT; ++rounding)
            for (const fxpModeOverflow overflow : {kWrap, kSaturate}) {
                // A mode counts as claimed if it is the result's own or is covered by a flag. With
                // floor and "or zero", both floor and zero must match the chain, while the other
                // roundings are not tested.
                const bool isClaimed = (rounding == aFused.roundingMode || aFused.anyRounding ||
                                        (rounding == kZero && aFused.floorOrZeroRounding)) &&
                                       (overflow == aFused.overflowMode || aFused.anyOverflow);
                // Exact comparison of doubles works because the values are short integers times
                // powers of two.
                if (isClaimed && castByHand(value, aFused.type, int(rounding), overflow) != expected) return false;
            }
    }
    return true;
}

TEST(FuseCastChain, GivesTheResultsOfTheChainForAllValues)
{
    std::mt19937 random(1);
    const auto below = [&](int aCount) { return int(random() % unsigned(aCount)); };
    const auto anyType = [&] {
        // Both are drawn before the call because C++ leaves the order of argument evaluation open.
        // Inside the call, the same seed could give other types under another compiler.
        const int hasSign = below(2), wordLength = 1 + below(6);
        return makeFixedPoint(hasSign, wordLength, below(5) - 2);
    };
    TargetClient target(micro64());
    // Indexed by the number of casts, 1 to 4, so entry 0 stays zero.
    int fusedByLength[5] = {};
    for (int trial = 0; trial < 200'000; ++trial) {
        const fxpDataTypeProp source = anyType();
        Casts casts;
        // Half of the roundings are floor or zero, or few long chains would fuse.
        for (int count = 1 + below(4); count > 0; --count)
            casts.push_back({anyType(),
                             below(2)   ? fxpModeRounding(below(7))
                             : below(2) ? kFloor
                                        : kZero,
                             fxpModeOverflow(below(2))});
        // A client can turn a refusal into a fusion, as the last test shows, so each chain is
        // tried with and without one. The null needs its cast because a braced list in a range-for
        // must have a single element type.
        for (TargetClient* const client : {&target, static_cast<TargetClient*>(nullptr)})
            if (const auto fused = FuseCastChain(source, casts, client).second) {
                ++fusedByLength[casts.size()];
                ASSERT_TRUE(doesTheSame(source, casts, *fused))
                    << chainText(source, casts) << " is not " << fusionText(source, casts, client);
            }
    }
    // Without this, a function that refused every chain would pass. A chain counts twice if it
    // fuses both with and without the client.
    EXPECT_GT(fusedByLength[4], 500);
}

TEST(FuseCastChain, DescribesTheOneCastOrRefuses)
{
    // In the second row, 255 / 4 = 63.75 rounds to 64, which overflows six bits, so wrap matters.
    // Floor gives 63, which fits, hence "any overflow" for the rounding 9 that is treated as
    // floor. In the rows with no common bits, u8 covers weights 2^0 to 2^7, while u(8, 8) starts
    // at 2^8 and u(8, -8) ends at 2^-1. A boolean later in the chain outranks that refusal. The
    // final rows probe limits: an empty chain, 0 or 65536 bits, and an extreme exponent.
    const struct {
        fxpDataTypeProp source;
        Casts casts;
        char const* expected;
    } cases[] = {
        {s(16), {{s(32), kFloor, kWrap}}, "s16 e0 floor wrap, any rounding, any overflow"},
        {u(8), {{u(6, 2), kNear, kWrap}}, "u6 e2 near wrap"},
        {u(8), {{u(16, 2), kSimplest, kWrap}}, "u7 e2 simplest wrap"},
        {u(8), {{u(16, 2), fxpModeRounding(9), kWrap}}, "u6 e2 floor wrap, or zero, any overflow"},
        {s(16, -4), {{s(16, -2), kFloor, kWrap}, {s(16), kFloor, kWrap}}, "s12 e0 floor wrap, any overflow"},
        {s(16, -4), {{s(16, -2), kZero, kWrap}, {s(16), kZero, kWrap}}, "s12 e0 zero wrap, any overflow"},
        {u(16, -4), {{u(16, -2), kZero, kWrap}, {u(16), kZero, kWrap}}, "u12 e0 floor wrap, or zero, any overflow"},
        {s(16), {{s(8), kFloor, kSaturate}, {u(4), kFloor, kSaturate}}, "u4 e0 floor saturate, any rounding"},
        {s(8), {{u(16), kFloor, kWrap}}, "u16 e0 floor wrap, any rounding"},
        {s(65535, -65535), {{s(64, -65000), kCeil, kSaturate}}, "s64 e-65000 ceil saturate"},

        // Two roundings, or two overflow modes.
        {u(16, -4), {{u(16, -2), kNear, kSaturate}, {u(16), kCeil, kWrap}}, "not fusable"},
        {s(16, -4), {{s(16, -2), kZero, kWrap}, {s(16), kFloor, kWrap}}, "not fusable"},
        {s(16), {{s(8), kFloor, kWrap}, {s(4), kFloor, kSaturate}}, "not fusable"},
        // Cautious refusals: one cast would do.
        {s(16), {{s(8), kFloor, kWrap}, {u(4), kFloor, kWrap}}, "not fusable"},
        {s(8), {{s(8, 2), kFloor, kWrap}, {s(16), kFloor, kWrap}}, "not fusable"},
        {s(16), {{s(8), kFloor, kWrap}, {s(16), kFloor, kWrap}}, "not fusable"},
        {s(8), {{u(16), kFloor, kSaturate}}, "not fusable"},
        {u(8), {{u(8), kNear, kWrap}, {u(16), kFloor, kWrap}}, "not fusable"},

        {u(8), {{u(8, 8), kFloor, kWrap}}, "no common bits"},
        {u(8), {{u(8, -8), kFloor, kWrap}}, "no common bits"},
        {u(8), {{s(1, 7), kFloor, kSaturate}}, "no common bits"},
        {u(8, 0, 1.5), {{u(8), kFloor, kWrap}}, "not binary point"},
        {u(8), {{u(8, 8), kFloor, kWrap}, {kBooleanType, kFloor, kWrap}}, "not binary point"},
        {u(8), {}, "not fusable"},
        {u(0), {{u(8), kFloor, kWrap}}, "not fusable"},
        {u(8), {{u(65536), kFloor, kWrap}}, "not fusable"},
        {u(8), {{u(8, INT_MIN), kFloor, kWrap}}, "not fusable"},
    };
    // The pointer difference is the row's index, counted from zero.
    for (auto const& row : cases) EXPECT_EQ(fusionText(row.source, row.casts), row.expected) << "row " << &row - cases;
}

TEST(FuseCastChain, SimplifiesRoundingsWithAClient)
{
    // The middle cast changes no value: multiples of 2^-2 are also multiples of 2^-8, and 32 bits
    // hold them all, so its near and saturate have no effect. That leaves two simplest roundings,
    // which are refused without a client. With one they are expected to become floor, and floor
    // after floor equals a single floor.
    const Casts casts = {{s(16, -2), kSimplest, kWrap}, {s(32, -8), kNear, kSaturate}, {s(16), kSimplest, kWrap}};
    EXPECT_EQ(fusionText(s(16, -4), casts), "not fusable");
    EXPECT_EQ(fusionText(s(16, -4), casts, &getNullClient()), "s12 e0 floor wrap, any overflow");
    // The source's top bit weighs 2^-1, which is also the lowest bit of the target, so one bit
    // remains. On unsigned values zero and floor agree.
    EXPECT_EQ(fusionText(u(65535, -65535), {{u(65535, -1), kZero, kWrap}}, &getNullClient()),
              "u1 e-1 floor wrap, or zero, any overflow");
}

} // namespace
