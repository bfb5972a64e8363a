#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Puts data types into the environment's type table. Equal types share one id; -10 tells that there is none. A
/// diagnostic that comes back stopped the registration.
///
/// An override is a `FixPtDataTypeOverride`; it replaces the type before it is registered.

/// An id of 0, a double, is all that a client in simulation mode 1 needs.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRegister(fxpBlockProperties* aBlock, int* aId,
                                                     fxpDataTypeProp const* aType);
/// The same.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRegisterWithCheck(fxpBlockProperties* aBlock, int* aId,
                                                              fxpDataTypeProp const* aType);
KTVARNEX_API tssvDiagnosticImpl*
fxpDataTypeRegisterNominalScalingWithCheck(fxpBlockProperties* aBlock, fxpModeDataType aMode, unsigned int aWordLength,
                                           unsigned int aIsSigned, int aOverride, int* aId);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRegisterFullWithCheck(fxpBlockProperties* aBlock, fxpModeDataType aMode,
                                                                  unsigned int aWordLength, unsigned int aIsSigned,
                                                                  int aFixedExponent, double aSlopeAdjustment,
                                                                  double aBias, int aOverride, int* aId);
/// Gives the id; whoever wants to know why there is none asks the client.
KTVARNEX_API int fxpDataTypeRegisterFull(fxpBlockProperties* aBlock, unsigned int aMode, unsigned int aWordLength,
                                         unsigned int aIsSigned, int aFixedExponent, double aSlopeAdjustment,
                                         double aBias, int aOverride);

// Register a type with less scaling, and give its record: without bias, slope adjustment, or both and the exponent.
// Null when it can't be registered.

KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropNoBias(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropNoFrac(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
KTVARNEX_API fxpDataTypeProp const* fxpGetDataTypePropNoScaling(fxpBlockProperties* aBlock,
                                                                fxpDataTypeProp const* aType);

KTVARNEX_API void fxpDataTypeAdjustForDblOver(fxpBlockProperties* aBlock, fxpDataTypeProp* aType, int aOverride);

/// The real-world value of the element that stands for zero; 0 when the table has none.
KTVARNEX_API double fxpDataTypeZero2Dbl(fxpBlockProperties* aBlock, int aId);
