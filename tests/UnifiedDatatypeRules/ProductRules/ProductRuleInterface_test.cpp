/*
 * Checks when a product swaps its first two operands, and that its interface follows later changes
 * to the block and the rule. The first test runs a table of inputs through a shared block, whose
 * reorder flag can settle the matter or leave it to operators and types. The other tests change an
 * input type and the rule behind a living interface, and compare lists of types for equality.
 */
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>

#include "UnifiedDatatypeRules/ruleInputs.h"
#include "platform/brokenInvariant.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>

#include <gtest/gtest.h>

namespace RuleTest {
namespace {

TEST(ProductRuleInterface, SwapsALeadingDivisorUnlessAllInputsAreOneFloatingType)
{
    const struct {
        std::vector<Signal> inputs;
        bool isSwapped;
        // With two inputs a definite flag decides alone: true swaps even two multiplied inputs,
        // false keeps a leading divisor. Left indeterminate, two halves swap like fixed point,
        // while two doubles or two singles stay in place.
        boost::tribool needsReorder = boost::indeterminate;
    } cases[] = {
        {{in(s(16), kOver)}, false, true},
        {{in(s(16), kTimes), in(s(16), kTimes)}, true, true},
        {{in(s(16), kOver), in(s(32), kTimes)}, false, false},
        {{in(s(16), kOver), in(s(16), kTimes)}, true},
        {{in(s(16), kTimes), in(s(32), kTimes)}, false},
        {{in(s(16), kOver), in(s(32), kOver)}, false},
        {{in(s(16), kNoOperator), in(s(32), kNoOperator)}, true},
        {{in(kUnknown, kOver), in(kUnknown, kTimes)}, true},
        {{in(kDoubleType, kOver), in(kDoubleType, kTimes)}, false},
        {{in(kSingleType, kOver), in(kSingleType, kTimes)}, false},
        {{in(kHalfType, kOver), in(kHalfType, kTimes)}, true},
        {{in(kDoubleType, kOver), in(kDoubleType, kTimes), in(kSingleType, kTimes)}, true},
    };
    for (auto const& row : cases) {
        const auto block = std::make_shared<ProductBlock>(row.inputs);
        block->needsReorder = row.needsReorder;
        EXPECT_EQ(ProductRuleInterface(block, ProductRuleLegacyProductBlock::getInstance()).reorderPerformed(),
                  row.isSwapped)
            << "row " << &row - cases;
    }
}

TEST(ProductRuleInterface, SeesChangedInputsAndAChangedRule)
{
    const auto block = std::make_shared<ProductBlock>(std::vector{in(s(8), kTimes), in(kUnknown, kTimes)}, micro32());
    ProductRuleInterface product(block, ProductRuleLegacyProductBlock::getInstance());
    EXPECT_EQ(describe(product.getOutputType()), "unknown");
    // Index 1 is the second input. An s8 by s4 product needs 8 + 4 = 12 bits, which the block rule
    // widens to s16 on this target and the full-precision rule leaves at 12.
    block->common->getEditablePortProperties().setDataType(1, s(4));
    EXPECT_EQ(describe(product.getOutputType()), "s16 e0");
    product.setRule(ProductRuleLegacyFullPrecisionFiElementwiseReal::getInstance());
    EXPECT_EQ(describe(product.getOutputType()), "s12 e0");
}

TEST(AreAllTypesSame, CountsUnknownAsATypeOfItsOwn)
{
    EXPECT_TRUE(areAllTypesSame(portsOf({{}, {}})));
    EXPECT_FALSE(areAllTypesSame(portsOf({{}, in(s(8), kTimes)})));
    EXPECT_FALSE(areAllTypesSame(portsOf({in(s(8), kTimes), {}})));
    // The guard must be alive before the call, because an empty list breaks an invariant and the
    // test expects to catch that as an exception.
    const InvariantsThrow guard;
    EXPECT_THROW(areAllTypesSame({}), BrokenInvariant);
}

} // namespace
} // namespace RuleTest
