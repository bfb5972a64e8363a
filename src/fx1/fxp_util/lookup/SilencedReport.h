#pragma once

#include "client/clientQueries.h"

#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

namespace lookup {

/// Turns the client's message about wraps, or about saturations, off for a scope in which they are expected. The log
/// still counts them.
class SilencedReport {
public:
    SilencedReport(fxpBlockProperties* aBlock, fxpModeOverflow aOverflow)
        : fIsWrap(aOverflow == FXP_OVERFLOW_WRAP), fClaim(claimIfShared(clientOf(aBlock), fIsWrap))
    {
        fxpClientProp* const client = clientOf(aBlock);
        if (client == nullptr || !(fIsWrap ? client->isReportFixptWrapOnOverflowDiagnosticEnabled()
                                           : client->isReportFixptSaturateOnOverflowDiagnosticEnabled()))
            return;
        fIsWrap ? client->disableReportFixptWrapOnOverflowDiagnostic()
                : client->disableReportFixptSaturateOnOverflowDiagnostic();
        fClient = client;
    }
    ~SilencedReport()
    {
        if (fClient == nullptr) return;
        try {
            fIsWrap ? fClient->enableReportFixptWrapOnOverflowDiagnostic()
                    : fClient->enableReportFixptSaturateOnOverflowDiagnostic();
        } catch (...) { // another exception may be passing through
        }
    }
    SilencedReport(SilencedReport const&) = delete;
    SilencedReport& operator=(SilencedReport const&) = delete;

private:
    using Claim = std::optional<fxpClientProp::ReportClaim>;

    /// Shared reporting ignores whether a report is enabled, but sends none while its claim is held.
    static Claim claimIfShared(fxpClientProp* aClient, bool aIsWrap)
    {
        if (aClient == nullptr || TSFEAT_FxpSharedDiagnosticReport->value() == 0) return {};
        return Claim(std::in_place, *aClient, aIsWrap ? fxpClientProp::kWrap : fxpClientProp::kSaturate);
    }

    const bool fIsWrap;
    const Claim fClaim;
    fxpClientProp* fClient = nullptr; ///< null when the message was off already
};

} // namespace lookup
