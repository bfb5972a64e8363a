#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/byteArrays.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/arrays/negationArrays.h>

#include <gtest/gtest.h>

#include <memory>

namespace {

constexpr Int128 kSmallest = Int128{1} << 127;

TEST(UnaryMinus, NegatesWithinTheType)
{
    const auto s8 = makeFixedPoint(true, 8), u8 = makeFixedPoint(false, 8), s128 = makeFixedPoint(true, 128),
               biased = makeFixedPoint(true, 5, 0, 1.0, 10.0);
    struct {
        fxpDataTypeProp type;
        Int128 stored, wrapped, saturated;
        bool isReported;
    } const rows[] = {
        {s8, 100, -100, -100, false},
        {s8, -127, 127, 127, false},
        {s8, -128, -128, 127, true},
        {s128, kSmallest + 1, ~kSmallest, ~kSmallest, false},
        {s128, kSmallest, kSmallest, ~kSmallest, true},
        {u8, 0, 0, 0, false},
        {u8, 5, 251, 0, true},
        {kBooleanType, 1, 1, 1, false},
        // The values go from -6 to 25: -5 fits, -12 doesn't.
        {biased, -5, -15, -15, false},
        {biased, 2, 10, -16, true},
    };
    for (auto const& [type, stored, wrapped, saturated, isReported] : rows)
        for (const bool saturates : {false, true}) {
            CastBlock block;
            fxpScalarOversized value;
            storeBits(value, type, Uint128(stored));
            EXPECT_EQ(fhpFsoUnaryMinus(&block, &value, &type, int(saturates), true), nullptr);
            EXPECT_TRUE(loadStored(value, type) == (saturates ? saturated : wrapped))
                << "row " << &type - &rows[0].type << ": " << int(loadStored(value, type));
            EXPECT_EQ(block.heard(), std::pair(unsigned(isReported && !saturates), unsigned(isReported && saturates)));
        }

    CastBlock block;
    fxpScalarOversized smallest;
    fxp_FATPT_SetMin(&smallest, &s8);
    fhpFsoUnaryMinus(&block, &smallest, &s8, FXP_OVERFLOW_SATURATE, false);
    EXPECT_EQ(int(loadStored(smallest, s8)), -128) << "unchecked";
    EXPECT_EQ(block.heard(), std::pair(0u, 0u));

    fxpScalarOversized number = {.FltPt = 0.0};
    fhpFsoUnaryMinus(&block, &number, &kDoubleType, FXP_OVERFLOW_WRAP, true);
    EXPECT_TRUE(std::signbit(number.FltPt));
}

TEST(FxpUnaryMinus, NegatesArraysOfAnyShape)
{
    const auto in = makeFixedPoint(true, 8, 1), out = makeFixedPoint(true, 8);
    const std::string name = "fxpUnaryMinus_";
    const std::string complexity = name + "outputbecomplexifinputcomplex",
                      size = name + "nonscalarinputbethesamesizeasoutput";
    struct {
        bool isInComplex, isOutComplex;
        Bytes input, expected;
        std::vector<std::string> failedChecks = {};
    } const rows[] = {
        {false, false, {1, -2, 100}, {-2, 4, -127}}, // 200 saturates to 127 before it is negated
        {false, false, {1}, {-2, -2, -2}},
        {false, false, {}, {0, 0}},
        {false, true, {1, 2}, {-2, 0, -4, 0}},
        {true, true, {1, 2, 3, 4}, {-2, -4, -6, -8}},
        {true, false, {1, 2, 3, 4}, {-2, -6}, {complexity}},
        {false, false, {1, 2}, {-2, -4, -4}, {size}},
        {true, false, {1, 2, 3, 4}, {-2}, {complexity, size}},
        {false, false, {1, 2}, {}, {size}},
    };
    for (auto const& [isInComplex, isOutComplex, parts, expected, failedChecks] : rows)
        for (const bool isScattered : {false, true}) {
            SCOPED_TRACE(testing::Message() << "row " << &parts - &rows[0].input << ", scattered " << isScattered);
            const ByteInput input(in, {parts.size()}, parts, isInComplex, isScattered);
            const Bytes untouched(expected.size(), 55);
            LenientBlock lenient;
            ByteOutput output(out, untouched, isOutComplex), kept = output;
            const DiagnosticRecorder recorder;
            EXPECT_EQ(fxpUnaryMinus(&lenient, output.data(), &output.array, input.data(), &input.array, &kNearest),
                      nullptr);
            EXPECT_EQ(output.parts(), expected);
            std::vector<std::string> ids;
            for (resource_core::BaseMsgID const& message : recorder.messages()) ids.push_back(message.fId);
            EXPECT_EQ(ids, failedChecks);

            if (failedChecks.empty()) continue;
            TestBlock strict;
            const Diagnostic diagnostic(
                fxpUnaryMinus(&strict, kept.data(), &kept.array, input.data(), &input.array, &kNearest));
            EXPECT_NE(diagnostic, nullptr);
            EXPECT_EQ(kept.parts(), untouched);
        }
}

TEST(FxpUnaryMinus, LogsEachResultAndStopsWhenTheClientWantsIt)
{
    const auto byte = makeFixedPoint(true, 8);
    const ByteInput input(byte, {4}, {5, -128, 7, 8});
    for (const bool holds : {false, true}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new StoppingClient(holds));
        fxpLogStruct_Init(&block, 0, false);
        ByteOutput output(byte, {1, 2, 3, 4});
        const Diagnostic diagnostic(
            fxpUnaryMinus(&block, output.data(), &output.array, input.data(), &input.array, &kNearest));
        EXPECT_EQ(diagnostic == nullptr, holds);
        EXPECT_EQ(output.parts(), Bytes({-5, 2, 3, 4}));
        fxpLogStruct_tag const& log = *block.getFxpClientProp()->getFxpLogs();
        EXPECT_EQ(std::pair(log.minimum, log.maximum), std::pair(-5.0, -5.0));
    }
}

} // namespace
