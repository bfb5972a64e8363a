/*
 * Collects the inputs of a datatype rule in one attributes object and hands them back one property
 * at a time. The constructor calls reset, so that object exists before the first addInput. The
 * getters walk the same input properties, so their results line up by position.
 */
#include <ktvarnex/UnifiedDatatypeRules/DatatypeRuleBaseInterface.h>

#include "UnifiedDatatypeRules/ruleSteps.h"
#include "ownNames.h"

namespace DatatypeRules {

DatatypeRuleBaseInterface::DatatypeRuleBaseInterface() { reset(); }

DatatypeRuleBaseInterface::~DatatypeRuleBaseInterface() = default;

// Installs a new object instead of clearing the old one, so a holder of the earlier shared pointer
// keeps its inputs.
void DatatypeRuleBaseInterface::reset() { fAttributes = std::make_shared<CommonAttributes_SetterDefaultImpl>(); }

void DatatypeRuleBaseInterface::addInput(unsigned long aIndex, unsigned long aCount, SignalType const& aType,
                                         PortOperator aOperator, SignalDimensions const& aDimensions,
                                         boost::tribool aIsComplex, boost::tribool aIsVariableSize)
{
    // The count goes before the index here, the reverse of this method's own parameter order.
    fAttributes->setInput(aCount, aIndex, Signal(aType, aOperator, aDimensions, aIsComplex, aIsVariableSize, {}));
}

std::vector<SignalType> DatatypeRuleBaseInterface::getInputTypes() const
{
    return collect(getInputProperties(), &Signal::DataType);
}

std::vector<SignalDimensions> DatatypeRuleBaseInterface::getInputSizes() const
{
    return collect(getInputProperties(), &Signal::Dimensions);
}

std::vector<boost::tribool> DatatypeRuleBaseInterface::getInputComplexities() const
{
    return collect(getInputProperties(), &Signal::IsComplex);
}

std::vector<boost::tribool> DatatypeRuleBaseInterface::getInputHasVariableDimensions() const
{
    return collect(getInputProperties(), &Signal::IsVariableSize);
}

} // namespace DatatypeRules
