#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Changes a type in place, so that it suits the target or a special use. Nothing here reports: the diagnostics are
/// always null.

/// Widens a type to the target's next integer; with the flag, at least to its int. Programmable logic and a null block
/// leave it as it is.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteToDeploymentSize(fxpBlockProperties const* aBlock, fxpDataTypeProp* aType,
                                                            bool aAtLeastInt);
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteToDeploymentInt(fxpBlockProperties* aBlock, fxpDataTypeProp* aType);
/// A type that has such a length already gives up its sign instead.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteToDeploymentIntOrBiggerWL(fxpBlockProperties* aBlock,
                                                                     fxpDataTypeProp* aType);
/// At least half the target's largest integer.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteDataTypeToHalfLongLimitMaxWL(fxpBlockProperties* aBlock,
                                                                        fxpDataTypeProp* aOutType,
                                                                        fxpDataTypeProp const* aInType);

/// Cuts a type to 128 bits at its lower end.
KTVARNEX_API void fxpLimitDataTypeToMax_DropPrecision(fxpDataTypeProp* aType);
KTVARNEX_API void fhp_DtChangeBooleanToUint8(fxpDataTypeProp* aType);
/// Only fixed-point types.
KTVARNEX_API void fxpChangeFixptSigned2Unsigned(fxpDataTypeProp* aType);
/// All types but double and single.
KTVARNEX_API void fxpChangeFixptMantbits(fxpDataTypeProp* aType, unsigned int aWordLength);
