#pragma once

#include <ktplatform/half.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>

/// Real-world values into fat and thin ones, and back. Whatever isn't a number becomes 0 in a fixed-point type and true
/// in a boolean. The simplest rounding is towards zero here.

KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvDbl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                       fxpDataTypeProp const* aType, double aValue, int aRounding,
                                                       int aOverflow);
/// Slope adjustment and bias are taken out in single precision.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvSgl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                       fxpDataTypeProp const* aType, float aValue, int aRounding,
                                                       int aOverflow);
/// The same in half precision.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvHalf2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                        fxpDataTypeProp const* aType, half_t const& aValue,
                                                        int aRounding, int aOverflow);

// The names under which most callers know the first two.

KTVARNEX_API tssvDiagnosticImpl* fhpConvertRwvDbl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aType, double aValue, int aRounding,
                                                      int aOverflow);
KTVARNEX_API tssvDiagnosticImpl* fhpConvertRwvSgl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aType, float aValue, int aRounding,
                                                      int aOverflow);

/// Keeps so many bits of the magnitude, and writes the signed type, one bit longer, that goes with them.
KTVARNEX_API tssvDiagnosticImpl* fhpQuantizeRwvDbl2FatBestPrecision(fxpBlockProperties* aBlock,
                                                                    fxpScalarOversized* aOut, fxpDataTypeProp* aType,
                                                                    int aBits, double aValue);

/// A thin value of any type, aligned like callers' buffers.
union fxpScalarUnionAll {
    std::uint64_t fWords[2];
    double fDouble;
    float fSingle;
};
static_assert(sizeof(fxpScalarUnionAll) == 16 && alignof(fxpScalarUnionAll) == 8);

/// Real-world 0 as a type holds it: the nearest value if it can't.
KTVARNEX_API void fhpDtpZeroRwv2Oversized(fxpDataTypeProp const* aType, fxpScalarOversized* aOut);
KTVARNEX_API void fhpDtpZeroRwv2UnionAll(fxpDataTypeProp const* aType, fxpScalarUnionAll* aOut);
/// The same as the type table keeps it for an id; null without a table or such a type.
KTVARNEX_API void const* fxpGetDataTypeStoredZero(fxpBlockProperties* aBlock, int aId);

/// The stored integer as a double, without any scaling; a floating value as it is.
KTVARNEX_API double fxpScGetStoredIntegerValue(fxpInterfaceHolder* aHolder, void const* aThin,
                                               fxpDataTypeProp const* aType);
KTVARNEX_API double fhpThinStoredInteger2Dbl(void const* aThin, fxpDataTypeProp const* aType);
KTVARNEX_API double fhpConvertFat2StoredIntegerDbl(fxpScalarOversized const* aFat, fxpDataTypeProp const* aType);

/// What a value becomes when a type holds it. Nobody hears of it.
KTVARNEX_API double fxpScQuantize(fxpInterfaceHolder* aHolder, double aValue, fxpDataTypeProp const* aType,
                                  fxpOperationChoices const* aChoices);

/// Whether the target may apply the net slope of a cast as a fraction, and which. False without a holder.
KTVARNEX_API bool fxpCanComputeNetSlopeViaRationalApprox(fxpInterfaceHolder* aHolder, fxpDataTypeProp const* aOutType,
                                                         fxpDataTypeProp const* aInType,
                                                         fxpDataTypeProp* aNumeratorType,
                                                         fxpScalarOversized* aNumerator,
                                                         fxpDataTypeProp* aDenominatorType,
                                                         fxpScalarOversized* aDenominator, int aRounding);
