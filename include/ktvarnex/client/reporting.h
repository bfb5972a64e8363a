#pragma once

#include <ktvarnex/client/events.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>

#include <cstdint>

/// How an operation on a block reports wraps, saturations and divisions by zero to its client. With a null context, or
/// one without a client, these functions do nothing and return null or false.

/// These three count the event in the client's log. The first event of a kind also becomes a message, at the level that
/// the client asks for. `resetDiagnostics` allows one more message, unless the switch "FxpSharedDiagnosticReport" is
/// on. If a diagnostic is returned, the caller owns it and must stop.
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportOverflow(fxpBlockProperties* aBlock);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportSaturation(fxpBlockProperties* aBlock);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportDivisionByZero(fxpBlockProperties* aBlock);
/// These two hand a message to the client's `handleDiagnostic` and return what it did not consume.
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportDiagnosticWarning(fxpBlockProperties* aBlock,
                                                               resource_core::BaseMsgID const& aMessage);
KTVARNEX_API tssvDiagnosticImpl* FixPt_ReportDiagnosticError(fxpBlockProperties* aBlock,
                                                             resource_core::BaseMsgID const& aMessage);

/// These three count an event without reporting it. Nothing is counted while the block initialises its parameters.
KTVARNEX_API void FixPt_CountOverflow(fxpBlockProperties* aBlock);
KTVARNEX_API void FixPt_CountSaturation(fxpBlockProperties* aBlock);
KTVARNEX_API void FixPt_CountDivisionByZero(fxpBlockProperties* aBlock);

/// Returns the client's `isLogOverflowSetupValid()`.
KTVARNEX_API bool FixPt_LogOverflowSetupValid(fxpBlockProperties* aBlock);
/// Whether the client has counted a wrap or a saturation.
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

/// Suppresses the client's wrap and saturation events until the end of the scope; see `setWrapSaturationDisableStatus`.
/// No other thread may use the client meanwhile. Guards may be nested, and the client may be null.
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
