/*
 * Checks scalar products and quotients, in fixed-point and floating types, against results worked
 * out by plain arithmetic. Two sweeps drive a ProductPlan directly: prepare() runs once for a set
 * of types and modes, then apply() runs for one operand pair after another. The tables further
 * down mostly go through compute(), which calls the library's multiply or divide function. The
 * block passed along has a client that supplies options and hears of wraps, saturations and zero
 * divisors, so a row can check the result and the reports together.
 */
#include "fx1/fxp_util/scalar/ProductPlan.h"

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <utility>

namespace {

using Counts = std::pair<unsigned, unsigned>;
using Operation = ProductPlan::Operation;
constexpr Operation kTimes = Operation::multiply, kBy = Operation::divide;

constexpr double kInfinity = std::numeric_limits<double>::infinity();
const fxpDataTypeProp kByte = makeFixedPoint(true, 8), kUnsignedByte = makeFixedPoint(false, 8);

// Keeps a type next to its value, because the library functions take both. The constructors are
// implicit, so a table row can write {kByte, -3} for a stored integer or just -5.0 for a double.
struct Operand {
    fxpDataTypeProp type;
    fxpScalarOversized value;

    // aStored is the stored integer, not the number it stands for: 3 with a slope of 1.5 means
    // 4.5. For an unsigned type -1 sets all bits, so with 64 bits it means 2^64 - 1.
    Operand(fxpDataTypeProp const& aType, Int128 aStored) : type(aType), value(fat(aType, aStored)) {}
    // The value goes in as a double whatever aType says, and nothing here rounds it to that type.
    Operand(double aValue, fxpDataTypeProp const& aType = kDoubleType) : type(aType), value(fatDouble(aValue)) {}
};

// Wraps the returned pointer in a Diagnostic at once. Null means that no error came back, which
// does not prove that aOut was written: StopsBetweenItsSteps has a case with neither.
Diagnostic compute(fxpBlockProperties* aBlock, Operation aOperation, fxpScalarOversized& aOut,
                   fxpDataTypeProp const& aType, Operand const& aFirst, Operand const& aSecond, int aRounding,
                   int aOverflow)
{
    auto const& function = aOperation == kTimes ? fhpFsoMultiply : fhpFsoDivide;
    return Diagnostic(function(aBlock, &aOut, &aType, aFirst.value, &aFirst.type, aSecond.value, &aSecond.type,
                               aRounding, aOverflow));
}

/// Calls back with each pair of short operands, for all output types and modes.
template <class Check> void forAllSmallNumbers(Operation aOperation, Check&& aCheck)
{
    CastBlock block;
    // The digits of code pick the types. Code 77, for example, is 64 + 8 + 4 + 1: three signed
    // types, one bit for the first operand and for the output, and an output exponent of 77 / 32 -
    // 3 = -1.
    for (int code = 0; code < 2 * 2 * 2 * 2 * 2 * 6; ++code) {
        const auto first = makeFixedPoint(code % 2 == 1, code / 2 % 2 == 1 ? 4 : 1, 5);
        // The exponents of the operands cancel out, 5 with -5 in a product and 5 with 5 in a
        // quotient. The callbacks can therefore work with the stored integers alone.
        const auto second = makeFixedPoint(code / 4 % 2 == 1, 3, aOperation == kTimes ? -5 : 5);
        const auto out = makeFixedPoint(code / 8 % 2 == 1, code / 16 % 2 == 1 ? 4 : 1, code / 32 - 3);
        // The lowest bit of mode is the overflow mode, 0 to wrap and 1 to saturate, and the rest
        // is a rounding mode from 0 to 6.
        for (int mode = 0; mode < 14; ++mode) {
            ProductPlan plan(aOperation);
            ASSERT_EQ(plan.prepare(&block, out, first, second, mode / 2, mode % 2), nullptr);
            const Range firstRange(first), secondRange(second);
            for (int left = firstRange.min; left <= firstRange.max; ++left)
                for (int right = secondRange.min; right <= secondRange.max; ++right) {
                    // A zero divisor has no quotient to compare with. TellsOfAZeroDivisor covers
                    // that case.
                    if (aOperation == kBy && right == 0) continue;
                    fxpScalarOversized result;
                    ASSERT_EQ(plan.apply(result, fat(first, left), fat(second, right)), nullptr);
                    // The counts are compared with the outcome of a single apply(), so they must
                    // be read after each one, and reading them has to start the count over.
                    const auto [wraps, saturations] = block.heard();
                    ASSERT_EQ(mode % 2 == 0 ? saturations : wraps, 0u);
                    // The other counter was just found to be zero, so the sum is the count for the
                    // mode in use. It must be 1 on overflow and 0 otherwise.
                    ASSERT_EQ(Outcome({int(loadStored(result, out)), wraps + saturations}),
                              aCheck(left, right, out, mode / 2, mode % 2 == 0))
                        << left << " and " << right << " into " << (isSigned(out) ? 's' : 'u') << out.wordLength
                        << " * 2^" << out.fixedExponent << ", rounding " << mode / 2 << ", overflow " << mode % 2;
                }
        }
    }
}

TEST(Products, AgreesWithPlainArithmeticForAllSmallTypesAndModes)
{
    forAllSmallNumbers(kTimes, [](int aLeft, int aRight, fxpDataTypeProp const& aOut, int aRounding, bool aWraps) {
        const Range range(aOut);
        // Scaling by a power of two is exact for numbers this small, so rounded() does the only
        // rounding. 3 * 5 with an output exponent of 1 gives 7.5, which becomes 8 when rounded up.
        const int exact = int(rounded(std::ldexp(aLeft * aRight, -aOut.fixedExponent), aRounding));
        // Overflow is handled after rounding, since rounding alone can leave the range: in four
        // signed bits that 8 wraps to -8 or saturates to 7.
        const int stored = aWraps ? range.wrap(exact) : std::clamp(exact, range.min, range.max);
        return Outcome{stored, stored != exact};
    });
}

TEST(Quotients, AgreesWithADivisionByHandForAllSmallTypesAndModes)
{
    forAllSmallNumbers(kBy, [](int aLeft, int aRight, fxpDataTypeProp const& aOut, int aRounding, bool aWraps) {
        // Both sides are multiplied by 8 so that the shift count, from 0 to 5, does not go below
        // zero. With an output exponent of -3 this divides 8 * aLeft by aRight, with 2 it divides
        // 8 * aLeft by 32 * aRight.
        return divideByHand(aLeft * 8, aRight << (aOut.fixedExponent + 3), aOut, aRounding, aWraps);
    });
}

TEST(Quotients, RoundsTheSimplestWayLikeTheTarget)
{
    // -7 / 2 is -3.5, so the two directions give different integers. The simplest rounding leaves
    // the choice to the way the target's own division rounds, which is the last field of the
    // hardware description.
    for (const auto& [direction, expected] : {std::pair(HW_ROUND_ZERO, -3), std::pair(HW_ROUND_FLOOR, -4)}) {
        CastBlock block({HW_MICROPROCESSOR, 8, 16, 32, 32, direction});
        fxpScalarOversized value;
        compute(&block, kBy, value, kByte, {kByte, -7}, {kByte, 2}, FXP_ROUND_SIMPLEST, FXP_OVERFLOW_WRAP);
        EXPECT_EQ(int(loadStored(value, kByte)), expected);
    }
}

// The shift is done without a sign, so that power(127) yields the smallest Int128, -2^127, instead
// of overflowing. The table uses it under that meaning.
constexpr Int128 power(int aExponent) { return Int128(Uint128{1} << aExponent); }

TEST(ProductPlan, HasRoomForLongNumbers)
{
    // Inverting the bits of -2^127 gives 2^127 - 1.
    constexpr Int128 kMax = ~power(127);
    const auto signed128 = makeFixedPoint(true, 128), unsigned128 = makeFixedPoint(false, 128);
    const auto signed64 = makeFixedPoint(true, 64), unsigned64 = makeFixedPoint(false, 64);
    const auto signed100 = makeFixedPoint(true, 100), coarse = makeFixedPoint(true, 128, 72);
    // The product of tie and scale is (2^20 + 1) * 2^71. In units of 2^72, those of coarse, this
    // is 2^19 + 1/2, exactly halfway between two results, and minusTie gives the same below zero.
    const Operand tie(signed100, power(20) + 1), minusTie(signed100, -power(20) - 1), scale(signed100, power(71));
    // A row holds the results for both overflow modes. The square of 2^127 - 1 is 2^254 - 2^128 +
    // 1, whose low 128 bits are 1, while saturation gives the maximum. In the last row -255.5 is
    // rounded down to -256, which becomes 0 in either mode, so there the counts alone tell
    // wrapping from saturation.
    struct {
        char const* name;
        Operation operation;
        Operand first, second;
        fxpDataTypeProp out;
        int rounding;
        Int128 wrapped;
        unsigned wraps;
        Int128 saturated;
        unsigned saturations;
    } const rows[] = {
        {"128 bits", kTimes, {unsigned64, -1}, {unsigned64, -1}, unsigned128, 0, 1 - power(65), 0, 1 - power(65), 0},
        {"the largest ones", kTimes, {signed128, kMax}, {signed128, kMax}, signed128, 0, 1, 1, kMax, 1},
        {"the smallest one", kTimes, {signed128, power(127)}, {kByte, -1}, signed128, 0, power(127), 1, kMax, 1},
        {"no sign", kTimes, {signed128, -3}, {kByte, 2}, unsigned128, 0, -6, 1, 0, 1},
        // 2^180 + 2^91 + 1 overflows 128 bits, and the wrapped value overflows 64 bits.
        {"twice too long",
         kTimes,
         {signed100, power(90) + 1},
         {signed100, power(90) + 1},
         signed64,
         0,
         1,
         2,
         power(63) - 1,
         1},
        {"tie, near", kTimes, tie, scale, coarse, FXP_ROUND_NEAR, power(19) + 1, 0, power(19) + 1, 0},
        {"tie, even", kTimes, tie, scale, coarse, FXP_ROUND_CONVERGENT, power(19), 0, power(19), 0},
        {"tie, simplest", kTimes, tie, scale, coarse, FXP_ROUND_SIMPLEST, power(19), 0, power(19), 0},
        {"tie below zero, near", kTimes, minusTie, scale, coarse, FXP_ROUND_NEAR, -power(19), 0, -power(19), 0},
        {"tie below zero, away", kTimes, minusTie, scale, coarse, FXP_ROUND_NEAR_CV, -power(19) - 1, 0, -power(19) - 1,
         0},
        {"all bits dropped",
         kTimes,
         {signed128, power(100)},
         {signed128, power(100)},
         makeFixedPoint(true, 8, 500),
         FXP_ROUND_CEIL,
         1,
         0,
         1,
         0},
        {"quotient", kBy, {signed128, power(127)}, {signed128, -power(60)}, signed128, 0, power(67), 0, power(67), 0},
        {"odd divisor", kBy, {unsigned128, -1}, {unsigned128, -1}, unsigned128, FXP_ROUND_CEIL, 1, 0, 1, 0},
        {"rounded to -256", kBy, {signed64, -511}, {kByte, 2}, kUnsignedByte, FXP_ROUND_FLOOR, 0, 1, 0, 1},
    };
    for (auto const& row : rows)
        for (const int overflow : {0, 1}) {
            SCOPED_TRACE(testing::Message() << row.name << ", overflow " << overflow);
            // A new block for each run keeps the reports of one row out of the counts of the next.
            CastBlock block;
            fxpScalarOversized value;
            EXPECT_EQ(compute(&block, row.operation, value, row.out, row.first, row.second, row.rounding, overflow),
                      nullptr);
            // The message shows just the low 64 bits, although the stored value may have 128.
            EXPECT_TRUE(loadStored(value, row.out) == (overflow == 0 ? row.wrapped : row.saturated))
                << std::int64_t(loadStored(value, row.out));
            EXPECT_EQ(block.heard(), overflow == 0 ? Counts(row.wraps, 0) : Counts(0, row.saturations));
        }
}

TEST(ProductPlan, TakesSlopesAndBiasesIntoAccount)
{
    // The number meant is aSlope * 2^aExponent * stored, plus the bias if there is one. 3 and 5
    // with a slope of 1.5 are 4.5 and 7.5; their product 33.75 is stored as 30 with a slope of
    // 1.125.
    const auto slope = [](double aSlope, int aExponent = 0) { return makeFixedPoint(true, 8, aExponent, aSlope); };
    const auto bias = [](double aBias) { return makeFixedPoint(true, 8, 0, 1.0, aBias); };
    const auto eighths = makeFixedPoint(true, 8, -3);
    const Operand yes(kBooleanType, 1);
    struct {
        char const* name;
        Operation operation;
        Operand first, second;
        fxpDataTypeProp out;
        int rounding, expected;
        int method = 0; ///< 2: the target may divide by a net slope
    } const rows[] = {
        {"4.5 * 7.5 / 1.125", kTimes, {slope(1.5), 3}, {slope(1.5), 5}, slope(1.125), FXP_ROUND_NEAR, 30},
        {"15 * 3 / 1.5", kTimes, {slope(1.25), 12}, {kByte, 3}, slope(1.5), FXP_ROUND_NEAR, 30},
        // 1/8 becomes 2 before it is divided by 1.5, and 15/8 becomes 0.
        {"rounded up twice", kTimes, {eighths, 1}, {kByte, 1}, slope(1.5), FXP_ROUND_CEIL, 2},
        {"rounded down twice", kTimes, {eighths, 15}, {kByte, 1}, slope(1.5), FXP_ROUND_ZERO, 0},
        {"divided by 1.5 at once", kTimes, {eighths, 15}, {kByte, 1}, slope(1.5), FXP_ROUND_ZERO, 1, 2},
        {"coarse product", kTimes, {makeFixedPoint(true, 8, 4), 3}, {kByte, 2}, slope(1.5), FXP_ROUND_NEAR, 64},
        {"true * 8 / 2", kTimes, yes, {kByte, 8}, slope(2.0), FXP_ROUND_ZERO, 4},
        {"5 * 4 - 10", kTimes, {bias(3), 2}, {kByte, 4}, bias(10), FXP_ROUND_ZERO, 10},
        {"(3 * 1.5 + 2) * 2", kTimes, {makeFixedPoint(true, 8, 0, 1.5, 2), 3}, {kByte, 2}, kByte, FXP_ROUND_ZERO, 13},
        {"true", kTimes, {slope(1.5), 3}, {kByte, -2}, kBooleanType, FXP_ROUND_ZERO, 1},
        {"false by its bias", kTimes, {bias(3), -3}, {kByte, 2}, kBooleanType, FXP_ROUND_ZERO, 0},
        {"15 / 3", kBy, {slope(1.25), 12}, {slope(1.5), 2}, kByte, FXP_ROUND_NEAR, 5},
        {"7.5 / 2 / 1.25", kBy, {slope(1.25), 6}, {kByte, 2}, slope(1.25), FXP_ROUND_NEAR, 3},
        {"true / (1/8) / 2", kBy, yes, {eighths, 1}, slope(2.0), FXP_ROUND_ZERO, 4},
        {"20 / 5 - 10", kBy, {kByte, 20}, {bias(3), 2}, bias(10), FXP_ROUND_ZERO, -6},
    };
    // The expected values are the same for both settings: the switch must not change these
    // results.
    for (const int better : {0, 2}) {
        const TsScopedValue isBetter{*TSFEAT_BetterSlopeQuantization, better};
        for (auto const& row : rows) {
            SCOPED_TRACE(testing::Message() << row.name << ", quantization " << better);
            CastBlock block;
            fxpBlockProperties empty;
            block.client->method = FxpUseDivisionForNetSlopeComputation(row.method);
            // The block has a client, empty was given none, and the last context is no block at
            // all. The arithmetic has to come out the same without anyone to ask for options.
            for (fxpBlockProperties* const context :
                 {static_cast<fxpBlockProperties*>(&block), &empty, static_cast<fxpBlockProperties*>(nullptr)}) {
                // The method is an answer of the client, so a row that depends on it makes sense
                // with that block alone.
                if (context != &block && row.method != 0) continue;
                fxpScalarOversized value;
                EXPECT_EQ(compute(context, row.operation, value, row.out, row.first, row.second, row.rounding, 1),
                          nullptr);
                EXPECT_EQ(int(loadStored(value, row.out)), row.expected);
            }
            // The results fit their types, so saturation, although asked for, must not be
            // reported.
            EXPECT_EQ(block.heard(), Counts());
        }
    }
}

TEST(BestPrecisionQuantizeParts, RoundsTheReciprocalUnlessQuantizationIsBetter)
{
    const TsScopedValue shared{*TSFEAT_FxpSharedDiagnosticReport, 0};
    // Splits a value into mantissa * 2^exponent. With quantization at 2 this is direct, 0.75 being
    // 1.5 * 2^-1. At 0 the reciprocal is rounded into the type first: 256 / 85 is about 3.012, or
    // 128/85 * 2, so 3.0 comes back slightly changed.
    struct {
        int better;
        fxpDataTypeProp type;
        double value, mantissa;
        int exponent;
        char const* message = nullptr;
    } const rows[] = {
        {2, kByte, 3.0, 1.5, 1},
        {2, kByte, 0.75, 1.5, -1},
        {2, kByte, -3.0, -1.5, 1},
        {0, kByte, -0.25, -1.0, -2},
        {0, kByte, 1.0, 1.0, 0},
        {0, kByte, 0.25, 1.0, -2},
        {0, kByte, 3.0, 128.0 / 85, 1, "fxpNetScalingDiagnosticPrecisionLoss"}, // 1/3 is 85/256
        {0, kByte, 0.0, 0.0, 0, "fxpZeroValueError"},
        {2, kByte, 0.0, 0.0, 0, "fxpZeroValueError"},
        {0, makeFixedPoint(true, 1), 3.0, 0.0, 0, "fxpZeroValueError"}, // the type has no positive value
    };
    for (auto const& [better, type, value, expectedMantissa, expectedExponent, message] : rows) {
        SCOPED_TRACE(testing::Message() << value << ", quantization " << better);
        const TsScopedValue isBetter{*TSFEAT_BetterSlopeQuantization, better};
        CastBlock block;
        // At level 1 the loss of precision is a message and the call still succeeds.
        // TellsOfAConstantThatTheTargetDoesNotHold uses level 2, where it is returned as an error.
        block.table.precisionLoss = 1;
        const DiagnosticRecorder recorder;
        double mantissa;
        int exponent;
        const Diagnostic diagnostic(fhpBestPrecisionQuantizeParts(&block, type, value, &mantissa, &exponent));
        EXPECT_DOUBLE_EQ(mantissa, expectedMantissa);
        EXPECT_EQ(exponent, expectedExponent);
        // A mantissa of 0 goes with an error and nothing else.
        EXPECT_EQ(diagnostic != nullptr, mantissa == 0.0);
        const auto messages = recorder.messages();
        // This has to be an ASSERT, since back() below must not be called on an empty list.
        ASSERT_EQ(messages.empty(), message == nullptr);
        if (message != nullptr) {
            EXPECT_EQ(messages.back().fId, message);
        }
    }
}

TEST(Quotients, TellsOfAZeroDivisor)
{
    // The slope is 1.6 / 16 = 0.1, so a stored 3 means 0.3 - 0.3 = 0. A zero divisor must be
    // recognized by the number it means, not by its stored bits.
    const fxpDataTypeProp kTenths = makeFixedPoint(true, 16, -4, 1.6, -0.3);
    // A fixed-point quotient by zero becomes the largest output value, or the smallest if the
    // dividend is below zero. The sign is that of the number meant: a stored 3 with a bias of -5
    // is -2 and gives -128. For a fixed-point output, expected is the stored integer.
    struct {
        Operand dividend, divisor;
        fxpDataTypeProp out;
        double expected;
        // Going to the limit for a zero divisor does not count as saturation. One floating row
        // does count: -1.0 / 0.0 is minus infinity, and its cast to kByte saturates.
        unsigned saturations = 0;
    } const rows[] = {
        {{kByte, -3}, {kByte, 0}, kByte, -128},
        {{kByte, 0}, {kByte, 0}, kByte, 127},
        {{kByte, 3}, {kByte, 0}, kUnsignedByte, 255},
        {{kByte, -3}, {kByte, 0}, kUnsignedByte, 0},
        {{kByte, 3}, {makeFixedPoint(true, 8, 0, 1.0, 3), -3}, kByte, 127},
        // With these types, any other quotient goes through a cast of the result.
        {{makeFixedPoint(true, 16, 0, 1.25), 4},
         {makeFixedPoint(true, 16, 0, 1.5), 0},
         makeFixedPoint(true, 16),
         32767},
        {{kByte, -3}, {kByte, 0}, makeFixedPoint(true, 8, 0, 1.25), -128},
        {{kByte, 3}, {kByte, 0}, makeFixedPoint(true, 8, 0, 1.0, 3), 127},
        {{makeFixedPoint(true, 8, 0, 1.0, -5), 3}, {kByte, 0}, makeFixedPoint(true, 8, 0, 1.0, 3), -128},
        // 3 tenths less 0.3. The rounded constants of a cast, and those of a double, miss zero.
        {{kByte, 5}, {kTenths, 3}, makeFixedPoint(true, 32), 2147483647},
        {{kByte, -5}, {kTenths, 3}, makeFixedPoint(true, 32, 0, 1.0, 3), -2147483648.0},
        {-5.0, {kTenths, 3}, kDoubleType, -kInfinity},
        // So small that its double is 0.
        {{kByte, 5}, {makeFixedPoint(true, 8, -1100), 3}, kDoubleType, kInfinity},
        {1.0, 0.0, kDoubleType, kInfinity},
        {1.0, -0.0, kDoubleType, -kInfinity},
        {-1.0, {kByte, 0}, kSingleType, -kInfinity},
        {0.0, 0.0, kDoubleType, -std::nan("")},
        {std::nan("1"), 0.0, kDoubleType, -std::nan("")},
        {-1.0, 0.0, kByte, -128, 1},
        {0.0, 0.0, kByte, 0},
    };
    for (auto const& [dividend, divisor, out, expected, saturations] : rows) {
        SCOPED_TRACE(testing::Message() << "row " << &dividend - &rows[0].dividend << ", expected " << expected);
        CastBlock block;
        fxpScalarOversized value;
        EXPECT_EQ(compute(&block, kBy, value, out, dividend, divisor, 0, FXP_OVERFLOW_SATURATE), nullptr);
        // Bits are compared because a NaN is not equal to itself, and because its sign and payload
        // matter here.
        if (isFloating(out))
            EXPECT_EQ(loadBits(value), loadBits(fatDouble(expected)));
        else
            EXPECT_EQ(int(loadStored(value, out)), expected);
        EXPECT_EQ(block.client->getFxpLogs()->divisionsByZero, 1u);
        EXPECT_EQ(block.heard(), Counts(0, saturations));

        // The same division with a client at level 2 must return an error, where the block above
        // just logged it.
        fxpBlockProperties strict;
        strict.setFxpClientProp(new BlockClient);
        static_cast<BlockClient*>(strict.getFxpClientProp())->level = 2;
        EXPECT_NE(compute(&strict, kBy, value, out, dividend, divisor, 0, FXP_OVERFLOW_SATURATE), nullptr);
    }
}

// Answers the two questions about floating precision with fixed values, so that a row can choose
// them.
struct PrecisionClient final : TestClient {
    PrecisionClient(int aRule, bool aStrictHalf)
        : fRule(DatatypeRules::CustomFloatOutputTypeRule(aRule)), fStrictHalf(aStrictHalf)
    {
    }
    DatatypeRules::CustomFloatOutputTypeRule getCustomFloatOutputTypeRule() const override { return fRule; }
    bool getSupportStrictHalf() const override { return fStrictHalf; }
    const DatatypeRules::CustomFloatOutputTypeRule fRule;
    const bool fStrictHalf;
};

// A half rounds 2049 to 2048, and a single rounds 2^24 + 1 to 2^24.
TEST(ProductPlan, ComputesInThePrecisionThatTheClientWants)
{
    const auto word = makeFixedPoint(false, 16), longWord = makeFixedPoint(false, 32);
    const Operand odd(word, 2049), three(3.0, kHalfType);
    // With rule 2 and strict halves the operand is rounded first: 2048 * 3 = 6144. Otherwise the
    // exact 6147 is rounded at the end to 6148, as halves of this size are 4 apart. Likewise 2048
    // / 3 becomes 682.5, but 2049 / 3 is 683.
    struct {
        Operation operation;
        int rule;
        bool strictHalf;
        Operand first, second;
        fxpDataTypeProp out;
        double expected;
    } const rows[] = {
        {kTimes, 2, true, odd, three, kHalfType, 6144},
        {kTimes, 0, true, odd, three, kHalfType, 6148},
        {kTimes, 2, false, odd, three, kHalfType, 6148},
        {kTimes, 2, true, odd, three, kDoubleType, 6147},
        {kBy, 2, true, odd, three, kHalfType, 682.5},
        {kBy, 0, true, odd, three, kHalfType, 683},
        {kTimes, 2, true, {longWord, power(24) + 1}, {1.0, kSingleType}, kSingleType, 0x1p24},
        {kBy, 2, true, {longWord, power(24) + 1}, 1.0, kDoubleType, 0x1p24 + 1},
    };
    for (auto const& row : rows) {
        fxpBlockProperties block;
        block.setFxpClientProp(new PrecisionClient(row.rule, row.strictHalf));
        fxpScalarOversized value;
        EXPECT_EQ(compute(&block, row.operation, value, row.out, row.first, row.second, 0, 0), nullptr);
        EXPECT_EQ(value.FltPt, row.expected) << "row " << &row - rows;
    }
}

// The product overflows the intermediate type, before the final cast.
TEST(ProductPlan, StopsBetweenItsSteps)
{
    const auto sloped = makeFixedPoint(true, 8, 0, 1.5);
    for (const bool holds : {false, true}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new StoppingClient(holds));
        // 77 marks the output as untouched. It must survive in both cases, so a stop between the
        // steps leaves no half-finished result behind.
        fxpScalarOversized value = fat(sloped, 77);
        const Diagnostic diagnostic =
            compute(&block, kTimes, value, sloped, {kByte, 100}, {kByte, 100}, 0, FXP_OVERFLOW_SATURATE);
        // If the client holds the error, the caller gets null even though the calculation stopped.
        EXPECT_EQ(diagnostic == nullptr, holds);
        EXPECT_EQ(int(loadStored(value, sloped)), 77);
    }
}

TEST(MultiplyIsExpressionFriendly, AsksWhetherAnIntegerExpressionWillDo)
{
    const auto integer = [](int aBits, int aExponent = 0) { return makeFixedPoint(true, aBits, aExponent); };
    const auto sloped = makeFixedPoint(true, 16, 0, 1.5);
    // The answer is 1 if a plain integer product gives the right bits. 16 by 16 bits fit into 32.
    // An output exponent of 8 needs higher bits of the product, so wrapping does not help there.
    // Mixed signs, a bias or a floating output also give 0.
    struct {
        fxpDataTypeProp out, first, second;
        int overflow, expected;
    } const rows[] = {
        {integer(32), integer(16), integer(16), 1, 1},
        {integer(64), integer(16), integer(16), 1, 1},
        {integer(64), integer(32), integer(32), 0, 0}, // 64 bits
        {integer(16), integer(20), integer(20), 0, 1}, // only the low bits count
        {integer(16), integer(20), integer(20), 1, 0},
        {integer(16, 8), integer(20), integer(20), 0, 0},
        {integer(40), integer(20), integer(20), 0, 0},
        {integer(16), makeFixedPoint(false, 8), kByte, 0, 0},
        {makeFixedPoint(false, 16), kByte, kByte, 0, 0},
        {makeFixedPoint(true, 32, 0, 1.5), sloped, integer(16), 0, 1},
        {makeFixedPoint(true, 32, 0, 1.125), sloped, sloped, 0, 1}, // 2.25 is twice 1.125
        {integer(32), sloped, integer(16), 0, 0},
        {integer(32), makeFixedPoint(true, 16, 0, 1.0, 1.0), integer(16), 0, 0},
        {kDoubleType, integer(16), integer(16), 0, 0},
    };
    // No block is passed, so the answer rests on the types and modes alone.
    for (auto const& row : rows)
        EXPECT_EQ(
            fxpMultiplyIsExpressionFriendly(nullptr, &row.out, &row.first, &row.second, FXP_ROUND_FLOOR, row.overflow),
            row.expected)
            << "row " << &row - rows;
}

} // namespace
