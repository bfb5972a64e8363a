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
/// intermediate type, and each of its two steps may report.
///
/// Between different slope adjustments, the ratio of the slopes is rounded as in generated code, often to as few bits
/// as the input has. The error grows with the value: 3000 in 16 bits with slope 0.1 can become 2999.954 in 32 bits with
/// 16 fraction bits. To avoid it, cast into a longer word with the input's slope first.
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
