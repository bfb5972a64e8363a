#include "fx1/fxp_util/scalar/fatQueries.h"

#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>

/// Returns whether the stored integer has the sign of the real-world value.
static bool isUnbiased(fxpDataTypeProp const& aType) { return isFixedPointOrBoolean(aType) && aType.bias == 0.0; }

bool fxp_FAT_IsZero(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType)
{
    if (isUnbiased(*aType)) return loadBits(*aValue) == 0;
    if (hasExactValues(*aType)) return mpr::signOfScaled(storedInteger(*aValue, *aType), *aType) == 0;
    return fhpConvertFat2RwvDbl(aValue, aType) == 0.0;
}

bool fxp_FAT_IsNegative(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType)
{
    if (isUnbiased(*aType)) return isStoredNegative(*aValue, *aType);
    if (hasExactValues(*aType)) return mpr::signOfScaled(storedInteger(*aValue, *aType), *aType) < 0;
    return fhpConvertFat2RwvDbl(aValue, aType) < 0.0;
}

bool mixesFloatingAndScaled(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    fxpDataTypeProp const& fixed = isFloating(aFirst) ? aSecond : aFirst;
    return isFloating(aFirst) != isFloating(aSecond) && hasSlopeOrBias(fixed) && hasExactValues(fixed);
}

/// Whether a value under a decimal slope or bias is this number as a double or a single. Two cases are excluded: only a
/// value that is zero itself equals 0, and to a half clearly different values round.
static bool roundsTo(double aReal, fxpDataTypeProp const& aType, double aNumber, fxpDataTypeProp const& aFloatingType)
{
    if (!isDoubleOrSingle(aFloatingType) || aNumber == 0.0 || !mpr::hasDecimals(aType)) return false;
    fxpScalarOversized rounded;
    rounded.setStoredFloatValue(&aFloatingType, aReal);
    return rounded.FltPt == aNumber;
}

/// Compares a value, which is `aReal` as a double, with a floating-point number.
static int compareMixed(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType, double aReal, double aNumber,
                        fxpDataTypeProp const& aFloatingType, mpr::Unit aUnit)
{
    const int order = (aReal > aNumber) - (aReal < aNumber);
    // Two different doubles have the order of the values that were rounded to them. A scaled double has rounding errors
    // of its own, for which only decimal scalings allow.
    const bool isDecidedByDoubles = isBinaryPoint(aType)
                                        ? order != 0 || isScaledDouble(aFloatingType) || formatHolds(kDoubleType, aType)
                                        : std::isinf(aNumber);
    if (isDecidedByDoubles || !hasExactValues(aType)) return order;
    // Several values of a fine type can round to the same double. Only a search tells them apart.
    if (aUnit == mpr::Unit::finer && roundsTo(aReal, aType, aNumber, aFloatingType)) return 0;
    return mpr::compareWithFloating(storedInteger(aValue, aType), aType, aNumber, aFloatingType, aUnit);
}

int fxp_FAT_ValueCompareAnyDT(fxpScalarOversized const* aFirst, fxpDataTypeProp const* aFirstType,
                              fxpScalarOversized const* aSecond, fxpDataTypeProp const* aSecondType, mpr::Unit aUnit)
{
    if (!isFloating(*aFirstType) && !isFloating(*aSecondType) && sameSlopeAndBias(*aFirstType, *aSecondType))
        return fxp_FAT_ValueCompareBinPt(aFirst, aFirstType, aSecond, aSecondType);
    if (hasExactValues(*aFirstType) && hasExactValues(*aSecondType))
        return mpr::compareScaled(storedInteger(*aFirst, *aFirstType), *aFirstType,
                                  storedInteger(*aSecond, *aSecondType), *aSecondType, aUnit);
    const double first = fhpConvertFat2RwvDbl(aFirst, aFirstType), second = fhpConvertFat2RwvDbl(aSecond, aSecondType);
    if (std::isnan(first) || std::isnan(second)) return 2;
    if (isFloating(*aFirstType) == isFloating(*aSecondType)) return (first > second) - (first < second);
    return isFloating(*aSecondType) ? compareMixed(*aFirst, *aFirstType, first, second, *aSecondType, aUnit)
                                    : -compareMixed(*aSecond, *aSecondType, second, first, *aFirstType, aUnit);
}

fxpScalarOversized quantizeTruth(int aSign, fxpDataTypeProp const& aType)
{
    fxpScalarOversized value;
    const double sign = (aSign > 0) - (aSign < 0);
    fhpConvertRwvDbl2Fat(nullptr, &value, &aType, sign, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    return value;
}
