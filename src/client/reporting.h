#pragma once

#include "client/events.h"
#include "client/fxpBlockProperties.h"
#include "export.h"
#include "mpr/arithmetic.h"

#include <cmath>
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

/// The same for code without a block: a diagnostic that comes back is thrown. Store the value first.
void raiseEvent(VarnexClientInterface& aClient, mpr::Event aEvent);

/// How a converted value differs from its original.
enum FxpConversionLoss : std::int32_t {
    FXP_LOSS_NONE = 0,
    FXP_LOSS_PRECISION = 1,
    FXP_LOSS_OVERFLOW = 2,
    FXP_LOSS_UNDERFLOW = 3,
};

/// Reports a constant of a cast that isn't the ideal one, as loudly as the environment's type table wants.
tssvDiagnosticImpl* reportNetScaling(fxpBlockProperties* aBlock, FxpConversionLoss aLoss, double aQuantized,
                                     double aIdeal, FxpDiagnosticType aWhat);

/// Whether a fraction misses the ideal slope by more than doubles round.
inline FxpConversionLoss lossOfRatio(double aRatio, double aIdeal)
{
    return std::fabs(1.0 - aRatio / aIdeal) > 0x1p-52 ? FXP_LOSS_PRECISION : FXP_LOSS_NONE;
}
/// Reports a net slope that is applied as a fraction, when that misses the ideal slope.
tssvDiagnosticImpl* reportNetScalingRatioDiagnostic(fxpBlockProperties* aBlock, fxpDataTypeProp const* aNumeratorType,
                                                    fxpScalarOversized const* aNumerator,
                                                    fxpDataTypeProp const* aDenominatorType,
                                                    fxpScalarOversized const* aDenominator, double aIdealRatio);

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
