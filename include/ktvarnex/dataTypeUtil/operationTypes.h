#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The output types of products, quotients, reciprocals and square roots, for callers that have a block context; see
/// `ruleUtilities.h` for the forms that take a client. The block may be null, the hardware must not.
///
/// A floating input gives a floating output. A fixed-point output is widened to an integer of the hardware, and
/// `aExcess` says what happens beyond 128 bits. Each rule returns null, or the diagnostic that stopped it.

/// The full-precision product. Its bias is the product of the biases if `aWithBias` is set, else 0. The form without
/// `aExcess` reports more than 128 bits as an error.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypePropMulRule(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                        fxpProdHardware const& aHardware, bool aWithBias);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypePropMulRule(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                        fxpProdHardware const* aHardware,
                                                        fxpDtRuleExcessBitsMode aExcess, bool aWithBias);
/// The quotient has the longer word of the two inputs, the ratio of their slopes, and no bias.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleDiv(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                    fxpDataTypeProp const* aDividend, fxpDataTypeProp const* aDivisor,
                                                    fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess);
/// The reciprocal has the input's word length and sign, the reciprocal of its slope adjustment, and no bias.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleRecip(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                      fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                                      fxpDtRuleExcessBitsMode aExcess);
/// The root has half the input's word length, rounded up. The input's slope adjustment and bias are ignored. The type
/// for a signed input can be one bit too short for the upper half of the input's range: 16 bits give 8, which don't
/// hold the root of 20000.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                     fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                                     fxpDtRuleExcessBitsMode aExcess);
/// The same for 1 / sqrt. `aOutType` is also read: if it or the input is a scaled double, the output is double.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleRcpSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aInType,
                                                        fxpProdHardware const* aHardware,
                                                        fxpDtRuleExcessBitsMode aExcess);
/// The intermediate type of 1 / sqrt: signed, twice as long as `aFirst`, with four integer bits. `aSecond` only takes
/// part in the choice of a floating type. Fewer than five bits are reported as an error.
KTVARNEX_API tssvDiagnosticImpl* fxpIntermDataTypeRuleRcpSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                              fxpDataTypeProp const* aFirst,
                                                              fxpDataTypeProp const* aSecond,
                                                              fxpProdHardware const* aHardware,
                                                              fxpDtRuleExcessBitsMode aExcess);

// These two call the functions of the same name in `ruleUtilities.h` with the block's client.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleApplyDeployHW(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                                              fxpProdHardware const* aHardware,
                                                              fxpDtRuleExcessBitsMode aExcess);
KTVARNEX_API void fxpDataTypeAdjustForDTOverIfNecessary(fxpInterfaceHolder* aHolder, fxpDataTypeProp* aType,
                                                        int aOverride, int aScope);

/// Sets `aDivides` if the full-precision product is scaled to the output by an integer multiplication and division.
/// `aProductType` receives the type of that product; it may stay unwritten when the answer is false.
KTVARNEX_API void fxpDataTypePropMulUseIntDivNetSlope(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                                      fxpDataTypeProp* aProductType, fxpDataTypeProp const* aFirst,
                                                      fxpDataTypeProp const* aSecond, bool* aDivides, int aRounding);
