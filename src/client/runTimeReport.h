#pragma once

#include "ownNames.h"

#include <ktvarnex/client/fxpClientProp.h>

/// The resolution of an event that makes no diagnostic.
inline constexpr FxpEventResolution kSilent = {BDErrorValue::None, true};

/// The members through which a client enables and disables one report.
struct ReportSwitch {
    bool (fxpClientProp::*isEnabled)() const;
    void (fxpClientProp::*disable)();
    fxpClientProp::Report report;
    void (fxpClientProp::*enable)() = nullptr; ///< null if the library never enables the report again
};

/// What differs between the reports of wraps, saturations and divisions by zero.
struct RunTimeReport {
    FxpEventCounter fxpLogStruct_tag::*counter;
    int (fxpClientProp::*setting)() const;
    ReportSwitch reportSwitch;
    bool isSilenceable;                       ///< whether `setWrapSaturationDisableStatus` suppresses it
    void (VarnexClientInterface::*handler)(); ///< null if the event is only counted
};

inline constexpr RunTimeReport kOverflowReport = {
    &fxpLogStruct_tag::overflows,
    &fxpClientProp::getDiagnosticSetting_Overflow,
    {&fxpClientProp::isReportFixptWrapOnOverflowDiagnosticEnabled,
     &fxpClientProp::disableReportFixptWrapOnOverflowDiagnostic, fxpClientProp::kWrap,
     &fxpClientProp::enableReportFixptWrapOnOverflowDiagnostic},
    true,
    nullptr,
};
inline constexpr RunTimeReport kSaturationReport = {
    &fxpLogStruct_tag::saturations,
    &fxpClientProp::getDiagnosticSetting_Saturation,
    {&fxpClientProp::isReportFixptSaturateOnOverflowDiagnosticEnabled,
     &fxpClientProp::disableReportFixptSaturateOnOverflowDiagnostic, fxpClientProp::kSaturate,
     &fxpClientProp::enableReportFixptSaturateOnOverflowDiagnostic},
    true,
    &VarnexClientInterface::handleSaturationToMin,
};
inline constexpr RunTimeReport kDivisionByZeroReport = {
    &fxpLogStruct_tag::divisionsByZero,
    &fxpClientProp::getDiagnosticSetting_DivByZero,
    {&fxpClientProp::isReportFixptDivideByZeroDiagnosticEnabled,
     &fxpClientProp::disableReportFixptDivideByZeroDiagnostic, fxpClientProp::kDivideByZero},
    false,
    nullptr,
};

/// Counts an event in the client's log, except while the block initialises its parameters.
inline void countEvent(fxpClientProp& aClient, RunTimeReport const& aReport)
{
    if (aClient.isLogOverflowSetupValid() && !aClient.getDoingParameterInit())
        ++(aClient.getFxpLogs()->*aReport.counter);
}
