/*
 * Offers the real-world conversions as plain functions with one name per precision, on top of the
 * shared templates. It also builds zeros, picks a best-precision type for a double, reads stored
 * integers as doubles and forwards quantizing and net-slope questions to the VARNEX functions. Fat
 * values are the meeting point: a thin value is read into a fat one before it is converted, and a
 * zero is computed fat before it is written thin.
 */
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>
#include <limits>

// aOut and aType are dereferenced unchecked and must be valid, while aBlock is handed on as it is.
tssvDiagnosticImpl* fhpQuantizeRwvDbl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                          fxpDataTypeProp const* aType, double aValue, int aRounding, int aOverflow)
{
    return storeRealWorldValue(aBlock, *aOut, *aType, aValue, aRounding, aOverflow);
}
tssvDiagnosticImpl* fhpQuantizeRwvSgl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                          fxpDataTypeProp const* aType, float aValue, int aRounding, int aOverflow)
{
    return storeRealWorldValue(aBlock, *aOut, *aType, aValue, aRounding, aOverflow);
}
tssvDiagnosticImpl* fhpQuantizeRwvHalf2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                           fxpDataTypeProp const* aType, half_t const& aValue, int aRounding,
                                           int aOverflow)
{
    return storeRealWorldValue(aBlock, *aOut, *aType, aValue, aRounding, aOverflow);
}

// A second name for fhpQuantizeRwvDbl2Fat, so a change to that function changes this one too.
tssvDiagnosticImpl* fhpConvertRwvDbl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                         fxpDataTypeProp const* aType, double aValue, int aRounding, int aOverflow)
{
    return fhpQuantizeRwvDbl2Fat(aBlock, aOut, aType, aValue, aRounding, aOverflow);
}
tssvDiagnosticImpl* fhpConvertRwvSgl2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                         fxpDataTypeProp const* aType, float aValue, int aRounding, int aOverflow)
{
    return fhpQuantizeRwvSgl2Fat(aBlock, aOut, aType, aValue, aRounding, aOverflow);
}

// Derives the type from the value: aBits bits for the magnitude plus one for the sign. For 5.0 and
// aBits 8, frexp gives 0.625 and exponent 3, so the type has 9 bits and exponent -5, and the
// stored integer is 0.625 * 256 = 160. If an infinity ends in an error, *aType is not written.
tssvDiagnosticImpl* fhpQuantizeRwvDbl2FatBestPrecision(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                       fxpDataTypeProp* aType, int aBits, double aValue)
{
    *aOut = {};
    // NaN is taken as zero, and no report is made for it.
    if (std::isnan(aValue)) aValue = 0.0;
    if (std::isinf(aValue)) {
        if (tssvDiagnosticImpl* const diagnostic = FixPt_ReportSaturation(aBlock)) return diagnostic;
        if (holdsError(aBlock)) return nullptr;
        // The sign is still that of the infinity, so a negative one becomes the most negative
        // finite double.
        aValue = std::copysign(std::numeric_limits<double>::max(), aValue);
    }
    int exponent;
    const double mantissa = fxpFrexp(aValue, &exponent);
    *aType = makeFixedPoint(true, aBits + 1, exponent - aBits);
    // The integer conversion cuts the fraction off instead of rounding: with aBits 2, the value 7
    // has mantissa 0.875, and 3.5 is stored as 3, which stands for 6. The step through a signed
    // integer gives negative values their two's complement bits.
    storeBits(*aOut, *aType, Uint128(Int128(fxpScalbn(aBits, mantissa))));
    return nullptr;
}

// Real-world zero need not be stored as zero bits: with slope 0.5 and bias 1 the stored integer is
// -2. If the type cannot reach zero, saturation picks the nearest limit.
void fhpDtpZeroRwv2Oversized(fxpDataTypeProp const* aType, fxpScalarOversized* aOut)
{
    fhpConvertRwvDbl2Fat(nullptr, aOut, aType, 0.0, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
}

void fhpDtpZeroRwv2UnionAll(fxpDataTypeProp const* aType, fxpScalarUnionAll* aOut)
{
    fxpScalarOversized zero;
    fhpDtpZeroRwv2Oversized(aType, &zero);
    fhpReformatFat2Thin(aOut, &zero, aType);
}

// Returns null if there is no type table or no type for aId. Otherwise the caller gets the pointer
// held by the type itself, not a copy.
void const* fxpGetDataTypeStoredZero(fxpBlockProperties* aBlock, int aId)
{
    TSTypeSys::DataTypeTable const* const table = fxpBlockPropertiesGetDataTypeTable(aBlock);
    TSTypeSys::DataType const* const type = table == nullptr ? nullptr : table->getDataTypeAliasedThruTo(aId);
    return type == nullptr ? nullptr : type->fGroundValue;
}

// Strips the scaling from a copy of the type, so the usual real-world conversion yields the stored
// integer: a stored 4 with slope 0.5 and bias 1 gives 4.0, not 3.0. Integers beyond 2^53 may be
// rounded, since a double cannot hold them all.
double fhpConvertFat2StoredIntegerDbl(fxpScalarOversized const* aFat, fxpDataTypeProp const* aType)
{
    const fxpDataTypeProp unscaled = withoutScaling(*aType);
    return fhpConvertFat2RwvDbl(aFat, &unscaled);
}

double fhpThinStoredInteger2Dbl(void const* aThin, fxpDataTypeProp const* aType)
{
    fxpScalarOversized fat = readFat(aThin, *aType);
    return fhpConvertFat2StoredIntegerDbl(&fat, aType);
}

double fxpScGetStoredIntegerValue(fxpInterfaceHolder*, void const* aThin, fxpDataTypeProp const* aType)
{
    return fhpThinStoredInteger2Dbl(aThin, aType);
}

// The holder is not consulted: quantizing runs with the null client.
double fxpScQuantize(fxpInterfaceHolder*, double aValue, fxpDataTypeProp const* aType,
                     fxpOperationChoices const* aChoices)
{
    return VARNEX::mpr_quantize(getNullClient(), aValue, *aType, int(aChoices->rounding), int(aChoices->overflow));
}

bool fxpCanComputeNetSlopeViaRationalApprox(fxpInterfaceHolder* aHolder, fxpDataTypeProp const* aOutType,
                                            fxpDataTypeProp const* aInType, fxpDataTypeProp* aNumeratorType,
                                            fxpScalarOversized* aNumerator, fxpDataTypeProp* aDenominatorType,
                                            fxpScalarOversized* aDenominator, int aRounding)
{
    // A null holder answers false before the outputs are passed on, so they stay as they were.
    return aHolder != nullptr &&
           VARNEX::canComputeNetSlopeViaRationalApprox(clientOrNullClient(aHolder), *aOutType, *aInType, aNumeratorType,
                                                       aNumerator, aDenominatorType, aDenominator, aRounding);
}
