#pragma once

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/export.h>

#include <memory>
#include <string>

/// The product types that stored models and scripts rely on. These rules read input types, never ranges.
namespace DatatypeRules {

/// The type that the Product block inherits: that of a reciprocal, a quotient or a product of at most two inputs,
/// widened to an integer of the target and then overridden. Products and quotients need a client; a product of more
/// than 128 bits is reported to it as an error, and thrown.
class KTVARNEX_API ProductRuleLegacyProductBlock : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyProductBlock> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacyProductBlock"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

// The four product modes of the host language's fixed-point objects. They multiply the first two inputs, in any word
// length, and know neither target nor override. The result is empty until both types are known.

/// Word lengths and exponents add up. Throws the host's errors for booleans, halves, slopes and biases, and for a
/// double or single beside another kind of number.
class KTVARNEX_API ProductRuleLegacyFullPrecisionFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyFullPrecisionFiElementwiseReal> getInstance();
    static SignalType ComputeType(ProductRuleAttributes const& aAttributes);
    std::u16string getName() const override { return u"ProductRuleLegacyFullPrecisionFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

/// The least significant bits of the full-precision type, as many as the archetype has; all of them without one.
class KTVARNEX_API ProductRuleLegacyKeepLSBFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyKeepLSBFiElementwiseReal> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacyKeepLSBFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

/// The most significant bits of the full-precision type, as many as the archetype has; all of them without one.
class KTVARNEX_API ProductRuleLegacyKeepMSBFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacyKeepMSBFiElementwiseReal> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacyKeepMSBFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

/// The archetype, signed if a factor is; empty without an archetype. It accepts any factors.
class KTVARNEX_API ProductRuleLegacySpecifyPrecisionFiElementwiseReal : public ProductRuleBase {
public:
    static std::shared_ptr<ProductRuleLegacySpecifyPrecisionFiElementwiseReal> getInstance();
    std::u16string getName() const override { return u"ProductRuleLegacySpecifyPrecisionFiElementwiseReal"; }
    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override;
};

} // namespace DatatypeRules
