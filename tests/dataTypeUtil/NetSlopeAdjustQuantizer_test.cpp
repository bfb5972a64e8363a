/*
 * Checks how the constant for a net slope is chosen: the ratio of the input's and the output's
 * slope adjustments, rounded to a word that should give the same integers as the exact ratio. A
 * quantizer searches when its value or type is first asked for, and results are remembered across
 * quantizers. So a test that depends on a fresh search needs an input, target or setting not used
 * before. Small casts are compared with an exhaustive reference in integer arithmetic, the others
 * with known constants, and the remaining tests cover switches, equality and printed text.
 */
#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>

#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <cmath>
#include <optional>

using VARNEX::NetSlopeAdjustQuantizer;

namespace {

const FxpClientFullPrecision kMicro64(fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO));
const FxpClientFullPrecision kMicro32(fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO));
const FxpClientFullPrecision kAsic;

constexpr fxpDataTypeProp kLong = makeFixedPoint(true, 32);

// Divides with the given rounding; the divisor must be positive. For -7 / 2 the rest is 1, the
// floor -4 and aboveHalf 0, which marks a tie. Zero, nearest and ceiling then give -3, while the
// modes that send ties away from zero or to even give -4.
std::int64_t quotient(std::int64_t aDividend, std::int64_t aDivisor, fxpModeRounding aRounding)
{
    // The % of C++ takes the sign of the dividend; adding the divisor and reducing again brings
    // the rest into [0, aDivisor).
    const std::int64_t rest = (aDividend % aDivisor + aDivisor) % aDivisor;
    const std::int64_t floor = (aDividend - rest) / aDivisor, aboveHalf = 2 * rest - aDivisor;
    switch (aRounding) {
    case FXP_ROUND_ZERO: return aDividend / aDivisor;
    case FXP_ROUND_NEAR: return floor + (aboveHalf >= 0);
    case FXP_ROUND_CEIL: return floor + (rest != 0);
    case FXP_ROUND_NEAR_CV: return floor + (aboveHalf > 0 || (aboveHalf == 0 && aDividend > 0));
    case FXP_ROUND_CONVERGENT: return floor + (aboveHalf > 0 || (aboveHalf == 0 && floor % 2 != 0));
    // Rounding down ends here, as does every mode not listed above.
    default: return floor;
    }
}

/// A cast by (input / output) * 2^shift, whose slope adjustments are counted in eighths.
struct SmallCast {
    // The shift must not be positive, because isServedBy moves it into the divisor as 1 << -shift.
    int input, output, shift;
    bool isSigned;
    int wordLength;
    fxpModeRounding rounding;

    /// Whether the products with word / 2^bits round like the exact ones for every input.
    bool isServedBy(std::int64_t aWord, int aBits) const
    {
        // One bit goes to the sign if there is one: 8 signed bits give -128 to 127, 8 unsigned
        // bits 0 to 255.
        const std::int64_t end = std::int64_t{1} << (wordLength - isSigned);
        for (std::int64_t stored = isSigned ? -end : 0; stored < end; ++stored)
            if (quotient(stored * input, output * (std::int64_t{1} << -shift), rounding) !=
                quotient(stored * aWord, std::int64_t{1} << (aBits - shift), rounding))
                return false;
        return true;
    }

    struct Constant {
        int wordLength;
        double value;
    };
    /// The shortest constant that is exact for every input; empty if there is none, or two of that length.
    std::optional<Constant> shortestConstant() const
    {
        // A constant is at least as long as the input. The search gives up after three times that
        // length, since some casts have no exact constant at all, such as those that kBothSigns
        // stands for.
        for (int length = wordLength; length <= 3 * wordLength; ++length) {
            // The slope adjustment lies in [1/2, 2), and its top bit becomes the word's highest magnitude bit.
            const int magnitudeBits = length - isSigned, bits = magnitudeBits - (input >= output);
            // The two words next to the exact ratio are the candidates. For 12/10 in 3 unsigned
            // bits, the ratio is at least 1 and needs an integer bit, which leaves 2 fraction
            // bits: low is 48 / 10 = 4, so the candidates are 4/4 and 5/4.
            const std::int64_t low = (std::int64_t{input} << bits) / output;
            const bool lowServes = isServedBy(low, bits), highServes = isServedBy(low + 1, bits);
            // With two words of the shortest length that both serve, either is a right answer, so
            // the reference names none and the caller skips the cast.
            if (lowServes && highServes) return {};
            // highServes counts as 0 or 1 and so picks low or low + 1.
            if (lowServes || highServes) return Constant{length, std::ldexp(double(low + highServes), -bits)};
        }
        return {};
    }
};

TEST(NetSlopeAdjustQuantizer, FindsTheShortestConstantThatServesEveryInput)
{
    constexpr struct {
        int input, output, shift;
    } slopes[] = {{12, 10, -1}, {8, 12, 0}, {10, 12, 0}, {15, 14, 0}, {11, 9, -1}, {9, 11, 0}};

    int compared = 0;
    for (int wordLength = 3; wordLength <= 9; ++wordLength)
        for (const bool isSigned : {false, true})
            for (int mode = 0; mode <= int{FXP_ROUND_CONVERGENT}; ++mode)
                for (auto const& [input, output, shift] : slopes) {
                    const auto rounding = fxpModeRounding(mode);
                    const SmallCast cast = {input, output, shift, isSigned, wordLength, rounding};
                    const auto expected = cast.shortestConstant();
                    if (!expected) continue;
                    ++compared;
                    // The eighths become slope adjustments, 12 and 10 for example 1.5 and 1.25,
                    // and the shift becomes the input's exponent. The net slope is then (input /
                    // output) * 2^shift, as in SmallCast.
                    const NetSlopeAdjustQuantizer quantizer(kMicro64,
                                                            makeFixedPoint(isSigned, wordLength, shift, input / 8.0),
                                                            makeFixedPoint(true, 16, 0, output / 8.0), rounding);
                    SCOPED_TRACE(textOf(makeFixedPoint(isSigned, wordLength)) + " * " + std::to_string(input) + "/" +
                                 std::to_string(output) + " * 2^" + std::to_string(shift) + ", rounding mode " +
                                 std::to_string(mode));
                    EXPECT_EQ(quantizer.Value(), expected->value);
                    EXPECT_EQ(quantizer.Type().wordLength, expected->wordLength);
                    EXPECT_EQ(quantizer.absErrorFromIdeal(), 0u);
                }
    // Casts without a single best constant are skipped, so this makes sure that enough of them
    // were really compared.
    EXPECT_GT(compared, 200);
}

// Here the integers that the refinement adds decide the constant, and generated code relies on that choice.
TEST(NetSlopeAdjustQuantizer, RefinesItsSearchWithTheIntegersMostLikelyToMiss)
{
    struct {
        fxpDataTypeProp input, output;
        fxpModeRounding rounding;
        char const* type;
        // The constant as an integer in units of its type's last bit: 153403 * 2^-17 is about
        // 1.17037, close to 1.58 / 1.35.
        int word;
    } const cases[] = {
        {makeFixedPoint(true, 13, -1, 1.58), makeFixedPoint(false, 32, 0, 1.35), FXP_ROUND_NEAR, "s19 e-17", 153403},
        {makeFixedPoint(true, 14, -4), makeFixedPoint(true, 32, 0, 1.35), FXP_ROUND_NEAR, "s14 e-13", 6068},
        {makeFixedPoint(true, 9, -1, 1.44), makeFixedPoint(true, 32, 0, 1.8), FXP_ROUND_CEIL, "s10 e-9", 409},
        {makeFixedPoint(true, 12, -3, 1.59), makeFixedPoint(false, 32, 0, 1.15), FXP_ROUND_CEIL, "s16 e-14", 22653},
        // A shorter constant passes on the samples of the first refinement, and fails on those chosen for itself.
        {makeFixedPoint(true, 17, -3, 1.517), makeFixedPoint(true, 32), FXP_ROUND_NEAR_CV, "s28 e-26", 101804147},
    };
    for (auto const& [input, output, rounding, type, word] : cases) {
        const NetSlopeAdjustQuantizer quantizer(kMicro64, input, output, rounding);
        EXPECT_EQ(textOf(quantizer.Type()), type) << textOf(input);
        EXPECT_EQ(std::ldexp(quantizer.Value(), -quantizer.Type().fixedExponent), word) << textOf(input);
    }
}

TEST(NetSlopeAdjustQuantizer, NeedsNoSearchForFloatingSidesAndEqualSlopes)
{
    // The exponents, such as -4 here, don't show in the expected values: the constant covers the
    // ratio of the slope adjustments, and powers of two stay outside it.
    constexpr fxpDataTypeProp fixed = makeFixedPoint(true, 16, -4, 1.1);
    constexpr fxpDataTypeProp scaledDouble = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -4, 1.1);
    struct {
        // For equal slopes between fixed-point types, the expected constant is 1 with the sign and
        // length of the input. A boolean input gets 8 unsigned bits.
        fxpDataTypeProp input, output, type;
        double value;
    } const cases[] = {
        {fixed, kDoubleType, kDoubleType, 1.1},
        {kDoubleType, fixed, kDoubleType, 1 / 1.1},
        {fixed, kSingleType, kSingleType, 1.1F},
        {scaledDouble, kSingleType, kDoubleType, 1.1},
        {kSingleType, scaledDouble, kDoubleType, 1 / 1.1},
        {fixed, makeFixedPoint(false, 8, 3, 1.1, 5.0), makeFixedPoint(true, 16), 1.0},
        {kBooleanType, makeFixedPoint(true, 16, -3), makeFixedPoint(false, 8), 1.0},
    };
    for (auto const& [input, output, type, value] : cases) {
        SCOPED_TRACE(textOf(input) + " into " + textOf(output));
        const NetSlopeAdjustQuantizer quantizer(kMicro64, input, output, FXP_ROUND_NEAR);
        EXPECT_EQ(quantizer.Value(), value);
        EXPECT_EQ(textOf(quantizer.Type()), textOf(type));
        EXPECT_EQ(quantizer.absErrorFromIdeal(), 0u);
    }
}

TEST(NetSlopeAdjustQuantizer, SearchesOnlyWhereTargetAndSwitchesAllow)
{
    const FxpClientFullPrecision micro16(fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 16, 16, HW_ROUND_ZERO));
    struct {
        char const* name;
        VarnexClientInterface const& client;
        // The options are bits. In these cases 2 turns the search on, and 4, 8 and 16 each take
        // one kind of input out of it again: one with another bias, one of half a word, and one
        // too long for a full scan. Later tests add 32, which turns the full scan off.
        int options, wordLength, exponent;
        double bias;
        bool isSearched;
    } const cases[] = {
        {"searched", kMicro64, 2, 12, 0, 0.0, true},
        {"null client", getNullClient(), 2, 12, 0, 0.0, false},
        {"ASIC", kAsic, 2, 12, 0, 0.0, false},
        {"long input", kMicro64, 2, 32, 0, 0.0, false},
        {"shifted out", kMicro64, 2, 12, -11, 0.0, false},
        {"shifted far up", kMicro64, 2, 12, 62, 0.0, false},
        {"switched off", kMicro64, 0, 12, 0, 0.0, false},
        {"other bias", kMicro64, 2, 12, 0, 0.5, true},
        {"other bias excluded", kMicro64, 2 + 4, 12, 0, 0.5, false},
        {"half a word", micro16, 2, 8, 0, 0.0, true},
        {"half a word excluded", micro16, 2 + 8, 8, 0, 0.0, false},
        {"too long for a full scan", kMicro64, 2, 13, 0, 0.0, true},
        {"too long for a full scan, excluded", kMicro64, 2 + 16, 13, 0, 0.0, false},
    };
    for (auto const& [name, client, options, wordLength, exponent, bias, isSearched] : cases) {
        SCOPED_TRACE(name);
        const TsScopedValue option(*TSFEAT_BetterSlopeQuantization, options);
        const NetSlopeAdjustQuantizer quantizer(client, makeFixedPoint(true, wordLength, exponent, 1.1, bias), kLong,
                                                FXP_ROUND_NEAR_CV);
        // The search can be seen by its result: for the inputs used here it needs more bits than
        // the input has.
        if (isSearched) {
            EXPECT_GT(quantizer.Type().wordLength, wordLength);
        } else {
            // Without a search, the ratio is rounded to the input's own length. For 1.1 in 12
            // signed bits the exponent is -10, and 1126.4 becomes 1126, so the value is 1126 /
            // 1024.
            EXPECT_EQ(textOf(quantizer.Type()), textOf(makeFixedPoint(true, wordLength, 2 - wordLength)));
            EXPECT_EQ(quantizer.Value(), std::ldexp(std::round(std::ldexp(1.1, wordLength - 2)), 2 - wordLength));
        }
    }
}

// Rounding down, no constant serves both signs: 1.1 * 10 needs one that isn't below, 1.1 * -10 one that isn't above.
constexpr fxpDataTypeProp kBothSigns = makeFixedPoint(true, 8, 0, 1.1);

TEST(NetSlopeAdjustQuantizer, FollowsTheSwitches)
{
    const auto wordLength = [](int aOptions, int aScannedBits) {
        // Both settings must be in place while Type() runs, since that is when the search happens.
        // They live until the return value has been computed.
        const TsScopedValue options(*TSFEAT_BetterSlopeQuantization, aOptions),
            scannedBits(*TSFEAT_SlopeQuantization_NumBitsPerfect, aScannedBits);
        return NetSlopeAdjustQuantizer(kMicro32, kBothSigns, kLong, FXP_ROUND_FLOOR).Type().wordLength;
    };
    const int best = wordLength(2, 12);
    EXPECT_GT(best, 8);
    EXPECT_EQ(wordLength(2, 0), 8) << "without a full scan";
    // Asks again after the scan was off: the 8 bits found without it must not be returned for this
    // setting, nor may the better constant be returned for the next one.
    EXPECT_EQ(wordLength(2, 12), best);
    EXPECT_EQ(wordLength(2 | 32, 12), 8) << "without a full scan";
}

/// When it is asked for its hardware the n-th time, turns the full scan off, and searches another slope if it is told
/// to. Another thread may do so at any time.
struct InterruptedClient final : FxpClientFullPrecision {
    // Has the same hardware as kMicro32, so that a constant remembered for this client would also
    // be found for kMicro32.
    InterruptedClient(int aCall, bool aSearches)
        : FxpClientFullPrecision(*kMicro32.getProductionHardware()), callsLeft(aCall), searches(aSearches)
    {
    }
    fxpProdHardware const* getProductionHardware() const override
    {
        // The count passes zero once and then goes negative, so the setting is changed a single
        // time.
        if (--callsLeft == 0) {
            TSFEAT_BetterSlopeQuantization->set(2 | 32);
            // Uses kMicro32 rather than this client, so the nested search doesn't count down or
            // interrupt itself.
            if (searches)
                NetSlopeAdjustQuantizer(kMicro32, makeFixedPoint(true, 8, 0, 1.3), kLong, FXP_ROUND_FLOOR).Value();
        }
        return FxpClientFullPrecision::getProductionHardware();
    }
    mutable int callsLeft;
    const bool searches;
};

TEST(NetSlopeAdjustQuantizer, RemembersNoConstantUnderAnotherSetting)
{
    const TsScopedValue options(*TSFEAT_BetterSlopeQuantization, 2);
    fxpDataTypeProp input = kBothSigns;
    const auto wordLength = [&](VarnexClientInterface const& aClient, int aOptions) {
        // Sets the options afresh for each call, because an interrupted search leaves the full
        // scan turned off.
        TSFEAT_BetterSlopeQuantization->set(aOptions);
        return NetSlopeAdjustQuantizer(aClient, input, kLong, FXP_ROUND_FLOOR).Type().wordLength;
    };
    // Moves the interruption to a later query of the hardware each time, so that the setting
    // changes at different stages of the work.
    for (int call = 1; call <= 4; ++call) {
        SCOPED_TRACE("interrupted at call " + std::to_string(call));
        input.dtoMode = fxpDataTypeDTOMode(2 * call); // so that the result isn't known yet
        wordLength(InterruptedClient(call, true), 2);
        // The search began with the full scan on. Had its longer constant been remembered under
        // the setting that was in force at its end, it would be returned here instead of 8 bits.
        EXPECT_EQ(wordLength(kMicro32, 2 | 32), 8);

        // Even modes above and odd ones here keep all eight inputs distinct.
        input.dtoMode = fxpDataTypeDTOMode(2 * call + 1);
        wordLength(InterruptedClient(call, false), 2);
        // The reverse case: a constant chosen after the scan was turned off must not pass for the
        // result of the setting under which the search began.
        EXPECT_GT(wordLength(kMicro32, 2), 8);
    }
}

TEST(NetSlopeAdjustQuantizer, TellsBytesFromBooleans)
{
    constexpr fxpDataTypeProp output = makeFixedPoint(true, 16, -4, 1.5);
    const NetSlopeAdjustQuantizer boolean(kMicro64, kBooleanType, output, FXP_ROUND_FLOOR);
    const NetSlopeAdjustQuantizer byte(kMicro64, kUint8Type, output, FXP_ROUND_FLOOR);
    // A boolean is just 0 or 1, so far fewer products have to round correctly than for the 256
    // values of a byte, and a shorter constant will do.
    EXPECT_LT(boolean.Type().wordLength, 8);
    EXPECT_GE(byte.Type().wordLength, 8);
    EXPECT_EQ(byte.absErrorFromIdeal(), 0u);
}

TEST(NetSlopeAdjustQuantizer, ScansNoMorePointsThanThereCanBe)
{
    const TsScopedValue options(*TSFEAT_BetterSlopeQuantization, 2);
    int shift = 0; // differs each time, so that no result comes from the cache
    // A 16-bit input has 65536 stored integers. 40 asks for a scan of far more than that, and -1
    // is no usable count; the constant must serve every input in each case.
    for (const int bits : {-1, 16, 40}) {
        const TsScopedValue perfect(*TSFEAT_SlopeQuantization_NumBitsPerfect, bits);
        const SmallCast cast = {9, 10, --shift, false, 16, FXP_ROUND_FLOOR};
        const NetSlopeAdjustQuantizer quantizer(kMicro64, makeFixedPoint(false, 16, shift, 9 / 8.0),
                                                makeFixedPoint(true, 32, 0, 10 / 8.0), cast.rounding);
        const int exponent = quantizer.Type().fixedExponent;
        // The exponent is the negated number of fraction bits, so scaling by it turns the value
        // back into the integer word that isServedBy expects.
        EXPECT_TRUE(cast.isServedBy(std::int64_t(std::ldexp(quantizer.Value(), -exponent)), -exponent)) << bits;
    }
}

TEST(NetSlopeAdjustQuantizer, SumsTheErrorsOfItsConstant)
{
    // 5/6 becomes 7/8 in three bits: only 7 * 5/6 = 5.8 rounds to another integer than 7 * 7/8 = 6.1.
    constexpr fxpDataTypeProp input = makeFixedPoint(false, 3, 0, 1.25), output = makeFixedPoint(true, 16, 0, 1.5);
    // The null client gets no search, so the constant is simply the nearest one: 5/6 * 8 = 6.67
    // becomes 7, in units of 1/8.
    const NetSlopeAdjustQuantizer nearest(getNullClient(), input, output, FXP_ROUND_FLOOR);
    EXPECT_EQ(nearest.Value(), 0.875);
    EXPECT_EQ(nearest.absErrorFromIdeal(), 1u);

    // A constant of more than 64 bits isn't measured.
    const NetSlopeAdjustQuantizer wide(kMicro64, makeFixedPoint(false, 100, 0, 1.25), output, FXP_ROUND_FLOOR);
    EXPECT_EQ(wide.Type().wordLength, 100);
    EXPECT_EQ(wide.absErrorFromIdeal(), 0u);
    const NetSlopeAdjustQuantizer belowOne(kMicro64, makeFixedPoint(false, 64), makeFixedPoint(true, 32, 0, 1.25),
                                           FXP_ROUND_FLOOR);
    EXPECT_EQ(belowOne.absErrorFromIdeal(), 0u) << "0.8 is measured as 1.6, in 65 bits";
}

TEST(NetSlopeAdjustQuantizer, IsEqualWhenTheAnswerMustBe)
{
    constexpr fxpDataTypeProp input = makeFixedPoint(true, 16, 0, 1.1);
    // A separate client object with equal hardware, so that equality can't rest on the client's
    // address.
    const FxpClientFullPrecision sameTarget(*kMicro64.getProductionHardware());
    // Differs from kMicro64 in nothing but how its division rounds.
    const FxpClientFullPrecision roundsDown(fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_FLOOR));
    const NetSlopeAdjustQuantizer quantizer(kMicro64, input, kLong, FXP_ROUND_FLOOR);
    // Each row changes one thing against the quantizer above. The output's length and the bias
    // don't matter here, but its sign does, as do the input's length, the rounding and the target.
    struct {
        char const* name;
        NetSlopeAdjustQuantizer other;
        bool isEqual;
    } const cases[] = {
        {"same", {sameTarget, input, kLong, FXP_ROUND_FLOOR}, true},
        {"simplest", {kMicro64, input, kLong, FXP_ROUND_SIMPLEST}, true},
        {"shorter output", {kMicro64, input, makeFixedPoint(true, 8), FXP_ROUND_FLOOR}, true},
        {"bias", {kMicro64, makeFixedPoint(true, 16, 0, 1.1, 3.0), kLong, FXP_ROUND_FLOOR}, true},
        {"towards zero", {kMicro64, input, kLong, FXP_ROUND_ZERO}, false},
        {"unsigned output", {kMicro64, input, makeFixedPoint(false, 32), FXP_ROUND_FLOOR}, false},
        {"shorter input", {kMicro64, makeFixedPoint(true, 15, 0, 1.1), kLong, FXP_ROUND_FLOOR}, false},
        {"other integers", {kMicro32, input, kLong, FXP_ROUND_FLOOR}, false},
        {"other division", {roundsDown, input, kLong, FXP_ROUND_FLOOR}, false},
    };
    for (auto const& [name, other, isEqual] : cases) EXPECT_EQ(quantizer == other, isEqual) << name;
}

TEST(NetSlopeAdjustQuantizer, DescribesItselfAsATestCase)
{
    const std::string dashes(76, '-');
    // The two targets differ in nothing but the line that builds the client; the rest of the text
    // must be the same.
    const auto textWith = [&](char const* aClientLine) {
        return "\n" + dashes +
               "\n"
               "Slope Adjust Quantization Type: SignalType: fixpt(0, 3, 1, -2, 0)\n"
               "Slope Adjust Quantized Value: 1.25\n" +
               dashes + "\n" + dashes +
               "\n"
               "KTTEST_F(testNetSlopeQuantization, TESTPOINT_NAME) {\n"
               "const fxpDataTypeProp inDtp(0, 3, 1.25, -3, 0);\n"
               "const fxpDataTypeProp outDtp(1, 16, 1.1000000000000001, 0, 0);\n"
               "const fxpModeRounding rndMode = fxpModeRounding::FXP_ROUND_FLOOR;\n" +
               aClientLine +
               "\nconst fxpDataTypeProp expQuantType(0, 3, 1, -2, 0);\n"
               "const double expQuantValue = 1.25;\n"
               "NetSlopeAdjust_Expected expQuant(expQuantType, expQuantValue);\n"
               "EXPECT_TRUE(quantizationChecker(client, inDtp, outDtp, "
               "rndMode,FeatureTestUtil::FeatureStatus::ENABLE_LARGEST_INT, expQuant, 0));\n"
               "}\n" +
               dashes + "\n" + dashes + "\n";
    };
    const auto textFor = [](VarnexClientInterface const& aClient) {
        // The bias of 7 is left out of the text, which shows 0 for the input. The ratio 1.25 / 1.1
        // is about 1.136, or 4.55 quarters, and becomes 5 quarters, the 1.25 in the text.
        return NetSlopeAdjustQuantizer(aClient, makeFixedPoint(false, 3, -3, 1.25, 7.0),
                                       makeFixedPoint(true, 16, 0, 1.1), FXP_ROUND_FLOOR)
            .toString();
    };
    EXPECT_EQ(textFor(getNullClient()),
              textWith("const VarnexClientInterface& client = FxpClientNull::getInstance();"));
    EXPECT_EQ(textFor(kMicro64), textWith("FxpClientInternalTest client(8, 16, 32, 64 );"));
}

TEST(NetSlopeAdjustQuantizer, PrintsWhatTheHookAsksForOnceASearch)
{
    const TsScopedValue options(*TSFEAT_BetterSlopeQuantization, 1);
    const TsScopedValue hook(*TSTH_NetSlopeQuantizerDebugging, 3);
    const NetSlopeAdjustQuantizer quantizer(kMicro32, kBothSigns, kLong, FXP_ROUND_FLOOR);
    // Capturing starts after the constructor, so the text must come from the search that Value()
    // sets off.
    testing::internal::CaptureStdout();
    quantizer.Value();
    const std::string printed = testing::internal::GetCapturedStdout();
    // The list of examined integers starts at -128, the lowest one of the 8-bit signed input.
    EXPECT_TRUE(printed.starts_with("Failed to find quantization\nStored Integers Examined:\n[-128, ")) << printed;
    EXPECT_TRUE(printed.ends_with("]\n" + quantizer.toString())) << printed;

    testing::internal::CaptureStdout();
    // An equal quantizer takes the remembered result, so there is no second search and nothing to
    // print.
    NetSlopeAdjustQuantizer(kMicro32, kBothSigns, kLong, FXP_ROUND_FLOOR).Value();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

} // namespace
