/*
 * Tests the basic operations on data types: normalising a slope, setting a scaling, asking whether
 * one type covers another, and reading word lengths and division rounding off the target. Errors
 * travel through the block to its client, which may take the diagnostic, leave it or throw. The
 * slope tests therefore look at three things together: the repaired type, the returned pointer and
 * the number of diagnostics still alive, which has to be zero at the end.
 */
#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include "client/testClient.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktplatform/diagnostic.h>
#include <ktplatform/exception.h>
#include <ktvarnex/client/clients.h>

#include <gtest/gtest.h>

#include <limits>
#include <utility>
#include <vector>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(SlopeNormalize, BringsTheSlopeIntoRangeOrReportsIt)
{
    // A valid slope is split into a factor from 1 up to but excluding 2 and a power of two: 0.3 =
    // 1.2 * 2^-2. The value 0x1p-1060 lies below the normal range of a double and still has to
    // come out exactly. Other slopes become 1.0 with the exponent unchanged. Minus infinity is
    // reported for its sign, not for being infinite, and NaN as not finite.
    constexpr struct {
        double slope, normalised;
        int exponent;
        char const* message;
    } kCases[] = {
        {3.0, 1.5, 1, nullptr},
        {0.3, 1.2, -2, nullptr},
        {0x1p-1060, 1.0, -1060, nullptr},
        {1.0, 1.0, 0, nullptr},
        {kInfinity, 1.0, 0, "SlopeWasNotFinite"},
        {kNaN, 1.0, 0, "SlopeWasNotFinite"},
        {-kInfinity, 1.0, 0, "SlopeWasNotStrictlyPositive"},
        {-2.0, 1.0, 0, "SlopeWasNotStrictlyPositive"},
        {-0.0, 1.0, 0, "SlopeWasNotStrictlyPositive"},
    };
    for (const auto& [slope, normalised, exponent, message] : kCases) {
        SCOPED_TRACE(slope);
        TestBlock block;
        const DiagnosticRecorder recorder;
        fxpDataTypeProp type = makeFixedPoint(true, 16, 5, slope, 0.5);

        EXPECT_EQ(fxpSlopeNormalize(&block, &type), nullptr);
        // The type starts at exponent 5, so the shift from normalising has to be added to it: 0.3
        // gives 5 - 2 = 3. The bias stays at 0.5.
        EXPECT_TRUE(sameType(type, makeFixedPoint(true, 16, 5 + exponent, normalised, 0.5)));
        std::vector<resource_core::BaseMsgID> expected;
        if (message != nullptr) expected.emplace_back("Varnex:typeBasic", message);
        EXPECT_EQ(recorder.messages(), expected);
        // The block's client took the report, so the call returned null and nothing may remain
        // allocated.
        EXPECT_EQ(recorder.living(), 0);

        type = makeFixedPoint(true, 16, 5, slope);
        // Without a block there is no client to tell, but the slope is repaired all the same.
        EXPECT_EQ(fxpSlopeNormalize(nullptr, &type), nullptr);
        EXPECT_EQ(type.slopeAdjustmentFactor, normalised);
    }
}

/// Answers the first report with an exception, and keeps the second.
struct ThrowingClient final : TestClient {
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        // Sets the flag and tests its old value in one step. Returning without touching the
        // diagnostic leaves it with the caller, which passes it on as the result.
        if (std::exchange(fHasThrown, true)) return;
        // Has to come before the throw, since nothing after it runs and the test expects no
        // diagnostic to stay alive.
        tssvDiscardDiagnostic(aDiagnostic);
        throw foundation::core::except::Exception(resource_core::BaseMsgID("Test:client", "Refused"));
    }
    bool fHasThrown = false;
};

TEST(SlopeNormalize, ReturnsWhatTheClientThrows)
{
    fxpBlockProperties block;
    block.setFxpClientProp(new ThrowingClient);
    const DiagnosticRecorder recorder;
    fxpDataTypeProp type = makeFixedPoint(true, 16, 0, -1.0);
    tssvDiagnosticImpl* diagnostic = fxpSlopeNormalize(&block, &type);
    EXPECT_NE(diagnostic, nullptr);
    // The slope is repaired even though reporting it failed.
    EXPECT_EQ(type.slopeAdjustmentFactor, 1.0);
    // The returned diagnostic belongs to the caller and has to be released before the living ones
    // are counted.
    tssvDiscardDiagnostic(diagnostic);
    EXPECT_EQ(recorder.living(), 0);
}

TEST(SetScaling, MakesAByteOfAScaledBoolean)
{
    TestBlock block;
    fxpDataTypeProp type = kBooleanType;
    // Slope 1, exponent 0 and bias 0 are what a boolean already means, so its type is kept.
    EXPECT_EQ(fxpDataTypeSetScalingNorm(&block, &type, 1.0, 0, 0.0), nullptr);
    EXPECT_TRUE(sameType(type, kBooleanType));
    EXPECT_EQ(fxpDataTypeSetScalingNorm(&block, &type, 0.5, 0, 0.0), nullptr);
    // The slope 0.5 is normalised to 1.0 at exponent -1, on an unsigned byte.
    EXPECT_TRUE(sameType(type, makeFixedPoint(false, 8, -1)));

    // Starts again from a boolean because the last call made a byte of it. A NaN does not compare
    // equal to a bias of 0, so this scaling counts as a real one.
    type = kBooleanType;
    EXPECT_EQ(fxpDataTypeSetScalingNorm(&block, &type, 1.0, 0, kNaN), nullptr);
    EXPECT_TRUE(isFixedPoint(type));
}

TEST(TypeCovers, LooksAtRangeAndPrecision)
{
    constexpr fxpDataTypeProp bit = makeFixedPoint(false, 1), s8 = makeFixedPoint(true, 8), u8 = kUint8Type;
    // The answer is 1 for covered, 0 for not covered and -1 where the range would do but the first
    // type has a bias. A signed 16-bit word at exponent -8 has 15 - 8 = 7 bits above the point,
    // just enough for s8; at -9 it has 6. An unsigned byte at exponent 1 steps by 2 and cannot
    // hold the 1 of a boolean.
    constexpr struct {
        fxpDataTypeProp first, second;
        int expected;
    } kCases[] = {
        {kBooleanType, kBooleanType, 1},
        {kBooleanType, bit, 1},
        {kBooleanType, makeFixedPoint(false, 1, 1), 0},
        {kBooleanType, makeFixedPoint(true, 1), 0},
        {bit, kBooleanType, 1},
        {s8, kBooleanType, 1},
        {makeFixedPoint(false, 8, 1), kBooleanType, 0},
        {makeFixedPoint(true, 16, -4), makeFixedPoint(false, 8, -4), 1},
        {makeFixedPoint(false, 16), s8, 0},
        {s8, u8, 0}, // one bit short at the top
        {makeFixedPoint(true, 9), u8, 1},
        {makeFixedPoint(true, 16, -9), s8, 0},
        {makeFixedPoint(true, 16, -8), s8, 1},
        {u8, makeFixedPoint(false, 9, -1), 0},
        {makeFixedPoint(true, 16, 0, 1.5), s8, 0},
        {makeFixedPoint(true, 16, 0, 1.0, 3.0), s8, -1},
        {makeFixedPoint(false, 16, 0, 1.0, 3.0), u8, 0}, // begins above the second one's lowest value
        {makeFixedPoint(false, 16, 0, 1.0, -3.0), u8, -1},
    };
    for (const auto& [first, second, expected] : kCases)
        EXPECT_EQ(fxpDataTypeCoversDataTypeSameSlope(&first, &second), expected)
            << "mode " << first.mode << " with " << first.wordLength << " bits over mode " << second.mode << " with "
            << second.wordLength;
}

TEST(TargetHardware, DecidesWordLengthsAndDivision)
{
    const fxpProdHardware micro(HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_FLOOR);
    const fxpProdHardware asic = fxpProdHardware::getASICTypeHardware();
    // The scaled double has the sign and length of s33, and the rows expect the same candidate
    // lengths for both.
    constexpr fxpDataTypeProp s33 = makeFixedPoint(true, 33), scaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 33);
    using Widths = std::vector<int>;
    const struct {
        // Refers to the locals above instead of copying them, so they have to outlive the table.
        fxpProdHardware const& hardware;
        int widest;
        bool isMultiWord;
        fxpModeRounding simplest;
        Widths forNone, forFixedPoint, forDouble;
    } kCases[] = {
        {micro, 32, true, FXP_ROUND_FLOOR, {32, 32}, {32, 32}, {32, 32}},
        {asic, 128, false, FXP_ROUND_ZERO, {16, 32}, {33}, {16, 32}},
    };
    for (const auto& [hardware, widest, isMultiWord, simplest, forNone, forFixedPoint, forDouble] : kCases) {
        SCOPED_TRACE(widest);
        TestBlock block;
        block.fTestClient->setProductionHardware(hardware);
        const auto widthsFor = [&](fxpDataTypeProp const* aType) {
            // The function appends to the list, so the 1 placed in front has to survive and is cut
            // off from the result.
            Widths widths = {1}; // stays
            EXPECT_EQ(collectHardwareIntegerWordLengths(&block, aType, widths), 0);
            EXPECT_EQ(widths.front(), 1);
            return Widths(widths.begin() + 1, widths.end());
        };
        // A microprocessor offers its 32 bits whatever the type is. The ASIC can build a word of
        // any length, so it offers the 33 bits of the given type, and 16 and 32 when no
        // fixed-point length is given.
        EXPECT_EQ(widthsFor(nullptr), forNone);
        EXPECT_EQ(widthsFor(&s33), forFixedPoint);
        EXPECT_EQ(widthsFor(&scaled), forFixedPoint);
        EXPECT_EQ(widthsFor(&kDoubleType), forDouble);

        int wordLength = 0;
        getMaxHardwareWordLength(&hardware, &wordLength);
        EXPECT_EQ(wordLength, widest);
        EXPECT_EQ(fxpIsDataTypeMultiWord(&block, &s33), isMultiWord);
        EXPECT_FALSE(fxpIsDataTypeMultiWord(&block, &kDoubleType));
        EXPECT_EQ(VARNEX::resolveSimplestForDivision(*block.fTestClient), simplest);
    }
    int wordLength = 0;
    getMaxHardwareWordLength(nullptr, &wordLength);
    // Without hardware the limit is the same 128 bits as for the ASIC.
    EXPECT_EQ(wordLength, 128);
}

// Two roundings divide alike if they give the same quotient for the possible signs: 7 / 2 is 3
// both down and to zero, but -7 / 2 is -4 down and -3 to zero. With unsigned operands the three
// modes are therefore interchangeable. Once an operand is signed, simplest goes only with the
// rounding of the target's own division.
TEST(TypeOperations, ListTheRoundingsThatDivideAlike)
{
    using Modes = std::vector<fxpModeRounding>;
    constexpr fxpModeRounding zero = FXP_ROUND_ZERO, floor = FXP_ROUND_FLOOR, simplest = FXP_ROUND_SIMPLEST;
    constexpr fxpDataTypeProp u8 = makeFixedPoint(false, 8), s8 = makeFixedPoint(true, 8);
    FxpClientFullPrecision floors({HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_FLOOR}),
        truncates({HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO});
    // The order of a list counts, as whole vectors are compared: where there are several modes,
    // the target's own rounding comes first. A mode such as nearest, an operand or quotient that
    // is not fixed-point, or a client without a target leaves only the requested mode.
    const struct {
        VarnexClientInterface& client;
        fxpDataTypeProp dividend, divisor, quotient;
        fxpModeRounding rounding;
        Modes expected;
    } cases[] = {
        {floors, u8, u8, s8, zero, {floor, zero, simplest}},
        {truncates, u8, u8, u8, floor, {zero, floor, simplest}},
        {floors, s8, u8, s8, zero, {zero}},
        {floors, s8, u8, s8, floor, {floor, simplest}},
        {truncates, u8, s8, s8, floor, {floor}},
        {truncates, u8, s8, s8, simplest, {zero, simplest}},
        {floors, u8, u8, u8, FXP_ROUND_NEAR, {FXP_ROUND_NEAR}},
        {floors, kBooleanType, u8, u8, zero, {zero}},
        {floors, u8, kHalfType, u8, floor, {floor}},
        {floors, u8, u8, kDoubleType, zero, {zero}},
        {getNullClient(), u8, u8, u8, simplest, {simplest}},
    };
    // The loop variable refers into the array, so its address less the start of the array gives
    // the row number for the message.
    for (auto const& row : cases)
        EXPECT_EQ(*VARNEX::getEquivalentRoundingModesForDivision(row.client, row.dividend, row.divisor, row.quotient,
                                                                 row.rounding),
                  row.expected)
            << "row " << &row - cases;
}

} // namespace
