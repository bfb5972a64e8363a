#include <ktvarnex/tools/featureGetters.h>

#include "ownNames.h"
#include "tools/hiddenSwitches.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <array>
#include <string>

namespace {

TEST(FeatureGetters, HalfPrecisionAnswersByBit)
{
    constexpr bool (*kGetters[])() = {
        isHalfPrecisionFeaturedOn,        supportComplexHalfPrecision,    supportSilPilModeHalfPrecision,
        supportExternalModeHalfPrecision, supportRapidAccelHalfPrecision, supportFiOperatorsHalfPrecision,
        supportCPPCodegenHalfPrecision,
    };
    struct Case {
        std::int32_t value;
        const char* answers; // in the order of the getters
    };
    constexpr Case kCases[] = {
        {0, "0000000"},  {7, "1000000"},   {8, "1100000"},   {16, "1010000"},       {32, "1001000"},
        {64, "1000100"}, {384, "1000011"}, {512, "1000000"}, {-512 + 8, "0100000"}, {-1, "0111111"},
    };
    for (const auto& [value, answers] : kCases) {
        const TsScopedValue support(*TSFEAT_TSHalfPrecisionSupport, value);
        std::string found;
        for (const auto getter : kGetters) found += getter() ? '1' : '0';
        EXPECT_EQ(found, answers) << value;
    }
}

TEST(FeatureGetters, EachFollowsItsOwnSwitch)
{
    struct Case {
        TsFeature* feature;
        std::int32_t (*getter)();
        std::array<std::int32_t, 4> answers; // while the switch is -1, 0, 1 and 2
    };
    constexpr std::array kValue = {-1, 0, 1, 2};
    const Case cases[] = {
        {TSFEAT_CGFixptCastFloatMixedUseRoundIntrinsic, fxpGetFeature_CGFixptCastFloatMixedUseRoundIntrinsic, kValue},
        {TSFEAT_CGFixptCastFloatMixedNearGuard0p499, fxpGetFeature_CGFixptCastFloatMixedNearGuard0p499, kValue},
        {TSFEAT_StrictSingleMath, fxpGetFeature_StrictSingleMath, kValue},
        {TSFEAT_FxpHalfPromotionRule, getHalfOperationOutputTypeRule, kValue},
        {TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT, fxpGetFeature_ZEPHYRA_USE_CASE_1_CUST_INT, kValue},
        {TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT,
         [] { return int(fxpGetFeatureActive_ZEPHYRA_USE_CASE_1_CUST_INT()); },
         {0, 0, 1, 0}},
        {TSFEAT_FxpUseStrictHalf, [] { return int(fxpGetFeature_StrictHalfMath()); }, {1, 0, 1, 1}},
        {TSFEAT_HandleObjectRA, [] { return int(supportingHandleObjectAnalysis(true)); }, {0, 0, 1, 1}},
        {TSFEAT_HandleObjectVerify, [] { return int(supportingHandleObjectAnalysis(false)); }, {0, 0, 1, 1}},
    };
    for (const auto& [feature, getter, answers] : cases)
        for (int i = 0; i < 4; ++i) {
            const TsScopedValue now(*feature, kValue[i]);
            EXPECT_EQ(getter(), answers[i]) << feature->fName << " = " << kValue[i];
        }
}

TEST(FeatureGetters, TheSetterReachesTheSwitch)
{
    const TsScopedValue restored(*TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT, 0);
    fxpSetFeature_ZEPHYRA_USE_CASE_1_CUST_INT(-5);
    EXPECT_EQ(fxpGetFeature_ZEPHYRA_USE_CASE_1_CUST_INT(), -5);
}

} // namespace
