/*
 * Checks the iterative reciprocal for floating-point and fixed-point arrays. Floating-point
 * results are compared with steps rounded to a given number of mantissa bits, and fixed-point ones
 * with a model in doubles that goes through the same scaling, steps and shifts. Both models start
 * from 1 and repeat estimate * (2 - value * estimate) on a value scaled to at least 0.5 and below
 * 1. The last tests cover diagnostics, which come from the final negation or are thrown by the
 * checks at the start.
 */
#include <ktvarnex/fx1/fxp_util/arrays/newtonRaphson.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/valueArray.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"

#include <ktvarnex/client/VarnexClientInterface.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>

namespace {

using Values = std::vector<double>;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Runs the reciprocal on real values and expects no diagnostic, so cases that should give one have
// to call the function themselves.
Values invert(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
              Values const& aValues, unsigned int aIterations, fxpOperationChoices const& aChoices = kNearest)
{
    ValueArray in(aInType, aValues), out(aOutType, Values(aValues.size()));
    EXPECT_EQ(fxpNRReciprocal(aBlock, out.data(), &out.fTag, in.data(), &in.fTag, &aChoices, aIterations), nullptr);
    return out.values();
}

TEST(NewtonRaphson, StepsTowardsTheReciprocal)
{
    constexpr double kThree = 1.33331298828125; // the step after 1, 1.25 and 1.328125
    // 3 is 0.75 times 4, so it takes the same steps and is divided by 4 at the end. The sign is
    // put back afterwards, but both zeros give positive infinity. The reciprocal of the smallest
    // subnormal number is too large for a double and becomes infinite too.
    EXPECT_EQ(invert(nullptr, kDoubleType, kDoubleType, {0.75, 3.0, -3.0, 0.0, -0.0, kInfinity, -kInfinity, 5e-324}, 3),
              Values({kThree, kThree / 4.0, -kThree / 4.0, kInfinity, kInfinity, 0.0, 0.0, kInfinity}));
    // Without a step the starting estimate 1 is only scaled: 3 gives 1/4, and -1, which is 0.5
    // times 2, gives -1/2.
    EXPECT_EQ(invert(nullptr, kDoubleType, kDoubleType, {0.75, 3.0, -1.0}, 0), Values({1.0, 0.25, -0.5}));
    EXPECT_TRUE(std::isnan(invert(nullptr, kDoubleType, kDoubleType, {std::nan("")}, 3)[0]));
    // In sixteenths a third is 5.33 and is stored as 5, thus 0.3125. The infinity for 0 saturates
    // at 127/16, and about -1000 saturates at -8.
    EXPECT_EQ(invert(nullptr, makeFixedPoint(true, 8, -4), kSingleType, {3.0, 0.0, -0.001}, 3),
              Values({0.3125, 7.9375, -8.0}));
}

struct HalfClient final : TestClient {
    DatatypeRules::CustomFloatOutputTypeRule getCustomFloatOutputTypeRule() const override
    {
        return DatatypeRules::CustomFloatOutputTypeRule(rule);
    }
    bool getSupportStrictHalf() const override { return isStrict; }
    int rule = 2;
    bool isStrict = true;
};

TEST(NewtonRaphson, EachStepRoundsInThePrecisionOfTheInputAndTheClient)
{
    constexpr fxpDataTypeProp kLong = makeFixedPoint(true, 62, -58),
                              kScaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 8);
    constexpr int kHalf = 11, kSingle = 24, kDouble = 53;
    struct {
        fxpDataTypeProp in, out;
        int rule;
        bool isStrict;
        int bits;
    } const cases[] = {
        {kDoubleType, kSingleType, 2, true, kDouble}, {kScaled, kLong, 2, true, kDouble},
        {kSingleType, kDoubleType, 2, true, kSingle}, {kSingleType, kLong, 2, true, kSingle},
        {kHalfType, kDoubleType, 2, true, kDouble},   {kHalfType, kScaled, 2, true, kDouble},
        {kHalfType, kSingleType, 2, true, kSingle},   {kHalfType, kLong, 2, true, kHalf},
        {kHalfType, kLong, 2, false, kSingle},        {kHalfType, kLong, 0, true, kSingle},
        {kHalfType, kLong, 1, true, kSingle}, // the output is longer than a half
    };
    for (auto const& [in, out, rule, isStrict, bits] : cases) {
        // Scales the mantissa, which lies between 0.5 and 1, to an integer of the given number of
        // bits and rounds that. With 11 bits, 59607/65536 becomes 1863/2048.
        const auto round = [bits = bits](double aValue) {
            int exponent;
            const double mantissa = std::frexp(aValue, &exponent);
            return std::ldexp(std::nearbyint(std::ldexp(mantissa, bits)), exponent - bits);
        };
        const double value = 0x1.66p-1; // a half
        double estimate = 1.0;
        // Each product and each difference is rounded on its own. Rounding just once per step
        // would give other last bits.
        for (int step = 0; step < 4; ++step) estimate = round(estimate * round(2.0 - round(value * estimate)));
        // A single output rounds once more, even if the steps were taken in double.
        if (isSingleMode(out)) estimate = float(estimate);

        auto* const client = new HalfClient;
        client->rule = rule;
        client->isStrict = isStrict;
        fxpBlockProperties block;
        block.setFxpClientProp(client);
        EXPECT_EQ(invert(&block, out, in, {value}, 4), Values{estimate})
            << textOf(in) << " into " << textOf(out) << ", rule " << rule << ", strict " << isStrict;
    }
}

// Fixed-point inputs, compared with doubles, in which all these values are exact.

double quantize(double aValue, fxpDataTypeProp const& aType, fxpOperationChoices const& aChoices)
{
    const double unit = std::exp2(aType.fixedExponent), count = std::exp2(aType.wordLength);
    // Limits of the stored integer, not of the real-world value.
    const double min = isSigned(aType) ? -count / 2.0 : 0.0, max = min + count - 1.0;
    const bool isNearest = aChoices.rounding == FXP_ROUND_NEAR;
    // Nearest is done as floor after adding a half, so ties go up: -2.5 becomes -2. Any other
    // rounding is treated as floor, so callers may pass just these two.
    const double stored = std::floor(aValue / unit + (isNearest ? 0.5 : 0.0));
    if (aChoices.overflow == FXP_OVERFLOW_SATURATE) return std::clamp(stored, min, max) * unit;
    // Takes off whole ranges until the integer fits: in eight signed bits, 200 becomes -56.
    return (stored - std::floor((stored - min) / count) * count) * unit;
}

double invertPlainly(double aValue, fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut, int aIterations,
                     fxpOperationChoices const& aChoices)
{
    constexpr fxpOperationChoices kWrap = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
    const int length = aIn.wordLength, sign = isSigned(aIn);
    // A negative input is first negated in its own type, where the most negative one doesn't fit.
    // In eight bits -128 saturates to 127, or wraps back to -128 and then counts as 128.
    const double magnitude = std::fabs(aValue < 0.0 ? quantize(-aValue, aIn, aChoices) : aValue);
    const bool isZero = magnitude == 0.0;

    double fraction = std::ldexp(magnitude, -aIn.fixedExponent - length);
    int scale = aIn.fixedExponent + length;
    // Brings the fraction to at least 0.5: 3 in five bits starts as 3/32 with scale 5 and ends as
    // 0.75 with scale 2. Zero never gets there, so the number of shifts is limited to the word
    // length.
    for (int shifts = 0; fraction < 0.5 && shifts < length; ++shifts, --scale) fraction *= 2.0;
    // A zero input ends with its scale at the input's exponent. This raises it by one, which can
    // move the result to the other branch below.
    if (isZero && (sign == 1 ? scale <= 1 : scale < 0)) ++scale;

    // Two bits stand before the binary point. With five bits the unit is 1/8 and the range is 0 to
    // 3.875.
    fxpDataTypeProp type = makeFixedPoint(false, length, 2 - length);
    const auto fit = [&](double aNumber) { return quantize(aNumber, type, aChoices); };
    double estimate = 1.0;
    // The order of the three roundings matters. For 0.75 in eighths, rounded to nearest, the first
    // step gives 1.25. In the second, 0.9375 rounds to 1, so the estimate stays at 1.25 and never
    // reaches 4/3.
    for (int step = 0; step < aIterations; ++step) estimate = fit(estimate * fit(2.0 - fit(estimate * fraction)));

    if (scale <= 0) {
        // The unit grows so that the reciprocal of the smallest input fits. For five unsigned bits
        // with exponent -5 that input is 1/32, and the new unit 2 reaches up to 62. A signed type
        // needs one more bit for its sign.
        type.fixedExponent = sign + 1 - aIn.fixedExponent - length;
        estimate = fit(std::ldexp(estimate, -scale));
    } else {
        // Halving the estimate and lowering the scale cancel each other out, but the finer unit
        // keeps one more bit when the shift below cuts off the end.
        if (-aIn.fixedExponent < 1 - sign) {
            --scale;
            --type.fixedExponent;
            estimate /= 2.0;
        }
        // After one step from 0 the estimate is 2. For five signed bits with exponent 0 the range
        // is -2 to 1.875, so it becomes 1.875 when saturating and -2 when wrapping.
        if (aIterations == 1 && isZero && scale == 1 && sign == 1) {
            type.isSigned = 1;
            estimate = fit(estimate);
        } else {
            // This shift to the right floors and wraps whatever the caller chose.
            estimate = quantize(std::ldexp(estimate, -scale), type, kWrap);
        }
    }
    // From here on the same bits count as signed if the input is: in five bits a stored 20 turns
    // into -12.
    type.isSigned = std::uint32_t(sign);
    const double result = quantize(quantize(estimate, type, kWrap), aOut, aChoices);
    // The result is rounded into the output type before it is negated, and the negation is fitted
    // once more. An unsigned output that saturates therefore gives 0 for negative inputs.
    return aValue < 0.0 ? quantize(-result, aOut, aChoices) : result;
}

TEST(NewtonRaphson, StoredIntegersTakeTheStepsOfTheTarget)
{
    for (const int length : {2, 5, 8})
        for (const int exponent : {-12, -8, -5, -1, 0, 2})
            for (const bool isSigned : {false, true}) {
                const fxpDataTypeProp in = makeFixedPoint(isSigned, length, exponent);
                Values values;
                // Goes through every integer that the type can store, including 0 and the most
                // negative one.
                for (int stored = 0; stored < 1 << length; ++stored)
                    values.push_back(std::ldexp(isSigned ? stored - (1 << length) / 2 : stored, exponent));
                for (fxpDataTypeProp const& out : {makeFixedPoint(true, 16, -6), makeFixedPoint(false, 7, -3)})
                    for (int mode = 0; mode < 4; ++mode) {
                        // Limited to the two roundings that the model knows.
                        const fxpOperationChoices choices = {mode / 2 == 0 ? FXP_ROUND_NEAR : FXP_ROUND_FLOOR,
                                                             fxpModeOverflow(mode % 2), 2};
                        for (int iterations = 0; iterations < 4; ++iterations) {
                            Values expected;
                            for (const double value : values)
                                expected.push_back(invertPlainly(value, in, out, iterations, choices));
                            ASSERT_EQ(invert(nullptr, out, in, values, iterations, choices), expected)
                                << textOf(in) << " into " << textOf(out) << ", mode " << mode << ", " << iterations
                                << " iterations";
                        }
                    }
            }
}

TEST(NewtonRaphson, NothingStopsItAndTheLastNegationAnswers)
{
    for (const bool isLast : {false, true}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new StoppingClient(false));
        ValueArray in(makeFixedPoint(true, 8, -4), isLast ? Values{2.0, -2.0} : Values{-2.0, 2.0});
        // The 9 is no result of either input, so finding 0.5 shows that the element was written.
        ValueArray out(makeFixedPoint(false, 8, -4), Values(2, 9.0)); // can't hold -0.5
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
            fxpNRReciprocal(&block, out.data(), &out.fTag, in.data(), &in.fTag, &kNearest, 5));
        // The unsigned output can't hold the -0.5 for -2. If that element comes first, the loop
        // goes on and the good negation after it clears the diagnostic; only a failure at the last
        // element is returned.
        EXPECT_EQ(diagnostic != nullptr, isLast);
        EXPECT_EQ(out.values()[isLast ? 0 : 1], 0.5);
    }
}

TEST(NewtonRaphson, FailedChecksAreThrownUnlessTheClientLetsThemPass)
{
    constexpr fxpDataTypeProp kSloped = makeFixedPoint(true, 8, 0, 1.5), kBiased = makeFixedPoint(true, 8, 0, 1.0, 1.0);
    const char *const size = "fxpSqrt_inputoutputmismatchsize", *const complex = "fxpCordic_complexinputnotsupported",
                      *const scaling = "fxpCordic_slopebiasscaledinputnotsupported";
    struct {
        fxpDataTypeProp out, in;
        std::size_t outCount, inCount;
        bool isOutComplex, isInComplex;
        std::vector<char const*> ids;
    } const cases[] = {
        {kDoubleType, kDoubleType, 3, 2, false, false, {size}},
        {kDoubleType, kDoubleType, 2, 2, true, true, {complex, complex}},
        {kSloped, kBiased, 1, 3, false, false, {size, scaling, scaling}},
    };
    for (auto const& [outType, inType, outCount, inCount, isOutComplex, isInComplex, ids] : cases) {
        SCOPED_TRACE(ids[0]);
        ValueArray out(outType, Values(outCount * (isOutComplex + 1)), isOutComplex);
        ValueArray in(inType, Values(inCount * (isInComplex + 1), 3.0), isInComplex);
        TestBlock strict, lenient;
        lenient.setFxpClientProp(new LenientClient);
        const DiagnosticRecorder recorder;
        // A client that lets the checks pass gets null even though messages were recorded.
        EXPECT_EQ(fxpNRReciprocal(&lenient, out.data(), &out.fTag, in.data(), &in.fTag, &kNearest, 3), nullptr);
        ASSERT_EQ(recorder.messages().size(), ids.size());
        for (std::size_t index = 0; index < ids.size(); ++index) EXPECT_EQ(recorder.messages()[index].fId, ids[index]);

        // Taken after the lenient run, which has already written to the output. The strict call
        // must throw before it changes anything.
        const Values before = out.values();
        try {
            // Even with no steps to take, the checks must still throw.
            fxpNRReciprocal(&strict, out.data(), &out.fTag, in.data(), &in.fTag, &kNearest, 0);
            ADD_FAILURE() << "nothing was thrown";
        } catch (foundation::core::except::IException const& thrown) {
            EXPECT_EQ(thrown.getMsgID().fId, ids[0]);
        }
        EXPECT_EQ(out.values(), before);
    }
}

} // namespace
