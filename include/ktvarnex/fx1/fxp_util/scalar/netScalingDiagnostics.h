#pragma once

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// What happened to a value on its way from one type into another. One unit above the largest value is a loss of
/// precision, one unit below the smallest an overflow.
KTVARNEX_API ktvarnex::FxpConversionLoss fhpFsoDiagnoseConvertedDataWithOriginal(fxpScalarOversized const* aConverted,
                                                                                 fxpDataTypeProp const* aConvertedType,
                                                                                 fxpScalarOversized const* aOriginal,
                                                                                 fxpDataTypeProp const* aOriginalType);

/// Reports a constant of a cast, a slope or a bias, that isn't the ideal one.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoDiagnoseAndReportNetScaling(fxpBlockProperties* aBlock,
                                                                   fxpScalarOversized const* aQuantized,
                                                                   fxpDataTypeProp const* aType,
                                                                   FxpDiagnosticType aWhat, double aIdeal);

/// The same for thin values; the first one also writes it, whatever is reported.
KTVARNEX_API tssvDiagnosticImpl* fxpScNetScalingCastAndDiagnostic(fxpBlockProperties* aBlock, char* aOut,
                                                                  fxpDataTypeProp const* aType, double aIdeal,
                                                                  bool aIsSlope);
KTVARNEX_API tssvDiagnosticImpl* fxpScReportNetScalingDiagnostic(fxpBlockProperties* aBlock, char const* aQuantized,
                                                                 fxpDataTypeProp const* aType, double aIdeal,
                                                                 bool aIsSlope);
