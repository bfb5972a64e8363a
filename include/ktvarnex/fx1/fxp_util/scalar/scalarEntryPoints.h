#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Conversions of single values under the names that other libraries call.

/// Converts, logs and writes one thin value. When the client stops it, the output stays as it is.
KTVARNEX_API tssvDiagnosticImpl* fxpScConvert_WithErrmsg(fxpBlockProperties* aBlock, void* aOut,
                                                         fxpDataTypeProp const* aOutType, void const* aIn,
                                                         fxpDataTypeProp const* aInType,
                                                         fxpOperationChoices const* aChoices);
/// Always 1: who wants to know more asks the client.
KTVARNEX_API int fxpScConvert(fxpBlockProperties* aBlock, void* aOut, fxpDataTypeProp const* aOutType, void const* aIn,
                              fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices);

KTVARNEX_API tssvDiagnosticImpl* FatPt_ConvertFat2FatRad_Prime(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                               fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                                               fxpDataTypeProp const* aInType, int aRounding,
                                                               int aOverflow);
KTVARNEX_API void fxp_CRUDE_LogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                            fxpDataTypeProp const* aType);
KTVARNEX_API void fhpConvertThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin);
KTVARNEX_API void fhpConvertFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

KTVARNEX_API tssvDiagnosticImpl* fxp_CRUDE_AccumPos(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                                    fxpDataTypeProp const* aType, fxpScalarOversized aOperand,
                                                    fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* fxp_CRUDE_AccumNeg(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                                    fxpDataTypeProp const* aType, fxpScalarOversized aOperand,
                                                    fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* fxp_CRUDE_Multiply(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                    fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                                    fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                                    fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* fxp_CRUDE_Divide(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                  fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                                  fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                                  fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* fxp_CRUDE_UnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                                      fxpDataTypeProp const* aType, int aOverflow);
