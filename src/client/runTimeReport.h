#pragma once

#include "client/FxpEvent.h"
#include "client/fxpClientProp.h"

/// Where the three reports about a block's values differ: wraps, saturations and divisions by zero.
struct RunTimeReport {
    FxpEventKind kind;
    FxpEventCounter fxpLogStruct_tag::*counter;
    int (fxpClientProp::*setting)() const;
    bool (fxpClientProp::*isEnabled)() const;
    void (fxpClientProp::*disable)();
    fxpClientProp::Report report;
    bool isSilenceable;
    void (VarnexClientInterface::*handler)(); ///< null: nobody but the counter hears of it
};

inline constexpr RunTimeReport kOverflowReport = {
    FXP_EVENT_WRAP,
    &fxpLogStruct_tag::overflows,
    &fxpClientProp::getDiagnosticSetting_Overflow,
    &fxpClientProp::isReportFixptWrapOnOverflowDiagnosticEnabled,
    &fxpClientProp::disableReportFixptWrapOnOverflowDiagnostic,
    fxpClientProp::kWrap,
    true,
    nullptr,
};
inline constexpr RunTimeReport kSaturationReport = {
    FXP_EVENT_SATURATE_TO_MIN,
    &fxpLogStruct_tag::saturations,
    &fxpClientProp::getDiagnosticSetting_Saturation,
    &fxpClientProp::isReportFixptSaturateOnOverflowDiagnosticEnabled,
    &fxpClientProp::disableReportFixptSaturateOnOverflowDiagnostic,
    fxpClientProp::kSaturate,
    true,
    &VarnexClientInterface::handleSaturationToMin,
};
inline constexpr RunTimeReport kDivisionByZeroReport = {
    FXP_EVENT_DIVISION_BY_ZERO,
    &fxpLogStruct_tag::divisionsByZero,
    &fxpClientProp::getDiagnosticSetting_DivByZero,
    &fxpClientProp::isReportFixptDivideByZeroDiagnosticEnabled,
    &fxpClientProp::disableReportFixptDivideByZeroDiagnostic,
    fxpClientProp::kDivideByZero,
    false,
    nullptr,
};

/// Nothing counts while the block initialises its parameters.
inline void countEvent(fxpClientProp& aClient, RunTimeReport const& aReport)
{
    if (aClient.isLogOverflowSetupValid() && !aClient.getDoingParameterInit())
        ++(aClient.getFxpLogs()->*aReport.counter);
}
