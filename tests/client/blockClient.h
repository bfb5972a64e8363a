#pragma once

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/fxpBlockProperties.h>

#include <atomic>
#include <memory>
#include <string>

/// A type table in which a test sets the diagnostic levels for constants.
struct ConstantLevels final : TSTypeSys::DataTypeTable {
    int overflow = 0, precisionLoss = 0, underflow = 0;
    int getFixptConstOverflowDiagnostic() const override { return overflow; }
    int getFixptConstPrecisionLossDiagnostic() const override { return precisionLoss; }
    int getFixptConstUnderflowDiagnostic() const override { return underflow; }
};

/// A block's client as the environment derives it: errors stop the operation, warnings don't.
struct BlockClient final : fxpClientProp {
    BlockClient() = default;
    // Written by hand because atomics can't be copied. The settings are carried over, while the
    // four counters of a copy start at 0, so they show only what the copy itself was told.
    BlockClient(BlockClient const& aOther)
        : fxpClientProp(aOther), level(aOther.level), isInitialising(aOther.isInitialising), access(aOther.access)
    {
    }

    int level = 0; ///< the diagnostic level of wraps, saturations and divisions by zero
    bool isInitialising = false;
    _tsDataTypeAccess_tag access{nullptr};
    // Atomic, so that reports from several threads are counted without loss.
    std::atomic<int> warnings = 0, errors = 0, saturations = 0, strategies = 0;

    int getDiagnosticSetting_Overflow() const override { return level; }
    int getDiagnosticSetting_Saturation() const override { return level; }
    int getDiagnosticSetting_DivByZero() const override { return level; }
    bool getDoingParameterInit() const override { return isInitialising; }
    // The interface wants a mutable pointer from a const method, hence the cast. The pointer leads
    // into this object and is valid only as long as the client lives.
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return const_cast<_tsDataTypeAccess_tag*>(&access); }
    std::u16string getUStrIdentifier() const override { return u"model/gain"; }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    BlockClient* clone() const override { return new BlockClient(*this); }

    void handleSaturationToMin() override { ++saturations; }
    void handleSaturationToMax() override { ++saturations; }
    // A warning is discarded here. An error leaves aDiagnostic untouched, so the caller still
    // holds it and must deal with it.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
    {
        ++(aLevel == BDErrorValue::Error ? errors : warnings);
        if (aLevel != BDErrorValue::Error) tssvDiscardDiagnostic(aDiagnostic);
    }
    std::unique_ptr<FxpEventResolveStrategies> createResolveStrategies() override
    {
        // Counts how often strategies are requested; the base class still makes them.
        ++strategies;
        return fxpClientProp::createResolveStrategies();
    }
};
