#pragma once

#include "client/testClient.h"

#include <ktvarnex/type_basic/modes.h>

#include <array>
#include <memory>

/// Clients, blocks and constants that the tests of scalar and array operations share.

using Diagnostic = std::unique_ptr<tssvDiagnosticImpl>;

constexpr fxpOperationChoices kNearest = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

/// The numbers of wraps, saturations and divisions by zero.
using EventCounts = std::array<std::uint32_t, 3>;

/// Returns the events that were reported to the block since the last call.
inline EventCounts takeEventCounts(fxpBlockProperties const& aBlock)
{
    fxpLogStruct_tag& log = *aBlock.getFxpClientProp()->getFxpLogs();
    const EventCounts counts = {log.overflows, log.saturations, log.divisionsByZero};
    log.restart();
    return counts;
}

/// Discards all diagnostics, so that an operation continues after a failed check.
struct LenientClient final : TestClient {
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        tssvDiscardDiagnostic(aDiagnostic);
    }
};

struct LenientBlock : fxpBlockProperties {
    LenientBlock() { setFxpClientProp(new LenientClient); }
};

/// Stops an operation at its `aSaturation`-th saturation, by holding an error or by returning a diagnostic.
struct StoppingClient final : TestClient {
    explicit StoppingClient(bool aHolds, int aSaturation = 1) : fHolds(aHolds), fLeft(aSaturation) {}
    int getDiagnosticSetting_Saturation() const override { return fHolds || fLeft > 0 ? 0 : 2; }
    void handleSaturationToMin() override ///< is called for both ends of the range
    {
        if (--fLeft == 0 && fHolds) setHoldErrorFlag();
    }
    const bool fHolds;
    int fLeft;
};
