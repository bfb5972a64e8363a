#include <ktvarnex/dataTypeUtil/castIntermediateType.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/BoundedResultCache.h"
#include "dataTypeUtil/netTypes.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/radixType.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

struct Intermediate {
    fxpDataTypeProp type;
    fxpModeOverflow firstOverflow;
};
BoundedResultCache<Intermediate> gIntermediates;

double netBiasOf(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType)
{
    const double bias = aInType.bias - aOutType.bias;
    return bias == 0.0 ? 0.0 : bias / totalSlope(aOutType);
}

/// Whether a cast between these types takes one step on every target.
bool needsOneStep(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType)
{
    const double bias = netBiasOf(aOutType, aInType);
    return isFloating(aInType) || isFloating(aOutType) || isBoolean(aOutType) || bias == 0.0 || !std::isfinite(bias);
}

/// A radix type keeps its whole range within 128 bits by giving up least significant bits. Returns whether that has
/// made its step coarser than the output's, and too coarse for the net scaling `aNet`.
bool losesOutputBits(fxpDataTypeProp const& aRadix, fxpDataTypeProp const& aNet)
{
    const auto isHeld = [&](double aValue) { return std::fmod(aValue, totalSlope(aRadix)) == 0.0; };
    // In a shorter word the net slope is only quantized, as in any cast.
    return aRadix.fixedExponent > 0 &&
           (!isHeld(aNet.bias) || (aRadix.wordLength >= FXP_MAX_BITS && !isHeld(totalSlope(aNet))));
}

/// The result is empty if the net slope is invalid or the radix type's exponent lies beyond +/-128.
std::optional<Intermediate> findIntermediate(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                             fxpDataTypeProp const& aInType, fxpModeOverflow aOverflow)
{
    constexpr int kFarExponent = 128;
    const double slope = fxpScalbn(aInType.fixedExponent - aOutType.fixedExponent,
                                   aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor);
    if (!(slope > 0.0) || !std::isfinite(slope)) return {};

    // Find the radix type of the input in units of the output, without regard to the target's integers.
    fxpDataTypeProp net = makeFixedPoint(isSigned(aInType), aInType.wordLength, 0, slope, netBiasOf(aOutType, aInType));
    VARNEX::slopeNormalize(aClient, &net);
    FxpClientFullPrecision unlimited;
    fxpDataTypeProp radix;
    VARNEX::selectRadixDataType_WithTerms(unlimited, &radix, &net, unlimited.getProductionHardware());
    if (std::abs(radix.fixedExponent) > kFarExponent) return {};
    // Restore the output's precision. The word is limited below, where it gives up range that the output lacks anyway.
    if (losesOutputBits(radix, net)) radix.wordLength += std::exchange(radix.fixedExponent, 0);

    Intermediate result = {makeFixedPoint(isSigned(radix), radix.wordLength,
                                          radix.fixedExponent + aOutType.fixedExponent, aOutType.slopeAdjustmentFactor,
                                          aOutType.bias),
                           FXP_OVERFLOW_WRAP};
    VARNEX::slopeNormalize(aClient, &result.type);

    fxpProdHardware const& hardware = hardwareOf(aClient);
    if (!hardware.isHWDeviceTypeASIC())
        result.type.wordLength = std::max(containerOf(hardware, result.type.wordLength),
                                          int(hardware.getHWIntegerWordlengths()->getBitsPerNominalInteger()));

    int lowBits, highBits;
    bool sign;
    VARNEX::discardBitsForMaxSize(int(longestWordOf(aClient)), &result.type, &aOutType, &lowBits, &highBits, &sign);
    if (lowBits != 0 || highBits != 0 || sign) result.firstOverflow = aOverflow;
    if (sameType(result.type, aOutType)) return Intermediate{aInType, FXP_OVERFLOW_WRAP};
    return result;
}

} // namespace

void VARNEX::selectCastIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aIntermediate,
                                            fxpOperationChoices* aFirstChoices, fxpOperationChoices* aSecondChoices,
                                            fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                            fxpOperationChoices const* aChoices)
{
    const fxpDataTypeProp inType = *aInType;
    *aIntermediate = inType;
    *aFirstChoices = {aChoices->rounding, FXP_OVERFLOW_WRAP, aChoices->typeChoice};
    *aSecondChoices = *aChoices;
    if (needsOneStep(*aOutType, inType)) return;

    // Clients with the same hardware may still differ in the longest word that they allow.
    const TypePairKey key(hardwareOf(aClient), *aOutType, inType,
                          std::uint64_t{aClient.getMaxSupportedWordLength()} << 32 |
                              std::uint64_t{aChoices->overflow} << 16 | aChoices->rounding);
    std::optional<Intermediate> found = gIntermediates.lookup(key);
    if (!found) {
        found = findIntermediate(aClient, *aOutType, inType, aChoices->overflow);
        if (!found) return;
        // A negative slope has just been reported as an error. A cached answer would hide that from the next client.
        if (aOutType->slopeAdjustmentFactor > 0.0) gIntermediates.insert(key, *found);
    }
    // If the cached type is the input type, keep the caller's copy: their override fields may differ.
    if (!sameType(found->type, inType)) *aIntermediate = found->type;
    aFirstChoices->overflow = found->firstOverflow;
}

tssvDiagnosticImpl* fxpSelectCastIntermediateDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aIntermediate,
                                                      fxpOperationChoices* aFirstChoices,
                                                      fxpOperationChoices* aSecondChoices,
                                                      fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                                      fxpOperationChoices const* aChoices)
{
    if (fxpClientProp* const client = clientOf(aBlock))
        return reportExceptions(*client, [&] {
            VARNEX::selectCastIntermediateDataType(*client, aIntermediate, aFirstChoices, aSecondChoices, aOutType,
                                                   aInType, aChoices);
        });
    *aIntermediate = *aInType;
    if (aFirstChoices != nullptr) *aFirstChoices = {aChoices->rounding, FXP_OVERFLOW_WRAP, aChoices->typeChoice};
    if (aSecondChoices != nullptr) *aSecondChoices = *aChoices;
    return nullptr;
}

NetScaling fxpCastGetNetNominalDatatypes_StepOne(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                                 fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType)
{
    const NetScaling scaling = {aInType->slopeAdjustmentFactor / aOutType->slopeAdjustmentFactor,
                                aInType->fixedExponent - aOutType->fixedExponent, netBiasOf(*aOutType, *aInType)};
    *aNetInType = isBoolean(*aInType) ? kUint8Type : *aInType;
    *aNetOutType = withoutScaling(*aOutType);
    return scaling;
}

tssvDiagnosticImpl* fxpCastGetNetNominalDatatypes(fxpBlockProperties* aBlock, fxpDataTypeProp* aNetInType,
                                                  fxpDataTypeProp* aNetOutType, fxpDataTypeProp const* aOutType,
                                                  fxpDataTypeProp const* aInType)
{
    const auto [ratio, exponent, bias] =
        fxpCastGetNetNominalDatatypes_StepOne(aNetInType, aNetOutType, aOutType, aInType);
    return fxpDataTypeSetScalingNorm(aBlock, aNetInType, ratio, exponent, bias);
}
