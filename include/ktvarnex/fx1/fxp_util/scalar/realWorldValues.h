#pragma once

#include <ktplatform/half.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>

/// Quantizes real-world values into fat and thin values, and reads stored integers. NaN becomes the stored integer 0 in
/// a fixed-point type and true in a boolean, without a report. `FXP_ROUND_SIMPLEST` rounds towards zero here. Blocks,
/// reports and returned diagnostics work as scalarConversions.h describes.

/// Removes the bias and the slope adjustment in double precision, then rounds and fits the result. An infinity
/// saturates, or wraps to the stored integer 0.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvDbl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                       fxpDataTypeProp const* aType, double aValue, int aRounding,
                                                       int aOverflow);
/// The same in single precision.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvSgl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                       fxpDataTypeProp const* aType, float aValue, int aRounding,
                                                       int aOverflow);
/// The same in half precision.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvHalf2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                        fxpDataTypeProp const* aType, half_t const& aValue,
                                                        int aRounding, int aOverflow);

// Other names for `fhpQuantizeRwvDbl2Fat` and `fhpQuantizeRwvSgl2Fat`.

KTVARNEX_API tssvDiagnosticImpl* fhpConvertRwvDbl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aType, double aValue, int aRounding,
                                                      int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* fhpConvertRwvSgl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aType, float aValue, int aRounding,
                                                      int aOverflow);

/// Truncates the magnitude to `aBits` significant bits (at most 127) and writes the matching signed type of `aBits` + 1
/// bits to `aType`. An infinity is reported as a saturation and taken as the largest double.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvDbl2FatBestPrecision(fxpBlockProperties* aBlock,
                                                                    fxpScalarOversized* aOut, fxpDataTypeProp* aType,
                                                                    int aBits, double aValue);

/// Storage for one thin value of any type.
union fxpScalarUnionAll {
    std::uint64_t fWords[2];
    double fDouble;
    float fSingle;
};
static_assert(sizeof(fxpScalarUnionAll) == 16 && alignof(fxpScalarUnionAll) == 8);

/// Write real-world 0 as a fat or a thin value. A type that lacks 0 gets its nearest value, without a report.
KTVARNEX_API void fhpDtpZeroRwv2Oversized(fxpDataTypeProp const* aType, fxpScalarOversized* aOut);
KTVARNEX_API void fhpDtpZeroRwv2UnionAll(fxpDataTypeProp const* aType, fxpScalarUnionAll* aOut);
/// Returns the thin zero that the block's type table stores for a type id, or null if there is no table or no such
/// type.
KTVARNEX_API void const* fxpGetDataTypeStoredZero(fxpBlockProperties* aBlock, int aId);

/// Return the stored integer as a double, without applying the scaling; of a floating-point type, the stored value.
/// `aHolder` is not used and may be null.
KTVARNEX_API double fxpScGetStoredIntegerValue(fxpInterfaceHolder* aHolder, void const* aThin,
                                               fxpDataTypeProp const* aType);
KTVARNEX_API double fhpThinStoredInteger2Dbl(void const* aThin, fxpDataTypeProp const* aType);
KTVARNEX_API double fhpConvertFat2StoredIntegerDbl(fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// Returns the real-world value that `aValue` has after quantization into the type. Nothing is reported, and `aHolder`
/// may be null.
KTVARNEX_API double fxpScQuantize(fxpInterfaceHolder* aHolder, double aValue, fxpDataTypeProp const* aType,
                                  fxpOperationChoices const* aChoices);

/// Returns whether the target may apply the net slope of a cast as a multiplication and a division, and if so writes
/// the numerator and the denominator with their types. Returns false if `aHolder` is null.
KTVARNEX_API bool fxpCanComputeNetSlopeViaRationalApprox(fxpInterfaceHolder* aHolder, fxpDataTypeProp const* aOutType,
                                                         fxpDataTypeProp const* aInType,
                                                         fxpDataTypeProp* aNumeratorType,
                                                         fxpScalarOversized* aNumerator,
                                                         fxpDataTypeProp* aDenominatorType,
                                                         fxpScalarOversized* aDenominator, int aRounding);
