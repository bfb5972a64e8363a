/*
 * Checks a classifier that judges whether an addition or subtraction with casts on its inputs, its
 * accumulator and its output is equivalent to a simpler form. An Algorithm lists two ports, the
 * accumulator step, the output casts and whether to subtract; a port is a type, its casts and
 * optionally a type for its range. Each classifier offers two checks, CAO and CBO, which leave a
 * fail code and the output modes behind. Those results are remembered and one check may settle the
 * other, so the table tests use a fresh classifier for each check. Other tests look at the dump of
 * the canonical chains, at refused types and at the builder.
 */
#include "fx1/fxp_algo_classifiers/AlgoClassifierImpl.h"
#include "fx1/fxp_algo_classifiers/algorithm.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <climits>
#include <limits>

using namespace ClassifierTest;
using enum FXP::AlgoClassifier::DiagnosticsT;

namespace {

constexpr fxpModeRounding kZero = FXP_ROUND_ZERO, kNear = FXP_ROUND_NEAR, kCeil = FXP_ROUND_CEIL,
                          kFloor = FXP_ROUND_FLOOR, kSimplest = FXP_ROUND_SIMPLEST;
constexpr fxpModeOverflow kSaturate = FXP_OVERFLOW_SATURATE;
constexpr fxpDataTypeProp kDouble = kDoubleType, kSingle = kSingleType, kHalf = kHalfType;

/// The overflow mode's letter and the numbers of the rounding modes: "s43".
std::string modesOf(FXP::AlgoClassifier const& aClassifier)
{
    std::string text = aClassifier.getAlgoOutputOvMode() == FXP_OVERFLOW_WRAP ? "w" : "s";
    // Each mode is a single digit here, so the digits can be joined without a separator, and their
    // order is part of what the tests compare.
    for (const fxpModeRounding mode : aClassifier.getAlgoOutputRndMode()) text += std::to_string(mode);
    return text;
}

struct Answer {
    FXP::AlgoClassifier::DiagnosticsT code;
    std::string modes = {}; ///< not compared when empty
};

// Holds one algorithm with the expected outcome of each check, as seen when that check is the
// first one made.
struct Row {
    Algorithm algorithm;
    Answer cao, cbo;
};

/// Each check gets a classifier of its own, because one may decide the other.
void expectAnswers(std::vector<Row> const& aRows)
{
    for (auto const& [algorithm, cao, cbo] : aRows) {
        SCOPED_TRACE(algorithm.text());
        const auto after = algorithm.classify(), before = algorithm.classify();
        // The fail code doubles as the success code: a check returns true exactly when its code is
        // PASS. UNKNOWN also goes with a false return.
        EXPECT_EQ(after->checkCAO(), cao.code == PASS);
        EXPECT_EQ(after->getCAOFailCode(), cao.code);
        // The modes have to be read after the check, because it replaces those the classifier
        // started with.
        EXPECT_EQ(cao.modes.empty() ? "" : modesOf(*after), cao.modes);
        EXPECT_EQ(before->checkCBO(), cbo.code == PASS);
        EXPECT_EQ(before->getCBOFailCode(), cbo.code);
        EXPECT_EQ(cbo.modes.empty() ? "" : modesOf(*before), cbo.modes);
    }
}

/// The lines of the dump that show the chains, without their tabs.
std::string canonicalForm(Algorithm const& aAlgorithm)
{
    const TsScopedValue verbose(*TSTH_AlgoClassifierVerbose, 1);
    // With the hook on, print writes to standard output as well as returning the text. The capture
    // keeps that out of the test log, and it has to be ended before another one can start.
    testing::internal::CaptureStdout();
    std::string text = static_cast<FXP::AlgoClassifierImpl&>(*aAlgorithm.classify()).print("");
    testing::internal::GetCapturedStdout();
    // Keeps what lies between the first tab and the output type. For the sum dumped in the
    // printing test this leaves "uint8|[+]_w_f_uint16|uint8|=| -> [C]_s_n_uint8" once the tabs are
    // gone and the line breaks are bars.
    text = text.substr(0, text.find(" -> (*fOutType)")).substr(text.find('\t'));
    std::erase(text, '\t');
    std::ranges::replace(text, '\n', '|');
    return text;
}

} // namespace

TEST(AlgoClassifier, JudgesFixedPointAlgorithms)
{
    // Two bytes add up to at most 510, which nine bits hold and eight do not; that is why the
    // first two rows differ in the overflow mode of CBO. The word has sixteenths as its step and
    // 18 bits leave ample room for a sum of two.
    const Port byte = {u(8)}, word = {s(16, -4)};
    // An exact sum admits all seven rounding modes. Biases must add up: 3 + 2 = 5 suits a sum, 3 -
    // 2 = 1 a difference. Wrapping twice can equal wrapping once: 300 wraps to 44 in u(8) and
    // stays 44 in u(4, 2), and 300 goes there directly as 75 mod 16 = 11 steps of 4. Rounding to
    // zero breaks this for signed words: 2048.5 wraps to -2047.5, which becomes -2047 and then 1,
    // while the direct cast gives 2048 and then 0. In the input rows a narrower range rescues CAO
    // but not CBO.
    expectAnswers({
        {{byte, byte, {u(9), kNear, kSaturate}}, {PASS, "s4321056"}, {PASS, "w4321056"}},
        {{byte, byte, {u(8), kNear, kSaturate}}, {PASS, "s4321056"}, {PASS, "s4321056"}},
        {{byte, byte, {s(10)}, {}, true}, {PASS, "w4321056"}, {PASS, "w4321056"}},
        {{byte, byte, {u(9, 1), kSimplest, kSaturate}}, {FAIL_ACCUMULATOR, "s4"}, {PASS, "w43"}},
        {{byte, byte, {u(8, 1), kCeil, kSaturate}}, {FAIL_ACCUMULATOR}, {PASS, "s2"}},

        // Inputs
        {{{u(8), {{u(9)}}}, {u(8), {{u(9)}}}, {u(9)}}, {PASS}, {PASS}},
        {{{s(16, -4), {{s(16, -3)}}}, word, {s(18, -4)}}, {FAIL_INPUT1}, {FAIL_INPUT1}},
        {{word, {s(16, -4), {{s(15, -4)}}}, {s(18, -4)}}, {FAIL_INPUT2}, {FAIL_INPUT2}},
        {{word, {s(16, -4), {{s(15, -4)}}, s(15, -4)}, {s(18, -4)}}, {PASS}, {FAIL_INPUT2}},
        {{word, {s(16, -4), {{s(15, -4)}}, s(15, -5)}, {s(18, -4)}}, {FAIL_INPUT2}, {FAIL_INPUT2}},
        {{word, {s(16, -4), {{s(20, -4, 1, 1)}}}, {s(18, -4)}}, {FAIL_INPUT2}, {FAIL_INPUT2}},
        {{{s(16), {{s(8)}}}, {s(16), {{s(8)}}}, {s(8)}}, {FAIL_ACCUMULATOR}, {PASS, "w4321056"}},

        // Slopes and biases
        {{{u(8, 0, 1, 3)}, {u(8, 0, 1, 2)}, {u(9, 0, 1, 5)}}, {PASS}, {PASS}},
        {{{u(8, 0, 1, 3)}, {u(8, 0, 1, 2)}, {s(10, 0, 1, 1)}, {}, true}, {PASS}, {PASS}},
        {{{u(8, 0, 1, 3)}, {u(8, 0, 1, 2)}, {s(10, 0, 1, 5)}, {}, true}, {FAIL_OUTPUT}, {FAIL_BIAS}},
        {{byte, {u(8, 0, 1.5)}, {u(9), kNear, kSaturate}}, {FAIL_ACCUMULATOR}, {PASS, "s1"}},
        {{byte, {u(8, 0, 1.5)}, {u(9)}, {{u(12)}}}, {FAIL_ACCUMULATOR}, {FAIL_NO_IDEAL}},
        {{byte, byte, {u(9)}, {{u(12, 0, 1, 1)}}}, {FAIL_OUTPUT}, {FAIL_OUTPUT}},

        // Outputs
        {{byte, byte, {u(9)}, {{u(8), kNear, kSaturate}}}, {PASS, "s4321056"}, {PASS, "s4321056"}},
        {{byte, byte, {u(9)}, {{u(8, 1), kNear, kSaturate}}}, {PASS, "s1"}, {FAIL_ACCUMULATOR}},
        {{byte, byte, {u(8)}, {{u(16)}}}, {FAIL_OUTPUT, "w4321056"}, {FAIL_ACCUMULATOR}},
        {{word, word, {s(18, -4)}, {{s(18, -3)}, {s(16, -1)}}}, {PASS, "w43"}, {FAIL_OUTPUT}},
        {{word, word, {s(18, -4)}, {{s(18, -3)}, {s(16, -1), kNear}}}, {FAIL_OUTPUT, "w43"}, {FAIL_OUTPUT}},
        {{word, word, {s(16, -4), kFloor, kSaturate}, {{s(12, -4), kFloor, kSaturate}}}, {PASS}, {FAIL_ACCUMULATOR}},
        {{word, word, {s(16, -4), kFloor, kSaturate}, {{s(12, -4)}}}, {FAIL_OUTPUT, "w4321056"}, {FAIL_ACCUMULATOR}},
        {{byte, byte, {u(8)}, {{u(4, 2), kZero}}}, {PASS, "w0"}, {FAIL_ACCUMULATOR}},
        {{word, word, {s(16, -4)}, {{s(8), kZero}}}, {FAIL_OUTPUT, "w0"}, {FAIL_ACCUMULATOR}},
        {{word, word, {s(16, -4)}, {{u(8, -4)}}}, {FAIL_OUTPUT}, {FAIL_ACCUMULATOR}},
        {{byte, byte, {u(9)}, {{u(4, 2), kNear}, {u(9)}}}, {FAIL_OUTPUT, "w4321056"}, {FAIL_OUTPUT}},
        {{word, word, {s(18, -4)}, {{s(18, -2)}, {s(10, -4), kFloor, kSaturate}, {s(6, -2), kFloor, kSaturate}}},
         {FAIL_OUTPUT, "w43"},
         {FAIL_OUTPUT}},

        // 1 rounds up to 1024, which a signed word of one bit does not hold.
        {{byte, byte, {u(9)}, {{s(1, 10), kCeil, kSaturate}}}, {PASS, "s2"}, {FAIL_ACCUMULATOR}},
        {{byte, byte, {s(1, 10), kCeil, kSaturate}}, {FAIL_ACCUMULATOR}, {PASS, "s2"}},
        // The range describes the values before the reinterpretation; after it, the cast floors 15/16 to 0.
        {{{u(8), {readAs(u(8, -4)), {u(8)}}, u(4)}, {u(8), {readAs(u(8, -4)), {u(8)}}, u(4)}, {u(9)}},
         {FAIL_ACCUMULATOR},
         {FAIL_INPUT1}},
        // The values 100 to 115 take four bits in their range, but more in the port's type.
        {{{u(8), {{u(4)}}, u(4, 0, 1, 100)}, byte, {u(9, 0, 1, 100)}}, {FAIL_INPUT1}, {FAIL_INPUT1}},
    });
}

// The whole table runs with the switch off and on and expects the same answers, so a row whose
// result depends on the switch belongs in the next test.
TEST(AlgoClassifier, JudgesFloatingPointAlgorithmsWhateverTheSwitchSays)
{
    const Port wide = {kDouble}, narrow = {kSingle}, half = {kHalf}, byte = {u(8)};
    for (const int value : {0, 1}) {
        const TsScopedValue mixedTypes(*TSFEAT_OneLayerCastMixTypesClassification, value);
        // The limits follow from the precision of the formats. Single has 24 significant bits, so
        // s(25) passes through it unchanged and s(26) does not; half has 11, which separates u(11)
        // from u(12). The operation itself can round too: two s(25) inputs in single reach
        // -16777216 - 16777215 = -33554431, which needs 25 bits, so that row fails unless one
        // operand is a double or the accumulator is one.
        expectAnswers({
            // No casts
            {{wide, half, {kDouble, kNear, kSaturate}}, {PASS, "s1"}, {PASS, "s1"}},
            {{narrow, wide, {kSingle}}, {FAIL_OUTPUT}, {FAIL_OUTPUT}},
            {{half, half, {kHalf}}, {PASS, "w3"}, {PASS, "w3"}},
            {{half, narrow, {kHalf}}, {FAIL_OUTPUT}, {FAIL_ACCUMULATOR}},
            {{byte, byte, {kSingle, kNear, kSaturate}}, {PASS, "w4321056"}, {PASS, "w4321056"}},
            {{{s(32)}, narrow, {kSingle}}, {FAIL_OUTPUT}, {PASS}},
            {{narrow, byte, {s(32)}}, {FAIL_OUTPUT}, {FAIL_OUTPUT}},

            // Floating point throughout
            {{{kSingle, {{kDouble, kNear}}}, wide, {kDouble, kNear}}, {PASS, "w1"}, {PASS, "w1"}},
            {{{kDouble, {{kSingle}}}, narrow, {kSingle}}, {FAIL_ACCUMULATOR}, {PASS}},
            {{narrow, narrow, {kDouble, kCeil}, {{kSingle, kNear, kSaturate}}}, {PASS, "w2"}, {PASS, "s1"}},
            {{half, half, {kSingle}, {{kHalf}}}, {PASS}, {PASS}},
            {{narrow, wide, {kDouble}, {{kSingle}}}, {FAIL_NO_IDEAL}, {UNKNOWN}},
            {{narrow, narrow, {kSingle}, {{kDouble}}}, {FAIL_NO_IDEAL}, {UNKNOWN}},

            // An accumulator that holds every sum acts as fixed point, and the simplest cast out of it truncates.
            {{{s(8, -2)}, byte, {kDouble}, {{s(8), kSimplest, kSaturate}}}, {PASS, "s0"}, {FAIL_ACCUMULATOR}},

            // A cast through floating point is exact up to its precision, not up to its word length.
            {{{s(25), {{kSingle}, {s(32)}}}, byte, {s(33)}}, {PASS}, {FAIL_INPUT1}},
            {{{s(26), {{kSingle}, {s(32)}}}, byte, {s(33)}}, {FAIL_INPUT1}, {FAIL_INPUT1}},
            {{byte, {u(11), {{kHalf}, {s(32)}}}, {s(33)}}, {PASS}, {FAIL_INPUT2}},
            {{byte, {u(12), {{kHalf}, {s(32)}}}, {s(33)}}, {FAIL_INPUT2}, {FAIL_INPUT2}},

            // A double or single operand makes the operation floating point, so it must be exact there.
            {{{s(25), {{kSingle}}}, {s(25), {{kSingle}}}, {s(31)}, {{s(33)}}}, {FAIL_ACCUMULATOR}, {FAIL_INPUT1}},
            {{{s(25), {{kSingle}}}, {s(25), {{kDouble}}}, {s(31)}, {{s(33)}}}, {PASS}, {FAIL_INPUT1}},
            {{{s(25), {{kSingle}}}, {s(25), {{kSingle}}}, {kDouble}, {{s(33)}}}, {PASS}, {FAIL_INPUT1}},
            {{{s(54)}, {s(54), {{kDouble}}}, {s(60)}, {{s(62)}}, true}, {FAIL_ACCUMULATOR}, {FAIL_INPUT2}},
            {{{u(24)}, {u(24), {{kSingle}}}, {s(31)}, {{s(33)}}, true}, {PASS}, {FAIL_INPUT2}},
            {{{kSingle, {}, s(25)}, {s(25)}, {s(31)}, {{s(33)}}}, {FAIL_ACCUMULATOR}, {FAIL_OUTPUT}},
            // Where a sum of this size saturates, its last bits don't matter.
            {{{s(24), {{kSingle}}}, {s(30)}, {s(31)}, {{s(24), kNear, kSaturate}}}, {PASS}, {FAIL_INPUT1}},
            {{{s(24), {{kSingle}}}, {s(30)}, {s(31)}, {{s(24), kNear}}}, {FAIL_ACCUMULATOR}, {FAIL_INPUT1}},
        });
    }
}

TEST(AlgoClassifier, SwitchAdmitsMixedTypesInSimpleForm)
{
    // There is no column for CBO with the switch off, because each of these rows then expects
    // UNKNOWN.
    struct MixedRow {
        Algorithm algorithm;
        Answer caoOff, caoOn, cboOn;
    };
    const Port byte = {u(8)};
    // The first row can pass because a double holds each sum up to 510. With a u(8) accumulator
    // the sum 256 has already wrapped to 0 before the double sees it, so the switch does not help.
    // In the last row 100 to 103 saturate to 7 on the way in, although the true sums, 0 to 6,
    // would fit three bits.
    const MixedRow rows[] = {
        {{byte, byte, {u(9), kNear}, {{kDouble, kSimplest, kSaturate}}},
         {FAIL_OUTPUT, "w1"},
         {PASS, "w4321056"},
         {PASS, "w4321056"}},
        {{{s(32)}, byte, {s(33)}, {{kSingle, kSimplest, kSaturate}}}, {FAIL_OUTPUT}, {PASS, "s3"}, {FAIL_ACCUMULATOR}},
        {{byte, byte, {u(8)}, {{kDouble}}}, {FAIL_OUTPUT}, {FAIL_OUTPUT}, {FAIL_ACCUMULATOR}},
        {{{u(8), {{kDouble, kNear}}}, {kDouble}, {kDouble, kNear}}, {FAIL_NO_IDEAL}, {PASS, "w1"}, {PASS, "w1"}},
        {{{s(32), {{kSingle}}}, {kSingle}, {kSingle}}, {FAIL_ACCUMULATOR}, {FAIL_ACCUMULATOR}, {PASS}},
        {{{kSingle}, {s(16)}, {kSingle}, {{s(16)}}}, {FAIL_NO_IDEAL}, {FAIL_NO_IDEAL}, {FAIL_OUTPUT}},
        {{{kSingle}, {s(16)}, {kSingle}, {{kDouble}}}, {FAIL_NO_IDEAL}, {FAIL_NO_IDEAL}, {FAIL_ACCUMULATOR}},
        {{byte, byte, {u(9)}, {{kHalf}}}, {FAIL_OUTPUT}, {FAIL_OUTPUT}, {FAIL_ACCUMULATOR}},
        // A single holds the sum, but not the second input.
        {{{u(2, 7, 1, 0x1p30)}, {u(2, 0, 1, -0x1p30)}, {kSingle}, {{kDouble}}}, {FAIL_OUTPUT}, {FAIL_OUTPUT}, {PASS}},
        // The accumulator holds the sum, but the first input saturates on its way there.
        {{{u(2, 0, 1, 100), {{u(3), kFloor, kSaturate}}}, {u(2, 0, 1, -100)}, {u(3), kFloor, kSaturate}, {{kDouble}}},
         {FAIL_INPUT1},
         {FAIL_INPUT1},
         {PASS}},
    };
    for (auto const& [algorithm, caoOff, caoOn, cboOn] : rows) {
        // This call does not set the switch but counts on its being off by default. The scoped
        // value below lasts until the end of the iteration, so the next row starts with the switch
        // off again.
        expectAnswers({{algorithm, caoOff, {UNKNOWN}}});
        const TsScopedValue mixedTypes(*TSFEAT_OneLayerCastMixTypesClassification, 1);
        expectAnswers({{algorithm, caoOn, cboOn}});
    }
}

TEST(AlgoClassifier, ChecksRememberTheirAnswersAndTwoBranchesDecideTheOtherCheck)
{
    const auto sum = Algorithm{{u(8)}, {u(8)}, {u(9), kNear, kSaturate}}.classify();
    // Before any check the classifier reports the modes the sum was created with.
    EXPECT_EQ(modesOf(*sum), "s1");
    EXPECT_TRUE(sum->checkCAO());
    // A passed CAO leaves the other check undecided, so the code is still UNKNOWN here.
    EXPECT_EQ(sum->getCBOFailCode(), UNKNOWN);
    EXPECT_TRUE(sum->checkCBO());
    // The repeated call returns the remembered answer without a new analysis. A new one would
    // bring back "s4321056", the modes of CAO for this sum, and the next expectation would fail.
    EXPECT_TRUE(sum->checkCAO());
    EXPECT_EQ(modesOf(*sum), "w4321056") << "those of the latest analysis";

    const auto floating = Algorithm{{kSingle}, {kSingle}, {kSingle}, {{kDouble}}}.classify();
    // The order matters: CBO comes first here and settles CAO as FAIL_OUTPUT. When CAO is asked
    // first for the same types, as in the floating-point table, the code is FAIL_NO_IDEAL.
    EXPECT_FALSE(floating->checkCBO());
    EXPECT_FALSE(floating->checkCAO());
    EXPECT_EQ(floating->getCAOFailCode(), FAIL_OUTPUT);

    const TsScopedValue mixedTypes(*TSFEAT_OneLayerCastMixTypesClassification, 1);
    const auto half = Algorithm{{u(8)}, {u(8)}, {u(9)}, {{kHalf}}}.classify();
    // With the switch on and a half as output, the influence runs the other way: the failed CAO
    // sets the code of CBO, which is read without calling checkCBO.
    EXPECT_FALSE(half->checkCAO());
    EXPECT_EQ(half->getCBOFailCode(), FAIL_ACCUMULATOR);
}

TEST(AlgoClassifier, CreationRefusesWhatItCannotReasonAbout)
{
    // One answer is enough, since a refusal at creation applies to both checks.
    struct Refusal {
        Algorithm algorithm;
        Answer answer;
    };
    const Port byte = {u(8)};
    const Step sum = {u(9), kNear, kSaturate};
    // The rows show an order of precedence: in the first one the accumulator is reported although
    // the first input is refused as well, and in the second the first input comes before the
    // second. Refused types leave no rounding modes, hence "w" alone, while a refused
    // reinterpretation keeps the modes of the sum or of the last cast. In the row with INT_MAX,
    // normalizing the slope 5 to 1.25 would add 2 to an exponent that has no room left.
    const Refusal refusals[] = {
        {{{kBooleanType}, byte, {scaledDouble(u(9)), kNear, kSaturate}}, {FAIL_ACCUMULATOR, "w"}},
        {{{kBooleanType}, {kBooleanType}, sum}, {FAIL_INPUT1, "w"}},
        {{byte, {u(8), {{makeType(FXP_MODE_HALF, true, 15)}}}, sum}, {FAIL_INPUT2, "w"}},
        {{byte, byte, sum, {{kBooleanType}}}, {FAIL_OUTPUT, "w"}},
        {{{u(0, 0, 1, 1)}, byte, sum}, {FAIL_INPUT1, "w"}},
        {{byte, {u(65536)}, sum}, {FAIL_INPUT2, "w"}},
        {{byte, byte, sum, {{u(8, -65536)}}}, {FAIL_OUTPUT, "w"}},
        {{byte, byte, {u(8, INT_MAX, 5)}}, {FAIL_ACCUMULATOR, "w"}},
        // A reinterpretation does not pass a cast from or to floating point, nor leave the range of exponents.
        {{byte, {kDouble, {{s(8)}, readAs(s(8, -4))}}, sum}, {FAIL_INPUT2, "s1"}},
        {{{s(32), {{kSingle}, readAs(s(32))}}, byte, sum}, {FAIL_INPUT1, "s1"}},
        {{byte, byte, sum, {readAs(u(9, -1)), {kDouble, kCeil}}}, {FAIL_OUTPUT, "w2"}},
        {{{u(8, 65535), {{u(8)}, readAs(u(8, 1))}}, byte, sum}, {FAIL_INPUT1, "s1"}},
    };
    for (auto const& [algorithm, answer] : refusals) {
        expectAnswers({{algorithm, answer, answer}});
        const auto classifier = algorithm.classify();
        // The code is already set although neither check has been called on this classifier.
        EXPECT_EQ(classifier->getCAOFailCode(), answer.code) << algorithm.text();
        // Clearing the code must not revive a refused classifier. Both checks run in the next
        // line, because the || reaches the second only when the first returns false, as expected.
        classifier->setFailCode(UNKNOWN);
        EXPECT_FALSE(classifier->checkCAO() || classifier->checkCBO()) << algorithm.text();
    }
    // The extremes that are still accepted: 65535 bits and an exponent of -65535. A word length of
    // 0 is refused for a port's type but allowed here for its range.
    expectAnswers({{{{u(65534, -65535), {}, u(0, 0, 1, 1)}, {u(8, -65535)}, {u(65535, -65535)}}, {PASS}, {PASS}}});
}

// A script can pass any of these numbers. Above all, the sanitizers must stay silent.
TEST(AlgoClassifier, SurvivesAbsurdScalingsAndNeverPassesANaN)
{
    constexpr double kInf = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();
    const TsScopedValue mixedTypes(*TSFEAT_OneLayerCastMixTypesClassification, 1);
    // Three lengths, three exponents, six slopes and five biases make 270 scalings, each used in
    // three algorithms.
    for (const int wordLength : {1, 129, 65535})
        for (const int exponent : {-65535, 0, 65535})
            for (const double slope : {1.0, 1.5, 0.0, -1.5, kInf, kNaN})
                for (const double bias : {0.0, 0.3, -1e308, kInf, kNaN}) {
                    const fxpDataTypeProp odd = s(wordLength, exponent, slope, bias), plain = s(65535, exponent, slope);
                    // The three shapes send the odd scaling through the ranges, through a
                    // floating-point accumulator, and through reinterpretations on both sides.
                    const Algorithm algorithms[] = {
                        {{plain, {}, odd}, {odd, {}, plain}, {odd}, {{plain}}},
                        {{odd}, {odd}, {kDouble}, {{odd}}},
                        {{odd, {{plain}, readAs(odd)}}, {kSingle, {}, odd}, {plain}, {readAs(odd), {plain}}},
                    };
                    for (Algorithm const& algorithm : algorithms) {
                        const auto classifier = algorithm.classify();
                        const bool isEquivalent = classifier->checkCAO();
                        classifier->checkCBO();
                        // Whether an algorithm passes is left open; what is ruled out is a CAO
                        // pass with a NaN in the slope or bias. The result of checkCBO is ignored,
                        // as it only has to return.
                        EXPECT_FALSE(isEquivalent && (std::isnan(slope) || std::isnan(bias))) << algorithm.text();
                    }
                }
}

TEST(AlgoClassifier, BringsChainsIntoCanonicalForm)
{
    const Port byte = {u(8)};
    const Step sum = {s(32), kNear};
    // The reinterpretation row can be traced by hand. Its cast ends in steps of 1/4 with bias 1,
    // which are then read as steps of 3 with bias 2, a factor of 12. Moved to the front, the first
    // step of 1/64 becomes 12/64 = 0.1875 = 1.5 * 2^-3, and the bias (0 - 1) * 12 + 2 = -10. In
    // the last two rows a single holds each difference of two bytes, but not each sum of a byte
    // and a u(24), which can reach 16777470 and need 25 bits.
    const std::pair<Algorithm, char const*> rows[] = {
        // Widening casts go; slopes are normalized.
        {{{u(8), {{s(16)}, {s(20, -2)}}}, {u(8, -3, 5)}, sum, {{s(40)}, {s(48)}}},
         "uint8|[+]_w_n_int32|ufix8_F1p25_En1|=| -> [C]_w_f_sfix48"},
        // The reinterpretations move to the front and into the port's type.
        {{{s(16, -4), {readAs(s(16, -6)), {s(8, -2, 1, 1), kCeil, kSaturate}, readAs(s(8, 1, 1.5, 2))}}, byte, sum},
         "sfix16_F1p5_En3_Bn10 -> [C]_s_ce_sfix8_F1p5_E1_B2|[+]_w_n_int32|uint8|=| -> [C]_w_n_int32"},
        // One that changes the container is a wrapping cast.
        {{byte, {s(16, -4), {readAs(u(8, -1))}}, sum, {}, true},
         "uint8|[-]_w_n_int32|sfix16_En1 -> [C]_w_f_ufix8_En1|=| -> [C]_w_n_int32"},
        // On the output side they move to the end and are dropped.
        {{byte, byte, sum, {readAs(s(32, -1)), readAs(s(32, -4)), {s(8, -1), kZero}, readAs(s(8, 5))}},
         "uint8|[+]_w_n_int32|uint8|=| -> [C]_w_z_sfix8_E3"},
        {{byte, byte, sum, {readAs(s(32, -4))}}, "uint8|[+]_w_n_int32|uint8|=|"},
        // A last cast to floating point is kept, and the operation then takes place in that type.
        {{{kHalf, {{kHalf}, {kSingle}}}, {kSingle, {{kSingle}}}, sum},
         "half -> [C]_w_f_single|[+]_w_n_single|single|=| -> [C]_w_n_int32"},
        {{{kSingle, {{kDouble}}}, {kSingle}, sum},
         "single -> [C]_w_f_double|[+]_w_n_double|single|=| -> [C]_w_n_int32"},
        // A floating-point accumulator narrows to the ideal type when it holds that.
        {{byte, byte, {kSingle}, {{s(8), kSimplest}}, true}, "uint8|[-]_w_f_sfix10|uint8|=| -> [C]_w_z_int8"},
        {{byte, {u(24)}, {kSingle}, {{s(8), kSimplest}}}, "uint8|[+]_w_f_single|ufix24|=| -> [C]_w_s_int8"},
    };
    for (auto const& [algorithm, expected] : rows) EXPECT_EQ(canonicalForm(algorithm), expected) << algorithm.text();
}

TEST(AlgoClassifier, PrintsItsStateOnlyWhenTheHookAsks)
{
    const auto classifier = Algorithm{{u(8), {}, u(4)}, {u(8)}, {u(16)}, {{u(8), kNear, kSaturate}}}.classify();
    auto const& impl = static_cast<FXP::AlgoClassifierImpl&>(*classifier);
    classifier->checkCAO();
    testing::internal::CaptureStdout();
    // The silent call runs inside the capture too, so the comparison with the captured output also
    // shows that it printed nothing.
    const std::string silence = impl.print("sum");
    const TsScopedValue verbose(*TSTH_AlgoClassifierVerbose, 1);
    // The name contains a percent sign to show that it is printed as text and not taken as a
    // format.
    const std::string text = impl.print("100%d");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), text);
    EXPECT_EQ(silence, "");
    // The ideal type has nine bits because 15 + 255 = 270; the 16-bit accumulator holds it, the
    // 8-bit output does not. The second port has no range of its own, so its type is shown. CAO
    // has passed with code 8, and CBO, which was not asked, is still at 7.
    EXPECT_EQ(text, "\n\nC>> (100%d) {\n\tuint8\n\t[+]_w_f_uint16\n\tuint8\n\t=\n"
                    "\t -> [C]_s_n_uint8 -> (*fOutType) uint8\n"
                    "\tTia (isvalid = 1) = ufix9\n\tisAccSupersetOfIdeal = 1\n\tisOutputSupersetOfIdeal = 0\n"
                    "\tinRangeT1 = ufix4\n\tinRangeT2 = uint8\n"
                    "\tisAccSupersetOfInputs = 1\n\tisOutputSupersetOfInputs = 1\n"
                    "\t(PASS = 8; UNKNOWN = 7) \n\t    fCAOFailureCode = 8; \n\t    fCBOFailureCode = 7\nC>>}\n\n");
}

TEST(AlgoClassifierBuilder, RecordsInOrderAndOutlivesItsClassifiers)
{
    const FXP::AlgoClassifierBuilder builder;
    // Each call builds a classifier from what the builder has recorded so far.
    const auto create = [&] { return builder.createAddAlgoClassifier(s(32), kFloor, FXP_OVERFLOW_WRAP); };
    const auto plain = create();

    // Port 1 becomes: read as sixteenths, drop the fraction, read as halves.
    builder.addInputReinterp(1, s(12, -1));
    // The Front variants put a step before those already recorded, so this chain is built from its
    // last step to its first.
    builder.addInputCastFront(1, s(12), kFloor, kSaturate);
    builder.addInputReinterpFront(1, s(16, -4));
    builder.addOutputCast(s(8), kNear, kSaturate);
    // Ports are numbered 0 and 1. The refused calls come before the next classifier is created, so
    // a partial change to the builder would show up in the types below.
    for (const int port : {-1, 2}) {
        EXPECT_THROW(builder.setInputType(port, u(8), boost::none), std::out_of_range);
        EXPECT_THROW(builder.addInputCast(port, u(8), kFloor, kSaturate), std::out_of_range);
        EXPECT_THROW(builder.addInputCastFront(port, u(8), kFloor, kSaturate), std::out_of_range);
        EXPECT_THROW(builder.addInputReinterp(port, u(8)), std::out_of_range);
        EXPECT_THROW(builder.addInputReinterpFront(port, u(8)), std::out_of_range);
        EXPECT_THROW(plain->getAlgoInputType(port), std::out_of_range);
    }
    const auto changed = create();

    EXPECT_EQ(textOf(changed->getAlgoInputType(0)), "s16 e0");
    // The reinterpretations have merged into the port's type. Sixteenths are 2^-4, and reading
    // whole steps as halves multiplies by 2^-1, which gives the exponent -5.
    EXPECT_EQ(textOf(changed->getAlgoInputType(1)), "s16 e-5");
    EXPECT_EQ(textOf(changed->getAlgoOutputType()), "s8 e0");
    // The classifier created before the recording keeps its types, so later calls on the builder
    // do not reach it.
    EXPECT_EQ(textOf(plain->getAlgoInputType(1)), "s16 e0");
    EXPECT_EQ(textOf(plain->getAlgoOutputType()), "s32 e0");
}
