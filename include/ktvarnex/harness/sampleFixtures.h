#pragma once

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/export.h>
#include <ktvarnex/harness/FxpClientInternalTest.h>
#include <ktvarnex/harness/mockBlocks.h>

#include <memory>
#include <string>
#include <vector>

/// Ready-made inputs, attributes and blocks for tests of the data-type rules. Every call makes new objects. Their
/// target has integers of 8, 16, 32 and 64 bits, the override is `Local`, and mixed operations yield floating point.

/// A test client that names itself as the source of events. Like its base, it hands every diagnostic to the
/// environment. Its clone is a plain `FxpClientInternalTest`.
class KTVARNEX_API ErrorReportingClient : public FxpClientInternalTest {
public:
    using FxpClientInternalTest::FxpClientInternalTest;
    std::u16string getUStrIdentifier() const override { return u"ErrorReportingClient"; }
};

/// Three inputs that are all added, or all multiplied:
///     sfix24_En12, 2 by 3, complex, of fixed size
///     ufix16_En10, 4 by 5, real, of variable size
///     one without a type or dimensions, whose complexity and variable size are indeterminate
KTVARNEX_API DatatypeRules::PortProperties getSamplePortProperties_Sum();
KTVARNEX_API DatatypeRules::PortProperties getSamplePortProperties_Mul();

/// Attributes with an `FxpClientInternalTest`, and with the sample inputs of a sum unless others are given.
KTVARNEX_API std::shared_ptr<DatatypeRules::CommonAttributes_SetterBase> getBaseInterfaceAttributesImpl_Instance();
KTVARNEX_API std::shared_ptr<DatatypeRules::CommonAttributes_SetterBase>
getBaseInterfaceAttributesImpl_Instance(DatatypeRules::PortProperties const& aInputs);

/// A block with an `ErrorReportingClient`, and with the sample inputs of a sum unless others are given.
KTVARNEX_API std::shared_ptr<DatatypeRules::Mock_GenericBlock> getMock_GenericBlock_Instance_plat64x();
KTVARNEX_API std::shared_ptr<DatatypeRules::Mock_GenericBlock>
getMock_GenericBlock_Instance_plat64x(DatatypeRules::PortProperties const& aInputs);
/// One input for each type, and at least one. The first is a scalar; nothing else is known of them.
KTVARNEX_API std::shared_ptr<DatatypeRules::Mock_GenericBlock>
getMock_GenericBlock_Instance_plat64x(std::vector<DatatypeRules::SignalType> const& aTypes);
