/*
 * Checks a bounded cache that finds a 64-bit answer by target, input type, output type and
 * choices. The tests tell two layers apart: a store shared between threads, which holds the
 * answers for one target at a time, and the few answers that a thread remembers from its own
 * lookups. A hit may come from either layer, so a test has to control which thread asks, and what
 * that thread has asked before, to reach the layer it means.
 */
#include "dataTypeUtil/BoundedResultCache.h"

#include "ownNames.h"

#include <gtest/gtest.h>

#include <limits>
#include <thread>
#include <vector>

namespace {

using Cache = BoundedResultCache<std::uint64_t>;

constexpr fxpDataTypeProp kInput = makeFixedPoint(true, 16, -4);

fxpProdHardware microprocessor(unsigned int aInt) { return {HW_MICROPROCESSOR, 8, 16, aInt, 64, HW_ROUND_ZERO}; }

const fxpProdHardware kTarget = microprocessor(32);
const fxpProdHardware kOtherTarget = microprocessor(16);

TypePairKey keyOf(std::uint64_t aChoices, fxpProdHardware const& aTarget = kTarget)
{
    return {aTarget, kInput, kDoubleType, aChoices};
}

} // namespace

TEST(BoundedResultCache, TellsQuestionsApart)
{
    // Both targets have the same integers and differ only in the length of int.
    const fxpProdHardware narrowInt(HW_MICROPROCESSOR, 8, 16, 32, 64, 64, HW_ROUND_ZERO);
    fxpProdHardware wideInt = narrowInt;
    wideInt.setProdHW(std::make_shared<MicroIntegerWordLengths>(std::vector<unsigned int>{8, 16, 32, 64, 64}, 3));
    fxpDataTypeProp exempt = kInput, negativeZero = kInput, longer = kInput, biased = kInput;
    exempt.dtoMode = FXP_DTO_EXEMPT;
    // -0.0 compares equal to 0.0 but has another sign bit, so a key compared or hashed by its
    // bytes would miss the stored answer.
    negativeZero.bias = -0.0;
    longer.wordLength = 17;
    biased.bias = 0.5;
    struct {
        char const* name;
        TypePairKey key;
        bool isKnown;
    } const cases[] = {
        {"same", {narrowInt, kInput, kDoubleType, 3}, true},
        {"override field", {narrowInt, exempt, kDoubleType, 3}, true},
        {"negative zero", {narrowInt, negativeZero, kDoubleType, 3}, true},
        {"word length", {narrowInt, longer, kDoubleType, 3}, false},
        {"bias", {narrowInt, biased, kDoubleType, 3}, false},
        {"types swapped", {narrowInt, kDoubleType, kInput, 3}, false},
        {"choices", {narrowInt, kInput, kDoubleType, 4}, false},
        {"width of int", {wideInt, kInput, kDoubleType, 3}, false},
    };
    for (auto const& [name, key, isKnown] : cases) {
        Cache cache;
        cache.insert({narrowInt, kInput, kDoubleType, 3}, 7);
        EXPECT_EQ(cache.lookup(key), isKnown ? std::optional<std::uint64_t>(7) : std::nullopt) << name;
    }
}

TEST(BoundedResultCache, DropsTheLeastRecentlyUsedResult)
{
    Cache cache;
    for (std::uint64_t index = 0; index < 32769; ++index) cache.insert(keyOf(index), index);
    // All 32769 results still fit. This lookup makes 0 the most recently used, which leaves 1 as
    // the oldest and so the one dropped for 32769.
    EXPECT_EQ(cache.lookup(keyOf(0)), 0u);
    cache.insert(keyOf(32769), 32769);

    EXPECT_EQ(cache.lookup(keyOf(1)), std::nullopt);
    EXPECT_EQ(cache.lookup(keyOf(2)), 2u);
    // This thread has 0 among its recent results, so only another thread shows that the shared cache still has it.
    std::thread([&] { EXPECT_EQ(cache.lookup(keyOf(0)), 0u); }).join();
}

TEST(BoundedResultCache, LeavesAThreadAnyFourAnswersThatItAsksForInTurn)
{
    Cache cache;
    for (std::uint64_t first = 0; first < 400; first += 4) {
        for (std::uint64_t index = first; index < first + 4; ++index) {
            cache.insert(keyOf(index), index);
            // The lookup is what makes the thread remember the answer. An insert alone doesn't, as
            // the last check of HoldsAnswersForOneTarget shows.
            cache.lookup(keyOf(index));
        }
        cache.insert(keyOf(0, kOtherTarget), 0); // empties the shared cache
        for (std::uint64_t index = first; index < first + 4; ++index) ASSERT_EQ(cache.lookup(keyOf(index)), index);
    }
}

TEST(BoundedResultCache, HoldsAnswersForOneTarget)
{
    Cache cache;
    cache.insert(keyOf(1), 1);
    cache.insert(keyOf(2), 2);
    EXPECT_EQ(cache.lookup(keyOf(1, kOtherTarget)), std::nullopt);
    EXPECT_EQ(cache.lookup(keyOf(2)), 2u);

    cache.insert(keyOf(1, kOtherTarget), 10);
    EXPECT_EQ(cache.lookup(keyOf(1, kOtherTarget)), 10u);
    // Key 1 was never looked up under kTarget before, so the thread has no copy of its own. Key 2
    // was, so asking for it here could still give a hit.
    EXPECT_EQ(cache.lookup(keyOf(1)), std::nullopt);
}

TEST(BoundedResultCache, ForgetsAlsoWhatAThreadRemembers)
{
    std::optional<Cache> cache(std::in_place);
    Cache other;
    const auto ask = [&] {
        cache->insert(keyOf(1), 1);
        return cache->lookup(keyOf(1));
    };
    EXPECT_EQ(ask(), 1u);
    EXPECT_EQ(other.lookup(keyOf(1)), std::nullopt);
    cache->clear();
    EXPECT_EQ(cache->lookup(keyOf(1)), std::nullopt);

    EXPECT_EQ(ask(), 1u);
    // Answers that a thread remembered by the address of the cache alone would survive this and be
    // found below.
    cache.emplace(); // at the same address
    EXPECT_EQ(cache->lookup(keyOf(1)), std::nullopt);
}

TEST(BoundedResultCache, IgnoresAKeyWithANaN)
{
    fxpDataTypeProp type = kInput;
    type.bias = std::numeric_limits<double>::quiet_NaN();
    Cache cache;
    cache.insert(keyOf(1), 1);
    cache.insert({kOtherTarget, type, kInput, 0}, 2); // would empty the cache if it were inserted
    EXPECT_EQ(cache.lookup(keyOf(1)), 1u);
}

TEST(BoundedResultCache, GivesEveryThreadTheRightAnswer)
{
    Cache cache;
    std::atomic<int> wrong = 0, known = 0;
    const auto ask = [&](unsigned int aThread) {
        for (unsigned int round = 0; round < 4000; ++round) {
            // The other target moves from thread to thread in blocks of 500 rounds, and each
            // thread uses it in one block of its eight. Thread 3, for example, does so in rounds
            // 2500 to 2999, where (5 + 3) % 8 is 0.
            const bool isOther = (round / 500 + aThread) % 8 == 0;
            // Each question comes four times in a row, so that the repeats can hit. The 100 added
            // under the other target exposes an answer given for the wrong one.
            const std::uint64_t choices = round / 4 % 16, answer = choices + (isOther ? 100 : 0);
            const TypePairKey key = keyOf(choices, isOther ? kOtherTarget : kTarget);
            if (const auto found = cache.lookup(key)) {
                ++known;
                wrong += *found != answer;
            } else {
                cache.insert(key, answer);
            }
            if (round % 1000 == 999) cache.clear();
        }
    };
    std::vector<std::jthread> threads;
    for (unsigned int thread = 0; thread < 8; ++thread) threads.emplace_back(ask, thread);
    // Destroying a jthread joins it, so both counters are final when they are checked.
    threads.clear();
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(known, 0);
}
