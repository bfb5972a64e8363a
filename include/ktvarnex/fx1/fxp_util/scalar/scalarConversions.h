#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Casts of single fat values (`fxpScalarOversized`). Input and output may be the same object.
///
/// These rules hold for all scalar operations. `aRounding` is an `fxpModeRounding` and `aOverflow` an
/// `fxpModeOverflow`. Wraps, saturations and divisions by zero are reported to the block's client; with a null block
/// nothing is reported. The client can stop the operation in two ways: by returning a diagnostic, which the function
/// returns and the caller then owns, or by setting its hold-error flag, in which case the function returns null.

/// Casts a value from any type into any other. A cast between fixed-point types with different biases may go through an
/// intermediate type, and each of its two steps may report. Between different slope adjustments, the net slope is
/// rounded to the length of the input's word, and its error grows with the value.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                      fxpDataTypeProp const* aInType, int aRounding, int aOverflow);

/// Casts between fixed-point or boolean types in one step: multiplies by the net slope, adds the net bias, and fits the
/// sum into the output type.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2FatNetScaling(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                                fxpDataTypeProp const* aOutType,
                                                                fxpScalarOversized const& aIn,
                                                                fxpDataTypeProp const* aInType, int aRounding,
                                                                int aOverflow);

/// Casts a thin value as `fhpFsoConvertFat2Fat` does, and logs the result unless the client stopped the cast.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertThinAndLog(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aOutType, void const* aIn,
                                                      fxpDataTypeProp const* aInType,
                                                      fxpOperationChoices const* aChoices);

/// Moves the binary point, rounds, and wraps or saturates; slope adjustments and biases are ignored. The result is
/// stored before an overflow is reported. `FXP_ROUND_SIMPLEST` rounds down.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2FatRad(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                         fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                         fxpDataTypeProp const* aInType, int aRounding, int aOverflow);
