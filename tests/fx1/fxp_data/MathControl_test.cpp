/*
 * Checks how a MathControl turns the counters in its client's log into calls on a listener. The
 * tests raise counters by hand through logOf, ask for a report and read one string of letters, so
 * the order of calls and any repeat both show. A control remembers which counts it has told;
 * copies share the log but not that memory.
 */
#include <ktvarnex/fx1/fxp_data/MathControl.h>

#include "client/testClient.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

namespace {

using namespace FXP;

struct Listener final : MathLogger {
    void logOverflow() override
    {
        if (refuses) throw std::runtime_error("overflow");
        heard += 'o';
    }
    void logSaturation() override { heard += 's'; }
    void logDivideByZero() override { heard += 'z'; }
    std::string heard;
    bool refuses = false;
};

fxpLogStruct_tag& logOf(MathControl& aControl)
{
    return *aControl.getBlockProperties().getFxpClientProp()->getFxpLogs();
}

TEST(MathMode, IsWrittenInWords)
{
    char text[60];
    // The result counts the characters without the closing null, 38 for this text.
    EXPECT_EQ(MathMode(5, 1).toString(text, sizeof text), 38);
    EXPECT_STREQ(text, "{rounding='round' overflow='saturate'}");
    MathMode(7, 2).toString(text, sizeof text);
    EXPECT_STREQ(text, "{rounding='unknown' overflow='unknown'}");
}

TEST(MathControl, TellsEachKindOfEventOnce)
{
    TestClient client;
    client.getFxpLogs()->saturations = 5; // counted before the control exists
    Listener listener;
    MathControl control(&client, MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP), &listener);
    control.reportMathEvents();
    EXPECT_EQ(listener.heard, "");

    // This is the control's own log, apart from that of `client`: the last checks still find 0 and
    // 5 there.
    fxpLogStruct_tag& log = logOf(control);
    // Two more overflows give a single 'o', since a report tells that a count moved and not by how
    // much.
    log.overflows += 2;
    ++log.divisionsByZero;
    control.reportMathEvents();
    control.reportMathEvents();
    EXPECT_EQ(listener.heard, "oz");

    ++log.saturations;
    EXPECT_TRUE(control.isNewSaturation());
    control.clearOverflowLogs();
    EXPECT_FALSE(control.isNewSaturation());
    ++log.saturations;
    control.reportMathEvents();
    EXPECT_EQ(listener.heard, "ozs");

    ++log.overflows;
    ++log.saturations;
    // The overflow counts as told before the listener throws, so the next report, with `refuses`
    // still set, passes it by and delivers only the pending saturation.
    listener.refuses = true;
    EXPECT_THROW(control.reportMathEvents(), std::runtime_error);
    control.reportMathEvents();
    EXPECT_EQ(listener.heard, "ozss");

    control.setMathLogger(nullptr);
    // Without a logger the event is still marked as told, so it isn't new afterwards.
    ++log.saturations;
    control.reportMathEvents();
    EXPECT_FALSE(control.isNewSaturation());
    EXPECT_EQ(listener.heard, "ozss");
    EXPECT_EQ(client.getFxpLogs()->overflows, 0u);
    EXPECT_EQ(client.getFxpLogs()->saturations, 5u);
}

TEST(MathControl, SharesItsClientWithCopies)
{
    MathControl control;
    MathControl copy = control;
    ++logOf(control).overflows;
    EXPECT_TRUE(copy.isNewOverflow());
    copy.reportMathEvents();
    EXPECT_FALSE(copy.isNewOverflow());
    EXPECT_TRUE(control.isNewOverflow());
}

TEST(MathControl, WithoutAClientIsBoundToNoTarget)
{
    const MathControl none(nullptr, MathMode(FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE), nullptr);
    for (MathControl const& control : {none, MathControl(), MathControl::createFullPrecisionNearSatMathControl()})
        EXPECT_TRUE(control.getBlockProperties().getFxpClientProp()->getProductionHardware()->isHWDeviceTypeASIC());
    EXPECT_EQ(none.getMathMode().rounding, FXP_ROUND_CEIL);
    EXPECT_EQ(MathControl().getMathMode().rounding, FXP_ROUND_FLOOR);
    EXPECT_EQ(MathControl().getMathMode().overflow, FXP_OVERFLOW_WRAP);
}

} // namespace
