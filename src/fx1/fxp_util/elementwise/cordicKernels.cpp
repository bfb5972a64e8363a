/*
 * Turns one point at a time through the table's angles, with shifts and sums in place of
 * multiplications. Rotation starts on the x axis and uses up a given angle; the search for an
 * angle drives y to zero and adds up the turns it took. Both share one turning step and differ in
 * how they choose its direction. Angles are summed in the table's type and coordinates in the
 * vector type, so values are cast on entry, and a found angle is cast again on the way out.
 */
#include "fx1/fxp_util/elementwise/cordicKernels.h"

#include "fx1/fxp_util/scalar/fatQueries.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/negation.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <climits>
#include <cmath>

/// A type that is too narrow for a constant holds its largest value instead.
static fxpScalarOversized constantIn(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType, double aValue)
{
    fxpScalarOversized value = {};
    throwIfAny(fhpConvertRwvDbl2Fat(aBlock, &value, &aType, aValue, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE));
    return value;
}

CordicKernel::CordicKernel(CordicCall const& aCall, fxpDataTypeProp const& aVectorType)
    : fCall(aCall), fVectorType(aVectorType)
{
    const int rounding = int(aCall.choices.rounding), overflow = int(aCall.choices.overflow);
    throwIfAny(fAngleSum.prepare(aCall.block, aCall.tableType, aCall.tableType, rounding, overflow));
    throwIfAny(fVectorSum.prepare(aCall.block, aVectorType, aVectorType, rounding, overflow));
}

CordicPoint CordicKernel::rotate(fxpScalarOversized const& aLength, fxpScalarOversized const& aAngle,
                                 fxpDataTypeProp const& aAngleType) const
{
    CordicPoint point = {aLength};
    fxpScalarOversized angle = aAngle;
    // An angle of 2 is reduced to 2 - pi = -1.1416. Turning by that gives about (0.416, -0.909)
    // for a final length of 1, and changing both signs gives (-0.416, 0.909), the cosine and sine
    // of 2.
    const bool changesSign = reduce(angle, AngleTypes(aAngleType));
    // A remaining angle of zero still turns, as the number of turns fixes how much the vector
    // grows, and the gain has to match that growth.
    for (unsigned int step = 0; step < fCall.iterations; ++step)
        turn(point, angle, step, fxp_FAT_IsNegative(&angle, &fCall.tableType));
    if (changesSign) {
        negate(point.y, fVectorType);
        negate(point.x, fVectorType);
    }
    return point;
}

fxpScalarOversized CordicKernel::angleOf(CordicPoint const& aPoint, fxpDataTypeProp const& aXType,
                                         fxpDataTypeProp const& aYType) const
{
    fxpDataTypeProp const& tableType = fCall.tableType;
    fxpScalarOversized angle = cast({}, fCall.outType, tableType);

    // The point is mirrored into the first quadrant, and its angle mirrored back.
    CordicPoint point;
    point.y = widened(aPoint.y, aYType, fVectorType);
    // Only an x of the same type as y can use `widened`, because the vector type is derived from
    // the type of y.
    point.x = sameType(aXType, aYType) ? widened(aPoint.x, aXType, fVectorType) : cast(aPoint.x, aXType, fVectorType);
    const fxpScalarOversized yZero = constantIn(fCall.block, fVectorType, 0.0);
    // On the x axis the angle is known exactly, while the turns would leave a small remainder. The
    // origin counts as not left and gets zero.
    const bool isOnAxis = fxp_FAT_ValueCompareSameDT(&point.y, &yZero, &fVectorType) == 0;
    const bool isBelow = fxp_FAT_IsNegative(&point.y, &fVectorType),
               isLeft = fxp_FAT_IsNegative(&point.x, &fVectorType);
    if (isBelow) negate(point.y, fVectorType);
    if (isLeft) negate(point.x, fVectorType);

    for (unsigned int step = 0; step < fCall.iterations; ++step)
        turn(point, angle, step, !fxp_FAT_IsNegative(&point.y, &fVectorType));

    const fxpScalarOversized pi = constantIn(nullptr, tableType, kCordicPi),
                             zero = constantIn(fCall.block, tableType, 0.0);
    if (isOnAxis) {
        angle = isLeft ? pi : zero;
    } else {
        // For a first-quadrant angle a, the left side needs pi - a above the axis and a - pi below
        // it. The point (-1, 1) has a = 0.7854, which becomes -2.3562 and is negated to 2.3562;
        // (-1, -1) keeps -2.3562. On the right only a point below is negated.
        if (isLeft) throwIfAny(fAngleSum.subtract(angle, pi));
        if (isLeft != isBelow) negate(angle, tableType);
    }
    return cast(angle, tableType, fCall.outType);
}

bool CordicKernel::reduce(fxpScalarOversized& aAngle, AngleTypes const& aTypes) const
{
    // The sign is needed before the reduction, which can turn a positive angle into a negative
    // one.
    aAngle = widened(aAngle, aTypes.input, aTypes.withSign);
    bool changesSign = false;
    if (aTypes.needsReduction) {
        fxpDataTypeProp const& type = aTypes.comparison;
        const fxpScalarOversized whole = widened(aAngle, aTypes.withSign, type);
        fxpScalarOversized reduced = whole;
        // On the side 1 the angle may lie above pi/2, on the side -1 below -pi/2.
        for (const int side : {1, -1}) {
            const fxpScalarOversized limit = constantIn(fCall.block, type, side * kCordicPi / 2);
            const auto isBeyond = [&] { return fxp_FAT_ValueCompareSameDT(&reduced, &limit, &type) == side; };
            const auto turnBack = [&](double aAmount) {
                // Each attempt starts from the whole angle, so taking back 2 pi is one rounded sum
                // and not two.
                reduced = whole;
                throwIfAny((side > 0 ? fhpFsoAccumNeg : fhpFsoAccumPos)(
                    fCall.block, &reduced, &type, constantIn(fCall.block, type, aAmount), &type,
                    int(fCall.choices.rounding), int(fCall.choices.overflow)));
            };
            if (!isBeyond()) continue;
            turnBack(kCordicPi);
            // Half a turn back is enough for 2, which becomes -1.1416 and needs the sign change.
            // It isn't for 5, which becomes 1.8584, still above pi/2; a full turn then gives
            // -1.2832 and the signs stay.
            changesSign = !isBeyond();
            if (!changesSign) turnBack(2 * kCordicPi);
            break;
        }
        aAngle = cast(reduced, type, aTypes.withSign);
    }
    aAngle = cast(aAngle, aTypes.withSign, fCall.tableType);
    return changesSign;
}

void CordicKernel::turn(CordicPoint& aPoint, fxpScalarOversized& aAngle, unsigned int aStep, bool aIsClockwise) const
{
    // Both shifted values are taken before either sum, since y must be turned with the old x.
    const fxpScalarOversized xShifted = shifted(aPoint.x, aStep), yShifted = shifted(aPoint.y, aStep);
    fxpScalarOversized entry;
    // The table is read as packed entries of its type, one a step, so it must hold at least as
    // many as there are iterations.
    const std::size_t offset = std::size_t{aStep} * fxpDataTypeProp_GetSize(&fCall.tableType);
    fhpReformatThin2Fat(&entry, &fCall.tableType, static_cast<char const*>(fCall.table) + offset);
    throwIfAny(fAngleSum.apply(aAngle, entry, !aIsClockwise));
    throwIfAny(fVectorSum.apply(aPoint.x, yShifted, !aIsClockwise));
    throwIfAny(fVectorSum.apply(aPoint.y, xShifted, aIsClockwise));
}

fxpScalarOversized CordicKernel::shifted(fxpScalarOversized aValue, unsigned int aCount) const
{
    const int count = int(std::min<unsigned int>(aCount, INT_MAX));
    if (isFloating(fVectorType))
        throwIfAny(fhpConvertRwvDbl2Fat(fCall.block, &aValue, &fVectorType,
                                        std::ldexp(fhpConvertFat2RwvDbl(&aValue, &fVectorType), -count),
                                        int(fCall.choices.rounding), int(fCall.choices.overflow)));
    else
        chunkShiftRightArith(&aValue, &fVectorType, count);
    // The integer shift rounds toward minus infinity: a stored 5 shifted by 1 gives 2, but -5
    // gives -3, and -1 stays -1 at any count.
    return aValue;
}

static fxpScalarOversized castRounded(CordicCall const& aCall, fxpScalarOversized const& aValue,
                                      fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo,
                                      fxpModeRounding aRounding)
{
    fxpScalarOversized result = {}; // a cast writes nothing while the block holds an error
    throwIfAny(
        fhpFsoConvertFat2Fat(aCall.block, &result, &aTo, aValue, &aFrom, int(aRounding), int(aCall.choices.overflow)));
    return result;
}

fxpScalarOversized CordicKernel::cast(fxpScalarOversized const& aValue, fxpDataTypeProp const& aFrom,
                                      fxpDataTypeProp const& aTo) const
{
    return castRounded(fCall, aValue, aFrom, aTo, fCall.choices.rounding);
}

/// The cast into a type that `addIntegerBits` made. Low bits that this type gave up are dropped with floor.
fxpScalarOversized CordicKernel::widened(fxpScalarOversized const& aValue, fxpDataTypeProp const& aFrom,
                                         fxpDataTypeProp const& aTo) const
{
    // If the exponent rises from -30 to -28, two low bits go, and a stored 7 becomes 1, where
    // rounding to nearest would give 2.
    return castRounded(fCall, aValue, aFrom, aTo,
                       aTo.fixedExponent > aFrom.fixedExponent ? FXP_ROUND_FLOOR : fCall.choices.rounding);
}

void CordicKernel::negate(fxpScalarOversized& aValue, fxpDataTypeProp const& aType) const
{
    // The most negative value of a signed type has no positive counterpart, such as -128 in 8
    // bits, so the overflow choice is passed along.
    throwIfAny(fhpFsoUnaryMinus(fCall.block, &aValue, &aType, int(fCall.choices.overflow), true));
}
