/*
 * Chooses, once per plan, a loop for the two types of a conversion and finds the interval of
 * numbers that it handles without a wrap or a saturation. The constructor hands the plan to one of
 * four planning methods, which fill `fMap` and set the function pointers. `convert` then tests
 * blocks and runs against `fMap` before `fConvert` sees them, because the loops themselves don't
 * check their input. A planning method that finds no loop leaves `fConvert` null, even if it has
 * already set other members.
 */
#include "fx1/fxp_util/PlainRuns.h"

#include "fx1/fxp_util/calcType.h"
#include "fx1/fxp_util/fatTests.h"
#include "fx1/fxp_util/fixedCast.h"
#include "mpr/arithmetic.h"
#include "type_basic/dataTypeFunctions.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

using Map = PlainRuns::Map;
using Tie = PlainRuns::Tie;

/// An element where it lies: of any alignment, and of whatever type its owner gave it.
template <class Value> struct [[gnu::packed, gnu::may_alias]] Element { Value value; };

// The interval. A minimum and a maximum would be slower than this without wide registers.

template <class In> bool isPlain(In aInput, Map const& aMap)
{
    return aInput >= In(aMap.least) && aInput <= In(aMap.greatest);
}

template <class In> bool areAllPlain(void const* aIn, std::size_t aCount, Map const& aMap)
{
    auto const* const in = static_cast<Element<In> const*>(aIn);
    const In least = In(aMap.least), greatest = In(aMap.greatest);
    // A true comparison gives 1, which the minus turns into all ones, so one element outside is
    // enough to leave a bit set. Without an early exit the loop has no branches and is easier to
    // vectorize.
    In outside = 0;
    for (std::size_t index = 0; index < aCount; ++index)
        outside |= In(-(in[index].value < least)) | In(-(in[index].value > greatest));
    return outside == 0;
}

template <class In> std::size_t countPlain(void const* aIn, std::size_t aCount, Map const& aMap)
{
    auto const* const in = static_cast<Element<In> const*>(aIn);
    std::size_t index = 0;
    while (index < aCount && isPlain(in[index].value, aMap)) ++index;
    return index;
}

// Integers. Lanes of 32 bits are several times as fast, so only they get a loop for each way of rounding.

template <class In, class Out, class Lane, Tie kTie, bool kIsScaled>
void convertIntegers(void const* aIn, void* aOut, std::size_t aCount, Map const& aMap)
{
    auto const* const __restrict in = static_cast<Element<In> const*>(aIn);
    auto* const __restrict out = static_cast<Element<Out>*>(aOut);
    const Lane factor = Lane(aMap.factor), bias = Lane(aMap.bias), add = Lane(aMap.add);
    const Lane addNegative = Lane(aMap.addNegative), addOdd = Lane(aMap.addOdd);
    const int drop = aMap.drop;
    for (std::size_t index = 0; index < aCount; ++index) {
        Lane value = Lane(in[index].value), sum = add;
        if constexpr (kIsScaled) value = value * factor + bias;
        if constexpr (kTie == Tie::sign || kTie == Tie::any) sum += (value >> (8 * sizeof(Lane) - 1)) & addNegative;
        // With `drop` 2, `add` 1 and `addOdd` 1, 6 stands for 1.5: its kept part 1 is odd, so (6 +
        // 1 + 1) >> 2 is 2. For 10, which is 2.5, the kept part 2 is even, and (10 + 1) >> 2 stays
        // 2.
        if constexpr (kTie == Tie::odd || kTie == Tie::any) sum += (value >> drop) & addOdd;
        out[index].value = Out((value + sum) >> drop);
    }
}

using Convert = void (*)(void const*, void*, std::size_t, Map const&);

// `aIsShort` has an effect only when both containers have at most 4 bytes. Wider lanes share
// `Tie::any` for sign and odd: the addend that a rounding doesn't need is 0 in the map, so the
// result is the same.
template <class In, class Out> Convert chooseIntegerLoop(bool aIsShort, Tie aTie, bool aIsScaled)
{
    const auto choose = [&]<class Lane, Tie kTie>() -> Convert {
        return aIsScaled ? convertIntegers<In, Out, Lane, kTie, true> : convertIntegers<In, Out, Lane, kTie, false>;
    };
    constexpr std::size_t kLongest = std::max(sizeof(In), sizeof(Out));
    using Lane = std::conditional_t<kLongest == 16, Int128, std::int64_t>;
    if constexpr (kLongest <= 4) {
        if (aIsShort) {
            if (aTie == Tie::sign) return choose.template operator()<std::int32_t, Tie::sign>();
            if (aTie == Tie::odd) return choose.template operator()<std::int32_t, Tie::odd>();
            return choose.template operator()<std::int32_t, Tie::none>();
        }
    }
    return aTie == Tie::none ? choose.template operator()<Lane, Tie::none>()
                             : choose.template operator()<Lane, Tie::any>();
}

// Floating numbers.

template <class Calc> Calc resultOf(Calc aInput, Calc aSlope, Calc aOffset, bool aDivides)
{
    return aDivides ? (aInput + aOffset) / aSlope : aInput * aSlope + aOffset;
}

// Tests the results instead of the inputs, with the arithmetic of the converting loop, so that
// both agree on numbers next to a border. A NaN fails both comparisons and counts as outside even
// when the borders are infinite.
template <class In, class Calc> bool areAllResultsPlain(void const* aIn, std::size_t aCount, Map const& aMap)
{
    auto const* const in = static_cast<Element<In> const*>(aIn);
    const Calc slope = Calc(aMap.slope), offset = Calc(aMap.offset);
    const Calc least = Calc(aMap.leastResult), greatest = Calc(aMap.greatestResult);
    int inside = 1;
    for (std::size_t index = 0; index < aCount; ++index) {
        const Calc result = resultOf(Calc(in[index].value), slope, offset, aMap.divides);
        inside &= int(result >= least) & int(result <= greatest);
    }
    return inside != 0;
}

template <class In, class Calc> std::size_t countPlainResults(void const* aIn, std::size_t aCount, Map const& aMap)
{
    auto const* const in = static_cast<Element<In> const*>(aIn);
    std::size_t index = 0;
    while (index < aCount && areAllResultsPlain<In, Calc>(in + index, 1, aMap)) ++index;
    return index;
}

template <class In, class Calc, class Out, bool kToEven>
void convertFromFloating(void const* aIn, void* aOut, std::size_t aCount, Map const& aMap)
{
    auto const* const __restrict in = static_cast<Element<In> const*>(aIn);
    auto* const __restrict out = static_cast<Element<Out>*>(aOut);
    const Calc slope = Calc(aMap.slope), offset = Calc(aMap.offset), up = Calc(aMap.up), down = Calc(aMap.down);
    for (std::size_t index = 0; index < aCount; ++index) {
        const Calc result = resultOf(Calc(in[index].value), slope, offset, aMap.divides);
        if constexpr (kToEven) {
            // At this size neighbouring doubles are 1 apart, so the addition itself rounds to an
            // integer, ties to even in the default rounding mode: 2.5 becomes 2 and 3.5 becomes 4.
            // This needs results below 2^51 in magnitude, which the limit on the word length
            // ensures.
            constexpr double kDropsFraction = 0x1.8p52;
            out[index].value = Out(std::int32_t((double(result) + kDropsFraction) - kDropsFraction));
        } else {
            // Truncates towards zero, so `rest` has the sign of the result and a magnitude below
            // 1. The result must fit into 32 bits.
            const std::int32_t whole = std::int32_t(result);
            const Calc rest = result - Calc(whole); // exact
            // With the borders for nearest, 2.5 leaves a rest of 0.5, which reaches `up` and gives
            // 3. For -2.5 the rest is -0.5, but `down` lies just below that, so the result stays
            // -2.
            out[index].value = Out(whole + (rest >= up) - (rest <= down));
        }
    }
}

template <class In, class Calc, class Out>
void convertToFloating(void const* aIn, void* aOut, std::size_t aCount, Map const& aMap)
{
    auto const* const __restrict in = static_cast<Element<In> const*>(aIn);
    auto* const __restrict out = static_cast<Element<Out>*>(aOut);
    const Calc slope = Calc(aMap.slope), offset = Calc(aMap.offset);
    for (std::size_t index = 0; index < aCount; ++index)
        out[index].value = Out(resultOf(Calc(in[index].value), slope, offset, aMap.divides));
}

template <class In> void convertToTruth(void const* aIn, void* aOut, std::size_t aCount, Map const& aMap)
{
    auto const* const __restrict in = static_cast<Element<In> const*>(aIn);
    auto* const __restrict out = static_cast<Element<std::uint8_t>*>(aOut);
    // `bias` holds the stored integer that means zero here, put there by `planTruth`; no factor or
    // shift is applied.
    const In zero = In(aMap.bias);
    for (std::size_t index = 0; index < aCount; ++index) out[index].value = in[index].value != zero;
}

/// Calls with a machine integer of a container's size. Outputs are written the same with and without a sign.
template <class Call> auto withOutput(std::size_t aSize, Call const& aCall)
{
    switch (aSize) {
    case 1: return aCall(std::int8_t{});
    case 2: return aCall(std::int16_t{});
    case 4: return aCall(std::int32_t{});
    case 8: return aCall(std::int64_t{});
    default: return aCall(Int128{});
    }
}
template <class Call> auto withInput(fxpDataTypeProp const& aType, Call const& aCall)
{
    return withOutput(fxpDataTypeProp_GetSize(&aType), [&]<class Signed>(Signed) {
        return isSigned(aType) ? aCall(Signed{}) : aCall(std::make_unsigned_t<Signed>{});
    });
}

/// The stored integers of a type; an unsigned one of 128 bits ends with the largest machine integer.
Int128 largestOf(fxpDataTypeProp const& aType)
{
    const Int128 max = mpr::maxStored<Int128>(aType);
    return max < 0 ? std::numeric_limits<Int128>::max() : max;
}

// Must stay the same formula as in `convertIntegers`, because `planIntegers` finds the interval by
// trying inputs here.
Int128 applyMap(Int128 aInput, Map const& aMap)
{
    const Int128 value = aInput * aMap.factor + aMap.bias;
    return (value + aMap.add + (value < 0 ? aMap.addNegative : 0) + (value >> aMap.drop & aMap.addOdd)) >> aMap.drop;
}

/// The first input from `aLow` on that passes a test, which all later ones pass too; `aEnd` if none does.
template <class Test> Int128 firstInput(Int128 aLow, Int128 aEnd, Test const& aTest)
{
    // Inputs below `aLow` are known to fail, and `aEnd` is known to pass or is the original end.
    // The test must not turn false again as inputs grow. An empty range returns `aLow`.
    while (aLow < aEnd) {
        const Int128 middle = aLow + (aEnd - aLow) / 2;
        if (aTest(middle))
            aEnd = middle;
        else
            aLow = middle + 1;
    }
    return aLow;
}

Int128 magnitude(Int128 aValue) { return aValue < 0 ? -aValue : aValue; }

/// What rounding adds when `aMap.drop` bits are dropped.
Tie addRounding(Map& aMap, fxpModeRounding aRounding)
{
    if (aMap.drop == 0) return Tie::none;
    const Int128 half = Int128{1} << (aMap.drop - 1), most = 2 * half - 1;
    switch (aRounding) {
    case FXP_ROUND_ZERO: aMap.addNegative = most; return Tie::sign;
    case FXP_ROUND_NEAR: aMap.add = half; return Tie::none;
    case FXP_ROUND_CEIL: aMap.add = most; return Tie::none;
    // Ties go away from zero: with `drop` 2, 6 gives (6 + 2) >> 2 = 2, and -6 gives (-6 + 2 - 1)
    // >> 2 = -2.
    case FXP_ROUND_NEAR_CV:
        aMap.add = half;
        aMap.addNegative = -1;
        return Tie::sign;
    case FXP_ROUND_CONVERGENT:
        aMap.add = half - 1;
        aMap.addOdd = 1;
        return Tie::odd;
    case FXP_ROUND_FLOOR:
    case FXP_ROUND_SIMPLEST: break;
    }
    return Tie::none;
}

/// The number of a format that lies next to a border, on the side that belongs to it.
struct Border {
    double distance;
    bool belongs;

    // `aInside` is an infinity on the side where the plain numbers lie. If narrowing to Calc moved
    // the border out, or the border itself is excluded, the next number inwards is taken. In
    // single precision 536870911.5 becomes 536870912, so an upper border steps back to 536870880.
    template <class Calc> Calc from(double aStart, Calc aInside) const
    {
        const double exact = aStart + distance;
        const Calc border = Calc(exact);
        const bool isOutside = aInside > 0 ? double(border) < exact : double(border) > exact;
        return isOutside || (!belongs && double(border) == exact) ? std::nextafter(border, aInside) : border;
    }
};

/// Which results round into a type, counted from its smallest and its largest integer, and which fractions move the
/// integer part up or down. A type of two bits or more begins with an even number and ends with an odd one.
struct FloatingRounding {
    Border least, greatest, up, down;
};
constexpr Border kUpNever = {2.0, true}, kDownNever = {-2.0, true};
// `planFloating` uses the rounding mode as index, so the rows must keep the order of its values.
// For integers from -128 to 127, nearest takes results from -128.5, which rounds up to -128, to
// just below 127.5, which would become 128.
constexpr FloatingRounding kFloatingRoundings[] = {
    {{-1.0, false}, {1.0, false}, kUpNever, kDownNever},      // zero
    {{-0.5, true}, {0.5, false}, {0.5, true}, {-0.5, false}}, // nearest
    {{-1.0, false}, {0.0, true}, {0.0, false}, kDownNever},   // ceiling
    {{0.0, true}, {1.0, false}, kUpNever, {0.0, false}},      // floor
    {{-1.0, false}, {1.0, false}, kUpNever, kDownNever},      // simplest: towards zero here
    {{-0.5, false}, {0.5, false}, {0.5, true}, {-0.5, true}}, // away from zero
    {{-0.5, true}, {0.5, false}, kUpNever, kDownNever},       // to even, by a loop of its own
};

} // namespace

PlainRuns::PlainRuns(CastPlan const& aPlan)
    : fInSize(fxpDataTypeProp_GetSize(&aPlan.inType())), fOutSize(fxpDataTypeProp_GetSize(&aPlan.outType()))
{
    switch (aPlan.road()) {
    case CastPlan::Road::copy: planCopy(); break;
    case CastPlan::Road::toBoolean: planTruth(aPlan); break;
    case CastPlan::Road::floating: planFloating(aPlan); break;
    case CastPlan::Road::fixedPoint: planIntegers(aPlan); break;
    }
}

// `fCountPlain` stays null, because `convert` returns before it would count. `drop` carries the
// element size in bytes, since a lambda that becomes a function pointer can't capture it.
void PlainRuns::planCopy()
{
    fAreAllPlain = [](void const*, std::size_t, Map const&) { return true; };
    fMap.drop = int(fInSize);
    fConvert = [](void const* aIn, void* aOut, std::size_t aCount, Map const& aMap) {
        std::memcpy(aOut, aIn, aCount * std::size_t(aMap.drop));
    };
}

void PlainRuns::useRange(fxpDataTypeProp const& aInType)
{
    withInput(aInType, [&]<class In>(In) {
        fAreAllPlain = areAllPlain<In>;
        fCountPlain = countPlain<In>;
    });
}

void PlainRuns::planTruth(CastPlan const& aPlan)
{
    fxpDataTypeProp const& in = aPlan.inType();
    const fxpScalarOversized zero = quantizeTruth(0, in);
    const bool hasOneZero = in.bias == 0.0 || in.wordLength <= 32;
    // Comparing with one stored integer is right only if that one is exactly zero and no other one
    // is.
    if (fInSize > 8 || !hasOneZero || !fxp_FAT_IsZero(&zero, &in)) return;

    fMap.least = mpr::minStored<Int128>(in);
    fMap.greatest = mpr::maxStored<Int128>(in);
    fMap.bias = loadStored(zero, in);
    useRange(in);
    withInput(in, [&]<class In>(In) { fConvert = convertToTruth<In>; });
}

void PlainRuns::planIntegers(CastPlan const& aPlan)
{
    fxpDataTypeProp const &in = aPlan.inType(), &out = aPlan.outType();
    const Int128 inMin = mpr::minStored<Int128>(in), inMax = largestOf(in);
    const auto last = aPlan.lastStep().plainForm();
    if (!last) return;
    std::int64_t factor = last->factor, bias = 0;
    if (aPlan.firstStep()) {
        // Two steps are one when the first one holds every input exactly.
        const auto first = aPlan.firstStep()->plainForm();
        fxpDataTypeProp const& between = aPlan.firstStep()->outType();
        if (!first || first->up < 0 || first->up > 60 || fInSize > 8) return;
        // A first step x * 4 + 3 and a last factor of 5 become x * 20 + 15. A negative `up` would
        // round between the steps, and a value outside `between` wouldn't arrive there unchanged,
        // so such steps aren't merged.
        const Int128 exact = Int128{first->factor} << first->up;
        if (inMin * exact + first->bias < mpr::minStored<Int128>(between) ||
            inMax * exact + first->bias > largestOf(between) || __builtin_mul_overflow(exact, factor, &factor) ||
            __builtin_mul_overflow(first->bias, last->factor, &bias))
            return;
    }
    const std::int64_t up = std::int64_t{1} << std::clamp(last->up, 0, 62);
    if (__builtin_mul_overflow(factor, up, &factor) || __builtin_mul_overflow(bias, up, &bias)) return;

    // All sums at both ends of the interval must fit into a lane.
    const bool isLong = std::max(fInSize, fOutSize) == 16;
    const Int128 limit = Int128{1} << (isLong ? 126 : 63);
    fMap.drop = std::max(-last->up, 0);
    if (last->up > 62 || fMap.drop > (isLong ? 120 : 62) || (last->bias != 0 && fMap.drop > 62)) return;
    fMap.factor = factor;
    fMap.bias = bias;
    const Tie tie = addRounding(fMap, last->rounding);
    // The last step's bias counts in output units, so it is shifted up by `drop` to come out of
    // the final shift unchanged. This must follow `addRounding`, which assigns `add` and would
    // overwrite it.
    fMap.add += Int128{last->bias} << fMap.drop;
    // An upper bound for all that a sum holds besides x * factor. The term 1 << drop covers
    // `addNegative` and `addOdd`.
    const Int128 slack = magnitude(fMap.bias) + magnitude(fMap.add) + (Int128{1} << fMap.drop);
    if (slack >= limit) return;
    // Beyond `reach` a sum might not fit into a lane, so the interval is cut there. The factor
    // must be positive: it divides here, and the searches below need results that don't fall as
    // inputs grow. `end` is exclusive.
    const Int128 reach = (limit - slack) / factor, low = std::max(inMin, -reach), end = std::min(inMax, reach) + 1;

    const Int128 outMin = mpr::minStored<Int128>(out), outMax = largestOf(out);
    // With a factor of 1, `drop` 2, rounding to nearest and outputs from 0 to 255, (x + 2) >> 2
    // reaches 0 at x = -2 and passes 255 at x = 1022. A signed 16-bit input is then plain from -2
    // to 1021.
    fMap.least = firstInput(low, end, [&](Int128 aInput) { return applyMap(aInput, fMap) >= outMin; });
    fMap.greatest = firstInput(fMap.least, end, [&](Int128 aInput) { return applyMap(aInput, fMap) > outMax; }) - 1;
    if (fMap.greatest < fMap.least) return;

    const Int128 largest = std::max(magnitude(fMap.least), magnitude(fMap.greatest)) * factor + slack;
    // Measured over the interval, not over the input type, so a 32-bit input can still get short
    // lanes if its plain values are small.
    const bool isShort = largest < Int128{1} << 31;
    useRange(in);
    withInput(in, [&]<class In>(In) {
        withOutput(fOutSize, [&]<class Out>(Out) {
            fConvert = chooseIntegerLoop<In, Out>(isShort, tie, factor != 1 || bias != 0);
        });
    });
}

void PlainRuns::planFloating(CastPlan const& aPlan)
{
    fxpDataTypeProp const &in = aPlan.inType(), &out = aPlan.outType();
    CastMixFloatFixptRealization const& cast = aPlan.floating();
    const auto isPlainFloat = [](fxpDataTypeProp const& aType) { return isDoubleMode(aType) || isSingleMode(aType); };
    const auto plan = [&]<class Calc>(Calc) {
        const Calc slope = Calc(cast.ApproachNetSlope());
        // Tests the narrowed slope: 1e-50 is 0 in single precision and couldn't serve as a factor
        // or divisor.
        if (slope == Calc(0) || !std::isfinite(slope)) return;
        fMap.slope = cast.ApproachNetSlope();
        fMap.offset = cast.ApproachNetBias();
        fMap.divides = cast.UseDivApproach();
        if (!isPlainFloat(in)) {
            if (!holdsStoredInteger(in) || !isPlainFloat(out) || fInSize > 8) return;
            fMap.least = mpr::minStored<Int128>(in);
            fMap.greatest = mpr::maxStored<Int128>(in);
            useRange(in);
            withInput(in, [&]<class In>(In) {
                fConvert = isDoubleMode(out) ? convertToFloating<In, Calc, double> : convertToFloating<In, Calc, float>;
            });
            return;
        }
        const auto planIn = [&]<class In>(In) {
            fAreAllPlain = areAllResultsPlain<In, Calc>;
            fCountPlain = countPlainResults<In, Calc>;
            if (isPlainFloat(out)) {
                // Infinite borders let every result through but NaN, which goes to the element
                // road.
                fMap.greatestResult = std::numeric_limits<Calc>::infinity();
                fMap.leastResult = -fMap.greatestResult;
                fConvert = isDoubleMode(out) ? convertToFloating<In, Calc, double> : convertToFloating<In, Calc, float>;
                return;
            }
            constexpr int kMostBits = 30;
            // `convertFromFloating` works with 32-bit integers, so the word must leave room for
            // results just past its ends. The minimum of 2 bits keeps the even and odd ends that
            // the table counts on.
            if (!isFixedPoint(out) || out.wordLength < 2 || out.wordLength > kMostBits) return;
            constexpr Calc kUp = std::numeric_limits<Calc>::infinity();
            const fxpModeRounding rounding = castRounding(aPlan.rounding());
            FloatingRounding const& borders = kFloatingRoundings[rounding];
            fMap.leastResult = borders.least.from(double(mpr::minStored<std::int64_t>(out)), kUp);
            fMap.greatestResult = borders.greatest.from(double(mpr::maxStored<std::int64_t>(out)), -kUp);
            fMap.up = borders.up.from(0.0, kUp);
            fMap.down = borders.down.from(0.0, -kUp);
            withOutput(fOutSize, [&]<class Out>(Out) {
                if constexpr (sizeof(Out) <= 4)
                    fConvert = rounding == FXP_ROUND_CONVERGENT ? convertFromFloating<In, Calc, Out, true>
                                                                : convertFromFloating<In, Calc, Out, false>;
            });
        };
        isDoubleMode(in) ? planIn(double{}) : planIn(float{});
    };
    // Without double or single arithmetic in the cast, no loop is set.
    if (cast.CalcUseDouble())
        plan(double{});
    else if (cast.CalcUseSingle())
        plan(float{});
}
