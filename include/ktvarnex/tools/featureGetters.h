#pragma once

#include <ktvarnex/export.h>

#include <cstdint>

/// Answers for callers that don't read the switches themselves. Each reads its switch anew.

KTVARNEX_API std::int32_t fxpGetFeature_CGFixptCastFloatMixedUseRoundIntrinsic();
KTVARNEX_API std::int32_t fxpGetFeature_CGFixptCastFloatMixedNearGuard0p499();
KTVARNEX_API std::int32_t fxpGetFeature_StrictSingleMath();
KTVARNEX_API bool fxpGetFeature_StrictHalfMath();

/// For range analysis or, when false, for design verification.
KTVARNEX_API bool supportingHandleObjectAnalysis(bool aForRangeAnalysis);

/// The support for single uses doesn't depend on whether half precision is on as a whole.
KTVARNEX_API bool isHalfPrecisionFeaturedOn();
KTVARNEX_API bool supportComplexHalfPrecision();
KTVARNEX_API bool supportSilPilModeHalfPrecision();
KTVARNEX_API bool supportExternalModeHalfPrecision();
KTVARNEX_API bool supportRapidAccelHalfPrecision();
KTVARNEX_API bool supportFiOperatorsHalfPrecision();
KTVARNEX_API bool supportCPPCodegenHalfPrecision();

/// The rule for the output type of operations on half values.
KTVARNEX_API std::int32_t getHalfOperationOutputTypeRule();

KTVARNEX_API std::int32_t fxpGetFeature_ZEPHYRA_USE_CASE_1_CUST_INT();
KTVARNEX_API bool fxpGetFeatureActive_ZEPHYRA_USE_CASE_1_CUST_INT();
KTVARNEX_API void fxpSetFeature_ZEPHYRA_USE_CASE_1_CUST_INT(std::int32_t aValue);
