#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The types of expressions in state charts: C's integer promotion on the target, with a scaling. Hardware and blocks
/// must be there.

/// The promoted integer, without any scaling.
KTVARNEX_API fxpDataTypeProp fxpBinaryPromotionRulesCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                                       fxpDataTypeProp const* aSecond);
/// The same on the binary point of the operands; the bias is the caller's.
KTVARNEX_API fxpDataTypeProp fxpBinaryPromotionWithScalingCr(fxpProdHardware const* aHardware,
                                                             fxpDataTypeProp const* aFirst,
                                                             fxpDataTypeProp const* aSecond);

KTVARNEX_API void fxpDataTypeRuleUnaryOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aType,
                                           fxpDataTypeProp* aOutType, bool aNegates);
KTVARNEX_API void fxpDataTypeRuleBinaryBitOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                               fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType);
KTVARNEX_API void fxpDataTypeRuleAddSubCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                          fxpDataTypeProp const* aSecond, bool aAdds, fxpDataTypeProp* aOutType);
/// The first operand's bias counts.
KTVARNEX_API void fxpDataTypeRuleLogCondCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                           fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType);
KTVARNEX_API void fxpDataTypeRuleMulCr(fxpBlockProperties* aBlock, fxpDataTypeProp const* aFirst,
                                       fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType);
KTVARNEX_API void fxpDataTypeRuleDivCr(fxpBlockProperties* aBlock, fxpDataTypeProp const* aDividend,
                                       fxpDataTypeProp const* aDivisor, fxpDataTypeProp* aOutType);
/// The type in which a bit operation is computed whose result has the third type.
KTVARNEX_API void getBitOpOperationType(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                        fxpDataTypeProp const* aResult, fxpBlockProperties* aBlock,
                                        fxpDataTypeProp* aOutType);
/// Whether a division in a lookup table shifts its dividend out of the target's largest integer.
KTVARNEX_API bool unassignedDivDTRuleForLUT(fxpProdHardware const& aHardware, fxpDataTypeProp const& aDividend,
                                            fxpDataTypeProp const& aDivisor, fxpDataTypeProp const& aQuotient);
