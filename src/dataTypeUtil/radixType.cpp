#include <ktvarnex/dataTypeUtil/radixType.h>

#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <bit>
#include <cmath>

using mpr::ExactValue;

namespace VARNEX {
namespace {

/// The slope adjustment is quantized to at least this many bits.
constexpr int kShortest = 8;

/// The word lengths from which a selection chooses.
struct Candidates {
    std::shared_ptr<HWIntegerWordLengths> model;
    unsigned int largest;
};

/// The value that a binary-point type holds in place of `aValue`; a scaled double counts as fixed point. Returns a NaN
/// for an infinity, which no word length holds.
double quantize(double aValue, fxpDataTypeProp const& aType, fxpModeRounding aRounding)
{
    if (!std::isfinite(aValue)) return std::nan("");
    return mpr::toDouble(mpr::quantize(aValue, aType, aRounding, FXP_OVERFLOW_SATURATE).value, aType.fixedExponent);
}

/// Tests a word length: gives `fRadixType` that length and the finest exponent that covers the range, and returns
/// whether slope and bias are then exact.
class isWordLengthGoodforRadix final : public WordLengthBasePredicate {
public:
    /// `aFullType` is the input with `aSlope`, normalized.
    isWordLengthGoodforRadix(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType, double aSlope,
                             fxpDataTypeProp const& aFullType, bool aWithTerms, fxpDataTypeProp const& aRadixType);

    bool operator()(unsigned int aWordLength) override;
    /// Sets `fRadixType` in closed form, for an exact slope. Returns false, and leaves the answer to the search, unless
    /// the range fits both 53 bits and one of the candidates.
    bool settle(Candidates const& aCandidates);
    /// Raises the exponent as long as slope and bias stay exact.
    void trim();

    fxpDataTypeProp fRadixType;
    double fLow, fHigh;   ///< the range to hold
    double fSlope, fBias; ///< to hold exactly
    double fHeldSlope = 0.0, fHeldBias = 0.0;

private:
    bool holds(Integer const& aStored, fxpDataTypeProp const& aType) const;
    bool holdsRange() const;

    VarnexClientInterface const& fClient;
    bool const fWithTerms;
    fxpDataTypeProp fFullType;
    fxpDataTypeProp fTermType; ///< the same without a bias
    Integer const fMin, fMax;  ///< its stored integers
};

isWordLengthGoodforRadix::isWordLengthGoodforRadix(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                                                   double aSlope, fxpDataTypeProp const& aFullType, bool aWithTerms,
                                                   fxpDataTypeProp const& aRadixType)
    : fRadixType(aRadixType), fSlope(fxpScalbn(aInType.fixedExponent, aSlope)), fBias(aInType.bias), fClient(aClient),
      fWithTerms(aWithTerms), fFullType(aFullType), fTermType(aInType), fMin(mpr::minStored<Integer>(aInType)),
      fMax(mpr::maxStored<Integer>(aInType))
{
    fTermType.slopeAdjustmentFactor = aSlope;
    fTermType.bias = 0.0;

    const auto valueOf = [&](Integer const& aStored, fxpDataTypeProp const& aType) {
        return mpr::toDouble(aStored, aType.fixedExponent) * aType.slopeAdjustmentFactor + aType.bias;
    };
    fLow = valueOf(fMin, fFullType);
    fHigh = valueOf(fMax, fFullType);
    if (fWithTerms) {
        fLow = std::min(fLow, valueOf(fMin, fTermType));
        fHigh = std::max(fHigh, valueOf(fMax, fTermType));
    }
    fRadixType.isSigned = fLow < 0.0;
    if (fHigh < fSlope && fLow < 0.0) fSlope = -fSlope;
}

/// Returns whether the radix type holds a value: it does if a word that is one bit longer gives the same cast result.
bool isWordLengthGoodforRadix::holds(Integer const& aStored, fxpDataTypeProp const& aType) const
{
    fxpDataTypeProp wider = fRadixType;
    if (unsigned(fRadixType.wordLength) < fClient.getMaxSupportedWordLength()) ++wider.wordLength;

    // The scaled value is limited before the bias is added, unlike in a cast: a short type rounds its slope coarsely,
    // which can make the scaled value too large.
    Integer scaled;
    castStoredViaNetSlope(getNullClient(), scaled, wider, aStored, withoutBias(aType), FXP_ROUND_NEAR,
                          FXP_OVERFLOW_SATURATE);
    const Integer bias = mpr::quantize(aType.bias, wider, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
    const Integer sum = mpr::fit(scaled + bias, wider, FXP_OVERFLOW_SATURATE).value;
    return mpr::fit(sum, fRadixType, FXP_OVERFLOW_SATURATE).event == mpr::Event::none;
}

bool isWordLengthGoodforRadix::holdsRange() const
{
    return holds(fMax, fFullType) && holds(fMin, fFullType) &&
           (!fWithTerms || (holds(fMax, fTermType) && holds(fMin, fTermType)));
}

bool isWordLengthGoodforRadix::operator()(unsigned int aWordLength)
{
    if (aWordLength <= unsigned(isSigned(fRadixType))) return false;
    fRadixType.wordLength = int(aWordLength);
    // A range beyond the doubles is taken from the word, with one more bit for the slope adjustment.
    fRadixType.fixedExponent =
        std::isfinite(fLow) && std::isfinite(fHigh)
            ? std::max(fxpBestPrecisionExponent(fHigh, &fRadixType), fxpBestPrecisionExponent(fLow, &fRadixType))
            : int(magnitudeTop(fFullType) + 1 - magnitudeBits(fRadixType));
    if (!holdsRange()) ++fRadixType.fixedExponent;
    fHeldSlope = quantize(fSlope, fRadixType, FXP_ROUND_NEAR);
    fHeldBias = quantize(fBias, fRadixType, FXP_ROUND_NEAR);
    return fHeldSlope == fSlope && fHeldBias == fBias;
}

bool isWordLengthGoodforRadix::settle(Candidates const& aCandidates)
{
    if (fRadixType.wordLength < kShortest || fSlope == 0.0 || !std::isfinite(fLow) || !std::isfinite(fHigh))
        return false;
    // `unit` is the exponent of the largest power of two that divides both slope and bias.
    const auto unitOf = [](double aValue) {
        const ExactValue exact = mpr::exactFloat(aValue);
        return int(exact.value.trailingZeros() + exact.type.fixedExponent);
    };
    const int unit = fBias == 0.0 ? unitOf(fSlope) : std::min(unitOf(fSlope), unitOf(fBias));
    const double low = std::ldexp(fLow, -unit), high = std::ldexp(fHigh, -unit);
    if (!(std::max(-low, high) < 0x1p53)) return false;

    const auto bitsOf = [](double aInteger) {
        const auto integer = std::int64_t(aInteger);
        return unsigned(std::bit_width(std::uint64_t(integer < 0 ? ~integer : integer)));
    };
    const unsigned int needed = std::max(bitsOf(low), bitsOf(high)) + isSigned(fRadixType);
    const unsigned int length =
        aCandidates.model->getContainerWordLength(std::max(needed, unsigned(fRadixType.wordLength)), HW_CONTAINER_ANY);
    if (length > aCandidates.largest) return false;
    fRadixType.wordLength = int(length);
    fRadixType.fixedExponent = unit;
    return true;
}

void isWordLengthGoodforRadix::trim()
{
    // If slope and bias are both 0, the loop below would never end.
    if (std::isnan(fHeldBias) || fHeldSlope != fSlope || (fSlope == 0.0 && fHeldBias == 0.0)) return;
    for (fxpDataTypeProp coarser = fRadixType;; fRadixType = coarser) {
        ++coarser.fixedExponent;
        if (quantize(fSlope, coarser, FXP_ROUND_FLOOR) != fSlope ||
            quantize(fHeldBias, coarser, FXP_ROUND_NEAR) != fHeldBias)
            return;
    }
}

void select(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType, fxpDataTypeProp aInType,
            Candidates const& aCandidates, bool aWithTerms, fxpSelectRadixTypeConditions* aConditions)
{
    *aOutType = aInType;
    if (!isFixedPoint(aInType) && !isScaledDouble(aInType)) return;
    *aOutType = toBinaryPoint(aInType);
    if (isBinaryPoint(aInType)) return;

    fxpDataTypeProp slopeType = *aOutType;
    slopeType.mode = FXP_MODE_FIXPT;
    slopeType.wordLength = std::max(aInType.wordLength, kShortest);
    slopeType.fixedExponent = fxpBestPrecisionExponent(aInType.slopeAdjustmentFactor, &slopeType);
    const double slope =
        mpr_quantize(aClient, aInType.slopeAdjustmentFactor, slopeType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    if (slope != aInType.slopeAdjustmentFactor && aConditions != nullptr)
        *aConditions = fxpSelectRadixTypeConditions(*aConditions | FXP_RADIX_SLOPE_INEXACT);
    fxpDataTypeProp full = aInType;
    full.slopeAdjustmentFactor = slope;
    slopeNormalize(aClient, &full);

    isWordLengthGoodforRadix predicate(aClient, aInType, slope, full, aWithTerms, *aOutType);
    const unsigned int length = unsigned(aInType.wordLength);
    const bool isMultiWord = aCandidates.model->isMultiWord(length);
    // An input that is one bit longer than the largest candidate is still tested; a longer one keeps its word.
    if (length <= aCandidates.largest + 1 &&
        (isMultiWord || slope != aInType.slopeAdjustmentFactor || !predicate.settle(aCandidates))) {
        if (isMultiWord) {
            predicate(length);
        } else if (aCandidates.model->find_first(length, predicate) >= aCandidates.largest) {
            // Even the longest word may not hold the bias exactly, so search again with the bias as rounded there.
            predicate.fBias = predicate.fHeldBias;
            aCandidates.model->find_first(length, predicate);
        }
        predicate.trim();
    }
    *aOutType = predicate.fRadixType;
}

Candidates candidatesOf(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                        fxpProdHardware const* aHardware)
{
    fxpProdHardware const& hardware = aHardware == nullptr ? hardwareOf(aClient) : *aHardware;
    std::shared_ptr<HWIntegerWordLengths> const& model = hardware.getHWIntegerWordlengths();
    if (!hardware.isHWDeviceTypeMicropcessor()) return {model, aClient.getMaxSupportedWordLength()};
    return {model, std::max(unsigned(aInType.wordLength), model->getBitsPerLargestInteger())};
}

Candidates allUpTo(unsigned int aLargest, fxpDataTypeProp const& aInType)
{
    const auto model = std::make_shared<AsicIntegerWordLengths>();
    model->addNewWordLength(aLargest);
    return {model, std::max(unsigned(aInType.wordLength), aLargest)};
}

} // namespace

void selectRadixDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType, fxpDataTypeProp const* aInType,
                         fxpProdHardware const* aHardware, fxpSelectRadixTypeConditions* aConditions)
{
    select(aClient, aOutType, *aInType, candidatesOf(aClient, *aInType, aHardware), false, aConditions);
}

void selectRadixDataType_WithTerms(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                   fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware)
{
    select(aClient, aOutType, *aInType, candidatesOf(aClient, *aInType, aHardware), true, nullptr);
}

void selectRadixDataTypeMax(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType, fxpDataTypeProp const* aInType)
{
    select(aClient, aOutType, *aInType, allUpTo(longestWordOf(aClient), *aInType), false, nullptr);
}

void selectRadixDataTypeMaxWL(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType, fxpDataTypeProp const* aInType)
{
    select(aClient, aOutType, *aInType, allUpTo(FXP_MAX_BITS + 1, *aInType), false, nullptr);
}

} // namespace VARNEX

tssvDiagnosticImpl* fxpSelectRadixDataType(VarnexClientInterface* aClient, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aInType, fxpSelectRadixTypeConditions* aConditions)
{
    return reportExceptions(*aClient, [&] {
        VARNEX::selectRadixDataType(*aClient, aOutType, aInType, aClient->getProductionHardware(), aConditions);
    });
}

tssvDiagnosticImpl* fxpSelectRadixDataTypeMax(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                              fxpDataTypeProp const* aInType)
{
    return reportExceptions(aClient, [&] { VARNEX::selectRadixDataTypeMax(aClient, aOutType, aInType); });
}

bool fxpRadixUnsignedCastMayOverflow(fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                     fxpModeRounding_tag aRounding)
{
    const std::int64_t up = std::int64_t{aInType->fixedExponent} - aOutType->fixedExponent;
    const std::int64_t room = magnitudeBits(*aOutType);
    const std::int64_t need = magnitudeBits(*aInType) + up;
    return room < need || (room == need && up < 0 && canRoundUp(aRounding));
}

bool fxpRadixCastMayOverflow(fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                             fxpModeRounding_tag aRounding, fxpModeOverflow_tag aOverflow)
{
    if (aOverflow != FXP_OVERFLOW_SATURATE) return false;
    return !isFixedPointOrBoolean(*aOutType) || !isFixedPointOrBoolean(*aInType) ||
           (isSigned(*aInType) && !isSigned(*aOutType)) ||
           fxpRadixUnsignedCastMayOverflow(aOutType, aInType, aRounding);
}
