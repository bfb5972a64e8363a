#pragma once

#include <ktplatform/feature.h>

/// The switches and hooks that are registered, but whose pointers stay inside the library.

extern TsFeature* const TSFEAT_FxpHalfPromotionRule;
extern TsFeature* const TSFEAT_HandleObjectRA;
extern TsFeature* const TSFEAT_HandleObjectVerify;
extern TsTestingHook* const TSTH_FXPOptimizationDebugMode;
extern TsTestingHook* const TSTH_QVTExpressionResults;
extern TsTestingHook* const TSTH_RADisableExtFunSupport;
