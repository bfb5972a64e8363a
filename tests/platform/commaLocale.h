#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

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
