/*
 * Gives code process-wide handles to the settings that can change its behaviour at run time. Each
 * handle is a const pointer to a non-const object: it can't be redirected, but a change to the
 * setting behind it reaches every user of that object. `extern` is essential, because a const
 * pointer at namespace scope otherwise has internal linkage and would need its own initializer in
 * each source file. These declarations promise no initialization order across translation units,
 * so the initializer of another static object shouldn't rely on a handle being set.
 */
#pragma once

#include <ktplatform/feature.h>
#include <ktvarnex/export.h>

/// The library's only configuration: a pointer `TSFEAT_<name>` for each feature switch and `TSTH_<name>` for each
/// testing hook. Each setting carries its own description and starts at its default. A setting can change at any time,
/// so read `value()` where it is needed instead of keeping a copy. Many are registered only for the environment and
/// have no effect in this library.

extern KTVARNEX_API TsFeature* const TSFEAT_BetterParameterQuantization;
// `FeatureTestUtil::QuantFeatureControl` overrides this switch together with
// `TSFEAT_BetterParameterQuantization` and restores both at the end of its scope. The override
// isn't per thread, so tests that run in parallel in one process would see each other's levels.
extern KTVARNEX_API TsFeature* const TSFEAT_BetterSlopeQuantization;
extern KTVARNEX_API TsFeature* const TSFEAT_CGFixptCastFloatMixedNearGuard0p499;
extern KTVARNEX_API TsFeature* const TSFEAT_CGFixptCastFloatMixedUseRoundIntrinsic;
extern KTVARNEX_API TsFeature* const TSFEAT_CLIImportExport;
extern KTVARNEX_API TsFeature* const TSFEAT_DataManagerInstrumentation;
extern KTVARNEX_API TsFeature* const TSFEAT_DataManagerInstrumentationAccel;
extern KTVARNEX_API TsFeature* const TSFEAT_EmulatedTypeCheck;
extern KTVARNEX_API TsFeature* const TSFEAT_EnableASRControl;
extern KTVARNEX_API TsFeature* const TSFEAT_EnableBusDTO;
extern KTVARNEX_API TsFeature* const TSFEAT_FiUnifiedDatatypeRules;
extern KTVARNEX_API TsFeature* const TSFEAT_FixptRemoveParentDominance;
extern KTVARNEX_API TsFeature* const TSFEAT_FlexibleStruct2Bus;
extern KTVARNEX_API TsFeature* const TSFEAT_FxpSharedDiagnosticReport;
extern KTVARNEX_API TsFeature* const TSFEAT_FxpUseStrictHalf;
extern KTVARNEX_API TsFeature* const TSFEAT_HarlixBase10;
extern KTVARNEX_API TsFeature* const TSFEAT_noPromotionBeyondInt;
extern KTVARNEX_API TsFeature* const TSFEAT_ObserversInstrumentationInjection;
extern KTVARNEX_API TsFeature* const TSFEAT_OneLayerCastMixTypesClassification;
extern KTVARNEX_API TsFeature* const TSFEAT_ParameterObjectAutoscaling;
extern KTVARNEX_API TsFeature* const TSFEAT_PrelookupLookupNDSupportUnorderedSearchEnumTypes;
extern KTVARNEX_API TsFeature* const TSFEAT_PrelookupSupportMismatchInputBreakpointSlope;
extern KTVARNEX_API TsFeature* const TSFEAT_ProdDTRule;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTAnalyzer;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTCalvaneFunctionBlockFloat2Fixed;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTCalvaneSupport;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTImportExportUISupport;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTKOBJClasses;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTOptimizerIntegration;
extern KTVARNEX_API TsFeature* const TSFEAT_QVTWorkflowTab;
extern KTVARNEX_API TsFeature* const TSFEAT_RAFftRangeRelations;
extern KTVARNEX_API TsFeature* const TSFEAT_RAFilterRangeRelations;
extern KTVARNEX_API TsFeature* const TSFEAT_RALegacyBackend;
extern KTVARNEX_API TsFeature* const TSFEAT_RANDFGraphicalSort;
extern KTVARNEX_API TsFeature* const TSFEAT_ScaledDoubleBusDTO;
extern KTVARNEX_API TsFeature* const TSFEAT_SetDenormalBehavior;
extern KTVARNEX_API TsFeature* const TSFEAT_SlopeQuantization_NumBitsPerfect;
// Any non-zero value counts as on, so compare with 0, not with 1: a value of 2 also selects single
// precision.
extern KTVARNEX_API TsFeature* const TSFEAT_StrictSingleMath;
extern KTVARNEX_API TsFeature* const TSFEAT_SumBlockDatatypeRules;
extern KTVARNEX_API TsFeature* const TSFEAT_TunabilityLossOfMismatchedStructParam;
// Being non-zero isn't enough here: `fxpGetFeatureActive_ZEPHYRA_USE_CASE_1_CUST_INT` is true for
// 1 only, so a value of 2 is non-zero but not active.
extern KTVARNEX_API TsFeature* const TSFEAT_ZEPHYRA_USE_CASE_1_CUST_INT;
extern KTVARNEX_API TsFeature* const TSFEAT_ZgktypesTypedefUintNPreference;
// The handles from here on point to `TsTestingHook` instead of `TsFeature`, which the prefix
// `TSTH_` makes visible where they are used.
extern KTVARNEX_API TsTestingHook* const TSTH_AlgoClassifierVerbose;
extern KTVARNEX_API TsTestingHook* const TSTH_FixedPointEnableSclDblReinterp;
extern KTVARNEX_API TsTestingHook* const TSTH_FxpLimitStackDepth;
extern KTVARNEX_API TsTestingHook* const TSTH_NetSlopeQuantizerDebugging;
