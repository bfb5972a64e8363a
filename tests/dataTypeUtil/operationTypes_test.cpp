/*
 * Checks the rules that derive the output type of a root, reciprocal, product or quotient from the
 * input types and the target hardware. Tables of inputs and expected types drive most tests: a
 * rule gets a block, an output type and a hardware description, and then the type and the returned
 * diagnostic are examined. The block leads to a client, which can absorb a report, hold an error
 * or permit integer division, so tests set up the client before the call. A diagnostic that comes
 * back belongs to the caller, who has to discard it.
 */
#include <ktvarnex/dataTypeUtil/operationTypes.h>

#include "client/clientQueries.h"
#include "client/testClient.h"
#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <ktplatform/diagnostic.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <gtest/gtest.h>

#include <vector>

namespace {

constexpr fxpDtRuleExcessBitsMode kError = FXP_EXCESS_BITS_ERROR, kKeepLow = FXP_EXCESS_BITS_KEEP_LOW,
                                  kKeepHigh = FXP_EXCESS_BITS_KEEP_HIGH;
constexpr fxpDataTypeProp kUint8 = makeFixedPoint(false, 8), kUint16 = makeFixedPoint(false, 16);
constexpr fxpDataTypeProp kScaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -4);

fxpProdHardware asic() { return fxpProdHardware::getASICTypeHardware(); }

/// A rule for one input.
using Rule = tssvDiagnosticImpl* (*)(fxpBlockProperties*, fxpDataTypeProp*, fxpDataTypeProp const*,
                                     fxpProdHardware const*, fxpDtRuleExcessBitsMode);
// The shared pointer type lets one table mix these rules, and a rule whose parameters no longer
// match would stop compiling here.
constexpr Rule kRecip = fxpDataTypeRuleRecip, kSqrt = fxpDataTypeRuleSqrt, kRcpSqrt = fxpDataTypeRuleRcpSqrt;
// Adapts the intermediate-type rule, which takes one more type than the others, to the signature
// of `Rule`. The extra argument is fixed, so the expected types in the tables are those for
// `kUint8`.
tssvDiagnosticImpl* intermediate(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType, fxpDataTypeProp const* aInType,
                                 fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess)
{
    return fxpIntermDataTypeRuleRcpSqrt(aBlock, aOutType, aInType, &kUint8, aHardware, aExcess);
}

} // namespace

TEST(OperationTypes, DerivesTypesOfRootsAndReciprocals)
{
    const auto u = [](int aLength, int aExponent) { return makeFixedPoint(false, aLength, aExponent); };
    const auto s = [](int aLength, int aExponent) { return makeFixedPoint(true, aLength, aExponent); };
    // The root takes half the bits and half the exponent: 16 bits with exponent -8 give 8 bits
    // with exponent -4, and -15 gives -7. The 4 bits that 7 or 8 input bits need stay 4 on the
    // ASIC and become 8 on the microprocessors. Half of 80 bits is 40, which becomes 64 on the
    // first target and stays 40 on the second. The intermediate rows double the length, and the
    // exponent is 5 minus the final length, as in 16 bits with exponent -11.
    struct {
        char const* name;
        Rule rule;
        fxpDataTypeProp in, onMicro64, onMicro32, onAsic;
    } const cases[] = {
        {"sqrt u16e-8", kSqrt, u(16, -8), u(8, -4), u(8, -4), u(8, -4)},
        {"sqrt sloped", kSqrt, makeFixedPoint(false, 16, -8, 1.5, 10.0), u(8, -4), u(8, -4), u(8, -4)},
        {"sqrt s7", kSqrt, s(7, 0), s(8, 0), s(8, 0), s(4, 0)},
        {"sqrt s1", kSqrt, s(1, 0), s(8, 0), s(8, 0), s(2, 0)},
        {"sqrt u8e-15", kSqrt, u(8, -15), u(8, -7), u(8, -7), u(4, -7)},
        {"sqrt u80", kSqrt, u(80, 0), u(64, 0), u(40, 0), u(40, 0)},
        {"sqrt single", kSqrt, kSingleType, kSingleType, kSingleType, kSingleType},
        {"sqrt scaled double", kSqrt, kScaled, s(8, -2), s(8, -2), s(8, -2)},

        {"1/sqrt u16", kRcpSqrt, u(16, 0), u(8, -7), u(8, -7), u(8, -7)},
        {"1/sqrt s16", kRcpSqrt, s(16, 0), s(8, -6), s(8, -6), s(8, -6)},
        {"1/sqrt s1", kRcpSqrt, s(1, 0), s(8, 1), s(8, 1), s(2, 1)},
        {"1/sqrt single", kRcpSqrt, kSingleType, kSingleType, kSingleType, kSingleType},
        {"1/sqrt scaled double", kRcpSqrt, kScaled, kDoubleType, kDoubleType, kDoubleType},

        {"intermediate u8", intermediate, u(8, 0), s(16, -11), s(16, -11), s(16, -11)},
        {"intermediate u20e3", intermediate, u(20, 3), s(64, -59), s(40, -35), s(40, -35)},
        {"intermediate u2", intermediate, u(2, 0), s(8, -3), s(8, -3), s(4, 1)},
        {"intermediate single", intermediate, kSingleType, kSingleType, kSingleType, kSingleType},
        {"intermediate scaled double", intermediate, kScaled, kDoubleType, kDoubleType, kDoubleType},

        {"1/s12e-4", kRecip, s(12, -4), s(16, -6), s(16, -6), s(12, -6)},
        {"1/double", kRecip, kDoubleType, kDoubleType, kDoubleType, kDoubleType},
    };
    const fxpProdHardware targets[] = {micro64(), micro32(), asic()};
    for (auto const& row : cases) {
        // The order has to match that of `targets`, since one index selects from both.
        fxpDataTypeProp const* const expected[] = {&row.onMicro64, &row.onMicro32, &row.onAsic};
        for (int target = 0; target < 3; ++target) {
            TestBlock block;
            fxpDataTypeProp type = row.in; // in place
            // Input and output are the same object, so a rule must not overwrite a property of the
            // input that it still has to read.
            tssvDiagnosticImpl* diagnostic = row.rule(&block, &type, &type, &targets[target], kError);
            EXPECT_EQ(textOf(type), textOf(*expected[target])) << row.name << ", target " << target;
            // Some rows do report, such as the 2-bit intermediate on the ASIC. Here just the
            // derived type counts, so the diagnostic is released unexamined.
            tssvDiscardDiagnostic(diagnostic);
        }
    }

    fxpDataTypeProp type = kScaled; // the output's previous mode is read too
    const fxpProdHardware hardware = asic();
    // A uint16 input alone gives 8 bits with exponent -7, as in the table. The scaled double left
    // in `type` is what turns the result into a double.
    EXPECT_EQ(kRcpSqrt(nullptr, &type, &kUint16, &hardware, kError), nullptr);
    EXPECT_TRUE(sameType(type, kDoubleType));
}

TEST(OperationTypes, KeepsHalvesOnTargetsWithoutShortIntegers)
{
    // The four integer sizes are all 32 bits. A half input still has to stay half, and the rules
    // manage that without a block.
    const fxpProdHardware hardware(HW_MICROPROCESSOR, 32, 32, 32, 32, HW_ROUND_ZERO);
    for (const Rule rule : {kRecip, kSqrt, kRcpSqrt}) {
        fxpDataTypeProp type = {};
        EXPECT_EQ(rule(nullptr, &type, &kHalfType, &hardware, kError), nullptr);
        EXPECT_TRUE(sameType(type, kHalfType));
    }
}

// Checks who ends up with a diagnostic. The rule offers it to the client first and returns what is
// left: the plain test client leaves it, the absorbing one takes it away. Either way the output
// type has been filled in.
TEST(OperationTypes, ReturnsWhatTheClientLeavesOfAReport)
{
    struct AbsorbingClient final : TestClient {
        // The pointer comes by reference, so discarding it here is what makes the rule return
        // null.
        void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
        {
            EXPECT_EQ(aLevel, BDErrorValue::Error);
            tssvDiscardDiagnostic(aDiagnostic);
        }
    };
    const resource_core::BaseMsgID origin("TessarilFixedPoint:util", "fxpThisOriginatedFrom", u"model/Gain");
    // The origin's text is nested as an argument, so this equals the recorded message only if the
    // block goes by the name model/Gain.
    const resource_core::BaseMsgID tooLong("TessarilFixedPoint:util", "IllegalFixedPointDataType_too_many_bits",
                                           tssvGetMessageFromMessageIDAsUString(origin, true));
    const resource_core::BaseMsgID tooShort("TessarilFixedPoint:util", "fxpSqrt_invalidIntermediateDtypeWL");
    // For 16 bits with exponent 0 the reciprocal root has exponent -7, and each 2 taken off the
    // input exponent adds 1, so -258 gives -7 + 129 = 122. The intermediate type doubles 65 bits
    // to 130, which is more than 128. For 2 bits it gets 4, and the exponent 5 - 4 = 1 leaves no
    // fraction bits.
    struct {
        char const* name;
        Rule rule;
        fxpDataTypeProp in;
        resource_core::BaseMsgID message;
        fxpDataTypeProp expected;
    } const cases[] = {
        {"range", kRcpSqrt, makeFixedPoint(false, 16, -258), tooLong, makeFixedPoint(false, 8, 122)},
        {"length", intermediate, makeFixedPoint(false, 65), tooLong, makeFixedPoint(true, 130, -125)},
        {"no fraction", intermediate, makeFixedPoint(false, 2), tooShort, makeFixedPoint(true, 4, 1)},
    };
    const fxpProdHardware hardware = asic();
    for (auto const& [name, rule, in, message, expected] : cases)
        for (const bool absorbs : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << (absorbs ? ", absorbed" : ""));
            TestBlock block;
            // The block takes over the client, which is why nothing deletes it here.
            if (absorbs) block.setFxpClientProp(new AbsorbingClient);
            const DiagnosticRecorder recorder;
            fxpDataTypeProp type = {};
            tssvDiagnosticImpl* diagnostic = rule(&block, &type, &in, &hardware, kError);
            EXPECT_EQ(diagnostic == nullptr, absorbs);
            // The recorder has the message even when the client absorbed it, so a null return
            // doesn't mean that nothing was reported.
            EXPECT_EQ(recorder.messages(), std::vector{message});
            EXPECT_EQ(textOf(type), textOf(expected));
            tssvDiscardDiagnostic(diagnostic);
            // Counted after the discard above, so that none may be left whether the client or the
            // caller released it.
            EXPECT_EQ(recorder.living(), 0);
        }

    // The range just fits; and without a block, a range that doesn't fit is not reported.
    TestBlock block;
    // An exponent of -254 gives -7 + 127 = 120, and 255 * 2^120 is still below 2^128. With -256 it
    // is 121, and 255 * 2^121 is beyond that.
    const fxpDataTypeProp highest = makeFixedPoint(false, 16, -254), beyond = makeFixedPoint(false, 16, -256);
    fxpDataTypeProp type = {};
    EXPECT_EQ(kRcpSqrt(&block, &type, &highest, &hardware, kError), nullptr);
    EXPECT_EQ(type.fixedExponent, 120);
    EXPECT_EQ(kRcpSqrt(nullptr, &type, &beyond, &hardware, kError), nullptr);
    EXPECT_EQ(type.fixedExponent, 121);
}

// An error already held by the client makes a rule give up midway: it returns null, reports
// nothing and leaves the type at the stage it had reached. A null return therefore doesn't prove
// that the type is finished.
TEST(OperationTypes, StopsWhenTheClientHoldsAnError)
{
    TestBlock block;
    block.fTestClient->setHoldErrorFlag();
    const DiagnosticRecorder recorder;
    const fxpProdHardware micro = micro32(), logic = asic();
    // The length shows where the rule stopped. Without the error, 12 bits would become 16 on the
    // 32-bit microprocessor, and the root of 1 signed bit would get 2 bits on the ASIC. The
    // exponent -300 is far enough out of range to be reported otherwise.
    struct {
        char const* name;
        Rule rule;
        // A reference, so `micro` and `logic` have to outlive the table.
        fxpProdHardware const& hardware;
        fxpDataTypeProp in;
        int expectedLength;
    } const cases[] = {
        {"reciprocal before the target's sizes", kRecip, micro, makeFixedPoint(true, 12), 12},
        {"root before the second bit", kSqrt, logic, makeFixedPoint(true, 1), 1},
        {"reciprocal root before its report", kRcpSqrt, logic, makeFixedPoint(true, 1, -300), 1},
    };
    for (auto const& [name, rule, hardware, in, expectedLength] : cases) {
        fxpDataTypeProp type = {};
        EXPECT_EQ(rule(&block, &type, &in, &hardware, kError), nullptr) << name;
        EXPECT_EQ(type.wordLength, expectedLength) << name;
    }
    EXPECT_TRUE(recorder.messages().empty());
}

TEST(OperationTypes, HandsProductsAndQuotientsToTheRulesOfAllTypes)
{
    TestBlock block;
    const fxpProdHardware hardware = micro32();
    // In the product, lengths and exponents add up while slopes and biases multiply: 12 + 8 = 20
    // bits become 32 on this target, -4 + 1 = -3, 1.5 * 1.0 = 1.5 and 3.0 * 2.0 = 6.0. The
    // quotient subtracts the exponents, -4 - 1 = -5, and ends without a bias.
    const fxpDataTypeProp first = makeFixedPoint(true, 12, -4, 1.5, 3.0),
                          second = makeFixedPoint(false, 8, 1, 1.0, 2.0);
    const fxpDataTypeProp wide = makeFixedPoint(false, 65);
    for (const bool hasBlock : {true, false}) {
        fxpBlockProperties* const context = hasBlock ? &block : nullptr;
        fxpDataTypeProp type = {};
        EXPECT_EQ(fxpDataTypePropMulRule(context, &type, &first, &second, hardware, true), nullptr);
        EXPECT_EQ(textOf(type), textOf(makeFixedPoint(true, 32, -3, 1.5, 6.0)));
        // The 65 + 65 = 130 bits are 2 too many. Keeping the high bits drops the 2 lowest, which
        // raises the exponent from 0 to 2.
        EXPECT_EQ(fxpDataTypePropMulRule(context, &type, &wide, &wide, &hardware, kKeepHigh, false), nullptr);
        EXPECT_EQ(textOf(type), textOf(makeFixedPoint(false, 128, 2)));
        EXPECT_EQ(fxpDataTypeRuleDiv(context, &type, &first, &second, &hardware, kError), nullptr);
        EXPECT_EQ(textOf(type), textOf(makeFixedPoint(true, 16, -5, 1.5)));

        // Keeping the low bits drops the 2 highest instead, so the exponent stays 0.
        type = makeFixedPoint(true, 130);
        EXPECT_EQ(fxpDataTypeRuleApplyDeployHW(context, &type, &hardware, kKeepLow), nullptr);
        EXPECT_EQ(textOf(type), textOf(makeFixedPoint(true, 128)));

        // Only a client knows the model's override.
        fxpDataTypeAdjustForDTOverIfNecessary(context, &type, int(FixPtDataTypeOverride::TrueSingles),
                                              int(FixPtDataTypeOverrideAppliesTo::FixedPoint));
        EXPECT_EQ(isSingleMode(type), hasBlock);
    }
    fxpDataTypeProp type = {};
    // This overload takes no excess-bits mode, and the same 130 bits end in a diagnostic instead
    // of a silent cut.
    tssvDiagnosticImpl* diagnostic = fxpDataTypePropMulRule(&block, &type, &wide, &wide, hardware, false);
    EXPECT_NE(diagnostic, nullptr);
    tssvDiscardDiagnostic(diagnostic);
}

TEST(OperationTypes, DecidesOnIntegerDivisionForProducts)
{
    struct DividingClient final : TestClient {
        FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
        {
            return FxpUseDivisionForNetSlopeComputation::AnyFraction;
        }
    };
    const auto s = [](int aLength, double aSlope, int aExponent = 0, double aBias = 0.0) {
        return makeFixedPoint(true, aLength, aExponent, aSlope, aBias);
    };
    const fxpDataTypeProp scaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 8);
    // The net slope is the product of the input slopes divided by the output slope. 1.5 * 1.0 /
    // 1.25 = 6/5 calls for a division, whereas 1.5 * 1.5 / 1.125 = 2 is a power of two and
    // doesn't. In the 48-bit rows 1 / (1.25 * 2^2) = 1/5, and the product of 16 + 32 bits fits the
    // 64-bit target but not the 32-bit one.
    struct {
        char const* name;
        fxpProdHardware hardware;
        fxpDataTypeProp out, first, second;
        bool expected;
        // Upward rounding still yields a length of 16, so the rounding mode rules out the division
        // without preventing the product type.
        int productLength = 0; ///< 0: not computed
        fxpModeRounding rounding = FXP_ROUND_ZERO;
    } const cases[] = {
        {"times 6/5", micro32(), s(16, 1.25), s(8, 1.5), s(8, 1.0), true, 16},
        {"times 6/5, rounded up", micro32(), s(16, 1.25), s(8, 1.5), s(8, 1.0), false, 16, FXP_ROUND_CEIL},
        {"asic", asic(), s(16, 1.25), s(8, 1.5), s(8, 1.0), false},
        {"same slope", micro32(), s(16, 1.5), s(8, 1.5), s(8, 1.0), false},
        {"half the slope", micro32(), s(16, 1.125), s(8, 1.5), s(8, 1.5), false},
        {"1/5 of 48 bits", micro64(), s(32, 1.25, 2), s(16, 1.0), s(32, 1.0), true, 64},
        {"1/5 of 48 bits in 32", micro32(), s(32, 1.25, 2), s(16, 1.0), s(32, 1.0), false},
        {"output bias", micro32(), s(16, 1.25, 0, 1.0), s(8, 1.5), s(8, 1.0), false},
        {"first bias", micro32(), s(16, 1.25), s(8, 1.5, 0, 1.0), s(8, 1.0), false},
        {"second bias", micro32(), s(16, 1.25), s(8, 1.5), s(8, 1.0, 0, 1.0), false},
        {"scaled double", micro32(), s(16, 1.25), s(8, 1.5), scaled, false},
    };
    for (auto const& row : cases)
        for (const bool holdsError : {false, true}) {
            SCOPED_TRACE(testing::Message() << row.name << (holdsError ? ", error held" : ""));
            fxpBlockProperties block;
            block.setFxpClientProp(new DividingClient);
            // The hardware isn't an argument of the function under test. It comes from the client,
            // which therefore has to be installed first.
            block.getFxpClientProp()->setProductionHardware(row.hardware);
            if (holdsError) block.getFxpClientProp()->setHoldErrorFlag();
            fxpDataTypeProp product = {};
            // Starts as true, so that a false must have been written by the call.
            bool divides = true;
            fxpDataTypePropMulUseIntDivNetSlope(&block, &row.out, &product, &row.first, &row.second, &divides,
                                                row.rounding);
            // A held error turns the decision to false but doesn't change the expected product
            // length.
            EXPECT_EQ(divides, row.expected && !holdsError);
            EXPECT_EQ(product.wordLength, row.productLength);
        }

    bool divides = true;
    fxpDataTypeProp product = {};
    // These operands divide in the first row. Without a block there is no client to permit it, so
    // the answer is false.
    fxpDataTypePropMulUseIntDivNetSlope(nullptr, &cases[0].out, &product, &cases[0].first, &cases[0].second, &divides,
                                        FXP_ROUND_ZERO);
    EXPECT_FALSE(divides);
}
