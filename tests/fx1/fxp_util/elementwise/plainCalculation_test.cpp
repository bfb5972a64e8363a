/*
 * Compares calls with a second calculation on wide integers, done step by step. A test builds
 * lists of stored integers, packs them into a Call with storing, runs it on a TestBlock and takes
 * the same lists through PlainSteps, either by way of Definition or directly. The block inside
 * PlainSteps gathers the expected log, so the steps must be evaluated before that log is read. Two
 * further tests cover the dead zone in types with a bias, and the second of them takes its results
 * from a table.
 */
#include "fx1/fxp_util/elementwise/plainSteps.h"

#include <gtest/gtest.h>

#include <algorithm>

// Each operation against its definition in wide integers, under all fourteen pairs of modes: with all pairs of values
// of short types, and with values at the ends and in the middle of long ones. Bits, reports and log must agree.

namespace {
using namespace ElementwiseTest;
using namespace StepTest;

/// All stored integers of a short type, and ten of a long one.
Wides samplesOf(fxpDataTypeProp const& aType)
{
    Wides values;
    // Both ends are included, which gives at most 32 values. Two short types therefore make at
    // most 512 pairs, and two long ones make 100.
    if (aType.wordLength <= 5) {
        for (Wide value = smallestOf(aType); value <= largestOf(aType); ++value) values.push_back(value);
        return values;
    }
    // Wrapping brings values that the type lacks into its range: -6 in an unsigned 32-bit word
    // becomes 2^32 - 6.
    for (Wide const& value : Wides{smallestOf(aType), smallestOf(aType) + 1, -6, -1, 0, 1, 6, largestOf(aType) / 3,
                                   largestOf(aType) / 2 + 1, largestOf(aType)})
        values.push_back(wrapped(value, aType));
    return values;
}

/// Computes what a call should give, and the log that it should leave.
class Definition : public PlainSteps {
public:
    // The call and its output type are kept as references, so the call must outlive this object
    // and be filled in before the evaluation.
    explicit Definition(Call const& aCall) : PlainSteps(aCall.choices), fCall(aCall), fType(aCall.out.type) {}

    /// The output after the call.
    Wides operator()(Wides aOut, std::array<Wides, 3> const& aIn)
    {
        if (fCall.operation.collapses()) return {collapse(aIn[0])};
        for (std::size_t index = 0; index < aOut.size(); ++index) {
            // An empty input reads as zero. Any other needs an element for each one of the output,
            // since the index isn't checked.
            const auto at = [&](std::size_t aInput) { return aIn[aInput].empty() ? Wide() : aIn[aInput][index]; };
            aOut[index] = element(index, aOut[index], at(0), at(1), at(2));
        }
        return aOut;
    }

private:
    Wide castInput(Wide const& aValue, std::size_t aInput = 0)
    {
        return cast(aValue, fCall.in[aInput].type.fixedExponent, fType);
    }
    Wide logged(Wide const& aValue) { return log(aValue, fType); }
    Wide truth(int aSign) const
    {
        // Gives the stored integer for -1, 0 or 1, limited without going through a cast. At
        // exponent -3, one is stored as 8, which a signed 4-bit word limits to 7; -1 becomes 0 in
        // an unsigned type.
        return std::clamp(rescaled(aSign, -fType.fixedExponent, FXP_ROUND_NEAR), smallestOf(fType), largestOf(fType));
    }

    /// Applies the operator that the operation's name contains.
    Wide combine(Wide const& aFirst, Wide const& aSecond) const
    {
        Operation const& operation = fCall.operation;
        if (operation.family == Family::extreme)
            return operation.is("Min") ? std::min(aFirst, aSecond) : std::max(aFirst, aSecond);
        // The operators work on 128-bit patterns, and wrapping restores the sign afterwards. In a
        // signed 4-bit word, -1 xor 5 ends in the bits 1010, which is -6. Truth values are 0 or 1
        // and need no wrapping.
        const Wide first = lowBitsOf(aFirst, 128), second = lowBitsOf(aSecond, 128);
        const Wide bits = operation.is("And") ? first & second : operation.is("Xor") ? first ^ second : first | second;
        return operation.family == Family::logic ? bits : wrapped(bits, fType);
    }

    Wide collapse(Wides aValues)
    {
        // Bitwise operations cast every element before combining. Extremes are found in the
        // input's own units, and only the winner is cast and logged. The list must not be empty,
        // because the total starts from its first element.
        const Family family = fCall.operation.family;
        for (Wide& value : aValues)
            value = family == Family::logic ? Wide(value != 0) : family == Family::bitwise ? castInput(value) : value;
        Wide total = aValues[0];
        for (std::size_t index = 1; index < aValues.size(); ++index) total = combine(total, aValues[index]);
        return family == Family::logic     ? truth(int(total))
               : family == Family::bitwise ? total
                                           : logged(castInput(total));
    }

    Wide element(std::size_t aIndex, Wide const& aOut, Wide const& aFirst, Wide const& aSecond, Wide const& aThird)
    {
        Operation const& operation = fCall.operation;
        fxpDataTypeProp const& inType = fCall.in[0].type;
        switch (operation.family) {
        case Family::logic:
            if (operation.is("Equal")) return truth(int(combine(aOut != 0, aFirst != 0)));
            return truth((aFirst != 0) != operation.is("Complement"));
        case Family::bitwise:
        case Family::extreme:
            // In two's complement, -1 - x flips all bits. For 5 in an unsigned 4-bit word this is
            // -6, which wraps to 10.
            if (operation.is("Complement")) return wrapped(-1 - castInput(aFirst), fType);
            // What gets logged is the input after its cast, not the result of combining it with
            // the old output.
            return combine(aOut, logged(castInput(aFirst)));
        case Family::compare: {
            const Wide first = cast(aFirst, inType.fixedExponent, fCall.compareType);
            const Wide second = cast(aSecond, fCall.in[1].type.fixedExponent, fCall.compareType);
            // The order follows the comparison's number, 0 to 6. The last entry is a sign, so
            // truth() can receive -1 as well as 0 and 1.
            const int answers[] = {first == second, first != second,  (first < second),       first <= second,
                                   first >= second, (first > second), (first - second).sign()};
            return truth(answers[fCall.comparison]);
        }
        case Family::slice:
            // The slice counts bits of the stored word and ignores the input's exponent. In 4
            // bits, -3 is 1101, so bits 1 to 2 give 10, which is 2. Positions above the word read
            // as zero.
            return cast(lowBitsOf(lowBitsOf(aFirst, inType.wordLength), int(fCall.high) + 1) >> fCall.low, 0, fType);
        case Family::deadZone: {
            // The difference of two values that fit may itself not fit: in a signed 4-bit word, 7
            // lies 15 above a limit of -8. Hence the extra fit.
            const Wide in = castInput(aFirst), lower = castInput(aSecond, 1), upper = castInput(aThird, 2);
            return fit(in > upper ? in - upper : in < lower ? in - lower : Wide(), fType);
        }
        // The second input is added to the exponent before the cast, so scaling and conversion
        // share a single rounding.
        case Family::gain: return logged(cast(aFirst, inType.fixedExponent + int(aSecond), fType));
        case Family::abs: return logged(castInput(abs(aFirst)));
        case Family::conj: break;
        }
        // Real and imaginary parts alternate, and only the odd, imaginary ones are negated. This
        // happens after the cast, where -8 in a signed 4-bit word turns into 8 and has to be
        // fitted again.
        return logged(aIndex % 2 == 0 ? castInput(aFirst) : fit(-castInput(aFirst), fType));
    }

    Call const& fCall;
    fxpDataTypeProp const& fType;
};

struct TypePair {
    fxpDataTypeProp out, in;
};
constexpr TypePair kTypePairs[] = {{s(4), s(4)},     {u(4, -1), u(4, -1)}, {s(3, -1), s(5, -3)},    {u(3), s(4, -1)},
                                   {s(4, -3), u(3)}, {s(32), s(32)},       {u(32), s(33, -2)},      {s(31, -1), u(32)},
                                   {s(64), s(64)},   {u(64), u(64)},       {s(63), s(64, -2)},      {s(64, -1), u(65)},
                                   {s(128), s(128)}, {u(128), u(128)},     {u(127, -1), s(128, -3)}};

class ElementwiseDefinition : public testing::TestWithParam<Operation> {};

TEST_P(ElementwiseDefinition, HoldsUnderAllModes)
{
    const Operation operation = GetParam();
    for (auto const& [outType, inType] : kTypePairs) {
        // Each value of the output's type meets each of the input's, as the output's content and as a second input.
        const Wides outValues = samplesOf(outType), inValues = samplesOf(inType);
        Wides out;
        std::array<Wides, 3> in;
        for (Wide const& outValue : outValues)
            for (Wide const& inValue : inValues) {
                out.push_back(outValue);
                in[0].push_back(inValue);
                // The square keeps the third input out of step with the two loops, yet the same in
                // every run. The size already counts the element just added.
                in[2].push_back(inValues[out.size() * out.size() / 3 % inValues.size()]);
            }
        in[1] = out;

        for (unsigned int modes = 0; modes < 14; ++modes) {
            Call call = {operation};
            call.choices = {fxpModeRounding(modes % 7), fxpModeOverflow(modes / 7), 2};
            // The added modes / 7 shifts the second half by one, so a rounding mode meets two
            // comparisons: modes 2 and 9 both round by 2 but compare by 2 and 3.
            call.comparison = fxpComparisonType((modes + modes / 7) % 7);
            call.compareType = outType;
            call.low = modes % 3 * unsigned(inType.wordLength) / 3;
            call.high = std::min(call.low + modes * 5, 127U);
            Wides before = out;
            std::array<Wides, 3> inputs = in;
            if (operation.collapses()) {
                before = {outValues[1]};
                // The window starts at a different value for each pair of modes and holds 2 to 11
                // elements. The lists have at least 100, so it stays inside them.
                inputs[0].assign(&in[0][modes], &in[0][modes + 2 + modes * modes % 11]);
            }
            const bool isGain = operation.family == Family::gain, isComplex = operation.family == Family::conj;
            // Exponents run from -4 to 3 and change only after a full round of input values. With
            // at least eight rounds, each input value meets all of them.
            if (isGain)
                for (std::size_t index = 0; index < out.size(); ++index)
                    inputs[1][index] = int(index / inValues.size() % 8) - 4;
            call.out = storing(outType, before, isComplex);
            call.in = {storing(inType, inputs[0], isComplex), storing(isGain ? s(8) : outType, inputs[1]),
                       storing(inType, inputs[2])};

            TestBlock block;
            block.log().logMode = 1;
            Definition expected(call);
            Placed result(call.out, Layout::packed);
            ASSERT_EQ(call.run(&block, result), nullptr) << call;
            // The definition is evaluated here, and its log is complete only after this line. It
            // may run just once per object, or the log would hold the steps twice.
            ASSERT_EQ(result.bytes, storing(outType, expected(before, inputs)).bytes) << call;
            ASSERT_EQ(textOf(block.log()), textOf(expected.block.log())) << call;
        }
    }
}

TEST(DeadZone, LimitsOnlyTheDifferenceInATypeWithABias)
{
    const struct {
        fxpDataTypeProp type;
        int bias; ///< in least significant bits
    } cases[] = {{u(8, 0, 1.0, -40.0), -40},
                 {s(8, 0, 1.0, 40.0), 40},
                 {u(8, 3, 1.0, 80.0), 10},
                 {s(8, -2, 1.0, -75.0), -300},
                 {sensorType(false, 16, 0.1, -40), -400},
                 {sensorType(true, 33, 0.1, 40), 400},
                 {s(64, 0, 1.0, 40.0), 40},
                 {u(128, -3, 1.0, -5.0), -40}};
    for (auto const& [type, bias] : cases) {
        // In a longer word, the inputs and limits can lie outside the range of the output.
        fxpDataTypeProp longer = type;
        longer.isSigned = true;
        longer.wordLength = std::min(type.wordLength + 12, FXP_MAX_BITS);
        // The stored integer that means real zero: with a bias of 40 steps, it is -40.
        const Wide zero = -bias;
        for (fxpDataTypeProp const& inType : {type, longer}) {
            const Wide least = smallestOf(inType), greatest = largestOf(inType);
            const Wides inputs = samples(least, greatest, 20);
            for (auto const& [lower, upper] :
                 {std::pair(zero - 5, zero + 5), std::pair(least, least), std::pair(greatest, greatest)})
                for (fxpOperationChoices const& choices : allChoices()) {
                    PlainSteps steps(choices);
                    // Limits outside the input type move to its nearest end. For the unsigned type
                    // with a bias of 10, zero is -10, so -15 and -5 both become 0.
                    const Wide low = std::clamp(lower, least, greatest), high = std::clamp(upper, least, greatest);
                    Wides expected;
                    // Subtracting two stored integers cancels the bias, so it has to be put back.
                    // With a bias of -40, an input of 50 above a limit of 45 gives 5 + 40 = 45,
                    // which means 5. Inside the zone, zero is merely clamped and not fitted.
                    for (Wide const& in : inputs)
                        expected.push_back(in > high  ? steps.fit(in - high - bias, type)
                                           : in < low ? steps.fit(in - low - bias, type)
                                                      : std::clamp(zero, smallestOf(type), largestOf(type)));
                    Call call({"fxpDeadZone", Family::deadZone}, storing(type, Wides(inputs.size())));
                    call.in = {storing(inType, inputs), storing(inType, {low}), storing(inType, {high})};
                    call.choices = choices;
                    TestBlock block;
                    block.log().logMode = 1;
                    Placed result(call.out, Layout::packed);
                    EXPECT_EQ(call.run(&block, result), nullptr) << call;
                    EXPECT_EQ(result.bytes, storing(type, expected).bytes) << call;
                    EXPECT_EQ(textOf(block.log()), textOf(steps.block.log())) << call;
                }
        }
    }
}

TEST(DeadZone, KeepsRoundedConstantsOutOfADifferenceThatFits)
{
    const fxpDataTypeProp wide = sensorType(true, 32, 0.01, -273.15);
    const struct {
        fxpDataTypeProp type;
        int in, lower, upper, expected;
    } cases[] = {
        // -20 is 15 below the limit -5, which an unsigned word can't hold without the bias.
        {sensorType(false, 16, 0.01, -273.15), 25315, 26815, 27815, 25815},
        // 110 is 10 above the limit 100, which this word can't hold with it.
        {sensorType(true, 16, 0.01, -273.15), 38315, 26815, 37315, 28315},
    };
    // All numbers are stored integers with the same slope and bias, where 27315 means zero. The
    // expected result is input minus limit plus 27315: 25315 - 26815 + 27315 = 25815. No fraction
    // arises, so it holds for every rounding mode.
    for (auto const& [type, in, lower, upper, expected] : cases)
        for (fxpOperationChoices const& choices : allChoices()) {
            // The table holds only for saturation. Its second input, 38315, exceeds the 32767 of a
            // signed 16-bit word and would wrap to a negative number there.
            if (choices.overflow == FXP_OVERFLOW_WRAP) continue;
            Call call({"fxpDeadZone", Family::deadZone}, storing(type, {0}));
            call.in = {storing(wide, {in}), storing(wide, {lower}), storing(wide, {upper})};
            call.choices = choices;
            TestBlock block;
            Placed result(call.out, Layout::packed);
            EXPECT_EQ(call.run(&block, result), nullptr) << call;
            EXPECT_EQ(result.bytes, storing(type, {expected}).bytes) << call;
        }
}

INSTANTIATE_TEST_SUITE_P(, ElementwiseDefinition, testing::ValuesIn(kOperations), testing::PrintToStringParamName());

} // namespace
