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
    /// The type from which the rules of fixed-point objects take a word length or a scaling.
    virtual SignalType getOutputArchetype() const { return {}; }

    /// Never with fewer than two inputs. When `getNeedsReorder` is indeterminate, 1/a * b becomes b / a, unless all
    /// inputs are doubles or all are singles.
    bool shouldReverseElements() const;
};

/// A rule has no state: one object serves any number of blocks and threads.
class KTVARNEX_API ProductRuleBase {
public:
    virtual ~ProductRuleBase();
    virtual std::u16string getName() const = 0;
    /// Empty while an input type that the rule needs is unknown.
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

/// Unlike in `PortProperties::allTypesAreSame`, "unknown" counts as a type of its own. An empty list ends the process.
KTVARNEX_API bool areAllTypesSame(PortProperties const& aPortProps);

} // namespace DatatypeRules
