/*
 * Gives tests a block context whose client answers from plain fields, so changing a field through
 * `fTestClient` changes the next answer. `TestBlock` creates the client and installs it on itself,
 * and `log` reaches the log through that client.
 */
#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>

#include <string>

/// A block's client whose answers a test sets.
struct TestClient : fxpClientProp {
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return fPending; }
    // The copy shares the pointer in `fPending` and doesn't duplicate the diagnostic.
    TestClient* clone() const override { return new TestClient(*this); }

    /// Discards warnings and leaves errors, which then stop the operation.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
    {
        if (aLevel != BDErrorValue::Error) tssvDiscardDiagnostic(aDiagnostic);
    }

    int getSystemSettingForDoMinMaxLog() const override { return fLogSetting; }
    bool isLogOverflowSetupValid() const override { return fIsSetupValid; }
    bool isaBlockReduced() const override { return fIsReduced; }
    int getSimMode() const override { return fSimMode; }
    int getSimType() const override { return fSimType; }
    int getDefaultDataTypeForLogging() const override { return fDefaultType; }
    std::u16string getUStrIdentifier() const override { return u"model/Gain"; }
    std::u16string getMdlRefBlkName() const override { return u"top/Model"; }
    std::u16string getInstrumentationUStrIdentifier() const override { return fInstrumentationPath; }
    std::u16string getElementNameIdentifier() const override { return u"element"; }
    std::u16string getInstrumentationIdentifier() const override { return fIdentifier; }
    void setInstrumentationIdentifier(std::u16string const& aIdentifier) override { fIdentifier = aIdentifier; }

    // Not owned: the test must keep the diagnostic alive while the client can return it.
    tssvDiagnosticImpl* fPending = nullptr;
    // The defaults describe a setup in which a log is saved, so a test can block the save by
    // changing a single field.
    int fLogSetting = 1;
    bool fIsSetupValid = true;
    bool fIsReduced = false;
    int fSimMode = 2;
    int fSimType = 1;
    int fDefaultType = 0;
    // Differs from `getUStrIdentifier` by the `:1`, so a test can tell which of the two was used.
    std::u16string fInstrumentationPath = u"model/Gain:1";
    std::u16string fIdentifier;
};

/// A block with such a client.
struct TestBlock : fxpBlockProperties {
    // The initializer of `fTestClient` has run before this body, so the client already exists.
    TestBlock() { setFxpClientProp(fTestClient); }
    fxpLogStruct_tag& log() { return *fTestClient->getFxpLogs(); }

    TestClient* const fTestClient = new TestClient; ///< the context owns it
};
