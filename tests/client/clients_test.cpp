/*
 * Checks the ready-made clients, which take diagnostic events without emitting messages. The same
 * four events are raised on each client, and clones are then compared with their sources. Two more
 * tests look at clients with a memory: one keeps a flag for saturations, the other counts each
 * kind of event.
 */
#include <ktvarnex/client/clients.h>

#include "ownNames.h"

#include <ktvarnex/client/events.h>
#include <ktvarnex/harness/FxpClientInternalTest.h>

#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <string>

namespace {

// Raises one event of each kind. A null result means that the client hands no diagnostic back to
// the caller.
void raiseAll(VarnexClientInterface& aClient)
{
    EXPECT_EQ(aClient.reportDiagnosticEvent(FxpWrapEvent(aClient)), nullptr);
    EXPECT_EQ(aClient.reportDiagnosticEvent(FxpSaturateToMinEvent(aClient)), nullptr);
    EXPECT_EQ(aClient.reportDiagnosticEvent(FxpSaturateToMaxEvent(aClient)), nullptr);
    EXPECT_EQ(aClient.reportDiagnosticEvent(FxpDivisionByZeroEvent(aClient)), nullptr);
}

} // namespace

TEST(ReadyMadeClients, StaySilentAndCloneThemselves)
{
    FxpClientFullPrecision fullPrecision;
    FxpClientWithReporting withReporting{fxpProdHardware()};
    FxpClientInternalTest test;
    // The first two clients are shared instances, the others are local objects. keepsFlags tells
    // whether a clone takes over the flag for disabled wraps and saturations; the shared two don't
    // pass it on.
    struct {
        VarnexClientInterface& client;
        std::string name;
        bool keepsFlags;
    } const cases[] = {
        {getNullClient(), "FxpClientNull", false},
        {FxpClientCalvaneHost::getInstance(), "FxpClientCalvaneHost", false},
        {fullPrecision, "FxpClientFullPrecision", true},
        {withReporting, "FxpClientWithReporting", true},
        {test, "FxpClientInternalTest", true},
    };
    for (auto const& [client, name, keepsFlags] : cases) {
        SCOPED_TRACE(name);
        // Must exist before the events are raised, so that it can record their messages.
        const DiagnosticRecorder recorder;
        raiseAll(client);
        EXPECT_TRUE(recorder.messages().empty());

        // The flag is set before cloning and cleared in the source afterwards. A copy that still
        // reports true must therefore hold its own value.
        client.setWrapSaturationDisableStatus(true);
        // The unique_ptr deletes what clone() returns, so even a shared instance has to hand out a
        // new object.
        const std::unique_ptr<VarnexClientInterface> copy(client.clone());
        client.setWrapSaturationDisableStatus(false);
        EXPECT_EQ(copy->getClassName(), name);
        EXPECT_EQ(copy->getWrapSaturationDisableStatus(), keepsFlags);
        EXPECT_EQ(copy->isNullClient(), name == "FxpClientNull");
        // Only the null client lacks production hardware, so callers must be ready for null there.
        EXPECT_EQ(copy->getProductionHardware() == nullptr, copy->isNullClient());
    }
    EXPECT_EQ(&getNullClient(), &FxpClientNull::getInstance());
}

TEST(ClientWithReporting, RemembersSaturationsOnly)
{
    FxpClientWithReporting client{fxpProdHardware()};
    client.reportDiagnosticEvent(FxpWrapEvent(client));
    client.reportDiagnosticEvent(FxpDivisionByZeroEvent(client));
    EXPECT_FALSE(client.getOverFlowOccurred());

    client.reportDiagnosticEvent(FxpSaturateToMaxEvent(client));
    // Cloned while the flag is set: the reset below clears the source, and the copy keeps its
    // value.
    const std::unique_ptr<FxpClientWithReporting> copy(client.clone());
    client.resetOverFlowOccurred();
    EXPECT_FALSE(client.getOverFlowOccurred());
    EXPECT_TRUE(copy->getOverFlowOccurred());

    client.reportDiagnosticEvent(FxpSaturateToMinEvent(client));
    EXPECT_TRUE(client.getOverFlowOccurred());
}

TEST(ClientInternalTest, CountsWhatItHears)
{
    FxpClientInternalTest client;
    raiseAll(client);
    // After one event of each kind, one more saturation to the minimum and two to the maximum give
    // 1, 2, 3, 1. The second raiseAll comes after the cloning and raises only the source's counts,
    // to 2, 3, 4, 2.
    client.reportDiagnosticEvent(FxpSaturateToMinEvent(client));
    client.reportDiagnosticEvent(FxpSaturateToMaxEvent(client));
    client.reportDiagnosticEvent(FxpSaturateToMaxEvent(client));

    const std::unique_ptr<FxpClientInternalTest> copy(client.clone());
    raiseAll(client);
    const auto counts = [](FxpClientInternalTest const& aClient) {
        return std::array<unsigned int, 4>{aClient.fWraps, aClient.fSaturationsToMin, aClient.fSaturationsToMax,
                                           aClient.fDivisionsByZero};
    };
    EXPECT_EQ(counts(*copy), (std::array<unsigned int, 4>{1, 2, 3, 1}));
    EXPECT_EQ(counts(client), (std::array<unsigned int, 4>{2, 3, 4, 2}));
    // Both refer to the same hardware description; cloning doesn't duplicate it.
    EXPECT_EQ(copy->getProductionHardware(), client.getProductionHardware());
    EXPECT_EQ(copy->getMaxSupportedWordLength(), 65535u);
}
