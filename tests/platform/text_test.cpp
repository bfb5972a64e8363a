#include <ktplatform/text.h>

#include <gtest/gtest.h>

#include <clocale>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <limits>
#include <unistd.h>

namespace {

/// Lets the C library write "0,5". Machines rarely have such a locale installed, so the one category that matters is
/// written as a file of its own: header, offsets, texts.
class CommaLocale {
public:
    CommaLocale()
    {
        const std::filesystem::path folder = fRoot / "comma";
        std::filesystem::create_directories(folder);
        const std::uint32_t header[] = {0x20031114, 6, 32, 34, 35, 36, 40, 44};
        const char texts[] = ",\0\0\0,\0\0\0\0\0\0\0ANSI_X3.4-1968";
        std::ofstream(folder / "LC_NUMERIC", std::ios::binary)
            .write(reinterpret_cast<const char*>(header), sizeof header)
            .write(texts, sizeof texts);
        setenv("LOCPATH", fRoot.c_str(), 1);
        std::setlocale(LC_NUMERIC, "comma");
    }
    ~CommaLocale()
    {
        std::setlocale(LC_NUMERIC, "C");
        unsetenv("LOCPATH");
        std::filesystem::remove_all(fRoot);
    }

private:
    std::filesystem::path fRoot = std::filesystem::path(testing::TempDir()) / ("locale" + std::to_string(getpid()));
};

TEST(Text, KeepsThePointInAnyLocale)
{
    const CommaLocale comma;
    char text[16];
    std::snprintf(text, sizeof text, "%g", 0.5);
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
        EXPECT_EQ(tssv_dtoa_fitools(value), asDouble);
        EXPECT_EQ(tssv_stoa_fitools(float(value)), asSingle);
    }
}

TEST(Text, StaysInItsBuffer)
{
    char text[] = "........";
    EXPECT_EQ(utSNprintf(text, 4, "%d", 12345), 5);
    EXPECT_EQ(std::string(text, 8), std::string("123\0....", 8));
    EXPECT_EQ(utStrncpy(text, "abcdef", 6), 5u);
    EXPECT_EQ(std::string(text, 8), std::string("abcde\0..", 8));
    EXPECT_EQ(utStrncpy(text, "xy", 0), 0u);
    EXPECT_EQ(text[0], 'a');
}

} // namespace
