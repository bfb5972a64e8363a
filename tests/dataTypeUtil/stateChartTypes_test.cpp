/*
 * Tests the typing rules for expressions: how two operands are promoted to a common type, which
 * type an operator yields, and when a quotient needs a dividend wider than the target offers. The
 * promotion tables give one expected type per target and share a helper that tries both operand
 * orders. Types are mostly compared as text, so a failed expectation prints them readably. The
 * operator tests let the output overwrite an operand, which requires a rule to read its inputs
 * before it writes.
 */
#include <ktvarnex/dataTypeUtil/stateChartTypes.h>

#include "client/testClient.h"
#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <cstddef>
#include <utility>

namespace {

// One pair of operands with the common type expected on targets whose longest integer has 64 or 32
// bits, and on an ASIC.
struct PromotionCase {
    fxpDataTypeProp first, second, onMicro64, onMicro32, onAsic;
};

/// The expected types hold for both orders of the operands.
template <std::size_t N>
void expectPromotions(PromotionCase const (&aCases)[N], decltype(&fxpBinaryPromotionRulesCr) aRule)
{
    const fxpProdHardware wide = micro64(), narrow = micro32(), asic = fxpProdHardware::getASICTypeHardware();
    for (auto const& [first, second, onMicro64, onMicro32, onAsic] : aCases) {
        SCOPED_TRACE(textOf(first) + " and " + textOf(second));
        // Pairs of pointers swap the operands without copying them; the expected types stay the
        // same for both passes.
        for (auto const& [a, b] : {std::pair(&first, &second), std::pair(&second, &first)}) {
            EXPECT_EQ(textOf(aRule(&wide, a, b)), textOf(onMicro64));
            EXPECT_EQ(textOf(aRule(&narrow, a, b)), textOf(onMicro32));
            EXPECT_EQ(textOf(aRule(&asic, a, b)), textOf(onAsic));
        }
    }
}

} // namespace

// Operands of up to 32 bits meet in a 32-bit integer, which is unsigned only if an operand is
// unsigned with the full 32 bits; 31 unsigned bits still fit beside a sign. Scaling is dropped,
// but a scaled double stays one.
TEST(StateChartTypes, PromotesIntegers)
{
    // On the 64-bit target 40-bit operands end in 64 bits, where a sign fits too. The 32-bit
    // target does not round up to a native length: 40 signed with 40 or 39 unsigned bits gives 41,
    // and with 38 it stays at 40. The ASIC keeps the longer length and is unsigned on a tie, so 40
    // and 40 give u(40). At 128 bits nothing can be added, so two such operands of different sign
    // give an unsigned word.
    constexpr PromotionCase kCases[] = {
        {s(8), u(8), s(32), s(32), s(32)},
        {u(32), u(32), u(32), u(32), u(32)},
        {s(32), u(32), u(32), u(32), u(32)},
        {s(32), s(32), s(32), s(32), s(32)},
        {u(8, -3, 1.5, 2.0), u(31, 7), s(32), s(32), s(32)}, // no scaling
        {scaledDouble(s(8, -3)), u(8), scaledDouble(s(32)), scaledDouble(s(32)), scaledDouble(s(32))},
        // These take several words on the narrow target, and gain a bit where the unsigned operand needs it.
        {s(40), u(40), s(64), s(41), u(40)},
        {s(40), u(39), s(64), s(41), s(40)},
        {s(40), u(38), s(64), s(40), s(40)},
        {s(41), u(40), s(64), s(42), s(41)},
        {u(40), u(33), s(64), u(40), u(40)},
        {s(127), u(127), s(128), s(128), u(127)},
        {s(128), u(128), u(128), u(128), u(128)},
        {s(128), u(127), s(128), s(128), s(128)},
    };
    expectPromotions(kCases, fxpBinaryPromotionRulesCr);
}

TEST(StateChartTypes, PromotesOnTheBinaryPoint)
{
    // For u(33) and u(8, -4) the bits run from -4 up to 33, which is 37 and a sign, so 64 bits
    // hold them at exponent -4. The other targets have only 33 bits and keep the upper end, at
    // exponent 0. For the slopes, u(9) reaches higher than u(8), so its 1.125 wins over 1.25; s(9)
    // has 8 bits below its sign and ties with u(8), so the larger 1.5 wins.
    constexpr PromotionCase kCases[] = {
        // The word has room for a sign and for the least significant bit.
        {u(8), u(8), s(32), s(32), s(32)},
        {s(32, -10), u(8), s(32, -10), s(32, -10), s(32, -10)},
        {u(33, 0), u(8, -4), s(64, -4), u(33), u(33)},
        // The word is too short: it keeps the most significant bit, and takes the sign of the operand that has it.
        {u(32), s(32, -3), u(32), u(32), u(32)},
        {s(32), u(32, -3), s(32), s(32), s(32)},
        {u(32), s(17, 16), u(32), u(32), u(32)},
        // The slope is that of the operand with the higher top bit or, on a tie, the larger one.
        {u(8, 0, 1.25), u(9, 0, 1.125), s(32, 0, 1.125), s(32, 0, 1.125), s(32, 0, 1.125)},
        {u(8, 0, 1.25), s(9, 0, 1.5), s(32, 0, 1.5), s(32, 0, 1.5), s(32, 0, 1.5)},
        {scaledDouble(s(8, -3)), u(8), scaledDouble(s(32, -3)), scaledDouble(s(32, -3)), scaledDouble(s(32, -3))},
    };
    // This rule has the same signature as the one that the helper's parameter type is taken from,
    // which is what lets it be passed here.
    expectPromotions(kCases, fxpBinaryPromotionWithScalingCr);
}

TEST(StateChartTypes, TypesExpressions)
{
    const fxpProdHardware hardware = micro32();
    TestBlock block;
    // Some rules take the hardware and others a block, so the block's client gets the same target
    // to make the rows comparable.
    block.fTestClient->setProductionHardware(hardware);
    // The result takes the place of the first operand.
    const auto unary = [&](fxpDataTypeProp aType, bool aNegates) {
        fxpDataTypeRuleUnaryOpCr(&hardware, &aType, &aType, aNegates);
        return aType;
    };
    const auto sum = [&](fxpDataTypeProp aFirst, fxpDataTypeProp const& aSecond, bool aAdds) {
        fxpDataTypeRuleAddSubCr(&hardware, &aFirst, &aSecond, aAdds, &aFirst);
        return aFirst;
    };
    // The context is generic because it is a hardware pointer for the bitwise and logical rules
    // and a block pointer for multiplication and division. The first operand is a copy and doubles
    // as the output.
    const auto binary = [&](auto aRule, auto aContext, fxpDataTypeProp aFirst, fxpDataTypeProp const& aSecond) {
        aRule(aContext, &aFirst, &aSecond, &aFirst);
        return aFirst;
    };
    const fxpDataTypeProp first = u(8, -4, 1.5, 2.0), second = s(16, -2, 1.5, 5.0);
    // Negation turns the bias 2 into -2, and sums combine biases as 2 + 5 and 2 - 5. A product
    // adds the exponents, -4 - 2 = -6, and its slope 2.25 becomes 1.125 at -5. In the long
    // quotient 1.125 / 1.5 = 0.75 is stored as 1.5 with one less in the exponent: 0 - 3 - 1 = -4.
    // Its 41 bits come from 40 unsigned bits meeting a signed divisor.
    struct {
        char const* name;
        fxpDataTypeProp type, expected;
    } const cases[] = {
        {"+a", unary(u(8, -3, 1.5, 2.0), false), s(32, -3, 1.5, 2.0)},
        {"-a", unary(u(8, -3, 1.5, 2.0), true), s(32, -3, 1.5, -2.0)},
        {"a+b", sum(first, second, true), s(32, -4, 1.5, 7.0)},
        {"a-b", sum(first, second, false), s(32, -4, 1.5, -3.0)},
        {"a&b", binary(fxpDataTypeRuleBinaryBitOpCr, &hardware, first, second), s(32)},
        {"a&&b", binary(fxpDataTypeRuleLogCondCr, &hardware, first, second), s(32, -4, 1.5, 2.0)},
        {"a*b", binary(fxpDataTypeRuleMulCr, &block, first, second), s(32, -5, 1.125)},
        {"a/b", binary(fxpDataTypeRuleDivCr, &block, first, second), s(32, -2)},
        {"long quotient", binary(fxpDataTypeRuleDivCr, &block, u(40, 0, 1.125), s(8, 3, 1.5)), s(41, -4, 1.5)},
    };
    for (auto const& [name, type, expected] : cases) EXPECT_EQ(textOf(type), textOf(expected)) << name;
}

TEST(StateChartTypes, ChoosesWhereBitsAreCombined)
{
    // Operands of different lengths are combined in the longer one, and those of equal length in
    // the length of the result: u(16) with u(16) into u(8) takes 8 bits. One unsigned operand
    // makes the type unsigned, and the scaling of the result is dropped.
    constexpr struct {
        fxpDataTypeProp first, second, result, expected;
    } kCases[] = {
        {u(16), u(4), u(8), u(16)},       {u(4), s(16), u(8), u(16)},  {u(16), u(16), u(8), u(8)},
        {s(16), s(4), s(8), s(16)},       {s(16), u(24), s(8), u(24)}, {u(4), u(4), u(8, -3, 1.5, 2.0), u(8)},
        {u(4), u(1), kBooleanType, u(4)},
    };
    for (auto const& [first, second, result, expected] : kCases) {
        fxpDataTypeProp type = result;
        type.dtoMode = FXP_DTO_EXEMPT;
        // The last argument is the result type itself, so the rule overwrites it; the exemption
        // set above has to survive that.
        getBitOpOperationType(&first, &second, &type, nullptr, &type);
        EXPECT_EQ(textOf(type), textOf(expected)) << textOf(first) << " and " << textOf(second);
        EXPECT_EQ(type.exponentBits, 0U);
        EXPECT_EQ(type.dtoMode, FXP_DTO_EXEMPT);
    }
}

TEST(StateChartTypes, KnowsQuotientsThatLeaveTheLargestInteger)
{
    // The dividend is first taken at its native length, then shifted left by its exponent less
    // those of divisor and quotient. In the second row that is 0 + 1 + 16 = 17, and 16 + 17 = 33
    // bits exceed 32 but not 64. Counting from the 12 bits given would yield 29 and miss this. The
    // third row needs 16 + 49 = 65 bits, too many for both targets.
    constexpr struct {
        fxpDataTypeProp dividend, divisor, quotient;
        bool onMicro64, onMicro32;
    } kCases[] = {
        {u(12), u(8), u(8, -16), false, false}, // 16 bits, shifted by 16
        {u(12), u(8, -1), u(8, -16), false, true}, {u(12, 1), u(8), u(8, -48), true, true},
        {u(32), u(8), u(8), false, false},         {u(32), u(8), u(8, 1), false, false},
    };
    for (auto const& [dividend, divisor, quotient, onMicro64, onMicro32] : kCases) {
        EXPECT_EQ(unassignedDivDTRuleForLUT(micro64(), dividend, divisor, quotient), onMicro64);
        EXPECT_EQ(unassignedDivDTRuleForLUT(micro32(), dividend, divisor, quotient), onMicro32);
    }
}
