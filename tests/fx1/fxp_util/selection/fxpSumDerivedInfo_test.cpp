/*
 * Checks which types a sum of two inputs is computed in and how its overflow is noticed. The
 * object under test gets the input types, the output type, a block that carries the target
 * hardware, and the operation; its accessors then give the operation type, the container around
 * it, and the flags. One table covers fixed-point sums on three targets, another the net bias, and
 * a third the sums in which a floating type takes part.
 */
#include <ktvarnex/fx1/fxp_util/selection/fxpSumDerivedInfo.h>

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/castClient.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

namespace {

enum Target { H64, H32, Asic };
enum Operation { Add, AddSaturated, SubtractSaturated };
/// How an overflow is detected.
enum Overflow { Ignored, Tested, InLongerWord };

struct SumCase {
    char const* name;
    Target target;
    bool staysInInt;
    Operation operation;
    fxpDataTypeProp input, out; ///< both inputs have this type
    // The container is the plain integer around the operation type: s(32, -4, 1.5) sits in s(32).
    fxpDataTypeProp operationType, container;
    // Tested expects satViaTestForIllogicalResult() to be true; the other two values both expect
    // false.
    Overflow overflow;
    bool isMultiword = false;
};

// Two s(16) sum to -65536 up to 65534, which s(32) holds, so an overflow of the output shows in
// the longer word. Two s(32) confined to int have no spare bit and need the test. So does an
// unsigned difference, since 3 - 5 in u(32) is 4294967294 and not -2. On the 32-bit target a
// saturated sum of two s(64) needs 65 bits, and its container has the next multiple of 32, which
// is 96.
const SumCase kSums[] = {
    {"int has room", H64, true, AddSaturated, s(16), s(16), s(32), s(32), InLongerWord},
    {"int is full", H64, true, AddSaturated, s(32), s(32), s(32), s(32), Tested},
    {"long has room", H64, false, AddSaturated, s(32), s(32), s(64), s(64), InLongerWord},
    {"long is no longer", H32, false, AddSaturated, s(32), s(32), s(32), s(32), Tested},
    {"programmable logic up to int", Asic, true, AddSaturated, s(16), s(16), s(32), s(32), InLongerWord},
    {"programmable logic beyond int", Asic, true, AddSaturated, s(40), s(40), s(40), s(40), Tested},
    {"an unsigned difference", H64, true, SubtractSaturated, u(16), u(16), u(32), u(32), Tested},
    {"a signed difference", H64, true, SubtractSaturated, s(16), s(16), s(32), s(32), InLongerWord},
    {"a boolean", H64, false, AddSaturated, kBooleanType, kBooleanType, u(32), u(32), InLongerWord},
    {"the container has no scaling", H64, true, Add, s(16, -4, 1.5), s(16, -4, 1.5), s(32, -4, 1.5), s(32), Ignored},

    {"a sign is safe", H64, true, Add, s(31), u(32), s(32), s(32), Ignored},
    {"a sign takes the highest bit", H64, true, Add, s(32), u(32), u(32), u(32), Ignored},
    {"a slope takes another one", H64, true, Add, s(30, 1, 1.5), u(32), u(32), u(32), Ignored},
    {"a sign doesn't help lost bits", H64, true, Add, s(8, -1), u(32), u(32), u(32), Ignored},
    {"unsigned inputs need no sign", H64, true, Add, u(8), u(32), u(32), u(32), Ignored},
    {"saturation needs the sign's bit", H64, true, AddSaturated, s(8), u(16), u(32), u(32), InLongerWord},

    {"two words", H32, true, AddSaturated, s(64), s(64), s(64), s(96), Ignored, true},
    {"two words, wrapping", H32, true, Add, u(40), u(40), u(40), u(64), Ignored, true},
    {"two words below zero", H32, true, SubtractSaturated, u(64), u(64), u(64), s(96), Ignored, true},
};

// The last branch takes whatever is neither H64 nor H32, so a new Target needs a branch of its
// own.
fxpProdHardware hardwareFor(Target aTarget)
{
    return aTarget == H64 ? micro64() : aTarget == H32 ? micro32() : fxpProdHardware::getASICTypeHardware();
}

TEST(SumDerivedInfo, ChoosesWordsForFixedPoint)
{
    for (SumCase const& row : kSums) {
        SCOPED_TRACE(row.name);
        // Set before info is constructed, because the expected words depend on it: on the 64-bit
        // target, s(32) plus s(32) takes s(64) with the switch off and s(32) with it on.
        const TsScopedValue staysInInt(*TSFEAT_noPromotionBeyondInt, row.staysInInt);
        const CastBlock block(hardwareFor(row.target));
        // Subtraction without saturation has no enumerator, so Add is the one operation here that
        // doesn't saturate.
        const bool isAdd = row.operation != SubtractSaturated, saturates = row.operation != Add;
        const fxpSumDerivedInfo info(row.input, row.input, row.out, &block, isAdd, saturates, FXP_ROUND_FLOOR);
        EXPECT_EQ(textOf(info.fxpDtpForOp()), textOf(row.operationType));
        EXPECT_EQ(textOf(info.fxpDtpForOpContainer()), textOf(row.container));
        EXPECT_EQ(info.satViaTestForIllogicalResult(), row.overflow == Tested);
        EXPECT_EQ(info.isFxpDtpForOpMultiword(), row.isMultiword);
        EXPECT_EQ(info.isAdd(), isAdd);
        EXPECT_EQ(info.hasSaturate(), saturates);
    }
}

TEST(SumDerivedInfo, CollectsTheBiases)
{
    const CastBlock block;
    const fxpDataTypeProp first = s(16, 0, 1.0, 2.0), second = s(16, 0, 1.0, 1.0);
    // The net bias is the output's bias less those of the inputs, the second one counted with the
    // operation's sign: 5 - (2 + 1) = 2 for the sum and 5 - (2 - 1) = 4 for the difference. A
    // boolean output has no bias, which leaves 0 - 3 = -3.
    const struct {
        fxpDataTypeProp out;
        bool isAdd;
        fxpDataTypeProp expected;
    } kCases[] = {
        {s(16, 0, 1.0, 5.0), true, s(16, 0, 1.0, 2.0)},
        {s(16, 0, 1.0, 5.0), false, s(16, 0, 1.0, 4.0)},
        {kBooleanType, true, u(8, 0, 1.0, -3.0)},
    };
    for (auto const& [out, isAdd, expected] : kCases) {
        const fxpSumDerivedInfo info(first, second, out, &block, isAdd, false, FXP_ROUND_FLOOR);
        EXPECT_EQ(textOf(info.fxpDtpY0NetBias()), textOf(expected));
        EXPECT_EQ(textOf(info.fxpDtpY0()), textOf(out));
        EXPECT_EQ(textOf(info.fxpDtpU0ZeroBias()), textOf(s(16)));
        EXPECT_EQ(textOf(info.fxpDtpU1ZeroBias()), textOf(s(16)));
        // With the biases gathered in one type, the operation itself works on values without any.
        EXPECT_EQ(info.fxpDtpForOp().bias, 0.0);
    }
}

TEST(SumDerivedInfo, ComputesInFloatingPointWhenAnyTypeIsFloating)
{
    constexpr fxpDataTypeProp kScaled8 = makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -2, 1.0, 3.0);
    constexpr fxpDataTypeProp kScaled16 = makeType(FXP_MODE_SCALED_DOUBLE, true, 16);
    // The rows show an order of precedence. A scaled double wins, looked for in the output, then
    // in the first input, then in the second; next comes double, then single. A half is computed
    // in single precision, and a scaled double has a plain double as its container.
    constexpr struct {
        char const* name;
        fxpDataTypeProp first, second, out, operation, container;
    } kCases[] = {
        {"the output's scaled double", kScaled8, kScaled8, kScaled16, kScaled16, kDoubleType},
        {"the first input's", kScaled8, kScaled16, kDoubleType, kScaled8, kDoubleType},
        {"the second input's", kSingleType, kScaled16, s(16), kScaled16, kDoubleType},
        {"a double", s(8, 0, 1.0, 3.0), kDoubleType, kSingleType, kDoubleType, kDoubleType},
        {"a single", s(8), s(8), kSingleType, kSingleType, kSingleType},
        {"a half", s(8), kHalfType, s(8), kSingleType, kSingleType},
    };
    const CastBlock block;
    for (auto const& [name, first, second, out, operation, container] : kCases) {
        SCOPED_TRACE(name);
        // Saturation is requested in each row, so the flags below are false because of the
        // floating types and not because wrapping is allowed.
        const fxpSumDerivedInfo info(first, second, out, &block, true, true, FXP_ROUND_FLOOR);
        EXPECT_EQ(textOf(info.fxpDtpForOp()), textOf(operation));
        EXPECT_EQ(textOf(info.fxpDtpForOpContainer()), textOf(container));
        EXPECT_EQ(textOf(info.fxpDtpU0ZeroBias()), textOf(first)); // keeps its bias
        EXPECT_FALSE(info.satViaTestForIllogicalResult());
        EXPECT_FALSE(info.isFxpDtpForOpMultiword());
    }
}

} // namespace
