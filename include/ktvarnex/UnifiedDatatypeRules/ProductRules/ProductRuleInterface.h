#pragma once

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/export.h>

#include <memory>
#include <string>
#include <utility>

/// The output type of a product or quotient. The caller describes the block in a class derived from
/// `ProductRuleAttributes` and pairs it with a rule:
///
///     const ProductRuleInterface product(attributes, ProductRuleLegacyProductBlock::getInstance());
///     const SignalType type = product.getOutputType();
namespace DatatypeRules {

class KTVARNEX_API ProductRuleAttributes : public RuleAttributesBase {
public:
    ~ProductRuleAttributes() override;

    /// Whether the first two operands are swapped. Indeterminate leaves the decision to `shouldReverseElements`.
    virtual ktboost::logic::tribool getNeedsReorder() const = 0;
    /// How many elements a product with a single input multiplies together; 0 counts as 1.
    virtual unsigned long getCompositeWidth() const = 0;
    virtual bool isMatrixMultiply() const = 0;
    /// The "archetype" is a type that the caller specifies as a pattern. The `Fi` rules of `legacyProductRules.h` take
    /// the word length or the scaling of the output from it.
    virtual SignalType getOutputArchetype() const { return {}; }

    /// Returns whether the operands are swapped, which they never are with fewer than two inputs. When
    /// `getNeedsReorder` is indeterminate, 1/a * b becomes b / a, unless all inputs are doubles or all are singles.
    bool shouldReverseElements() const;
};

/// A rule has no state: one object serves any number of blocks and threads.
class KTVARNEX_API ProductRuleBase {
public:
    virtual ~ProductRuleBase();
    virtual std::u16string getName() const = 0;
    /// Returns an empty type while an input type that the rule needs is unknown.
    virtual SignalType getOutputType(ProductRuleAttributes const& aAttributes) const = 0;

    /// Whether the block must take its second operand first. The answer is the same for every rule.
    bool reorderPerformed(ProductRuleAttributes const& aAttributes) const
    {
        return aAttributes.shouldReverseElements();
    }
};

/// Pairs attributes with a rule; neither may be null. Every call reads the attributes anew.
class KTVARNEX_API ProductRuleInterface {
public:
    ProductRuleInterface(std::shared_ptr<ProductRuleAttributes> aAttributes, std::shared_ptr<ProductRuleBase> aRule)
        : fAttributes(std::move(aAttributes)), fRule(std::move(aRule))
    {
    }
    virtual ~ProductRuleInterface();

    void setRule(std::shared_ptr<ProductRuleBase> aRule) { fRule = std::move(aRule); }
    SignalType getOutputType() const { return fRule->getOutputType(*fAttributes); }
    bool reorderPerformed() const { return fRule->reorderPerformed(*fAttributes); }

private:
    std::shared_ptr<ProductRuleAttributes> fAttributes;
    std::shared_ptr<ProductRuleBase> fRule;
};

/// Returns whether all inputs have the same type. Unlike in `PortProperties::allTypesAreSame`, two unknown types count
/// as equal. An empty list terminates the process.
KTVARNEX_API bool areAllTypesSame(PortProperties const& aPortProps);

} // namespace DatatypeRules
