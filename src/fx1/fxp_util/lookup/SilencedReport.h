#pragma once

#include "client/clientQueries.h"
#include "client/runTimeReport.h"

#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

namespace lookup {

/// Turns the client's message about wraps, or about saturations, off for a scope in which they are expected. The log
/// still counts them.
class SilencedReport {
public:
    SilencedReport(fxpBlockProperties* aBlock, fxpModeOverflow aOverflow)
        : fSwitch((aOverflow == FXP_OVERFLOW_WRAP ? kOverflowReport : kSaturationReport).reportSwitch),
          fClaim(claimIfShared(clientOf(aBlock), fSwitch.report))
    {
        fxpClientProp* const client = clientOf(aBlock);
        if (client == nullptr || !(client->*fSwitch.isEnabled)()) return;
        (client->*fSwitch.disable)();
        fClient = client;
    }
    ~SilencedReport()
    {
        if (fClient == nullptr) return;
        try {
            (fClient->*fSwitch.enable)();
        } catch (...) { // another exception may be passing through
        }
    }
    SilencedReport(SilencedReport const&) = delete;
    SilencedReport& operator=(SilencedReport const&) = delete;

private:
    using Claim = std::optional<fxpClientProp::ReportClaim>;

    /// Shared reporting ignores whether a report is enabled, but sends none while its claim is held.
    static Claim claimIfShared(fxpClientProp* aClient, fxpClientProp::Report aReport)
    {
        if (aClient == nullptr || TSFEAT_FxpSharedDiagnosticReport->value() == 0) return {};
        return Claim(std::in_place, *aClient, aReport);
    }

    ReportSwitch const& fSwitch;
    const Claim fClaim;
    fxpClientProp* fClient = nullptr; ///< null when the message was off already
};

} // namespace lookup
