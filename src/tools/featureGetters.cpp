/*
 * Gives other code plain functions for reading the feature switches, and one for setting a switch.
 * Each call asks the switch for its value, and nothing is cached here. Some getters return the raw
 * number, others reduce it to a flag, and the tests differ: nonzero, positive, exactly 1, or a
 * single bit.
 */
#include <ktvarnex/tools/featureGetters.h>

#include "tools/hiddenSwitches.h"

#include <ktvarnex/tools/featureSwitches.h>

// The half-precision switch is a bit mask. A value of 24 has bits 3 and 4 set, so the getters for
// those two bits return true and those for bits 5 to 8 false.
static bool halfPrecisionHasBit(int aBit) { return (TSFEAT_TSHalfPrecisionSupport->value() >> aBit & 1) != 0; }

std::int32_t fxpGetFeature_CGFixptCastFloatMixedUseRoundIntrinsic()
{
    return TSFEAT_CGFixptCastFloatMixedUseRoundIntrinsic->value();
}
std::int32_t fxpGetFeature_CGFixptCastFloatMixedNearGuard0p499()
{
    return TSFEAT_CGFixptCastFloatMixedNearGuard0p499->value();
}
std::int32_t fxpGetFeature_StrictSingleMath() { return TSFEAT_StrictSingleMath->value(); }
bool fxpGetFeature_StrictHalfMath() { return TSFEAT_FxpUseStrictHalf->value() != 0; }

bool supportingHandleObjectAnalysis(bool aForRangeAnalysis)
{
    return (aForRangeAnalysis ? TSFEAT_HandleObjectRA : TSFEAT_HandleObjectVerify)->value() > 0;
}

// Any positive value counts, whichever bits are set.
bool isHalfPrecisionFeaturedOn() { return TSFEAT_TSHalfPrecisionSupport->value() > 0; }
bool supportComplexHalfPrecision() { return halfPrecisionHasBit(3); }
bool supportSilPilModeHalfPrecision() { return halfPrecisionHasBit(4); }
bool supportExternalModeHalfPrecision() { return halfPrecisionHasBit(5); }
bool supportRapidAccelHalfPrecision() { return halfPrecisionHasBit(6); }
bool supportFiOperatorsHalfPrecision() { return halfPrecisionHasBit(7); }
bool supportCPPCodegenHalfPrecision() { return halfPrecisionHasBit(8); }

std::int32_t getHalfOperationOutputTypeRule() { return TSFEAT_FxpHalfPromotionRule->value(); }

std::int32_t fxpGetFeature_ZEPHYRA_USE_CASE_1_CUST_INT() { return TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT->value(); }
// Only the value 1 counts as active. With 2, the getter above returns 2 but this one returns
// false.
bool fxpGetFeatureActive_ZEPHYRA_USE_CASE_1_CUST_INT() { return TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT->value() == 1; }
void fxpSetFeature_ZEPHYRA_USE_CASE_1_CUST_INT(std::int32_t aValue) { TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT->set(aValue); }
