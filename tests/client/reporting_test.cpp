/*
 * Fires run-time events (overflow, saturation, division by zero) and net scaling losses at a
 * block, then compares the log's counters, the calls its client received and the messages that
 * were made. A report returns a diagnostic, owned by the caller, when the client's level makes it
 * an error, and null when there is nothing to stop for. A client normally gets one report per kind
 * of event, so tests take a new one from `freshClient` wherever they need unused reports and zero
 * counts. Where the two settings of the switch differ, the expected value is computed from the
 * test parameter.
 */
#include <ktvarnex/client/reporting.h>

#include "client/blockClient.h"
#include "client/clientQueries.h"
#include "client/raiseEvent.h"
#include "client/testClient.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <thread>
#include <utility>
#include <vector>

namespace {

using Diagnostic = std::unique_ptr<tssvDiagnosticImpl>;

// One kind of event as data: its functions, the log counter it must raise and the message it
// makes. The pointer to member lets one loop check all three kinds, as `->*counter` picks the
// field in the log.
struct RunTimeKind {
    tssvDiagnosticImpl* (*report)(fxpBlockProperties*);
    void (*countOnly)(fxpBlockProperties*);
    FxpEventCounter fxpLogStruct_tag::*counter;
    char const* message;
    // Whether `TemporarySilenceReportSatOverflow` holds back both the report and the count.
    bool isSilenceable;
};
constexpr RunTimeKind kRunTimeKinds[] = {
    {FixPt_ReportOverflow, FixPt_CountOverflow, &fxpLogStruct_tag::overflows, "Overflowoccurred", true},
    {FixPt_ReportSaturation, FixPt_CountSaturation, &fxpLogStruct_tag::saturations, "Saturationoccurred", true},
    {FixPt_ReportDivisionByZero, FixPt_CountDivisionByZero, &fxpLogStruct_tag::divisionsByZero, "fxpDivisionByZero",
     false},
};

/// Each test runs with the switch "FxpSharedDiagnosticReport" off and on.
class Reporting : public testing::TestWithParam<int> {
protected:
    // Puts an unused client on the block, which owns it. A reference from an earlier call must not
    // be used after this.
    BlockClient& freshClient()
    {
        fClient = new BlockClient;
        fBlock.setFxpClientProp(fClient);
        return *fClient;
    }
    std::uint32_t count(RunTimeKind const& aKind) { return fClient->getFxpLogs()->*aKind.counter; }

    // Declared before the block, so the switch is set before the block is built and stays set
    // until the block is gone.
    const TsScopedValue fShared{*TSFEAT_FxpSharedDiagnosticReport, GetParam()};
    fxpBlockProperties fBlock;
    BlockClient* fClient = nullptr;
};
INSTANTIATE_TEST_SUITE_P(Switch, Reporting, testing::Values(0, 1));

TEST_P(Reporting, CountsEveryEventAndReportsOnceAtTheClientsLevel)
{
    for (RunTimeKind const& kind : kRunTimeKinds)
        for (int level = 0; level <= 2; ++level) {
            SCOPED_TRACE(testing::Message() << kind.message << ", level " << level);
            BlockClient& client = freshClient();
            client.level = level;
            const DiagnosticRecorder recorder;

            const Diagnostic first(kind.report(&fBlock));
            EXPECT_EQ(first != nullptr, level == 2);
            // The second call finds the report used up and returns null at level 2 too, yet it
            // still counts, hence the 2 below.
            EXPECT_EQ(kind.report(&fBlock), nullptr);
            EXPECT_EQ(count(kind), 2u);
            // The client's saturation handler hears both events at each level, although at most
            // one message is made.
            EXPECT_EQ(client.saturations, kind.counter == &fxpLogStruct_tag::saturations ? 2 : 0);
            EXPECT_EQ(client.warnings, level == 1);
            EXPECT_EQ(client.errors, level == 2);

            const auto messages = recorder.messages();
            ASSERT_EQ(messages.size(), level == 0 ? 0u : 1u);
            if (level != 0) {
                EXPECT_EQ(messages[0],
                          resource_core::BaseMsgID("TessarilFixedPoint:util", kind.message, u"model/gain"));
            }

            kind.countOnly(&fBlock);
            EXPECT_EQ(count(kind), 3u);
            EXPECT_EQ(recorder.messages().size(), messages.size());

            // The counter stops at 2147483647: from 2147483646 the first event takes it there and
            // the second leaves it.
            client.getFxpLogs()->*kind.counter = 2147483646;
            for (int i = 0; i < 2; ++i) kind.report(&fBlock);
            EXPECT_EQ(count(kind), 2147483647u);
        }
}

// A report is closed by the client's disable method, which is called after the client has handled
// the message. It stays open if the handler throws or if the method does nothing, so three reports
// make three messages, where a closed one would make a single message.
TEST(ReportWithoutEvents, StaysOpenUntilTheClientDisablesIt)
{
    struct OpenClient final : TestClient {
        int getDiagnosticSetting_Overflow() const override { return 1; }
        void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
        {
            ++messages;
            // `std::exchange` empties the caller's pointer before the throw, so the diagnostic
            // passes to the exception and isn't held twice.
            if (throws) tssvThrowIExceptionFromDiagnostic(std::exchange(aDiagnostic, nullptr), nullptr);
            tssvDiscardDiagnostic(aDiagnostic);
        }
        void disableReportFixptWrapOnOverflowDiagnostic() override
        {
            // The throwing client could really close the report, so its three messages show that
            // the throw skips this call. The other client's three show that nothing else closes
            // the report.
            if (throws) TestClient::disableReportFixptWrapOnOverflowDiagnostic();
        }
        bool throws = false;
        int messages = 0;
    };
    const TsScopedValue shared(*TSFEAT_FxpSharedDiagnosticReport, 0);
    for (const bool throws : {false, true}) {
        auto* const client = new OpenClient;
        client->throws = throws;
        fxpBlockProperties block;
        block.setFxpClientProp(client);
        for (int report = 0; report < 3; ++report)
            if (throws)
                EXPECT_THROW(FixPt_ReportOverflow(&block), foundation::core::except::IException);
            else
                EXPECT_EQ(FixPt_ReportOverflow(&block), nullptr);
        EXPECT_EQ(client->messages, 3) << (throws ? "a client that throws" : "a client that never disables");
    }
}

TEST_P(Reporting, ParameterInitialisationCountsNothingAndReportsOnlyErrors)
{
    for (RunTimeKind const& kind : kRunTimeKinds) {
        SCOPED_TRACE(kind.message);
        BlockClient& client = freshClient();
        client.isInitialising = true;
        // The warning is dropped during initialisation. The same client is then raised to level 2,
        // because a new one couldn't show whether the dropped warning had used up the report.
        client.level = 1;
        EXPECT_EQ(kind.report(&fBlock), nullptr);
        EXPECT_EQ(client.warnings, 0);
        client.level = 2;
        EXPECT_NE(Diagnostic(kind.report(&fBlock)), nullptr) << "the warning that wasn't made uses up no report";
        // Even the event that came back as an error isn't counted.
        EXPECT_EQ(count(kind), 0u);
    }
}

TEST_P(Reporting, SilencedClientHearsOnlyOfDivisions)
{
    for (RunTimeKind const& kind : kRunTimeKinds) {
        SCOPED_TRACE(kind.message);
        BlockClient& client = freshClient();
        client.level = 2;
        {
            // Silences nest: the end of the inner one must not lift the outer one, so the event
            // below is reported after the inner one has gone.
            const TemporarySilenceReportSatOverflow outer(&client);
            {
                const TemporarySilenceReportSatOverflow inner(&client);
            }
            EXPECT_EQ(Diagnostic(kind.report(&fBlock)) == nullptr, kind.isSilenceable);
            EXPECT_EQ(count(kind), kind.isSilenceable ? 0u : 1u);
            EXPECT_EQ(client.saturations, 0);
        }
        // With the silence over, overflow and saturation still have their report to give. The
        // division spent its own inside the block, so it gets null here.
        EXPECT_EQ(Diagnostic(kind.report(&fBlock)) != nullptr, kind.isSilenceable);
    }
    // Without a client there is nothing to silence, and null must be accepted both when this
    // object is built and when it ends.
    const TemporarySilenceReportSatOverflow nobody(nullptr);
}

// `resetDiagnostics` allows a second message only with the switch off.
TEST_P(Reporting, ResetReopensReportsWithoutEvents)
{
    BlockClient& client = freshClient();
    client.level = 1;
    for (int i = 0; i < 2; ++i) {
        for (RunTimeKind const& kind : kRunTimeKinds) kind.report(&fBlock);
        client.resetDiagnostics();
    }
    // Two rounds of three kinds give 6 warnings if the reset reopens the reports, and 3 if the
    // first round has used them up for good.
    EXPECT_EQ(client.warnings, GetParam() == 0 ? 6 : 3);
}

TEST_P(Reporting, NoContextAndNoClientStayQuiet)
{
    // `freshClient` isn't called in this test, so `fBlock` has no client.
    for (fxpBlockProperties* const block : {static_cast<fxpBlockProperties*>(nullptr), &fBlock}) {
        for (RunTimeKind const& kind : kRunTimeKinds) {
            EXPECT_EQ(kind.report(block), nullptr);
            kind.countOnly(block);
        }
        const DiagnosticRecorder recorder;
        EXPECT_EQ(FixPt_ReportDiagnosticError(block, {"TessarilFixedPoint:util", "fxpDivisionByZero"}), nullptr);
        EXPECT_EQ(reportNetScaling(block, FXP_LOSS_OVERFLOW, 1, 2, FXP_NET_SLOPE), nullptr);
        EXPECT_EQ(recorder.living(), 0);
        EXPECT_FALSE(FixPt_OverflowsOrSaturationsPosCount(block));
        EXPECT_FALSE(holdsError(block));
    }
}

TEST_P(Reporting, ChangedConstantsAreReportedOnceAtTheTablesLevel)
{
    // One loss, the table's three levels and what they must lead to. An underflow counts as a
    // precision loss while that level is on: the levels 2, 1, 2 give a precision warning although
    // underflow is at 2, and 1, 0, 2 give an underflow error.
    struct Case {
        FxpConversionLoss loss;
        int overflow, precisionLoss, underflow;
        char const* message; // null: none
        int level;
    };
    constexpr Case kCases[] = {
        {FXP_LOSS_NONE, 2, 2, 2, nullptr, 0},
        {FXP_LOSS_PRECISION, 2, 1, 2, "fxpNetScalingDiagnosticPrecisionLoss", 1},
        {FXP_LOSS_PRECISION, 2, 0, 2, nullptr, 0},
        {FXP_LOSS_OVERFLOW, 2, 1, 1, "fxpNetScalingDiagnosticOverflow", 2},
        {FXP_LOSS_OVERFLOW, 0, 1, 1, nullptr, 0},
        {FXP_LOSS_UNDERFLOW, 1, 0, 2, "fxpNetScalingDiagnosticUnderflow", 2},
        {FXP_LOSS_UNDERFLOW, 2, 1, 2, "fxpNetScalingDiagnosticPrecisionLoss", 1},
        {FXP_LOSS_UNDERFLOW, 2, 0, 0, nullptr, 0},
    };
    for (Case const& row : kCases) {
        SCOPED_TRACE(testing::Message() << "row " << &row - kCases);
        ConstantLevels table;
        table.overflow = row.overflow;
        table.precisionLoss = row.precisionLoss;
        table.underflow = row.underflow;
        BlockClient& client = freshClient();
        // The result is wrapped at once, so a diagnostic that a check merely compares with null is
        // freed too.
        const auto report = [&] { return Diagnostic(reportNetScaling(&fBlock, row.loss, 0.25, 0.75, FXP_NET_BIAS)); };
        const DiagnosticRecorder recorder;
        // This call and the one during initialisation make nothing and must not use up the report,
        // which the third call needs.
        EXPECT_EQ(report(), nullptr) << "without a table";
        client.access.fTable = &table;
        client.isInitialising = true;
        EXPECT_EQ(report(), nullptr);
        EXPECT_TRUE(recorder.messages().empty());

        client.isInitialising = false;
        EXPECT_EQ(report() != nullptr, row.level == 2);
        EXPECT_EQ(report(), nullptr);
        EXPECT_EQ(client.warnings, row.level == 1);
        EXPECT_EQ(client.errors, row.level == 2);
        if (row.message == nullptr) continue;
        const resource_core::BaseMsgID origin("TessarilFixedPoint:util", "fxpThisOriginatedFrom", u"model/gain");
        // The values appear in the reverse order of the arguments, 0.75 before 0.25, followed by
        // their distance 0.5. The origin, which holds the block's path, is turned into text first
        // and comes last.
        EXPECT_EQ(recorder.messages().at(0),
                  resource_core::BaseMsgID("TessarilFixedPoint:util", row.message, "NetBias", "0.75", "0.25", "0.5",
                                           tssvGetMessageFromMessageIDAsUString(origin, true)));
    }
}

// Doubles near 1/3 are 2^-54 apart. The factor 1 + 2^-52 adds about 1.33 such steps, which rounds
// to the next double and is allowed; 1 + 2^-50 adds about 5.33, which rounds to five steps and is
// a loss.
TEST(LossOfRatio, AllowsOneRounding)
{
    EXPECT_EQ(lossOfRatio(1.0 / 3, 1.0 / 3), FXP_LOSS_NONE);
    EXPECT_EQ(lossOfRatio(1.0 / 3, 1.0 / 3 * (1 + 0x1p-52)), FXP_LOSS_NONE);
    EXPECT_EQ(lossOfRatio(1.0 / 3, 1.0 / 3 * (1 + 0x1p-50)), FXP_LOSS_PRECISION);
}

// `raiseEvent` calls the client's handlers under both settings of the switch; only a block's client makes messages.
TEST_P(Reporting, RaisedEventsReachHandlersAndThrowWhatComesBack)
{
    // This client belongs to no block. A wrap leaves its overflow flag clear, and a saturation
    // sets it.
    FxpClientWithReporting plain{fxpProdHardware()};
    raiseEvent(plain, mpr::Event::wrap);
    raiseEvent(plain, mpr::Event::none);
    EXPECT_FALSE(plain.getOverFlowOccurred());
    raiseEvent(plain, mpr::Event::saturateToMax);
    EXPECT_TRUE(plain.getOverFlowOccurred());

    BlockClient& client = freshClient();
    client.level = 2;
    const bool isShared = GetParam() != 0;
    const DiagnosticRecorder recorder;
    const auto throws = [&](mpr::Event aEvent) {
        try {
            raiseEvent(client, aEvent);
        } catch (foundation::core::except::IException const&) {
            return true;
        }
        return false;
    };
    // With the switch on, the level 2 diagnostic comes back to `raiseEvent`, which throws it. With
    // the switch off nothing is thrown and the log counts no saturation, but the client's handler
    // hears both saturations either way.
    EXPECT_EQ(throws(mpr::Event::saturateToMin), isShared);
    EXPECT_FALSE(throws(mpr::Event::saturateToMax)) << "both saturations share a report";
    EXPECT_EQ(throws(mpr::Event::divisionByZero), isShared);
    EXPECT_EQ(client.saturations, 2);
    EXPECT_EQ(client.getFxpLogs()->saturations, isShared ? 2u : 0u);
    EXPECT_EQ(recorder.living(), 0);
}

TEST_P(Reporting, ThreadsShareAClient)
{
    constexpr int kThreads = 8, kEvents = 500;
    // The race for the first report happens once per client, so 20 rounds with a new client give
    // it 20 chances.
    for (int round = 0; round < 20; ++round) {
        ConstantLevels table;
        table.overflow = 1;
        BlockClient& client = freshClient();
        client.level = 1;
        client.access.fTable = &table;

        std::atomic<int> waiting = kThreads;
        std::vector<std::thread> threads;
        for (int i = 0; i < kThreads; ++i)
            threads.emplace_back([&] {
                // Each thread signs off and then spins until all eight have done so. Without this
                // the first threads could be finished before the last ones start, and the events
                // would hardly overlap.
                for (--waiting; waiting != 0;) std::this_thread::yield();
                for (int event = 0; event < kEvents; ++event) {
                    for (RunTimeKind const& kind : kRunTimeKinds) kind.report(&fBlock);
                    reportNetScaling(&fBlock, FXP_LOSS_OVERFLOW, 1, 2, FXP_NET_SLOPE);
                }
            });
        // The joins come before the checks, which expect final counts, and before `table` goes out
        // of scope while a thread could still use it.
        for (std::thread& thread : threads) thread.join();

        // 8 threads times 500 events make 4000, so a lost update would show as a smaller number.
        for (RunTimeKind const& kind : kRunTimeKinds) EXPECT_EQ(count(kind), unsigned(kThreads * kEvents));
        EXPECT_EQ(client.saturations, kThreads * kEvents);
        // The three kinds of event and the net scaling loss warn once each, however the threads
        // interleave.
        EXPECT_EQ(client.warnings, 4);
        // One strategy with the switch on, even if several threads need the first one at the same
        // moment, and none with it off.
        EXPECT_EQ(client.strategies, GetParam());
    }
}

} // namespace
