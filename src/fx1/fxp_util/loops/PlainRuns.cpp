#include "fx1/fxp_util/loops/PlainRuns.h"

#include "fx1/fxp_util/loops/CastMap.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "util/forEachCpu.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <type_traits>

namespace {

template <class Function, class... Arguments> auto callOnce(char const* aData, Arguments... aArguments)
{
    // With a copy, the compiler knows that the loop's writes to the output don't change the function.
    const Function function = *reinterpret_cast<Function const*>(aData);
    return function(aArguments...);
}
template <class Function, class Result, class... Arguments>
KTVARNEX_FOR_EACH_CPU Result callOnEachCpu(char const* aData, Arguments... aArguments)
{
    return callOnce<Function>(aData, aArguments...);
}

/// Stores a function object in a `Loop`. With `kUsesVectors` it is compiled for each level of processor.
template <bool kUsesVectors, std::size_t kSize, class Result, class... Arguments, class Function>
void setLoop(PlainRuns::Loop<kSize, Result, Arguments...>& aLoop, Function const& aFunction)
{
    static_assert(std::is_trivially_copyable_v<Function> && sizeof aFunction <= kSize);
    std::memcpy(aLoop.data, &aFunction, sizeof aFunction);
    if constexpr (kUsesVectors) // g++ 12 takes the address of a dispatcher for that of a local variable, and warns
        aLoop.call = [](char const* aData, Arguments... aArguments) {
            return callOnEachCpu<Function, Result>(aData, aArguments...);
        };
    else
        aLoop.call = callOnce<Function, Arguments...>;
}

/// The loop returns how many leading elements are plain; `aIsOutside` is non-zero for one that isn't.
template <class In, class Loop, class IsOutside> void setCounter(Loop& aLoop, IsOutside const& aIsOutside)
{
    setLoop<(sizeof(In) < 16)>(aLoop, [aIsOutside](void const* aIn, std::size_t aCount) {
        constexpr std::size_t kTogether = 64; // this many elements are tested with one branch, so the loop vectorises
        auto const* const in = static_cast<Unaligned<In> const*>(aIn);
        std::size_t index = 0;
        for (; index + kTogether <= aCount; index += kTogether) {
            decltype(aIsOutside(In())) found = 0;
            for (std::size_t next = 0; next < kTogether; ++next) found |= aIsOutside(in[index + next].value);
            if (found != 0) break;
        }
        while (index < aCount && aIsOutside(in[index].value) == 0) ++index;
        return index;
    });
}

/// The loop fills each output with what a function makes of its input.
template <class In, class Out, class Loop, class Function> void setConverter(Loop& aLoop, Function const& aFunction)
{
    setLoop<(sizeof(In) < 16 && sizeof(Out) < 16)>(aLoop, [aFunction](void const* aIn, void* aOut, std::size_t aCount) {
        auto const* const __restrict in = static_cast<Unaligned<In> const*>(aIn);
        auto* const __restrict out = static_cast<Unaligned<Out>*>(aOut);
        for (std::size_t index = 0; index < aCount; ++index) out[index].value = Out(aFunction(in[index].value));
    });
}

/// Calls with a signed machine integer of a container's size. Outputs are written the same with and without a sign.
template <class Call> void withContainer(std::size_t aSize, Call const& aCall)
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
    withContainer(fxpDataTypeProp_GetSize(&aType), [&]<class Signed>(Signed) {
        isSigned(aType) ? aCall(Signed{}) : aCall(std::make_unsigned_t<Signed>{});
    });
}

/// The plain inputs are the stored integers from `aLeast` to `aGreatest`. A container with other bits above the word
/// lies outside them. No loop is needed when they fill the container.
template <class Loop> void setInterval(Loop& aLoop, std::size_t aSize, Int128 aLeast, Int128 aGreatest)
{
    withContainer(aSize, [&]<class Signed>(Signed) {
        using In = std::make_unsigned_t<Signed>;
        const In least = In(aLeast), width = In(Uint128(aGreatest) - Uint128(aLeast));
        if (width == In(-1)) return;
        setCounter<In>(aLoop, [least, width](In aInput) { return In(-In(In(aInput - least) > width)); });
    });
}

/// The loop computes a map in `Value`, with the terms that `kTerms` name as in `IntegerMap::apply`.
template <class In, class Out, class Value, bool... kTerms, class Loop>
void setTerms(Loop& aLoop, IntegerMap<Int128> const& aMap)
{
    setConverter<In, Out>(aLoop, [aMap](In aInput) { return aMap.apply<kTerms...>(Value(aInput)); });
}

/// Leaves out the terms that a map doesn't have, where that is worth a loop of its own.
template <class In, class Out, class Value, class Loop> void setMap(Loop& aLoop, IntegerMap<Int128> const& aMap)
{
    // A plain input that is as long as `Value` also fits it, so one loop serves both signednesses.
    using Read = std::conditional_t<sizeof(In) == sizeof(Value), Value, In>;
    const bool addsConstant = aMap.addNegative == 0 && aMap.addOdd == 0;
    if constexpr (sizeof(Value) == 4)
        if (aMap.isScaled() && addsConstant) return setTerms<Read, Out, Value, true, false, false>(aLoop, aMap);
    if (aMap.isScaled()) return setTerms<Read, Out, Value, true, true, true>(aLoop, aMap);
    if constexpr (sizeof(Value) != 8)
        if (addsConstant) return setTerms<Read, Out, Value, false, false, false>(aLoop, aMap);
    if constexpr (sizeof(Value) == 16)
        if (aMap.addOdd == 0) return setTerms<Read, Out, Value, false, true, false>(aLoop, aMap);
    setTerms<Read, Out, Value, false, true, true>(aLoop, aMap);
}

/// Whether 32 bits hold every step of a map for an input. They then do so for all inputs between two such ones.
bool computesIn32Bits(IntegerMap<Int128> const& aMap, Int128 aInput)
{
    const Int128 unit = Int128{1} << aMap.drop, product = aInput * aMap.factor;
    for (const Int128 step : {aMap.factor, aMap.bias, aMap.add - 1, aMap.add + unit, unit, product, product + aMap.bias,
                              aMap.apply(aInput) * unit})
        if (step != std::int32_t(step)) return false;
    return true;
}

/// Rounds doubles of up to `kMostBits` bits to integers, in any mode and without a branch: to the nearest even integer
/// first, and then one up or down if the remainder passes the mode's threshold.
class DoubleRounding {
public:
    static constexpr int kMostBits = 51;

    explicit DoubleRounding(fxpModeRounding aRounding)
    {
        const double almostHalf = std::nextafter(0.5, 0.0);
        switch (aRounding) {
        case FXP_ROUND_ZERO:
        case FXP_ROUND_SIMPLEST: fNegative.up = fPositive.down = 0.0; break;
        case FXP_ROUND_NEAR: fNegative.up = fPositive.up = almostHalf; break;
        case FXP_ROUND_CEIL: fNegative.up = fPositive.up = 0.0; break;
        case FXP_ROUND_FLOOR: fNegative.down = fPositive.down = 0.0; break;
        case FXP_ROUND_NEAR_CV: fPositive.up = almostHalf, fNegative.down = -almostHalf; break;
        case FXP_ROUND_CONVERGENT: break;
        }
    }

    std::int64_t operator()(double aValue) const
    {
        // The sum is too large to have fraction bits, and its lowest bits are the nearest integer.
        constexpr double kLift = 0x1.8p52;
        const double lifted = aValue + kLift, rest = aValue - (lifted - kLift); // `rest` is not rounded
        const double up = aValue < 0.0 ? fNegative.up : fPositive.up;
        const double down = aValue < 0.0 ? fNegative.down : fPositive.down;
        return std::bit_cast<std::int64_t>(lifted) - std::bit_cast<std::int64_t>(kLift) + (rest > up) - (rest < down);
    }

private:
    struct {
        double up = 1.0, down = -1.0; ///< no remainder passes these defaults
    } fNegative, fPositive;
};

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

PlainRuns::PlainRuns(CastPlan const& aPlan, fxpDataTypeProp const& aOutType)
    : fInSize(fxpDataTypeProp_GetSize(&aPlan.fInType)), fOutSize(fxpDataTypeProp_GetSize(&aOutType))
{
    switch (aPlan.fRoad) {
    case CastPlan::Road::copy:
        setLoop<false>(fConvert, [size = fInSize](void const* aIn, void* aOut, std::size_t aCount) {
            std::memcpy(aOut, aIn, aCount * size);
        });
        break;
    case CastPlan::Road::toBoolean: planTruth(aPlan); break;
    case CastPlan::Road::floating:
        if (aPlan.fFloating->CalcUseDouble()) planFloating<double>(aPlan, aOutType);
        if (aPlan.fFloating->CalcUseSingle()) planFloating<float>(aPlan, aOutType);
        break;
    case CastPlan::Road::fixedPoint: planIntegers(aPlan, aOutType); break;
    }
}

void PlainRuns::planTruth(CastPlan const& aPlan)
{
    fxpDataTypeProp const& in = aPlan.fInType;
    const fxpScalarOversized zero = quantizeTruth(0, in);
    const bool hasOneZero = in.bias == 0.0 || in.wordLength <= 32;
    if (fInSize > 8 || !hasOneZero || !fxp_FAT_IsZero(&zero, &in)) return;

    setInterval(fCountPlain, fInSize, mpr::minStored<Int128>(in), mpr::maxStored<Int128>(in));
    withContainer(fInSize, [&]<class In>(In) {
        setConverter<In, std::uint8_t>(fConvert,
                                       [stored = In(loadStored(zero, in))](In aInput) { return aInput != stored; });
    });
}

void PlainRuns::planIntegers(CastPlan const& aPlan, fxpDataTypeProp const& aOutType)
{
    fxpDataTypeProp const& in = aPlan.fInType;
    const std::optional<CastMap> cast = CastMap::of(aPlan);
    const Integer reach = cast ? cast->reach(std::max(fInSize, fOutSize) == 16 ? CastMap::kMostBits : 63) : 0;
    if (reach <= 0) return;

    IntegerMap<Int128> const& map = cast->map;
    const Integer outMin = mpr::minStored<Integer>(aOutType), outMax = mpr::maxStored<Integer>(aOutType);
    const Int128 low = std::max(mpr::minStored<Integer>(in), -reach).asShort();
    const Int128 end = std::min(mpr::maxStored<Integer>(in), reach).asShort() + 1;
    const Int128 least = firstOf(low, end, [&](Int128 aInput) { return map.apply(aInput) >= outMin; });
    const Int128 greatest = firstOf(least, end, [&](Int128 aInput) { return map.apply(aInput) > outMax; }) - 1;
    if (greatest < least) return;

    setInterval(fCountPlain, fInSize, least, greatest);
    const bool isShort = computesIn32Bits(map, least) && computesIn32Bits(map, greatest);
    withInput(in, [&]<class In>(In) {
        withContainer(fOutSize, [&]<class Out>(Out) {
            // Computing in 32 bits is several times as fast as in 64.
            constexpr std::size_t kLongest = std::max(sizeof(In), sizeof(Out));
            using Value = std::conditional_t<kLongest == 16, Int128, std::int64_t>;
            using ShortValue = std::conditional_t<kLongest <= 4, std::int32_t, Value>;
            isShort ? setMap<In, Out, ShortValue>(fConvert, map) : setMap<In, Out, Value>(fConvert, map);
        });
    });
}

template <class Calc> void PlainRuns::planFloating(CastPlan const& aPlan, fxpDataTypeProp const& aOutType)
{
    fxpDataTypeProp const& in = aPlan.fInType;
    CastMixFloatFixptRealization const& cast = *aPlan.fFloating;
    const Calc slope = Calc(cast.ApproachNetSlope()), bias = Calc(cast.ApproachNetBias());
    if (!(slope > 0) || std::isinf(slope)) return;
    // A zero keeps its sign when -0 is added.
    const auto scale = [slope, offset = bias == 0 ? -Calc(0) : bias, divides = cast.UseDivApproach()](auto aInput) {
        return divides ? (Calc(aInput) + offset) / slope : Calc(aInput) * slope + offset;
    };
    // A cast with a double on either side computes in doubles.
    const auto withFloat = [](fxpDataTypeProp const& aType, auto const& aCall) {
        if (isSingleMode(aType)) aCall(float{});
        if constexpr (std::is_same_v<Calc, double>)
            if (isDoubleMode(aType)) aCall(double{});
    };

    withFloat(aOutType, [&]<class Out>(Out) {
        const auto convert = [&]<class In>(In) {
            if constexpr (sizeof(In) <= 8) setConverter<In, Out>(fConvert, scale);
        };
        if (!holdsStoredInteger(in)) return withFloat(in, convert);
        setInterval(fCountPlain, fInSize, mpr::minStored<Int128>(in), mpr::maxStored<Int128>(in));
        withInput(in, convert);
    });

    if (!isFixedPoint(aOutType) || aOutType.wordLength > DoubleRounding::kMostBits) return;
    // Whatever the rounding, results from the smallest to the largest integer stay there.
    const double least = double(mpr::minStored<std::int64_t>(aOutType)),
                 greatest = double(mpr::maxStored<std::int64_t>(aOutType));
    const DoubleRounding round(castRounding(aPlan.fRounding));
    withFloat(in, [&]<class In>(In) {
        setCounter<In>(fCountPlain, [=](In aInput) {
            const double result = scale(aInput);
            return -std::int64_t(!(result >= least)) | -std::int64_t(!(result <= greatest));
        });
        withContainer(fOutSize, [&]<class Out>(Out) {
            if constexpr (sizeof(Out) <= 8)
                setConverter<In, Out>(fConvert, [=](In aInput) { return round(scale(aInput)); });
        });
    });
}
