/*
 * Decides whether the first two inputs of a product must change places, and whether all inputs
 * have the same type.
 */
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>

#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>

namespace DatatypeRules {

ProductRuleAttributes::~ProductRuleAttributes() = default;
ProductRuleBase::~ProductRuleBase() = default;
ProductRuleInterface::~ProductRuleInterface() = default;

bool ProductRuleAttributes::shouldReverseElements() const
{
    const auto common = getCommonAttributes();
    PortProperties const& inputs = common->getPortProperties();
    if (inputs.size() < 2) return false;
    // A choice that has been made explicitly wins over the operators and types examined below.
    if (const boost::tribool choice = getNeedsReorder(); !indeterminate(choice)) return bool(choice);

    // What remains is a division followed by a multiplication: dividing by a and multiplying by b
    // is computed as b / a.
    if (inputs[0].Operator() == MulDivOperator::MULTIPLY || inputs[1].Operator() == MulDivOperator::DIVIDE)
        return false;
    // Inputs that are all double, or all single, keep their order.
    SignalType const& type = inputs[0].DataType();
    return !(type && isDoubleOrSingle(*type) && areAllTypesSame(inputs));
}

bool areAllTypesSame(PortProperties const& aPortProps)
{
    if (aPortProps.empty()) fl_diag_terminate("aPortProps.size() > 0", __FILE__, __LINE__, __func__);
    return std::ranges::all_of(
        aPortProps, [&](Signal const& aInput) { return isEqual(aInput.DataType(), aPortProps[0].DataType()); });
}

} // namespace DatatypeRules
