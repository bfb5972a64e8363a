/*
 * Analyses one cast, given its two types, its modes and the range of its source values: what kind
 * of cast it is, whether it can lose precision or overflow, which other modes give the same
 * results, and whether it is done in two stages. The mode lists build on the precision and
 * overflow answers, and those use the range, whose ends are rounded as the cast would round them.
 * An answer may be indeterminate, which never widens the choice of modes. The overflow answer and
 * the split are computed on first request and then kept in the object.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/CastOracle.h>

#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/dataTypeUtil/castIntermediateType.h>
#include <ktvarnex/fx1/fxp_util/selection/castPredicates.h>

#include <algorithm>

using boost::logic::indeterminate;
using boost::logic::tribool;

namespace VARNEX {

/// Returns true only for a definite false, not for an indeterminate answer.
static bool isRuledOut(tribool aAnswer) { return bool(!aAnswer); }

// Without a range, the source may take every value of its type. `aClient` may be null here too,
// since `Range` falls back to the null client by itself.
CastOracle::CastOracle(VarnexClientInterface* aClient, fxpDataTypeProp const& aSource,
                       fxpDataTypeProp const& aDestination, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
    : CastOracle(aClient, aSource, aDestination, aRounding, aOverflow, Range(aClient, aSource))
{
}

// A null client is replaced here, so that the methods can dereference `fClient` without a check.
// The client is not owned and must outlive the oracle.
CastOracle::CastOracle(VarnexClientInterface* aClient, fxpDataTypeProp const& aSource,
                       fxpDataTypeProp const& aDestination, fxpModeRounding aRounding, fxpModeOverflow aOverflow,
                       Range aSourceRange)
    : fClient(aClient ? aClient : &getNullClient()), fSource(aSource), fDestination(aDestination), fRounding(aRounding),
      fOverflow(aOverflow), fSourceRange(std::move(aSourceRange))
{
}

// Doesn't take over the stored overflow and split answers; the copy computes its own when asked.
CastOracle::CastOracle(CastOracle const& aOther)
    : CastOracle(aOther.fClient, aOther.fSource, aOther.fDestination, aOther.fRounding, aOther.fOverflow,
                 aOther.fSourceRange)
{
}

// The types and modes

bool CastOracle::isAnyFloatOrSclDbl() const
{
    return isFloatingButNotHalf(fSource) || isFloatingButNotHalf(fDestination);
}

bool CastOracle::isAnySlopeOrBiasScaled() const { return !isBinaryPoint(fSource) || !isBinaryPoint(fDestination); }
bool CastOracle::isFixedToFixedCast() const { return isFixedPoint(fSource) && isFixedPoint(fDestination); }

bool CastOracle::isFixedOrBoolCast() const
{
    return isFixedPointOrBoolean(fSource) && isFixedPointOrBoolean(fDestination);
}

bool CastOracle::hasSimpleMathModes() const
{
    if (fOverflow != FXP_OVERFLOW_WRAP) return false;
    // Floor also counts as simple for a half, but the simplest mode needs fixed point or boolean
    // on both sides.
    return fRounding == FXP_ROUND_FLOOR ? !isAnyFloatOrSclDbl()
                                        : fRounding == FXP_ROUND_SIMPLEST && isFixedOrBoolCast();
}

bool CastOracle::isNetPowerOfTwo() const
{
    fxpDataTypeProp netSource, netDestination;
    // The destination goes before the source, in the outputs' reverse order. Only the net source
    // is tested; the net destination is not used.
    fxpCastGetNetNominalDatatypes(&netSource, &netDestination, &fDestination, &fSource);
    return isBinaryPoint(netSource);
}

CastOracle::CastKind CastOracle::castKind() const
{
    // The order of the tests decides the overlaps: double to boolean is `toBoolean`, but boolean
    // to double is `mixed`, because the floating test comes before the one for a boolean source.
    if (isBoolean(fDestination)) return CastKind::toBoolean;
    if (isAnyFloatOrSclDbl()) return CastKind::mixed;
    if (isBoolean(fSource)) return CastKind::fromBoolean;
    if (isNetPowerOfTwo()) return CastKind::binaryPoint;
    return fSource.bias == 0.0 && fDestination.bias == 0.0 ? CastKind::slopeOnly : CastKind::slopeAndBias;
}

// What can happen to a value

tribool CastOracle::CanLosePrecision() const
{
    if (isFloatingButNotHalf(fDestination)) return indeterminate;
    // The type record of a half has fixed exponent 0, but a half cannot hold every integer above 2048.
    const bool resolvesIntegers =
        !isHalf(fDestination) && fDestination.fixedExponent <= 0 && isBinaryPoint(fDestination);
    // An integral range loses nothing even where the types alone would: from exponent -4 to -2 two
    // fraction bits are dropped, but they are zero in every integer.
    if (fSourceRange.is_integral() && resolvesIntegers) return false;
    return castCanLosePrecision(fSource, fDestination);
}

Number CastOracle::getInRangeMaxPR() const { return roundedToDestination(fSourceRange.getMax()); }
Number CastOracle::getInRangeMinPR() const { return roundedToDestination(fSourceRange.getMin()); }

Number CastOracle::roundedToDestination(Number const& aEnd) const
{
    // A finer destination lengthens the word, so that the top bit keeps its place: from exponent
    // -4 to -8 adds 4 bits. For a coarser one the length stays and the range grows, which leaves
    // room for a rounding carry: 16 signed bits reach 2^11 at exponent -4, but 2^13 at -2.
    const int newFractionBits = std::max(fSource.fixedExponent - fDestination.fixedExponent, 0);
    fxpDataTypeProp type =
        makeFixedPoint(isSigned(fSource), fSource.wordLength + newFractionBits, fDestination.fixedExponent);
    if (isBinPtCast()) {
        // The type must hold every source value, or it would hide an overflow. The integer part of a half needs 16 bits
        // and a sign bit.
        type.slopeAdjustmentFactor = fDestination.slopeAdjustmentFactor;
        type.bias = fDestination.bias;
        type.wordLength += isHalf(fSource);
    }
    VarnexClientInterface& client = aEnd.getFxpClient();
    const TemporarySilenceReportSatOverflow silence(&client);
    if (!isBinPtCast() || sameType(aEnd.getDataType(), fSource)) return {aEnd, type, fRounding, FXP_OVERFLOW_SATURATE};

    // The source takes only values of its own type. The range has another one, such as double, from which a cast can
    // round differently.
    Number nearest(aEnd.getRWDoubleValue(), fSource, client, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    return {nearest, type, fRounding, FXP_OVERFLOW_SATURATE};
}

/// `signalCastCanBeOutOfBounds` takes the host for the target if there is no client. But a client whose hardware was
/// never set computes as an ASIC does, and a null block casts in one step. Tells whether one of these two can overflow.
static bool canOverflowWithoutTarget(fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut, fxpModeRounding aRounding)
{
    const FxpClientFullPrecision unlimited;
    // Only a definite yes ends the search; an indeterminate answer goes on to the one-step cast.
    if (bool(signalCastCanBeOutOfBounds(unlimited, aIn, aOut, aRounding))) return true;
    if (!isFixedPoint(aIn) || !isFixedPoint(aOut)) return false;

    const FixedPointCastStep step(getNullClient(), aOut, aIn, aRounding, FXP_OVERFLOW_SATURATE);
    mpr::Event event = mpr::Event::none;
    // Casting preserves order, so if any value overflows, the smallest or the largest one does.
    // Either event is enough.
    step.apply(mpr::minStored<Integer>(aIn), event);
    step.apply(mpr::maxStored<Integer>(aIn), event);
    return event != mpr::Event::none;
}

tribool CastOracle::CanOverflow() const
{
    // An empty optional means "not computed yet", which differs from an indeterminate answer. The
    // latter is stored as well.
    if (!fCanOverflow) fCanOverflow = calcCanOverflow();
    return *fCanOverflow;
}

tribool CastOracle::calcCanOverflow() const
{
    if (isAnyFloatOrSclDbl()) return indeterminate;
    // The question about whole types applies only if the range was not narrowed. With the null
    // client, the second test can still turn a no into a yes.
    if (fSourceRange.isFullDtpRange())
        return signalCastCanBeOutOfBounds(*fClient, fSource, fDestination, fRounding) ||
               (fClient->isNullClient() && canOverflowWithoutTarget(fSource, fDestination, fRounding));
    if (!isBinPtCast()) return indeterminate;
    // The ends are compared after rounding, because rounding alone can overflow: 127.75 cast to 8
    // signed bits gives 127 with floor, which fits, but 128 with ceiling, which is above the
    // maximum of 127.
    return getInRangeMaxPR() > Range::getMaxValue(fDestination, fClient) ||
           getInRangeMinPR() < Range::getLowestValue(fDestination, fClient);
}

// Equivalent modes

std::vector<fxpModeOverflow> CastOracle::getEquivalentOverflowModes() const
{
    // An indeterminate answer keeps the mode as given, since wrapping and saturating differ as
    // soon as one value overflows.
    if (isRuledOut(CanOverflow())) return {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE};
    return {fOverflow};
}

std::vector<fxpModeRounding> CastOracle::getEquivalentRoundingModes() const
{
    if (!isBinPtCast()) return {fRounding};
    // If no bit is lost there is nothing to round, so all modes agree. Floor comes first because
    // `getSimplifiedMathModes` takes the front.
    if (isRuledOut(CanLosePrecision()))
        return {FXP_ROUND_FLOOR, FXP_ROUND_ZERO,    FXP_ROUND_SIMPLEST,  FXP_ROUND_CEIL,
                FXP_ROUND_NEAR,  FXP_ROUND_NEAR_CV, FXP_ROUND_CONVERGENT};

    // Rounding acts on stored integers, so it is their sign that matters. A stored integer is zero at the bias.
    const Number storedZero(fSource.bias, fSource, *fClient, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    const bool isFloorOrSimplest = fRounding == FXP_ROUND_FLOOR || fRounding == FXP_ROUND_SIMPLEST;
    // At or above zero, floor and rounding to zero both just drop the low bits: a stored 5 without
    // its last bit is 2.5 and gives 2 either way.
    if (fSourceRange.getMin() >= storedZero) {
        if (isFloorOrSimplest || fRounding == FXP_ROUND_ZERO)
            return {FXP_ROUND_FLOOR, FXP_ROUND_ZERO, FXP_ROUND_SIMPLEST};
        if (fRounding == FXP_ROUND_NEAR || fRounding == FXP_ROUND_NEAR_CV) return {FXP_ROUND_NEAR, FXP_ROUND_NEAR_CV};
    } else if (fSourceRange.getMax() <= storedZero) {
        // At or below zero, rounding to zero goes up, as ceiling does: -2.5 gives -2 with both,
        // whereas floor would give -3.
        if (fRounding == FXP_ROUND_CEIL || fRounding == FXP_ROUND_ZERO) return {FXP_ROUND_CEIL, FXP_ROUND_ZERO};
    }
    // The simplest rounding of a floating value is towards zero.
    if (isFloorOrSimplest && !isHalf(fSource)) return {FXP_ROUND_FLOOR, FXP_ROUND_SIMPLEST};
    // Modes without a partner for these signs end here, such as convergent, or floor on a half
    // with negative stored values.
    return {fRounding};
}

MathModesEquivalenceGroup CastOracle::getMathModesEquivalenceGroup() const
{
    return {getEquivalentRoundingModes(), getEquivalentOverflowModes()};
}

std::pair<fxpModeRounding, fxpModeOverflow> CastOracle::getSimplifiedMathModes() const
{
    // The front of each list is the preferred mode, so the order within the lists matters. For
    // example, rounding to zero on an unsigned source that can't overflow becomes floor and wrap.
    // `stepsOf` relies on this to simplify the roundings of a chain.
    return {getEquivalentRoundingModes().front(), getEquivalentOverflowModes().front()};
}

bool CastOracle::isRoundingEquivalentToSimplest() const
{
    return std::ranges::count(getEquivalentRoundingModes(), FXP_ROUND_SIMPLEST) != 0;
}

// Two stages

SplitCastResult CastOracle::getSplitCastInfo() const
{
    // Failures are stored like successes, so the selection runs at most once per oracle.
    if (!fSplitCastResult) fSplitCastResult = calcSplitCastResult();
    return *fSplitCastResult;
}

SplitCastResult CastOracle::calcSplitCastResult() const
{
    if (fClient->isNullClient()) return SplitCastDiagnostic{SplitCastDiagnostic::UnsupportedClient};

    // Any overflow mode other than saturation is passed on as wrap.
    const fxpOperationChoices choices = {fRounding, fOverflow == FXP_OVERFLOW_SATURATE ? fOverflow : FXP_OVERFLOW_WRAP,
                                         2};
    fxpOperationChoices first = choices, second = choices;
    // Starts as the source type; if the selection leaves it so, there is no intermediate stage.
    fxpDataTypeProp intermediate = fSource;
    tssvDiagnosticImpl* error = reportExceptions(*fClient, [&] {
        selectCastIntermediateDataType(*fClient, &intermediate, &first, &second, &fDestination, &fSource, &choices);
    });
    if (error != nullptr) {
        // The diagnostic belongs to this method and must be released. The caller learns only the
        // reason code.
        tssvDiscardDiagnostic(error);
        return SplitCastDiagnostic{SplitCastDiagnostic::SelectionFailed};
    }
    if (sameType(intermediate, fSource)) return SplitCastDiagnostic{SplitCastDiagnostic::NotSplit};
    return SplitCastInfo{fSource,         intermediate,   fDestination,   first.rounding,
                         second.rounding, first.overflow, second.overflow};
}

} // namespace VARNEX
