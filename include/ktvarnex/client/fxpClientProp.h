#pragma once

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/client/fxpLogStruct.h>
#include <ktvarnex/client/fxpProdHardware.h>

/// A client with hardware and a log.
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

/// The client behind a block. The environment derives its own from it and answers for the block; levels are those of
/// `BDErrorValue`. Each report can be switched off by itself, and is after its first message.
class KTVARNEX_API fxpClientProp : public fxpClientPropBase {
public:
    std::unique_ptr<FxpEventResolveStrategies> createResolveStrategies() override;
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override;
    FxpEventReportStrategies* getDiagnosticEventReportStrategies() override;
    fxpClientProp* clone() const override = 0;

    virtual tssvDiagnosticImpl* getPendingErrorDiagnostic() const = 0;
    virtual int getSystemSettingForDoMinMaxLog() const { return 0; }
    virtual int getDiagnosticSetting_Overflow() const { return 0; }
    virtual int getDiagnosticSetting_Saturation() const { return 0; }
    virtual int getDiagnosticSetting_DivByZero() const { return 0; }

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
    /// Lets the three run-time reports speak again; those about constants stay as they are.
    virtual void resetDiagnostics() { enable(kWrap | kSaturate | kDivideByZero); }

    virtual bool isLogOverflowSetupValid() const { return true; }
    virtual int getMinMaxOverflowArchiveMode() const { return 0; }
    virtual bool isaBlockReduced() const { return false; }
    virtual int getDefaultDataTypeForLogging() const { return 0; }
    virtual int getSimMode() const { return 0; }
    virtual int getSimType() const { return 0; }
    virtual bool getDoingParameterInit() const { return false; }
    virtual void* getSimStruct() const { return nullptr; }
    virtual _tsDataTypeAccess_tag* getDataTypeAccess() const { return nullptr; }
    virtual std::u16string getInstrumentationUStrIdentifier() const { return {}; }
    virtual std::u16string getElementNameIdentifier() const { return {}; }
    virtual void setInstrumentationIdentifier(std::u16string const&) {}
    virtual std::u16string getMdlRefBlkName() const { return {}; }

    void enableDiagnosticReporting() { fDisabled = 0; }
    void disableDiagnosticReporting() { fDisabled = 0xFF; }

    /// The reports that can be switched off.
    enum Report : std::uint8_t {
        kWrap = 1,
        kSaturate = 2,
        kDivideByZero = 4,
        kConstUnderflow = 8,
        kConstOverflow = 16,
        kConstPrecisionLoss = 32,
    };
    /// Of several threads that are about to send a report, only the one that holds its claim does. A claim lasts for
    /// one message and has no effect on whether the report is enabled.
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

/// Throws "this client met an error", with the diagnostic, which may be null, as its cause.
[[noreturn]] KTVARNEX_API void fxpClientUtilErrorWrapThrow(VarnexClientInterface* aClient,
                                                           tssvDiagnosticImpl*& aDiagnostic);
