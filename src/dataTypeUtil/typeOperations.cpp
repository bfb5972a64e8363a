/*
 * Normalises scalings and answers questions about what a target can do with a type. Functions that
 * need the hardware for a block look up its client first and then that client's hardware, with
 * defaults where either is absent. For division, resolveSimplestForDivision names the target's own
 * rounding, and the list of equivalent modes is built around it.
 */
#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/client/internalClients.h>

#include <algorithm>

namespace VARNEX {

void slopeNormalize(VarnexClientInterface& aClient, fxpDataTypeProp* aType)
{
    discard(normalizeOrReportSlope(aClient, *aType));
}

fxpModeRounding resolveSimplestForDivision(VarnexClientInterface& aClient)
{
    // A null client has no target whose division could be asked about, so test isNullClient before
    // calling this.
    if (aClient.isNullClient()) fl_diag_terminate("Expected non-null client", __FILE__, __LINE__, __func__);
    return hardwareOf(aClient).getHWIntDivRndMode() == HW_ROUND_FLOOR ? FXP_ROUND_FLOOR : FXP_ROUND_ZERO;
}

std::unique_ptr<std::vector<fxpModeRounding>> getEquivalentRoundingModesForDivision(VarnexClientInterface& aClient,
                                                                                    fxpDataTypeProp const& aDividend,
                                                                                    fxpDataTypeProp const& aDivisor,
                                                                                    fxpDataTypeProp const& aQuotient,
                                                                                    fxpModeRounding aRounding)
{
    auto modes = std::make_unique<std::vector<fxpModeRounding>>(1, aRounding);
    const bool dropsRemainder =
        aRounding == FXP_ROUND_ZERO || aRounding == FXP_ROUND_FLOOR || aRounding == FXP_ROUND_SIMPLEST;
    const bool allAreFixedPoint = isFixedPoint(aDividend) && isFixedPoint(aDivisor) && isFixedPoint(aQuotient);
    // This test has to precede the call below, which doesn't accept a null client. The list then
    // holds just the requested mode.
    if (aClient.isNullClient() || !dropsRemainder || !allAreFixedPoint) return modes;

    const fxpModeRounding native = resolveSimplestForDivision(aClient);
    // With unsigned operands the quotient can't be negative, so rounding down and towards zero
    // agree. With a sign they differ, as -7 / 2 gives -4 or -3, and a requested mode that isn't
    // the target's own stays alone in the list.
    if (!isSigned(aDividend) && !isSigned(aDivisor))
        *modes = {native, native == FXP_ROUND_ZERO ? FXP_ROUND_FLOOR : FXP_ROUND_ZERO, FXP_ROUND_SIMPLEST};
    else if (aRounding == native || aRounding == FXP_ROUND_SIMPLEST)
        *modes = {native, FXP_ROUND_SIMPLEST};
    return modes;
}

} // namespace VARNEX

tssvDiagnosticImpl* fxpSlopeNormalize(fxpBlockProperties* aBlock, fxpDataTypeProp* aType)
{
    VarnexClientInterface& client = clientOrNullClient(aBlock);
    tssvDiagnosticImpl* left = reportExceptions(client, [&] { VARNEX::slopeNormalize(client, aType); });
    if (aBlock == nullptr) tssvDiscardDiagnostic(left);
    return left;
}

tssvDiagnosticImpl* fxpDataTypeSetScalingNorm(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                              double aSlopeAdjustment, int aFixedExponent, double aBias)
{
    const bool isTrivial = aFixedExponent == 0 && aBias == 0.0 && aSlopeAdjustment == 1.0;
    // The whole record is replaced, so this must happen before the scaling is set. A boolean with
    // trivial scaling stays boolean.
    if (isBoolean(*aType) && !isTrivial) *aType = kUint8Type;
    aType->slopeAdjustmentFactor = aSlopeAdjustment;
    aType->fixedExponent = aFixedExponent;
    aType->bias = aBias;
    return fxpSlopeNormalize(aBlock, aType);
}

bool fxpIsDataTypeMultiWord(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType)
{
    return isFixedPoint(*aType) &&
           hardwareOf(clientOrNullClient(aBlock)).getHWIntegerWordlengths()->isMultiWord(unsigned(aType->wordLength));
}

void fxpSetBlockPropertiesDefault(fxpBlockProperties* aBlock) { fxpBlockProp_SetInternalCalc(aBlock); }

void fxpChangeBooleanToUfix1(fxpDataTypeProp* aType) { *aType = withoutBoolean(*aType); }

void fxpChangeScaledDoubleToFixpt(fxpDataTypeProp* aType)
{
    if (isScaledDouble(*aType)) aType->mode = FXP_MODE_FIXPT;
}

int fxpDataTypeCoversDataTypeSameSlope(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond)
{
    fxpDataTypeProp const& first = *aFirst;
    fxpDataTypeProp second = *aSecond;
    // A boolean holds just 0 and 1, so it covers only a boolean or an unscaled unsigned bit.
    if (isBoolean(first)) return isBoolean(second) || sameType(second, makeFixedPoint(false, 1));
    fxpChangeBooleanToUfix1(&second);

    // A shorter word has fewer values, and a coarser exponent skips some of the second type's.
    if (first.wordLength < second.wordLength || first.slopeAdjustmentFactor != second.slopeAdjustmentFactor ||
        first.fixedExponent > second.fixedExponent)
        return 0;
    // Different biases stay undecided, except that an unsigned first type starts at its bias and
    // can't reach down to a lower one.
    if (first.bias != second.bias) return isSigned(first) || !(first.bias > second.bias) ? -1 : 0;
    if (!isSigned(first) && isSigned(second)) return 0;
    // With both grids aligned, the upper ends decide: a signed 16 with exponent -4 reaches just
    // under 2^11 and an unsigned 8 with exponent 0 just under 2^8, so the answer is 1.
    return magnitudeTop(second) <= magnitudeTop(first);
}

void getMaxHardwareWordLength(fxpProdHardware const* aHardware, int* aWordLength)
{
    // Missing hardware counts as no microprocessor.
    const bool isMicro = aHardware != nullptr && aHardware->isHWDeviceTypeMicropcessor();
    *aWordLength = isMicro ? int(aHardware->getHWIntegerWordlengths()->getBitsPerLargestInteger()) : FXP_MAX_BITS;
}

int collectHardwareIntegerWordLengths(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                      std::vector<int>& aWordLengths)
{
    fxpProdHardware const& hardware = hardwareOf(clientOrNullClient(aBlock));
    if (hardware.isHWDeviceTypeMicropcessor()) {
        HWIntegerWordLengths const& model = *hardware.getHWIntegerWordlengths();
        for (auto width = model.beginIntegerElementIterator(); !(width == model.endElementIterator()); ++width)
            aWordLengths.push_back(int(*width));
    } else if (aType != nullptr && isFixedPointOrScaledDouble(*aType)) {
        aWordLengths.push_back(aType->wordLength);
    } else {
        // Without a microprocessor or a fixed-point type to go by, 16 and 32 are offered, also
        // when the type is null.
        aWordLengths.insert(aWordLengths.end(), {16, 32});
    }
    return 0;
}
