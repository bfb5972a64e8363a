#pragma once

#include "ownNames.h"

#include <ktvarnex/client/fxpClientProp.h>

/// The event makes no message.
inline constexpr FxpEventResolution kSilent = {BDErrorValue::None, true};

/// How a client switches one of its reports off.
struct ReportSwitch {
    bool (fxpClientProp::*isEnabled)() const;
    void (fxpClientProp::*disable)();
    fxpClientProp::Report report;
};

/// Where the three reports about a block's values differ: wraps, saturations and divisions by zero.
struct RunTimeReport {
    FxpEventCounter fxpLogStruct_tag::*counter;
    int (fxpClientProp::*setting)() const;
    ReportSwitch reportSwitch;
    bool isSilenceable;
    void (VarnexClientInterface::*handler)(); ///< null: nobody but the counter hears of it
};

inline constexpr RunTimeReport kOverflowReport = {
    &fxpLogStruct_tag::overflows,
    &fxpClientProp::getDiagnosticSetting_Overflow,
    {&fxpClientProp::isReportFixptWrapOnOverflowDiagnosticEnabled,
     &fxpClientProp::disableReportFixptWrapOnOverflowDiagnostic, fxpClientProp::kWrap},
    true,
    nullptr,
};
inline constexpr RunTimeReport kSaturationReport = {
    &fxpLogStruct_tag::saturations,
    &fxpClientProp::getDiagnosticSetting_Saturation,
    {&fxpClientProp::isReportFixptSaturateOnOverflowDiagnosticEnabled,
     &fxpClientProp::disableReportFixptSaturateOnOverflowDiagnostic, fxpClientProp::kSaturate},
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

/// Nothing counts while the block initialises its parameters.
inline void countEvent(fxpClientProp& aClient, RunTimeReport const& aReport)
{
    if (aClient.isLogOverflowSetupValid() && !aClient.getDoingParameterInit())
        ++(aClient.getFxpLogs()->*aReport.counter);
}
