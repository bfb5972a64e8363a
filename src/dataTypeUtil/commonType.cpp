#include <ktvarnex/dataTypeUtil/commonType.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/BoundedResultCache.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/referenceScaling.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/deploymentSize.h>
#include <ktvarnex/dataTypeUtil/radixType.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/dataTypeUtil/typeRelations.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

using VARNEX::FxpVector;

namespace {

struct Overcoat {
    fxpDataTypeProp type;
    int flags;
};
BoundedResultCache<Overcoat> gOvercoats;

fxpDataTypeProp normalized(fxpDataTypeProp const& aType)
{
    fxpDataTypeProp type = withoutBoolean(aType);
    fxpChangeScaledDoubleToFixpt(&type);
    return type;
}

// `Inputs` is an `FxpVector` or, for a pair of types, a `std::array`, which needs no allocation.

/// Returns the input with the largest maximum. On a tie a signed input wins over an unsigned one, else the first.
template <class Inputs> fxpDataTypeProp findFurthest(Inputs const& aInputs)
{
    fxpDataTypeProp furthest = normalized(aInputs[0]);
    for (fxpDataTypeProp const& input : aInputs) {
        const fxpDataTypeProp type = normalized(input);
        const int order = fxpGreaterPositiveRangeDtp(&furthest, &type);
        if (order < 0 || (order == 0 && !isSigned(furthest) && isSigned(type))) furthest = type;
    }
    return furthest;
}

template <class Inputs> CommonScaling scalingOf(VarnexClientInterface const& aClient, Inputs const& aInputs)
{
    CommonScaling common;
    std::optional<fxpDataTypeProp> first;
    bool isShared = true;
    for (fxpDataTypeProp const& input : aInputs) {
        common.promotion = combine(common.promotion, DatatypeRules::promotionOf(&aClient, input));
        common.isAllBoolean = common.isAllBoolean && isBoolean(input);
        if (isScaledDouble(input)) common.mode = FXP_MODE_SCALED_DOUBLE;

        const fxpDataTypeProp type = withoutBoolean(input);
        if (!first) first = type;
        isShared = isShared && sameSlopeAndBias(type, *first);
    }
    if (first) common.reference = isShared ? *first : findFurthest(aInputs);
    return common;
}

/// The bits that the inputs occupy in the scaling of the reference. A "top" is the exponent of a most significant bit.
struct Extent {
    std::int64_t lowest = std::numeric_limits<std::int64_t>::max();
    std::int64_t signedTop = std::numeric_limits<std::int64_t>::min();
    std::int64_t unsignedTop = std::numeric_limits<std::int64_t>::min();
    int widest = 0;         ///< the longest word among the inputs as given
    int widestRescaled = 0; ///< the longest after rescaling; 0 if no input needed it

    bool isSigned() const { return signedTop != std::numeric_limits<std::int64_t>::min(); }
    bool isTopUnsigned() const { return unsignedTop >= signedTop; }
    /// An unsigned input at the top costs a signed result one more bit.
    std::int64_t top() const { return isTopUnsigned() ? unsignedTop + isSigned() : signedTop; }
};

struct Word {
    std::int64_t length, exponent;
    bool isSigned;

    /// Drops least significant bits until the word has at most `aLongest`.
    void limit(std::int64_t aLongest, int& aFlags)
    {
        if (length <= aLongest) return;
        aFlags |= OVERCOAT_PRECISION_LOST;
        exponent += length - aLongest;
        length = aLongest;
    }
};

/// Replaces a type by one that covers it and has the slope and bias of the reference.
tssvDiagnosticImpl* rescale(VarnexClientInterface& aClient, fxpDataTypeProp& aType, fxpDataTypeProp const& aReference)
{
    aType.slopeAdjustmentFactor /= aReference.slopeAdjustmentFactor;
    aType.bias = (aType.bias - aReference.bias) / aReference.slopeAdjustmentFactor;
    return reportExceptions(aClient, [&] {
        VARNEX::slopeNormalize(aClient, &aType);
        VARNEX::selectRadixDataTypeMaxWL(aClient, &aType, &aType);
    });
}

template <class Inputs>
tssvDiagnosticImpl* measure(VarnexClientInterface& aClient, Inputs const& aInputs, fxpDataTypeProp const& aReference,
                            Extent& aExtent, int& aFlags)
{
    for (fxpDataTypeProp const& input : aInputs) {
        const fxpDataTypeProp type = withoutBoolean(input);
        Word word = {type.wordLength, type.fixedExponent, isSigned(type)};
        aExtent.widest = std::max(aExtent.widest, type.wordLength);
        if (!sameSlopeAndBias(type, aReference)) {
            fxpDataTypeProp covering = normalized(type);
            tssvDiagnosticImpl* const diagnostic = rescale(aClient, covering, aReference);
            if (diagnostic != nullptr || aClient.getHoldErrorFlag()) return diagnostic;
            word = {covering.wordLength, covering.fixedExponent, isSigned(covering)};
            word.limit(FXP_MAX_BITS, aFlags);
            aExtent.widestRescaled = std::max(aExtent.widestRescaled, int(word.length));
        }
        std::int64_t& top = word.isSigned ? aExtent.signedTop : aExtent.unsignedTop;
        top = std::max(top, word.length - 1 + word.exponent);
        aExtent.lowest = std::min(aExtent.lowest, word.exponent);
    }
    return nullptr;
}

/// The output of a sum is as long as its longest input, and drops the least significant bits that don't fit.
Word sumOutput(VarnexClientInterface const& aClient, Extent const& aExtent)
{
    fxpProdHardware const& hardware = hardwareOf(aClient);
    const std::int64_t longest = std::min<std::int64_t>(longestWordOf(aClient), FXP_MAX_BITS);
    std::int64_t length = aExtent.widest;
    if (length < longest) length = std::max(length, std::min<std::int64_t>(aExtent.widestRescaled, longest));
    if (!hardware.isHWDeviceTypeASIC()) length = containerOf(hardware, int(length));
    length = std::min<std::int64_t>(length, aClient.getMaxSupportedWordLength());
    return {length, std::max(aExtent.top() - length + 1, aExtent.lowest), aExtent.isSigned()};
}

/// Shortens a word to what the target allows, then rounds its length up to one of the target's integers.
void shrink(VarnexClientInterface const& aClient, Word& aWord, Extent const& aExtent, OvercoatOptions const& aOptions,
            int& aFlags)
{
    fxpProdHardware const& hardware = hardwareOf(aClient);
    const std::int64_t longest = std::min<std::int64_t>(longestWordOf(aClient), FXP_MAX_BITS);
    // If an input is longer than the target's largest integer, the result may be too.
    const std::int64_t allowed = longest <= 0 ? aExtent.widest : aExtent.widest <= longest ? longest : FXP_MAX_BITS;
    if (aWord.length > allowed && aWord.isSigned && aExtent.isTopUnsigned() && aExtent.widestRescaled == 0 &&
        !aOptions.getPreserveRange()) {
        aWord.isSigned = false;
        --aWord.length;
        aFlags |= OVERCOAT_SIGN_LOST;
    }
    aWord.limit(allowed, aFlags);
    if (!hardware.isHWDeviceTypeASIC()) {
        const std::int64_t least =
            aOptions.getMinSizeIsInt() ? hardware.getHWIntegerWordlengths()->getBitsPerNominalInteger() : 0;
        aWord.length = std::max<std::int64_t>(containerOf(hardware, int(aWord.length)), least);
    }
    aWord.length = std::min<std::int64_t>(aWord.length, FXP_MAX_BITS);
}

/// Writes `aType` last, because it may be the same object as an input.
template <class Inputs>
tssvDiagnosticImpl* compute(VarnexClientInterface& aClient, Inputs const& aInputs, OvercoatOptions const& aOptions,
                            fxpDataTypeProp& aType, int& aFlags)
{
    const CommonScaling common = scalingOf(aClient, aInputs);
    if (common.promotion.needPromoteToFloat()) {
        aType = DatatypeRules::floatingType(common.promotion.priority);
        return nullptr;
    }
    if (common.isAllBoolean && (aInputs.size() == 0 || !aOptions.getSumSpecialMode())) {
        aType = kBooleanType;
        return nullptr;
    }
    Extent extent;
    tssvDiagnosticImpl* const diagnostic = measure(aClient, aInputs, common.reference, extent, aFlags);
    if (diagnostic != nullptr || aClient.getHoldErrorFlag()) return diagnostic;
    Word word = {extent.top() - extent.lowest + 1, extent.lowest, extent.isSigned()};
    if (aOptions.getSumSpecialMode()) {
        word = sumOutput(aClient, extent);
    } else {
        if (aOptions.getShrinkSizeToHW()) shrink(aClient, word, extent, aOptions, aFlags);
        if (aOptions.getLimitToMaxBits()) word.limit(FXP_MAX_BITS, aFlags);
    }
    aType = makeType(common.mode, word.isSigned, int(word.length), int(word.exponent),
                     common.reference.slopeAdjustmentFactor, common.reference.bias);
    return nullptr;
}

/// Only pairs that need the slow rescaling are cached. A cached result may depend on the client's hardware alone, and
/// an invalid slope must be reported on every call.
template <class Inputs> bool isWorthRemembering(VarnexClientInterface const& aClient, Inputs const& aInputs)
{
    if (aInputs.size() != 2 || sameSlopeAndBias(aInputs[0], aInputs[1])) return false;
    const auto isFixed = [](fxpDataTypeProp const& aType) {
        return isFixedPointOrScaledDouble(aType) || isBoolean(aType);
    };
    const double ratio = aInputs[0].slopeAdjustmentFactor / aInputs[1].slopeAdjustmentFactor;
    return isFixed(aInputs[0]) && isFixed(aInputs[1]) && ratio > 0.0 && std::isfinite(ratio) &&
           aClient.getMaxSupportedWordLength() == unsigned(FXP_MAX_BITS) && !aClient.isNullClient();
}

template <class Inputs>
tssvDiagnosticImpl* computeOnce(VarnexClientInterface& aClient, Inputs const& aInputs, OvercoatOptions const& aOptions,
                                fxpDataTypeProp& aType, int& aFlags)
{
    const TypePairKey key(hardwareOf(aClient), aInputs[0], aInputs[1], aOptions.getOptions());
    if (const std::optional<Overcoat> known = gOvercoats.lookup(key)) {
        aType = known->type;
        aFlags = known->flags;
        return nullptr;
    }
    tssvDiagnosticImpl* const diagnostic = compute(aClient, aInputs, aOptions, aType, aFlags);
    if (diagnostic == nullptr && !aClient.getHoldErrorFlag()) gOvercoats.insert(key, {aType, aFlags});
    return diagnostic;
}

template <class Inputs>
tssvDiagnosticImpl* select(VarnexClientInterface& aClient, Inputs const& aInputs, OvercoatOptions const& aOptions,
                           fxpDataTypeProp* aType, int* aFlags)
{
    int flags = 0;
    tssvDiagnosticImpl* diagnostic = nullptr;
    if (!aClient.getHoldErrorFlag())
        diagnostic = isWorthRemembering(aClient, aInputs) ? computeOnce(aClient, aInputs, aOptions, *aType, flags)
                                                          : compute(aClient, aInputs, aOptions, *aType, flags);
    if (diagnostic != nullptr || aClient.getHoldErrorFlag()) *aType = makeFixedPoint(true, 16);
    if (aFlags != nullptr) *aFlags = flags;
    return diagnostic;
}

} // namespace

CommonScaling findCommonScaling(VarnexClientInterface const& aClient, FxpVector<fxpDataTypeProp> const& aInputs)
{
    return scalingOf(aClient, aInputs);
}

tssvDiagnosticImpl* fxpDataTypeOvercoatProps::getOvercoatDataType(fxpDataTypeProp* aType, int* aFlags) const
{
    return select(fClient, fInputs, fOptions, aType, aFlags);
}

tssvDiagnosticImpl* fxpGetOvercoatForBinPtPair(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                               fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                               OvercoatOptions const* aOptions, int* aFlags)
{
    VarnexClientInterface& client = clientOrNullClient(aBlock);
    if (sameType(*aFirst, *aSecond) && (!isHalf(*aFirst) || client.getSupportStrictHalf())) {
        *aOutType = *aFirst;
        return nullptr;
    }
    return select(client, std::array{*aFirst, *aSecond}, *aOptions, aOutType, aFlags);
}

tssvDiagnosticImpl* fxpSelectRelopDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                           OvercoatOptions const* aOptions, int* aFlags)
{
    int flags = 0;
    tssvDiagnosticImpl* const diagnostic =
        fxpGetOvercoatForBinPtPair(aBlock, aOutType, aFirst, aSecond, aOptions, &flags);
    if (aFlags != nullptr) *aFlags = flags;
    return diagnostic;
}

tssvDiagnosticImpl* fxpSelectSaturateCompareType(VarnexClientInterface* aClient, fxpDataTypeProp* aOutType,
                                                 fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                 int* aFlags)
{
    if (sameType(*aFirst, *aSecond)) {
        *aOutType = *aFirst;
        return nullptr;
    }
    return select(*aClient, std::array{*aFirst, *aSecond}, getShrinkSizeWithPreserveRangeOptions(), aOutType, aFlags);
}

/// Widens a type of at most 128 bits to an integer of the target. The bits that it gains are empty ones at the top, so
/// those beyond 128 are dropped there, and the exponent stays.
static void promoteToTargetSize(fxpBlockProperties const* aBlock, fxpDataTypeProp& aType)
{
    fxpPromoteToDeploymentSize(aBlock, &aType, true);
    aType.wordLength = std::min(aType.wordLength, FXP_MAX_BITS);
}

static tssvDiagnosticImpl* selectMinMaxPairType(fxpBlockProperties* aBlock, fxpDataTypeProp& aOutType,
                                                fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                                bool aIsStandard)
{
    const OvercoatOptions options = aIsStandard ? getStandardOvercoatOptions() : getMaxPrecisionDataTypeOptions();
    tssvDiagnosticImpl* const diagnostic =
        fxpSelectRelopDataType(aBlock, &aOutType, &aFirst, &aSecond, &options, nullptr);
    if (!aIsStandard && diagnostic == nullptr && !holdsError(aBlock)) promoteToTargetSize(aBlock, aOutType);
    return diagnostic;
}

/// Moves a comparison to the output's exponent when that takes fewer shifts and no input overflows.
static void tryOutputExponent(fxpBlockProperties* aBlock, fxpDataTypeProp& aCompare, fxpDataTypeProp const& aOutType,
                              fxpArrayProp_tag const* aInputs, int aInputCount, fxpModeRounding aRounding)
{
    if (!sameSlopeAndBias(aCompare, aOutType) || aCompare.fixedExponent == aOutType.fixedExponent) return;

    fxpDataTypeProp sameLength = aCompare;
    sameLength.fixedExponent = aOutType.fixedExponent;
    fxpDataTypeProp outLength = sameLength;
    outLength.wordLength = aOutType.wordLength;
    promoteToTargetSize(aBlock, outLength);

    bool prefersOutLength = aCompare.wordLength > aOutType.wordLength;
    int shifts = 1, shiftsAtOutput = 0;
    for (int index = 0; index < aInputCount; ++index) {
        fxpDataTypeProp const& input = *aInputs[index].dataType;
        const auto mayOverflow = [&](fxpDataTypeProp const& aType) {
            return (isSigned(input) && !isSigned(aType)) || fxpRadixUnsignedCastMayOverflow(&aType, &input, aRounding);
        };
        if (!sameSlopeAndBias(input, aOutType) || mayOverflow(aCompare) || mayOverflow(sameLength)) return;
        if (mayOverflow(outLength)) prefersOutLength = false;
        shifts += input.fixedExponent != aCompare.fixedExponent;
        shiftsAtOutput += input.fixedExponent != aOutType.fixedExponent;
    }
    if (shiftsAtOutput < shifts) aCompare = prefersOutLength ? outLength : sameLength;
}

tssvDiagnosticImpl* fxpSelectMinMaxCompareDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aCompare,
                                                   fxpDataTypeProp const* aOutType, fxpArrayProp_tag const* aInputs,
                                                   bool aIsStandard, int aInputCount, int aRounding)
{
    tssvDiagnosticImpl* diagnostic =
        selectMinMaxPairType(aBlock, *aCompare, *aInputs[0].dataType, *aInputs[1].dataType, aIsStandard);
    for (int index = 2; index < aInputCount && diagnostic == nullptr && !holdsError(aBlock); ++index)
        diagnostic = selectMinMaxPairType(aBlock, *aCompare, *aInputs[index].dataType, *aCompare, aIsStandard);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    if (isFixedPoint(*aCompare) && isFixedPoint(*aOutType))
        tryOutputExponent(aBlock, *aCompare, *aOutType, aInputs, aInputCount, fxpModeRounding(aRounding));
    return nullptr;
}
