/*
 * Tests the rules that derive, override and fit data types, mostly from tables that pair an input
 * with the expected type. The rules write the type through a reference and hand back a diagnostic,
 * null on success, which the tests have to release. What happens to an error depends on the
 * client: it may absorb the report, leave it to be returned, throw, or be absent. Several tests
 * therefore run the same rule against different clients and check that the type stops changing at
 * the right step.
 */
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>

#include "client/testClient.h"
#include "dataTypeUtil/failingClient.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <utility>

using namespace DatatypeRules;

namespace {

constexpr fxpDataTypeProp kInt16 = makeFixedPoint(true, 16, -4), kUint8 = makeFixedPoint(false, 8);
// Same sign, word length and exponent as kInt16, so an override between the two changes nothing
// but the mode.
constexpr fxpDataTypeProp kScaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -4);

// The longest native integer has 32 bits. Shorter words are widened to a native length, 12 to 16
// for example, whereas the ASIC target below keeps odd lengths such as 20 or 24.
const fxpProdHardware kMicro(HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO);
const fxpProdHardware kAsic = fxpProdHardware::getASICTypeHardware();

// Takes over the diagnostic and releases it, so a caller must not use the pointer afterwards. The
// null check comes first because the pointer is no longer valid once it is discarded.
bool isReported(tssvDiagnosticImpl* aDiagnostic)
{
    const bool isThere = aDiagnostic != nullptr;
    tssvDiscardDiagnostic(aDiagnostic);
    return isThere;
}

} // namespace

TEST(RuleUtilities, OverridesTypes)
{
    using enum FixPtDataTypeOverride;
    using Scope = FixPtDataTypeOverrideAppliesTo;
    // Differs from kInt16 only in its exemption, which has to outweigh an override that covers the
    // numeric types.
    fxpDataTypeProp exempt = kInt16;
    exempt.dtoMode = FXP_DTO_EXEMPT;
    struct {
        char const* name;
        fxpDataTypeProp type;
        FixPtDataTypeOverride override;
        Scope scope;
        fxpDataTypeProp expected;
        // Value of the feature switch while the row runs. With 0, switching the override off turns
        // a scaled double back into its fixed-point type; with 1 it stays a scaled double.
        int keepsScaledDoubles = 0;
    } const cases[] = {
        {"singles for floats: fixed", kInt16, TrueSingles, Scope::FloatingPoint, kInt16},
        {"singles for floats: double", kDoubleType, TrueSingles, Scope::FloatingPoint, kSingleType},
        {"singles for all", kInt16, TrueSingles, Scope::NumericTypes, kSingleType},
        {"doubles for all", kHalfType, TrueDoubles, Scope::NumericTypes, kDoubleType},
        {"doubles for fixed: single", kSingleType, TrueDoubles, Scope::FixedPoint, kSingleType},
        {"scaled doubles: fixed", kInt16, ScaledDoubles, Scope::FixedPoint, kScaled},
        {"scaled doubles: single", kSingleType, ScaledDoubles, Scope::NumericTypes, kDoubleType},
        {"scaled doubles: scaled", kScaled, ScaledDoubles, Scope::NumericTypes, kScaled},
        {"off: scaled", kScaled, Off, Scope::NumericTypes, kInt16},
        {"off: scaled, kept", kScaled, Off, Scope::NumericTypes, kScaled, 1},
        {"off for fixed: scaled", kScaled, Off, Scope::FixedPoint, kScaled},
        {"ignore", kScaled, Ignore, Scope::NumericTypes, kScaled},
        {"boolean", kBooleanType, TrueDoubles, Scope::NumericTypes, kBooleanType},
        {"exempt", exempt, TrueDoubles, Scope::NumericTypes, exempt},
    };
    const TestClient client;
    // The call without a client must leave the type alone, so the second call starts from the
    // unchanged row type and no reset is needed between them.
    for (auto const& row : cases) {
        const TsScopedValue keeps(*TSFEAT_ScaledDoubleBusDTO, row.keepsScaledDoubles);
        fxpDataTypeProp type = row.type;
        fxpDataTypeAdjustForDTOverIfNecessary(nullptr, type, row.override, row.scope);
        EXPECT_TRUE(sameType(type, row.type)) << row.name << ", no client";
        fxpDataTypeAdjustForDTOverIfNecessary(&client, type, row.override, row.scope);
        EXPECT_TRUE(sameType(type, row.expected)) << row.name;
    }
}

TEST(RuleUtilities, FitsTypesToTheTarget)
{
    // A 33-bit word exceeds the native 32 bits but is kept, since the limit for an error is 128
    // bits. Of 130 bits, keeping the low ones leaves the exponent at 0, while keeping the high
    // ones drops two at the bottom and raises the exponent by 2. In the error rows the type stays
    // at 130 bits.
    struct {
        int length;
        fxpDtRuleExcessBitsMode excess;
        int expectedLength, expectedExponent;
        bool isError;
    } const cases[] = {
        {12, FXP_EXCESS_BITS_ERROR, 16, 0, false},       {33, FXP_EXCESS_BITS_ERROR, 33, 0, false},
        {128, FXP_EXCESS_BITS_ERROR, 128, 0, false},     {130, FXP_EXCESS_BITS_ERROR, 130, 0, true},
        {130, FXP_EXCESS_BITS_KEEP_LOW, 128, 0, false},  {130, FXP_EXCESS_BITS_KEEP_HIGH, 128, 2, false},
        {130, fxpDtRuleExcessBitsMode(3), 130, 0, true},
    };
    TestClient client;
    // Runs each row with and without a client. The null pointer needs its cast because the
    // elements of the braced list must agree on one type.
    for (auto const& row : cases)
        for (TestClient* const listener : {&client, static_cast<TestClient*>(nullptr)}) {
            SCOPED_TRACE(testing::Message() << row.length << " bits, mode " << row.excess);
            fxpDataTypeProp type = makeFixedPoint(true, row.length);
            const bool isError = isReported(fxpDataTypeRuleApplyDeployHW(listener, type, &kMicro, row.excess));
            EXPECT_EQ(isError, row.isError); // also without a client: the rule must stop
            EXPECT_TRUE(sameType(type, makeFixedPoint(true, row.expectedLength, row.expectedExponent)));
        }
}

// The lambdas share one client, expect each rule to succeed and return the type it wrote. Division
// runs on the microprocessor target, so its words are widened; multiplication runs on the ASIC
// target, so the sum of the word lengths stays visible.
TEST(RuleUtilities, DerivesTypesOfArithmetic)
{
    TestClient client;
    const auto recip = [&](fxpDataTypeProp const& aType) {
        fxpDataTypeProp out = {};
        EXPECT_EQ(fxpDataTypeRuleRecip(&client, out, aType), nullptr);
        return out;
    };
    const auto div = [&](fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond) {
        fxpDataTypeProp out = {};
        EXPECT_EQ(fxpDataTypeRuleDiv(&client, out, aFirst, aSecond, &kMicro, FXP_EXCESS_BITS_ERROR), nullptr);
        return out;
    };
    const auto mul = [&](fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond, bool aWithBias = false) {
        fxpDataTypeProp out = {};
        EXPECT_EQ(fxpDataTypeRuleMul_ErrorOnExcessBits(&client, out, aFirst, aSecond, kAsic, aWithBias), nullptr);
        return out;
    };
    const fxpDataTypeProp sloped = makeFixedPoint(true, 12, -4, 1.5, 3.0), byte = makeFixedPoint(false, 8, 1, 1.5, 2.0);
    // The rules already run while this table is built, so a diagnostic is noticed before the loop
    // and without the row's name. For a reciprocal of N bits the exponent is the negated input
    // exponent less N - 1, or N - 2 if signed: 1/u8 gets -7, and 16 bits at -8 get 8 - 14 = -6.
    // For sloped it is 4 - 10 = -6, and the slope 1/1.5 is doubled into range, which makes it -7.
    struct {
        char const* name;
        fxpDataTypeProp type, expected;
    } const cases[] = {
        {"1/u8", recip(kUint8), makeFixedPoint(false, 8, -7)},
        {"1/s16e-8", recip(makeFixedPoint(true, 16, -8)), makeFixedPoint(true, 16, -6)},
        {"1/s12e-4*1.5", recip(sloped), makeFixedPoint(true, 12, -7, 2.0 * (1.0 / 1.5))},
        {"1/single", recip(kSingleType), kSingleType},
        {"s12/u8", div(sloped, kUint8), makeFixedPoint(true, 16, -4, 1.5)},
        {"u8/s12", div(kUint8, sloped), makeFixedPoint(true, 16, 3, 2.0 * (1.0 / 1.5))},
        {"double/double", div(kDoubleType, kDoubleType), kDoubleType},
        {"s16*u8", mul(kInt16, kUint8), makeFixedPoint(true, 24, -4)},
        {"slopes", mul(sloped, byte), makeFixedPoint(true, 20, -2, 1.125)},
        {"slopes and biases", mul(sloped, byte, true), makeFixedPoint(true, 20, -2, 1.125, 6.0)},
        {"boolean*s12", mul(kBooleanType, sloped), sloped},
        {"s12*u1", mul(sloped, makeFixedPoint(false, 1)), sloped},
        {"boolean*boolean", mul(kBooleanType, kBooleanType), makeFixedPoint(false, 2)},
    };
    // The product sloped * byte adds the lengths, 12 + 8 = 20. Its slope 1.5 * 1.5 = 2.25 becomes
    // 1.125 and raises the exponent from -4 + 1 = -3 to -2. The bias 3 * 2 = 6 appears only when
    // it is asked for. A boolean or one-bit factor keeps the other type whole, bias included, but
    // two booleans give two bits.
    for (auto const& [name, type, expected] : cases) EXPECT_TRUE(sameType(type, expected)) << name;
    EXPECT_TRUE(isFloating(mul(kBooleanType, kHalfType)));

    fxpDataTypeProp out;
    const fxpDataTypeProp wide = makeFixedPoint(true, 65);
    // 65 + 65 = 130 bits exceeds the limit of 128. The error is returned, yet the full length is
    // still written to the output.
    EXPECT_TRUE(isReported(fxpDataTypeRuleMul_ErrorOnExcessBits(&client, out, wide, wide, kAsic, false)));
    EXPECT_EQ(out.wordLength, 130);

    // While the client holds an error, the type is not widened to the hardware.
    client.setHoldErrorFlag();
    // Has to stay last: the lambdas use this same client, and the earlier quotients expect
    // widening from 12 to 16 bits.
    EXPECT_EQ(div(sloped, kUint8).wordLength, 12);
}

// Offers the rule one input and a null pointer for the other, in both positions. A double settles
// the outcome alone and is copied to the output; a single leaves the decision open and the output
// as it was.
TEST(RuleUtilities, DecidesOnOneInputOnlyForDoubles)
{
    for (auto const& [input, expected] :
         {std::pair(kDoubleType, FXP_DTRULE_FLOATPT_YES), std::pair(kSingleType, FXP_DTRULE_FLOATPT_UNDECIDED)})
        for (const bool isFirst : {true, false}) {
            fxpDataTypeProp out = kUint8;
            fxpDtRuleFloatPtStatus status;
            fxpDataTypeRuleFloatPriority(nullptr, out, isFirst ? &input : nullptr, isFirst ? nullptr : &input, &status);
            EXPECT_EQ(status, expected);
            EXPECT_TRUE(sameType(out, expected == FXP_DTRULE_FLOATPT_YES ? input : kUint8));
        }
}

TEST(RuleUtilities, NormalizesSlopes)
{
    // The slope 4.0 becomes 1.0 and its two factors of two move to the exponent: -3 + 2 = -1.
    fxpDataTypeProp type = makeFixedPoint(true, 8, -3, 4.0);
    EXPECT_EQ(slopeNormalizeReportingErrors(nullptr, &type), nullptr);
    EXPECT_TRUE(sameType(type, makeFixedPoint(true, 8, -1)));

    type.slopeAdjustmentFactor = -1.0;
    // With no client there is nobody to report to, so the result is null although the slope was
    // invalid; it is still replaced by 1.0.
    EXPECT_EQ(slopeNormalizeReportingErrors(nullptr, &type), nullptr);
    EXPECT_EQ(type.slopeAdjustmentFactor, 1.0);

    // An error that the client leaves is returned, and stops a rule before the type is widened to the hardware.
    FailingClient client;
    const fxpDataTypeProp s12 = makeFixedPoint(true, 12), zeroSlope = makeFixedPoint(true, 8, 0, 0.0);
    for (const bool absorbs : {false, true}) {
        client.absorbs = absorbs;
        // The divisor's slope of 0 causes the error. If the client leaves it, the rule returns
        // early with the 12-bit word; if the client absorbs it, the rule goes on and widens the
        // word to 16 bits.
        EXPECT_EQ(isReported(fxpDataTypeRuleDiv(&client, type, s12, zeroSlope, &kMicro, FXP_EXCESS_BITS_ERROR)),
                  !absorbs);
        EXPECT_EQ(type.wordLength, absorbs ? 16 : 12);
        // Reads the count and resets it, so the second pass again expects exactly one error.
        EXPECT_EQ(std::exchange(client.errors, 0), 1);
    }

    // An exception from the client is reported to it as an error, and the diagnostic that it leaves is returned.
    struct : TestClient {
        void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
        {
            // The first call moves the diagnostic into the exception and clears the caller's
            // pointer, so that it has one owner. The second call does nothing, which leaves the
            // new diagnostic to be returned.
            if (++fCalls == 1) tssvThrowIExceptionFromDiagnostic(std::exchange(aDiagnostic, nullptr), nullptr);
        }
        int fCalls = 0;
    } throwing;
    type.slopeAdjustmentFactor = -1.0;
    EXPECT_TRUE(isReported(slopeNormalizeReportingErrors(&throwing, &type)));
    EXPECT_EQ(throwing.fCalls, 2);
}

TEST(RuleUtilities, KnowsTruthValues)
{
    EXPECT_TRUE(isBooleanLikeType(kBooleanType));
    EXPECT_TRUE(isBooleanLikeType(makeFixedPoint(false, 1)));
    // Each type breaks one condition of an unsigned, unscaled bit: the sign, the exponent, the
    // slope, the bias and the word length.
    for (auto const& type : {makeFixedPoint(true, 1), makeFixedPoint(false, 1, -1), makeFixedPoint(false, 1, 0, 1.5),
                             makeFixedPoint(false, 1, 0, 1.0, 0.5), kUint8})
        EXPECT_FALSE(isBooleanLikeType(type));
}
