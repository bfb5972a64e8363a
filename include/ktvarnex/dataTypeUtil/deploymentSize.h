#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Small changes to a type's word length, sign or mode, mostly to make it one of the target's integers. Nothing here
/// reports an error: the returned diagnostic is always null.

/// Widens a fixed-point or scaled-double type to the target's next integer, or to a multiple of the largest one; with
/// `aAtLeastInt`, at least to its int. The type stays as it is for an ASIC target and for a null block.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteToDeploymentSize(fxpBlockProperties const* aBlock, fxpDataTypeProp* aType,
                                                            bool aAtLeastInt);
/// The same with `aAtLeastInt` set.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteToDeploymentInt(fxpBlockProperties* aBlock, fxpDataTypeProp* aType);
/// Like `fxpPromoteToDeploymentInt`, but a signed fixed-point type that this doesn't widen becomes unsigned instead.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteToDeploymentIntOrBiggerWL(fxpBlockProperties* aBlock,
                                                                     fxpDataTypeProp* aType);
/// Copies the input and widens it to an integer of the target that is at least half as long as the largest one, but
/// not beyond the client's maximum word length. On an ASIC it gets at least 32 bits. A boolean counts as one bit.
KTVARNEX_API tssvDiagnosticImpl* fxpPromoteDataTypeToHalfLongLimitMaxWL(fxpBlockProperties* aBlock,
                                                                        fxpDataTypeProp* aOutType,
                                                                        fxpDataTypeProp const* aInType);

/// Limits a type to 128 bits by dropping least significant bits; the exponent rises accordingly.
KTVARNEX_API void fxpLimitDataTypeToMax_DropPrecision(fxpDataTypeProp* aType);
KTVARNEX_API void fhp_DtChangeBooleanToUint8(fxpDataTypeProp* aType);
/// Changes fixed-point types only; a scaled double keeps its sign.
KTVARNEX_API void fxpChangeFixptSigned2Unsigned(fxpDataTypeProp* aType);
/// Sets the word length of any type except double and single.
KTVARNEX_API void fxpChangeFixptMantbits(fxpDataTypeProp* aType, unsigned int aWordLength);
