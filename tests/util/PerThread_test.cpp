#include "util/PerThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

std::atomic<int> gLiving = 0;

struct Counted {
    Counted() { ++gLiving; }
    ~Counted() { --gLiving; }
    int uses = 0;
};
using Own = PerThread<Counted>;

TEST(PerThread, GivesEachThreadOneObjectUntilItEnds)
{
    EXPECT_EQ(++Own::get().uses, 1);
    EXPECT_EQ(++Own::get().uses, 2);
    std::thread([] {
        EXPECT_EQ(++Own::get().uses, 1);
        EXPECT_EQ(gLiving, 2);
    }).join();
    EXPECT_EQ(gLiving, 1);
    EXPECT_EQ(++Own::get().uses, 3);
}

// Destructors of thread-specific data run in the order of their keys, so this one comes after that of `Own`.
TEST(PerThread, ServesTheLastDestructorsOfAThread)
{
    Own::get();
    static int uses = 0;
    pthread_key_t later;
    ASSERT_EQ(pthread_key_create(&later, [](void*) { uses = ++Own::get().uses; }), 0);
    std::thread([&] {
        Own::get().uses = 5;
        pthread_setspecific(later, &later);
    }).join();
    pthread_key_delete(later);
    EXPECT_EQ(uses, 1);
    EXPECT_EQ(gLiving, 1);
}

} // namespace
