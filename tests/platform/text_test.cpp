/*
 * Checks that numbers are written and read with a point whatever the C locale says, in the fewest
 * digits that read back as the same value, and that the bounded functions keep to their buffers.
 */
#include <ktplatform/text.h>

#include "platform/commaLocale.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <limits>

namespace {

TEST(Text, KeepsThePointInAnyLocale)
{
    const CommaLocale comma;
    char text[16];
    std::snprintf(text, sizeof text, "%g", 0.5);
    // Proves that the comma locale took effect; without it the checks below would pass for
    // nothing.
    ASSERT_STREQ(text, "0,5");

    EXPECT_EQ(utSNprintf(text, sizeof text, "%s %.*g", "x", 4, 0.5), 5);
    EXPECT_STREQ(text, "x 0.5");
    EXPECT_EQ(ut_strtod("0.5", nullptr, utGetFpcContext()), 0.5);
    EXPECT_EQ(TszgkFltToAscii().writeDoubleFltDefaultCompact(0.1), "0.1");

    std::snprintf(text, sizeof text, "%g", 0.5);
    EXPECT_STREQ(text, "0,5") << "the host's locale must stay";
}

TEST(Text, WritesNumbersThatTheHostReadsBack)
{
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    const struct {
        double value;
        char const *asDouble, *asSingle;
    } cases[] = {
        {0.1, "0.1", "0.1"},
        {1.0 / 3, "0.3333333333333333", "0.33333334"},
        {-0.0, "-0", "-0"},
        {-1e30, "-1e+30", "-1e+30"},
        {0x1.5c87fap-84, "7.038530691851209e-26", "7.0385307e-26"}, // seven digits don't survive the way over a double
        {kInfinity, "Inf", "Inf"},
        {-kInfinity, "-Inf", "-Inf"},
        {-std::numeric_limits<double>::quiet_NaN(), "NaN", "NaN"},
    };
    for (auto const& [value, asDouble, asSingle] : cases) {
        // The same value needs fewer digits as a float: a third takes 16 as double but 8 as
        // single.
        EXPECT_EQ(tssv_dtoa_fitools(value), asDouble);
        EXPECT_EQ(tssv_stoa_fitools(float(value)), asSingle);
    }
}

TEST(Text, StaysInItsBuffer)
{
    char text[] = "........";
    // Size 4 leaves room for three digits and the zero, yet the result is the full length, 5. The
    // dots behind show that nothing more was written.
    EXPECT_EQ(utSNprintf(text, 4, "%d", 12345), 5);
    EXPECT_EQ(std::string(text, 8), std::string("123\0....", 8));
    // Here the result is the number of characters copied, not the length of the source.
    EXPECT_EQ(utStrncpy(text, "abcdef", 6), 5u);
    EXPECT_EQ(std::string(text, 8), std::string("abcde\0..", 8));
    // With size 0 not even the terminating zero may be written.
    EXPECT_EQ(utStrncpy(text, "xy", 0), 0u);
    EXPECT_EQ(text[0], 'a');
}

} // namespace
