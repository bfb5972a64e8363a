#pragma once

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/export.h>

#include <memory>
#include <utility>
#include <vector>

namespace DatatypeRules {

/// The base of a front end that the caller fills input by input, such as `SumRuleInterface`. Everything is stored in
/// the attributes, which others may share. The data-type override is set through `getCommonAttributes`.
class KTVARNEX_API DatatypeRuleBaseInterface {
public:
    DatatypeRuleBaseInterface();
    /// The attributes must not be null, here and in `setCommonAttributes`.
    explicit DatatypeRuleBaseInterface(std::shared_ptr<CommonAttributes_SetterBase> aAttributes)
        : fAttributes(std::move(aAttributes))
    {
    }
    virtual ~DatatypeRuleBaseInterface() = 0;

    std::shared_ptr<CommonAttributes_SetterBase> getCommonAttributes() const { return fAttributes; }
    void setCommonAttributes(std::shared_ptr<CommonAttributes_SetterBase> aAttributes)
    {
        fAttributes = std::move(aAttributes);
    }
    /// Replaces the attributes by new, empty ones. Other owners of the old attributes see no change.
    void reset();

    /// Sets input `aIndex` of `aCount`, without a range. Inputs may arrive in any order.
    void addInput(unsigned long aIndex, unsigned long aCount, SignalType const& aType, PortOperator aOperator,
                  ktvarnex::SignalDimensions const& aDimensions, ktboost::logic::tribool aIsComplex,
                  ktboost::logic::tribool aIsVariableSize);
    void setInputProperties(PortProperties const& aInputs) { fAttributes->setInputPortProperties(aInputs); }
    /// Stores a clone of the client. A null pointer removes the client.
    void setClient(VarnexClientInterface const* aClient) { fAttributes->setClient(aClient); }
    /// Shares the client.
    void setClient(std::shared_ptr<VarnexClientInterface> aClient) { fAttributes->setClient(std::move(aClient)); }
    void setFixedOpFloatingYields(FixedOpFloatingYields aResult) { fAttributes->setFixedOpFloatingYields(aResult); }

    std::shared_ptr<VarnexClientInterface> getClient() const { return fAttributes->getClient(); }
    FixedOpFloatingYields getFixedOpFloatingYields() const { return fAttributes->getFixedOpFloatingYields(); }
    PortProperties const& getInputProperties() const { return fAttributes->getPortProperties(); }
    unsigned long getNumberOfInputs() const { return fAttributes->getNumberOfInputs(); }
    /// Returns false when there is no input.
    bool inputTypesAreKnown() const { return fAttributes->allTypesAreKnown(); }
    ktboost::logic::tribool getAnyInputHasVariableDimensions() const
    {
        return fAttributes->getAnyInputHasVariableDimensions();
    }
    ktboost::optional<std::vector<fxpDataTypeProp>> getKnownSignalTypes_BoolToUint8() const
    {
        return fAttributes->getKnownSignalTypes_BoolToUint8();
    }

    // Each of these returns one entry for each input, in the order of the ports.

    std::vector<SignalType> getInputTypes() const;
    std::vector<ktvarnex::SignalDimensions> getInputSizes() const;
    std::vector<ktboost::logic::tribool> getInputComplexities() const;
    std::vector<ktboost::logic::tribool> getInputHasVariableDimensions() const;

private:
    std::shared_ptr<CommonAttributes_SetterBase> fAttributes;
};

} // namespace DatatypeRules
