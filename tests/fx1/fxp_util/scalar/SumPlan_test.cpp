/*
 * Checks scalar sums and differences against results worked out independently. The fixed-point
 * test goes through pairs of types, prepares one plan for each pair and mode, and compares it with
 * a cast followed by an addition in wide integers, both in the stored number and in the reported
 * wraps and saturations. Hand-computed rows then cover floating and scaled-double accumulators, a
 * client that stops the operation, and the subtraction that chooses its own result type. Values
 * travel in the fat form together with their type, so a stored number means nothing until its type
 * is applied.
 */
#include "fx1/fxp_util/scalar/SumPlan.h"

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/typedValue.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

namespace {

fxpScalarOversized fat(fxpDataTypeProp const& aType, double aValue) { return Typed{aType, aValue}.fat(); }

/// Returns all values of a short type; of a long one, those near its limits and near 0.
std::vector<fxpScalarOversized> valuesOf(fxpDataTypeProp const& aType)
{
    const int length = storedLength(aType);
    // This is the pattern with only the top bit set. In a signed type it is the smallest value and
    // the pattern below it the largest: for 33 bits, 2^32 stands for -2^32 and 2^32 - 1 is the
    // maximum. In an unsigned type it is the middle of the range.
    const Uint128 middle = Uint128{1} << (length - 1);
    std::vector<fxpScalarOversized> values;
    const auto add = [&](Uint128 aBits) { storeBits(values.emplace_back(), aType, aBits); };
    if (length <= 4)
        for (int bits = 0; bits < 1 << length; ++bits) add(Uint128(bits));
    else
        for (const int near : {-2, -1, 0, 1}) {
            // Going through Int128 sets all upper bits for a negative number, so -1 becomes the
            // pattern of ones. That is the largest value of an unsigned type and -1 in a signed
            // one.
            add(Uint128(Int128(near)));
            add(middle + Uint128(Int128(near)));
        }
    return values;
}

// Gives the stored integer with its sign, in a type wide enough for sums of 128-bit operands. A
// signed pattern in the upper half of the range stands for itself minus 2^length: in 4 bits, 13
// gives 26 >= 16 and so 13 - 16 = -3.
Wide wideStored(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    const Wide bits = loadBits(aValue), end = Wide(1) << storedLength(aType);
    return isSigned(aType) && 2 * bits >= end ? Wide(bits - end) : bits;
}

// The reference casts the operand, adds in unbounded integers and fits the sum.
TEST(SumPlan, AgreesWithWideIntegersInAllModes)
{
    const fxpDataTypeProp types[] = {
        kBooleanType,
        makeFixedPoint(false, 1),
        makeFixedPoint(true, 1),
        makeFixedPoint(false, 4, -1),
        makeFixedPoint(true, 4),
        makeFixedPoint(true, 4, 0, 1.0, 3.0),
        makeFixedPoint(false, 4, 1, 1.5),
        makeFixedPoint(true, 33),
        makeFixedPoint(false, 33),
        makeFixedPoint(false, 64, -60),
        makeFixedPoint(true, 126),
        makeFixedPoint(false, 126),
        makeFixedPoint(true, 127),
        makeFixedPoint(false, 127),
        makeFixedPoint(true, 128),
        makeFixedPoint(false, 128),
    };
    CastBlock block;
    for (fxpDataTypeProp const& type : types)
        for (fxpDataTypeProp const& operandType : types)
            for (int mode = 0; mode < 14; ++mode) {
                // The 14 modes are the pairs of 7 rounding and 2 overflow modes. Mode 9, for
                // example, is rounding 4 with overflow 1.
                const int rounding = mode / 2, overflow = mode % 2;
                fxpDataTypeProp unbiased = type;
                // The accumulator's stored number already accounts for its bias, so the operand
                // must be cast without it. With slope 1 and bias 3, a stored 1 means 4. Adding 2
                // has to give 6, stored as 3, whereas casting the 2 with the bias would turn it
                // into -1 and leave the sum at 0.
                unbiased.bias = 0.0;
                // The type holds the numbers from min up to but not including min + count. For 4
                // signed bits count is 16 and min is -8, so the largest is 7.
                const Wide count = Wide(1) << storedLength(type), min = isSigned(type) ? Wide(-count / 2) : Wide(0);
                SumPlan plan;
                // The plan depends on the types and modes but not on the values, so it is prepared
                // once and applied to all operands and accumulators below.
                ASSERT_EQ(plan.prepare(&block, type, operandType, rounding, overflow), nullptr);
                for (fxpScalarOversized const& operand : valuesOf(operandType)) {
                    fxpScalarOversized cast;
                    fhpFsoConvertFat2Fat(&block, &cast, &unbiased, operand, &operandType, rounding, overflow);
                    // Applying the plan includes casting the operand, so the reports expected of a
                    // sum begin with those of this cast. They are read here, before the first sum
                    // adds its own.
                    const auto heardOfCast = block.heard();
                    for (fxpScalarOversized const& first : valuesOf(type))
                        for (const bool isSubtracted : {false, true}) {
                            const Wide left = wideStored(first, type), right = wideStored(cast, type);
                            Wide expected = isSubtracted ? left - right : left + right;
                            auto heard = heardOfCast;
                            if (const bool isBelow = expected < min; isBelow || expected >= min + count) {
                                ++(overflow == FXP_OVERFLOW_WRAP ? heard.first : heard.second);
                                // One count is enough to wrap. Both numbers lie within the type,
                                // so their sum or difference misses the range by less than count.
                                // In 4 signed bits 7 + 7 = 14 becomes -2, and -8 - 7 = -15 becomes
                                // 1.
                                if (overflow == FXP_OVERFLOW_WRAP)
                                    expected += isBelow ? count : Wide(-count);
                                else
                                    expected = isBelow ? min : Wide(min + count - 1);
                            }
                            // The plan overwrites its accumulator, so both the sum and the
                            // difference start from a fresh copy.
                            fxpScalarOversized sum = first;
                            ASSERT_EQ(plan.apply(sum, operand, isSubtracted), nullptr);
                            const Wide result = wideStored(sum, type);
                            const auto heardOfSum = block.heard();
                            ASSERT_TRUE(result == expected && heardOfSum == heard)
                                << left << (isSubtracted ? " - " : " + ") << wideStored(operand, operandType) << " of "
                                << textOf(operandType) << " in " << textOf(type) << ", rounding " << rounding
                                << ", overflow " << overflow << ": " << result << " instead of " << expected << ", "
                                << heardOfSum.first + heardOfSum.second << " reports instead of "
                                << heard.first + heard.second;
                        }
                }
            }
}

TEST(AccumPosAndNeg, AddInThePrecisionOfAFloatingAccumulator)
{
    // Each operand is slightly more than half a unit in the last place of 1. Rounding it before the sum makes it a tie.
    const double singleTie = 0x1p-24 + 0x1p-50, halfTie = 0x1p-11 + 0x1p-23;
    // A stored 3 in quarters means 3 * 0.25 + 1 = 1.75. The scaled double has the same slope but
    // no bias and keeps its number in units of 0.25, so there the operand counts as 7: 2 + 7 = 9
    // and 2 - 7 = -5.
    const auto quarters = makeFixedPoint(true, 8, -2, 1.0, 1.0), scaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -2);
    // In the single row the operand loses its 2^-50 when rounded to single, and 1 + 2^-24 is then
    // a tie that goes to the even 1. In the half rows 2^-23 survives without strict half and
    // pushes the sum up to 1 + 2^-10. Under strict half it is rounded off first and the tie gives
    // 1.
    struct {
        fxpDataTypeProp type;
        double accumulator;
        fxpDataTypeProp operandType;
        double operand, sum, difference;
        bool isStrict = false;
    } const rows[] = {
        {kDoubleType, 0.5, quarters, 3, 2.25, -1.25},
        {scaled, 2, quarters, 3, 9, -5}, // in quarters
        {kSingleType, 1, kDoubleType, singleTie, 1, 1 - 0x1p-24},
        {kHalfType, 1, kDoubleType, halfTie, 1 + 0x1p-10, 1 - 0x1p-11},
        {kHalfType, 1, kDoubleType, halfTie, 1, 1 - 0x1p-11, true},
        {kHalfType, 65504, kHalfType, 65504, INFINITY, 0, true},
        // These operands fit a half, although their stored integers or their slopes don't.
        {kHalfType, 2, makeFixedPoint(true, 32, -16), 65536, 3, 1, true},
        {kHalfType, 2, makeFixedPoint(true, 32, -30), 0x1p29, 2.5, 1.5, true},
        {kHalfType, 0, makeFixedPoint(true, 16, -26), 0x1p14, 0x1p-12, -0x1p-12, true},
        {kHalfType, 0, makeFixedPoint(true, 8, 16, 1.0, -65000.0), 1, 536, -536, true},
    };
    TestBlock withClient;
    // The results must not depend on whether a block with a client is present.
    fxpBlockProperties* const blocks[] = {nullptr, &withClient};
    for (auto const& [type, accumulator, operandType, operand, sum, difference, isStrict] : rows)
        for (fxpBlockProperties* const block : blocks) {
            const TsScopedValue strict{*TSFEAT_FxpUseStrictHalf, isStrict};
            fxpScalarOversized added = fat(type, accumulator), subtracted = added;
            fhpFsoAccumPos(block, &added, &type, fat(operandType, operand), &operandType, FXP_ROUND_NEAR, 1);
            fhpFsoAccumNeg(block, &subtracted, &type, fat(operandType, operand), &operandType, FXP_ROUND_NEAR, 1);
            EXPECT_EQ(added.FltPt, sum) << textOf(type) << ", strict " << isStrict;
            EXPECT_EQ(subtracted.FltPt, difference) << textOf(type) << ", strict " << isStrict;
        }
}

TEST(AccumPos, KeepsTheAccumulatorWhenTheClientStops)
{
    const auto byte = makeFixedPoint(true, 8), word = makeFixedPoint(true, 16);
    auto oddHalf = makeType(FXP_MODE_HALF, true, 8); // holds an integer, but adds in floating point
    struct {
        char const* what;
        fxpDataTypeProp type, operandType;
        int operand;
    } const rows[] = {{"sum", byte, byte, 100}, {"cast", byte, word, 300}, {"floating sum", oddHalf, word, 300}};
    // In the sum row 77 + 100 = 177 exceeds 127. In the cast row 300 already exceeds the byte, and
    // the cast's 127 plus 77 would exceed it again, so a count of one saturation shows that the
    // first report ends the operation. With holds set no diagnostic comes back, yet the
    // accumulator still keeps its 77.
    for (auto const& [what, type, operandType, operand] : rows)
        for (const bool holds : {false, true}) {
            fxpBlockProperties block;
            block.setFxpClientProp(new StoppingClient(holds));
            fxpScalarOversized value = fat(type, 77);
            const Diagnostic diagnostic(fhpFsoAccumPos(&block, &value, &type, fat(operandType, operand), &operandType,
                                                       FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));
            EXPECT_EQ(diagnostic == nullptr, holds) << what;
            EXPECT_EQ(int(loadStored(value, type)), 77) << what;
            EXPECT_EQ(block.getFxpClientProp()->getFxpLogs()->saturations, 1u) << what;
        }
}

// The distance of two signed 8-bit numbers can reach 127 + 128 = 255, which needs the unsigned
// type of the same length. The biases cancel, so the result type has the slope but no bias. If the
// first number is the smaller one, the result wraps without a report: -10 - 10 gives 256 - 20 =
// 236. Floating types stay as they are and give a negative difference.
TEST(Subtract, GivesTheDistanceInAnUnsignedType)
{
    const auto byte = makeFixedPoint(true, 8), biased = makeFixedPoint(true, 8, -1, 1.5, 10.0);
    struct {
        fxpDataTypeProp type;
        double first, second, expected;
        fxpDataTypeProp resultType;
    } const rows[] = {
        {byte, 10, -10, 20, makeFixedPoint(false, 8)},
        {byte, -10, 10, 236, makeFixedPoint(false, 8)},
        {biased, 127, -128, 255, makeFixedPoint(false, 8, -1, 1.5)},
        {kBooleanType, 0, 1, 1, kBooleanType},
        {kDoubleType, 1.5, 4, -2.5, kDoubleType},
        {kHalfType, 1.5, 4, -2.5, kHalfType},
    };
    for (auto const& [type, first, second, expected, resultType] : rows) {
        CastBlock block;
        fxpScalarOversized result;
        fxpDataTypeProp written;
        EXPECT_EQ(fhpFsoSubtract(&block, &result, &written, fat(type, first), &type, fat(type, second)), nullptr);
        EXPECT_TRUE(sameType(written, resultType)) << textOf(written) << " instead of " << textOf(resultType);
        EXPECT_EQ(loadBits(result), loadBits(fat(resultType, expected))) << first << " - " << second;
        EXPECT_EQ(block.heard(), std::pair(0u, 0u));
    }
}

} // namespace
