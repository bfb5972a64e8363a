/*
 * Checks that doubles are written briefly yet read back as the same value, and that the trimming
 * helpers remove only zeros without meaning. Fixed cases settle the notation, and random values
 * test the round trip.
 */
#include "util/shortestText.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <limits>
#include <random>

namespace {

TEST(ShortestText, WritesTheFewestDigitsThatReadBack)
{
    const double infinity = std::numeric_limits<double>::infinity();
    // Whole numbers appear in full up to the largest double below 2^63, while -2^63 already takes
    // exponent form.
    const std::pair<double, const char*> cases[] = {
        {0.1, "0.1"},
        {-2.5, "-2.5"},
        {0.1 + 0.2, "0.30000000000000004"},
        {1.5e20, "1.5e+20"},
        {1e-5, "1e-5"},
        {1e-100, "1e-100"},
        {5e-324, "4.941e-324"}, // four digits at least
        {-0.0, "0"},
        {100, "100"},
        {0x1.fffffffffffffp62, "9223372036854774784"},
        {-0x1p63, "-9.223372036854776e+18"},
        {infinity, "infinity"},
        {-infinity, "-infinity"},
        {-std::nan(""), "NaN"},
    };
    for (const auto& [value, expected] : cases) EXPECT_EQ(fhpDoubleToShortestText(value), expected);
    EXPECT_EQ(fhpDoubleToSpecialText(-0x1p63), "notSpecialDbl");
    EXPECT_EQ(fhpDoubleToSpecialText(0.5), "notSpecialDbl");

    std::mt19937_64 random(1);
    for (int i = 0; i < 1000; ++i) {
        // Powers from -1110 to 989 applied to 64-bit integers reach from subnormals up to
        // infinity, whose text `strtod` also reads.
        const double value = std::ldexp(double(random()), int(random() % 2100) - 1110);
        const std::string text = fhpDoubleToShortestText(value);
        EXPECT_EQ(std::strtod(text.c_str(), nullptr), value) << text;
    }
}

TEST(ShortestText, DropsIdleZeros)
{
    struct TrimCase {
        const char *text, *fraction, *exponent;
    };
    for (const auto& [text, fraction, exponent] : {
             TrimCase{"2.500", "2.5", "2.500"},
             {"3.000", "3", "3.000"},
             {"100", "100", "100"},
             {"1.200e+050", "1.2e+050", "1.200e+50"},
             {"1.000E-05", "1E-05", "1.000E-5"},
             {"1e10", "1e10", "1e10"},
         }) {
        // Both helpers edit the string in place, so the second one needs a fresh copy.
        std::string trimmed = text;
        trimFractionZeros(trimmed);
        EXPECT_EQ(trimmed, fraction);
        trimmed = text;
        trimExponentZeros(trimmed);
        EXPECT_EQ(trimmed, exponent);
    }
}

} // namespace
