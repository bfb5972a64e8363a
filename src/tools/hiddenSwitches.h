#pragma once

#include <ktplatform/feature.h>

/// The switches and hooks that are registered like all others, but whose pointers are not exported.

extern TsFeature* const TSFEAT_FxpHalfPromotionRule;
extern TsFeature* const TSFEAT_HandleObjectRA;
extern TsFeature* const TSFEAT_HandleObjectVerify;
extern TsTestingHook* const TSTH_FXPOptimizationDebugMode;
extern TsTestingHook* const TSTH_QVTExpressionResults;
extern TsTestingHook* const TSTH_RADisableExtFunSupport;
