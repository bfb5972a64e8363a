/*
 * Checks two models of the integer widths that a target offers: a microprocessor with a short list
 * and an ASIC with each width from 1 to 128. Both are queried through their common base class for
 * containers, next larger widths and multiword use, walked with iterators, and searched with a
 * predicate. Further tests add and remove widths and watch which one counts as the int. The last
 * test compares models and their hashes.
 */
#include <ktvarnex/client/HWIntegerWordLengths.h>

#include "ownNames.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

namespace {

using Widths = std::vector<unsigned int>;

// Collects the widths from aFrom up to, but not including, aEnd. Both must come from the same
// model and aEnd must be reachable from aFrom, since equality is the loop's only stop.
Widths walk(WordLengthIterator aFrom, WordLengthIterator const& aEnd)
{
    Widths widths;
    for (; !(aFrom == aEnd); ++aFrom) widths.push_back(*aFrom);
    return widths;
}

Widths all(HWIntegerWordLengths const& aModel)
{
    return walk(aModel.beginElementIterator(), aModel.endElementIterator());
}

// Accepts a width at or above the limit. find_first calls it through the base class.
struct AtLeast : WordLengthBasePredicate {
    explicit AtLeast(unsigned int aLimit) : fLimit(aLimit) {}
    bool operator()(unsigned int aWidth) override { return aWidth >= fLimit; }
    unsigned int fLimit;
};

} // namespace

TEST(IntegerWordLengths, AnswerForEachWidth)
{
    MicroIntegerWordLengths micro(8, 16, 32, 32);
    AsicIntegerWordLengths asic;
    // On the microprocessor, 17 bits go into a container of 32, the next width on offer; 33 bits
    // need two words of 32 and so get 64. 64 bits are multiword but not emulated, because they
    // fill both words. The ASIC gives 5 bits a container of 5, or 32 when the search starts at
    // int, and only widths above its largest, such as 130, are multiword.
    struct {
        HWIntegerWordLengths& model;
        unsigned int width;
        unsigned int container, containerFromInt, next, nextFromInt, nextMultiWord;
        bool isMultiWord, isEmulated, isBuiltIn;
    } const cases[] = {
        // clang-format off
        { micro,   4,     8,  32,     8,  32,    32,    false, true,  false },
        { micro,   8,     8,  32,    16,  32,    32,    false, false, true  },
        { micro,  17,    32,  32,    32,  32,    32,    false, true,  false },
        { micro,  32,    32,  32,    32,  32,    64,    false, false, true  },
        { micro,  33,    64,  64,    32,  32,    64,    true,  true,  false },
        { micro,  64,    64,  64,    32,  32,    96,    true,  false, false },
        { asic,    5,     5,  32,     6,  32,     6,    false, false, true  },
        { asic,   40,    40,  40,    41,  41,    41,    false, false, true  },
        { asic,  128,   128, 128,   128, 128,   129,    false, false, true  },
        { asic,  130,   130, 130,   128, 128,   131,    true,  false, false },
        // clang-format on
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(testing::Message() << "kind " << row.model.kind() << ", width " << row.width);
        EXPECT_EQ(row.model.getContainerWordLength(row.width, HW_CONTAINER_ANY), row.container);
        EXPECT_EQ(row.model.getContainerWordLength(row.width, HW_CONTAINER_FROM_INT), row.containerFromInt);
        EXPECT_EQ(row.model.getNextLargestSingleWordInteger(row.width, HW_CONTAINER_ANY), row.next);
        EXPECT_EQ(row.model.getNextLargestSingleWordInteger(row.width, HW_CONTAINER_FROM_INT), row.nextFromInt);
        EXPECT_EQ(row.model.getNextLargestMultiWordInteger(row.width), row.nextMultiWord);
        EXPECT_EQ(row.model.isMultiWord(row.width), row.isMultiWord);
        EXPECT_EQ(row.model.isWordLengthEmulated(row.width), row.isEmulated);
        EXPECT_EQ(row.model.isHWBuiltInWordLength(row.width), row.isBuiltIn);
    }
}

TEST(IntegerWordLengths, AreWalkedInOrder)
{
    const MicroIntegerWordLengths micro(8, 16, 32, 32);
    // 32 appears twice, once for each of the last two widths. The unique iterators below yield it
    // once.
    EXPECT_EQ(all(micro), Widths({8, 16, 32, 32}));
    EXPECT_EQ(all(*HWIntegerWordLengthsFactory::get32BitDefaultHardware()), all(micro));
    EXPECT_EQ(walk(micro.beginUniqueIterator(), micro.endUniqueIterator()), Widths({8, 16, 32}));
    // The walk starts at int, the third width, and shares its end with the walk over all elements.
    EXPECT_EQ(walk(micro.beginIntegerElementIterator(), micro.endElementIterator()), Widths({32, 32}));
    EXPECT_EQ(walk(micro.beginIntegerUniqueIterator(), micro.endUniqueIterator()), Widths({32}));

    AsicIntegerWordLengths asic;
    asic.addNewWordLength(20); // the iterators ignore the largest width
    Widths expected(128);
    std::iota(expected.begin(), expected.end(), 1);
    EXPECT_EQ(all(asic), expected);
    // Dropping the 31 widths from 1 to 31 leaves 32 to 128, which is the walk from the ASIC's int.
    expected.erase(expected.begin(), expected.begin() + 31);
    EXPECT_EQ(walk(asic.beginIntegerUniqueIterator(), asic.endUniqueIterator()), expected);

    // A width of 256 comes back as 128.
    EXPECT_EQ(all(MicroIntegerWordLengths(8, 16, 32, 64, 256)), Widths({8, 16, 32, 64, 128}));
    const auto wide = HWIntegerWordLengthsFactory::getQBXHardware();
    EXPECT_EQ(wide->getNumIntegers(), 100u);
    EXPECT_EQ(wide->getBitsPerNominalInteger(), 32u);
    EXPECT_EQ(wide->getBitsPerLargestInteger(), 128u);
}

TEST(IntegerWordLengths, FindTheFirstThatPasses)
{
    MicroIntegerWordLengths micro(8, 16, 32, 64);
    AsicIntegerWordLengths asic;
    struct {
        HWIntegerWordLengths& model;
        unsigned int from, limit, expected;
    } const cases[] = {
        {micro, 1, 9, 16}, {micro, 17, 9, 32},  {micro, 1, 65, 64},  {asic, 1, 9, 9},
        {asic, 17, 9, 17}, {asic, 1, 128, 128}, {asic, 1, 200, 128}, {asic, 130, 9, 130},
    };
    // The search starts at the given width and returns the first one on offer that passes: from 17
    // with a limit of 9 the answer is 32, because 16 lies below the start. If none passes, the
    // largest width is returned, as with 64 for a limit of 65. A start above the largest width,
    // such as 130, comes back unchanged.
    for (auto const& [model, from, limit, expected] : cases) {
        AtLeast passes(limit);
        EXPECT_EQ(model.find_first(from, passes), expected) << from << ", at least " << limit;
    }
}

TEST(MicroIntegerWordLengths, KeepTheWidthOfIntWhenWidthsComeAndGo)
{
    MicroIntegerWordLengths model(8, 16, 32, 64, 64);
    // 24 goes in before the int and moves it from the third to the fourth place, so the model must
    // move its note of the int as well. 48 goes in behind it and moves nothing.
    model.addNewWordLength(24);
    EXPECT_EQ(all(model), Widths({8, 16, 24, 32, 64, 64}));
    EXPECT_EQ(model.getBitsPerNominalInteger(), 32u);
    model.addNewWordLength(48);
    EXPECT_EQ(model.getBitsPerNominalInteger(), 32u);

    // Once the int is removed, the largest integer becomes the int. The last width is never removed.
    const unsigned int expected[] = {32, 32, 32, 24, 16, 8, 8, 8};
    // The list starts as 8, 16, 24, 32, 48, 64, 64. Three removals take 64, 64 and 48 and leave
    // the int at 32; the fourth takes 32 itself and the int falls to 24. The last two calls find
    // only 8 and change nothing.
    for (const unsigned int nominal : expected) {
        model.removeLargestWordLength();
        EXPECT_EQ(model.getBitsPerNominalInteger(), nominal);
    }
    EXPECT_EQ(all(model), Widths({8}));

    // A short of the same width doesn't take the place of the int.
    MicroIntegerWordLengths shortInt(8, 16, 16, 32);
    // Each call makes new iterators, as the model changes between the calls.
    const auto fromInt = [&] { return walk(shortInt.beginIntegerElementIterator(), shortInt.endElementIterator()); };
    shortInt.addNewWordLength(64);
    // Had the short been taken for the int, 16 would appear twice.
    EXPECT_EQ(fromInt(), Widths({16, 32, 64}));
    shortInt.removeLargestWordLength();
    EXPECT_EQ(fromInt(), Widths({16, 32}));
}

TEST(AsicIntegerWordLengths, GrowBeyondTheLargestType)
{
    AsicIntegerWordLengths model;
    model.addNewWordLength(129);
    EXPECT_EQ(model.getBitsPerLargestInteger(), 129u);
    // The limit for multiword follows the largest width: once 129 has been added, it is a single
    // word.
    EXPECT_FALSE(model.isMultiWord(129));
    model.removeLargestWordLength();
    EXPECT_EQ(model.getBitsPerLargestInteger(), 128u);
}

TEST(IntegerWordLengths, AreEqualByTheirWidths)
{
    // model and otherInt differ only in the second argument, and the checks below show that
    // neither equality nor the hash depends on it.
    const MicroIntegerWordLengths model({8, 16, 32, 32}, 2), otherInt({8, 16, 32, 32}, 1), longer({8, 16, 32, 64}, 2);
    const AsicIntegerWordLengths asic;
    // Fixed values catch a change of the hash function itself, which comparing two hashes of the
    // same run would miss.
    EXPECT_EQ(model.getHashValue(), 0x7c6aa4acc2e5ea4aU);
    EXPECT_EQ(asic.getHashValue(), 0x198aeb28b8c6abdbU);

    EXPECT_TRUE(model.isEqual(&otherInt));
    EXPECT_EQ(model.getHashValue(), otherInt.getHashValue());
    EXPECT_FALSE(model.isEqual(&longer));
    EXPECT_FALSE(model.isEqual(&asic));
    EXPECT_FALSE(asic.isEqual(&model));

    const auto copy = asic.clone();
    EXPECT_TRUE(asic.isEqual(copy.get()));
    // The ASIC already offers 64, yet adding it makes the copy unequal. The source stays as it
    // was, so the clone has its own widths.
    copy->addNewWordLength(64);
    EXPECT_FALSE(asic.isEqual(copy.get()));
    EXPECT_NE(asic.getHashValue(), copy->getHashValue());
}
