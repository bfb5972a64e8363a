#pragma once

#include "ownNames.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/type_basic/dataType.h>

#include <utility>

/// Helpers that the type selections share: defaults for a missing client or hardware, and substitute types.

/// Calls `aRun`. If that throws a message, reports it to the client as an error and returns the diagnostic that the
/// client leaves; otherwise returns null.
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

/// Does the work of `VARNEX::slopeNormalize`, and returns the error that the client leaves, or null.
tssvDiagnosticImpl* normalizeOrReportSlope(VarnexClientInterface& aClient, fxpDataTypeProp& aType);

/// The block's client, or the null client where there is none.
VarnexClientInterface& clientOrNullClient(fxpInterfaceHolder const* aBlock);

/// The client's hardware, or the host's for a client without any.
fxpProdHardware const& hardwareOf(VarnexClientInterface const& aClient);

/// The longest word that a result may have: a microprocessor's largest integer, else the client's maximum.
unsigned int longestWordOf(VarnexClientInterface const& aClient);

/// The length of the target's smallest integer that holds a word, or a multiple of the largest one for a longer word.
int containerOf(fxpProdHardware const& aHardware, int aWordLength, HWContainerEnum aFrom = HW_CONTAINER_ANY);

/// Double, single, and any record of half mode; not a scaled double.
inline bool hasFloatingPointMode(fxpDataTypeProp const& aType)
{
    return isDoubleOrSingle(aType) || aType.mode == FXP_MODE_HALF;
}

/// A boolean counts as one unsigned bit; any other type stays.
inline fxpDataTypeProp withoutBoolean(fxpDataTypeProp const& aType)
{
    return isBoolean(aType) ? makeFixedPoint(false, 1) : aType;
}

/// The unsigned byte that stands in for a boolean where it takes part in arithmetic.
inline constexpr fxpDataTypeProp kUint8Type = makeFixedPoint(false, 8);

/// The type of the stored integers alone: no scaling, and a byte for a boolean.
fxpDataTypeProp toStoredIntegerType(fxpDataTypeProp aType);

/// Whether a floating format holds every value of a fixed-point or boolean type.
bool formatHolds(fxpDataTypeProp const& aFloatingType, fxpDataTypeProp const& aType);

bool isStrictSingleMathOn();

/// Whether the client computes in half precision. For a null client the process-wide switch decides.
bool clientSupportsStrictHalf(VarnexClientInterface const* aClient);
