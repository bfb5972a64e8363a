/*
 * Supplies the breakpoints of one dimension and tells on which side of them an input lies, working
 * on stored integers wherever both types have them. Points come from the vector, or are computed
 * from the first point and the spacing once `setSpacing` was given one. A search either compares
 * real-world values, or first brings the input into the breakpoints' type as a key and then
 * compares values of one type. The object refers to the data and the three types without copying
 * them, so they must outlive it.
 */
#include "fx1/fxp_util/lookup/Breakpoints.h"

#include "fx1/fxp_util/lookup/unlimitedSteps.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "mpr/exact/scaledComparison.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace lookup {

/// Returns the type, with its word lengthened if necessary to hold the stored integer `aLargest`.
static fxpDataTypeProp widenedFor(Integer const& aLargest, fxpDataTypeProp const& aType)
{
    // An unsigned 8-bit type holds up to 255. For 300, which takes 9 bits, it grows to 9 bits, and
    // a signed type grows to 10 because of its sign bit. Growth ends at `FXP_MAX_BITS`.
    if (aLargest <= mpr::maxStored<Integer>(aType)) return aType;
    fxpDataTypeProp type = withoutBoolean(aType);
    type.wordLength = int(std::min<std::int64_t>(aLargest.length() + isSigned(type), FXP_MAX_BITS));
    return type;
}

/// Only a value of more than 128 bits saturates.
static fxpScalarOversized toFat(Integer const& aStored, fxpDataTypeProp const& aType)
{
    fxpScalarOversized value;
    storeFitted(nullptr, value, aType, aStored, FXP_OVERFLOW_SATURATE);
    return value;
}

static fxpScalarOversized toFloating(double aValue, fxpDataTypeProp const& aType)
{
    return quantizeToFat(aType, aValue, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
}

fxpScalarOversized readAs(void const* aThin, fxpDataTypeProp const& aReadType, fxpDataTypeProp const& aType)
{
    fxpScalarOversized value;
    fhpReformatThin2Fat(&value, &aReadType, aThin);
    // The addresses tell whether both types are the same object. If not, the bits are taken over
    // unchanged under `aType`, so the real-world value may change: this is no conversion.
    if (&aReadType != &aType && holdsStoredInteger(aType)) storeBits(value, aType, loadBits(value));
    return value;
}

// The initializer of `fIsOwnKey` calls `needsCast()`, which reads `differFromInput`,
// `mixesFloating`, `fType` and `fHasInputType`. These members must stay declared before it, as
// members are initialized in the order of their declaration.
Breakpoints::Breakpoints(void const* aData, std::uint64_t aStride, std::uint64_t aLast,
                         fxpDataTypeProp const& aReadType, fxpDataTypeProp const& aType, fxpDataTypeProp const& aInType)
    : last(aLast), differFromInput(differInSlopeOrBias(aInType, aType)),
      mixesFloating(mixesFloatingAndScaled(aInType, aType)), fData(static_cast<char const*>(aData)), fStride(aStride),
      fReadType(aReadType), fType(aType), fInType(aInType), fHasInputType(sameType(aInType, aType)),
      fIsOwnKey(fHasInputType || needsCast() || (isTrueFloat(aInType) && isTrueFloat(aType)))
{
    first = read(0);
}

void Breakpoints::setSpacing(void const* aSpacing)
{
    // Without a given spacing the vector needs at least two elements, because the second one is
    // read here.
    fHasVector = aSpacing == nullptr;
    // Both forms take the spacing's type from a difference of two breakpoints.
    fhpFsoSubtract(nullptr, &spacing, &spacingType, fHasVector ? read(1) : first, &fType, first);
    // With a given spacing the subtraction was first minus first and served only to find
    // `spacingType`.
    if (!fHasVector) spacing = readAs(aSpacing, fReadType, spacingType);

    offsetType = spacingType;
    evenPointType = fType;
    if (isFloating(fType)) return;
    // The last breakpoint lies farthest out, so its distance decides both word lengths. With
    // unsigned 8-bit types of one scale, a first point stored as 200, a spacing of 10 and `last`
    // 10, the span is 100 and still fits, while the last point is 300 and makes `evenPointType` 9
    // bits long.
    const Integer span = storedInteger(spacing, spacingType) * Int128(last);
    offsetType = widenedFor(span, spacingType);
    evenPointType = widenedFor(storedInteger(first, fType) + span, fType);
}

fxpScalarOversized Breakpoints::read(std::uint64_t aIndex) const
{
    return readAs(fData + aIndex * fStride, fReadType, fType);
}

double Breakpoints::real(std::uint64_t aIndex) const
{
    const fxpScalarOversized point = (*this)[aIndex];
    return fhpConvertFat2RwvDbl(&point, &type());
}

int Breakpoints::compare(fxpScalarOversized const& aInput, fxpScalarOversized const& aPoint,
                         fxpDataTypeProp const& aType) const
{
    return fxp_FAT_ValueCompareAnyDT(&aInput, &fInType, &aPoint, &aType, mpr::Unit::coarser);
}

int Breakpoints::compareWithMiddle(fxpScalarOversized const& aInput, fxpScalarOversized const& aLow,
                                   fxpScalarOversized const& aHigh, fxpDataTypeProp aType) const
{
    if (isFloating(aType)) {
        fxpScalarOversized middle = {};
        // `std::midpoint` doesn't overflow where the sum of two huge doubles would. In a scaled
        // double `FltPt` is the number before slope and bias, hence the conversion that follows.
        middle.FltPt = std::midpoint(aLow.FltPt, aHigh.FltPt);
        const double number = fhpConvertFat2RwvDbl(&middle, &aType);
        if (!std::isfinite(number)) return compare(aInput, middle, aType);
        // A breakpoint may be a decimal that was rounded to its type, for which a search makes an allowance. The middle
        // is none, and the allowance would hide on which side of it the input lies.
        return mpr::compareWithFloating(storedInteger(aInput, fInType), fInType, number, aType);
    }
    // The middle is the sum of the two stored integers, in half their unit.
    const Integer middle = storedInteger(aLow, aType) + storedInteger(aHigh, aType);
    // Between the stored integers 3 and 4 the sum is 7, which in half units is 3.5. The bias can
    // stay, since the mean of two values with the same bias contains it once. `aType` was passed
    // by value, so the caller's type doesn't change.
    --aType.fixedExponent;
    if (isFloating(fInType)) {
        const double number = fhpConvertFat2RwvDbl(&aInput, &fInType);
        // A NaN input counts as above the middle here, so this method doesn't report it with a 2
        // as `compare` does.
        if (!std::isfinite(number)) return number < 0.0 ? -1 : 1;
        // The middle is the first operand in this call, so the sign is turned round to describe
        // the input.
        return -mpr::compareWithFloating(middle, aType, number, fInType);
    }
    return mpr::compareScaled(storedInteger(aInput, fInType), fInType, middle, aType, mpr::Unit::coarser);
}

bool Breakpoints::isBelow(fxpScalarOversized const& aKey, std::uint64_t aIndex) const
{
    const fxpScalarOversized point = read(aIndex);
    return fxp_FAT_ValueCompareSameDT(&aKey, &point, &fType) < 0;
}

// With whole-number breakpoints an input of 2.75 gets the key 2, which is below 3 but not below 2,
// just like the input. Rounding to nearest would give 3 and lose the first answer.
fxpScalarOversized Breakpoints::makeKey(fxpScalarOversized const& aInput) const
{
    const bool isFixed = hasExactValues(fInType);
    const Integer stored = isFixed ? storedInteger(aInput, fInType) : Integer();
    const double number = isFixed ? 0.0 : fhpConvertFat2RwvDbl(&aInput, &fInType);
    fxpScalarOversized key = {};
    if (isFloating(fType)) {
        key.FltPt = isFixed ? mpr::floorScaledToDouble(stored, fInType, fType) : number;
        // A scaled double stores the number before slope and bias are applied, so both are taken
        // out again.
        if (isScaledDouble(fType)) key.FltPt = (key.FltPt - fType.bias) / totalSlope(fType);
    } else {
        const Int128 floor =
            isFixed ? mpr::floorScaled(stored, fInType, fType) : mpr::floorOfFloating(number, fInType, fType);
        storeBits(key, fType, Uint128(floor));
    }
    return key;
}

fxpScalarOversized Breakpoints::offset(std::uint64_t aIndex) const
{
    // Multiplying by the index, instead of adding the spacing repeatedly, keeps rounding errors
    // from piling up along the table.
    if (isFloating(fType)) return toFloating(double(aIndex) * fhpConvertFat2RwvDbl(&spacing, &spacingType), offsetType);
    return toFat(storedInteger(spacing, spacingType) * Int128(aIndex), offsetType);
}

fxpScalarOversized Breakpoints::evenPoint(std::uint64_t aIndex) const
{
    // In floating point the distance has already been rounded to `offsetType`, so a point is
    // always the first one plus exactly what `offset` returns.
    const fxpScalarOversized distance = offset(aIndex);
    if (isFloating(fType))
        return toFloating(fhpConvertFat2RwvDbl(&first, &fType) + fhpConvertFat2RwvDbl(&distance, &offsetType), fType);
    return toFat(storedInteger(first, fType) + storedInteger(distance, offsetType), evenPointType);
}

} // namespace lookup
