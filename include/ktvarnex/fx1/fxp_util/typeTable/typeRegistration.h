#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Registers data types in the environment's type table, which the block's client gives access to. Equal types share
/// one id, and -10 means that no type was registered. An illegal type is reported to the client as an error. If that
/// stops the registration, its diagnostic is returned and the caller owns it.
///
/// `aOverride` is a `FixPtDataTypeOverride`. Unless it is `Ignore`, the client's data-type override is applied to the
/// type before it is registered.

/// Registers a type, whose slope adjustment must lie in [1, 2), and writes its id. `*aId` is left unchanged when a
/// check stops the registration. For a client in simulation mode 1 nothing is registered and the id is 0.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRegister(fxpBlockProperties* aBlock, int* aId,
                                                     fxpDataTypeProp const* aType);
/// Identical to `fxpDataTypeRegister`.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRegisterWithCheck(fxpBlockProperties* aBlock, int* aId,
                                                              fxpDataTypeProp const* aType);
/// These two build the type from its parts and set `*aId` to -10 first. Only `aIsSigned` 1 means signed.
KTVARNEX_API tssvDiagnosticImpl*
fxpDataTypeRegisterNominalScalingWithCheck(fxpBlockProperties* aBlock, fxpModeDataType aMode, unsigned int aWordLength,
                                           unsigned int aIsSigned, int aOverride, int* aId);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRegisterFullWithCheck(fxpBlockProperties* aBlock, fxpModeDataType aMode,
                                                                  unsigned int aWordLength, unsigned int aIsSigned,
                                                                  int aFixedExponent, double aSlopeAdjustment,
                                                                  double aBias, int aOverride, int* aId);
/// Returns the id, or -10, and discards any diagnostic. Here every non-zero `aIsSigned` means signed.
KTVARNEX_API int fxpDataTypeRegisterFull(fxpBlockProperties* aBlock, unsigned int aMode, unsigned int aWordLength,
                                         unsigned int aIsSigned, int aFixedExponent, double aSlopeAdjustment,
                                         double aBias, int aOverride);

// These register a variant of a type and return the table's record of it, or null when it can't be registered. `NoBias`
// sets the bias to 0, `NoFrac` the slope adjustment to 1; `NoScaling` does both and sets the exponent to 0.

KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropNoBias(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropNoFrac(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropNoScaling(fxpBlockProperties* aBlock,
                                                                fxpDataTypeProp const* aType);

/// Applies the client's data-type override to `aType`, without registering it.
KTVARNEX_API void fxpDataTypeAdjustForDblOver(fxpBlockProperties* aBlock, fxpDataTypeProp* aType, int aOverride);

/// Returns the real-world value of the type's ground value, the element nearest to zero. Returns 0 for an unknown id.
KTVARNEX_API double fxpDataTypeZero2Dbl(fxpBlockProperties* aBlock, int aId);
