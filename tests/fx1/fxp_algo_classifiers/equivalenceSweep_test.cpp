// Draws algorithms of small types. Where the classifier says "equivalent to best precision", the test runs the
// algorithm on every pair of inputs and compares it with one cast of the exact result, in every mode that was listed.

#include "fx1/fxp_algo_classifiers/algorithm.h"
#include "fx1/fxp_util/plainArithmetic.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <random>

using namespace ClassifierTest;

namespace {

/// All values here are so short that a double computes with them, and a single holds them, exactly.
struct Value {
    fxpDataTypeProp type;
    // The integer behind a fixed-point value. For a floating type, castInto puts the real value
    // itself here.
    double stored;

    double real() const { return totalSlope(type) * stored + type.bias; }
};

// Undoes bias and slope, rounds to an integer and fits it into the type. With slope 1.5 and bias
// 2, a real 8 is stored as (8 - 2) / 1.5 = 4.
Value castInto(Step const& aStep, double aReal, bool aIsFromFloating = false)
{
    if (isFloating(aStep.type)) return {aStep.type, aReal};
    // Simplest rounding of a floating input is computed as rounding toward zero, so -1.5 becomes
    // -1 at slope 1.
    const bool truncates = aStep.rounding == FXP_ROUND_SIMPLEST && aIsFromFloating;
    const int stored =
        int(rounded((aReal - aStep.type.bias) / totalSlope(aStep.type), truncates ? FXP_ROUND_ZERO : aStep.rounding));
    const Range range(aStep.type);
    return {aStep.type, double(aStep.overflow == FXP_OVERFLOW_WRAP ? range.wrap(stored)
                                                                   : std::clamp(stored, range.min, range.max))};
}

Value run(std::vector<Step> const& aSteps, Value aValue)
{
    // A reinterpretation wraps the stored integer into the new type and ignores the real value: 7
    // in three unsigned bits reads as -1 in three signed ones. Converting to int loses nothing,
    // because no variety in the sweep combines reinterpretations with floating types.
    for (Step const& step : aSteps)
        aValue = step.isReinterpret ? Value{step.type, double(Range(step.type).wrap(int(aValue.stored)))}
                                    : castInto(step, aValue.real(), isFloating(aValue.type));
    return aValue;
}

std::vector<Value> inputsOf(Port const& aPort)
{
    const fxpDataTypeProp values = aPort.range.value_or(aPort.type);
    std::vector<Value> inputs;
    // Walks the stored integers of the range, not of the port, and carries each over by its real
    // value. A two-bit range with slope 1 and bias 1 yields the inputs 1 to 4.
    for (int stored = Range(values).min; stored <= Range(values).max; ++stored)
        inputs.push_back(castInto({aPort.type}, Value{values, double(stored)}.real()));
    return inputs;
}

testing::AssertionResult actsAsOneCast(Algorithm const& aAlgorithm, FXP::AlgoClassifier const& aClassifier)
{
    const double sign = aAlgorithm.subtracts ? -1 : 1;
    for (Value const& first : inputsOf(aAlgorithm.first))
        for (Value const& second : inputsOf(aAlgorithm.second)) {
            const Value left = run(aAlgorithm.first.steps, first), right = run(aAlgorithm.second.steps, second);
            // The sum counts as floating if either operand is, which changes how simplest rounding
            // behaves.
            const Value sum = castInto(aAlgorithm.operation, left.real() + sign * right.real(),
                                       isFloating(left.type) || isFloating(right.type));
            const double actual = run(aAlgorithm.output, sum).stored;

            // The original stored integers are read with the input types that the classifier
            // reports, not with the ports' own, because its claim is about those types.
            const double exact = Value{aClassifier.getAlgoInputType(0), first.stored}.real() +
                                 sign * Value{aClassifier.getAlgoInputType(1), second.stored}.real();
            for (const fxpModeRounding rounding : aClassifier.getAlgoOutputRndMode()) {
                const Step once = {aClassifier.getAlgoOutputType(), rounding, aClassifier.getAlgoOutputOvMode()};
                // Both sides are compared as stored integers, so a last step that only reads the
                // same integer in another scaling makes no difference.
                if (const double expected = castInto(once, exact).stored; expected != actual)
                    return testing::AssertionFailure()
                           << aAlgorithm.text() << " gives " << actual << " for " << first.stored << " and "
                           << second.stored << ", but rounding " << rounding << " with overflow " << once.overflow
                           << " gives " << expected;
            }
        }
    return testing::AssertionSuccess();
}

/// What the draws may contain beside casts between binary-point types.
struct Variety {
    // Allowing biases also brings in the slope of 1.5.
    bool reinterprets, biases, floats;
};

class Draws {
public:
    explicit Draws(Variety aVariety) : fVariety(aVariety) {}

    Algorithm algorithm()
    {
        // Must be set before anything else is drawn, since the helpers for types, biases and ports
        // read it. All fixed-point types of one algorithm share this slope.
        fSlope = fVariety.biases && oneIn(3) ? 1.5 : 1.0;
        Algorithm drawn = {port(), port(), {}, {}, oneIn(2)};
        const auto biasOf = [](Port const& aPort) {
            return (aPort.steps.empty() ? aPort.type : aPort.steps.back().type).bias;
        };
        // Giving the result the combined bias of the operands lets the biases cancel: with 3 and
        // 1.5, a difference gets 1.5.
        const double bias = biasOf(drawn.first) + (drawn.subtracts ? -1 : 1) * biasOf(drawn.second);
        drawn.operation = cast(type(between(3, 9), between(-3, 0), bias));
        // In one draw of six, both inputs are cast straight into the operation's type before they
        // are combined.
        if (oneIn(6)) drawn.first.steps = drawn.second.steps = {drawn.operation};
        drawn.output = chain(drawn.operation.type, between(0, 3), [&] { return between(-3, 5); });
        return drawn;
    }

private:
    // Both ends are included, and aHigh must not be below aLow.
    int between(int aLow, int aHigh) { return aLow + int(fRandom() % unsigned(aHigh - aLow + 1)); }
    bool oneIn(int aCount) { return between(1, aCount) == 1; }
    double bias() { return fVariety.biases ? between(-2, 2) * fSlope : 0.0; }

    fxpDataTypeProp type(int aWordLength, int aExponent, double aBias)
    {
        return makeFixedPoint(oneIn(2), aWordLength, aExponent, fSlope, aBias);
    }

    Step cast(fxpDataTypeProp aType)
    {
        if (fVariety.floats && oneIn(4)) aType = oneIn(2) ? kDoubleType : kSingleType;
        // Floor comes up in 1/3 + 2/3 * 1/7 = 3/7 of the draws.
        return {aType, oneIn(3) ? FXP_ROUND_FLOOR : fxpModeRounding(between(0, 6)), fxpModeOverflow(oneIn(2))};
    }

    // Calls aExponent anew for every step. The bias mostly carries over from the step before, as a
    // change of bias is drawn only once in eight.
    template <class Exponent> std::vector<Step> chain(fxpDataTypeProp aCurrent, int aLength, Exponent const& aExponent)
    {
        std::vector<Step> steps;
        for (int index = 0; index < aLength; ++index) {
            const int wordLength = between(1, 8), exponent = aExponent();
            fxpDataTypeProp next = type(wordLength, exponent, oneIn(8) ? bias() : aCurrent.bias);
            if (fVariety.reinterprets && oneIn(3)) {
                // Two thirds of the reinterpretations keep sign and word length, so the integer
                // stays as it is and only its scaling changes. The rest may wrap it.
                if (!oneIn(3)) next = makeFixedPoint(isSigned(aCurrent), aCurrent.wordLength, exponent, fSlope, bias());
                steps.push_back(readAs(next));
            } else {
                steps.push_back(cast(next));
            }
            // Read back from the step, not from next, because cast may have swapped in a floating
            // type.
            aCurrent = steps.back().type;
        }
        return steps;
    }

    Port port()
    {
        // At most four bits give 16 values per input, so an algorithm needs no more than 256
        // pairs.
        const int wordLength = between(1, 4), exponent = between(-2, 1);
        Port drawn = {type(wordLength, exponent, bias())};
        // A range of some low bits; in a port without a bias, some ranges start at an offset.
        if (wordLength > 2 && oneIn(3)) {
            const bool hasOffset = fVariety.biases && drawn.type.bias == 0.0 && fSlope == 1.0 && oneIn(2);
            // The range is two bits shorter than the type, which leaves room for the offset of one
            // step. With three bits it holds 0 and 1, or 1 and 2 with the offset, and even a
            // signed type reaches 3.
            drawn.range = u(wordLength - 2, exponent, fSlope, hasOffset ? std::ldexp(1.0, exponent) : drawn.type.bias);
        }
        if (oneIn(2)) drawn.steps = chain(drawn.type, between(1, 3), [&] { return between(-3, 0); });
        return drawn;
    }

    const Variety fVariety;
    // The fixed seed starts every Draws object on the same sequence.
    std::mt19937 fRandom{7};
    double fSlope = 1.0;
};

} // namespace

TEST(EquivalenceSweep, EveryYesHoldsForAllInputsInEveryListedMode)
{
    const TsScopedValue mixedTypes(*TSFEAT_OneLayerCastMixTypesClassification, 1);
    constexpr int kDraws = 100000;
    for (const Variety variety : {Variety{false, false, false}, Variety{true, false, false}, Variety{true, true, false},
                                  Variety{false, true, true}}) {
        Draws draws(variety);
        int passes = 0;
        for (int count = 0; count < kDraws; ++count) {
            const Algorithm algorithm = draws.algorithm();
            const auto classifier = algorithm.classify();
            // Only a yes is put to the test; a no is skipped and never counts as a failure.
            if (!classifier->checkCAO()) continue;
            ++passes;
            ASSERT_TRUE(actsAsOneCast(algorithm, *classifier));
        }
        // At least 2001 of the 100000 draws must be accepted, or the sweep would prove little.
        EXPECT_GT(passes, kDraws / 50);
    }
}
