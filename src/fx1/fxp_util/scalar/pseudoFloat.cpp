/*
 * Calculates with fixed-point values whose result type is chosen to fit each result, much as a
 * floating-point format moves its exponent. A double is turned into the shortest type that holds
 * it; sums and products then derive their type from the shrunk operands, up to 128 bits. Operands
 * without exact fixed-point values fall back to double arithmetic. Diagnostics go to `throwIfAny`
 * instead of being returned. The interpolation at the end uses these steps when a double can't
 * hold the stored integers, and divides only once, as its last step.
 */
#include <ktvarnex/fx1/fxp_util/scalar/pseudoFloat.h>

#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Rounding and saturation matter only where a result doesn't fit its chosen type, for example
// after the limit of 128 bits.
constexpr int kRounding = FXP_ROUND_CONVERGENT, kOverflow = FXP_OVERFLOW_SATURATE;

/// Returns a binary-point type, limited to 128 bits by dropping its least significant bits.
fxpDataTypeProp makeLimited(bool aIsSigned, int aWordLength, int aExponent)
{
    return limitedToMaxBits(makeFixedPoint(aIsSigned, aWordLength, aExponent));
}

/// A value whose type is reduced to the fewest bits that hold it.
struct Shrunk {
    Shrunk(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType) : value(aValue), type(aType)
    {
        // Works on the copies, so the caller's value and type stay unchanged. It may change both,
        // since dropping low zero bits also raises the exponent.
        fsoShrinkWordLength(&type, &value, true);
    }
    int lowest() const { return type.fixedExponent; }
    // The position of the highest stored bit, which is the sign bit in a signed type. With 8 bits
    // and exponent -4, the bits run from -4 to 3.
    int top() const { return type.fixedExponent + type.wordLength - 1; }

    fxpScalarOversized value;
    fxpDataTypeProp type;
};

/// The same real-world value in a type without slope adjustment and bias, rounded where it needs more than 128 bits.
Shrunk asBinaryPoint(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    if (isBinaryPoint(aType)) return {aValue, aType};
    // The bias is folded into the number itself: a stored 3 with slope 1 and bias 0.5 is 3.5,
    // which becomes 7 * 2^-1 in three bits.
    const mpr::ExactValue exact = exactValue(aValue, aType);
    const fxpDataTypeProp minimal = mpr::getMinimalType(exact);
    const fxpDataTypeProp type = makeLimited(isSigned(minimal), minimal.wordLength, minimal.fixedExponent);
    fxpScalarOversized value;
    storeBits(value, type,
              Uint128(mpr::cast(exact, type, FXP_ROUND_CONVERGENT, FXP_OVERFLOW_SATURATE).value.lowBits128()));
    return {value, type};
}

/// Prepares a factor. The product's type can absorb a slope adjustment but not a bias, so a bias is removed first.
Shrunk asFactor(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return aType.bias == 0.0 ? Shrunk(aValue, aType) : asBinaryPoint(aValue, aType);
}

/// Returns a type that holds the sum. It reaches from the lower of the two least significant bits to the higher of the
/// two top bits, plus up to two bits for a carry and a sign.
fxpDataTypeProp sumType(Shrunk const& aFirst, Shrunk const& aSecond)
{
    // Whether the bit ranges overlap. Unsigned numbers that don't overlap can't carry: 3 and 48
    // occupy bits 0 to 1 and 4 to 5, and their sum 51 still fits in six bits. The overlapping 7
    // and 28 need a sixth bit for 35.
    const bool meets = aFirst.lowest() <= aSecond.top() && aSecond.lowest() <= aFirst.top();
    const bool isFirstSigned = isSigned(aFirst.type), isSecondSigned = isSigned(aSecond.type);
    int top = std::max(aFirst.top(), aSecond.top()), extra = isFirstSigned || meets;
    if (isFirstSigned != isSecondSigned) {
        Shrunk const &with = isFirstSigned ? aFirst : aSecond, &without = isFirstSigned ? aSecond : aFirst;
        // With mixed signs, the result needs a sign bit above the top bit of the unsigned operand.
        // If the signed one reaches higher, its own top bit already is that sign, and only a carry
        // can add a bit. Otherwise one bit is needed for the sign, and a second one if the
        // magnitudes can carry. For example, a signed 3-bit value up to 3 plus an unsigned 12
        // gives at most 15, which fits in five signed bits; two 4-bit operands can reach 7 + 15 =
        // 22 and need six.
        if (with.top() > without.top())
            extra = meets;
        else
            extra = with.lowest() >= without.lowest() || without.lowest() < with.top() ? 2 : 1;
    }
    const int lowest = std::min(aFirst.lowest(), aSecond.lowest());
    // Beyond 128 bits the low end is lost. For 1 + 2^200 the range has 201 bits, so the type
    // starts at 2^73 and the 1 is rounded away.
    return makeLimited(isFirstSigned || isSecondSigned, top + 1 + extra - lowest, lowest);
}

} // namespace

namespace pseudoFloat {

// Finds the shortest type for a double and stores the double in it. The output type is a
// fixed-point one unless the value is infinite or NaN.
void castDoubleToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType, double aValue)
{
    constexpr int kZeroExponent = -1000;
    if (!std::isfinite(aValue)) {
        aOutType = kDoubleType;
    } else if (aValue == 0.0) {
        // Zero has no leading bit to derive an exponent from, so it gets a fixed one.
        // `addFsoToBestFso` returns before deriving a type from a zero, so this exponent doesn't
        // stretch the range of a sum.
        aOutType = makeFixedPoint(false, 1, kZeroExponent);
    } else {
        int exponent;
        // `frexp` returns a magnitude from 0.5 up to but not including 1, and exactly 0.5 only for
        // a power of two. For 8 one bit is enough, while 6 starts with a full mantissa; a negative
        // value gets one more bit for its sign.
        const bool isPowerOfTwo = std::fabs(std::frexp(aValue, &exponent)) == 0.5, isNegative = aValue < 0.0;
        aOutType = makeFixedPoint(isNegative, (isPowerOfTwo ? 1 : kDoubleFormat.mantissaBits) + isNegative);
        aOutType.fixedExponent = fxpBestPrecisionExponent(aValue, &aOutType);
    }
    throwIfAny(fhpConvertRwvDbl2Fat(aBlock, &aOut, &aOutType, aValue, kRounding, kOverflow));
    // Removes the bits that the mantissa didn't need, so that 6 ends up as 3 * 2^1 in two bits.
    // Longer operands would make later sums and products reach the 128-bit limit sooner.
    if (isFixedPoint(aOutType)) fsoShrinkWordLength(&aOutType, &aOut, true);
}

void addFsoToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                     fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                     fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType)
{
    const bool isFirstZero = fxp_FAT_IsZero(&aFirst, &aFirstType);
    // A sum with zero returns the other operand in its own type, with neither rounding nor
    // conversion. If both are zero, the second one is returned.
    if (isFirstZero || fxp_FAT_IsZero(&aSecond, &aSecondType)) {
        aOut = isFirstZero ? aSecond : aFirst;
        aOutType = isFirstZero ? aSecondType : aFirstType;
        return;
    }
    // A floating-point operand, or a slope or bias that isn't finite, has no exact value to align.
    // The sum is then rounded as a double first.
    if (!hasExactValues(aFirstType) || !hasExactValues(aSecondType))
        return castDoubleToBestFso(aBlock, aOut, aOutType,
                                   fhpConvertFat2RwvDbl(&aFirst, &aFirstType) +
                                       fhpConvertFat2RwvDbl(&aSecond, &aSecondType));
    const Shrunk first = asBinaryPoint(aFirst, aFirstType), second = asBinaryPoint(aSecond, aSecondType);
    aOutType = sumType(first, second);
    // The output doubles as the accumulator: the first operand is stored in the sum's type, and
    // the second is added to it there.
    throwIfAny(fhpFsoConvertFat2Fat(aBlock, &aOut, &aOutType, first.value, &first.type, kRounding, kOverflow));
    throwIfAny(fhpFsoAccumPos(aBlock, &aOut, &aOutType, second.value, &second.type, kRounding, kOverflow));
}

void addDoubleToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType, double aFirst,
                        double aSecond)
{
    fxpScalarOversized first, second;
    fxpDataTypeProp firstType, secondType;
    castDoubleToBestFso(aBlock, first, firstType, aFirst);
    castDoubleToBestFso(aBlock, second, secondType, aSecond);
    addFsoToBestFso(aBlock, aOut, aOutType, first, firstType, second, secondType);
}

void subtractDoubleToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                             double aFirst, double aSecond)
{
    // Negating a double only flips its sign, so this loses nothing compared with a separate
    // subtraction.
    addDoubleToBestFso(aBlock, aOut, aOutType, aFirst, -aSecond);
}

void mulFsoBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                   fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                   fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType)
{
    if (!hasExactValues(aFirstType) || !hasExactValues(aSecondType))
        return castDoubleToBestFso(aBlock, aOut, aOutType,
                                   fhpConvertFat2RwvDbl(&aFirst, &aFirstType) *
                                       fhpConvertFat2RwvDbl(&aSecond, &aSecondType));
    const Shrunk first = asFactor(aFirst, aFirstType), second = asFactor(aSecond, aSecondType);
    // A factor of one unsigned bit is 0 or a power of two, and adds nothing to the word length.
    const auto isBit = [](fxpDataTypeProp const& aType) { return !isSigned(aType) && aType.wordLength == 1; };
    // The word lengths of the factors add up: three bits times five gives at most 7 * 31 = 217,
    // which fits in eight.
    const int length = isBit(first.type)    ? second.type.wordLength
                       : isBit(second.type) ? first.type.wordLength
                                            : first.type.wordLength + second.type.wordLength;
    aOutType = makeLimited(isSigned(first.type) || isSigned(second.type), length, first.lowest() + second.lowest());
    aOutType.slopeAdjustmentFactor = first.type.slopeAdjustmentFactor * second.type.slopeAdjustmentFactor;
    // The product of two slope adjustments can leave their usual range, as 1.5 * 1.5 = 2.25 does,
    // so the factor and the exponent are adjusted together.
    splitSlope(aOutType.slopeAdjustmentFactor, aOutType.fixedExponent);
    throwIfAny(fhpFsoMultiply(aBlock, &aOut, &aOutType, first.value, &first.type, second.value, &second.type, kRounding,
                              kOverflow));
}

void mulDoubleFsoToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                           double aFirst, fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType)
{
    // Zero and non-finite factors are multiplied as doubles, so that an infinity or a NaN follows
    // the floating-point rules. `castDoubleToBestFso` then picks the type of the result.
    if (aFirst == 0.0 || !std::isfinite(aFirst) || !isFixedPointOrBoolean(aSecondType))
        return castDoubleToBestFso(aBlock, aOut, aOutType, aFirst * fhpConvertFat2RwvDbl(&aSecond, &aSecondType));
    fxpScalarOversized first;
    fxpDataTypeProp firstType;
    castDoubleToBestFso(aBlock, first, firstType, aFirst);
    mulFsoBestFso(aBlock, aOut, aOutType, first, firstType, aSecond, aSecondType);
}

// Unlike the other operations, this one takes the output type from the caller: a quotient such as
// 1/3 has no finite binary form from which a type could be derived.
void divFsoBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                   fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                   fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType)
{
    if (!isFixedPointOrBoolean(aFirstType) || !isFixedPointOrBoolean(aSecondType)) {
        const double quotient =
            fhpConvertFat2RwvDbl(&aFirst, &aFirstType) / fhpConvertFat2RwvDbl(&aSecond, &aSecondType);
        throwIfAny(fhpConvertRwvDbl2Fat(aBlock, &aOut, &aOutType, quotient, kRounding, kOverflow));
        return;
    }
    // Shrinking changes only how the operands are stored, not their real-world values, so the
    // quotient stays the same.
    const Shrunk first(aFirst, aFirstType), second(aSecond, aSecondType);
    throwIfAny(fhpFsoDivide(aBlock, &aOut, &aOutType, first.value, &first.type, second.value, &second.type, kRounding,
                            kOverflow));
}

} // namespace pseudoFloat

/// Returns whether the type has stored values that a double can't represent.
static bool exceedsDouble(fxpDataTypeProp const& aType)
{
    if (isFixedPoint(aType)) return magnitudeBits(aType) > kDoubleFormat.mantissaBits;
    // The word length less the exponent bits is the precision, because the sign bit makes up for
    // the implicit leading one: 16 - 5 = 11 for an ordinary half. More than 11 exponent bits would
    // exceed the range of a double.
    return aType.mode == FXP_MODE_HALF &&
           (aType.wordLength - int(aType.exponentBits) > kDoubleFormat.mantissaBits || aType.exponentBits > 11);
}

// Interpolates between two table values, or extrapolates if allowed, and stores the result in the
// type of the table. It works on the stored integers; the slope and bias apply to the result
// unchanged.
void FXP::simOnlyLagrange(fxpBlockProperties* aBlock, void* aOut, void const* aFirst, void const* aSecond,
                          fxpDataTypeProp const* aType, double aX, double aFirstX, double aSecondX, bool aExtrapolates)
{
    using namespace pseudoFloat;
    const fxpDataTypeProp type = withoutScaling(*aType); // slope and bias cancel in an interpolation
    // `memmove` allows the output to be the same memory as an input element.
    const auto copy = [&](void const* aElement) { std::memmove(aOut, aElement, fxpDataTypeProp_GetSize(aType)); };
    fxpScalarOversized first, second, out = {};
    fhpReformatThin2Fat(&first, &type, aFirst);
    fhpReformatThin2Fat(&second, &type, aSecond);

    // Both flags follow the direction of the axis, so the breakpoints may be given in falling
    // order.
    const bool isBefore = aFirstX < aSecondX ? aX <= aFirstX : aX >= aFirstX;
    const bool isBehind = aFirstX < aSecondX ? aX >= aSecondX : aX <= aSecondX;
    // Equal breakpoints must leave here, since the weight below divides by their distance. Equal
    // table values need no calculation, whatever the position.
    if (first.compareSameDT(&type, &second) == 0 || aFirstX == aSecondX || aX == aFirstX ||
        (!aExtrapolates && isBefore))
        return copy(aFirst);
    if (aX == aSecondX || (!aExtrapolates && isBehind)) return copy(aSecond);

    // For breakpoints 2 and 4 and position 2.5, the weights are 0.75 and 0.25, so the table values
    // 10 and 20 give 12.5 before rounding. Taking the second weight from the first makes them add
    // up to 1.
    const double firstWeight = (aSecondX - aX) / (aSecondX - aFirstX), secondWeight = 1.0 - firstWeight;
    // Rounding can make the weight exactly 1 or 0 although the position isn't on a breakpoint.
    // Copying then returns the table value with all its bits.
    if (firstWeight == 1.0) return copy(aFirst);
    if (firstWeight == 0.0) return copy(aSecond);
    // A weight that isn't finite stays with the doubles, which can carry it.
    if (std::isfinite(firstWeight) && exceedsDouble(type)) {
        struct {
            fxpScalarOversized value;
            fxpDataTypeProp type;
        } fromFirst, toSecond, span, left, right, sum;
        // The weights are not used here, as they were already rounded by a division. The sum is
        // taken over the undivided distances, 1.5 * 10 + 0.5 * 20 = 25, and the last step divides
        // it by the span 2 to give 12.5.
        subtractDoubleToBestFso(aBlock, fromFirst.value, fromFirst.type, aX, aFirstX);
        subtractDoubleToBestFso(aBlock, span.value, span.type, aSecondX, aFirstX);
        subtractDoubleToBestFso(aBlock, toSecond.value, toSecond.type, aSecondX, aX);
        mulFsoBestFso(aBlock, left.value, left.type, toSecond.value, toSecond.type, first, type);
        mulFsoBestFso(aBlock, right.value, right.type, fromFirst.value, fromFirst.type, second, type);
        addFsoToBestFso(aBlock, sum.value, sum.type, left.value, left.type, right.value, right.type);
        // The quotient is rounded straight into the stored type and saturates, which matters when
        // an extrapolation leaves the range.
        divFsoBestFso(aBlock, out, type, sum.value, sum.type, span.value, span.type);
    } else {
        const double value = firstWeight * fhpConvertFat2StoredIntegerDbl(&first, &type) +
                             secondWeight * fhpConvertFat2StoredIntegerDbl(&second, &type);
        throwIfAny(fhpConvertRwvDbl2Fat(aBlock, &out, &type, value, FXP_ROUND_NEAR_CV, FXP_OVERFLOW_SATURATE));
    }
    fhpReformatFat2Thin(aOut, &out, &type);
}
