/*
 * Checks Integer against Wide, a plain big integer that serves as the reference. The tests draw
 * operands from numbers(), which builds each value twice by the same steps, once in each class.
 * They apply an operation to both halves and compare the results through wide(). Bit operations
 * are compared modulo a power of two, where negative values have a plain nonnegative form.
 */
#include "mpr/exact/Integer.h"

#include "mpr/exact/plainValue.h"
#include "ownNames.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

struct Number {
    Integer integer;
    Wide plain;
};

Wide floorShifted(Wide const& aValue, int aCount)
{
    // The division truncates towards zero, so a negative value with a remainder comes out one too
    // high. For -5 and a count of 1, cut is -2, and -4 > -5 lowers it to -3.
    const Wide unit = Wide(1) << aCount, cut = aValue / unit;
    return cut * unit > aValue ? cut - 1 : cut;
}

/// Returns values on both sides of each length at which the representation changes, and some random ones.
std::vector<Number> numbers()
{
    std::vector<Number> result = {{0, 0}};
    for (const int length : {0, 1, 2, 62, 63, 64, 65, 126, 127, 128, 129, 191, 255, 256, 257, 400}) {
        Number power{1, 1};
        for (int bit = 0; bit < length; ++bit) power = {power.integer + power.integer, power.plain + power.plain};
        for (const int aside : {-1, 0, 1}) {
            const Number number{power.integer + aside, power.plain + aside};
            result.push_back(number);
            result.push_back({Integer(0) - number.integer, -number.plain});
        }
    }
    std::mt19937_64 random(1);
    for (int words = 1; words <= 6; ++words) {
        // Each round multiplies by a signed 64-bit factor, so the number grows by about a word and
        // may change its sign. The fixed seed makes repeated calls return the same list.
        Number number{-1, -1};
        for (int word = 0; word < words; ++word) {
            const std::int64_t factor = std::int64_t(random());
            number = {number.integer * factor + 1, number.plain * factor + 1};
        }
        result.push_back(number);
    }
    return result;
}

TEST(Integer, ComputesLikeAPlainOne)
{
    for (auto const& [left, plainLeft] : numbers())
        for (auto const& [right, plainRight] : numbers()) {
            SCOPED_TRACE(plainLeft.str() + " and " + plainRight.str());
            ASSERT_EQ(wide(left + right), plainLeft + plainRight);
            ASSERT_EQ(wide(left - right), plainLeft - plainRight);
            ASSERT_EQ(wide(left * right), plainLeft * plainRight);
            if (plainRight != 0) {
                ASSERT_EQ(wide(left / right), plainLeft / plainRight);
                ASSERT_EQ(wide(left % right), plainLeft % plainRight);
            }
            ASSERT_EQ(left < right, plainLeft < plainRight);
            ASSERT_EQ(left == right, plainLeft == plainRight);
        }
}

TEST(Integer, KnowsItsBits)
{
    const Wide end = Wide(1) << 128;
    for (auto const& [number, expected] : numbers()) {
        SCOPED_TRACE(expected);
        EXPECT_EQ(wide(-number), -expected);
        EXPECT_EQ(wide(~number), -expected - 1);
        for (const int count : {0, 1, 63, 64, 100, 127, 128, 300}) {
            EXPECT_EQ(wide(number << count), expected * (Wide(1) << count)) << count;
            EXPECT_EQ(wide(number >> count), floorShifted(expected, count)) << count;
        }
        // The remainder takes the sign of the dividend, so end is added and reduced again: -1
        // becomes 2^128 - 1.
        EXPECT_EQ(Wide(Uint128(number.lowBits128())), (expected % end + end) % end);
        // Zero has no highest or lowest set bit for msb and lsb to find. Both are taken from the
        // magnitude: -4 has length 3 and 2 trailing zeros.
        if (expected != 0) {
            EXPECT_EQ(number.length(), std::int64_t(msb(abs(expected))) + 1);
            EXPECT_EQ(number.trailingZeros(), std::int64_t(lsb(abs(expected))));
        }
    }
}

TEST(Integer, ReadsStoredIntegers)
{
    // The same stored bits are read twice; the flag decides whether the top bit is a sign.
    EXPECT_EQ(wide(Integer::ofStored(-1, true)), -1);
    EXPECT_EQ(wide(Integer::ofStored(-1, false)), (Wide(1) << 128) - 1);
    EXPECT_EQ(wide(Integer::ofStored(5, false)), 5);
}

TEST(Integer, HasTheBitsOfTwosComplement)
{
    // Modulo 2^1024 no number is negative.
    const Wide modulus = Wide(1) << 1024;
    const auto bitsOfPlain = [&](Wide const& aValue) { return aValue < 0 ? aValue + modulus : aValue; };
    const std::vector<Number> all = numbers();
    for (std::size_t index = 0; index < all.size(); ++index) {
        Number const& left = all[index];
        const Wide leftBits = bitsOfPlain(left.plain);
        for (const std::size_t count : {1, 2, 3, 16}) {
            // The filler 77 shows up in the comparisons below if toChunks leaves a chunk
            // unwritten, such as one above a short number that needs sign bits.
            std::vector<std::uint64_t> chunks(count, 77);
            left.integer.toChunks(chunks);
            const Wide end = Wide(1) << (64 * count), kept = leftBits % end;
            ASSERT_EQ(chunks[0], std::uint64_t(kept % (Wide(1) << 64)));
            ASSERT_EQ(wide(Integer::ofChunks(chunks, false)), kept);
            // The top bit of the last chunk is the sign: with one chunk, 2^64 - 1 reads as -1.
            ASSERT_EQ(wide(Integer::ofChunks(chunks, true)), kept < end / 2 ? kept : kept - end);
        }
        // Pairs a number with those whose index has the same remainder modulo 3, itself included,
        // which is about a third of all pairs.
        for (std::size_t other = index % 3; other < all.size(); other += 3) {
            Number const& right = all[other];
            ASSERT_EQ(bitsOfPlain(wide(left.integer & right.integer)), leftBits & bitsOfPlain(right.plain));
            ASSERT_EQ(bitsOfPlain(wide(left.integer | right.integer)), leftBits | bitsOfPlain(right.plain));
            ASSERT_EQ(bitsOfPlain(wide(left.integer ^ right.integer)), leftBits ^ bitsOfPlain(right.plain));
        }
    }
}

} // namespace
