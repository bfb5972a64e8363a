#pragma once

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/export.h>

#include <memory>
#include <string>

/// The product types that stored models and scripts rely on. These rules read input types, never ranges.
namespace DatatypeRules {

/// Selects the type that the Product block inherits: that of a reciprocal, a quotient or a product of at most two
/// inputs, widened to an integer of the target. The data-type override is applied to it. Products and quotients need a
/// client; a product of more than 128 bits is reported to it as an error, and thrown.
class KTVARNEX_API ProductRuleLegacyProductBlock : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyProductBlock> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacyProductBlock"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

// The four product modes of the host language's fixed-point objects ("Fi"). They multiply the first two inputs, in any
// word length, and ignore the target and the data-type override. The result is empty until both types are known.
// They throw `fxpGeneralMsg` for a result whose word length or exponent exceeds an int.

/// Adds the word lengths and the exponents of the factors. Throws the host's errors for booleans, halves, slopes and
/// biases, and when a double or single is mixed with another kind of type.
class KTVARNEX_API ProductRuleLegacyFullPrecisionFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyFullPrecisionFiElementwiseReal> getInstance();
    static SignalType ComputeType(ProductRuleAttributes const& aAttributes);
    std::u16string getName() const override { return u"ProductRuleLegacyFullPrecisionFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

/// Keeps as many least significant bits of the full-precision type as the output archetype has. Without an archetype it
/// returns the full-precision type.
class KTVARNEX_API ProductRuleLegacyKeepLSBFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyKeepLSBFiElementwiseReal> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacyKeepLSBFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

/// Keeps as many most significant bits of the full-precision type as the output archetype has. Without an archetype it
/// returns the full-precision type.
class KTVARNEX_API ProductRuleLegacyKeepMSBFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyKeepMSBFiElementwiseReal> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacyKeepMSBFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

/// Returns the output archetype, signed exactly if a factor is signed, or an empty type if there is no archetype. A
/// floating-point product keeps its type. The factors are not checked.
class KTVARNEX_API ProductRuleLegacySpecifyPrecisionFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacySpecifyPrecisionFiElementwiseReal> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacySpecifyPrecisionFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

} // namespace DatatypeRules
