#include "dataTypeUtil/commonType.h"

#include "dataTypeUtil/BoundedResultCache.h"
#include "dataTypeUtil/deploymentSize.h"
#include "dataTypeUtil/radixType.h"
#include "dataTypeUtil/typeOperations.h"
#include "dataTypeUtil/typeRelations.h"

#include <algorithm>
#include <limits>
#include <optional>

using VARNEX::FxpVector;

namespace {

struct Overcoat {
    fxpDataTypeProp type = makeFixedPoint(true, 16);
    int flags = 0;
};
BoundedResultCache<Overcoat> gOvercoats;

/// How far the inputs reach, all of them in the scaling of the reference. A top is the exponent of a highest bit.
struct Extent {
    std::int64_t lowest = std::numeric_limits<std::int64_t>::max();
    std::int64_t signedTop = std::numeric_limits<std::int64_t>::min();
    std::int64_t unsignedTop = std::numeric_limits<std::int64_t>::min();
    int widest = 0;         ///< of the inputs as they are
    int widestRescaled = 0; ///< 0: none had to be
    int flags = 0;

    bool isSigned() const { return signedTop != std::numeric_limits<std::int64_t>::min(); }
    bool isTopUnsigned() const { return unsignedTop >= signedTop; }
    /// An unsigned input at the top costs a signed result one more bit.
    std::int64_t top() const { return isTopUnsigned() ? unsignedTop + isSigned() : signedTop; }
};

fxpDataTypeProp normalized(fxpDataTypeProp aType)
{
    fxpChangeBooleanToUfix1(&aType);
    fxpChangeScaledDoubleToFixpt(&aType);
    return aType;
}

/// Replaces a type by one that covers it and has the slope and bias of the reference.
tssvDiagnosticImpl* rescale(VarnexClientInterface& aClient, fxpDataTypeProp& aType, fxpDataTypeProp const& aReference)
{
    aType.slopeAdjustmentFactor /= aReference.slopeAdjustmentFactor;
    aType.bias = (aType.bias - aReference.bias) / aReference.slopeAdjustmentFactor;
    tssvDiagnosticImpl* const diagnostic = reportExceptions(aClient, [&] { VARNEX::slopeNormalize(aClient, &aType); });
    if (diagnostic != nullptr || aClient.getHoldErrorFlag()) return diagnostic;
    return reportExceptions(aClient, [&] {
        const fxpDataTypeProp type = aType;
        VARNEX::selectRadixDataTypeMaxWL(aClient, &aType, &type);
    });
}

/// Cuts a word at its lower end.
void limitLength(std::int64_t& aLength, std::int64_t& aExponent, std::int64_t aMost, int& aFlags)
{
    if (aLength <= aMost) return;
    aFlags |= OVERCOAT_PRECISION_LOST;
    aExponent += aLength - aMost;
    aLength = aMost;
}

tssvDiagnosticImpl* measure(VarnexClientInterface& aClient, FxpVector<fxpDataTypeProp> const& aInputs,
                            fxpDataTypeProp const& aReference, Extent& aExtent)
{
    for (fxpDataTypeProp const& input : aInputs) {
        fxpDataTypeProp type = normalized(input);
        aExtent.widest = std::max(aExtent.widest, type.wordLength);
        std::int64_t length = type.wordLength, exponent = type.fixedExponent;
        if (type.slopeAdjustmentFactor != aReference.slopeAdjustmentFactor || type.bias != aReference.bias) {
            tssvDiagnosticImpl* const diagnostic = rescale(aClient, type, aReference);
            if (diagnostic != nullptr || aClient.getHoldErrorFlag()) return diagnostic;
            length = type.wordLength;
            exponent = type.fixedExponent;
            limitLength(length, exponent, FXP_MAX_BITS, aExtent.flags);
            aExtent.widestRescaled = std::max(aExtent.widestRescaled, int(length));
        }
        std::int64_t& top = isSigned(type) ? aExtent.signedTop : aExtent.unsignedTop;
        top = std::max(top, length - 1 + exponent);
        aExtent.lowest = std::min(aExtent.lowest, exponent);
    }
    return nullptr;
}

/// The longest word that the target allows.
std::int64_t longestWord(VarnexClientInterface const& aClient)
{
    fxpProdHardware const& hardware = hardwareOf(aClient);
    return hardware.isHWDeviceTypeMicropcessor() ? hardware.getHWIntegerWordlengths()->getBitsPerLargestInteger()
                                                 : aClient.getMaxSupportedWordLength();
}

std::int64_t containerOf(VarnexClientInterface const& aClient, std::int64_t aLength)
{
    HWIntegerWordLengths& model = *hardwareOf(aClient).getHWIntegerWordlengths();
    return model.getContainerWordLength(unsigned(aLength), HW_CONTAINER_ANY);
}

/// The output of a sum is as long as its longest input; what doesn't fit goes at the lower end.
Overcoat sumOutput(VarnexClientInterface const& aClient, CommonScaling const& aCommon, Extent const& aExtent)
{
    const std::int64_t longest = longestWord(aClient);
    std::int64_t length = aExtent.widest;
    if (aExtent.widestRescaled != 0 && length < longest && length < aExtent.widestRescaled)
        length = std::min<std::int64_t>(aExtent.widestRescaled, longest);
    if (!hardwareOf(aClient).isHWDeviceTypeASIC()) length = containerOf(aClient, length);
    length = std::min<std::int64_t>(length, aClient.getMaxSupportedWordLength());
    const std::int64_t exponent = std::max(aExtent.top() - length + 1, aExtent.lowest);
    return {makeType(aCommon.mode, aExtent.isSigned(), int(length), int(exponent),
                     aCommon.reference.slopeAdjustmentFactor, aCommon.reference.bias),
            aExtent.flags};
}

Overcoat commonOutput(VarnexClientInterface const& aClient, CommonScaling const& aCommon, Extent const& aExtent,
                      OvercoatOptions const& aOptions)
{
    std::int64_t exponent = aExtent.lowest, length = aExtent.top() - exponent + 1;
    bool isSigned = aExtent.isSigned();
    int flags = aExtent.flags;
    if (aOptions.getShrinkSizeToHW()) {
        const std::int64_t longest = longestWord(aClient), widest = aExtent.widest;
        // Whatever takes several words anyway keeps all of them.
        const std::int64_t allowed = longest <= 0 ? widest : widest <= longest ? longest : FXP_MAX_BITS;
        if (length > allowed) {
            if (aExtent.widestRescaled == 0 && aExtent.isTopUnsigned() && isSigned && !aOptions.getPreserveRange()) {
                isSigned = false;
                --length;
                flags |= OVERCOAT_SIGN_LOST;
            }
            limitLength(length, exponent, allowed, flags);
        }
        if (!hardwareOf(aClient).isHWDeviceTypeASIC()) {
            const std::int64_t least = aOptions.getMinSizeIsInt()
                                           ? hardwareOf(aClient).getHWIntegerWordlengths()->getBitsPerNominalInteger()
                                           : 0;
            length = std::max(containerOf(aClient, length), least);
        }
        length = std::min<std::int64_t>(length, FXP_MAX_BITS);
    }
    if (aOptions.getLimitToMaxBits()) limitLength(length, exponent, FXP_MAX_BITS, flags);
    return {makeType(aCommon.mode, isSigned, int(length), int(exponent), aCommon.reference.slopeAdjustmentFactor,
                     aCommon.reference.bias),
            flags};
}

} // namespace

CommonScaling findCommonScaling(VarnexClientInterface const& aClient, FxpVector<fxpDataTypeProp> const& aInputs)
{
    CommonScaling common;
    bool isFirst = true;
    for (fxpDataTypeProp const& input : aInputs) {
        const DatatypeRules::FloatPromotion promotion = DatatypeRules::promotionOf(&aClient, input);
        common.promotion = isFirst ? promotion : combine(common.promotion, promotion);
        common.isAllBoolean = common.isAllBoolean && isBoolean(input);
        if (isScaledDouble(input)) common.mode = FXP_MODE_SCALED_DOUBLE;

        const fxpDataTypeProp type = normalized(input);
        const int order = isFirst ? -1 : fxpGreaterPositiveRangeDtp(&common.reference, &type);
        if (order < 0 || (order == 0 && !isSigned(common.reference) && isSigned(type))) common.reference = type;
        isFirst = false;
    }
    return common;
}

tssvDiagnosticImpl* fxpDataTypeOvercoatProps::getOvercoatDataType(fxpDataTypeProp* aType, int* aFlags) const
{
    const auto give = [&](Overcoat const& aResult) {
        *aType = aResult.type;
        if (aFlags != nullptr) *aFlags = aResult.flags;
        return nullptr;
    };
    const CommonScaling common = findCommonScaling(fClient, fInputs);
    if (common.promotion.isFloating()) return give({floatingType(common.promotion.priority)});
    if (common.isAllBoolean && !fOptions.getSumSpecialMode()) return give({kBooleanType});

    // Only another scaling is worth remembering: the search for it takes long.
    std::optional<TypePairKey> key;
    if (fInputs.size() == 2 && fClient.getMaxSupportedWordLength() == unsigned(FXP_MAX_BITS) &&
        !fClient.isNullClient()) {
        fxpDataTypeProp const &first = fInputs[0], &second = fInputs[1];
        if (first.slopeAdjustmentFactor != second.slopeAdjustmentFactor || first.bias != second.bias) {
            key.emplace(hardwareOf(fClient), first, second, fOptions.getOptions());
            if (const std::optional<Overcoat> found = gOvercoats.lookup(*key)) return give(*found);
        }
    }
    Extent extent;
    tssvDiagnosticImpl* const diagnostic = measure(fClient, fInputs, common.reference, extent);
    if (diagnostic != nullptr || fClient.getHoldErrorFlag()) {
        give({});
        return diagnostic;
    }
    const Overcoat result = fOptions.getSumSpecialMode() ? sumOutput(fClient, common, extent)
                                                         : commonOutput(fClient, common, extent, fOptions);
    if (key) gOvercoats.insert(*key, result);
    return give(result);
}

tssvDiagnosticImpl* fxpGetOvercoatForBinPtPair(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                               fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                               OvercoatOptions const* aOptions, int* aFlags)
{
    const fxpDataTypeProp first = *aFirst, second = *aSecond;
    *aOutType = first;
    VarnexClientInterface& client = clientOrNull(aBlock);
    if (sameType(first, second) && (!isHalf(first) || client.getSupportStrictHalf())) return nullptr;
    return fxpDataTypeOvercoatProps(&client, FxpVector<fxpDataTypeProp>{first, second}, *aOptions)
        .getOvercoatDataType(aOutType, aFlags);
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
    return fxpDataTypeOvercoatProps(aClient, FxpVector<fxpDataTypeProp>{*aFirst, *aSecond},
                                    getShrinkSizeWithPreserveRangeOptions())
        .getOvercoatDataType(aOutType, aFlags);
}

static tssvDiagnosticImpl* selectMinMaxPairType(fxpBlockProperties* aBlock, fxpDataTypeProp& aOutType,
                                                fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                                bool aIsStandard)
{
    const OvercoatOptions options =
        aIsStandard ? getStandardOvercoatOptions() : makeOvercoatOptions(OvercoatOptions::MinSizeIsInt);
    tssvDiagnosticImpl* const diagnostic =
        fxpSelectRelopDataType(aBlock, &aOutType, &aFirst, &aSecond, &options, nullptr);
    if (!aIsStandard && diagnostic == nullptr && !holdsError(aBlock)) {
        fxpPromoteToDeploymentSize(aBlock, &aOutType, true);
        fxpLimitDataTypeToMax_DropPrecision(&aOutType);
    }
    return diagnostic;
}

/// Moves a comparison to the output's exponent when that takes fewer shifts and no input overflows.
static void tryOutputExponent(fxpBlockProperties* aBlock, fxpDataTypeProp& aCompare, fxpDataTypeProp const& aOutType,
                              fxpArrayProp_tag const* aInputs, int aInputCount, fxpModeRounding aRounding)
{
    const auto sharesScale = [&](fxpDataTypeProp const& aType) {
        return aType.bias == aOutType.bias && aType.slopeAdjustmentFactor == aOutType.slopeAdjustmentFactor;
    };
    if (!sharesScale(aCompare) || aCompare.fixedExponent == aOutType.fixedExponent) return;

    fxpDataTypeProp sameLength = aCompare;
    sameLength.fixedExponent = aOutType.fixedExponent;
    fxpDataTypeProp outLength = sameLength;
    outLength.wordLength = aOutType.wordLength;
    fxpPromoteToDeploymentInt(aBlock, &outLength);

    bool prefersOutLength = aCompare.wordLength > aOutType.wordLength;
    int shifts = 1, shiftsAtOutput = 0;
    for (int index = 0; index < aInputCount; ++index) {
        fxpDataTypeProp const& input = *aInputs[index].dataType;
        const auto mayOverflow = [&](fxpDataTypeProp const& aType) {
            return (isSigned(input) && !isSigned(aType)) || fxpRadixUnsignedCastMayOverflow(&aType, &input, aRounding);
        };
        if (!sharesScale(input) || mayOverflow(aCompare) || mayOverflow(sameLength)) return;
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
    fxpDataTypeProp compare = *aInputs[1].dataType;
    for (int index = 1; index < aInputCount; ++index) {
        fxpDataTypeProp const& input = *aInputs[index == 1 ? 0 : index].dataType;
        tssvDiagnosticImpl* const diagnostic = selectMinMaxPairType(aBlock, *aCompare, input, compare, aIsStandard);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        compare = *aCompare;
    }
    if (isFixedPoint(*aCompare) && isFixedPoint(*aOutType))
        tryOutputExponent(aBlock, *aCompare, *aOutType, aInputs, aInputCount, fxpModeRounding(aRounding));
    return nullptr;
}
