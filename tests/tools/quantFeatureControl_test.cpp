#include <ktvarnex/tools/quantFeatureControl.h>

#include "ownNames.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <utility>

using namespace FeatureTestUtil;

namespace {

TEST(QuantFeatureControl, SetsBothSwitchesForItsScope)
{
    const TsScopedValue parameterBefore(*TSFEAT_BetterParameterQuantization, 5);
    const TsScopedValue slopeBefore(*TSFEAT_BetterSlopeQuantization, 9);

    for (const auto& [status, level] : {std::pair{0, 1}, {1, 2}, {2, 0}, {-1, 0}}) {
        {
            const QuantFeatureControl control{FeatureStatus(status)};
            EXPECT_EQ(TSFEAT_BetterParameterQuantization->value(), level) << status;
            EXPECT_EQ(TSFEAT_BetterSlopeQuantization->value(), level) << status;

            // Variants add up until one that doesn't exist clears them.
            for (const auto& [flavor, variants] :
                 {std::pair{3, 16}, {1, 20}, {0, 0}, {2, 8}, {4, 40}, {5, 0}, {4, 32}}) {
                control.addFlavor(FeatureFlavor(flavor));
                EXPECT_EQ(TSFEAT_BetterSlopeQuantization->value(), level + variants) << status << ' ' << flavor;
            }
            EXPECT_EQ(TSFEAT_BetterParameterQuantization->value(), level) << status;
        }
        EXPECT_EQ(TSFEAT_BetterParameterQuantization->value(), 5) << status;
        EXPECT_EQ(TSFEAT_BetterSlopeQuantization->value(), 9) << status;
    }
}

} // namespace
