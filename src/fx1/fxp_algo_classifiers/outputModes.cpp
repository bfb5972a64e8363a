#include "fx1/fxp_algo_classifiers/outputModes.h"

#include <algorithm>

namespace FXP {
namespace {

/// The cheapest mode comes first.
std::vector<fxpModeRounding> allRoundings()
{
    return {FXP_ROUND_SIMPLEST, FXP_ROUND_FLOOR,   FXP_ROUND_CEIL,      FXP_ROUND_NEAR,
            FXP_ROUND_ZERO,     FXP_ROUND_NEAR_CV, FXP_ROUND_CONVERGENT};
}

struct CastRange {
    BitSpan span;
    bool canOverflow;
};

/// The bits that the values of `aValues` can occupy after a cast into `aType`.
CastRange rangeAfterCast(BitSpan const& aValues, BitSpan const& aType, fxpModeRounding aRounding,
                         fxpModeOverflow aOverflow)
{
    BitSpan rounded = {aValues.isSigned, aValues.msb, std::max(aValues.lsb, aType.lsb)};
    // Rounding up carries into the next bit. A value below the type's least significant bit rises to that bit.
    if (aValues.lsb < aType.lsb && canRoundUp(aRounding)) rounded.msb = std::max(aValues.msb + 1, aType.lsb);
    if (aType.holds(rounded)) return {rounded, false};
    // The largest value of the type, which saturation stores, has all of its low bits set.
    return {{aType.isSigned, aType.msb, aOverflow == FXP_OVERFLOW_SATURATE ? aType.lsb : rounded.lsb}, true};
}

/// Follows the values of the ideal type through a chain of casts, for as long as the chain acts as one cast.
class ChainWalk {
public:
    ChainWalk(BitSpan const& aIdeal, BitSpan const& aFinal, fxpModeOverflow aOverflow)
        : fOverflow(aOverflow), fIdeal(aIdeal), fFinal(aFinal), fValues(aIdeal), fIsPreviousSigned(aIdeal.isSigned),
          fRoundedTo(aIdeal.lsb)
    {
    }

    /// Follows the next cast. Returns false if it makes the chain differ from a single cast.
    bool pass(AlgoOperation const& aCast);

    std::optional<fxpModeRounding> fRounding; ///< empty while no cast has dropped bits
    fxpModeOverflow fOverflow;

private:
    bool isLossy() const { return fHasOverflow || fRounding; }
    bool round(BitSpan const& aType, fxpModeRounding aRounding);

    const BitSpan fIdeal, fFinal;
    BitSpan fValues;
    bool fIsPreviousSigned;
    std::int64_t fRoundedTo; ///< the highest least significant bit so far
    bool fHasOverflow = false;
    bool fHasSignFlip = false; ///< a cast that can overflow has changed the signedness
};

bool ChainWalk::round(BitSpan const& aType, fxpModeRounding aRounding)
{
    if (fRoundedTo < aType.lsb) {
        // Rounding in two steps equals rounding in one only if both are floor.
        if (fRounding && (fRounding != FXP_ROUND_FLOOR || aRounding != FXP_ROUND_FLOOR)) return false;
        fRoundedTo = aType.lsb;
        fRounding = aRounding;
    }
    // A single cast rounds before it overflows. Rounding after an overflow gives the same result only for floor, or for
    // rounding to zero while no value is negative.
    const bool actsAsFloor =
        aRounding == FXP_ROUND_FLOOR || (aRounding == FXP_ROUND_ZERO && !fIdeal.isSigned && !fHasSignFlip);
    return !fHasOverflow || !fRounding || actsAsFloor;
}

bool ChainWalk::pass(AlgoOperation const& aCast)
{
    const BitSpan type = BitSpan::of(aCast.type);
    const BitSpan reachesOutput = {fIdeal.isSigned && fFinal.isSigned, std::min(fIdeal.msb, fFinal.msb),
                                   std::max(fIdeal.lsb, fFinal.lsb)};
    if (!type.holds(reachesOutput) || (fHasOverflow && type.isSigned != fIsPreviousSigned)) return false;

    const bool wasLossy = isLossy();
    const fxpModeRounding rounding = aCast.rounding == FXP_ROUND_SIMPLEST ? FXP_ROUND_FLOOR : aCast.rounding;
    if (!round(type, rounding)) return false;

    const auto [values, canOverflow] = rangeAfterCast(fValues, type, rounding, aCast.overflow);
    if (canOverflow) {
        if (fHasOverflow && aCast.overflow != fOverflow) return false;
        fHasOverflow = true;
        fHasSignFlip = fHasSignFlip || type.isSigned != fValues.isSigned;
        fOverflow = aCast.overflow;
    }
    // After a cast that can round or overflow, the chain may only narrow, and each type must hold the final type.
    if ((wasLossy && !fValues.holds(values)) || (isLossy() && !type.holds(fFinal))) return false;
    fValues = values;
    fIsPreviousSigned = type.isSigned;
    return true;
}

} // namespace

void OutputModes::addEquivalentRoundings()
{
    if (roundings.size() == 1 && (roundings[0] == FXP_ROUND_FLOOR || roundings[0] == FXP_ROUND_SIMPLEST))
        roundings = {FXP_ROUND_SIMPLEST, FXP_ROUND_FLOOR};
}

OutputModes modesOfCast(std::optional<fxpDataTypeProp> const& aIdeal, fxpDataTypeProp const& aType,
                        fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    if (aIdeal && isFixedPoint(aType) && sameSlopeAndBias(aType, *aIdeal)) {
        const bool canOverflow =
            rangeAfterCast(BitSpan::of(*aIdeal), BitSpan::of(aType), aRounding, aOverflow).canOverflow;
        return {canOverflow ? aOverflow : FXP_OVERFLOW_WRAP,
                aType.fixedExponent > aIdeal->fixedExponent ? std::vector{aRounding} : allRoundings()};
    }
    if (aIdeal && contains(aType, *aIdeal)) return {FXP_OVERFLOW_WRAP, allRoundings()};
    return {aOverflow, {aRounding}};
}

OutputChainAnalysis analyzeOutputChain(fxpDataTypeProp const& aIdeal, AlgoOperation const& aOperation,
                                       CastChain const& aCasts)
{
    if (!isFixedPoint(aOperation.type) || !std::ranges::all_of(aCasts, isFixedPoint, &AlgoOperation::type))
        return {false, {aOperation.overflow, {aOperation.rounding}}};

    AlgoOperation const& last = aCasts.empty() ? aOperation : aCasts.back();
    ChainWalk walk(BitSpan::of(aIdeal), BitSpan::of(last.type), aOperation.overflow);
    const bool isOneCast =
        walk.pass(aOperation) && std::ranges::all_of(aCasts, [&](auto const& aCast) { return walk.pass(aCast); });

    OutputModes modes = {isOneCast ? walk.fOverflow : FXP_OVERFLOW_WRAP,
                         walk.fRounding ? std::vector{*walk.fRounding} : allRoundings()};
    modes.addEquivalentRoundings();
    return {isOneCast, std::move(modes)};
}

} // namespace FXP
