/*
 * Checks that a feature stores a new value before it tells its callback, and that the list of
 * registered settings follows the lifetimes of the registrars, whatever the order in which they
 * end.
 */
#include <ktplatform/feature.h>

#include "ownNames.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

namespace {

// The callback captures nothing, so it reaches the feature and the record through these two
// globals.
TsFeature* watched;
std::vector<std::int32_t> valuesAtCallback;

TEST(TsFeature, StoresTheValueBeforeTheCallback)
{
    TsFeature feature("a", "", "", "", 0, 7, [](std::int32_t aValue) {
        valuesAtCallback.push_back(aValue);
        valuesAtCallback.push_back(watched->value());
    });
    watched = &feature;
    {
        const TsScopedValue outer(feature, -1);
        const TsScopedValue inner(feature, 2);
        feature.set(3);
    }
    EXPECT_EQ(feature.value(), 7);
    // Each change records the argument and the stored value. After -1, 2 and 3, `inner` ends first
    // and restores -1, then `outer` restores 7.
    EXPECT_EQ(valuesAtCallback, (std::vector{-1, -1, 2, 2, 3, 3, -1, -1, 7, 7}));
}

TEST(TsRegistrar, ListsItsSettingsWhileItLives)
{
    TsFeature feature("a", "", "", "", 0, 0, nullptr);
    TsTestingHook hook("b", "", "", "", 0, nullptr), later("c", "", "", "", 0, nullptr);
    TsSetting* const first[] = {&hook, &feature};
    TsSetting* const second[] = {&later};

    std::vector<TsSetting*> expected = tsRegisteredSettings();
    const std::vector<TsSetting*> before = expected;
    auto early = std::make_unique<TsRegistrar>(first);
    {
        const TsRegistrar late(second);
        expected.insert(expected.end(), {&hook, &feature, &later});
        EXPECT_EQ(tsRegisteredSettings(), expected);

        // The older registrar goes first, so its settings must be taken out from before those of
        // `late`, not off the end.
        early.reset();
        expected = before;
        expected.push_back(&later);
        EXPECT_EQ(tsRegisteredSettings(), expected);
    }
    EXPECT_EQ(tsRegisteredSettings(), before);
}

} // namespace
