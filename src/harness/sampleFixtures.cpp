/*
 * Builds ready-made port properties, attributes and mock blocks for tests. The overloads without
 * arguments pass the sample inputs for a sum to the overloads that do the work, so a change to
 * sampleInputs() reaches them all. Each call makes new objects with a client of their own, so
 * tests share no state through them.
 */
#include <ktvarnex/harness/sampleFixtures.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

using namespace DatatypeRules;

static PortProperties sampleInputs(PortOperator const& aOperator)
{
    PortProperties inputs;
    inputs.appendSignal({makeFixedPoint(true, 24, -12), aOperator, {2, 3}, true, false, {}});
    inputs.appendSignal({makeFixedPoint(false, 16, -10), aOperator, {4, 5}, false, true, {}});
    // The last signal has no type, no dimensions and two indeterminate flags, so users of the
    // samples also meet unset properties.
    inputs.appendSignal({{}, aOperator, {}, boost::indeterminate, boost::indeterminate, {}});
    return inputs;
}

PortProperties getSamplePortProperties_Sum() { return sampleInputs(FXP_SIGN_PLUS); }
PortProperties getSamplePortProperties_Mul() { return sampleInputs(MulDivOperator::MULTIPLY); }

std::shared_ptr<CommonAttributes_SetterBase> getBaseInterfaceAttributesImpl_Instance()
{
    return getBaseInterfaceAttributesImpl_Instance(getSamplePortProperties_Sum());
}

std::shared_ptr<CommonAttributes_SetterBase> getBaseInterfaceAttributesImpl_Instance(PortProperties const& aInputs)
{
    auto attributes = std::make_shared<CommonAttributes_SetterDefaultImpl>();
    attributes->setClient(std::make_shared<FxpClientInternalTest>());
    // The attributes get both a client and inputs before they are handed out, so callers receive
    // them ready for use.
    attributes->setInputPortProperties(aInputs);
    return attributes;
}

std::shared_ptr<Mock_GenericBlock> getMock_GenericBlock_Instance_plat64x()
{
    return getMock_GenericBlock_Instance_plat64x(getSamplePortProperties_Sum());
}

std::shared_ptr<Mock_GenericBlock> getMock_GenericBlock_Instance_plat64x(PortProperties const& aInputs)
{
    auto block = std::make_shared<Mock_GenericBlock>(
        std::make_shared<ErrorReportingClient>(), FixPtDataTypeOverride::Local,
        FixPtDataTypeOverrideAppliesTo::NumericTypes, FixedOpFloatingYields::FloatingPoint);
    block->setPortProperties(aInputs);
    return block;
}

std::shared_ptr<Mock_GenericBlock> getMock_GenericBlock_Instance_plat64x(std::vector<SignalType> const& aTypes)
{
    PortProperties inputs;
    // Only port 0 is given dimensions here; the other ports get nothing but a type, whose place in
    // aTypes is the port number.
    inputs.setDimensions(0, {1});
    for (std::size_t port = 0; port < aTypes.size(); ++port) inputs.setDataType(port, aTypes[port]);
    return getMock_GenericBlock_Instance_plat64x(inputs);
}
