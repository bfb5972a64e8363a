#pragma once

#include <ktvarnex/export.h>

#include <cstdint>

/// Functions that read one feature switch each (see `featureSwitches.h`). Every call reads the current value.

KTVARNEX_API std::int32_t fxpGetFeature_CGFixptCastFloatMixedUseRoundIntrinsic();
KTVARNEX_API std::int32_t fxpGetFeature_CGFixptCastFloatMixedNearGuard0p499();
/// Non-zero: casts and sums that involve singles and no doubles compute in single precision.
KTVARNEX_API std::int32_t fxpGetFeature_StrictSingleMath();
/// True: operations on half values compute in half precision instead of single.
KTVARNEX_API bool fxpGetFeature_StrictHalfMath();

/// Whether range analysis supports handle objects or, with `aForRangeAnalysis` false, whether design verification does.
KTVARNEX_API bool supportingHandleObjectAnalysis(bool aForRangeAnalysis);

/// Whether the switch "TSHalfPrecisionSupport" is greater than 0. The six functions below test one bit of it each,
/// regardless of this answer.
KTVARNEX_API bool isHalfPrecisionFeaturedOn();
KTVARNEX_API bool supportComplexHalfPrecision();
KTVARNEX_API bool supportSilPilModeHalfPrecision();
KTVARNEX_API bool supportExternalModeHalfPrecision();
KTVARNEX_API bool supportRapidAccelHalfPrecision();
KTVARNEX_API bool supportFiOperatorsHalfPrecision();
KTVARNEX_API bool supportCPPCodegenHalfPrecision();

/// Returns the `DatatypeRules::CustomFloatOutputTypeRule` that chooses the output type of operations on half values.
KTVARNEX_API std::int32_t getHalfOperationOutputTypeRule();

KTVARNEX_API std::int32_t fxpGetFeature_ZEPHYRA_USE_CASE_1_CUST_INT();
/// Whether the switch has the value 1.
KTVARNEX_API bool fxpGetFeatureActive_ZEPHYRA_USE_CASE_1_CUST_INT();
KTVARNEX_API void fxpSetFeature_ZEPHYRA_USE_CASE_1_CUST_INT(std::int32_t aValue);
