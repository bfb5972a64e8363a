#include <ktvarnex/tools/featureSwitches.h>

#include "ownNames.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

namespace {

// All others start at 0.
const std::map<std::string, std::int32_t> kDefaults = {
    {"FiUnifiedDatatypeRules", 1},
    {"ProdDTRule", 1},
    {"SumBlockDatatypeRules", 1},
    {"BetterSlopeQuantization", 2},
    {"SlopeQuantization_NumBitsPerfect", 12},
    {"EnableBusDTO", 1},
    {"noPromotionBeyondInt", 1},
    {"PrelookupLookupNDSupportUnorderedSearchEnumTypes", 1},
    {"EnableASRControl", 1},
    {"CGFixptCastFloatMixedUseRoundIntrinsic", 1},
    {"StrictSingleMath", 1},
    {"QVTCalvaneSupport", 1},
    {"QVTCalvaneFunctionBlockFloat2Fixed", 1},
    {"ParameterObjectAutoscaling", 1},
    {"FlexibleStruct2Bus", 1},
    {"TunabilityLossOfMismatchedStructParam", 1},
    {"FxpLimitStackDepth", 1},
    {"RANDFGraphicalSort", 1},
    {"RAFilterRangeRelations", 1},
    {"RAFftRangeRelations", 1},
    {"HandleObjectRA", 1},
    {"HandleObjectVerify", 1},
    {"EmulatedTypeCheck", 1},
    {"DataManagerInstrumentation", 1},
    {"SetDenormalBehavior", 1},
    {"QVTOptimizerIntegration", 15},
    {"TSHalfPrecisionSupport", 504},
};

TEST(FeatureSwitches, StartAtTheirDefaults)
{
    std::map<std::string, std::int32_t> found;
    for (const TsSetting* setting : tsRegisteredSettings())
        EXPECT_TRUE(found.emplace(setting->fName, setting->value()).second) << setting->fName << " is there twice";

    EXPECT_EQ(found.size(), 1 + 45 + 7);
    std::erase_if(found, [](auto const& aEntry) { return aEntry.second == 0; });
    EXPECT_EQ(found, kDefaults);
}

} // namespace
