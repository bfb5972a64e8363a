#pragma once

#include "client/clientQueries.h"

#include <ktvarnex/type_basic/modes.h>

namespace lookup {

/// Turns the client's message about wraps, or about saturations, off for a scope in which they are expected. The log
/// still counts them.
class SilencedReport {
public:
    SilencedReport(fxpBlockProperties* aBlock, fxpModeOverflow aOverflow) : fIsWrap(aOverflow == FXP_OVERFLOW_WRAP)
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
    const bool fIsWrap;
    fxpClientProp* fClient = nullptr; ///< null when the message was off already
};

} // namespace lookup
