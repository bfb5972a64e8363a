/*
 * Compares type records: which of two values of a type is more extreme, which type reaches higher,
 * and whether one type can represent the values of another. The range comparisons fetch types by
 * id, copy them, build each type's largest value and compare the two in stored or real-world form.
 * The superset test settles floating-point types first and leaves fixed-point pairs to a
 * same-slope comparison, with a shifted-bias fallback.
 */
#include <ktvarnex/dataTypeUtil/typeRelations.h>

#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/ExactValue.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/client/typeLookup.h>
#include <ktvarnex/dataTypeUtil/radixType.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

/// Whether the second value is greater (`aSide` is 1) or less (-1) than the first. Any number replaces a NaN.
static bool isMoreExtreme(fxpScalarOversized const& aSecond, fxpScalarOversized const& aFirst,
                          fxpDataTypeProp const& aType, int aSide)
{
    // A NaN is unordered, so it is handled before the comparison. If both values are NaN, the
    // first one stays.
    if (isFloating(aType) && std::isnan(aFirst.FltPt)) return !std::isnan(aSecond.FltPt);
    return fxp_FAT_ValueCompareSameDT(&aSecond, &aFirst, &aType) == aSide;
}

// Equal values compare as 0, which matches neither side, so a tie returns the first argument, here
// and in the minimum.
fxpScalarOversized fxp_FAT_ValueMaxSameDT(fxpScalarOversized aFirst, fxpScalarOversized aSecond,
                                          fxpDataTypeProp const* aType)
{
    return isMoreExtreme(aSecond, aFirst, *aType, 1) ? aSecond : aFirst;
}

fxpScalarOversized fxp_FAT_ValueMinSameDT(fxpScalarOversized aFirst, fxpScalarOversized aSecond,
                                          fxpDataTypeProp const* aType)
{
    return isMoreExtreme(aSecond, aFirst, *aType, -1) ? aSecond : aFirst;
}

static fxpScalarOversized largestValue(fxpDataTypeProp const& aType)
{
    fxpScalarOversized largest = {};
    if (!isFloating(aType)) {
        fxp_FATPT_SetMax(&largest, &aType);
        return largest;
    }
    largest.FltPt = isHalf(aType) ? kHalfFormat.largestFinite : fxpDataTypeRWVLimit(&aType, FIXPT_LIMIT_MAX);
    // The limit is a real-world value, but a scaled double stores the number before scaling. A
    // limit of 21 with bias 1 and slope 2 is stored as 10.
    if (isScaledDouble(aType)) largest.FltPt = (largest.FltPt - aType.bias) / totalSlope(aType);
    return largest;
}

int fxpGreaterPositiveRangeDtp(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond)
{
    if (sameType(*aFirst, *aSecond)) return 0;
    const fxpScalarOversized first = largestValue(*aFirst), second = largestValue(*aSecond);
    // Types with one scaling are compared by their stored integers, because a double would lose
    // low bits. Unsigned 60 bits with exponent 0 reach 2^60 - 1 and 59 bits with exponent 1 reach
    // 2^60 - 2, yet both become the same double.
    if (!isFloating(*aFirst) && !isFloating(*aSecond) && sameSlopeAndBias(*aFirst, *aSecond))
        return fxp_FAT_ValueCompareBinPt(&first, aFirst, &second, aSecond);
    const double left = fhpConvertFat2RwvDbl(&first, aFirst), right = fhpConvertFat2RwvDbl(&second, aSecond);
    return (left > right) - (left < right);
}

static int compareRanges(fxpBlockProperties* aBlock, int aFirstId, int aSecondId, void (*aPrepare)(fxpDataTypeProp*))
{
    fxpDataTypeProp const* const first = fxpGetDataTypeProperties(aBlock, aFirstId);
    fxpDataTypeProp const* const second = fxpGetDataTypeProperties(aBlock, aSecondId);
    // An id without a type gives 0, the same answer as for equal ranges.
    if (first == nullptr || second == nullptr) return 0;
    // The preparation step works on copies, so the types that belong to the block stay unchanged.
    fxpDataTypeProp left = *first, right = *second;
    aPrepare(&left);
    aPrepare(&right);
    return fxpGreaterPositiveRangeDtp(&left, &right);
}

int fxpGreaterPositiveRange(fxpBlockProperties* aBlock, int aFirstId, int aSecondId)
{
    return compareRanges(aBlock, aFirstId, aSecondId, [](fxpDataTypeProp*) {});
}

int fxpGreaterPositiveRangeIgnoreScaledDouble(fxpBlockProperties* aBlock, int aFirstId, int aSecondId)
{
    return compareRanges(aBlock, aFirstId, aSecondId, fxpChangeScaledDoubleToFixpt);
}

/// Whether a fixed-point type holds every value of one with another bias. It answers false unless one bias is 0.
static bool coversOtherBias(fxpDataTypeProp aFirst, fxpDataTypeProp aSecond)
{
    // Moving the first type's bias to the other side keeps the question the same. If both store 0
    // to 255 and the first has bias 10, the second becomes -10 to 245 and is tested against 0 to
    // 255, so the answer is false.
    if (aSecond.bias == 0.0) {
        if (isBoolean(aSecond)) aSecond = kUint8Type;
        aSecond.bias = -aFirst.bias;
        aFirst.bias = 0.0;
    } else if (aFirst.bias != 0.0) {
        return false;
    }
    FxpClientFullPrecision client;
    fxpDataTypeProp radix;
    fxpSelectRadixTypeConditions conditions = FXP_RADIX_AS_ASKED;
    tssvDiagnosticImpl* diagnostic = fxpSelectRadixDataType(&client, &radix, &aSecond, &conditions);
    // A failure can show up in the returned diagnostic or in the client's flag. Both are read
    // before the diagnostic is discarded.
    const bool hasFailed = diagnostic != nullptr || client.getHoldErrorFlag();
    tssvDiscardDiagnostic(diagnostic);
    return !hasFailed && conditions == FXP_RADIX_AS_ASKED && radix.wordLength < FXP_MAX_BITS &&
           fxpDataTypeCoversDataTypeSameSlope(&aFirst, &radix) == 1;
}

bool fxpDataTypeSupersetsDataType(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond)
{
    if (sameType(*aFirst, *aSecond)) return true;
    const bool isSecondFixed = isFixedPointOrBoolean(*aSecond);
    if (isDoubleOrScaledDouble(*aFirst))
        return isSecondFixed ? formatHolds(*aFirst, *aSecond) : aFirst->fixedExponent == aSecond->fixedExponent;
    // Apart from the identical type, a single accepts no floating-point type and a half accepts
    // nothing but a boolean. A false result is therefore no proof that a value would be lost.
    if (isSingleMode(*aFirst)) return isSecondFixed && formatHolds(*aFirst, *aSecond);
    if (isHalf(*aFirst)) return isBoolean(*aSecond);
    if (isFloating(*aSecond)) return false;
    const int covers = fxpDataTypeCoversDataTypeSameSlope(aFirst, aSecond);
    return covers >= 0 ? covers == 1 : coversOtherBias(*aFirst, *aSecond);
}

tssvDiagnosticImpl* fxpGetSmallestDTFromRwvDbl(double aValue, fxpDataTypeProp* aType)
{
    constexpr int kMantissaBits = kDoubleFormat.mantissaBits;
    const bool isNegative = aValue < 0.0;
    *aType = withoutScaling(*aType);
    aType->isSigned = isNegative;
    aType->wordLength = 1;
    if (aValue == 0.0) return nullptr;

    // Start with all the bits of a double, keep the top bit in place, and drop the trailing zeros.
    aType->wordLength = kMantissaBits + isNegative;
    aType->fixedExponent = fxpBestPrecisionExponent(aValue, aType);
    int excess = kMantissaBits - 1;
    if (!isFloating(*aType)) {
        const Int128 stored = mpr::castDouble(aValue, *aType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
        // For 6.0 the stored integer is binary 11 followed by zeros. Dropping those leaves 2 bits
        // with exponent 1, which is 3 * 2. The cap on the excess keeps at least one magnitude bit,
        // plus the sign bit for a negative value.
        excess = std::min(excess, std::countr_zero(std::uint64_t(stored)));
    }
    aType->wordLength -= excess;
    aType->fixedExponent += excess;
    return nullptr;
}

int fxpDataTypeNameCreate(fxpBlockProperties*, char* aBuffer, fxpDataTypeProp const* aType)
{
    const std::string name = fxpDataTypeToIdentifierString(aType);
    // The copy includes the terminating zero. No buffer size is passed, so the caller must provide
    // room for the whole name.
    std::memcpy(aBuffer, name.c_str(), name.size() + 1);
    return 0;
}
