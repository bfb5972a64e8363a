/*
 * Hands what a block has logged to one of two receivers and then clears what was handed over, so
 * that the next save starts afresh. Counts go to the data manager if the log belongs to it and has
 * no range of its own; otherwise a struct of named fields goes to the host. Several checks come
 * first, and a save that they stop leaves the logged values in place. A second entry point fills
 * the same kind of struct from its arguments alone, without a block or a log.
 */
#include <ktvarnex/client/saveLog.h>

#include "client/clientQueries.h"
#include "client/hostRecord.h"
#include "ownNames.h"
#include "util/diagnosticResults.h"

#include <ktplatform/hostCall.h>
#include <ktplatform/typeTable.h>
#include <ktplatform/unicode.h>
#include <ktvarnex/client/BlockClientProperties.h>
#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/client/typeLookup.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

using IRInstrumentation::DataManager;

namespace {

bool isEmpty(char const* aText) { return aText == nullptr || *aText == '\0'; }
// A std::string can't be made from a null pointer, so null becomes empty text.
std::string textOf(char const* aText) { return aText == nullptr ? "" : aText; }

/// Calls the host function, even with an incomplete struct, and discards its errors. Returns whether the struct was
/// complete.
bool handToHost(HostRecord& aRecord)
{
    bool isComplete = false;
    const cxArrayPtr record = aRecord.build(isComplete);
    // False therefore also means that there was no struct at all, in which case the host isn't
    // called.
    if (record == nullptr) return false;
    // A plain pointer for the argument list; record keeps the ownership and must stay alive during
    // the call.
    cxArray_tag* input = record.get();
    discard(tssvFEVAL_NoThrow("TessarilFixedPoint.ApplicationData.addDataFromSrc", 0, nullptr, 1, &input));
    return isComplete;
}

/// Returns the histogram as three columns: the exponents, the counts of positive values, and the other counts.
std::vector<std::int32_t> columnsOf(std::vector<FxpHistogramBin> const& aHistogram)
{
    // The columns lie one after the other. Two bins with exponent, positive and other of 3, 5, 1
    // and 4, 2, 0 become 3, 4, 5, 2, 1, 0.
    std::vector<std::int32_t> columns;
    for (FxpHistogramBin const& bin : aHistogram) columns.push_back(bin.exponent);
    for (FxpHistogramBin const& bin : aHistogram) columns.push_back(std::int32_t(bin.positive));
    for (FxpHistogramBin const& bin : aHistogram) columns.push_back(std::int32_t(bin.other));
    return columns;
}

std::string loggingTypeName(fxpBlockProperties* aBlock, fxpClientProp const& aClient, fxpLogStruct_tag const& aLog)
{
    // The type noted in the log wins over the client's default. A negative id stands for no type
    // and gives an empty name, as does an id whose lookup finds nothing.
    const int id = aLog.hasLoggingType != 0 ? aLog.loggingTypeId : aClient.getDefaultDataTypeForLogging();
    fxpDataTypeProp const* const type = id < 0 ? nullptr : fxpGetDataTypeProperties_NumericOrEnum(aBlock, id);
    return type == nullptr ? "" : fxpDataTypeToIdentifierString(type);
}

bool isSaved(fxpClientProp const& aClient, fxpLogStruct_tag const& aLog)
{
    const bool runsNormally = aClient.getSimMode() == 2 || TSFEAT_DataManagerInstrumentationAccel->value() != 0;
    const int type = aClient.getSimType();
    // Mode 1 is saved even without events. In another mode at least one wrap, saturation or
    // division by zero is needed.
    const bool hasContent =
        aLog.logMode == 1 || aLog.overflows != 0 || aLog.saturations != 0 || aLog.divisionsByZero != 0;
    return !aClient.isaBlockReduced() && runsNormally && (type == 1 || type == 2) && hasContent;
}

} // namespace

tssvDiagnosticImpl* fxpInstrumentLogSaveNamed(fxpBlockProperties* aBlock, char const* aName)
{
    // Guards the dereferences of the client and its log that follow.
    if (!FixPt_LogOverflowSetupValid(aBlock)) return nullptr;
    fxpClientProp& client = *aBlock->getFxpClientProp();
    fxpLogStruct_tag& log = *client.getFxpLogs();
    // Happens before the next check, so the diagnostics are reset even when nothing is saved.
    client.resetDiagnostics();
    if (!fxpLogActive(aBlock) || !isSaved(client, log)) return nullptr;
    // Asked only once the log is known to be worth saving, so a pending error doesn't come back
    // from a call that had nothing to save.
    if (tssvDiagnosticImpl* const pending = client.getPendingErrorDiagnostic()) return pending;
    if (holdsError(aBlock)) return nullptr;
    aBlock->setPathItem(aName);

    const std::string typeName = log.logMode == 1 ? loggingTypeName(aBlock, client, log) : "";
    // While the minimum still equals kLargest, no logged value has lowered it, so the log holds no
    // range of its own.
    const bool hasOwnValues = log.minimum != fxpLogStruct_tag::kLargest;
    if (!hasOwnValues && belongsToDataManager(log)) {
        DataManager& manager = DataManager::getInstance();
        const int loggingId = manager.getLoggingIDGivenKey(log.dataManagerId);
        // The counts stay in the log here, because nobody has received them.
        if (loggingId < 0) return nullptr;

        auto const properties = std::make_shared<IRInstrumentation::BlockClientProperties>();
        properties->blockIdentifier = client.getInstrumentationIdentifier();
        properties->path = client.getUStrIdentifier();
        properties->modelReferencePath = client.getMdlRefBlkName();
        properties->dataTypeName = typeName;
        // Comes from the path item, so setPathItem must run before this.
        properties->elementName = aBlock->getPathItem();
        properties->overflows = log.overflows;
        properties->saturations = log.saturations;
        properties->divisionsByZero = log.divisionsByZero;
        manager.setClientProperties(static_cast<unsigned long>(loggingId), properties);
        // Without this the next save would pass on the same events again: after 5 overflows and
        // then 2 more, the second save gives 2, not 7.
        log.overflows = log.saturations = log.divisionsByZero = 0;
        return nullptr;
    }
    // A log in mode 2 goes to the data manager or nowhere; its contents stay untouched.
    if (log.logMode == 2) return nullptr;

    HostRecord record;
    record.add("Path", client.getUStrIdentifier());
    record.add("RefMdlPath", scl::string::cvt_ustring_string(client.getMdlRefBlkName()));
    if (!isEmpty(aName)) record.add("SignalName", std::string(aName));
    record.add("MinValue", log.minimum);
    record.add("MaxValue", log.maximum);
    // The three event fields are left out at zero, so their mere presence tells the host that
    // something occurred.
    if (log.overflows != 0) record.add("OverflowOccurred", double(log.overflows));
    if (log.saturations != 0) record.add("SaturationOccurred", double(log.saturations));
    if (log.divisionsByZero != 0) record.add("DivisionByZeroOccurred", double(log.divisionsByZero));
    record.add("DataTypeName", typeName);
    record.add("isAlwaysInteger", double(log.alwaysInteger == 1));
    if (!log.histogram.empty()) record.add("histogramValues", columnsOf(log.histogram));
    record.add("numZeros", double(log.zeros));
    record.add("blockHandleIdentifier", client.getInstrumentationIdentifier());
    // On an incomplete struct the function returns before the log is emptied, so a later save
    // offers the same values again, although the host may already have received part of them.
    if (!handToHost(record))
        return FixPt_ReportDiagnosticError(aBlock,
                                           {kUtilComponent, "Unablelogfixedpointminsandmaxsduememorylimitations"});

    // The histogram and the zeros are reset along with the rest, since the next struct would
    // otherwise repeat the old ones.
    log.restart();
    log.histogram.clear();
    log.zeros = 0;
    return nullptr;
}

void fxpLogCorvelle(unsigned int, char* aSignalName, char* aPath, char* aDataName, int aDataId, fxpModeDataType aMode,
                    bool aIsSigned, unsigned int aWordLength, unsigned int aFixedExponent, double aSlopeAdjustment,
                    double aBias, double aMinimum, double aMaximum)
{
    // Needed only for the type name, so it can live on the stack.
    const fxpDataTypeProp type =
        makeType(aMode, aIsSigned, int(aWordLength), int(aFixedExponent), aSlopeAdjustment, aBias);
    HostRecord record;
    record.add("Path", scl::string::cvt_string_ustring(textOf(aPath), false));
    // An empty signal name leaves the field out, while a missing path or data name is written as
    // empty text.
    if (!isEmpty(aSignalName)) record.add("SignalName", std::string(aSignalName));
    record.add("MinValue", aMinimum);
    record.add("MaxValue", aMaximum);
    record.add("DataTypeName", fxpDataTypeToIdentifierString(&type));
    record.add("dataName", textOf(aDataName));
    record.add("dataID", double(aDataId));
    record.add("isCorvelle", 1.0);
    record.add("isSigned", double(aIsSigned));
    // The result is dropped, since this function returns nothing and has no log to keep or clear.
    handToHost(record);
}
