/*
 * Judges what a conversion did to a value: nothing, an overflow, an underflow or a loss of
 * precision. The comparison goes from cheap to costly, first by the two types alone, then as
 * doubles, and then with exact arithmetic where doubles can't decide. The remaining functions
 * quantize a net slope or bias, or read one that is already quantized, and have the difference
 * from the ideal constant examined and reported.
 */
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>

#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/NetScalingConstant.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>

namespace {

/// A value with its type.
struct Typed {
    // Both members are references, so the value and the type must outlive this object.
    fxpScalarOversized const& value;
    fxpDataTypeProp const& type;

    double realWorld() const { return fhpConvertFat2RwvDbl(&value, &type); }
};

/// Returns whether two values are equal. Equal doubles prove that only for short words; for long ones the first value
/// is also cast into the second type, rounding both up and down.
bool representsExactly(Typed const& aFirst, Typed const& aSecond)
{
    if (aFirst.realWorld() != aSecond.realWorld()) return false;
    if (aSecond.type.wordLength < kDoubleFormat.mantissaBits) return true;
    // If the first value lies between two neighbours of the second type, the two roundings differ
    // and one of them must fail. If it lies on a stored value, both give that one. For example,
    // 2^53 + 1 in a 64-bit integer becomes the double 2^53; cast back, that is one less than the
    // original, so the double doesn't represent it. The null block leaves these trial casts
    // without a client to report to.
    for (const fxpModeRounding side : {FXP_ROUND_CEIL, FXP_ROUND_FLOOR}) {
        fxpScalarOversized cast = {};
        fhpFsoConvertFat2Fat(nullptr, &cast, &aSecond.type, aFirst.value, &aFirst.type, int(side), FXP_OVERFLOW_WRAP);
        if (fxp_FAT_ValueCompareSameDT(&cast, &aSecond.value, &aSecond.type) != 0) return false;
    }
    return true;
}

// Returns whether the types alone prove that no value can change. False only means that the values
// must be compared.
bool isExactByType(fxpDataTypeProp const& aConverted, fxpDataTypeProp const& aOriginal)
{
    if (isDoubleOrScaledDouble(aConverted) && isDoubleOrScaledDouble(aOriginal)) return true;
    if (isDoubleMode(aConverted)) return isFloating(aOriginal) || fxpDataTypeProp_IsHostBuiltIn(&aOriginal);
    return isFixedPointOrBoolean(aConverted) && isFixedPointOrBoolean(aOriginal) &&
           fxpDataTypeCoversDataTypeSameSlope(&aConverted, &aOriginal) == 1;
}

bool isExactByValue(Typed const& aConverted, Typed const& aOriginal)
{
    const bool convertedFloats = isFloating(aConverted.type), originalFloats = isFloating(aOriginal.type);
    if (convertedFloats && originalFloats) {
        const double converted = aConverted.realWorld(), original = aOriginal.realWorld();
        // NaN differs from itself in a comparison, so a NaN that stayed NaN needs its own test to
        // count as unchanged.
        return converted == original || (std::isnan(converted) && std::isnan(original));
    }
    // The floating value goes first in both calls, because `representsExactly` takes its precision
    // limit from the second type, which has to be the fixed-point one.
    if (originalFloats) return representsExactly(aOriginal, aConverted);
    if (convertedFloats) return representsExactly(aConverted, aOriginal);

    // Values with different scalings are compared as doubles, provided that a double represents each of them.
    const double converted = aConverted.realWorld(), original = aOriginal.realWorld();
    fxpScalarOversized convertedFat = {}, originalFat = {};
    convertedFat.FltPt = converted;
    originalFat.FltPt = original;
    if (!sameSlopeAndBias(aConverted.type, aOriginal.type) &&
        representsExactly({originalFat, kDoubleType}, aOriginal) &&
        representsExactly({convertedFat, kDoubleType}, aConverted))
        return converted == original;

    // Reached with equal scalings, or when a double can't represent one of the values. Neither
    // value is rounded here.
    return compare(exactValue(aConverted.value, aConverted.type), exactValue(aOriginal.value, aOriginal.type)) == 0;
}

// Returns whether a changed value was out of the range of its new type. It is meant for values
// already known to differ.
bool isOverflow(Typed const& aConverted, Typed const& aOriginal)
{
    fxpDataTypeProp const& type = aConverted.type;
    if (isFixedPoint(type)) {
        fxpScalarOversized min, max;
        fxp_FATPT_SetMin(&min, &type);
        fxp_FATPT_SetMax(&max, &type);
        // A saturated value sits at one end of the range, so anything strictly inside it can't be
        // an overflow.
        if (loadBits(aConverted.value) != loadBits(min) && loadBits(aConverted.value) != loadBits(max)) return false;
        const double original = aOriginal.realWorld(), unit = totalSlope(type);
        const double distance = std::fabs(original - aConverted.realWorld());
        // Rounding alone moves a value by less than one unit. In an unsigned 8-bit integer, 300
        // stored as 255 is off by 45 and overflows, while 255.4 is off by 0.4 and doesn't. An
        // error of exactly one unit counts below the bias, as when -1 is stored as 0.
        return distance > unit || (distance == unit && original < type.bias);
    }
    if (!isFloating(type) || std::isfinite(aConverted.value.FltPt)) return false;
    // For a type other than double, an infinity that was already in a floating-point original is
    // no overflow.
    return isDoubleOrScaledDouble(type) || !isFloating(aOriginal.type) || std::isfinite(aOriginal.value.FltPt);
}

} // namespace

FxpConversionLoss fhpFsoDiagnoseConvertedDataWithOriginal(fxpScalarOversized const* aConverted,
                                                          fxpDataTypeProp const* aConvertedType,
                                                          fxpScalarOversized const* aOriginal,
                                                          fxpDataTypeProp const* aOriginalType)
{
    const Typed converted = {*aConverted, *aConvertedType}, original = {*aOriginal, *aOriginalType};
    if (sameType(converted.type, original.type) || isExactByType(converted.type, original.type) ||
        isExactByValue(converted, original))
        return FXP_LOSS_NONE;
    // Overflow has to be tested before underflow, since saturation can also give zero: -5 stored
    // as 0 in an unsigned type is an overflow, but 0.2 stored as 0 is an underflow.
    if (isOverflow(converted, original)) return FXP_LOSS_OVERFLOW;
    return original.realWorld() != 0.0 && converted.realWorld() == 0.0 ? FXP_LOSS_UNDERFLOW : FXP_LOSS_PRECISION;
}

tssvDiagnosticImpl* fhpFsoDiagnoseAndReportNetScaling(fxpBlockProperties* aBlock, fxpScalarOversized const* aQuantized,
                                                      fxpDataTypeProp const* aType, FxpDiagnosticType aWhat,
                                                      double aIdeal)
{
    return examineNetScaling(aBlock, *aQuantized, *aType, aIdeal).report(aBlock, aWhat);
}

tssvDiagnosticImpl* fxpScNetScalingCastAndDiagnostic(fxpBlockProperties* aBlock, char* aOut,
                                                     fxpDataTypeProp const* aType, double aIdeal, bool aIsSlope)
{
    fxpScalarOversized value;
    // The null block keeps this cast from reporting a saturation of its own; the examination below
    // reports on the result instead.
    fhpConvertRwvDbl2Fat(nullptr, &value, aType, aIdeal, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    fhpReformatFat2Thin(aOut, &value, aType);
    // The output is already written when this reports, so it is valid even if a diagnostic is
    // returned. The cast from bool requires the enumerator for a slope to be 1 and the other one
    // to be 0.
    return fhpFsoDiagnoseAndReportNetScaling(aBlock, &value, aType, FxpDiagnosticType(aIsSlope), aIdeal);
}

tssvDiagnosticImpl* fxpScReportNetScalingDiagnostic(fxpBlockProperties* aBlock, char const* aQuantized,
                                                    fxpDataTypeProp const* aType, double aIdeal, bool aIsSlope)
{
    fxpScalarOversized value = readFat(aQuantized, *aType);
    return fhpFsoDiagnoseAndReportNetScaling(aBlock, &value, aType, FxpDiagnosticType(aIsSlope), aIdeal);
}
