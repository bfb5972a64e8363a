/*
 * Fills a block's log, saves it and checks where the record went: as a struct to a host function,
 * to the data manager if the block was initialised for it, or nowhere. `HostCallRecorder` stands
 * in for the host and keeps the inputs of each call, which `fieldsOf` turns into comparable text.
 * The log must be initialised before values are logged. A save that reached the host function
 * starts the log anew even if that function fails, while one that was skipped or ran out of memory
 * keeps the log for later.
 */
#include <ktvarnex/client/saveLog.h>

#include "client/testClient.h"
#include "ownNames.h"

#include <ktplatform/hostCall.h>
#include <ktvarnex/client/BlockClientProperties.h>
#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <memory>

using IRInstrumentation::DataManager;

namespace {

// The limits of a log without values: the minimum starts at this number and the maximum at its
// negative, so the first value replaces both.
constexpr double kLargest = std::numeric_limits<double>::max();

/// "name=value" for each field, in order.
std::vector<std::string> fieldsOf(HostCallRecorder::Call const& aCall)
{
    EXPECT_EQ(aCall.function, "TessarilFixedPoint.ApplicationData.addDataFromSrc");
    std::vector<std::string> fields;
    for (auto const& [name, value] : aCall.inputs.at(0).fields) {
        std::string text = name + "=";
        if (value->classId == cxCHAR_CLASS) text.append(value->text.begin(), value->text.end());
        // The largest double gets a word because it doesn't fit the conversion to int. Its
        // negative has none, so a field that holds it must be taken out before the call.
        for (const double number : value->doubles) text += number == kLargest ? "max" : std::to_string(int(number));
        for (const int number : value->integers) text += std::to_string(number) + " ";
        fields.push_back(text);
    }
    return fields;
}

struct SaveLog : testing::Test {
    SaveLog() { start(1); }
    // Sets the client's log setting before the log is initialised under it. The `false` keeps the
    // block out of the data manager, so saves go to the host.
    void start(int aSetting)
    {
        fBlock.fTestClient->fLogSetting = aSetting;
        fxpLogStruct_Init(&fBlock, 0, false);
    }
    void log(std::vector<double> aValues) { fxpLogUpdateMinMax(&fBlock, &kDoubleType, aValues.data(), aValues.size()); }

    TestBlock fBlock;
    HostCallRecorder fHost;
};

TEST_F(SaveLog, HandsTheRecordToTheHostAndStartsAnew)
{
    log({1.0, -4.0});
    fBlock.log().saturations = 3;
    // This type replaces the one the values were logged with, so the record says int16 and not
    // double.
    fxpLogStruct_SetLogDataType(&fBlock, 4);
    EXPECT_EQ(fxpInstrumentLogSaveNamed(&fBlock, "out"), nullptr);
    ASSERT_EQ(fHost.fCalls.size(), 1U);
    EXPECT_EQ(fieldsOf(fHost.fCalls[0]),
              (std::vector<std::string>{"Path=model/Gain", "RefMdlPath=top/Model", "SignalName=out", "MinValue=-4",
                                        "MaxValue=1", "SaturationOccurred=3", "DataTypeName=int16", "isAlwaysInteger=1",
                                        "histogramValues=0 2 1 0 0 1 ", "numZeros=0", "blockHandleIdentifier=out"}));
    // Two rows by three columns, stored column by column: the powers 0 and 2, the positive counts
    // 1 and 0, the negative counts 0 and 1. The value 1 is 2^0 and -4 is -(2^2).
    EXPECT_EQ(fHost.fCalls[0].inputs[0].field("histogramValues")->dimensions, (std::vector<std::uint64_t>{2, 3}));

    fxpLogStruct_tag const& log = fBlock.log();
    EXPECT_EQ(log.minimum, kLargest);
    EXPECT_EQ(log.maximum, -kLargest);
    EXPECT_EQ(log.saturations, 0U);
    EXPECT_EQ(log.alwaysInteger, 2);
    EXPECT_TRUE(log.histogram.empty());
    // The log mode and the type are settings, not results, and survive the save.
    EXPECT_EQ(log.logMode, 1);
    EXPECT_EQ(log.loggingTypeId, 4);
}

TEST_F(SaveLog, SavesALogWithoutValuesOrType)
{
    // An id without a type must give an empty type name and not stop the save.
    fxpLogStruct_SetLogDataType(&fBlock, -10); // the id that a failed registration returns
    fBlock.log().zeros = 2147483647;
    EXPECT_EQ(fxpInstrumentLogSaveNamed(&fBlock, ""), nullptr);
    ASSERT_EQ(fHost.fCalls.size(), 1U);
    EXPECT_EQ(fHost.fCalls[0].inputs[0].field("MaxValue")->doubles, std::vector{-kLargest});
    // Takes out MaxValue, which `fieldsOf` can't convert. It is at index 3 because an empty signal
    // name leaves out the SignalName field: Path, RefMdlPath, MinValue, MaxValue.
    fHost.fCalls[0].inputs[0].fields.erase(fHost.fCalls[0].inputs[0].fields.begin() + 3);
    EXPECT_EQ(fieldsOf(fHost.fCalls[0]), (std::vector<std::string>{"Path=model/Gain", "RefMdlPath=top/Model",
                                                                   "MinValue=max", "DataTypeName=", "isAlwaysInteger=0",
                                                                   "numZeros=2147483647", "blockHandleIdentifier="}));
}

TEST_F(SaveLog, CallsNobodyWhenNothingIsToBeSaved)
{
    // The test keeps ownership: the save hands back the client's pending error as it is, so that
    // result must not be freed.
    const std::unique_ptr<tssvDiagnosticImpl> pending(tssvCreateDiagnosticFromMessageID({"c", "Pending"}));
    struct Case {
        char const* name;
        std::function<void(TestClient&)> prepare;
    };
    for (auto const& [name, prepare] : std::initializer_list<Case>{
             {"invalid setup", [](TestClient& aClient) { aClient.fIsSetupValid = false; }},
             {"counts only", [](TestClient& aClient) { aClient.getFxpLogs()->logMode = 2; }},
             {"no log", [](TestClient& aClient) { aClient.getFxpLogs()->logMode = 3; }},
             {"reduced block", [](TestClient& aClient) { aClient.fIsReduced = true; }},
             {"accelerated", [](TestClient& aClient) { aClient.fSimMode = 1; }},
             {"other simulation", [](TestClient& aClient) { aClient.fSimType = 3; }},
             {"held error", [](TestClient& aClient) { aClient.setHoldErrorFlag(); }},
             {"pending error", [&](TestClient& aClient) { aClient.fPending = pending.get(); }},
         }) {
        // Each case gets its own block, so one obstacle at a time is tested on an otherwise valid
        // setup.
        TestBlock block;
        fxpLogStruct_Init(&block, 0, false);
        block.log().overflows = 3;
        prepare(*block.fTestClient);
        EXPECT_EQ(fxpInstrumentLogSaveNamed(&block, "out"), block.fTestClient->fPending) << name;
        EXPECT_TRUE(fHost.fCalls.empty()) << name;
        // The events of a skipped save are still in the log.
        EXPECT_EQ(block.log().overflows, 3U) << name;
    }
    EXPECT_EQ(fxpInstrumentLogSaveNamed(nullptr, "out"), nullptr);

    // The same mode that stopped the "accelerated" case lets the save through once this switch is
    // on.
    const TsScopedValue accelerated(*TSFEAT_DataManagerInstrumentationAccel, 1);
    fBlock.fTestClient->fSimMode = 1;
    EXPECT_EQ(fxpInstrumentLogSaveNamed(&fBlock, "out"), nullptr);
    EXPECT_EQ(fHost.fCalls.size(), 1U);
}

TEST_F(SaveLog, KeepsTheLogWhenTheHostHasNoMemory)
{
    // Logged once for all three cases, which works because a failed save keeps the log.
    log({1.0});
    struct Case {
        int creations;
        std::size_t calls, fields;
    };
    // If the struct can't be created, the host is not called. If a field can't, it gets the fields before that one.
    for (const auto& [creations, calls, fields] : {Case{0, 0, 0}, Case{5, 1, 2}, Case{6, 1, 2}}) {
        fHost.fCalls.clear();
        cxFailAfter(creations);
        const std::unique_ptr<tssvDiagnosticImpl> error(fxpInstrumentLogSaveNamed(&fBlock, "out"));
        ASSERT_TRUE(error) << creations;
        EXPECT_EQ(error->fMessage, resource_core::BaseMsgID("TessarilFixedPoint:util",
                                                            "Unablelogfixedpointminsandmaxsduememorylimitations"));
        ASSERT_EQ(fHost.fCalls.size(), calls) << creations;
        for (auto const& call : fHost.fCalls) EXPECT_EQ(call.inputs[0].fields.size(), fields) << creations;
        EXPECT_EQ(fBlock.log().minimum, 1.0);
    }
}

// An error from the host function is freed and not returned, and the log starts anew all the same.
// The caller therefore can't tell this from a successful save.
TEST_F(SaveLog, DropsTheErrorsOfTheHostFunction)
{
    const DiagnosticRecorder diagnostics;
    fHost.fAnswer = [] { return tssvCreateDiagnosticFromMessageID({"c", "Failed"}); };
    log({1.0});
    EXPECT_EQ(fxpInstrumentLogSaveNamed(&fBlock, "out"), nullptr);
    EXPECT_EQ(diagnostics.messages().size(), 1U);
    EXPECT_EQ(diagnostics.living(), 0);
    EXPECT_EQ(fBlock.log().minimum, kLargest);
}

TEST_F(SaveLog, TellsTheDataManagerWhatItCannotKnow)
{
    DataManager& manager = DataManager::getInstance();
    manager.reset();
    // The `true` registers the block with the data manager, and the save then goes there instead
    // of to the host.
    fxpLogStruct_Init(&fBlock, 0, true);
    log({1.0});
    fBlock.log().overflows = 3;
    fBlock.log().zeros = 4;
    EXPECT_EQ(fxpInstrumentLogSaveNamed(&fBlock, "out"), nullptr);
    EXPECT_TRUE(fHost.fCalls.empty());
    EXPECT_EQ(fBlock.log().overflows, 0U);
    // The overflows were handed over and start again at 0, but the zeros aren't part of that and
    // keep their count.
    EXPECT_EQ(fBlock.log().zeros, 4U);

    auto const properties = std::dynamic_pointer_cast<IRInstrumentation::BlockClientProperties>(
        manager.entry(manager.getLoggingIDGivenKey(fBlock.log().dataManagerId)).properties);
    // The client answers `model/Gain:1` for its instrumentation path and `element` for its element
    // name, so these checks show that the block's own path and the name given to the save are
    // used.
    EXPECT_EQ(properties->path, u"model/Gain");
    EXPECT_EQ(properties->blockIdentifier, u"out");
    EXPECT_EQ(properties->elementName, u"out");
    EXPECT_EQ(properties->modelReferencePath, u"top/Model");
    EXPECT_EQ(properties->dataTypeName, "double");
    EXPECT_EQ(properties->overflows, 3U);

    // With its entry gone, the block doesn't fall back to the host. Nothing is saved and the
    // overflows stay in the log.
    manager.dropLoggingEntry(fBlock.log().dataManagerId);
    fBlock.log().overflows = 3;
    EXPECT_EQ(fxpInstrumentLogSaveNamed(&fBlock, "out"), nullptr);
    EXPECT_TRUE(fHost.fCalls.empty());
    EXPECT_EQ(fBlock.log().overflows, 3U);
    manager.reset();
}

TEST_F(SaveLog, HandsOverAnItemOfAStateChart)
{
    char signal[] = "s", path[] = "chart", data[] = "x";
    // The exponent is passed as unsigned, so -4 wraps around and must be read back as negative: 16
    // unsigned bits scaled by 2^-4 give `ufix16_En4`. The minimum -2 is handed over as given,
    // although such a type can't hold it.
    fxpLogCorvelle(0, signal, path, data, 7, FXP_MODE_FIXPT, false, 16, unsigned(-4), 1.0, 0.0, -2.0, 5.0);
    // A null path or data name becomes an empty text, while a null signal name leaves its field
    // out.
    fxpLogCorvelle(0, nullptr, nullptr, nullptr, 8, FXP_MODE_DOUBLE, true, 64, 0, 1.0, 0.0, 0.0, 0.0);
    ASSERT_EQ(fHost.fCalls.size(), 2U);
    EXPECT_EQ(
        fieldsOf(fHost.fCalls[0]),
        (std::vector<std::string>{"Path=chart", "SignalName=s", "MinValue=-2", "MaxValue=5", "DataTypeName=ufix16_En4",
                                  "dataName=x", "dataID=7", "isCorvelle=1", "isSigned=0"}));
    EXPECT_EQ(fieldsOf(fHost.fCalls[1]),
              (std::vector<std::string>{"Path=", "MinValue=0", "MaxValue=0", "DataTypeName=double",
                                        "dataName=", "dataID=8", "isCorvelle=1", "isSigned=1"}));
}

} // namespace
