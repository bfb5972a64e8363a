#include <ktvarnex/fx1/fxp_algo_classifiers/FuseCastChain.h>

#include "fx1/fxp_algo_classifiers/BitSpan.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_algo_classifiers/CastOracle.h>

#include <algorithm>
#include <limits>
#include <optional>
#include <span>

namespace FXP {
namespace {

/// Which other modes could replace a fused mode.
enum class ModeKind {
    Exact,
    Any,         ///< nothing has been rounded, or nothing has overflowed
    FloorOrZero, ///< only values that can't be negative have been rounded
};

template <class Mode> struct Classified {
    Mode mode;
    ModeKind kind;
};
using Rounding = Classified<fxpModeRounding>;
using Overflow = Classified<fxpModeOverflow>;

constexpr Overflow kAnyOverflow = {FXP_OVERFLOW_WRAP, ModeKind::Any};
constexpr std::int64_t kAboveAllBits = std::numeric_limits<std::int64_t>::max();

/// One cast with what is known of the values around it.
struct FusionStep {
    BitSpan inType, type;
    fxpModeRounding rounding;
    fxpModeOverflow overflow;

    // `traceValues` fills in the rest.
    BitSpan inValues = {}, values = {}; ///< the bits that the values really need, before and after the cast
    bool canOverflow = false;
    bool carryWraps = false; ///< the cast can round up, and wraps

    bool dropsFractionBits() const { return type.lsb > inType.lsb; }
    /// The simplest mode is included, because the target decides what it does.
    bool roundsUp() const { return canRoundUp(rounding) || rounding == FXP_ROUND_SIMPLEST; }
};

/// A whole chain has at least one step.
using Chain = std::span<FusionStep const>;

Chain allButLast(Chain aChain) { return aChain.first(aChain.size() - 1); }

std::vector<FusionStep> stepsOf(fxpDataTypeProp const& aSource, std::vector<CastOperator> const& aCasts,
                                VarnexClientInterface* aClient)
{
    std::vector<FusionStep> steps;
    steps.reserve(aCasts.size());
    fxpDataTypeProp inType = aSource;
    for (CastOperator const& cast : aCasts) {
        fxpModeRounding rounding = cast.roundingMode() > FXP_ROUND_CONVERGENT ? FXP_ROUND_ZERO : cast.roundingMode();
        if (aClient != nullptr)
            rounding = VARNEX::CastOracle(aClient, inType, cast.type(), rounding, cast.overflowMode())
                           .getSimplifiedMathModes()
                           .first;
        steps.push_back({BitSpan::of(inType), BitSpan::of(cast.type()), rounding, cast.overflowMode()});
        inType = cast.type();
    }
    return steps;
}

/// Computes the bits that the values occupy after one cast. Returns false if the cast keeps none of the input's bits.
bool traceValues(FusionStep& aStep, BitSpan const& aIn)
{
    BitSpan const& type = aStep.type;
    if (type.top() < aIn.lsb || aIn.top() < type.lsb) return false;

    const bool saturates = aStep.overflow == FXP_OVERFLOW_SATURATE;
    aStep.inValues = aIn;
    aStep.carryWraps = aIn.lsb < type.lsb && aStep.roundsUp() && aStep.overflow == FXP_OVERFLOW_WRAP;
    const BitSpan rounded = {aIn.isSigned, aIn.msb + aStep.carryWraps, std::max(aIn.lsb, type.lsb)};
    aStep.canOverflow = true;
    if (rounded.msb > type.msb) {
        // Saturating to the maximum sets all low bits, and never makes a value negative.
        aStep.values = saturates ? BitSpan{type.isSigned && rounded.isSigned, type.msb, type.lsb}
                                 : BitSpan{type.isSigned, type.msb, rounded.lsb};
    } else if (rounded.isSigned && !type.isSigned) {
        aStep.values = {false, saturates ? rounded.msb : type.msb, rounded.lsb};
    } else {
        aStep.values = rounded;
        aStep.canOverflow = aStep.roundsUp();
    }
    return aStep.values.wordLength() > 0;
}

// Rounding

/// Whether a wrap into a signed type, which can flip the sign, comes before a cast whose result depends on the sign.
bool signedWrapPrecedesLoss(Chain aChain)
{
    bool hasWrapped = false;
    for (FusionStep const& step : aChain) {
        if (hasWrapped && (!step.type.isSigned || step.dropsFractionBits())) return true;
        const bool topWraps = step.overflow == FXP_OVERFLOW_WRAP && step.type.msb < step.inType.msb;
        hasWrapped |= step.type.isSigned && (topWraps || step.carryWraps);
    }
    return false;
}

/// Whether a cast before the last one drops a rounding carry or fraction bits that the last type would keep.
bool losesBitsOfLastType(Chain aChain)
{
    const BitSpan source = aChain.front().inType, last = aChain.back().type;
    return std::ranges::any_of(allButLast(aChain), [&](FusionStep const& aStep) {
        return (aStep.carryWraps && aStep.type.msb < last.msb) || aStep.type.lsb > std::max(source.lsb, last.lsb);
    });
}

/// Returns the single rounding mode that gives the results of the whole chain, if there is one.
std::optional<Rounding> fuseRounding(Chain aChain)
{
    if (signedWrapPrecedesLoss(aChain) || losesBitsOfLastType(aChain)) return {};

    const bool sourceIsSigned = aChain.front().inType.isSigned;
    Rounding fused = {FXP_ROUND_FLOOR, ModeKind::Any};
    bool signChanged = false, signedWentToZero = false;
    for (FusionStep const& step : aChain) {
        if (!step.dropsFractionBits()) continue;
        const bool isSigned = step.inType.isSigned;
        // Floor is the only mode that doesn't depend on the sign.
        signChanged |=
            step.rounding != FXP_ROUND_FLOOR && (isSigned != sourceIsSigned || isSigned != step.inValues.isSigned);
        const bool isNonNegative = !sourceIsSigned && !isSigned && !signedWentToZero;
        signedWentToZero |= isSigned && step.rounding == FXP_ROUND_ZERO;

        if (step.roundsUp()) {
            if (fused.kind != ModeKind::Any || signChanged) return {};
            fused = {step.rounding, ModeKind::Exact};
        } else if (isNonNegative) {
            if (fused.mode != FXP_ROUND_FLOOR && fused.mode != FXP_ROUND_ZERO) return {};
            if (fused.kind == ModeKind::Any) fused.kind = ModeKind::FloorOrZero;
        } else {
            if (step.rounding == FXP_ROUND_ZERO && signChanged) return {};
            if (fused.kind == ModeKind::Exact && fused.mode != step.rounding) return {};
            fused = {step.rounding, ModeKind::Exact};
        }
    }
    return fused;
}

// Overflow

/// Whether a value that may have been rounded up passes through a type whose most significant bit lies below that of
/// the last type.
bool carryMeetsNarrowType(Chain aChain)
{
    bool hasRoundedUp = false;
    for (FusionStep const& step : allButLast(aChain)) {
        hasRoundedUp |= step.roundsUp();
        if (hasRoundedUp && step.type.top() < aChain.back().type.top()) return true;
    }
    return false;
}

/// Whether a cast can overflow at a lower bit position than the last cast does.
bool narrowsBelowLastType(Chain aChain)
{
    const BitSpan source = aChain.front().inType;
    std::int64_t narrowest = kAboveAllBits;
    bool signTakesSourceBit = false;
    for (FusionStep const& step : aChain) {
        if (step.type.isSigned != step.inType.isSigned || step.type.top() < step.inType.top())
            narrowest = std::min(narrowest, step.type.top());
        signTakesSourceBit |= step.type.isSigned && step.type.top() <= source.top();
    }
    return narrowest < aChain.back().type.top() && (source.top() > narrowest || source.isSigned || signTakesSourceBit);
}

/// Returns the single overflow mode that gives the results of the whole chain, if there is one.
std::optional<Overflow> fuseOverflow(Chain aChain)
{
    if (carryMeetsNarrowType(aChain) || narrowsBelowLastType(aChain)) return {};

    Overflow fused = kAnyOverflow;
    // `traceValues` reserves no bit for the rounding carry of a saturating cast, so that carry may still wrap in a
    // later cast.
    bool hasUntracedCarry = false;
    for (FusionStep const& step : aChain) {
        if (!step.canOverflow && !(hasUntracedCarry && step.overflow == FXP_OVERFLOW_WRAP)) continue;
        if (fused.kind == ModeKind::Exact && fused.mode != step.overflow) return {};
        fused = {step.overflow, ModeKind::Exact};
        hasUntracedCarry |= step.roundsUp() && step.overflow == FXP_OVERFLOW_SATURATE;
    }
    // The fused cast would saturate at other limits than the last one.
    FusionStep const& last = aChain.back();
    if (fused.mode == FXP_OVERFLOW_SATURATE && last.values.wordLength() < last.type.wordLength()) return {};
    return fused;
}

bool isBinaryPointFixed(fxpDataTypeProp const& aType) { return isFixedPoint(aType) && isBinaryPoint(aType); }

} // namespace

std::pair<FusionStatus, ktboost::optional<FusionResult>>
FuseCastChain(fxpDataTypeProp const& aSource, std::vector<CastOperator> const& aCasts, VarnexClientInterface* aClient)
{
    const auto allTypes = [&](bool (*aTest)(fxpDataTypeProp const&)) {
        return aTest(aSource) && std::ranges::all_of(aCasts, aTest, &CastOperator::type);
    };
    if (!allTypes(isBinaryPointFixed)) return {FusionStatus::NotBinaryPoint, ktboost::none};
    if (aCasts.empty() || !allTypes(hasAnalyzableSize)) return {FusionStatus::NotFusable, ktboost::none};

    std::vector<FusionStep> steps = stepsOf(aSource, aCasts, aClient);
    BitSpan values = BitSpan::of(aSource);
    for (FusionStep& step : steps) {
        if (!traceValues(step, values)) return {FusionStatus::NoCommonBits, ktboost::none};
        values = step.values;
    }

    const std::optional<Rounding> rounding = fuseRounding(steps);
    const std::optional<Overflow> overflow = fuseOverflow(steps);
    if (!rounding || !overflow) return {FusionStatus::NotFusable, ktboost::none};
    return {FusionStatus::Fused,
            FusionResult{values.type(), rounding->mode, overflow->mode, rounding->kind == ModeKind::Any,
                         rounding->kind == ModeKind::FloorOrZero, overflow->kind == ModeKind::Any}};
}

} // namespace FXP
