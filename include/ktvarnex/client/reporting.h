#pragma once

#include <ktvarnex/client/events.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>

#include <cstdint>

/// How the arithmetic tells its client what happened. Every report counts; which one becomes a message, and on which
/// road, depends on the client and on the switch "FxpSharedDiagnosticReport".

/// A diagnostic that comes back stops the operation, which returns it. Without a client nothing happens.
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportOverflow(fxpBlockProperties* aBlock);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportSaturation(fxpBlockProperties* aBlock);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportDivisionByZero(fxpBlockProperties* aBlock);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportDiagnosticWarning(fxpBlockProperties* aBlock,
                                                               resource_core::BaseMsgID const& aMessage);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportDiagnosticError(fxpBlockProperties* aBlock,
                                                             resource_core::BaseMsgID const& aMessage);

KTVARNEX_API void FixPt_CountOverflow(fxpBlockProperties* aBlock);
KTVARNEX_API void FixPt_CountSaturation(fxpBlockProperties* aBlock);
KTVARNEX_API void FixPt_CountDivisionByZero(fxpBlockProperties* aBlock);

KTVARNEX_API bool FixPt_LogOverflowSetupValid(fxpBlockProperties* aBlock);
KTVARNEX_API bool FixPt_OverflowsOrSaturationsPosCount(fxpBlockProperties* aBlock);

namespace ktvarnex {

/// How a converted value differs from its original.
enum FxpConversionLoss : std::int32_t {
    FXP_LOSS_NONE = 0,
    FXP_LOSS_PRECISION = 1,
    FXP_LOSS_OVERFLOW = 2,
    FXP_LOSS_UNDERFLOW = 3,
};

} // namespace ktvarnex

/// Until the end of the scope the client hears of no wrap and no saturation. For that time it belongs to one thread.
class KTVARNEX_API TemporarySilenceReportSatOverflow {
public:
    explicit TemporarySilenceReportSatOverflow(VarnexClientInterface* aClient)
        : fClient(aClient), fFormer(aClient != nullptr && aClient->getWrapSaturationDisableStatus())
    {
        if (fClient != nullptr) fClient->setWrapSaturationDisableStatus(true);
    }
    ~TemporarySilenceReportSatOverflow()
    {
        if (fClient != nullptr) fClient->setWrapSaturationDisableStatus(fFormer);
    }
    TemporarySilenceReportSatOverflow(TemporarySilenceReportSatOverflow const&) = delete;
    TemporarySilenceReportSatOverflow& operator=(TemporarySilenceReportSatOverflow const&) = delete;

private:
    VarnexClientInterface* const fClient;
    const bool fFormer;
};
