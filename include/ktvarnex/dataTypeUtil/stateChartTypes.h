#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The types of expressions in state charts: C's integer promotion on the target, extended to fixed-point scalings. A
/// scaled-double operand makes a promoted type a scaled double. The hardware must not be null.

/// The integer type to which both operands are promoted; their scaling is ignored. It is at least the target's int,
/// and signed if it has a bit to spare. Operands of several words keep their length, plus one bit if a sign needs it.
KTVARNEX_API fxpDataTypeProp fxpBinaryPromotionRulesCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                                       fxpDataTypeProp const* aSecond);
/// The promoted type with the finer exponent of the operands, raised if the word can't hold the larger operand
/// otherwise. It takes the slope adjustment of the larger operand, and bias 0.
KTVARNEX_API fxpDataTypeProp fxpBinaryPromotionWithScalingCr(fxpProdHardware const* aHardware,
                                                             fxpDataTypeProp const* aFirst,
                                                             fxpDataTypeProp const* aSecond);

/// The promoted type with the operand's own scaling; a negation negates the bias.
KTVARNEX_API void fxpDataTypeRuleUnaryOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aType,
                                           fxpDataTypeProp* aOutType, bool aNegates);
/// The promoted type without scaling.
KTVARNEX_API void fxpDataTypeRuleBinaryBitOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                               fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType);
/// The promoted type with scaling, and the sum or the difference of the biases.
KTVARNEX_API void fxpDataTypeRuleAddSubCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                          fxpDataTypeProp const* aSecond, bool aAdds, fxpDataTypeProp* aOutType);
/// For logical and conditional operations: the promoted type with scaling, and the bias of the first operand.
KTVARNEX_API void fxpDataTypeRuleLogCondCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                           fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType);
/// The promoted type on the block's target, with the product of the slopes and bias 0.
KTVARNEX_API void fxpDataTypeRuleMulCr(fxpBlockProperties* aBlock, fxpDataTypeProp const* aFirst,
                                       fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType);
/// The same with the quotient of the slopes.
KTVARNEX_API void fxpDataTypeRuleDivCr(fxpBlockProperties* aBlock, fxpDataTypeProp const* aDividend,
                                       fxpDataTypeProp const* aDivisor, fxpDataTypeProp* aOutType);
/// The integer type in which a bit operation with the result type `aResult` is computed. The block is not used.
KTVARNEX_API void getBitOpOperationType(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                        fxpDataTypeProp const* aResult, fxpBlockProperties* aBlock,
                                        fxpDataTypeProp* aOutType);
/// Whether a division in a lookup table shifts its dividend out of the target's largest integer.
KTVARNEX_API bool unassignedDivDTRuleForLUT(fxpProdHardware const& aHardware, fxpDataTypeProp const& aDividend,
                                            fxpDataTypeProp const& aDivisor, fxpDataTypeProp const& aQuotient);
