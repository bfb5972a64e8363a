#pragma once

#include <ktplatform/options.h>
#include <ktvarnex/UnifiedDatatypeRules/PortProperties.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

/// The attributes that every data-type rule reads from a block: its inputs, the client that describes the target
/// hardware, and the model's data-type override ("DTO" in the names).
namespace DatatypeRules {

/// The kind of number that results when an operation mixes fixed-point and floating-point inputs.
enum class FixedOpFloatingYields : std::int32_t { FixedPoint = 0, FloatingPoint = 1 };

/// The read interface of the attributes. Derive from it to supply them from a block's own state.
class KTVARNEX_API DatatypeRulesCommonAttributes {
public:
    // Each of these gives one entry for each input; a shorter vector leaves the rest unknown. They are called once,
    // when the inputs are first used. That may be in a const function, so threads that share attributes need a lock.

    virtual std::vector<SignalType> inputTypes_initialValue() const = 0;
    virtual std::vector<ktvarnex::SignalDimensions> inputSizes_initialValue() const = 0;
    virtual std::vector<PortOperator> inputOperators_initialValue() const = 0;
    virtual std::vector<SignalRange> inputRanges_initialValue() const = 0;
    virtual std::vector<ktboost::logic::tribool> inputComplexities_initialValue() const = 0;
    virtual std::vector<ktboost::logic::tribool> inputHasVariableDimensions_initialValue() const = 0;

    virtual ~DatatypeRulesCommonAttributes();
    /// May return null. A rule that needs the target's hardware then throws `fxpGeneralMsg`.
    virtual std::shared_ptr<VarnexClientInterface> getClient() const = 0;
    virtual FixPtDataTypeOverride getDTOSetting() const = 0;
    virtual FixPtDataTypeOverrideAppliesTo getDTOAppliesTo() const = 0;
    virtual FixedOpFloatingYields getFixedOpFloatingYields() const = 0;
    /// Returns false when there is no input.
    virtual bool allTypesAreKnown() const { return getPortProperties().allTypesAreKnown(); }

    /// Builds a new list from the six initial values.
    PortProperties calcInputPortProperties() const;
    PortProperties& getEditablePortProperties() { return inputs(); }
    PortProperties const& getPortProperties() const { return inputs(); }

    unsigned long getNumberOfInputs() const { return getPortProperties().size(); }
    /// Returns indeterminate when no input is known to have a variable size and at least one input's flag is unknown.
    ktboost::logic::tribool getAnyInputHasVariableDimensions() const;
    ktboost::optional<std::vector<fxpDataTypeProp>> getKnownSignalTypes_BoolToUint8() const
    {
        return getPortProperties().getKnownSignalTypes_BoolToUint8();
    }

private:
    PortProperties& inputs() const;

    mutable bool fAreInputsComputed = false;
    mutable PortProperties fInputs;
};

/// Attributes that the caller fills through setters. They begin without inputs and without a client.
class KTVARNEX_API CommonAttributes_SetterBase : public DatatypeRulesCommonAttributes {
public:
    ~CommonAttributes_SetterBase() override = 0;

    std::vector<SignalType> inputTypes_initialValue() const override { return {}; }
    std::vector<ktvarnex::SignalDimensions> inputSizes_initialValue() const override { return {}; }
    std::vector<PortOperator> inputOperators_initialValue() const override { return {}; }
    std::vector<SignalRange> inputRanges_initialValue() const override { return {}; }
    std::vector<ktboost::logic::tribool> inputComplexities_initialValue() const override { return {}; }
    std::vector<ktboost::logic::tribool> inputHasVariableDimensions_initialValue() const override { return {}; }

    std::shared_ptr<VarnexClientInterface> getClient() const override { return fClient; }
    FixPtDataTypeOverride getDTOSetting() const override { return fOverride; }
    FixPtDataTypeOverrideAppliesTo getDTOAppliesTo() const override { return fOverrideAppliesTo; }
    FixedOpFloatingYields getFixedOpFloatingYields() const override { return fMixedResult; }

    /// The number of inputs comes first, then the index; `DatatypeRuleBaseInterface::addInput` has the other order.
    void setInput(unsigned long aCount, unsigned long aIndex, Signal const& aSignal)
    {
        getEditablePortProperties().setSignal(aCount, aIndex, aSignal);
    }
    void setInputPortProperties(PortProperties const& aInputs) { getEditablePortProperties() = aInputs; }
    /// Stores a clone of the client. A null pointer removes the client.
    void setClient(VarnexClientInterface const* aClient);
    /// Shares the client.
    void setClient(std::shared_ptr<VarnexClientInterface> aClient) { fClient = std::move(aClient); }
    void setDTOSettings(FixPtDataTypeOverride aOverride, FixPtDataTypeOverrideAppliesTo aAppliesTo)
    {
        fOverride = aOverride;
        fOverrideAppliesTo = aAppliesTo;
    }
    void setFixedOpFloatingYields(FixedOpFloatingYields aMixedResult) { fMixedResult = aMixedResult; }

private:
    std::shared_ptr<VarnexClientInterface> fClient;
    FixPtDataTypeOverride fOverride = FixPtDataTypeOverride::Local;
    FixPtDataTypeOverrideAppliesTo fOverrideAppliesTo = FixPtDataTypeOverrideAppliesTo::NumericTypes;
    FixedOpFloatingYields fMixedResult = FixedOpFloatingYields::FloatingPoint;
};

/// The concrete form of `CommonAttributes_SetterBase`; it adds nothing.
class KTVARNEX_API CommonAttributes_SetterDefaultImpl : public CommonAttributes_SetterBase {
public:
    ~CommonAttributes_SetterDefaultImpl() override;
};

/// The base of `ProductRuleAttributes` and `ValueRuleAttributes`, which add properties of their own to the common ones.
class KTVARNEX_API RuleAttributesBase {
public:
    /// Must not return null.
    virtual std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const = 0;
    virtual ~RuleAttributesBase();
};

} // namespace DatatypeRules
