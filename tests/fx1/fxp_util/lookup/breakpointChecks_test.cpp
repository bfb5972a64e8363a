/*
 * Checks breakpoint tests for strictly rising order, even spacing and power-of-two spacing, which
 * judge points after conversion to a compare type. One table drives the two spacing functions and
 * the order check over the same stored points. Outputs are preloaded with marker values, so the
 * expectations also fix which outputs a call leaves alone. Further tests cover a client that stops
 * a saturating conversion and types looked up by id.
 */
#include <ktvarnex/fx1/fxp_util/lookup/breakpointChecks.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/valueArray.h"
#include "type_basic/shortTypes.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// No row has 99 as a real position or exponent, so finding it afterwards means the call didn't
// write the output.
constexpr int kUnwritten = 99;

// `firstOffending` counts from one: in {1, 2, 2, 3, 0} the second 2 gives 3. `exponent` is in
// steps of a fixed-point compare type: spacing 1 in steps of 2^-3 is 8 steps, hence 3.
struct BreakpointCase {
    fxpDataTypeProp type, compareType;
    std::vector<double> points;
    int firstOffending;
    bool isEven;
    int isPowerOfTwo; ///< may be `kUnwritten`
    int exponent;
};

// Conversion rounds to nearest: 0.4, 0.6, 1.4 become 0, 1, 1 in int8, so the third point offends.
// From -128 to 0 the spacing is 128, more than int8 itself can hold. A NaN fails any ordered
// comparison, so it isn't reported as offending, yet the spacing is uneven.
const BreakpointCase kBreakpointCases[] = {
    {s(8), s(8), {}, kUnwritten, true, false, 0},
    {s(8), s(8), {4}, kUnwritten, true, false, 0},
    {s(8), s(8), {1, 2, 2, 3, 0}, 3, false, false, 0},
    {s(8), s(8), {5, 4}, 2, true, false, kUnwritten},
    {s(8), s(8), {0, 2, 4, 6}, kUnwritten, true, true, 1},
    {s(8), s(8), {0, 2, 4, 7}, kUnwritten, false, false, 0},
    {s(8), s(8), {-128, -1, 126}, kUnwritten, true, false, kUnwritten},
    {s(8), s(8), {-128, 0}, kUnwritten, true, true, 7},
    {s(100, -2), s(100, -2), {0, 0x1p80, 0x1p81}, kUnwritten, true, true, 82},
    {kDoubleType, s(8), {0.4, 0.6, 1.4}, 3, false, false, 0},
    {s(8, -2), kDoubleType, {0, 1, 2}, kUnwritten, true, true, 0},
    {kDoubleType, kDoubleType, {0, 0.1, 0.2, 0.3}, kUnwritten, false, false, 0},
    {kDoubleType, kSingleType, {0, 0.25, 0.5}, kUnwritten, true, true, -2},
    {kDoubleType, kDoubleType, {0, 3, 6}, kUnwritten, true, false, 1},
    {kDoubleType, kDoubleType, {0, 0x1p-1074}, kUnwritten, true, true, -1074},
    {kDoubleType, kDoubleType, {0, 1024.0000000000002}, kUnwritten, true, true, 10},
    {kDoubleType, kDoubleType, {1, 1}, 2, true, false, 0},
    {kDoubleType, kDoubleType, {1, 0}, 2, true, false, 0},
    {kDoubleType, kDoubleType, {1, NAN, 0}, kUnwritten, false, false, 0},
    {kDoubleType, scaledDouble(s(16, -3)), {0, 1}, kUnwritten, true, true, 3},
    {kHalfType, kHalfType, {0, 2}, kUnwritten, true, kUnwritten, kUnwritten},
    {kBooleanType, kBooleanType, {0, 1}, kUnwritten, true, false, 0},
};

TEST(BreakpointChecks, AnswerInTheCompareType)
{
    for (BreakpointCase const& each : kBreakpointCases) {
        SCOPED_TRACE(testing::Message() << "row " << &each - kBreakpointCases);
        ValueArray points(each.type, each.points);
        const unsigned int count = unsigned(each.points.size());
        int position = kUnwritten;
        EXPECT_EQ(fxpBreakPointsCheckMono(nullptr, &each.compareType, points.data(), count, &each.type, position),
                  nullptr);
        EXPECT_EQ(position, each.firstOffending);

        // Starting from both values tells an output that was written from one that merely kept a
        // matching start.
        for (const bool before : {false, true}) {
            bool isEven = before, isEvenToo = before, isPowerOfTwo = before;
            unsigned int exponent = kUnwritten;
            fxpBreakPointsCheckEvenSpace(nullptr, &each.compareType, points.data(), count, &isEven, &each.type);
            fxpCheckPower2Evenspacing(nullptr, &each.type, &each.compareType, points.data(), count, &isEvenToo,
                                      &isPowerOfTwo, &exponent);
            EXPECT_EQ(isEven, each.isEven);
            EXPECT_EQ(isEvenToo, each.isEven);
            EXPECT_EQ(isPowerOfTwo, each.isPowerOfTwo == kUnwritten ? before : each.isPowerOfTwo != 0);
            // The exponent comes back in an unsigned variable, so -2 arrives wrapped and needs the
            // cast.
            EXPECT_EQ(int(exponent), each.exponent);
        }
    }
}

// 500 doesn't fit int8. The position stays unwritten for both values of `holds`, so a null return
// alone doesn't prove that the points rise.
TEST(BreakpointChecks, StopAtASaturationThatTheClientRefuses)
{
    const fxpDataTypeProp type = s(16), compareType = s(8);
    ValueArray points(type, {0, 127, 500});
    for (const bool holds : {false, true}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new StoppingClient(holds));
        int position = kUnwritten;
        tssvDiagnosticImpl* diagnostic =
            fxpBreakPointsCheckMono(&block, &compareType, points.data(), 3, &type, position);
        EXPECT_EQ(diagnostic == nullptr, holds);
        EXPECT_EQ(position, kUnwritten);
        tssvDiscardDiagnostic(diagnostic);

        block.setFxpClientProp(new StoppingClient(holds));
        bool isEven = false, isPowerOfTwo = true;
        unsigned int exponent = kUnwritten;
        diagnostic =
            fxpCheckPower2Evenspacing(&block, &type, &compareType, points.data(), 3, &isEven, &isPowerOfTwo, &exponent);
        EXPECT_EQ(diagnostic == nullptr, holds);
        // `isEven` went from false to true, so it is written before the stop; the other two
        // outputs keep their start values.
        EXPECT_TRUE(isEven && isPowerOfTwo && exponent == kUnwritten);
        tssvDiscardDiagnostic(diagnostic);
    }
}

TEST(BreakpointChecks, TakeTheirTypesFromATable)
{
    constexpr int kDouble = 0, kInt8 = 2, kUnknown = 5000;
    const TSTypeSys::DataTypeTable table;
    const double points[] = {1, 2, 2.25};
    int position = 0;
    // Unlike the check above, this helper writes -1 when no point offends. In int8, 2.25 becomes 2
    // and repeats the second point, giving 3.
    EXPECT_EQ(UnifiedBreakPointsCheckStrictMonoHelper(&table, kDouble, points, 3, kDouble, position), nullptr);
    EXPECT_EQ(position, -1);
    EXPECT_EQ(UnifiedBreakPointsCheckStrictMonoHelper(&table, kDouble, points, 3, kInt8, position), nullptr);
    EXPECT_EQ(position, 3);
    // The points are null, so an unknown id on either side has to be rejected before they are
    // read.
    for (auto const& [typeId, compareId] : {std::pair(kUnknown, kDouble), std::pair(kDouble, kUnknown)}) {
        tssvDiagnosticImpl* diagnostic =
            UnifiedBreakPointsCheckStrictMonoHelper(&table, typeId, nullptr, 3, compareId, position);
        EXPECT_NE(diagnostic, nullptr);
        EXPECT_EQ(position, -1);
        tssvDiscardDiagnostic(diagnostic);
    }
}

} // namespace
