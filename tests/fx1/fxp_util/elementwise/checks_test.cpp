/*
 * Tests what the element-wise operations do when a precondition fails, an error is already held or
 * an array is empty. Most tests take an operation from kOperations, build a Call that breaks
 * chosen rules and run it under a strict client, which stops at the first report, or a lenient
 * one, which lets the operation go on. The expected message IDs come from checksOf(), and
 * reportsOf() collects the real ones. Output bytes are compared as well, since they show whether
 * the operation stopped before it wrote.
 */
#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/elementwise/calls.h"
#include "platform/brokenInvariant.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

namespace {
using namespace ElementwiseTest;
using Chars = std::vector<char>;
using Strings = std::vector<std::string>;

// The name must be one in kOperations: the search result is dereferenced without a test for the
// end.
Call callOf(char const* aName)
{
    return {*std::ranges::find_if(kOperations,
                                  [&](Operation const& aOperation) { return aOperation.name == std::string(aName); })};
}

// Lists the IDs in the order in which the checks run. The first is the one at which a strict
// client stops, so the order matters as much as the contents.
Strings checksOf(Operation const& aOperation)
{
    // The gain reports its failed checks under the name of the conversion.
    const std::string name = aOperation.family == Family::gain ? "fxpConvert" : aOperation.name;
    const std::string real = name + "_inputandoutputarenotallowedbecomplex",
                      room = name + "_outputbecomplexifinputcomplex";
    const std::string size = name + "_nonscalarinputbethesamesizeasoutput",
                      sizes = name + "_nonscalarinputsbethesamesizeastheoutput";
    switch (aOperation.family) {
    case Family::compare: return {sizes, name + "_complextypesarenotsupported"};
    case Family::deadZone: return {sizes, name + "_complexcasenotsupported"};
    case Family::gain: return {room, size};
    case Family::abs: return {real};
    case Family::conj: return {room, size, name + "_inputandoutputhavenonzerobias"};
    default: return {real, aOperation.collapses() ? name + "_outputbescalar" : size};
    }
}

/// Returns the IDs that are reported to a client that lets all checks pass.
Strings reportsOf(Call const& aCall, Placed& aOut)
{
    // The recorder has to exist before the call, as it collects the messages while the operation
    // runs.
    const DiagnosticRecorder recorder;
    fxpBlockProperties block;
    block.setFxpClientProp(new LenientClient);
    EXPECT_EQ(aCall.run(&block, aOut), nullptr);
    Strings ids;
    for (resource_core::BaseMsgID const& message : recorder.messages()) {
        EXPECT_EQ(message.fComponent, "TessarilFixedPoint:util");
        ids.push_back(message.fId);
    }
    return ids;
}

TEST(ElementwiseChecks, AreReportedInOrderAndStopAStrictClient)
{
    for (Operation const& operation : kOperations) {
        if (operation.family == Family::slice) continue;
        Call call = {operation, {s(8), false, {9, 9}}};
        // This input breaks several rules at once: it is complex, it has three elements against
        // two in the output, and it has a bias. That makes the order of the checks visible.
        call.in[0] = {s(8, 0, 1.0, 1.0), true, {1, 2, 3, 4, 5, 6}};
        Placed out(call.out, Layout::packed);

        TestBlock strict;
        // The caller owns a returned diagnostic, hence the smart pointer.
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(call.run(&strict, out));
        ASSERT_NE(diagnostic, nullptr) << operation;
        EXPECT_EQ(diagnostic->fMessage.fId, checksOf(operation)[0]);
        EXPECT_EQ(out.bytes, call.out.bytes) << operation;

        fxpBlockProperties holding;
        holding.setFxpClientProp(new LenientClient);
        // With an error held, a failed check ends even the logic operations without a diagnostic
        // or a write. The test of held errors below shows that they do write when their checks
        // pass.
        holding.getFxpClientProp()->setHoldErrorFlag();
        EXPECT_EQ(call.run(&holding, out), nullptr);
        EXPECT_EQ(out.bytes, call.out.bytes) << operation;

        // This run comes last because a lenient client lets operations write into the output,
        // which the comparisons above need unchanged.
        EXPECT_EQ(reportsOf(call, out), checksOf(operation));
    }
}

TEST(ElementwiseChecks, ComplexArraysThatPassAreRealArraysOrTheirRealParts)
{
    // Logic, bitwise and extreme operations take the first three parts, 1, 0 and 3, as if the
    // array were real: 2 xor these gives 3, 2, 1. The gain and the conjugate take the real parts
    // 1, 3 and -5. The absolute value leaves the 2s in the output, so it ends after its check even
    // for a lenient client.
    const struct {
        char const* name;
        Chars expected;
    } cases[] = {{"fxpComplement", {0, 1, 0}},
                 {"fxpBitwiseXorEqual", {3, 2, 1}},
                 {"fxpBitwiseComplement", {char(-2), char(-1), char(-4)}},
                 {"fxpMaxRefine", {2, 2, 3}},
                 {"fxpDeadZone", {1, 0, 3}},
                 {"fxpCompare", {0, 0, 1}},
                 {"fxpPower2Gain", {1, 3, char(-5)}},
                 {"fxpConj", {1, 3, char(-5)}},
                 {"fxpAbs", {2, 2, 2}}};
    for (auto const& [name, expected] : cases) {
        Call call = callOf(name);
        call.out = {s(8), false, {2, 2, 2}};
        call.in[0] = {s(8), true, {1, 0, 3, char(-4), char(-5), 6}};
        Placed out(call.out, Layout::packed);
        reportsOf(call, out);
        EXPECT_EQ(out.bytes, expected) << name;
    }
}

TEST(ElementwiseChecks, AbsGoesOnAfterItsChecksOfSizeAndBias)
{
    Call call = callOf("fxpAbs");
    call.out = {s(8), false, {9, 9, 9}};
    // With the bias of -10, the stored 3 and 14 mean -7 and 4, so the results are 7 and 4. The
    // third output element has no input of its own and gets 4 again.
    call.in[0] = {s(8, 0, 1.0, -10.0), false, {3, 14}};
    Placed out(call.out, Layout::packed);
    EXPECT_EQ(reportsOf(call, out),
              (Strings{"fxpAbs_nonscalarinputbethesamesizeasoutput", "fxpAbs_inputandoutputhavenonzerobias"}));
    EXPECT_EQ(out.bytes, (Chars{7, 4, 4}));
}

TEST(ElementwiseChecks, ACollapseWritesNothingIntoAnEmptyOutput)
{
    const std::int8_t in[] = {1, 2, 4};
    const Placed three({s(8), false, {0, 0, 0}}, Layout::packed), none({s(8)}, Layout::packed);
    const fxpOperationChoices choices = {};
    for (Operation const& operation : kOperations) {
        if (!operation.collapses()) continue;
        // A single byte is enough even where the properties claim three elements, because a
        // collapse writes just one.
        std::int8_t out = 99;
        EXPECT_EQ(operation.function(nullptr, &out, &none.array, in, &three.array, &choices), nullptr);
        EXPECT_EQ(out, 99) << operation;
        // An empty input may have null data. The result is 0 for each collapse, also for the
        // minimum and the logical and.
        EXPECT_EQ(operation.function(nullptr, &out, &three.array, nullptr, &none.array, &choices), nullptr);
        EXPECT_EQ(out, 0) << operation << " of nothing";
    }
}

TEST(ElementwiseChecks, AnUnknownOperatorIsReportedForEachComparisonAndMeansNotEqual)
{
    Call call = callOf("fxpCompare");
    call.comparison = fxpComparisonType(7);
    call.out = {s(8), false, {9, 9}};
    // The second input is a scalar, so both elements are compared with 2: -1 differs and gives 1,
    // while 2 is equal and gives 0.
    call.in = {{{s(8), false, {char(-1), 2}}, {s(8), false, {2}}, {s(8)}}};
    Placed out(call.out, Layout::packed);
    EXPECT_EQ(reportsOf(call, out), Strings(2, "fxpCompare_Unsupportedrelationaloperator"));
    EXPECT_EQ(out.bytes, (Chars{1, 0}));
    // Now both inputs are scalars. One comparison is made and reported once, and its result fills
    // both output elements.
    call.in[0].bytes.pop_back();
    EXPECT_EQ(reportsOf(call, out), Strings(1, "fxpCompare_Unsupportedrelationaloperator"));
    EXPECT_EQ(out.bytes, (Chars{1, 1}));
}

TEST(ElementwiseChecks, AnErrorThatIsHeldAlreadyStopsAllButLogicAndTheSlice)
{
    for (Operation const& operation : kOperations) {
        // A collapse gets one output element, as a larger output would fail its size check and
        // hide what the held error does. The starting 9 differs from the results, so any write
        // shows.
        Call call = {operation, {s(8), false, Chars(operation.collapses() ? 1 : 2, 9)}};
        call.in.fill({s(8), false, {1, 20}});
        TestBlock block;
        block.fTestClient->setHoldErrorFlag();
        Placed out(call.out, Layout::packed);
        EXPECT_EQ(call.run(&block, out), nullptr);
        EXPECT_EQ(out.bytes != call.out.bytes, operation.family == Family::logic || operation.family == Family::slice)
            << operation;
        if (operation.family == Family::slice) {
            // The slice does write, but zeros instead of the bits of 1 and 20.
            EXPECT_EQ(out.bytes, (Chars{0, 0}));
        }
    }
}

TEST(ElementwiseChecks, ABrokenPreconditionOfTheSliceIsFatal)
{
    // The first three rows also break the rules of the rows after them, for instance with the high
    // bit 128, so they show the order of the checks. In the second row a single complex element is
    // refused for three outputs.
    const struct {
        std::size_t outParts, inParts;
        bool isComplex;
        unsigned int high, low;
        std::string message;
    } cases[] = {{1, 0, true, 128, 0, "input must have at least one element."},
                 {3, 2, true, 128, 0, "nonscalar input must be the same size as output."},
                 {1, 2, true, 128, 0, "input and output are not allowed to be complex."},
                 {1, 1, false, 128, 0, "invalid slice index."},
                 {1, 1, false, 4, 5, "invalid slice index."}};
    // Makes a broken invariant throw instead of ending the program, and must stay alive during the
    // calls.
    const InvariantsThrow guard;
    for (auto const& [outParts, inParts, isComplex, high, low, message] : cases) {
        Call call = callOf("fxpBitSlice");
        call.in[0] = {s(8), isComplex, Chars(inParts)};
        call.high = high, call.low = low;
        Placed out({s(8), false, Chars(outParts)}, Layout::packed);
        try {
            call.run(nullptr, out);
            ADD_FAILURE() << message;
        } catch (BrokenInvariant const& aBroken) {
            EXPECT_EQ(aBroken.what(), "fxpBitSlice: " + message);
        }
    }
}

} // namespace
