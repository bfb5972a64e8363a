// Every feature switch and testing hook of the library, in the order of registration. Define the macros KT_SWITCH and
// KT_HOOK with the arguments (name, default, group, source unit, description), then include this file. It has no
// include guard and undefines both macros at its end. The pointer of each row is declared in `featureSwitches.h` or
// `hiddenSwitches.h`.

KT_SWITCH(ScaledDoubleBusDTO, 0, "Tessaril Fixed Point", "UnifiedDatatypeRules/DatatypeRulesUtilities",
          "Enable data type override in scalar doubles")
KT_SWITCH(FiUnifiedDatatypeRules, 1, "Fixed Point", "UnifiedDatatypeRules/DatatypeRulesUtilities",
          "Using unified datatype rules engine for fi object")
KT_SWITCH(ProdDTRule, 1, "Fixed Point", "UnifiedDatatypeRules/ProductRules/ProductRuleLegacyProductBlock",
          "Using data type rules engine for Product Block")
KT_SWITCH(SumBlockDatatypeRules, 1, "Fixed Point", "UnifiedDatatypeRules/SumRules/SumRuleLegacySumBlock",
          "Using datatype rules engine for Sum Block")
KT_SWITCH(BetterSlopeQuantization, 2, "Varnex", "dataTypeUtil/NetSlopeAdjustQuantizer",
          "Quantize net slope for small word-lengths in a better way")
KT_SWITCH(SlopeQuantization_NumBitsPerfect, 12, "Varnex", "dataTypeUtil/NetSlopeAdjustQuantizer",
          "Use this value to indicate number of bits for which the entire range is scanned")
KT_HOOK(NetSlopeQuantizerDebugging, 0, "Tessaril Fixed Point", "dataTypeUtil/NetSlopeAdjustQuantizer",
        "Enable debugging of net slope quantization")
KT_SWITCH(OneLayerCastMixTypesClassification, 0, "Dravelin[Engine]", "fx1/fxp_algo_classifiers/AlgoClassifierImpl",
          "One Layer Cast Mix Fixed/Float Algorithm classification")
KT_HOOK(AlgoClassifierVerbose, 0, "Fixed-point", "fx1/fxp_algo_classifiers/AlgoClassifierImpl",
        "Algo classifier testing hook")
KT_HOOK(FixedPointEnableSclDblReinterp, 0, "Tessaril Fixed Point", "fx1/fxp_data/DataValue",
        "Enable Fixed Point reinterpret of scaled doubles")
KT_SWITCH(EnableBusDTO, 1, "Tessaril Fixed Point", "fx1/fxp_util/fix_DataTypeRuleArith",
          "Enable data type override for buses.")
KT_SWITCH(noPromotionBeyondInt, 1, "Fixed Point", "fx1/fxp_util/fxpSumDerivedInfo", "do not promote int to long")
KT_SWITCH(PrelookupLookupNDSupportUnorderedSearchEnumTypes, 1, "Tessaril Blocks", "fx1/fxp_util/utPrelookup",
          "Unordered Search Enums")
KT_SWITCH(EnableASRControl, 1, "Fixed Point", "tools/fix_featureControl",
          "Enable control for how signed arithmetic shift right is implemented, either as a shift or a helper function")
KT_SWITCH(PrelookupSupportMismatchInputBreakpointSlope, 0, "Tessaril Blocks", "tools/fix_featureControl",
          "Prelookup Heterogeneous input and breakpoint data type support")
KT_SWITCH(CGFixptCastFloatMixedUseRoundIntrinsic, 1, "Fixed Point", "tools/fix_featureControl",
          "In casts that involve a mixture of floating point and fixed point, use the round intrinsic, instead of "
          "building Calvane style round from pieces.")
KT_SWITCH(CGFixptCastFloatMixedNearGuard0p499, 0, "Fixed Point", "tools/fix_featureControl",
          "In casts that involve a mixture of floating point and fixed point, if round mode is nearest, round, or "
          "convergent,then generate extra code to guard inaccurate rounding of 0.499...")
KT_SWITCH(FixptRemoveParentDominance, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Remove DTO & MMO parent dominance")
KT_SWITCH(StrictSingleMath, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Use strict single principle instead of nicer math")
KT_SWITCH(QVTCalvaneSupport, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Support for Calvane Function Block in QVT")
KT_SWITCH(QVTCalvaneFunctionBlockFloat2Fixed, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Automated Float to Fixed Conversion for Calvane Function Block")
KT_SWITCH(QVTImportExportUISupport, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Support for Import/Export capabilities in QVT (UI workflow)")
KT_SWITCH(QVTWorkflowTab, 0, "Tessaril Fixed Point", "tools/fix_featureControl", "Workflow tab of QVT (action dialog)")
KT_SWITCH(CLIImportExport, 0, "Tessaril Fixed Point", "tools/fix_featureControl", "CLI Converter Import/Export")
KT_SWITCH(ParameterObjectAutoscaling, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Support parameter object in autoscaling")
KT_SWITCH(FlexibleStruct2Bus, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Support flexible struct to bus assignment")
KT_SWITCH(TunabilityLossOfMismatchedStructParam, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Support loss of tunability due to struct mismatch")
KT_SWITCH(QVTKOBJClasses, 0, "Tessaril Fixed Point", "tools/fix_featureControl", "KOBJ conversion of QVT")
KT_SWITCH(RALegacyBackend, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Range Analysis with the legacy backend")
KT_HOOK(FXPOptimizationDebugMode, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
        "Data type optimization debugging mode")
KT_HOOK(FxpLimitStackDepth, 1, "Tessaril Fixed Point", "tools/fix_featureControl", "Limit Fix Point Stack Depth")
KT_HOOK(QVTExpressionResults, 0, "Dravelin", "tools/fix_featureControl", "Show expression results in fixed point tool")
KT_SWITCH(HarlixBase10, 0, "Dravelin", "tools/fix_featureControl", "Harlix AUTOSAR Base10 Double2String")
KT_SWITCH(RANDFGraphicalSort, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Graphical sorting for non-direct feedthrough blocks")
KT_SWITCH(RAFilterRangeRelations, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Range Relationships for Filter blocks")
KT_SWITCH(RAFftRangeRelations, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Range Relationships for the hardware FFT block")
KT_SWITCH(ObserversInstrumentationInjection, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Inject observer check nodes into the intermediate representation")
KT_SWITCH(DataManagerInstrumentationAccel, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Instrumentation for Accel Mode")
KT_SWITCH(ZgktypesTypedefUintNPreference, 0, "Code Generation", "tools/fix_featureControl",
          "zgktypes uintN_T typedef perference among multiple matching current target standard integer types")
KT_SWITCH(FxpSharedDiagnosticReport, 0, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Share the diagnostic reporting infrastructure with the sibling fixed-point library")
KT_SWITCH(FxpUseStrictHalf, 0, "Tessaril Fixed Point", "tools/fix_featureControl", "Use strict half during computation")
KT_SWITCH(FxpHalfPromotionRule, 0, "Dravelin", "tools/fix_featureControl", "Use strict half during computation")
KT_SWITCH(HandleObjectRA, 1, "Dravelin", "tools/fix_featureControl", "Support handle objects in Range Analysis")
KT_SWITCH(HandleObjectVerify, 1, "Design Verification", "tools/fix_featureControl", "Support handle objects in QBX")
KT_SWITCH(EmulatedTypeCheck, 1, "Model Checks", "tools/fix_featureControl", "Model check for emulated types")
KT_SWITCH(DataManagerInstrumentation, 1, "Tessaril Fixed Point", "tools/fix_featureControl",
          "Fixed-point instrumentation in normal mode through the instrumentation data manager")
KT_SWITCH(SetDenormalBehavior, 1, "Tessaril", "tools/fix_featureControl", "Set denormal behavior for a model")
KT_SWITCH(QVTOptimizerIntegration, 15, "Dravelin", "tools/fix_featureControl",
          "Integrate the data type optimizer into QVT")
KT_SWITCH(QVTAnalyzer, 0, "Dravelin", "tools/fix_featureControl", "Analyzer in QVT GUI")
KT_HOOK(RADisableExtFunSupport, 0, "Tessaril Fixed Point", "tools/fix_featureControl", "Range Analysis ExtFun Disable")
KT_SWITCH(ZEPHYRA_USE_CASE_1_CUST_INT, 0, "Dravelin", "tools/fix_featureControl", "ZEPHYRA_USE_CASE_1_CUSTOM_INTEGERS")
KT_SWITCH(BetterParameterQuantization, 0, "Varnex", "type_basic/selectSlopeCorrectionDataType",
          "Quantize parameters for small word-lengths in a better way")

#undef KT_SWITCH
#undef KT_HOOK
