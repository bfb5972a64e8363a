/*
 * Checks the predictions of an oracle about a single cast against what the cast really does. The
 * oracle is built from a source type, a target type, the two math modes and optionally a source
 * range; it then tells whether the cast can overflow or lose precision, which other modes give the
 * same results, and whether the cast is split in two. Two tests confirm these promises by running
 * the library's cast on each value of small types. The others use tables for single questions,
 * such as the effect of a range, of having no client, or of a client that fails.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/CastOracle.h>

#include "dataTypeUtil/failingClient.h"
#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/scalar/elementCasts.h"
#include "fx1/fxp_util/selection/answerText.h"
#include "mpr/exact/element.h"
#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using VARNEX::CastOracle, VARNEX::Range, VARNEX::SplitCastDiagnostic, VARNEX::SplitCastInfo;
using Roundings = std::vector<fxpModeRounding>;

constexpr fxpModeRounding kZero = FXP_ROUND_ZERO, kNear = FXP_ROUND_NEAR, kCeil = FXP_ROUND_CEIL,
                          kFloor = FXP_ROUND_FLOOR, kSimplest = FXP_ROUND_SIMPLEST, kAway = FXP_ROUND_NEAR_CV,
                          kEven = FXP_ROUND_CONVERGENT;
constexpr fxpModeRounding kRoundings[] = {kZero, kNear, kCeil, kFloor, kSimplest, kAway, kEven};
constexpr fxpModeOverflow kWrap = FXP_OVERFLOW_WRAP, kSaturate = FXP_OVERFLOW_SATURATE;

/// A value of a type of at most 16 bits.
struct Sample {
    std::uint16_t bits;
    double value;
};
using Samples = std::vector<Sample>;

/// All finite values in ascending order.
Samples samplesOf(fxpDataTypeProp const& aType)
{
    Samples samples;
    // Counts through bit patterns and not values, so a signed type of three bits comes out as 0,
    // 1, 2, 3, -4, -3, -2, -1 and has to be sorted afterwards.
    for (int stored = 0; stored < 1 << aType.wordLength; ++stored) {
        const auto bits = std::uint16_t(stored);
        // Drops the infinities and NaNs of half, which leaves 63488 of its 65536 patterns.
        if (const double value = mpr::toDouble({&bits, aType}); std::isfinite(value)) samples.push_back({bits, value});
    }
    std::ranges::sort(samples, {}, &Sample::value);
    return samples;
}

struct CastOracleTest : testing::Test {
    /// What the library's cast really gives for each value of a source under each mode.
    struct Results {
        std::vector<double> values;
        std::vector<bool> overflowed;
    };

    Results cast(Samples const& aSamples, fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut,
                 fxpModeRounding aRounding, fxpModeOverflow aOverflow)
    {
        const ElementCast cast(client, aOut, aIn, aRounding, aOverflow);
        Results results;
        // The records are cleared before each value, so an event found afterwards was caused by
        // that value alone.
        for (Sample const& sample : aSamples) {
            client.events.clear();
            client.constants.clear();
            // Starts at zero so that a target shorter than 64 bits leaves no stray bits. The word
            // is read back in the target's type.
            std::uint64_t out = 0;
            cast.apply(&out, &sample.bits);
            results.values.push_back(mpr::toDouble({&out, aOut}));
            // An infinite result counts as an overflow even if the client was told nothing.
            results.overflowed.push_back(!client.events.empty() || std::isinf(results.values.back()));
        }
        return results;
    }

    /// Checks every guarantee for the full range and for the given ones, as they are and as ranges of integers.
    void confirm(fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut, Samples const& aSamples,
                 std::vector<std::pair<double, double>> aRanges)
    {
        // Indexed by the numeric values of the modes. The real casts run once for each of the 14
        // mode pairs and serve all ranges below.
        Results real[7][2];
        for (const fxpModeRounding rounding : kRoundings)
            for (const fxpModeOverflow overflow : {kWrap, kSaturate})
                real[rounding][overflow] = cast(aSamples, aIn, aOut, rounding, overflow);

        // Adds the full range to the given ones. The samples are sorted, so the first and the last
        // one are its ends.
        aRanges.emplace_back(aSamples.front().value, aSamples.back().value);
        for (auto const& [min, max] : aRanges)
            for (const bool isIntegral : {false, true})
                for (const fxpModeRounding rounding : kRoundings) {
                    const CastOracle oracle(&client, aIn, aOut, rounding, kSaturate,
                                            Range(&client, min, max, aIn, isIntegral));
                    // Only 'n' is a promise. Both 'y' and '?' leave the outcome open, so a
                    // cautious answer passes here.
                    const bool staysInside = letterOf(oracle.CanOverflow()) == 'n';
                    const bool isExact = letterOf(oracle.CanLosePrecision()) == 'n';
                    const auto [roundings, overflows] = oracle.getMathModesEquivalenceGroup();
                    Results const& own = real[rounding][kSaturate];
                    bool overflowed = false;
                    for (std::size_t i = 0; i < aSamples.size(); ++i) {
                        const double value = aSamples[i].value;
                        // A promise covers just the values the oracle was told about: those inside
                        // the range and, for a range of integers, those without a fraction.
                        if (value < min || value > max || (isIntegral && value != std::floor(value))) continue;
                        overflowed |= own.overflowed[i];
                        // A value that overflows refutes the promise to stay inside. One that does
                        // not must come out unchanged if the cast was called exact.
                        bool holds = own.overflowed[i] ? !staysInside : !isExact || own.values[i] == value;
                        // Each rounding of the group is paired with each overflow mode, so the
                        // modes have to be interchangeable in combination and not just one at a
                        // time.
                        for (const fxpModeRounding otherRounding : roundings)
                            for (const fxpModeOverflow otherOverflow : overflows)
                                holds &= real[otherRounding][otherOverflow].values[i] == own.values[i];
                        // A failed ASSERT leaves this function but not its caller, which is why
                        // the first test wraps the call in ASSERT_NO_FATAL_FAILURE to avoid a
                        // flood of failures.
                        ASSERT_TRUE(holds) << value << " of " << min << ".." << max << " in " << textOf(aIn)
                                           << " gives " << own.values[i] << " in " << textOf(aOut) << ", rounding "
                                           << rounding << ", inside " << staysInside << ", exact " << isExact;
                    }
                    // If only the binary point moves, the answer for a partial range must be exact, not merely safe.
                    if (oracle.isBinPtCast() && !isIntegral && isFixedPoint(aOut) && min > aSamples.front().value) {
                        // Stricter than the check above: the oracle has to say 'n' exactly when
                        // none of the values in the range overflowed, so a cautious "yes" fails
                        // too.
                        ASSERT_EQ(staysInside, !overflowed) << textOf(aIn) << " into " << textOf(aOut);
                    }
                }
    }

    TargetClient client{micro64()};
};

TEST_F(CastOracleTest, GuaranteesHoldForAllValuesOfSmallTypes)
{
    // Four scalings, three lengths, three exponents and two signs make 72 types, and half is added
    // as a target. With 73 targets for each of the 72 sources this gives 5256 pairs.
    std::vector<fxpDataTypeProp> types;
    for (auto const& [slope, bias] : {std::pair(1.0, 0.0), {1.0, 6.0}, {1.5, 0.0}, {1.5, -3.0}})
        for (const int wordLength : {1, 3, 5})
            for (const int exponent : {-2, 0, 3})
                types.insert(types.end(), {u(wordLength, exponent, slope, bias), s(wordLength, exponent, slope, bias)});
    types.push_back(kHalfType);

    for (fxpDataTypeProp const& in : types) {
        // As a source, half has far more values than the other types, so it gets its own test with
        // a few chosen targets.
        if (isHalf(in)) continue;
        const Samples samples = samplesOf(in);
        // Takes values a quarter of the way in from each end. Together with the bias, where the
        // stored integer is 0, they form ranges that cover part of the type.
        const double low = samples[samples.size() / 4].value, high = samples[samples.size() * 3 / 4].value;
        for (fxpDataTypeProp const& out : types) {
            ASSERT_NO_FATAL_FAILURE(confirm(in, out, samples, {{low, in.bias}, {in.bias, high}, {low, high}}));
        }
    }
}

TEST_F(CastOracleTest, GuaranteesHoldForAllHalves)
{
    const Samples halves = samplesOf(kHalfType);
    // The targets range from too short to wide enough: s(16) ends at 32767, below the largest half
    // of 65504, whereas s(41, -24) has the step of the smallest half and holds all of them.
    for (fxpDataTypeProp const& out : {s(16), s(17), u(18, -2), s(11, 6), s(41, -24)})
        confirm(kHalfType, out, halves, {{0, 60000}, {-60000, 0}, {-100, 100}});
    // The largest half is 65535.999 steps, which a cast that calculates in single rounds to 65536.
    confirm(kHalfType, s(17, 0, 1.0, -31.999), {halves.front(), halves.back()}, {});
    for (fxpDataTypeProp const& in : {s(13), u(12, 4), s(12, -25)}) {
        const Samples samples = samplesOf(in);
        // The range stops one value short of the largest, so it is a partial range at both ends.
        confirm(in, kHalfType, samples, {{0, samples.end()[-2].value}});
    }
}

TEST_F(CastOracleTest, ClassifiesCasts)
{
    // One letter answers one question: 'y', 'n', or '?' if the oracle leaves it undecided. The
    // first row reads as a binary-point cast from fixed to fixed point with a net slope that is a
    // power of two, simple under both roundings, which neither loses precision nor overflows.
    const struct {
        fxpDataTypeProp in, out;
        /// Binary point, slope and bias, slope only, to boolean, from boolean, mixed; any float, any slope or bias,
        /// fixed to fixed, fixed or boolean, net power of two; simple with floor, with simplest; precision, overflow.
        char const* answers;
    } cases[] = {
        {s(8), s(8), "ynnnnn nnyyy yy nn"},
        {s(8, -2, 1.5, 3), s(8, 0, 1.5, 3), "ynnnnn nyyyy yy yn"},
        {s(8, 0, 1.5, 3), s(8, 0, 1.0, 3), "nynnnn nyyyn yy yy"},
        {s(8), s(16, 0, 1.0, 3), "nynnnn nyyyn yy nn"},
        {s(8, 0, 1.0, 3), s(16), "nynnnn nyyyn yy nn"},
        {s(8), s(8, 0, 1.5), "nnynnn nyyyn yy yn"},
        {kDoubleType, kBooleanType, "nnnynn ynnny nn y?"},
        {kBooleanType, s(8), "nnnnyn nnnyy yy nn"},
        {kBooleanType, kSingleType, "nnnnny ynnny nn ??"},
        {s(8), scaledDouble(s(16)), "nnnnny ynnny nn ??"},
        {kHalfType, s(8), "ynnnnn nnnny yn yy"},
        {s(8, 0, 1.5), kHalfType, "nnynnn nynnn yn ?n"},
    };
    for (auto const& [in, out, answers] : cases) {
        const CastOracle original(nullptr, in, out, kFloor, kWrap);
        // The answers are read from a copy, so the table also shows that copying keeps the types
        // and the modes.
        const CastOracle o(original); // NOLINT(performance-unnecessary-copy-initialization)
        const auto letters = [](std::initializer_list<boost::logic::tribool> aAnswers) {
            std::string text;
            std::ranges::transform(aAnswers, std::back_inserter(text), letterOf);
            return text;
        };
        const std::string found =
            letters({o.isBinPtCast(), o.isSlopeBiasCast(), o.isSlopeOnlyCast(), o.isToBooleanCast(),
                     o.isFromBooleanCast(), o.isMixedCast()}) +
            ' ' +
            letters({o.isAnyFloatOrSclDbl(), o.isAnySlopeOrBiasScaled(), o.isFixedToFixedCast(), o.isFixedOrBoolCast(),
                     o.isNetPowerOfTwo()}) +
            ' ' +
            letters({o.hasSimpleMathModes(), CastOracle(nullptr, in, out, kSimplest, kWrap).hasSimpleMathModes()}) +
            ' ' + letters({o.CanLosePrecision(), o.CanOverflow()});
        EXPECT_EQ(found, answers) << textOf(in) << " into " << textOf(out);
    }
    // Saturation or rounding to zero is enough to make the modes of an otherwise trivial cast no
    // longer simple.
    EXPECT_FALSE(CastOracle(nullptr, s(8), s(8), kFloor, kSaturate).hasSimpleMathModes());
    EXPECT_FALSE(CastOracle(nullptr, s(8), s(8), kZero, kWrap).hasSimpleMathModes());
}

TEST_F(CastOracleTest, WithoutAClientPromisesOnlyWhatHoldsForEveryTarget)
{
    // Without a target the answer has to cover different ways of calculating the cast. Nearest
    // rounding takes 4095.05 to 4095, which still fits twelve bits. In the third row the stored 0
    // may become -1, which an unsigned target does not hold. In the last row the values 1 to 4096
    // fit 13 bits with ease.
    const struct {
        fxpDataTypeProp out;
        fxpModeRounding rounding;
        char overflows;
    } cases[] = {
        {u(12, 0, 1.0, -0.05), kCeil, 'y'}, // an ASIC rounds 4095.05 up to 4096
        {u(12, 0, 1.0, -0.05), kNear, 'n'},
        {u(12, 0, 1.0, 0.5), kCeil, 'y'}, // with a null block, the net bias of -0.5 becomes -1
        {u(13, 0, 1.0, -1.0), kCeil, 'n'},
    };
    for (auto const& [out, rounding, overflows] : cases)
        for (VarnexClientInterface* const nobody : {&getNullClient(), static_cast<VarnexClientInterface*>(nullptr)})
            EXPECT_EQ(letterOf(CastOracle(nobody, u(12), out, rounding, kWrap).CanOverflow()), overflows)
                << textOf(out) << ", rounding " << rounding;
}

TEST_F(CastOracleTest, UsesTheSourceRange)
{
    // All rows round to nearest. Hence 255.4375 still ends at 255, while 255.5 becomes 256 and
    // -0.5625 becomes -1, both outside u(8). A range of integers can make a cast exact that drops
    // four fraction bits, but 2049 needs 12 bits and half has 11. The bias does not hide an
    // overflow: 240 is the stored value 120 in the row with bias 120, and seven signed bits end at
    // 63.
    const struct {
        fxpDataTypeProp in, out;
        double min, max;
        bool isIntegral;
        char losesPrecision, overflows;
    } cases[] = {
        {s(16, -4), u(8), 0, 255, true, 'n', 'n'},
        {s(16, -4), u(8), 0, 255.4375, false, 'y', 'n'},
        {s(16, -4), u(8), 0, 255.5, false, 'y', 'y'},
        {s(16, -4), u(8), -0.5625, 1, false, 'y', 'y'},
        {s(16, -4), u(8, 1), 0, 255, true, 'y', 'n'},
        {s(16), s(32, 0, 1.5), 0, 1, true, 'y', '?'},
        {s(8, 0, 1.0, 120), s(7, 0, 1.0, 120), 120, 240, false, 'n', 'y'},
        {kHalfType, s(16), 0, 60000, false, 'y', 'y'},
        {s(16), kHalfType, 0, 2049, true, 'y', 'n'},
        {s(64), s(64, -1), -0x1p62, 0x1p62 - 512, false, 'n', 'n'},
        {s(64), s(64, -1), 0, 0x1p62, false, 'n', 'y'}, // one above the largest value, which no double tells apart
        {s(128, 100), s(120, -100), 0, 0x1p100, false, 'n', 'y'},
    };
    for (auto const& [in, out, min, max, isIntegral, losesPrecision, overflows] : cases) {
        SCOPED_TRACE(textOf(in) + " into " + textOf(out) + " up to " + std::to_string(max));
        const CastOracle oracle(&client, in, out, kNear, kSaturate, Range(&client, min, max, in, isIntegral));
        EXPECT_EQ(letterOf(oracle.CanLosePrecision()), losesPrecision);
        EXPECT_EQ(letterOf(oracle.CanOverflow()), overflows);
        // Without an overflow both modes are equivalent and wrap comes first. A '?' is treated
        // like a 'y', so saturation stands alone.
        EXPECT_EQ(oracle.getEquivalentOverflowModes(),
                  (overflows == 'n' ? std::vector{kWrap, kSaturate} : std::vector{kSaturate}));
    }
    // The oracle calculates with the client but must not report its own trial saturations to it.
    EXPECT_EQ(client.events, "");
}

TEST_F(CastOracleTest, TakesARangeOfAnotherType)
{
    // The ends of the range may lie between two source values or be rounded when brought into the
    // source type. The row with 65.6 ends at step 256, one more than u(8) holds; the first row
    // with slope 1.25 ends at 80 / 1.25 = 64, one more than six bits hold.
    const struct {
        fxpDataTypeProp in, out, rangeType;
        double min, max;
        fxpModeRounding rounding;
        char overflows;
    } cases[] = {
        // The simplest rounding of -0.5 gives -1 in the source, but 0 in a double.
        {s(16, -4), u(16), kDoubleType, -0.5, 100, kSimplest, 'y'},
        {s(16, -4), u(16), kDoubleType, -0.02, 100, kFloor, 'n'}, // the source has no value between -0.0625 and 0
        // 65.6 is 256 steps of 0.1 above the bias, but slightly less when it is calculated in doubles.
        {u(16, -4, 1.6, 40), u(8, -4, 1.6, 40), kDoubleType, 40, 65.6, kFloor, 'y'},
        // Between different slopes and biases, a cast quantizes its constants.
        {s(12, 0, 1.25), u(6, 0, 1.25), s(12), 0, 80, kFloor, 'y'},
        {kHalfType, u(4, 2), s(12, 0, 1.25, 0.3), 0, 64.05, kFloor, 'y'},
    };
    for (auto const& [in, out, rangeType, min, max, rounding, overflows] : cases) {
        const CastOracle oracle(&client, in, out, rounding, kSaturate, Range(&client, min, max, rangeType, false));
        EXPECT_EQ(letterOf(oracle.CanOverflow()), overflows) << textOf(in) << " into " << textOf(out);
    }
}

TEST_F(CastOracleTest, RoundsTheEndsOfTheRangeWhileReportsAreOff)
{
    const CastOracle oracle(&client, s(8, -2), u(4), kCeil, kWrap, Range(&client, -1.75, 20.25, s(8, -2), false));
    // The ends are rounded up as the cast would do, but not limited to the target: -1 and 21 both
    // lie outside the 0 to 15 of u(4).
    EXPECT_EQ(oracle.getInRangeMinPR().getRWDoubleValue(), -1);
    EXPECT_EQ(oracle.getInRangeMaxPR().getRWDoubleValue(), 21);

    struct Client final : FxpClientFullPrecision {
        // Notes whether reports were switched off at the moment of a saturation, since the state
        // afterwards does not reveal it.
        void handleSaturationToMax() override { wasSilenced = getWrapSaturationDisableStatus(); }
        bool wasSilenced = false;
    } silenced;
    // The range of a single is far wider than the 34-bit type its ends are calculated in, so
    // finding the maximum saturates and calls the handler above.
    const VARNEX::Number max = CastOracle(&silenced, kSingleType, s(8, -2), kNear, kWrap).getInRangeMaxPR();
    EXPECT_EQ(textOf(max.getDataType()), "s34 e-2");
    EXPECT_TRUE(silenced.wasSilenced);
    // Reports have to be on again afterwards, or the client would stay silent for later, genuine
    // overflows.
    EXPECT_FALSE(silenced.getWrapSaturationDisableStatus());
}

TEST_F(CastOracleTest, ListsEquivalentRoundingsCheapestFirst)
{
    // These groups follow from the sign of the stored values. From zero upwards, rounding to zero
    // equals floor; from zero downwards, it equals ceiling. Where both signs occur it stands
    // alone, since -0.25 gives 0 by rounding to zero but -1 by floor.
    const Roundings down = {kFloor, kZero, kSimplest}, up = {kCeil, kZero}, nearest = {kNear, kAway},
                    floors = {kFloor, kSimplest};
    // Both types have the bias 100, so it cancels out. What counts is the sign of the stored
    // integer: 99.75 is one step below zero here, although the value itself is positive.
    const fxpDataTypeProp biased = s(8, -2, 1.0, 100), biasedOut = s(8, 0, 1.0, 100);
    const struct {
        fxpDataTypeProp in, out;
        double min, max;
        Roundings lists[7]; ///< in the order of the modes; empty for the mode alone
    } cases[] = {
        {s(8, -2), s(8), 0, 0, {down, nearest, {}, down, down, nearest, {}}},
        {s(8, -2), s(8), -5, 0, {up, {}, up, floors, floors, {}, {}}},
        {s(8, -2), s(8), -0.25, 0.25, {{}, {}, {}, floors, floors, {}, {}}},
        {biased, biasedOut, 99.75, 101, {{}, {}, {}, floors, floors, {}, {}}},
        {biased, biasedOut, 90, 100, {up, {}, up, floors, floors, {}, {}}},
        {kHalfType, s(8), 0, 5, {down, nearest, {}, down, down, nearest, {}}},
        {kHalfType, s(8), -5, 0, {up, {}, up, {}, {}, {}, {}}},
        {kHalfType, s(8), -5, 5, {}},
        {s(8, 0, 1.0, 3), s(16), 3, 5, {}}, // exact, but more than the binary point moves
    };
    for (auto const& row : cases)
        for (const fxpModeRounding rounding : kRoundings) {
            // The row number comes from the address, which works because the loop takes the row by
            // reference.
            SCOPED_TRACE("row " + std::to_string(&row - cases) + ", rounding " + std::to_string(rounding));
            const CastOracle oracle(&client, row.in, row.out, rounding, kWrap,
                                    Range(&client, row.min, row.max, row.in, false));
            const Roundings expected = row.lists[rounding].empty() ? Roundings{rounding} : row.lists[rounding];
            EXPECT_EQ(oracle.getEquivalentRoundingModes(), expected);
            // The simplified rounding is the head of the list, so the order of a list is part of
            // the contract.
            EXPECT_EQ(oracle.getSimplifiedMathModes().first, expected[0]);
            // In these lists simplest stands last whenever it is present. The list of an exact
            // cast below has it in the middle, so this shortcut would not work there.
            EXPECT_EQ(oracle.isRoundingEquivalentToSimplest(), expected.back() == kSimplest);
        }

    // An exact cast makes all roundings equivalent, so even convergent rounding with saturation
    // reduces to floor and wrap.
    const CastOracle exact(&client, s(8), s(8), kEven, kSaturate);
    EXPECT_EQ(exact.getEquivalentRoundingModes(), Roundings({kFloor, kZero, kSimplest, kCeil, kNear, kAway, kEven}));
    EXPECT_EQ(exact.getSimplifiedMathModes(), std::pair(kFloor, kWrap));
}

std::string whyUnsplit(CastOracle const& aOracle)
{
    // The result converts either to the split or to a diagnostic that explains its absence, and
    // exactly one of them must be present. Asking twice also matters to the caller that counts
    // errors.
    const ktboost::optional<SplitCastInfo> info = aOracle.getSplitCastInfo();
    const ktboost::optional<SplitCastDiagnostic> diagnostic = aOracle.getSplitCastInfo();
    EXPECT_NE(info.has_value(), diagnostic.has_value());
    return diagnostic ? diagnostic->toString() : "";
}

TEST_F(CastOracleTest, SplitsCastsBetweenBiases)
{
    const fxpDataTypeProp in = s(16, -4, 1.0, 3), out = s(8);
    // The first cast removes the bias of 3, which is 48 steps of 1/16. A 16-bit value plus 48 is
    // far from the limits of 32 bits, so wrapping in this step loses nothing. The second cast
    // moves just the binary point and carries the requested overflow mode.
    const ktboost::optional<SplitCastInfo> info = CastOracle(&client, in, out, kCeil, kSaturate).getSplitCastInfo();
    ASSERT_TRUE(info);
    EXPECT_EQ(textOf(info->sourceType), textOf(in));
    EXPECT_EQ(textOf(info->intermediateType), "s32 e-4");
    EXPECT_EQ(textOf(info->destinationType), textOf(out));
    EXPECT_EQ(std::pair(info->firstRounding, info->firstOverflow), std::pair(kCeil, kWrap));
    EXPECT_EQ(std::pair(info->secondRounding, info->secondOverflow), std::pair(kCeil, kSaturate));

    const std::string oneStep = "Cast is done in one step, without a split";
    EXPECT_EQ(whyUnsplit({&client, s(16, -4), out, kCeil, kWrap}), oneStep);
    for (VarnexClientInterface* const nobody : {&getNullClient(), static_cast<VarnexClientInterface*>(nullptr)})
        EXPECT_EQ(whyUnsplit({nobody, in, out, kCeil, kWrap}), "Unsupported client provided to the cast oracle");

    const DiagnosticRecorder recorder;
    // Stands for a client whose calculation of the intermediate type fails until absorbs is set.
    FailingClient failing;
    const CastOracle oracle(&failing, in, out, kCeil, kWrap);
    EXPECT_EQ(whyUnsplit(oracle), "Error determining split cast type");
    // The helper asks for the split twice, yet there is one error, so the failed result was
    // remembered instead of calculated again.
    EXPECT_EQ(failing.errors, 1);
    // The original oracle would go on returning its remembered failure, so the change in the
    // client shows only through a copy.
    failing.absorbs = true;
    EXPECT_EQ(whyUnsplit(CastOracle(oracle)), oneStep); // a copy has an empty cache
    EXPECT_EQ(recorder.living(), 0);
}

} // namespace
