/*
 * Runs CORDIC rotation and vectoring on batches of 64-bit lanes, without branches in the
 * arithmetic. A `prepare` method must succeed first: it refuses calls that lanes can't hold and
 * turns the table, the ranges and the constants around pi into lanes. A pass then cuts the batch
 * into groups, folds each group's input into the range the steps can handle, lets `turn` do the
 * steps and unfolds the results. Range checks only collect bits in `flaws`; once a group is done,
 * its flawed lanes are marked in the batch and set to 0.
 */
#include "fx1/fxp_util/elementwise/cordicLanes.h"

#include "util/forEachCpu.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

// Neither kind of arithmetic branches, so that the compiler can vectorise the steps. A condition is a mask of all ones
// or all zeros. `check` sets bits in `aFlaws` for a value that sends its element down the element road.

struct IntegerArithmetic {
    using Value = Lane;
    using Mask = Lane;
    static Value ofLane(Lane aLane) { return aLane; }
    static Lane toLane(Value aValue) { return aValue; }

    // The sign bit of the difference, spread over the word: 3 - 5 = -2 gives -1, and 5 - 3 = 2
    // gives 0. This needs a difference that fits 64 bits.
    static Mask less(Value aFirst, Value aSecond) { return (aFirst - aSecond) >> 63; }
    static Value zeroUnless(Mask aMask, Value aValue) { return aValue & aMask; }
    // A flawed lane goes on computing, and may overflow 64 bits, so these functions compute in unsigned integers.
    static Value negatedIf(Mask aMask, Value aValue)
    {
        // With a mask of ones this is ~v + 1, the two's complement negation: 5 becomes -6 and then
        // -5. With a zero mask the value passes unchanged.
        return Value(std::uint64_t(aValue ^ aMask) - std::uint64_t(aMask));
    }
    static Value add(Value aFirst, Value aSecond) { return Value(std::uint64_t(aFirst) + std::uint64_t(aSecond)); }
    static Value subtract(Value aFirst, Value aSecond) { return Value(std::uint64_t(aFirst) - std::uint64_t(aSecond)); }
    // The shift rounds toward minus infinity, so -5 shifted by 1 gives -3. Steps can exceed 63,
    // where shifting a 64-bit word is undefined; at 63 just 0 or -1 is left, as after any longer
    // shift.
    static Value shifted(Value aValue, unsigned int aCount) { return aValue >> std::min(aCount, 63U); }
    static Value mapped(Value aValue, IntegerMap<Lane> const& aMap) { return aMap.apply(aValue); }
    static Value check(Value aValue, LaneRange const& aRange, Mask& aFlaws)
    {
        // The offset of the greatest value serves as a bit mask: an offset with bits outside it
        // belongs to a value beyond the range, and those bits become the flaw.
        aFlaws |= Mask(aRange.offsetOf(aValue) & ~aRange.offsetOf(aRange.greatest));
        return aValue;
    }
};

template <class Calc> struct FloatingArithmetic {
    using Value = Calc;
    using Mask = std::conditional_t<std::is_same_v<Calc, float>, std::int32_t, std::int64_t>;
    // A lane carries the bits of a double even for singles, so constants such as pi are rounded to
    // single here.
    static Value ofLane(Lane aLane) { return Value(std::bit_cast<double>(aLane)); }
    static Lane toLane(Value aValue) { return std::bit_cast<Lane>(double(aValue)); }

    static Mask less(Value aFirst, Value aSecond) { return aFirst < aSecond ? -1 : 0; }
    static Value zeroUnless(Mask aMask, Value aValue)
    {
        return std::bit_cast<Value>(std::bit_cast<Mask>(aValue) & aMask);
    }
    static Value negatedIf(Mask aMask, Value aValue)
    {
        return std::bit_cast<Value>(std::bit_cast<Mask>(aValue) ^ (aMask & std::numeric_limits<Mask>::min()));
    }
    static Value add(Value aFirst, Value aSecond) { return aFirst + aSecond; }
    static Value subtract(Value aFirst, Value aSecond) { return aFirst - aSecond; }
    /// The factor is the double 1 with a lowered exponent field.
    static Value shifted(Value aValue, unsigned int aCount)
    {
        // The exponent field starts at bit 52, so lowering it by 3 turns 1 into 0.125. Unlike the
        // integer shift, this loses no low bits unless the product becomes subnormal.
        return aValue * ofLane(toLane(1) - (Lane{aCount} << 52));
    }
    static Value mapped(Value aValue, IntegerMap<Lane> const&) { return aValue; }
    static Value check(Value aValue, LaneRange const&, Mask& aFlaws)
    {
        // The comparison is negated so that a NaN, which compares false, is flawed like an
        // infinity.
        aFlaws |= ~less(std::fabs(aValue), std::numeric_limits<Value>::infinity());
        return aValue;
    }
};

/// A group of elements that is small enough to stay in the processor's registers through all steps.
template <class Arithmetic, std::size_t kWidth> struct Group : Arithmetic {
    using Value = typename Arithmetic::Value;
    using Mask = typename Arithmetic::Mask;
    using Arithmetic::add, Arithmetic::check, Arithmetic::less, Arithmetic::mapped, Arithmetic::negatedIf,
        Arithmetic::ofLane, Arithmetic::shifted, Arithmetic::subtract, Arithmetic::toLane, Arithmetic::zeroUnless;

    explicit Group(CordicLaneSteps const& aSteps)
        : steps(aSteps), vectorRange(aSteps.vectorRange), angleRange(aSteps.angleRange)
    {
    }

    // `aX` brings the length and `aY` is only written, since the vector starts on the x axis. The
    // angle is folded into the range from -pi/2 to pi/2 and then steered to 0.
    void rotate(Lane* __restrict aX, Lane* __restrict aY, Lane const* __restrict aAngles,
                LaneRotation::Reduction const& aReduction)
    {
        const Value end = ofLane(aReduction.end), halfPi = ofLane(aReduction.halfPi),
                    minusHalfPi = ofLane(aReduction.minusHalfPi), pi = ofLane(aReduction.pi),
                    twoPi = ofLane(aReduction.twoPi);
        const IntegerMap<Lane> toTable = aReduction.toTable.map;
        const auto isBeyond = [=](Value aAngle) { return less(halfPi, aAngle) | less(aAngle, minusHalfPi); };
        Mask changesSign[kWidth];
        for (std::size_t lane = 0; lane < kWidth; ++lane) {
            flaws[lane] = ~less(std::abs(ofLane(aAngles[lane])), end);
            const Value whole = zeroUnless(~flaws[lane], ofLane(aAngles[lane]));
            const Mask isNegative = less(whole, 0), isTurned = isBeyond(whole);
            // Tests whether pi is enough. For 4.0, the remainder 0.858 is within pi/2, so pi is
            // taken away and the results change sign later. For 5.0, the remainder 1.858 is still
            // beyond, so 2 pi is taken away, which leaves -1.283 and keeps the signs.
            const Mask isTurnedFully = isTurned & isBeyond(whole - negatedIf(isNegative, pi));
            changesSign[lane] = isTurned & ~isTurnedFully;
            const Value amount = zeroUnless(changesSign[lane], pi) + zeroUnless(isTurnedFully, twoPi);
            // The angle is reduced in its own units and mapped to the table's afterwards, because
            // a table type that holds pi/2 may have no room for the full angle.
            angle[lane] = check(mapped(whole - negatedIf(isNegative, amount), toTable), angleRange, flaws[lane]);
            x[lane] = ofLane(aX[lane]);
            y[lane] = 0;
        }
        turn([&](std::size_t aLane) { return less(angle[aLane], 0); });
        for (std::size_t lane = 0; lane < kWidth; ++lane) {
            // A turn by pi negates both coordinates. The least value of a signed type has no
            // positive counterpart, hence another check.
            aX[lane] = toLane(check(negatedIf(changesSign[lane], x[lane]), vectorRange, flaws[lane]));
            aY[lane] = toLane(check(negatedIf(changesSign[lane], y[lane]), vectorRange, flaws[lane]));
        }
    }

    // Mirrors each point into the quadrant without negative coordinates, steers y to 0 while the
    // angle accumulates, then undoes the mirroring on the angle. `aX` is overwritten with the
    // result.
    void findAngles(Lane* __restrict aX, Lane const* __restrict aY, Lane aPi)
    {
        Mask isLeft[kWidth], isBelow[kWidth], isOffAxis[kWidth];
        for (std::size_t lane = 0; lane < kWidth; ++lane) {
            flaws[lane] = 0;
            isLeft[lane] = less(ofLane(aX[lane]), 0);
            isBelow[lane] = less(ofLane(aY[lane]), 0);
            x[lane] = check(negatedIf(isLeft[lane], ofLane(aX[lane])), vectorRange, flaws[lane]);
            y[lane] = check(negatedIf(isBelow[lane], ofLane(aY[lane])), vectorRange, flaws[lane]);
            // Noted before the steps change y. For a point on the x axis the steps would leave a
            // small remainder, so it gets exactly 0 or pi instead.
            isOffAxis[lane] = less(0, y[lane]);
            angle[lane] = 0;
        }
        turn([&](std::size_t aLane) { return ~less(y[aLane], 0); });
        for (std::size_t lane = 0; lane < kWidth; ++lane) {
            const Value offset = zeroUnless(isLeft[lane], ofLane(aPi));
            // For (-1, 1) the mirrored angle is pi/4; less pi it is -3/4 pi, and since just one
            // coordinate was negative, the sign flips to 3/4 pi. For (-1, -1) it stays -3/4 pi.
            const Value turned = check(subtract(angle[lane], offset), angleRange, flaws[lane]);
            const Value mirrored = check(negatedIf(isLeft[lane] ^ isBelow[lane], turned), angleRange, flaws[lane]);
            aX[lane] = (toLane(mirrored) & isOffAxis[lane]) | (toLane(offset) & ~Lane{isOffAxis[lane]});
        }
    }

    template <class IsClockwise> void turn(IsClockwise const& aIsClockwise)
    {
        for (unsigned int step = 0; step < steps.iterations; ++step)
            for (std::size_t lane = 0; lane < kWidth; ++lane) {
                const Mask isClockwise = aIsClockwise(lane);
                // Both shifted values are taken before x changes, since y needs the old x.
                // Counterclockwise from (1, 0), step 0 gives (1, 1) and step 1 gives (0.5, 1.5).
                const Value xShifted = shifted(x[lane], step), yShifted = shifted(y[lane], step);
                // Intermediate values are checked too, because one that leaves the range may be
                // back inside it after a later step.
                angle[lane] = check(subtract(angle[lane], negatedIf(isClockwise, ofLane(steps.table[step]))),
                                    angleRange, flaws[lane]);
                x[lane] = check(subtract(x[lane], negatedIf(isClockwise, yShifted)), vectorRange, flaws[lane]);
                y[lane] = check(add(y[lane], negatedIf(isClockwise, xShifted)), vectorRange, flaws[lane]);
            }
    }

    CordicLaneSteps const& steps;
    const LaneRange vectorRange, angleRange;
    Value x[kWidth], y[kWidth], angle[kWidth];
    Mask flaws[kWidth];
};

/// Calls `aCompute(group, first lane)` for all lanes of a batch, and marks the flawed ones.
template <class Compute> void forEachGroup(LaneBatch& aBatch, CordicLaneSteps const& aSteps, Compute const& aCompute)
{
    const auto computeIn = [&]<class Arithmetic>(Arithmetic) {
        std::size_t first = 0;
        const auto computeWhole = [&]<std::size_t kWidth>(std::integral_constant<std::size_t, kWidth>) {
            for (; first + kWidth <= aBatch.count; first += kWidth) {
                Group<Arithmetic, kWidth> group(aSteps);
                aCompute(group, first);
                Lane flaws = 0;
                for (const Lane flaw : group.flaws) flaws |= flaw;
                for (std::size_t lane = 0; flaws != 0 && lane < kWidth; ++lane) {
                    if (group.flaws[lane] == 0) continue;
                    aBatch.mark(first + lane, 1, aSteps.vectorRange);
                    aBatch.real[first + lane] = aBatch.imaginary[first + lane] = 0; // later passes rely on the range
                }
            }
        };
        // Both calls advance the same `first`, so single lanes take up where the wide groups end:
        // 70 lanes make two groups of 32 and six of 1.
        computeWhole(std::integral_constant<std::size_t, 32>());
        computeWhole(std::integral_constant<std::size_t, 1>());
    };
    switch (aSteps.vectorRange.format) {
    case LaneRange::Format::integers: return computeIn(IntegerArithmetic());
    case LaneRange::Format::doubles: return computeIn(FloatingArithmetic<double>());
    case LaneRange::Format::singles: return computeIn(FloatingArithmetic<float>());
    }
}

KTVARNEX_FOR_EACH_CPU void rotationPass(LaneBatch& aBatch, Lane const* aAngles,
                                        LaneRotation::Reduction const& aReduction, CordicLaneSteps const& aSteps)
{
    forEachGroup(aBatch, aSteps, [&](auto& aGroup, std::size_t aFirst) {
        aGroup.rotate(aBatch.real + aFirst, aBatch.imaginary + aFirst, aAngles + aFirst, aReduction);
    });
}

// Uses integer arithmetic without looking at the format, so it suits fixed-point calls only. `aX`
// and `aY` are overwritten even when the result is false.
KTVARNEX_FOR_EACH_CPU bool rotateOne(Lane& aX, Lane& aY, Lane aAngle, LaneRotation::Reduction const& aReduction,
                                     CordicLaneSteps const& aSteps)
{
    Group<IntegerArithmetic, 1> group(aSteps);
    group.rotate(&aX, &aY, &aAngle, aReduction);
    return group.flaws[0] == 0;
}

KTVARNEX_FOR_EACH_CPU void vectoringPass(LaneBatch& aBatch, Lane aPi, CordicLaneSteps const& aSteps)
{
    forEachGroup(aBatch, aSteps, [&](auto& aGroup, std::size_t aFirst) {
        aGroup.findAngles(aBatch.real + aFirst, aBatch.imaginary + aFirst, aPi);
    });
}

/// Whether values of both types are computed in the same arithmetic.
bool shareLanes(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    // Binary-point types may differ, since a shift converts between them. Floating-point types
    // must be the same, as `mapped` converts nothing for them.
    return fitsBinaryPointLanes(aFirst) ? fitsBinaryPointLanes(aSecond)
                                        : fitsFloatingLanes(aFirst) && sameType(aFirst, aSecond);
}

} // namespace

std::optional<LaneCast> cordicCast(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                                   fxpOperationChoices const& aChoices)
{
    if (!shareLanes(aOutType, aInType)) return {};
    if (isFixedPoint(aOutType)) return LaneCast::between(aOutType, aInType, aChoices);
    return LaneCast{{}, {aOutType, aChoices.overflow}};
}

std::optional<LaneProduct> cordicProduct(fxpDataTypeProp const& aType, fxpDataTypeProp const& aGainType,
                                         fxpOperationChoices const& aChoices)
{
    if (!shareLanes(aType, aGainType)) return {};
    if (isFixedPoint(aType)) return LaneProduct::of(aType, aType, aGainType, aChoices);
    return LaneProduct{{{}, {aType, aChoices.overflow}}};
}

bool CordicLaneSteps::prepare(CordicCall const& aCall, fxpDataTypeProp const& aVectorType)
{
    if (aCall.iterations > kMostIterations || !shareLanes(aVectorType, aCall.tableType)) return false;
    vectorRange = {aVectorType, aCall.choices.overflow};
    angleRange = {aCall.tableType, aCall.choices.overflow};
    iterations = aCall.iterations;
    loadLanes(table,
              {static_cast<char const*>(aCall.table), &aCall.tableType, fxpDataTypeProp_GetSize(&aCall.tableType)}, 0,
              iterations);
    return true;
}

bool LaneRotation::prepare(CordicCall const& aCall, fxpDataTypeProp const& aAngleType)
{
    if (!shareLanes(aAngleType, aCall.tableType) || !fSteps.prepare(aCall, aCall.outType)) return false;
    const auto setConstants = [&](auto const& aQuantize) {
        fReduction.halfPi = aQuantize(kCordicPi / 2);
        fReduction.minusHalfPi = aQuantize(-kCordicPi / 2);
        fReduction.pi = aQuantize(kCordicPi);
        fReduction.twoPi = aQuantize(2 * kCordicPi);
    };
    if (!isFixedPoint(aAngleType)) {
        setConstants(FloatingArithmetic<double>::toLane);
        fReduction.end = FloatingArithmetic<double>::toLane(6.283); // below 2 pi as a single too
        return true;
    }

    const AngleTypes types(aAngleType);
    const std::int64_t exponent = aAngleType.fixedExponent;
    // The comparison type is tested and not the angle's own, because pi may need a bit more. The
    // map scales by a power of two: from exponent -10 to -14 it multiplies by 16.
    if (!fitsLanes(types.comparison) ||
        !fReduction.toTable.setShift(magnitudeBits(types.withSign), exponent - aCall.tableType.fixedExponent,
                                     aCall.choices.rounding))
        return false;
    // Limits which constants can be used. With 2 bits and exponent 1, pi rounds to 2 units but the
    // greatest value is 1, so `end` becomes 0 and no angle passes the test in `rotate`.
    const Lane greatest = mpr::maxStored<Lane>(types.comparison);
    auto& [end, halfPi, minusHalfPi, pi, twoPi, toTable] = fReduction;
    if (!types.needsReduction) {
        // The least signed value has the magnitude `greatest` + 1, for 8 bits 128 against 127, so
        // 129 is beyond it. With these limits `rotate` never reduces an angle.
        end = halfPi = greatest + 2; // beyond the magnitude of every angle
        minusHalfPi = -halfPi;
        pi = twoPi = 0;
        return true;
    }
    // A comparison type has three integer bits at least, and so no more fraction bits than this.
    constexpr int kFractionBits = kLaneBits - 3;
    // At exponent -10 the constants pi/2, pi and 2 pi become 1608, 3217 and 6434 units, rounded to
    // nearest whatever rounding the call chose.
    setConstants([&](double aValue) {
        return mpr::shiftRounded(Lane(aValue * double(Lane{1} << kFractionBits)), exponent + kFractionBits,
                                 FXP_ROUND_NEAR);
    });
    // The range is checked in doubles, where a long angle just below 2 pi may become 2 pi.
    end = pi > greatest ? 0 : twoPi > greatest ? pi + halfPi : twoPi - (twoPi >> 50);
    return true;
}

bool LaneRotation::rotate(Lane& aX, Lane& aY, Lane aAngle) const
{
    return rotateOne(aX, aY, aAngle, fReduction, fSteps);
}

void LaneRotation::rotate(LaneBatch& aBatch, Lane const* aAngles) const
{
    rotationPass(aBatch, aAngles, fReduction, fSteps);
}

bool LaneVectoring::prepare(CordicCall const& aCall, fxpDataTypeProp const& aXType, fxpDataTypeProp const& aYType)
{
    const fxpDataTypeProp vectorType = fxpCordicVectorType(aYType);
    // Only x needs a cast: the vector type is derived from y's type and keeps its exponent.
    fCastX = cordicCast(vectorType, aXType, aCall.choices);
    fCastAngle = cordicCast(aCall.outType, aCall.tableType, aCall.choices);
    if (!fCastX || !fCastAngle || !shareLanes(vectorType, aYType) || !fSteps.prepare(aCall, vectorType)) return false;
    fxpScalarOversized pi;
    // The pass combines pi with accumulated angles, so it has to be in the table's type. If that
    // type ends below pi, its greatest value is used.
    fhpConvertRwvDbl2Fat(nullptr, &pi, &aCall.tableType, kCordicPi, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    fPi = laneOf(pi, aCall.tableType);
    return true;
}

void LaneVectoring::findAngles(LaneBatch& aBatch) const
{
    // Requires a `prepare` that returned true, or the casts are empty. The real lanes hold x until
    // the pass and angles in the table's type after it, so the two casts can't be exchanged.
    aBatch.cast(aBatch.real, *fCastX);
    vectoringPass(aBatch, fPi, fSteps);
    aBatch.cast(aBatch.real, *fCastAngle);
}
