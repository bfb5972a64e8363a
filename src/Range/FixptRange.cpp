/*
 * Implements a closed interval of values whose two ends share one data type. Ranges can be
 * converted, rescaled and intersected in place, and queried about values, signs and zero.
 * Conversions round to the nearest value, except that a boolean target is worked out from whether
 * the range contains zero. Many queries answer with a tribool, so callers must allow for an
 * indeterminate result.
 */
#include <ktvarnex/Range/FixptRange.h>

#include "fx1/fxp_data/arithmeticContext.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktplatform/text.h>
#include <ktvarnex/type_basic/dataTypeText.h>

#include <ostream>

using boost::logic::tribool;
using FXP::DataType;
using FXP::DataValue;

FixptRange::FixptRange(DataValue const& aMin, DataValue const& aMax) : fMin(aMin), fMax(aMax)
{
    if (!aMin.getDataType().equals(aMax.getDataType()))
        fl_diag_terminate("Range must have the same type for minimum and maximum.", __FILE__, __LINE__, __func__);
}

FixptRange::FixptRange(double aMin, double aMax, DataType const& aType)
    : fMin(DataValue::fromDouble(aType, aMin, FXP::kNearest)), fMax(DataValue::fromDouble(aType, aMax, FXP::kNearest))
{
    // Converting the ends alone would turn -1 and 1 both into true and lose the zero between them.
    // The range is therefore built in double and converted as a whole.
    if (isBoolean(aType.getFxpDataTypeProp())) (*this = {aMin, aMax, DataType::doubleT()}).convert(aType);
}

FixptRange::FixptRange(long aMin, long aMax) : fMin(DataValue::fromInt64(aMin)), fMax(DataValue::fromInt64(aMax)) {}

FixptRange::FixptRange(unsigned long aMin, unsigned long aMax)
    : fMin(DataValue::fromUint64(aMin)), fMax(DataValue::fromUint64(aMax))
{
}

// The result keeps this range's type. Disjoint ranges leave the ends out of order: [0, 1] with [5,
// 6] becomes [5, 1].
void FixptRange::intersect(FixptRange const& aOther)
{
    if (aOther.fMax.isLessThan(fMax, nullptr)) fMax = aOther.fMax.convert(getType(), FXP::kNearest);
    if (aOther.fMin.isGreaterThan(fMin, nullptr)) fMin = aOther.fMin.convert(getType(), FXP::kNearest);
}

// FixptRangeMath::rescale comes here only if both types have the same word length.
void FixptRange::rescale(DataType const& aType)
{
    fMin = fMin.rescale(aType);
    fMax = fMax.rescale(aType);
}

void FixptRange::convert(DataType const& aType)
{
    // [0, 0] becomes [false, false], [2, 5] becomes [true, true] and [-1, 1] becomes [false,
    // true].
    if (isBoolean(aType.getFxpDataTypeProp())) {
        // Only zero becomes false, and it can lie between two ends that become true.
        const bool canBeFalse(checkZeroInRange()), canBeTrue(!canBeFalse || !isSingleValueRange());
        *this = {DataValue::fromDouble(aType, !canBeFalse, FXP::kNearest),
                 DataValue::fromDouble(aType, canBeTrue, FXP::kNearest)};
        return;
    }
    fMin = fMin.convert(aType, FXP::kNearest);
    fMax = fMax.convert(aType, FXP::kNearest);
}

// In Boost's three-valued logic, one false comparison settles the answer even if the other is
// indeterminate.
tribool FixptRange::isValueWithinRange(DataValue const& aValue) const
{
    return aValue.isGreaterThanOrEqual(fMin, nullptr) && aValue.isLessThanOrEqual(fMax, nullptr);
}

// Only the sign flag changes, not the word length. For 8-bit integers, an unsigned [0, 100] passes
// but [0, 200] does not, since the signed maximum is 127.
tribool FixptRange::isOkToChangeSignedness() const
{
    fxpDataTypeProp flipped = getType().getFxpDataTypeProp();
    flipped.isSigned = !isSigned(flipped);
    return fMin.fitsIn(flipped, nullptr) && fMax.fitsIn(flipped, nullptr);
}

tribool FixptRange::isSingleValueRange() const { return fMin.isEqual(fMax, nullptr); }

// Both ends are tested, so a range that intersect left as [5, 1] does not count as greater than 3.
tribool FixptRange::isAlwaysGreaterThan(DataValue const& aValue) const
{
    return fMin.isGreaterThan(aValue, nullptr) && fMax.isGreaterThan(aValue, nullptr);
}
tribool FixptRange::isAlwaysLessThan(DataValue const& aValue) const
{
    return fMin.isLessThan(aValue, nullptr) && fMax.isLessThan(aValue, nullptr);
}
tribool FixptRange::isAlwaysGreaterThanOrEqual(DataValue const& aValue) const
{
    return fMin.isGreaterThanOrEqual(aValue, nullptr) && fMax.isGreaterThanOrEqual(aValue, nullptr);
}
tribool FixptRange::isAlwaysLessThanOrEqual(DataValue const& aValue) const
{
    return fMin.isLessThanOrEqual(aValue, nullptr) && fMax.isLessThanOrEqual(aValue, nullptr);
}

tribool FixptRange::minMaxIsFinite() const { return fMin.isFinite() && fMax.isFinite(); }

// The ends can lie on both sides of zero in a type without a zero: slope 2 with bias 1 has only
// odd values.
tribool FixptRange::checkZeroInRange() const
{
    return fMin.compareToZero(nullptr) <= 0 && fMax.compareToZero(nullptr) >= 0 && getType().canRepresentZero();
}

// Stays empty if the comparison of the ends is indeterminate.
boost::optional<DataValue> FixptRange::getValueIfIsSingleValueRange() const
{
    if (isSingleValueRange()) return fMin;
    return {};
}

std::string FixptRange::toString() const
{
    // Each end needs up to 317 characters: a sign, 309 digits, the point and six decimals. Two
    // ends and the fixed text stay below 700.
    char ends[700]; // the largest double has 309 digits before the point
    utSNprintf(ends, sizeof ends, "FixptRange: [%f, %f] ", fMin.toDouble(), fMax.toDouble());
    return ends + getStringFromSignalType(getType().getFxpDataTypeProp());
}

std::ostream& operator<<(std::ostream& aStream, FixptRange const& aRange) { return aStream << aRange.toString(); }

// Overwrites the whole record, with 9999 for every number after the sign flag.
void VARNEX::createBadFxpDtpProp(fxpDataTypeProp* aType) { *aType = makeFixedPoint(false, 9999, 9999, 9999.0, 9999.0); }
