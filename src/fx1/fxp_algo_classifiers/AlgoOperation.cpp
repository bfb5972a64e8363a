#include "fx1/fxp_algo_classifiers/AlgoOperation.h"

#include <ktplatform/typeTable.h>

#include <algorithm>
#include <climits>
#include <optional>

namespace FXP {

using enum AlgoOperationKind;

fxpDataTypeProp withNormalizedSlope(fxpDataTypeProp aType)
{
    int shift = 0;
    splitSlope(aType.slopeAdjustmentFactor, shift);
    aType.fixedExponent = int(std::clamp<std::int64_t>(std::int64_t{aType.fixedExponent} + shift, INT_MIN, INT_MAX));
    return aType;
}

AlgoOperation::AlgoOperation(AlgoOperationKind aKind, fxpDataTypeProp const& aType, fxpModeRounding aRounding,
                             fxpModeOverflow aOverflow)
    : kind(aKind), type(withNormalizedSlope(aType)), rounding(aRounding), overflow(aOverflow)
{
}

std::string AlgoOperation::text() const
{
    static constexpr char const* kKinds[] = {"[C]", "[R]", "[+]", "[-]"};
    static constexpr char const* kRoundings[] = {"z", "n", "ce", "f", "s", "nm", "co"};
    return std::string(kKinds[int(kind)]) + (overflow == FXP_OVERFLOW_WRAP ? "_w_" : "_s_") +
           (rounding < std::size(kRoundings) ? kRoundings[rounding] : "") + "_" + fxpDataTypeToIdentifierString(&type);
}

/// Replaces each reinterpretation that changes the signedness or the word length by a wrapping cast between integers,
/// with reinterpretations around it that change the scaling only.
static void splitReinterprets(CastChain& aChain, fxpDataTypeProp aCurrent)
{
    if (std::ranges::none_of(aChain, &AlgoOperation::isReinterpret)) return;

    CastChain split;
    const auto append = [&](AlgoOperation const& aStep) {
        split.push_back(aStep);
        aCurrent = aStep.type;
    };
    const auto reinterpretAs = [&](fxpDataTypeProp const& aType) {
        if (!sameType(aType, aCurrent)) append({reinterpret, aType});
    };
    for (AlgoOperation const& step : aChain) {
        const bool keepsWord = isSigned(step.type) == isSigned(aCurrent) && step.type.wordLength == aCurrent.wordLength;
        if (step.isReinterpret() && !keepsWord) {
            reinterpretAs(withoutScaling(aCurrent));
            append({cast, withoutScaling(step.type)});
        }
        if (step.isReinterpret() && !split.empty())
            reinterpretAs(step.type);
        else
            append(step);
    }
    aChain = std::move(split);
}

/// A reinterpretation of `aFrom` as `aTo` is a linear map of real-world values. This applies the same map to `aType`,
/// so that a cast between the result and `aTo` does to stored integers what a cast between `aType` and `aFrom` does.
/// There is no such type when one of the three is floating point.
static std::optional<fxpDataTypeProp> rescaled(fxpDataTypeProp aType, fxpDataTypeProp const& aFrom,
                                               fxpDataTypeProp const& aTo)
{
    if (!isFixedPoint(aType) || !isFixedPoint(aFrom) || !isFixedPoint(aTo)) return std::nullopt;
    aType.fixedExponent += aTo.fixedExponent - aFrom.fixedExponent;
    aType.slopeAdjustmentFactor = aType.slopeAdjustmentFactor * aTo.slopeAdjustmentFactor / aFrom.slopeAdjustmentFactor;
    aType.bias = (aType.bias - aFrom.bias) / totalSlope(aFrom) * totalSlope(aTo) + aTo.bias;
    aType = withNormalizedSlope(aType);
    return hasAnalyzableSize(aType) ? std::optional(aType) : std::nullopt;
}

/// Moves the last reinterpretation to the front: it is swapped with each cast before it, and each earlier
/// reinterpretation is removed. Returns false if a swap is impossible.
static bool moveReinterpretsToFront(CastChain& aChain, fxpDataTypeProp const& aSource)
{
    for (auto index = std::ssize(aChain) - 1; index > 0; --index) {
        AlgoOperation &before = aChain[index - 1], &step = aChain[index];
        if (!step.isReinterpret()) continue;
        if (before.isReinterpret()) {
            aChain.erase(aChain.begin() + index - 1);
            continue;
        }
        const auto source = rescaled(index > 1 ? aChain[index - 2].type : aSource, before.type, step.type);
        if (!source) return false;
        step = {cast, step.type, before.rounding, before.overflow};
        before = {reinterpret, *source};
    }
    return true;
}

/// Moves the first reinterpretation to the back: it is swapped with each cast after it, and a later reinterpretation
/// replaces it. Returns false if a swap is impossible.
static bool moveReinterpretsToBack(CastChain& aChain, fxpDataTypeProp const& aSource)
{
    for (std::ptrdiff_t index = 0; index + 1 < std::ssize(aChain); ++index) {
        AlgoOperation &step = aChain[index], &after = aChain[index + 1];
        if (!step.isReinterpret()) continue;
        if (after.isReinterpret()) {
            aChain.erase(aChain.begin() + index--);
            continue;
        }
        const auto destination = rescaled(after.type, step.type, index > 0 ? aChain[index - 1].type : aSource);
        if (!destination) return false;
        step = {cast, *destination, after.rounding, after.overflow};
        after = {reinterpret, after.type};
    }
    return true;
}

/// Whether a cast only widens: within one slope adjustment and bias, or from one floating-point type to another.
static bool onlyWidens(fxpDataTypeProp const& aDestination, fxpDataTypeProp const& aSource)
{
    const bool isSameKind = isFixedPoint(aDestination)
                                ? isFixedPoint(aSource) && sameSlopeAndBias(aDestination, aSource)
                                : isFloating(aSource);
    return isSameKind && contains(aDestination, aSource);
}

/// Removes the casts that only widen. The last cast of the output chain sets the output type, and a last cast to
/// floating point sets the precision of the operation, so these two are removed only if they repeat the type before
/// them.
static void prune(CastChain& aChain, fxpDataTypeProp aCurrent, bool aIsOutputChain)
{
    for (auto step = aChain.begin(); step != aChain.end();) {
        const bool setsType = step + 1 == aChain.end() && (aIsOutputChain || isFloating(step->type));
        if (setsType ? sameType(step->type, aCurrent) : onlyWidens(step->type, aCurrent))
            step = aChain.erase(step);
        else
            aCurrent = step++->type;
    }
}

bool normalizeInputChain(CastChain& aChain, fxpDataTypeProp& aPortType)
{
    splitReinterprets(aChain, aPortType);
    if (!moveReinterpretsToFront(aChain, aPortType)) return false;
    if (!aChain.empty() && aChain.front().isReinterpret()) {
        aPortType = aChain.front().type;
        aChain.erase(aChain.begin());
    }
    prune(aChain, aPortType, false);
    return true;
}

bool normalizeOutputChain(CastChain& aChain, fxpDataTypeProp const& aAccumulator)
{
    splitReinterprets(aChain, aAccumulator);
    if (!moveReinterpretsToBack(aChain, aAccumulator)) return false;
    if (!aChain.empty() && aChain.back().isReinterpret()) aChain.pop_back();
    prune(aChain, aAccumulator, true);
    return true;
}

fxpModeRounding resolveSimplest(AlgoOperation const& aCast, fxpDataTypeProp const& aSource)
{
    if (aCast.rounding != FXP_ROUND_SIMPLEST || isDoubleOrSingle(aCast.type) == isDoubleOrSingle(aSource))
        return aCast.rounding;
    return isFixedPoint(aCast.type) ? FXP_ROUND_ZERO : FXP_ROUND_FLOOR;
}

} // namespace FXP
