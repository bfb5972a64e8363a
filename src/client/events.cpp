/*
 * Turns numeric events into diagnostics: the event kind picks a message ID, and net-scaling events
 * add their numbers as text.
 */
#include <ktvarnex/client/events.h>

#include "client/raiseEvent.h"
#include "ownNames.h"

#include <ktplatform/text.h>

// The kind indexes the table without a check, so the order of the IDs must follow the enum's
// values, 0 to 6. Both saturation kinds share one ID.
char const* ktvarnex::messageIdOf(FxpEventKind aKind)
{
    static constexpr char const* kIds[] = {"Overflowoccurred",
                                           "Saturationoccurred",
                                           "Saturationoccurred",
                                           "fxpDivisionByZero",
                                           "fxpNetScalingDiagnosticUnderflow",
                                           "fxpNetScalingDiagnosticOverflow",
                                           "fxpNetScalingDiagnosticPrecisionLoss"};
    return kIds[aKind];
}

tssvDiagnosticImpl* FxpNetScalingDiagnosticBase::getDiagnostic() const
{
    const std::string quantity = fWhat == FXP_NET_BIAS ? "NetBias" : "NetSlope";
    // The last number is ideal minus quantized: 0.5 stored as 0.75 gives -0.25.
    return tssvCreateDiagnostic({kUtilComponent, messageIdOf(getEventIdentifier()), quantity, tssv_dtoa(fIdeal, false),
                                 tssv_dtoa(fQuantized, false), tssv_dtoa(fIdeal - fQuantized, false),
                                 originTextOf(*fClient)},
                                "");
}

// Uses an ID of its own instead of the one that messageIdOf has for the event kind.
tssvDiagnosticImpl* FxpNetScalingDiagnosticUnderflowNoQuantError::getDiagnostic() const
{
    return tssvCreateDiagnostic(
        {kUtilComponent, "fxpNetScalingDiagnosticUnderflowNoQuantError", getSourceInfo(), fNetSlope}, "");
}
