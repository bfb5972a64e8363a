#pragma once

#include "ownNames.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/type_basic/dataType.h>

#include <utility>

/// Steps that the choices of types share: whom to ask, and which types stand in for others.

/// Runs what may throw; a message that comes out is reported to the client as an error, and what the client leaves of
/// it is returned.
template <class Run> tssvDiagnosticImpl* reportExceptions(VarnexClientInterface& aClient, Run&& aRun)
{
    tssvDiagnosticImpl* diagnostic = nullptr;
    try {
        std::forward<Run>(aRun)();
    } catch (foundation::core::except::IException const& exception) {
        diagnostic = tssvCreateDiagnosticFromIException(exception, true);
    }
    return VARNEX::ReportDiagnosticError(&aClient, diagnostic);
}

/// The block's client, or the null client where there is none.
VarnexClientInterface& clientOrNull(fxpInterfaceHolder const* aBlock);

/// The client's hardware, or the host's for a client without any.
fxpProdHardware const& hardwareOf(VarnexClientInterface const& aClient);

/// The longest word that a result may have: a microprocessor's largest integer, else the client's maximum.
unsigned int longestWordOf(VarnexClientInterface const& aClient);

/// The length of the target's integer, or row of integers, that holds a word.
int containerOf(fxpProdHardware const& aHardware, int aWordLength, HWContainerEnum aFrom = HW_CONTAINER_ANY);

/// A boolean counts as one unsigned bit; any other type stays.
inline fxpDataTypeProp withoutBoolean(fxpDataTypeProp const& aType)
{
    return isBoolean(aType) ? makeFixedPoint(false, 1) : aType;
}

/// The unsigned byte that stands in for a boolean where it takes part in arithmetic.
inline constexpr fxpDataTypeProp kUint8Type = makeFixedPoint(false, 8);

/// The type of the stored integers alone: no scaling, and a byte for a boolean.
fxpDataTypeProp toStoredIntegerType(fxpDataTypeProp aType);

bool isStrictSingleMathOn();

/// The client's answer, or the process-wide one without a client.
bool clientSupportsStrictHalf(VarnexClientInterface const* aClient);
