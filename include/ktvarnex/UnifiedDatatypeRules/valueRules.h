#pragma once

#include <ktplatform/hostArray.h>
#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/dataTypeUtil/parameterType.h>
#include <ktvarnex/export.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

/// The type for a block that multiplies its input by constants, such as a gain, chosen from the constants' values. The
/// caller describes the block in a class derived from `ValueRuleAttributes` and pairs it with a rule:
///
///     const SignalType type = ValueRuleInterface(attributes, ValueRulePreferInteger::getInstance()).getOutputType();
namespace DatatypeRules {

class KTVARNEX_API ValueRuleAttributes : public RuleAttributesBase {
public:
    std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const override = 0;
    ~ValueRuleAttributes() override;

    /// Its client tells the target's hardware; the client of the common attributes tells the override.
    virtual fxpBlockProperties const& getBlockProperties() const = 0;
    /// Real or complex doubles. Null, or another class, ends the process.
    virtual ktvarnex::cxArrayPtr getParameterValue() const = 0;
    // The design range: real doubles, or else the process ends. A null or empty array is no bound.
    virtual ktvarnex::cxArrayPtr getParameterValueMin() const = 0;
    virtual ktvarnex::cxArrayPtr getParameterValueMax() const = 0;
};

/// A rule has no state: one object serves any number of blocks and threads.
class KTVARNEX_API ValueRuleBase {
public:
    using DblValMinMaxCxArray = DatatypeRules::DblValMinMaxCxArray;

    virtual ~ValueRuleBase();
    virtual std::u16string getName() const = 0;
    /// Empty unless `canMakeTypeDecision`.
    virtual SignalType getOutputType(ValueRuleAttributes const& aAttributes) const = 0;

    /// Whether there is a first input whose type is known.
    static bool canMakeTypeDecision(ValueRuleAttributes const& aAttributes);
    /// Fetches and checks the three arrays. An empty bound comes back as null.
    static DblValMinMaxCxArray getDblValMinMaxCxArray(ValueRuleAttributes const& aAttributes);
    /// All real parts, then all imaginary parts, then the first element of each bound that has one.
    static std::vector<double> paramValsToDblVect(DblValMinMaxCxArray const& aParameter);
    static std::vector<double> paramValsToDblVect(ValueRuleAttributes const& aAttributes);
};

/// Pairs attributes with a rule; neither may be null. Every call reads the attributes anew.
class KTVARNEX_API ValueRuleInterface {
public:
    ValueRuleInterface(std::shared_ptr<ValueRuleAttributes> aAttributes, std::shared_ptr<ValueRuleBase> aRule)
        : fAttributes(std::move(aAttributes)), fRule(std::move(aRule))
    {
    }
    virtual ~ValueRuleInterface();

    SignalType getOutputType() const { return fRule->getOutputType(*fAttributes); }

private:
    std::shared_ptr<ValueRuleAttributes> fAttributes;
    std::shared_ptr<ValueRuleBase> fRule;
};

/// Ends the process unless a bound is null or an array of real doubles.
KTVARNEX_API void realDoubleTypeCheck(cxArray_tag const* aBound);

/// The type that the Gain block inherits: `fullPrecisionType` for a boolean input, otherwise `binaryPointAdjustedType`,
/// and then overridden. Both throw `fxpGeneralMsg` when the block properties have no client.
class KTVARNEX_API ValueRuleLegacyGainBlock : public ValueRuleBase {
public:
    static std::shared_ptr<ValueRuleLegacyGainBlock> getInstance();
    std::u16string getName() const override { return u"ValueRuleLegacyGainBlock"; }
    SignalType getOutputType(ValueRuleAttributes const& aAttributes) const override;

    /// The shortest integer of the target, with a binary point, that holds the values exactly; or else its longest.
    static fxpDataTypeProp fullPrecisionType(ValueRuleAttributes const& aAttributes);
    /// The input's type, which must be known, with the binary point that suits the values best.
    static fxpDataTypeProp binaryPointAdjustedType(ValueRuleAttributes const& aAttributes);
};

/// For integer values and an input that is a boolean or an integer of 8, 16, 32 or 64 bits: the shortest integer of the
/// host that holds the values, overridden. It is signed for a signed input if that costs no bits. A double or single
/// input keeps its type, without override. Everything else gets the answer of `ValueRuleLegacyGainBlock`.
class KTVARNEX_API ValueRulePreferInteger : public ValueRuleBase {
public:
    static std::shared_ptr<ValueRulePreferInteger> getInstance();
    std::u16string getName() const override { return u"ValueRulePreferInteger"; }
    SignalType getOutputType(ValueRuleAttributes const& aAttributes) const override;
};

} // namespace DatatypeRules
