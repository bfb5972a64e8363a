#include <ktvarnex/fx1/fxp_util/scalar/scalarEntryPoints.h>

#include "fx1/fxp_util/blockClients.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <memory>

namespace {

constexpr fxpOperationChoices kNearest = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

TEST(ScalarConversion, LogsAndWritesUnlessTheClientStopsIt)
{
    const fxpDataTypeProp in = makeFixedPoint(true, 16), out = makeFixedPoint(true, 8, 1);
    const std::int16_t fitting = 7, tooLarge = 300;
    std::int8_t stored = 0;
    fxpBlockProperties block;
    const auto renewClient = [&] {
        block.setFxpClientProp(new StoppingClient(false));
        fxpLogStruct_Init(&block, 0, false);
    };
    renewClient();
    EXPECT_EQ(fxpScConvert_WithErrmsg(&block, &stored, &out, &fitting, &in, &kNearest), nullptr);
    EXPECT_EQ(stored, 4);
    EXPECT_EQ(block.getFxpClientProp()->getFxpLogs()->maximum, 8.0);

    const DiagnosticRecorder recorder;
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
        fxpScConvert_WithErrmsg(&block, &stored, &out, &tooLarge, &in, &kNearest));
    EXPECT_NE(diagnostic, nullptr);
    renewClient();
    EXPECT_EQ(fxpScConvert(&block, &stored, &out, &tooLarge, &in, &kNearest), 1);
    EXPECT_EQ(recorder.messages().size(), 2u);
    EXPECT_EQ(recorder.living(), 1); // only the one that was returned

    block.getFxpClientProp()->setHoldErrorFlag();
    EXPECT_EQ(fxpScConvert_WithErrmsg(&block, &stored, &out, &fitting, &in, &kNearest), nullptr);
    EXPECT_EQ(stored, 4);
}

} // namespace
