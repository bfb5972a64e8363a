/*
 * Reads and writes stored values in pieces of 32 bits, called regions, with region 0 the lowest.
 * Each row fills a container from literal regions, calls the library on its raw bytes, and
 * compares the piece returned or the whole container afterwards. Regions beyond the word count as
 * an extension of its sign when read, and a write to them must leave the bytes as they were.
 */
#include "type_basic/shortTypes.h"

#include <ktvarnex/fx1/fxp_util/elementwise/thinRegions.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <vector>

namespace {

using Regions = std::array<unsigned int, 5>;
constexpr unsigned int kOnes = ~0U;

/// A container of exactly its size, with the lowest bytes of the regions.
std::vector<char> containerOf(fxpDataTypeProp const& aType, Regions const& aRegions)
{
    // The vector ends where the container does, so an access to a region beyond it would leave the
    // allocation. Copying the first bytes gives the lowest ones on a little-endian machine.
    std::vector<char> container(fxpDataTypeProp_GetSize(&aType));
    std::memcpy(container.data(), aRegions.data(), container.size());
    return container;
}

TEST(ThinRegions, AreReadWithTheSignOfTheContainer)
{
    // The sign of s(12) is taken from bit 15 of its two bytes, not from bit 11: 0x0ABC stays
    // 0xABC, and 0x8123 becomes 0xFFFFF123. A negative single is extended with ones, a double with
    // zeros.
    const struct {
        fxpDataTypeProp type;
        Regions stored, expected;
    } cases[] = {{s(8), {0xFE}, {kOnes - 1, kOnes, kOnes, kOnes, kOnes}},
                 {u(8), {200}, {200}},
                 {u(12), {0xFABC}, {0xABC}},
                 {s(12), {0x0ABC}, {0xABC}},
                 {s(12), {0x8123}, {0xFFFFF123, kOnes, kOnes, kOnes, kOnes}},
                 {s(40), {5, 0x80000001}, {5, 0xFFFFFF81, kOnes, kOnes, kOnes}},
                 {u(40), {5, 0x80000001}, {5, 0x80000001}},
                 {s(65), {1, 2, 1, 0x80000000}, {1, 2, kOnes, kOnes, kOnes}},
                 {s(128), {1, 2, 3, 4}, {1, 2, 3, 4}},
                 {kSingleType, {0xBF800000}, {0xBF800000, kOnes, kOnes, kOnes, kOnes}},
                 {kDoubleType, {0, 0x80000000}, {0, 0x80000000}},
                 {scaledDouble(s(100)), {7, 0xBFF00000}, {7, 0xBFF00000, kOnes, kOnes, kOnes}}};
    for (auto const& row : cases)
        for (unsigned int region = 0; region < 5; ++region)
            EXPECT_EQ(fxpGetU32BitRegion(containerOf(row.type, row.stored).data(), &row.type, region),
                      row.expected[region])
                << "row " << &row - cases << ", region " << region;
}

TEST(ThinRegions, AreWrittenWithinTheWord)
{
    // A value is cut to the word before it is extended: 0xF7FF in s(12) leaves 0x7FF, whose bit 11
    // is 0. Writing 2 to region 2 of s(66) sets its top two bits to 10, which is negative, so the
    // rest of the container is filled with ones.
    const struct {
        fxpDataTypeProp type;
        unsigned int region, value, returned;
        Regions expected;
    } cases[] = {{s(16), 0, 0x18000, 0xFFFF8000, {0x8000}},
                 {s(12), 0, 0xF7FF, 0x7FF, {0x7FF}},
                 {u(12), 0, 0xFFFF, 0xFFF, {0xFFF}},
                 {kBooleanType, 0, 4, 1, {1}},
                 {s(8), 1, 0, kOnes, {0x81}},
                 {u(32), 1, 5, 0, {0x81}},
                 {s(40), 0, 9, 9, {9, 2}},
                 {s(40), 1, 0x80, 0xFFFFFF80, {0x81, 0xFFFFFF80}},
                 {s(66), 2, 2, kOnes - 1, {0x81, 2, kOnes - 1, kOnes}},
                 {u(66), 2, kOnes, 3, {0x81, 2, 3, 0}},
                 {s(66), 3, 9, 0, {0x81, 2, 3, 4}},
                 {s(128), 1, 9, 9, {0x81, 9, 3, 4}},
                 {scaledDouble(s(100)), 2, 9, 0, {0x81, 2}}};
    for (auto const& row : cases) {
        std::vector<char> container = containerOf(row.type, {0x81, 2, 3, 4});
        // The function takes the value before the region, the reverse of the order in the rows.
        EXPECT_EQ(fxpSetU32BitRegion(container.data(), &row.type, row.value, row.region), row.returned)
            << "row " << &row - cases;
        EXPECT_EQ(container, containerOf(row.type, row.expected)) << "row " << &row - cases;
    }
}

} // namespace
