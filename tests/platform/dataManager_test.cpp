/*
 * Checks that a logging ID held after its key was removed leads nowhere, least of all to an entry
 * registered later.
 */
#include <ktplatform/dataManager.h>

#include <gtest/gtest.h>

#include <stdexcept>

TEST(DataManager, ForgetsARemovedEntryThoughSomebodyStillLogsThere)
{
    auto& manager = IRInstrumentation::DataManager::getInstance();
    manager.reset();
    const unsigned long gone = manager.generateId(), next = manager.generateId();
    manager.addClientProperties(gone, nullptr, 1);
    const int stale = manager.getLoggingIDGivenKey(gone);
    manager.removeClientProperties(gone);
    manager.addClientProperties(next, nullptr, 1);

    const double value = 1.0;
    // `stale` outlived its entry: using it must neither throw, revive that entry nor put the value
    // into the one of `next`.
    manager.observerLog(stale, &value, 1);
    manager.setLoggingEntry(static_cast<unsigned long>(stale));
    EXPECT_THROW(manager.entry(stale), std::out_of_range);
    EXPECT_TRUE(manager.entry(manager.getLoggingIDGivenKey(next)).values.empty());
    manager.reset();
}
