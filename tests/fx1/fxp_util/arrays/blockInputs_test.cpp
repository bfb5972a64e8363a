/*
 * Checks three helpers that feed a block's numeric input: fetching one element in the output's
 * type, converting doubles at a stride, and shifting trailing zero bits into the exponent. The
 * first two run with clients that differ in how they answer a failed check or a value that doesn't
 * fit. The tests look at the returned diagnostic and at the bytes left in the output.
 */
#include <ktvarnex/fx1/fxp_util/arrays/blockInputs.h>

#include "fx1/fxp_util/blockClients.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <memory>

namespace {

TEST(ExpandedBlockInput, RepeatsTheLastElementAndNeverReadsBeyondIt)
{
    const fxpDataTypeProp in = makeFixedPoint(true, 8);
    fxpDataTypeProp out = makeFixedPoint(true, 16, -1);
    const std::int8_t values[] = {5, 6, 7, 8};
    struct Case {
        std::size_t count, index;
        bool isComplex;
        int expected;
        char const* failedCheck;
    };
    // The output's unit is one half, so stored values double: element 1 of three is 6 and gives
    // 12. A single input serves each index, and an empty one gives 0. The complex case expects 14,
    // twice the 7 at position 2, because the parts of an element lie side by side.
    constexpr Case kCases[] = {
        {3, 1, false, 12, nullptr},
        {1, 2, false, 10, nullptr},
        {0, 2, false, 0, nullptr},
        {2, 2, false, 12, "fxpMinRefine_nonscalarinputbethesamesizeasoutput"},
        {3, 1, true, 14, "fxpMinRefine_inputandoutputarenotallowedbecomplex"},
    };
    for (auto const& [count, index, isComplex, expected, failedCheck] : kCases) {
        SCOPED_TRACE(testing::Message() << count << (isComplex ? " complex" : "") << " elements, index " << index);
        fxpArrayProp_tag array;
        fxpArrayProp_Set_Scalar(&array, isComplex, &in, &in);
        array.numElements = count;
        LenientBlock lenient;
        fxpLogStruct_Init(&lenient, 0, false);
        fxpScalarOversized value;
        EXPECT_EQ(fxp_FAT_GetExpandedValueFromBlkInput(&lenient, &value, values, &array, &out, index, 3, &kNearest),
                  nullptr);
        EXPECT_EQ(value.FixPt[0], unsigned(expected));
        EXPECT_EQ(lenient.getFxpClientProp()->getFxpLogs()->maximum, expected / 2.0);

        TestBlock strict;
        // The 99 must survive when the strict client gets a diagnostic, which shows that the check
        // comes before the write.
        value.FixPt[0] = 99;
        const Diagnostic diagnostic(
            fxp_FAT_GetExpandedValueFromBlkInput(&strict, &value, values, &array, &out, index, 3, &kNearest));
        EXPECT_EQ(diagnostic == nullptr ? std::string() : diagnostic->fMessage.fId,
                  failedCheck == nullptr ? "" : failedCheck);
        EXPECT_EQ(value.FixPt[0], unsigned(failedCheck == nullptr ? expected : 99));
    }
}

TEST(ConvertDoubles, StepsByTheStrideUntilTheClientStopsIt)
{
    const fxpDataTypeProp type = makeFixedPoint(true, 8, -1);
    const double values[] = {1.5, -2.25, 1000.0, 4.0};
    const std::string before(8, '.');
    std::string out = before;
    EXPECT_EQ(Convert_DblToFxpDtp(nullptr, values, out.data(), 4, &type, 2, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE),
              nullptr);
    // In halves, 1.5 is 3, -2.25 is -4.5 and floors to -5 (0xFB), 1000 saturates to 127, and 4 is
    // 8. The dots between them show that a stride of 2 leaves the bytes in between alone.
    EXPECT_EQ(out, "\x03.\xFB.\x7F.\x08.");

    for (const bool holds : {false, true}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new StoppingClient(holds));
        out = before;
        const Diagnostic diagnostic(
            Convert_DblToFxpDtp(&block, values, out.data(), 4, &type, 2, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE));
        // A client that holds the error makes the call return null although it stopped early, so
        // null alone doesn't mean that all was converted.
        EXPECT_EQ(diagnostic == nullptr, holds);
        EXPECT_EQ(out, "\x03.\xFB....."); // the third one isn't written

        block.setFxpClientProp(new StoppingClient(holds));
        const Diagnostic ofOne(
            Convert_DblToFxpDtpDoSat(&block, 1000.0, out.data(), &type, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE));
        EXPECT_EQ(ofOne == nullptr, holds);
        // The 3 is left from the array conversion above, as the saturating 1000 is not written.
        EXPECT_EQ(out[0], 3);
    }
}

TEST(RemoveTrailingZeros, MovesThemIntoTheExponentOfStoredIntegers)
{
    fxpDataTypeProp type = makeFixedPoint(true, 16, -4);
    std::int16_t stored = -24;
    fxpRemoveTrailingZeros(reinterpret_cast<char*>(&stored), &type);
    // -24 is -3 times 8, so three zero bits go and the exponent rises from -4 to -1. The value
    // stays -1.5.
    EXPECT_EQ(stored, -3);
    EXPECT_EQ(type.fixedExponent, -1);
    EXPECT_EQ(type.wordLength, 16);

    fxpDataTypeProp floating = kDoubleType;
    double number = 24.0;
    fxpRemoveTrailingZeros(reinterpret_cast<char*>(&number), &floating);
    EXPECT_EQ(number, 24.0);
    EXPECT_TRUE(sameType(floating, kDoubleType));
}

} // namespace
