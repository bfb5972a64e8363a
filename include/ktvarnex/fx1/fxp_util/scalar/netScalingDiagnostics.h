#pragma once

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Finds out what a conversion lost, and reports the constants of a cast (its net slope and net bias) that can't be
/// represented exactly. The environment's type table sets the level of these reports; without a table nothing is
/// reported. Blocks, reports and returned diagnostics work as scalarConversions.h describes.

/// Compares a converted value with its original and classifies the difference. A value that saturated from exactly one
/// least significant bit above the maximum counts as a precision loss; from one below the minimum it counts as an
/// overflow.
KTVARNEX_API ktvarnex::FxpConversionLoss fhpFsoDiagnoseConvertedDataWithOriginal(fxpScalarOversized const* aConverted,
                                                                                 fxpDataTypeProp const* aConvertedType,
                                                                                 fxpScalarOversized const* aOriginal,
                                                                                 fxpDataTypeProp const* aOriginalType);

/// Reports an overflow, underflow or precision loss if the quantized constant differs from `aIdeal`.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoDiagnoseAndReportNetScaling(fxpBlockProperties* aBlock,
                                                                   fxpScalarOversized const* aQuantized,
                                                                   fxpDataTypeProp const* aType,
                                                                   FxpDiagnosticType aWhat, double aIdeal);

/// Quantizes `aIdeal` (nearest, saturating) into the buffer `aOut`, then reports as above. The value is written even if
/// the report stops the operation.
KTVARNEX_API tssvDiagnosticImpl* fxpScNetScalingCastAndDiagnostic(fxpBlockProperties* aBlock, char* aOut,
                                                                  fxpDataTypeProp const* aType, double aIdeal,
                                                                  bool aIsSlope);
/// Reports as above for a constant that already lies in a buffer.
KTVARNEX_API tssvDiagnosticImpl* fxpScReportNetScalingDiagnostic(fxpBlockProperties* aBlock, char const* aQuantized,
                                                                 fxpDataTypeProp const* aType, double aIdeal,
                                                                 bool aIsSlope);
