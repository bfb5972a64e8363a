/*
 * Checks that a broken invariant reports its place and ends the process, unless a handler throws
 * instead.
 */
#include "platform/brokenInvariant.h"

#include <ktplatform/exception.h>

#include <gtest/gtest.h>

TEST(Terminate, SaysWhereAndEndsTheProcess)
{
    EXPECT_DEATH(foundation::core::diag::terminate("a > 0", "mpr/shift", 12, "int shift(int)"),
                 "mpr/shift:12: int shift\\(int\\): .*a > 0");
    // A handler that returns must not let execution go on. The death test runs the block in a
    // child process, so this handler never replaces the one here.
    EXPECT_DEATH(
        {
            ktvarnex::setTerminateHandler([](const char*, const char*, int, const char*) {});
            fl_diag_terminate("the handler returns", "", 0, "");
        },
        "");
}

TEST(Terminate, LetsATestSurvive)
{
    const InvariantsThrow guard;
    try {
        fl_diag_terminate("a > 0", "mpr/shift", 12, "int shift(int)");
    } catch (const BrokenInvariant& broken) {
        EXPECT_STREQ(broken.what(), "a > 0");
    }
}
