#pragma once

#include "client/reporting.h"
#include "export.h"
#include "type_basic/fxpScalarOversized.h"

/// What happened to a value on its way from one type into another. One unit above the largest value is a loss of
/// precision, one unit below the smallest an overflow.
KTVARNEX_API FxpConversionLoss fhpFsoDiagnoseConvertedDataWithOriginal(fxpScalarOversized const* aConverted,
                                                                       fxpDataTypeProp const* aConvertedType,
                                                                       fxpScalarOversized const* aOriginal,
                                                                       fxpDataTypeProp const* aOriginalType);

/// How a constant of a cast, a slope or a bias, differs from the ideal one. That is costly to find, so it is found
/// once, and the client hears of it at each element.
struct NetScalingConstant {
    FxpConversionLoss loss = FXP_LOSS_NONE;
    double quantized = 0.0, ideal = 0.0;

    tssvDiagnosticImpl* report(fxpBlockProperties* aBlock, FxpDiagnosticType aWhat) const
    {
        return reportNetScaling(aBlock, loss, quantized, ideal, aWhat);
    }
};
/// Finds no difference where nobody would hear of one.
NetScalingConstant examineNetScaling(fxpBlockProperties const* aBlock, fxpScalarOversized const& aQuantized,
                                     fxpDataTypeProp const& aType, double aIdeal);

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
