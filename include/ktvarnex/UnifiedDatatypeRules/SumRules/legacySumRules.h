#pragma once

#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleInterface.h>
#include <ktvarnex/export.h>

#include <memory>
#include <string>

/// The sum types that stored models and scripts rely on. These rules read input types, never ranges, and they don't
/// apply the data-type override.
namespace DatatypeRules {

/// Selects the types that the Sum block inherits, with the functions of `sumTypes.h`. A type that is already known is
/// not replaced.
///
/// The output carries the net bias of the addends. It takes the accumulator's type when a fixed-point sum runs on an
/// ASIC or asks for it with `setIsOutDtViaSameAsAccum`. The rule throws `fxpGeneralMsg` without a client, and the
/// accumulator also needs the operation choices and a sign for every input. Its time grows with the number of addends.
class KTVARNEX_API SumRuleLegacySumBlock : public SumRuleBase {
public:
    static std::shared_ptr<SumRuleLegacySumBlock> getInstance();
    std::u16string getName() const override { return u"SumRuleLegacySumBlock"; }
    void computeOutputType(SumRuleInterface* aSum) override;
    void computeAccumulatorType(SumRuleInterface* aSum) override;
};

// The four sum modes of the host language's fixed-point objects ("Fi"). They add two inputs, or the elements of one, in
// any word length, and replace a type that is already known. They throw the host's errors for booleans, halves, any
// other number of inputs, and a result beyond `getMaxSumWordLength`. They throw `fxpGeneralMsg` when an archetype is
// missing, or when the result's word length or exponent exceeds an int.

/// Selects a type that holds every sum exactly, and throws for an input with a slope or a bias. Either function stores
/// both the output type and the accumulator type.
class KTVARNEX_API SumRuleLegacyFullPrecisionFi : public SumRuleBase {
public:
    /// Doesn't check the word length. Throws `fxpGeneralMsg` while an input type is unknown.
    static fxpDataTypeProp ComputeType(SumRuleInterface const* aSum);
    std::u16string getName() const override { return u"SumRuleLegacyFullPrecisionFi"; }
    void computeOutputType(SumRuleInterface* aSum) override;
    void computeAccumulatorType(SumRuleInterface* aSum) override { computeOutputType(aSum); }
};

/// Keeps as many least significant bits of the full-precision type as the archetype has.
class KTVARNEX_API SumRuleLegacyKeepLSBFi : public SumRuleBase {
public:
    std::u16string getName() const override { return u"SumRuleLegacyKeepLSBFi"; }
    void computeOutputType(SumRuleInterface* aSum) override;
    void computeAccumulatorType(SumRuleInterface* aSum) override;
};

/// Keeps as many most significant bits of the full-precision type as the archetype has.
class KTVARNEX_API SumRuleLegacyKeepMSBFi : public SumRuleBase {
public:
    std::u16string getName() const override { return u"SumRuleLegacyKeepMSBFi"; }
    void computeOutputType(SumRuleInterface* aSum) override;
    void computeAccumulatorType(SumRuleInterface* aSum) override;
};

/// Selects the archetype, signed exactly if an input is signed. A floating-point sum keeps its type, and so does an
/// input that is summed over a dimension that it doesn't have.
class KTVARNEX_API SumRuleLegacySpecifyPrecisionFi : public SumRuleBase {
public:
    std::u16string getName() const override { return u"SumRuleLegacySpecifyPrecisionFi"; }
    void computeOutputType(SumRuleInterface* aSum) override;
    void computeAccumulatorType(SumRuleInterface* aSum) override;
};

} // namespace DatatypeRules
