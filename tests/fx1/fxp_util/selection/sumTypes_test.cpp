/*
 * Checks the types chosen for adding up a block's inputs: the output of a sum, the accumulator in
 * between, and the difference in a prelookup. The tables give one expected type for each of three
 * targets, which reach the code through a client or, for the prelookup, a block. A random test
 * works out the exact range of many sums in integers and compares it with the accumulator, which
 * must be neither too short nor a bit too long. Another test lets a client refuse an invalid input
 * and looks at what is left in the results.
 */
#include <ktvarnex/fx1/fxp_util/selection/sumTypes.h>

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/castClient.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktplatform/diagnostic.h>
#include <ktplatform/exception.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

using VARNEX::FxpVector;

namespace {

/// Each row of the tables has one expected result for each of these targets.
const std::array<fxpProdHardware, 3> kTargets = {micro64(), micro32(), fxpProdHardware::getASICTypeHardware()};

TEST(SumOutputType, IsAsLongAsTheLongestInput)
{
    // The two microprocessors raise a length to an integer they have, so 12 bits become 16, while
    // programmable logic keeps 12. Where u(16) meets s(16), the length stays at 16 and the lowest
    // bit rises from 1 to 2: 65535 would need 17 signed bits, but half of it, rounded down, is
    // 32767 and fits.
    const struct {
        char const* name;
        std::vector<fxpDataTypeProp> inputs;
        std::array<fxpDataTypeProp, 3> expected;
    } kCases[] = {
        {"one input", {s(16)}, {s(16), s(16), s(16)}},
        {"no such integer", {s(12, -3), s(8, -3)}, {s(16, -3), s(16, -3), s(12, -3)}},
        {"the sign costs the lowest bit", {u(16), s(16)}, {s(16, 1), s(16, 1), s(16, 1)}},
        {"several words", {s(33), s(16)}, {s(64), s(64), s(33)}},
        {"booleans count", {kBooleanType, kBooleanType}, {u(8), u(8), u(1)}},
        {"a scaled double",
         {s(16), scaledDouble(s(16))},
         std::array{scaledDouble(s(16)), scaledDouble(s(16)), scaledDouble(s(16))}},
        {"a single", {s(16), kSingleType}, {kSingleType, kSingleType, kSingleType}},
    };
    for (auto const& [name, inputs, expected] : kCases)
        for (std::size_t target = 0; target < kTargets.size(); ++target) {
            TargetClient client(kTargets[target]);
            fxpDataTypeProp type;
            EXPECT_EQ(fxpSelectSumBlockOutDataType(client, &type, inputs.data(), int(inputs.size())), nullptr);
            EXPECT_EQ(textOf(type), textOf(expected[target])) << name << ", target " << target;
        }
}

struct Accumulator {
    fxpDataTypeProp type;
    // Bits that the output would drop as well don't count. On the 32-bit target, the 40 bits of
    // two s(39) shrink to 32: for an s(16) output that wraps this stays false, and for one that
    // saturates it is true, because the lost bits decide whether to saturate.
    bool areBitsDiscarded = false;
};

struct Sum {
    char const* name;
    fxpDataTypeProp out;
    std::vector<fxpDataTypeProp> inputs;
    // One sign for each input, at the same index.
    std::vector<fxpSign> signs;
    fxpModeOverflow overflow;
    std::array<Accumulator, 3> expected;
};

constexpr fxpSign kPlus = FXP_SIGN_PLUS, kMinus = FXP_SIGN_MINUS;
constexpr fxpModeOverflow kWrap = FXP_OVERFLOW_WRAP, kSaturate = FXP_OVERFLOW_SATURATE;

const Sum kSums[] = {
    {"two equal inputs",
     s(16, -4),
     {s(16, -4), s(16, -4)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(32, -4)}, {s(32, -4)}, {s(17, -4)}}}},
    {"unsigned difference", u(8), {u(8), u(8)}, {kPlus, kMinus}, kSaturate, {{{s(32)}, {s(32)}, {s(9)}}}},
    {"nothing but subtracted", s(16), {u(8)}, {kMinus}, kSaturate, {{{s(32)}, {s(32)}, {s(9)}}}},
    {"biases cancel",
     s(16, 0, 1, 2),
     {s(16, 0, 1, 3), s(16, 0, 1, -1)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(32, 0, 1, 2)}, {s(32, 0, 1, 2)}, {s(17, 0, 1, 2)}}}},
    {"biases reach 65536",
     s(16),
     {s(16, 0, 1, 3), s(16, 0, 1, -1)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(32)}, {s(32)}, {s(18)}}}},
    {"a bias below the lowest bit",
     u(8),
     {u(8, 0, 1, 0.25)},
     {kPlus},
     kSaturate,
     {{{u(32, -2)}, {u(32, -2)}, {u(10, -2)}}}},
    {"slope of the output",
     s(16, 2, 1.5),
     {s(8, 2, 1.5), s(8, 2, 1.5)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(32, 2, 1.5)}, {s(32, 2, 1.5)}, {s(9, 2, 1.5)}}}},
    {"another slope",
     s(16),
     {s(8, 0, 1.5), s(8)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(32, -1)}, {s(32, -1)}, {s(11, -1)}}}},
    {"40 bits, wrapping", s(16), {s(39), s(39)}, {kPlus, kPlus}, kWrap, {{{s(32)}, {s(32)}, {s(40)}}}},
    {"40 bits, saturating", s(16), {s(39), s(39)}, {kPlus, kPlus}, kSaturate, {{{s(64)}, {s(32), true}, {s(40)}}}},
    {"fractions go first", s(16), {s(39, -4), s(39, -4)}, {kPlus, kPlus}, kWrap, {{{s(32)}, {s(32)}, {s(40, -4)}}}},
    {"never shorter than the output",
     s(48),
     {s(48), s(48)},
     {kPlus, kPlus},
     kWrap,
     {{{s(64)}, {s(48), true}, {s(49)}}}},
    {"129 bits",
     s(128),
     {s(128), s(128)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(128), true}, {s(128), true}, {s(128), true}}}},
    {"a negative sum wraps into all 128 bits",
     u(128),
     {u(128)},
     {kMinus},
     kWrap,
     {{{u(128), true}, {u(128), true}, {u(128), true}}}},
    {"a negative sum saturates at 0",
     u(128),
     {u(8), u(128)},
     {kPlus, kMinus},
     kSaturate,
     {{{u(32), true}, {u(32), true}, {u(8), true}}}},
    {"180 bits",
     s(16),
     {s(100, -40), s(100, 40)},
     {kPlus, kPlus},
     kSaturate,
     {{{s(64), true}, {s(32), true}, {s(128), true}}}},
    {"a bias of three bits", s(16), {s(8, 3, 1, 5)}, {kPlus}, kSaturate, {{{s(32)}, {s(32)}, {s(11)}}}},
    {"a scaled double keeps one of them",
     s(16),
     {scaledDouble(s(8, 3, 1, 5))},
     {kPlus},
     kSaturate,
     {{{scaledDouble(s(32, 2))}, {scaledDouble(s(32, 2))}, {scaledDouble(s(9, 2))}}}},
    {"a double output",
     kDoubleType,
     {s(39), s(39)},
     {kPlus, kPlus},
     kSaturate,
     {{{kDoubleType}, {kDoubleType}, {kDoubleType}}}},
    {"a single input",
     s(16),
     {s(8), kSingleType},
     {kPlus, kPlus},
     kSaturate,
     {{{kSingleType}, {kSingleType}, {kSingleType}}}},
    {"a half is added in single precision",
     kHalfType,
     {s(8), s(8)},
     {kPlus, kPlus},
     kSaturate,
     {{{kSingleType}, {kSingleType}, {kSingleType}}}},
};

// Low bits go before high ones where the output has no use for them: for two s(39, -4) and a
// whole-numbered output, the microprocessors drop the four fraction bits and take s(32), while
// programmable logic has room for s(40, -4).
TEST(AccumulatorType, HoldsTheSumAsFarAsTheTargetAllows)
{
    for (Sum const& row : kSums)
        for (std::size_t target = 0; target < kTargets.size(); ++target) {
            SCOPED_TRACE(testing::Message() << row.name << ", target " << target);
            TargetClient client(kTargets[target]);
            const fxpOperationChoices choices = {FXP_ROUND_FLOOR, row.overflow, 0};
            fxpDataTypeProp type;
            // Starts as true, so that an expected false has to be written by the call.
            bool areBitsDiscarded = true;
            EXPECT_EQ(fxpSelectSumBlockIntermediateDataType(client, &type, &row.out, row.inputs.data(),
                                                            row.signs.data(), long(row.inputs.size()), &choices,
                                                            &areBitsDiscarded),
                      nullptr);
            EXPECT_EQ(textOf(type), textOf(row.expected[target].type));
            EXPECT_EQ(areBitsDiscarded, row.expected[target].areBitsDiscarded);
        }
}

/// Plain sums in units of 2^-10, which all types here are multiples of.
struct Interval {
    // Both ends belong to the range.
    std::int64_t low, high;
};
constexpr int kUnit = -10;

// Multiplies the stored integers by the lowest bit and leaves the bias to the caller: s(9) gives
// -256 * 1024 to 255 * 1024. The exponent must not be below kUnit, or the shift count would be
// negative, and the type must be short enough for the products to fit into 64 bits.
Interval rangeOf(fxpDataTypeProp const& aType)
{
    const std::int64_t count = std::int64_t{1} << aType.wordLength, first = isSigned(aType) ? -count / 2 : 0;
    const std::int64_t weight = std::int64_t{1} << (aType.fixedExponent - kUnit);
    return {first * weight, (first + count - 1) * weight};
}

TEST(AccumulatorType, HoldsEveryPartialSumAndNoBitMore)
{
    // With a fixed seed the same build repeats the same runs, so the run number in a failure
    // message leads back to its types.
    std::mt19937 random(8);
    const auto pick = [&](int aLow, int aHigh) { return std::uniform_int_distribution(aLow, aHigh)(random); };
    const auto pickType = [&] {
        // Slopes are powers of two, and the biases, given to about one type in three, are
        // multiples of 1/8, so the sums are exact in the units above. Twelve inputs of 30 bits
        // with exponents up to 6 stay far below 2^63.
        return makeFixedPoint(pick(0, 1), pick(2, 30), pick(-6, 6), 1.0, pick(0, 2) == 0 ? pick(-99, 99) * 0.125 : 0.0);
    };
    TargetClient asic(kTargets[2]), micro(kTargets[0]);
    for (int run = 0; run < 3000; ++run) {
        const fxpDataTypeProp out = pickType();
        std::vector<fxpDataTypeProp> inputs;
        std::vector<fxpSign> signs;
        // What the accumulator has to hold besides the stored parts: the inputs' biases with their
        // signs, less the output's bias, which the accumulator's own type carries.
        double bias = -out.bias;
        for (int count = pick(1, 12); count > 0; --count) {
            inputs.push_back(pickType());
            signs.push_back(pick(0, 1) ? kMinus : kPlus);
            bias += signs.back() == kMinus ? -inputs.back().bias : inputs.back().bias;
        }
        fxpDataTypeProp type, microType;
        bool areBitsDiscarded;
        const fxpOperationChoices choices = {FXP_ROUND_FLOOR, kSaturate, 0};
        fxpSelectSumBlockIntermediateDataType(asic, type, out, inputs, signs, choices, areBitsDiscarded);
        ASSERT_FALSE(areBitsDiscarded);
        ASSERT_EQ(type.bias, out.bias);
        SCOPED_TRACE(testing::Message() << "run " << run << ": " << textOf(type));

        const Interval held = rangeOf(type);
        // The sum begins at the net bias. The conversion is exact, as 0.125 is 128 units.
        const auto start = std::int64_t(std::ldexp(bias, -kUnit));
        Interval sum = {start, start};
        for (std::size_t index = 0; index < inputs.size(); ++index) {
            const Interval input = rangeOf(inputs[index]);
            const bool isSubtracted = signs[index] == kMinus;
            // Subtracting swaps the ends: taking off u(8), which is 0 to 255, adds -255 to 0.
            sum.low += isSubtracted ? -input.high : input.low;
            sum.high += isSubtracted ? -input.low : input.high;
            // A higher exponent than an input's would lose that input's lowest bits.
            ASSERT_LE(type.fixedExponent, inputs[index].fixedExponent);
            // The range of each input contains 0, so the interval never shrinks from step to step,
            // and the final one covers the partial sums too.
            ASSERT_LE(held.low, sum.low);
            ASSERT_GE(held.high, sum.high);
        }
        fxpDataTypeProp shorter = type;
        // With sign and lowest bit kept, one bit fewer has to miss an end of the final sum;
        // otherwise the chosen type was longer than needed.
        --shorter.wordLength;
        const Interval tooShort = rangeOf(shorter);
        ASSERT_TRUE(tooShort.low > sum.low || tooShort.high < sum.high);

        fxpSelectSumBlockIntermediateDataType(micro, microType, out, inputs, signs, choices, areBitsDiscarded);
        // The 64-bit target must agree in sign, exponent and bias and differ just in the length,
        // raised to 32 or 64 bits. The sums drawn here don't need more than 64.
        type.wordLength = type.wordLength <= 32 ? 32 : 64;
        ASSERT_EQ(textOf(microType), textOf(type));
    }
}

/// Handles every error by holding it, or by throwing another one.
struct RefusingClient final : TestClient {
    explicit RefusingClient(bool aThrows) : fThrows(aThrows) {}
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        // Once it has thrown, the client leaves a further diagnostic as it is, so that one can
        // come back to the caller, as the test expects.
        if (fHasThrown) return;
        // The error is dealt with in both modes, so its diagnostic is freed before the flag is set
        // or the exception leaves; the test's count of living diagnostics relies on that.
        tssvDiscardDiagnostic(aDiagnostic);
        if (!fThrows) return setHoldErrorFlag();
        // Set before the throw, as nothing after it would run.
        fHasThrown = true;
        throw foundation::core::except::Exception(resource_core::BaseMsgID("Test:client", "Refused"));
    }
    const bool fThrows;
    bool fHasThrown = false;
};

TEST(AccumulatorType, StaysAsItWasAfterAnError)
{
    const fxpOperationChoices choices = {FXP_ROUND_FLOOR, kSaturate, 0};
    for (const bool throws : {false, true}) {
        const DiagnosticRecorder recorder;
        RefusingClient client(throws);
        // No sum of two s(8) would get seven bits, so finding s(7) again shows that the type was
        // left alone. The flag behaves differently: it goes from true to false even though the
        // call fails, here because of the NAN slope adjustment of the second input.
        fxpDataTypeProp type = s(7);
        bool areBitsDiscarded = true;
        tssvDiagnosticImpl* diagnostic =
            fxpSelectSumBlockIntermediateDataType(client, type, s(16), FxpVector<fxpDataTypeProp>{s(8), s(8, 0, NAN)},
                                                  FxpVector<fxpSign>(2, kPlus), choices, areBitsDiscarded);
        EXPECT_EQ(diagnostic != nullptr, throws);
        tssvDiscardDiagnostic(diagnostic);
        EXPECT_EQ(textOf(type), textOf(s(7)));
        EXPECT_FALSE(areBitsDiscarded);
        EXPECT_EQ(recorder.living(), 0);
    }
}

TEST(PrelookupSubtractionType, HoldsInputLessBreakpoint)
{
    // The range is that of input - breakpoint. For two u(8) it is -255 to 255, which takes 9 bits.
    // For u(40) less u(40, -2) it is counted in quarters and reaches 4 * (2^40 - 1), which takes
    // 42 bits and a sign.
    constexpr struct {
        fxpDataTypeProp breakpoint, input;
        std::array<fxpDataTypeProp, 3> expected;
    } kCases[] = {
        {u(8), u(8), {s(32), s(32), s(9)}},
        {s(1), u(8), {s(32), s(32), s(10)}},                   // reaches 256, not -256
        {u(40, -2), u(40), {s(64, -2), s(64, -2), s(43, -2)}}, // also where the target has no such integer
    };
    const fxpOperationChoices choices = {FXP_ROUND_FLOOR, kWrap, 0};
    for (auto const& [breakpoint, input, expected] : kCases) {
        fxpDataTypeProp type;
        for (std::size_t target = 0; target < kTargets.size(); ++target) {
            CastBlock block(kTargets[target]);
            EXPECT_EQ(fxpSelectPrelookupBlockSubtractionDataType(&block, &breakpoint, &input, &type, choices), nullptr);
            EXPECT_EQ(textOf(type), textOf(expected[target])) << textOf(breakpoint) << ", target " << target;
        }
        // The first two expected types agree in each row, so it makes no difference here whether
        // the host resembles the 64-bit or the 32-bit target.
        EXPECT_EQ(fxpSelectPrelookupBlockSubtractionDataType(nullptr, &breakpoint, &input, &type, choices), nullptr);
        EXPECT_EQ(textOf(type), textOf(expected[0])) << "without a block, the host is the target";
    }
}

} // namespace
