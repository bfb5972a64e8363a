#include "fx1/fxp_util/loops/PlainRuns.h"

#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

/// An element where it lies: of any alignment, and of whatever type its owner gave it.
template <class Value> struct [[gnu::packed, gnu::may_alias]] Element { Value value; };

/// Counts elements up to the first one for which a function finds bits.
template <class In, class Function> auto counter(Function const& aFunction)
{
    return [aFunction](void const* aIn, std::size_t aCount) {
        constexpr std::size_t kTogether = 64; // without a branch for each
        auto const* const in = static_cast<Element<In> const*>(aIn);
        const Function function = aFunction;
        std::size_t index = 0;
        for (; index + kTogether <= aCount; index += kTogether) {
            decltype(function(In())) found = 0;
            for (std::size_t next = 0; next < kTogether; ++next) found |= function(in[index + next].value);
            if (found != 0) break;
        }
        while (index < aCount && function(in[index].value) == 0) ++index;
        return index;
    };
}

/// Fills each output with what a function makes of its input.
template <class In, class Out, class Function> auto converter(Function const& aFunction)
{
    return [aFunction](void const* aIn, void* aOut, std::size_t aCount) {
        auto const* const __restrict in = static_cast<Element<In> const*>(aIn);
        auto* const __restrict out = static_cast<Element<Out>*>(aOut);
        const Function function = aFunction; // which no output can change
        for (std::size_t index = 0; index < aCount; ++index) out[index].value = Out(function(in[index].value));
    };
}

template <class In> auto rangeCounter(Int128 aLeast, Int128 aGreatest)
{
    return counter<In>([least = In(aLeast), greatest = In(aGreatest)](In aInput) {
        return In(In(-(aInput < least)) | In(-(aInput > greatest)));
    });
}

/// Calls with a machine integer of a container's size. Outputs are written the same with and without a sign.
template <class Call> void withOutput(std::size_t aSize, Call const& aCall)
{
    switch (aSize) {
    case 1: return aCall(std::int8_t{});
    case 2: return aCall(std::int16_t{});
    case 4: return aCall(std::int32_t{});
    case 8: return aCall(std::int64_t{});
    default: return aCall(Int128{});
    }
}
template <class Call> void withInput(fxpDataTypeProp const& aType, Call const& aCall)
{
    withOutput(fxpDataTypeProp_GetSize(&aType), [&]<class Signed>(Signed) {
        isSigned(aType) ? aCall(Signed{}) : aCall(std::make_unsigned_t<Signed>{});
    });
}

/// One integer from another: (p + add + (p < 0 ? addNegative : 0) + (lowest kept bit of p & addOdd)) >> drop with
/// p = x * factor + bias.
struct IntegerMap {
    Int128 factor = 1, bias = 0, add = 0, addNegative = 0, addOdd = 0;
    int drop = 0;

    void addRounding(fxpModeRounding aRounding)
    {
        if (drop == 0) return;
        const Int128 half = Int128{1} << (drop - 1), most = 2 * half - 1;
        switch (aRounding) {
        case FXP_ROUND_ZERO: addNegative = most; break;
        case FXP_ROUND_NEAR: add = half; break;
        case FXP_ROUND_CEIL: add = most; break;
        case FXP_ROUND_NEAR_CV: add = half, addNegative = -1; break;
        case FXP_ROUND_CONVERGENT: add = half - 1, addOdd = 1; break;
        default: break;
        }
    }

    /// Computes in the type of its argument. A loop leaves out what changes nothing.
    template <bool kIsScaled, bool kHasNegative, bool kHasOdd, class Lane> Lane apply(Lane aInput) const
    {
        Lane value = aInput, sum = Lane(add);
        if constexpr (kIsScaled) value = value * Lane(factor) + Lane(bias);
        if constexpr (kHasNegative) sum += (value >> (8 * sizeof(Lane) - 1)) & Lane(addNegative);
        if constexpr (kHasOdd) sum += (value >> drop) & Lane(addOdd);
        return (value + sum) >> drop;
    }
};

template <class In, class Out, class Lane, class Convert>
void chooseConverter(Convert& aConvert, IntegerMap const& aMap)
{
    const auto with = [&]<bool... kParts>(std::bool_constant<kParts>...)
    {
        aConvert = converter<In, Out>([aMap](In aInput) { return aMap.apply<kParts...>(Lane(aInput)); });
    };
    constexpr std::true_type yes;
    constexpr std::false_type no;
    const bool isScaled = aMap.factor != 1 || aMap.bias != 0;
    if (aMap.addOdd != 0) return isScaled ? with(yes, yes, yes) : with(no, yes, yes);
    if (aMap.addNegative != 0) return isScaled ? with(yes, yes, no) : with(no, yes, no);
    return isScaled ? with(yes, no, no) : with(no, no, no);
}

/// Rounds to an integer of up to 31 bits. The integer part grows or falls when the fraction lies beyond a border.
template <class Calc> auto roundBeyond(Calc aUp, Calc aDown)
{
    return [=](Calc aResult) {
        const std::int32_t whole = std::int32_t(aResult);
        const Calc rest = aResult - Calc(whole); // exact
        return whole + (rest > aUp) - (rest < aDown);
    };
}

/// The first integer from `aLow` on that passes a test, which all later ones pass too; `aEnd` if none does.
template <class Test> Int128 firstOf(Int128 aLow, Int128 aEnd, Test const& aTest)
{
    while (aLow < aEnd) {
        const Int128 middle = aLow + (aEnd - aLow) / 2;
        if (aTest(middle))
            aEnd = middle;
        else
            aLow = middle + 1;
    }
    return aLow;
}

} // namespace

PlainRuns::PlainRuns(CastPlan const& aPlan)
    : fInSize(fxpDataTypeProp_GetSize(&aPlan.fInType)), fOutSize(fxpDataTypeProp_GetSize(&aPlan.fOutType))
{
    switch (aPlan.fRoad) {
    case CastPlan::Road::copy:
        fConvert = [size = fInSize](void const* aIn, void* aOut, std::size_t aCount) {
            std::memcpy(aOut, aIn, aCount * size);
        };
        break;
    case CastPlan::Road::toBoolean: planTruth(aPlan); break;
    case CastPlan::Road::floating:
        if (aPlan.fFloating->CalcUseDouble()) planFloating<double>(aPlan);
        if (aPlan.fFloating->CalcUseSingle()) planFloating<float>(aPlan);
        break;
    case CastPlan::Road::fixedPoint: planIntegers(aPlan); break;
    }
}

void PlainRuns::planTruth(CastPlan const& aPlan)
{
    fxpDataTypeProp const& in = aPlan.fInType;
    const fxpScalarOversized zero = quantizeTruth(0, in);
    const bool hasOneZero = in.bias == 0.0 || in.wordLength <= 32;
    if (fInSize > 8 || !hasOneZero || !fxp_FAT_IsZero(&zero, &in)) return;

    withInput(in, [&]<class In>(In) {
        fCountPlain = rangeCounter<In>(mpr::minStored<Int128>(in), mpr::maxStored<Int128>(in));
        fConvert =
            converter<In, std::uint8_t>([stored = In(loadStored(zero, in))](In aInput) { return aInput != stored; });
    });
}

void PlainRuns::planIntegers(CastPlan const& aPlan)
{
    fxpDataTypeProp const &in = aPlan.fInType, &out = aPlan.fOutType;
    constexpr int kFar = 126;
    const auto last = aPlan.fLast->plainForm();
    if (!last || std::abs(last->up) > kFar) return;
    Integer factor = last->factor, bias = 0;
    if (aPlan.fFirst) {
        // Two steps are one when the first one holds every input exactly.
        const auto first = aPlan.fFirst->plainForm();
        if (!first || first->up < 0 || first->up > kFar) return;
        const Integer exact = first->factor << first->up;
        for (Integer const& limit : {mpr::minStored<Integer>(in), mpr::maxStored<Integer>(in)}) {
            const Integer between = limit * exact + first->bias;
            if (mpr::fit(between, aPlan.fFirst->outType(), FXP_OVERFLOW_WRAP).event != mpr::Event::none) return;
        }
        bias = first->bias * factor;
        factor = factor * exact;
    }
    IntegerMap map;
    map.drop = int(std::max<std::int64_t>(-last->up, 0));
    map.addRounding(last->rounding);
    const std::int64_t up = std::max<std::int64_t>(last->up, 0);
    factor = factor << up;
    bias = bias << up;
    const Integer add = map.add + (last->bias << map.drop);

    // All sums must fit into a lane.
    const Integer limit = Integer(1) << (std::max(fInSize, fOutSize) == 16 ? kFar : 63);
    const Integer slack = std::max(bias, -bias) + std::max(add, -add) + (Integer(1) << map.drop);
    const Integer reach = (limit - slack) / factor;
    if (reach <= 0) return;
    map.factor = factor.asShort();
    map.bias = bias.asShort();
    map.add = add.asShort();

    const Integer outMin = mpr::minStored<Integer>(out), outMax = mpr::maxStored<Integer>(out);
    const auto convert = [&](Int128 aInput) { return map.apply<true, true, true>(aInput); };
    const Int128 low = std::max(mpr::minStored<Integer>(in), -reach).asShort();
    const Int128 end = std::min(mpr::maxStored<Integer>(in), reach).asShort() + 1;
    const Int128 least = firstOf(low, end, [&](Int128 aInput) { return convert(aInput) >= outMin; });
    const Int128 greatest = firstOf(least, end, [&](Int128 aInput) { return convert(aInput) > outMax; }) - 1;
    if (greatest < least) return;

    const bool isShort = std::max(-least, greatest) * factor + slack < Integer(1) << 31;
    withInput(in, [&]<class In>(In) {
        fCountPlain = rangeCounter<In>(least, greatest);
        withOutput(fOutSize, [&]<class Out>(Out) {
            // Lanes of 32 bits are several times as fast as others.
            constexpr std::size_t kLongest = std::max(sizeof(In), sizeof(Out));
            using Lane = std::conditional_t<kLongest == 16, Int128, std::int64_t>;
            using ShortLane = std::conditional_t<kLongest <= 4, std::int32_t, Lane>;
            isShort ? chooseConverter<In, Out, ShortLane>(fConvert, map)
                    : chooseConverter<In, Out, Lane>(fConvert, map);
        });
    });
}

template <class Calc> void PlainRuns::planFloating(CastPlan const& aPlan)
{
    fxpDataTypeProp const &in = aPlan.fInType, &out = aPlan.fOutType;
    CastMixFloatFixptRealization const& cast = *aPlan.fFloating;
    const Calc slope = Calc(cast.ApproachNetSlope()), bias = Calc(cast.ApproachNetBias());
    if (!(slope > 0) || std::isinf(slope)) return;
    // A zero keeps its sign when -0 is added.
    const auto scale = [slope, offset = bias == 0 ? -Calc(0) : bias, divides = cast.UseDivApproach()](auto aInput) {
        return divides ? (Calc(aInput) + offset) / slope : Calc(aInput) * slope + offset;
    };

    if (isDoubleMode(out) || isSingleMode(out)) {
        const auto convert = [&]<class In>(In) {
            if (isDoubleMode(out))
                fConvert = converter<In, double>(scale);
            else
                fConvert = converter<In, float>(scale);
        };
        if (isDoubleMode(in)) convert(double{});
        if (isSingleMode(in)) convert(float{});
        if (!holdsStoredInteger(in) || fInSize > 8) return;
        return withInput(in, [&]<class In>(In aKind) {
            fCountPlain = rangeCounter<In>(mpr::minStored<Int128>(in), mpr::maxStored<Int128>(in));
            convert(aKind);
        });
    }

    constexpr int kMostBits = 30;
    if (!isFixedPoint(out) || out.wordLength > kMostBits) return;
    // Whatever the rounding, results from the smallest to the largest integer stay there.
    const double smallest = mpr::minStored<std::int32_t>(out), largest = mpr::maxStored<std::int32_t>(out);
    const Calc least = Calc(smallest);
    const Calc greatest = Calc(largest) > largest ? std::nextafter(Calc(largest), least) : Calc(largest);
    const auto quantize = [&]<class In>(In) {
        fCountPlain = counter<In>([=](In aInput) {
            const Calc result = scale(aInput);
            return -std::int64_t(!(result >= least)) | -std::int64_t(!(result <= greatest));
        });
        const auto use = [&](auto const& aRound) {
            withOutput(fOutSize, [&]<class Out>(Out) {
                if constexpr (sizeof(Out) <= 4)
                    fConvert = converter<In, Out>([=](In aInput) { return aRound(scale(aInput)); });
            });
        };
        const Calc half = Calc(0.5), almostHalf = std::nextafter(half, Calc(0)), never = 2;
        switch (castRounding(aPlan.fRounding)) {
        case FXP_ROUND_ZERO:
        case FXP_ROUND_SIMPLEST: return use([](Calc aResult) { return std::int32_t(aResult); });
        case FXP_ROUND_NEAR: return use(roundBeyond(almostHalf, -half));
        case FXP_ROUND_CEIL: return use(roundBeyond(Calc(0), -never));
        case FXP_ROUND_FLOOR: return use(roundBeyond(never, Calc(0)));
        case FXP_ROUND_NEAR_CV: return use(roundBeyond(almostHalf, -almostHalf));
        case FXP_ROUND_CONVERGENT:
            return use([](double aResult) {
                constexpr double kDropsFraction = 0x1.8p52;
                return std::int32_t((aResult + kDropsFraction) - kDropsFraction);
            });
        }
    };
    if (isDoubleMode(in)) quantize(double{});
    if (isSingleMode(in)) quantize(float{});
}
