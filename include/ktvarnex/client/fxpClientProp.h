#pragma once

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpLogStruct.h>
#include <ktvarnex/client/fxpProdHardware.h>

/// The client of a block: in addition to `VarnexClientInterface`, it has a log of values and events, and a diagnostic
/// level for wraps, for saturations and for divisions by zero.

/// A client that holds its hardware, by default an ASIC, and a log. Its event handlers do nothing.
class KTVARNEX_API fxpClientPropBase : public VarnexClientInterface {
public:
    void handleOverflowWrap() override {}
    void handleSaturationToMin() override {}
    void handleSaturationToMax() override {}
    void handleDivisionByZero() override {}
    fxpProdHardware const* getProductionHardware() const override { return &fHardware; }

    virtual void handleUnderflow() {}
    virtual void setProductionHardware(fxpProdHardware const& aHardware) { fHardware = aHardware; }
    virtual fxpLogStruct_tag* getFxpLogs() { return &fLog; }
    virtual void setFxpLogs(fxpLogStruct_tag const& aLog) { fLog = aLog; }

private:
    fxpProdHardware fHardware;
    fxpLogStruct_tag fLog;
};

/// To derive a client, implement `clone` and `getPendingErrorDiagnostic`. To receive messages, also override the
/// `getDiagnosticSetting_…` functions and `handleDiagnostic`.
///
/// Operations on a block count their events in the log. Of the event handlers they call only `handleSaturationToMin`,
/// for a saturation at either end. A `VARNEX::Number` calls all four handlers instead, and neither counts its events in
/// the log nor sends messages about them. With the switch "FxpSharedDiagnosticReport" on, it counts them and sends
/// messages, but calls only the two handlers for saturations.
class KTVARNEX_API fxpClientProp : public fxpClientPropBase {
public:
    std::unique_ptr<FxpEventResolveStrategies> createResolveStrategies() override;
    /// Discards every diagnostic, errors included, so that no operation stops.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override;
    /// Returns the strategy that reports each kind of event once.
    FxpEventReportStrategies* getDiagnosticEventReportStrategies() override;
    fxpClientProp* clone() const override = 0;

    /// If this returns a diagnostic, `fxpInstrumentLogSaveNamed` returns it instead of saving the log.
    virtual tssvDiagnosticImpl* getPendingErrorDiagnostic() const = 0;
    /// Read by `fxpLogStruct_Init`: 1 logs values, 2 keeps event counts only, anything else turns the log off.
    virtual int getSystemSettingForDoMinMaxLog() const { return 0; }
    /// These three return a `BDErrorValue`: 0 no message, 1 warning, 2 error.
    virtual int getDiagnosticSetting_Overflow() const { return 0; }
    virtual int getDiagnosticSetting_Saturation() const { return 0; }
    virtual int getDiagnosticSetting_DivByZero() const { return 0; }

    /// With the switch "FxpSharedDiagnosticReport" off, a report is sent only while it is enabled, and the library
    /// disables it after its first message. With the switch on, the functions of this group have no effect on reports.
    /// "Const" reports are about the net slope or net bias of a cast.
    virtual bool isReportFixptConstUnderflowDiagnosticEnabled() const { return isEnabled(kConstUnderflow); }
    virtual bool isReportFixptConstOverflowDiagnosticEnabled() const { return isEnabled(kConstOverflow); }
    virtual bool isReportFixptConstPrecisionLossDiagnosticEnabled() const { return isEnabled(kConstPrecisionLoss); }
    virtual bool isReportFixptWrapOnOverflowDiagnosticEnabled() const
    {
        return getDiagnosticSetting_Overflow() != 0 && isEnabled(kWrap);
    }
    virtual bool isReportFixptSaturateOnOverflowDiagnosticEnabled() const
    {
        return getDiagnosticSetting_Saturation() != 0 && isEnabled(kSaturate);
    }
    virtual bool isReportFixptDivideByZeroDiagnosticEnabled() const
    {
        return getDiagnosticSetting_DivByZero() != 0 && isEnabled(kDivideByZero);
    }
    virtual void disableReportFixptConstUnderflowDiagnostic() { disable(kConstUnderflow); }
    virtual void disableReportFixptConstOverflowDiagnostic() { disable(kConstOverflow); }
    virtual void disableReportFixptConstPrecisionLossDiagnostic() { disable(kConstPrecisionLoss); }
    virtual void disableReportFixptWrapOnOverflowDiagnostic() { disable(kWrap); }
    virtual void disableReportFixptSaturateOnOverflowDiagnostic() { disable(kSaturate); }
    virtual void disableReportFixptDivideByZeroDiagnostic() { disable(kDivideByZero); }
    virtual void enableReportFixptWrapOnOverflowDiagnostic() { enable(kWrap); }
    virtual void enableReportFixptSaturateOnOverflowDiagnostic() { enable(kSaturate); }
    /// Enables the reports of wraps, saturations and divisions by zero again. Those about constants stay as they are.
    virtual void resetDiagnostics() { enable(kWrap | kSaturate | kDivideByZero); }

    /// If false, events are not counted and the log is not saved.
    virtual bool isLogOverflowSetupValid() const { return true; }
    virtual int getMinMaxOverflowArchiveMode() const { return 0; }
    /// The log of a block that was optimised away is not saved.
    virtual bool isaBlockReduced() const { return false; }
    /// Returns the id of the type that the saved log names, unless `fxpLogStruct_SetLogDataType` has set another.
    virtual int getDefaultDataTypeForLogging() const { return 0; }
    /// The log is saved only in simulation mode 2, or in any mode if the switch "DataManagerInstrumentationAccel" is
    /// on.
    virtual int getSimMode() const { return 0; }
    /// The log is saved only for the simulation types 1 and 2.
    virtual int getSimType() const { return 0; }
    /// While this is true, events are not counted, and only those at error level are reported.
    virtual bool getDoingParameterInit() const { return false; }
    virtual void* getSimStruct() const { return nullptr; }
    /// Gives access to the environment's type table, which resolves type ids and holds the diagnostic levels for
    /// constants. If it is null, only the built-in types are known and constants are not reported.
    virtual _tsDataTypeAccess_tag* getDataTypeAccess() const { return nullptr; }
    virtual std::u16string getInstrumentationUStrIdentifier() const { return {}; }
    virtual std::u16string getElementNameIdentifier() const { return {}; }
    virtual void setInstrumentationIdentifier(std::u16string const&) {}
    virtual std::u16string getMdlRefBlkName() const { return {}; }

    /// These two enable or disable all six reports.
    void enableDiagnosticReporting() { fDisabled = 0; }
    void disableDiagnosticReporting() { fDisabled = 0xFF; }

    /// The bits that stand for the six reports. This and `ReportClaim` are for the library's own use.
    enum Report : std::uint8_t {
        kWrap = 1,
        kSaturate = 2,
        kDivideByZero = 4,
        kConstUnderflow = 8,
        kConstOverflow = 16,
        kConstPrecisionLoss = 32,
    };
    /// Ensures that only one of several threads sends a report: the one for which `isHeld()` is true. The claim ends
    /// with its scope and does not enable or disable the report.
    class ReportClaim {
    public:
        ReportClaim(fxpClientProp& aClient, Report aReport)
            : fClient(aClient), fHeld(aReport & ~aClient.fClaimed.fetch_or(aReport))
        {
        }
        ~ReportClaim() { fClient.fClaimed.fetch_and(std::uint8_t(~fHeld)); }
        ReportClaim(ReportClaim const&) = delete;
        ReportClaim& operator=(ReportClaim const&) = delete;

        bool isHeld() const { return fHeld != 0; }

    private:
        fxpClientProp& fClient;
        const int fHeld; ///< the report's bit, or 0 when another thread has it
    };

protected:
    fxpClientProp() = default;
    fxpClientProp(fxpClientProp const& aOther) : fxpClientPropBase(aOther), fDisabled(aOther.fDisabled.load()) {}

private:
    bool isEnabled(int aReport) const { return (fDisabled.load(std::memory_order_relaxed) & aReport) == 0; }
    void disable(Report aReport) { fDisabled.fetch_or(aReport); }
    void enable(int aReports) { fDisabled.fetch_and(std::uint8_t(~aReports)); }

    std::atomic<std::uint8_t> fDisabled = 0;
    std::atomic<std::uint8_t> fClaimed = 0;
};

/// Throws the message "fxpClient_ErrorEncountered", which names the class of the client, as an `IException`. A
/// diagnostic that is not null becomes its cause: the exception takes ownership, and the pointer is set to null.
[[noreturn]] KTVARNEX_API void fxpClientUtilErrorWrapThrow(VarnexClientInterface* aClient,
                                                           tssvDiagnosticImpl*& aDiagnostic);
