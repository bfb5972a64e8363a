#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The output types of products, quotients, reciprocals and square roots, for blocks. A null block has no client. A
/// diagnostic that comes back stopped the rule.

KTVARNEX_API tssvDiagnosticImpl* fxpDataTypePropMulRule(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                        fxpProdHardware const& aHardware, bool aWithBias);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypePropMulRule(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                        fxpProdHardware const* aHardware,
                                                        fxpDtRuleExcessBitsMode aExcess, bool aWithBias);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleDiv(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                    fxpDataTypeProp const* aDividend, fxpDataTypeProp const* aDivisor,
                                                    fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleRecip(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                      fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                                      fxpDtRuleExcessBitsMode aExcess);
/// Slope adjustment and bias of the input play no part in roots.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                     fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                                     fxpDtRuleExcessBitsMode aExcess);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleRcpSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aInType,
                                                        fxpProdHardware const* aHardware,
                                                        fxpDtRuleExcessBitsMode aExcess);
/// The type in between, with four integer bits.
KTVARNEX_API tssvDiagnosticImpl* fxpIntermDataTypeRuleRcpSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                              fxpDataTypeProp const* aFirst,
                                                              fxpDataTypeProp const* aSecond,
                                                              fxpProdHardware const* aHardware,
                                                              fxpDtRuleExcessBitsMode aExcess);

KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleApplyDeployHW(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                                              fxpProdHardware const* aHardware,
                                                              fxpDtRuleExcessBitsMode aExcess);
KTVARNEX_API void fxpDataTypeAdjustForDTOverIfNecessary(fxpInterfaceHolder* aHolder, fxpDataTypeProp* aType,
                                                        int aOverride, int aScope);

/// Whether a product reaches its output's slope by an integer multiplication and a division. Writes the product's full
/// type on the way.
KTVARNEX_API void fxpDataTypePropMulUseIntDivNetSlope(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                                      fxpDataTypeProp* aProductType, fxpDataTypeProp const* aFirst,
                                                      fxpDataTypeProp const* aSecond, bool* aDivides, int aRounding);
