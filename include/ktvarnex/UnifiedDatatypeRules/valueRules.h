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

    /// The client of the block properties supplies the target's hardware. The data-type override is resolved by the
    /// client of the common attributes.
    virtual fxpBlockProperties const& getBlockProperties() const = 0;
    /// Must return real or complex doubles. For null or another class the rules terminate the process.
    virtual ktvarnex::cxArrayPtr getParameterValue() const = 0;
    // These return the design range of the parameter as real doubles; for any other array the rules terminate the
    // process. A null or empty array means that there is no such bound.
    virtual ktvarnex::cxArrayPtr getParameterValueMin() const = 0;
    virtual ktvarnex::cxArrayPtr getParameterValueMax() const = 0;
};

/// A rule has no state: one object serves any number of blocks and threads.
class KTVARNEX_API ValueRuleBase {
public:
    using DblValMinMaxCxArray = DatatypeRules::DblValMinMaxCxArray;

    virtual ~ValueRuleBase();
    virtual std::u16string getName() const = 0;
    /// Returns an empty type unless `canMakeTypeDecision` is true.
    virtual SignalType getOutputType(ValueRuleAttributes const& aAttributes) const = 0;

    /// Returns whether there is a first input and its type is known.
    static bool canMakeTypeDecision(ValueRuleAttributes const& aAttributes);
    /// Fetches and checks the three arrays. An empty bound comes back as null.
    static DblValMinMaxCxArray getDblValMinMaxCxArray(ValueRuleAttributes const& aAttributes);
    /// Returns all real parts, then all imaginary parts, then the first element of the minimum and of the maximum,
    /// where present.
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

/// Terminates the process unless `aBound` is null or an array of real doubles.
KTVARNEX_API void realDoubleTypeCheck(cxArray_tag const* aBound);

/// Selects the type that the Gain block inherits: `fullPrecisionType` for a boolean input, otherwise
/// `binaryPointAdjustedType`. The data-type override is applied to the result. Both functions throw `fxpGeneralMsg`
/// when the block properties have no client.
class KTVARNEX_API ValueRuleLegacyGainBlock : public ValueRuleBase {
public:
    static std::shared_ptr<ValueRuleLegacyGainBlock> getInstance();
    std::u16string getName() const override { return u"ValueRuleLegacyGainBlock"; }
    SignalType getOutputType(ValueRuleAttributes const& aAttributes) const override;

    /// Returns the shortest binary-point type in a word length of the target that holds the values exactly. If there is
    /// none, the type has the longest word length.
    static fxpDataTypeProp fullPrecisionType(ValueRuleAttributes const& aAttributes);
    /// Returns the input's type with the binary point that suits the values best. Throws `fxpGeneralMsg` while the
    /// input's type is unknown.
    static fxpDataTypeProp binaryPointAdjustedType(ValueRuleAttributes const& aAttributes);
};

/// If all values are integers and the input is a boolean or an integer of 8, 16, 32 or 64 bits, this rule selects the
/// host's shortest integer type that holds the values, and applies the data-type override. For a signed input the type
/// is signed, unless that would need a longer one. A double or single input keeps its type, without override. All other
/// cases get the result of `ValueRuleLegacyGainBlock`.
class KTVARNEX_API ValueRulePreferInteger : public ValueRuleBase {
public:
    static std::shared_ptr<ValueRulePreferInteger> getInstance();
    std::u16string getName() const override { return u"ValueRulePreferInteger"; }
    SignalType getOutputType(ValueRuleAttributes const& aAttributes) const override;
};

} // namespace DatatypeRules
