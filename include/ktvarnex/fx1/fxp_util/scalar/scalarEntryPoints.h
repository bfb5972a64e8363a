#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// The conversion of one thin value, and the names under which other libraries call the scalar operations. Blocks,
/// reports and returned diagnostics work as scalarConversions.h describes.

/// Converts one thin value, logs the result and writes it. If the client stops the conversion, the output is unchanged.
KTVARNEX_API tssvDiagnosticImpl* fxpScConvert_WithErrmsg(fxpBlockProperties* aBlock, void* aOut,
                                                         fxpDataTypeProp const* aOutType, void const* aIn,
                                                         fxpDataTypeProp const* aInType,
                                                         fxpOperationChoices const* aChoices);
/// The same, but frees the diagnostic and always returns 1. Only the client learns of overflows and errors.
KTVARNEX_API int fxpScConvert(fxpBlockProperties* aBlock, void* aOut, fxpDataTypeProp const* aOutType, void const* aIn,
                              fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices);

/// Calls `fhpFsoConvertFat2FatRad`.
KTVARNEX_API tssvDiagnosticImpl* FatPt_ConvertFat2FatRad_Prime(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                               fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                                               fxpDataTypeProp const* aInType, int aRounding,
                                                               int aOverflow);
/// Calls `fxpLogUpdateMinMax`.
KTVARNEX_API void fxp_CRUDE_LogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                            fxpDataTypeProp const* aType);
/// Call `fhpReformatThin2Fat` and `fhpReformatFat2Thin`.
KTVARNEX_API void fhpConvertThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin);
KTVARNEX_API void fhpConvertFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// Call `fhpFsoAccumPos`, `fhpFsoAccumNeg`, `fhpFsoMultiply` and `fhpFsoDivide`.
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
/// Calls `fhpFsoUnaryMinus`; negating the most negative value counts as an overflow.
KTVARNEX_API tssvDiagnosticImpl* fxp_CRUDE_UnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                                      fxpDataTypeProp const* aType, int aOverflow);
