/*
 * Checks the negation of fixed-point arrays, with the expected bytes worked out by hand. One test
 * goes through the shapes of input and output, each with the input packed and scattered, and
 * repeats the forbidden ones with a client that stops. The other checks that a result which
 * doesn't fit ends the loop, and that only written results reach the log.
 */
#include <ktvarnex/fx1/fxp_util/arrays/negationArrays.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/byteArrays.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>

#include <gtest/gtest.h>

#include <memory>

namespace {

TEST(FxpUnaryMinus, NegatesArraysOfAnyShape)
{
    // The input's unit is 2 and the output's is 1, so a stored 1 has to become -2.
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
            // The copy is made before the first call, so the strict run starts from bytes that are
            // still untouched.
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
            // The checks must all come before the first write, so a refused call leaves each byte
            // at 55.
            EXPECT_EQ(kept.parts(), untouched);
        }
}

TEST(FxpUnaryMinus, LogsEachResultAndStopsWhenTheClientWantsIt)
{
    const auto byte = makeFixedPoint(true, 8);
    // The second element is the obstacle: 128, the negation of -128, doesn't fit into eight signed
    // bits.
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
        // Only the written -5 is logged, neither the refused result nor the elements after it.
        EXPECT_EQ(std::pair(log.minimum, log.maximum), std::pair(-5.0, -5.0));
    }
}

} // namespace
