/*
 * Checks bitwise operations on fat values and the access to single 32-bit words of a stored
 * number. Both rest on the type's length: operations change the words that the type occupies and
 * leave the rest, while word access extends the sign on reading and cuts the value to the type on
 * writing.
 */
#include <ktvarnex/fx1/fxp_util/scalar/bitwise.h>

#include "fx1/fxp_util/scalar/bitRegions.h"
#include "ownNames.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using Words = std::array<std::uint32_t, 4>;

// With 0xC = 1100 and 0xA = 1010 in binary, AND gives 8, XOR gives 6 and the inverted second
// operand ends in 5, so no result can be mistaken for the untouched 0xC. A 33-bit type takes two
// words, and a boolean takes one even when its type states 64 bits.
TEST(Bitwise, ChangesTheWordsOfTheType)
{
    const fxpScalarOversized first = {{0xC, 0xC, 0xC, 0xC}}, second = {{0xA, 0xA, 0xA, 0xA}};
    const struct {
        fxpDataTypeProp type;
        int words;
    } cases[] = {
        {makeFixedPoint(true, 32), 1},
        {makeFixedPoint(false, 33), 2},
        {makeFixedPoint(true, 128), 4},
        {kDoubleType, 2},
        {makeType(FXP_MODE_BOOLEAN, false, 64), 1},
    };
    for (auto const& [type, words] : cases) {
        fxpScalarOversized both = first, either = first, inverted = first;
        fxp_FATPT_BitwiseAndEqual(&both, &second, &type);
        fxp_FATPT_BitwiseXorEqual(&either, &second, &type);
        fxp_FATPT_BitwiseNot(&inverted, &second, &type);
        for (int word = 0; word < 4; ++word) {
            SCOPED_TRACE(testing::Message() << "mode " << type.mode << ", word " << word);
            const bool isChanged = word < words;
            EXPECT_EQ(both.FixPt[word], isChanged ? 0x8u : 0xCu);
            EXPECT_EQ(either.FixPt[word], isChanged ? 0x6u : 0xCu);
            EXPECT_EQ(inverted.FixPt[word], isChanged ? 0xFFFFFFF5u : 0xCu);
        }
    }
}

// The 40 bits of -2 fill the first word and 8 bits of the second. Read as signed, the 0xFF becomes
// a word of ones, and so do the zero words behind it and index 9, which lies outside the array.
// Read as unsigned, the words come back as stored.
TEST(Bitwise, ReadsWordsBeyondTheTypeAsItsSign)
{
    const Words minusTwo = {0xFFFFFFFE, 0xFF, 0, 0};
    const fxpDataTypeProp asSigned = makeFixedPoint(true, 40), asUnsigned = makeFixedPoint(false, 40);
    const Words signedWords = {~1u, ~0u, ~0u, ~0u};
    for (unsigned word = 0; word < 4; ++word) {
        EXPECT_EQ(fxpGetU32BitRegionOfWords(minusTwo.data(), &asSigned, word), signedWords[word]);
        EXPECT_EQ(fxpGetU32BitRegionOfWords(minusTwo.data(), &asUnsigned, word), minusTwo[word]);
    }
    EXPECT_EQ(fxpGetU32BitRegionOfWords(minusTwo.data(), &asSigned, 9), ~0u);
}

// Word 1 of a 40-bit type has 8 bits left, so 0x180 is stored as 0x80, and the returned word is
// what a read would give, with the sign extended for the signed type. Writing this top word also
// clears the words behind it, whereas writing word 0 leaves them. An index of 4 changes nothing.
TEST(Bitwise, WritesWordsWithinTheType)
{
    constexpr Words kBefore = {1, 2, 3, 4};
    const struct {
        fxpDataTypeProp type;
        unsigned value, index;
        Words expected;
        unsigned read;
    } cases[] = {
        {makeFixedPoint(true, 40), 0xABC, 0, {0xABC, 2, 3, 4}, 0xABC},
        {makeFixedPoint(true, 40), 0x180, 1, {1, 0x80, 0, 0}, 0xFFFFFF80},
        {makeFixedPoint(false, 40), 0x180, 1, {1, 0x80, 0, 0}, 0x80},
        {makeFixedPoint(true, 128), 5, 4, kBefore, 0},
        {kBooleanType, 5, 0, {1, 0, 0, 0}, 1},
        {kBooleanType, 5, 4, kBefore, 0},
    };
    for (auto const& [type, value, index, expected, read] : cases) {
        SCOPED_TRACE(testing::Message() << type.wordLength << " bits, word " << index);
        // The fifth word is a guard that must stay unchanged.
        std::uint32_t words[5] = {1, 2, 3, 4, 77};
        EXPECT_EQ(fxpSetU32BitRegionOfWords(words, &type, value, index), read);
        EXPECT_EQ((Words{words[0], words[1], words[2], words[3]}), expected);
        EXPECT_EQ(words[4], 77u);
    }
}

} // namespace
