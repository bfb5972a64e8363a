#include "dataTypeUtil/SlopeSearch.h"

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "tools/slopeQuantizationBits.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cstdio>
#include <utility>

namespace VARNEX {

using NumericUtilities::ScaledStoredInteger;
using NumericUtilities::storedIntegerMul;

static double quantize(double aValue, fxpDataTypeProp const& aType, fxpModeRounding aRounding)
{
    return mpr_quantize(getNullClient(), aValue, aType, aRounding, FXP_OVERFLOW_SATURATE);
}

static fxpDataTypeProp bestPrecisionType(double aValue, bool aIsSigned, int aWordLength)
{
    fxpDataTypeProp type = makeFixedPoint(aIsSigned, aWordLength);
    type.fixedExponent = fxpBestPrecisionExponent(aValue, &type);
    return type;
}

QuantizedSlope nearestSlope(double aSlopeAdjustment, fxpDataTypeProp const& aInputType)
{
    fxpDataTypeProp type = toStoredIntegerType(aInputType);
    // A signed one-bit type has no positive value: the constant would be 0, and so would every product.
    if (magnitudeBits(type) == 0) ++type.wordLength;
    type.fixedExponent = fxpBestPrecisionExponent(aSlopeAdjustment, &type);
    return {type, quantize(aSlopeAdjustment, type, FXP_ROUND_NEAR)};
}

/// Calls `aVisit` with each examined input and its rounded product with aValue * 2^aExponent, until it returns false.
/// `aValue` is first truncated to a stored integer of `aType`.
template <class Visit>
static void forEachProduct(ExaminedIntegers const& aExamined, fxpDataTypeProp const& aType, double aValue,
                           int aExponent, Visit&& aVisit)
{
    if (aType.wordLength > 64) fl_diag_terminate("aQuantDtp.getUWordLength() <= 64U", __FILE__, __LINE__, __func__);
    const auto word = std::uint64_t(fxpScalbn(-aType.fixedExponent, aValue));
    const int shift = aExponent + aType.fixedExponent;
    for (ScaledStoredInteger const& examined : aExamined.fValues)
        if (!aVisit(examined, storedIntegerMul(examined.storedInteger(), word, shift, aExamined.fRounding))) return;
}

std::uint64_t getMagnitudeErrorFromIdeal(ExaminedIntegers const& aExamined, QuantizedSlope const& aConstant,
                                         int aExponent, std::uint64_t aLimit)
{
    // Normalizing turns a constant that was rounded up to 2 into 1 * 2^1. If its type has a single magnitude bit, of
    // weight 2, that 1 truncates to 0 and the candidate never wins. Keep this: it decides constants in generated code.
    const NormalizedScaling scaling(aConstant.value, aExponent, 0.0);
    std::uint64_t sum = 0;
    forEachProduct(aExamined, aConstant.type, scaling.SlopeAdjustmentFactor(), scaling.FixedExponent(),
                   [&](ScaledStoredInteger const& aIdeal, std::int64_t aProduct) {
                       const auto difference = std::uint64_t(aIdeal.roundedValue()) - std::uint64_t(aProduct);
                       const std::uint64_t error = std::min(difference, -difference);
                       if (__builtin_add_overflow(sum, error, &sum)) sum = kWorstError;
                       return sum <= aLimit && sum != kWorstError;
                   });
    return sum;
}

/// Whether some product with the constant needs more bits than the exact product.
static bool canPotentiallyCauseOverflow(ExaminedIntegers const& aExamined, QuantizedSlope const& aConstant)
{
    const auto range = [](std::int64_t aValue) { return magnitude(pow2AwayFromZero(aValue)); };
    bool can = false;
    forEachProduct(aExamined, aConstant.type, aConstant.value, aExamined.fNetSlope.FixedExponent(),
                   [&](ScaledStoredInteger const& aIdeal, std::int64_t aProduct) {
                       can = range(aProduct) > range(aIdeal.roundedValue());
                       return !can;
                   });
    return can;
}

/// The number of points of an exhaustive scan, and the budget of a refinement.
static std::uint64_t perfectScanSize()
{
    // `linspaceRoundedUnique` accepts at most 2^15 points.
    const int bits = std::clamp(TSFEAT_SlopeQuantization_NumBitsPerfect->value(), 0, 15);
    return (std::uint64_t{1} << bits) - 1;
}

namespace {

struct Candidate : QuantizedSlope {
    std::uint64_t error;
};
using CandidatePair = std::pair<Candidate, Candidate>;

Candidate const& higher(CandidatePair const& aPair)
{
    return aPair.first.value > aPair.second.value ? aPair.first : aPair.second;
}
Candidate const& lower(CandidatePair const& aPair)
{
    return aPair.first.value > aPair.second.value ? aPair.second : aPair.first;
}
/// Returns the candidate with the smaller error, or else the shorter one, or else the first.
Candidate const& better(Candidate const& aFirst, Candidate const& aSecond)
{
    if (aFirst.error != aSecond.error) return aFirst.error < aSecond.error ? aFirst : aSecond;
    return aFirst.type.wordLength > aSecond.type.wordLength ? aSecond : aFirst;
}

std::uint64_t errorOf(ExaminedIntegers const& aExamined, Candidate const& aCandidate, std::uint64_t aLimit)
{
    return getMagnitudeErrorFromIdeal(aExamined, aCandidate, aExamined.fNetSlope.FixedExponent(), aLimit);
}

/// Tries word lengths from the input's own upwards, and at each one the two constants next to the slope.
class Search {
public:
    Search(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInputType, ExaminedIntegers aExamined)
        : fInputType(aInputType), fExamined(std::move(aExamined)), fSlope(fExamined.fNetSlope.SlopeAdjustmentFactor()),
          fScansAll((TSFEAT_BetterSlopeQuantization->value() & SlopeQuantization::kNoFullScan) == 0 &&
                    aInputType.wordLength <= TSFEAT_SlopeQuantization_NumBitsPerfect->value())
    {
        HWIntegerWordLengths& model = *hardwareOf(aClient).getHWIntegerWordlengths();
        const unsigned int nominal = model.getBitsPerNominalInteger(), largest = model.getBitsPerLargestInteger();
        const bool usesLargest = (TSFEAT_BetterSlopeQuantization->value() & SlopeQuantization::kLevel) ==
                                 SlopeQuantization::kLevelLargestInteger;
        fLongest = longestWord(model, usesLargest ? largest : nominal);
        fLongestForInt = longestWord(model, nominal);
    }

    QuantizedSlope run();

private:
    int longestWord(HWIntegerWordLengths& aModel, unsigned int aHardwareWord) const;
    bool fitsOneMoreBit(int aBits) const;
    double distanceAtEnds(double aValue) const;
    CandidatePair candidatesAt(ExaminedIntegers const& aExamined, int aWordLength) const;
    /// Whether both candidates may be scored on every input, as a last resort when no constant is exact.
    bool canScan(CandidatePair const& aPair) const
    {
        return fScansAll && std::max(aPair.first.type.wordLength, aPair.second.type.wordLength) <= fLongestForInt;
    }
    CandidatePair bestOf(CandidatePair const& aNew, CandidatePair const& aBest) const;
    Candidate rescored(ExaminedIntegers const& aExamined, Candidate aCandidate) const;

    fxpDataTypeProp const fInputType;
    ExaminedIntegers fExamined;
    double const fSlope;
    bool const fScansAll; ///< the input is short enough to sum the errors of all its values
    int fLongest;         ///< the longest word that an exact constant may have
    int fLongestForInt;   ///< the limit for an inexact one, derived from the target's int
};

/// Returns the longest constant whose products fit `aHardwareWord` bits, or twice the input's length if that is more.
int Search::longestWord(HWIntegerWordLengths& aModel, unsigned int aHardwareWord) const
{
    const int input = fInputType.wordLength;
    const int cap = std::min(int(aModel.getBitsPerLargestInteger()), input > 16 ? 32 : 50);
    int bits = int(aHardwareWord) - input;
    if (int(aHardwareWord / 2) < input)
        bits = std::max(int(aModel.getContainerWordLength(unsigned(2 * input), HW_CONTAINER_ANY)) - input, input);
    return std::min(cap, bits < cap && fitsOneMoreBit(bits) ? bits + 1 : bits);
}

/// Whether a constant of aBits + 1 bits still gives products that are at most `aBits` longer than the input.
bool Search::fitsOneMoreBit(int aBits) const
{
    const fxpDataTypeProp type = bestPrecisionType(fSlope, isSigned(fInputType), aBits + 1);
    const auto word = std::uint64_t(fxpScalbn(-type.fixedExponent, quantize(fSlope, type, FXP_ROUND_CEIL)));
    const std::uint64_t power = std::uint64_t{1} << aBits;
    const std::uint64_t largestInput = (std::uint64_t{1} << fInputType.wordLength) - 1;
    return word <= power + (isSigned(fInputType) ? 0 : (power - 1) / largestInput);
}

/// The larger error of the constant's unrounded products at the two ends of the range.
double Search::distanceAtEnds(double aValue) const
{
    const NormalizedScaling scaling(aValue, fExamined.fNetSlope.FixedExponent(), 0.0);
    const auto distance = [&](ScaledStoredInteger const& aEnd) {
        return aEnd.distanceTo(ScaledStoredInteger(aEnd.storedInteger(), scaling, fExamined.fRounding));
    };
    return std::max(distance(fExamined.fMax), distance(fExamined.fMin));
}

/// Scores the two constants of a word length that enclose the slope, and returns the better one first.
CandidatePair Search::candidatesAt(ExaminedIntegers const& aExamined, int aWordLength) const
{
    const fxpDataTypeProp type = bestPrecisionType(fSlope, isSigned(fInputType), aWordLength);
    Candidate high = {{type, quantize(fSlope, type, FXP_ROUND_CEIL)}, kWorstError};
    Candidate low = {{type, quantize(fSlope, type, FXP_ROUND_FLOOR)}, kWorstError};
    if (!(high.value > 0.0)) return {high, low}; // a signed word of one bit

    const bool lowCounts = low.value != 0.0;
    const double highDistance = distanceAtEnds(high.value), lowDistance = lowCounts ? distanceAtEnds(low.value) : 0.0;
    const bool lowIsCloser = lowCounts && lowDistance < highDistance;
    // Constants that are off by this many output units at the ends of the range are not worth scoring.
    const double near = fScansAll ? 1024.0 : 1.0;
    if (highDistance < near || (lowCounts && lowDistance < near)) {
        const std::uint64_t limit = fScansAll ? kWorstError : 0;
        high.error = errorOf(aExamined, high, limit);
        low.error = lowCounts ? errorOf(aExamined, low, limit) : std::max(high.error, high.error + 1);
    }
    const bool lowWins = low.error < high.error || (low.error == high.error && lowIsCloser);
    return lowWins ? CandidatePair{low, high} : CandidatePair{high, low};
}

/// Returns the best constants so far, the one above the slope first; on a tie the earlier, shorter one stays. The one
/// above also stays if a product with the better new candidate needs more bits than the exact product.
CandidatePair Search::bestOf(CandidatePair const& aNew, CandidatePair const& aBest) const
{
    if (!canScan(aNew)) return aBest;
    const bool keepsHigh =
        aBest.first.error <= higher(aNew).error || canPotentiallyCauseOverflow(fExamined, aNew.first);
    return {keepsHigh ? aBest.first : higher(aNew),
            aBest.second.error <= lower(aNew).error ? aBest.second : lower(aNew)};
}

/// Sums a candidate's errors over `aExamined`. One that is too long or can overflow gets the worst error.
Candidate Search::rescored(ExaminedIntegers const& aExamined, Candidate aCandidate) const
{
    const bool isUsable =
        aCandidate.type.wordLength <= fLongestForInt && !canPotentiallyCauseOverflow(aExamined, aCandidate);
    aCandidate.error = isUsable ? errorOf(aExamined, aCandidate, kWorstError) : kWorstError;
    return aCandidate;
}

void printFailure(ExaminedIntegers const& aExamined)
{
    if ((TSTH_NetSlopeQuantizerDebugging->value() & 2) == 0) return;
    std::printf("Failed to find quantization\nStored Integers Examined:\n%s",
                aExamined.getStoredIntegerString().c_str());
}

QuantizedSlope Search::run()
{
    const QuantizedSlope nearest = nearestSlope(fSlope, fInputType);
    if (fExamined.fMin.isRoundedZero() && fExamined.fMax.isRoundedZero()) return nearest;
    const Candidate fallback = {nearest, kWorstError};
    CandidatePair best = {fallback, fallback};

    // First pass: find the shortest constant that is exact on the initial samples.
    int length = fInputType.wordLength;
    CandidatePair found = best;
    for (; length <= fLongest; ++length) {
        found = candidatesAt(fExamined, length);
        best = bestOf(found, best);
        if (found.first.error == 0) break;
    }

    // Second pass: go on from that length with more samples, the inputs whose products lie closest to a rounding
    // boundary.
    if (length <= fLongest) {
        const auto drift = [&] {
            return std::max(distanceAtEnds(found.first.value), distanceAtEnds(found.second.value));
        };
        fExamined = fExamined.refined(std::min(0.2, drift()), perfectScanSize());
        CandidatePair refinedBest = {rescored(fExamined, higher(found)), rescored(fExamined, lower(found))};
        bool mayRefineAgain = true;
        for (; length <= fLongest; ++length) {
            found = candidatesAt(fExamined, length);
            refinedBest = bestOf(found, refinedBest);
            if (found.first.error != 0) continue;
            if (!mayRefineAgain || fExamined.span() <= perfectScanSize()) return found.first;

            // The samples were chosen for the first pass's constants: check this one on samples of its own.
            ExaminedIntegers more = fExamined.refined(drift(), perfectScanSize());
            if (candidatesAt(more, length).first.error == 0) return found.first;
            fExamined = std::move(more);
            mayRefineAgain = false;
        }
        printFailure(fExamined);
        Candidate const& result = better(refinedBest.first, refinedBest.second);
        if (fScansAll && result.error != kWorstError) return result;
    }

    // No constant is exact: take the one with the least error over the whole range.
    printFailure(fExamined);
    if (!canScan(best)) return fallback;
    const ExaminedIntegers all(fExamined.fNetSlope, fExamined.fRounding, fExamined.fMin.storedInteger(),
                               fExamined.fMax.storedInteger(), std::size_t(perfectScanSize()));
    return better(better(rescored(all, fallback), rescored(all, best.first)), rescored(all, best.second));
}

} // namespace

QuantizedSlope searchSlope(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInputType,
                           ExaminedIntegers aExamined)
{
    return Search(aClient, aInputType, std::move(aExamined)).run();
}

} // namespace VARNEX
