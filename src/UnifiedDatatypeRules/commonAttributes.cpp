/*
 * Supplies a rule's input port properties, computed on first request and then kept in the object,
 * and stores the client that a setter hands over.
 */
#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>

namespace DatatypeRules {

DatatypeRulesCommonAttributes::~DatatypeRulesCommonAttributes() = default;
CommonAttributes_SetterBase::~CommonAttributes_SetterBase() = default;
CommonAttributes_SetterDefaultImpl::~CommonAttributes_SetterDefaultImpl() = default;
RuleAttributesBase::~RuleAttributesBase() = default;

PortProperties DatatypeRulesCommonAttributes::calcInputPortProperties() const
{
    return {inputTypes_initialValue(), inputOperators_initialValue(),    inputRanges_initialValue(),
            inputSizes_initialValue(), inputComplexities_initialValue(), inputHasVariableDimensions_initialValue()};
}

PortProperties& DatatypeRulesCommonAttributes::inputs() const
{
    if (!fAreInputsComputed) {
        fInputs = calcInputPortProperties();
        // The flag is set only after the calculation has returned, so if that throws, the next
        // call computes again.
        fAreInputsComputed = true;
    }
    return fInputs;
}

boost::tribool DatatypeRulesCommonAttributes::getAnyInputHasVariableDimensions() const
{
    // One true input makes the result true. Without one, an indeterminate input leaves it
    // indeterminate, and no inputs give false.
    boost::tribool any = false;
    for (Signal const& input : getPortProperties()) any = any || input.IsVariableSize();
    return any;
}

void CommonAttributes_SetterBase::setClient(VarnexClientInterface const* aClient)
{
    // The clone separates the stored client from the caller's object. Null clears it.
    fClient.reset(aClient == nullptr ? nullptr : aClient->clone());
}

} // namespace DatatypeRules
