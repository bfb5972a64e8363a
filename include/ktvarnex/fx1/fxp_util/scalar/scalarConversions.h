#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Casts of single fat values. A diagnostic that comes back stopped the operation; the block may be null.

/// The cast of a single value. Casts between fixed-point types of different biases may take two steps.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                      fxpDataTypeProp const* aInType, int aRounding, int aOverflow);

/// One step between fixed-point types.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2FatNetScaling(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                                fxpDataTypeProp const* aOutType,
                                                                fxpScalarOversized const& aIn,
                                                                fxpDataTypeProp const* aInType, int aRounding,
                                                                int aOverflow);

/// From a buffer, with the result logged.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertThinAndLog(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aOutType, void const* aIn,
                                                      fxpDataTypeProp const* aInType,
                                                      fxpOperationChoices const* aChoices);

/// Moves the binary point and fits the value; slope adjustments and biases don't count. A value that wraps or saturates
/// is stored before the client hears of it.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2FatRad(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                         fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                         fxpDataTypeProp const* aInType, int aRounding, int aOverflow);
