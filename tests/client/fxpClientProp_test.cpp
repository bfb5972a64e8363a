/*
 * Checks the common base of block clients: which reports are enabled, what a clone takes over from
 * its source, and how an error is wrapped into an exception. The tests use BlockClient, whose
 * level drives the settings and whose counters show the warnings that got through. Reports reach
 * the client either directly as events or through the block that holds it.
 */
#include <ktvarnex/client/fxpClientProp.h>

#include "client/blockClient.h"
#include "client/clientQueries.h"
#include "ownNames.h"

#include <ktvarnex/client/events.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(FxpClientProp, ResetLeavesReportsAboutConstantsOff)
{
    BlockClient client;
    // Reads the six switches in a fixed order: the first three concern operations, the last three
    // constants.
    const auto enabled = [&] {
        return std::vector<bool>{client.isReportFixptWrapOnOverflowDiagnosticEnabled(),
                                 client.isReportFixptSaturateOnOverflowDiagnosticEnabled(),
                                 client.isReportFixptDivideByZeroDiagnosticEnabled(),
                                 client.isReportFixptConstUnderflowDiagnosticEnabled(),
                                 client.isReportFixptConstOverflowDiagnosticEnabled(),
                                 client.isReportFixptConstPrecisionLossDiagnosticEnabled()};
    };
    EXPECT_EQ(enabled(), (std::vector<bool>{false, false, false, true, true, true})) << "all settings are 0";
    client.level = 1;
    client.disableDiagnosticReporting();
    EXPECT_EQ(enabled(), std::vector<bool>(6, false));
    // The reset reads the settings again, so a level of 1 turns the reports on operations back on.
    // The three on constants stay off until enableDiagnosticReporting().
    client.resetDiagnostics();
    EXPECT_EQ(enabled(), (std::vector<bool>{true, true, true, false, false, false}));
    client.enableDiagnosticReporting();
    EXPECT_EQ(enabled(), std::vector<bool>(6, true));
}

// A clone does not repeat the messages of its source, and it inherits the hold-error flag.
TEST(FxpClientProp, CopyRemembersButResolvesForItself)
{
    const TsScopedValue shared(*TSFEAT_FxpSharedDiagnosticReport, 1);
    BlockClient client;
    client.level = 1;
    client.setHoldErrorFlag();
    // Reported before the cloning, so that the source has both a message to remember and an
    // overflow count of 1.
    client.reportDiagnosticEvent(FxpWrapEvent(client));

    fxpBlockProperties block;
    block.setFxpClientProp(client.clone());
    // The cast is sound because the block was given the result of BlockClient::clone().
    auto& copy = static_cast<BlockClient&>(*block.getFxpClientProp());
    EXPECT_TRUE(holdsError(&block));
    copy.resetHoldErrorFlag();
    EXPECT_FALSE(holdsError(&block));
    EXPECT_TRUE(client.getHoldErrorFlag());

    // The copy remembers its source's overflow warning and doesn't repeat it, but the saturation
    // is new and gives the one warning. The event is still logged: the copied count of 1 becomes
    // 2, while the source stays at 1.
    FixPt_ReportOverflow(&block);
    FixPt_ReportSaturation(&block);
    EXPECT_EQ(copy.warnings, 1) << "the saturation";
    EXPECT_EQ(copy.getFxpLogs()->overflows, 2u);
    EXPECT_EQ(client.getFxpLogs()->overflows, 1u);
}

TEST(FxpClientProp, WrappedErrorKeepsItsCause)
{
    BlockClient client;
    for (const bool hasCause : {false, true}) {
        const DiagnosticRecorder recorder;
        const resource_core::BaseMsgID cause("TessarilFixedPoint:util", "fxpDivisionByZero", u"model/gain");
        // The diagnostic belongs to this test until the call below, which takes it over and sets
        // the pointer to null, as checked further down.
        tssvDiagnosticImpl* diagnostic = hasCause ? tssvCreateDiagnosticFromMessageID(cause) : nullptr;
        std::string text;
        try {
            fxpClientUtilErrorWrapThrow(&client, diagnostic);
        } catch (foundation::core::except::IException const& exception) {
            // Copied here because the exception ends with its handler.
            text = exception.what();
        }
        EXPECT_EQ(text.find(cause.text()) != std::string::npos, hasCause) << text;
        EXPECT_EQ(diagnostic, nullptr);
        // No diagnostic may outlive the call, neither the cause nor the one wrapped around it.
        EXPECT_EQ(recorder.living(), 0);
        EXPECT_EQ(
            recorder.messages().back(),
            resource_core::BaseMsgID("TessarilFixedPoint:util", "fxpClient_ErrorEncountered", "VarnexClientInterface"));
    }
}

} // namespace
