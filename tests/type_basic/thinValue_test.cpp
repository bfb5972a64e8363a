/*
 * Checks the conversion between thin values, stored in the smallest fitting container of 1 to 16
 * bytes, and fat ones with four 32-bit chunks, and the real-world value computed from either.
 * Widening masks an integer to its word, and narrowing extends it again to fill the container.
 * Floating-point values are held as a double while fat and rounded when written back. The byte
 * tables list the lowest byte first, so they presume a little-endian host.
 */
#include <ktvarnex/type_basic/thinValue.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/Int128.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <string>
#include <vector>

namespace {

using Bytes = std::vector<std::uint8_t>;
using Chunks = std::array<std::uint32_t, 4>;

fxpScalarOversized widen(fxpDataTypeProp const& aType, Bytes const& aThin)
{
    // Starting from nines shows whether widening writes all the chunks, including those that have
    // to become zero.
    fxpScalarOversized fat = {{9, 9, 9, 9}};
    fhpReformatThin2Fat(&fat, &aType, aThin.data());
    return fat;
}

TEST(ThinValue, KeepsStoredIntegersMaskedAndWritesThemExtended)
{
    const Bytes minusOne16(16, 0xFF);
    const Bytes counting = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
    struct Case {
        fxpDataTypeProp type;
        Bytes thin;
        Chunks chunks;
        Bytes written;
    };
    // 0xF3 cut to 5 bits is 0x13; its top bit is set, so the signed type writes 0xF3 back and the
    // unsigned one 0x13. With 99 bits, the top chunk keeps 99 - 96 = 3 bits: 0x100F0E0D & 7 = 5.
    for (const auto& [type, thin, chunks, written] : std::vector<Case>{
             {makeFixedPoint(true, 5), {0xF3}, {0x13}, {0xF3}},
             {makeFixedPoint(true, 5), {0x13}, {0x13}, {0xF3}}, // bits above the word are ignored
             {makeFixedPoint(false, 5), {0xF3}, {0x13}, {0x13}},
             {makeFixedPoint(true, 9), {0x00, 0x01}, {0x100}, {0x00, 0xFF}},
             {makeFixedPoint(true, 17), {0x00, 0x00, 0x01, 0x00}, {0x10000}, {0x00, 0x00, 0xFF, 0xFF}},
             {makeFixedPoint(true, 32), {4, 3, 2, 0x81}, {0x81020304}, {4, 3, 2, 0x81}},
             {makeFixedPoint(true, 40), Bytes(8, 0xFF), {~0U, 0xFF}, Bytes(8, 0xFF)},
             {makeFixedPoint(false, 64),
              {1, 2, 3, 4, 5, 6, 7, 0x88},
              {0x04030201, 0x88070605},
              {1, 2, 3, 4, 5, 6, 7, 0x88}},
             {makeFixedPoint(true, 65), minusOne16, {~0U, ~0U, 1}, minusOne16},
             {makeFixedPoint(false, 99),
              counting,
              {0x04030201, 0x08070605, 0x0C0B0A09, 5},
              {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 5, 0, 0, 0}},
             {makeFixedPoint(true, 128), counting, {0x04030201, 0x08070605, 0x0C0B0A09, 0x100F0E0D}, counting},
             {kBooleanType, {1}, {1}, {1}},
             {makeType(FXP_MODE_HALF, true, 32), {0xFE, 0xFF, 0xFF, 0xFF}, {~1U}, {0xFE, 0xFF, 0xFF, 0xFF}},
         }) {
        SCOPED_TRACE(std::to_string(type.wordLength) + " bits, first byte " + std::to_string(thin[0]));
        const auto fat = widen(type, thin);
        EXPECT_EQ((Chunks{fat.FixPt[0], fat.FixPt[1], fat.FixPt[2], fat.FixPt[3]}), chunks);

        // One byte in front misaligns the container; the bytes around it must keep their 0xAA.
        Bytes buffer(18, 0xAA), expected = buffer;
        std::copy(written.begin(), written.end(), expected.begin() + 1);
        fhpReformatFat2Thin(buffer.data() + 1, &fat, &type);
        EXPECT_EQ(buffer, expected);
    }
}

TEST(ThinValue, WidensNumbersExactlyAndNarrowsThemToTheNearest)
{
    struct Case {
        fxpDataTypeProp type;
        Bytes oneAndAHalf;
        double wider;
    };
    // The added amounts are a quarter of a step at 1.5 (2^-10 for half, 2^-23 for single), so
    // narrowing must return to the same bytes. The scaled double's exponent 3 plays no part, as
    // only the stored number is converted.
    for (const auto& [type, thin, wider] : std::vector<Case>{
             {kHalfType, {0x00, 0x3E}, 1.5 + 0x1p-12},
             {kSingleType, {0, 0, 0xC0, 0x3F}, 1.5 + 0x1p-25},
             {kDoubleType, {0, 0, 0, 0, 0, 0, 0xF8, 0x3F}, 1.5},
             {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 3), {0, 0, 0, 0, 0, 0, 0xF8, 0x3F}, 1.5},
         }) {
        auto fat = widen(type, thin);
        EXPECT_EQ(fat.FltPt, 1.5) << type.mode;
        // The double fills the two lower chunks; the upper two must not keep their nines.
        EXPECT_EQ(fat.FixPt[2] | fat.FixPt[3], 0U) << type.mode;

        fat.FltPt = wider;
        Bytes written(thin.size());
        fhpReformatFat2Thin(written.data(), &fat, &type);
        EXPECT_EQ(written, thin) << type.mode;
    }
}

Bytes container(Int128 aStored)
{
    // Supplies 16 bytes whatever the type; shorter types read just the first ones, which hold the
    // low bits on a little-endian host.
    Bytes bytes(16);
    std::memcpy(bytes.data(), &aStored, 16);
    return bytes;
}

TEST(RealWorldValue, AppliesTheScalingOfEachType)
{
    const Int128 one = 1;
    struct Case {
        fxpDataTypeProp type;
        Int128 stored;
        double expected;
    };
    // The value is stored * slope * 2^exponent + bias: -3 * 1.5 * 2 + 100 = 91. In the 96-bit row,
    // 2^42 is half a step of a double near 2^95, and the final 1 would tip it upwards had it not
    // been lost earlier. In the last rows 2^exponent alone overflows or underflows, yet 0 must
    // still give the bias rather than NaN, and 128 * 2^-1080 must give 2^-1073 rather than 0.
    for (const auto& [type, stored, expected] : std::vector<Case>{
             {makeFixedPoint(true, 8, -4), -10, -0.625},
             {makeFixedPoint(false, 8, -4), 246, 15.375},
             {makeFixedPoint(true, 8, 1, 1.5, 100), -3, 91},
             {makeFixedPoint(true, 5), 0x13, -13},
             {makeFixedPoint(true, 32), -(one << 31), -0x1p31},
             {makeFixedPoint(true, 40, -39), -(one << 39), -1},
             {makeFixedPoint(false, 64), -1, 0x1p64},
             {makeFixedPoint(true, 100, -98, 1.25, 0.5), -(one << 99), -2},
             {makeFixedPoint(true, 128), one << 127, -0x1p127},
             {kBooleanType, 1, 1},
             // The lower 64 bits round to a tie first, and the tie goes to the even neighbour.
             {makeFixedPoint(false, 96), (one << 95) + (one << 63) + (one << 42) + 1, 0x1p95 + 0x1p63},
             // These slopes lie outside the range of normal doubles.
             {makeFixedPoint(true, 8, 2000, 1.5, 7), 0, 7},
             {makeFixedPoint(true, 8, 2000), -1, -INFINITY},
             {makeFixedPoint(false, 8, -1080), 128, 0x1p-1073},
             {makeFixedPoint(false, 100, -1160), one << 99, 0x1p-1061},
             {makeFixedPoint(false, 8, -2000), 255, 0},
         }) {
        SCOPED_TRACE(std::to_string(type.wordLength) + " bits, exponent " + std::to_string(type.fixedExponent));
        const Bytes thin = container(stored);
        EXPECT_EQ(fxpScGetRealWorldValue(nullptr, thin.data(), &type), expected);
        const auto fat = widen(type, thin);
        // The route through the fat form has to give exactly the same double as reading the thin
        // bytes directly.
        EXPECT_EQ(fhpConvertFat2RwvDbl(&fat, &type), expected);
    }
}

TEST(RealWorldValue, ScalesOnlyScaledDoubles)
{
    const double stored = -2.5;
    // The scaled double gives -2.5 * 1.5 * 8 + 1 = -29. The plain double also carries an exponent
    // and a bias, which must be ignored.
    const auto scaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 3, 1.5, 1), plain = [] {
        auto type = kDoubleType;
        type.fixedExponent = 3;
        type.bias = 1;
        return type;
    }();
    EXPECT_EQ(fxpScGetRealWorldValue(nullptr, &stored, &scaled), -29);
    EXPECT_EQ(fxpScGetRealWorldValue(nullptr, &stored, &plain), -2.5);
}

} // namespace
