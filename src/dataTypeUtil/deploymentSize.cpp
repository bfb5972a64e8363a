/*
 * Fits word lengths to the integers of the target, and changes single properties of a type in
 * place. The promotions take the target from the block's client and widen only fixed-point types
 * and scaled doubles.
 */
#include <ktvarnex/dataTypeUtil/deploymentSize.h>

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include <algorithm>

tssvDiagnosticImpl* fxpPromoteToDeploymentSize(fxpBlockProperties const* aBlock, fxpDataTypeProp* aType,
                                               bool aAtLeastInt)
{
    if (aBlock == nullptr || !isFixedPointOrScaledDouble(*aType)) return nullptr;
    fxpProdHardware const& hardware = hardwareOf(clientOrNullClient(aBlock));
    if (hardware.isHWDeviceTypeASIC()) return nullptr;
    HWIntegerWordLengths& model = *hardware.getHWIntegerWordlengths();
    // With an int of 32 bits, a word whose container has 16 bits gets 32 if aAtLeastInt is set,
    // else 16.
    aType->wordLength =
        std::max(containerOf(hardware, aType->wordLength), aAtLeastInt ? int(model.getBitsPerNominalInteger()) : 0);
    return nullptr;
}

tssvDiagnosticImpl* fxpPromoteToDeploymentInt(fxpBlockProperties* aBlock, fxpDataTypeProp* aType)
{
    return fxpPromoteToDeploymentSize(aBlock, aType, true);
}

tssvDiagnosticImpl* fxpPromoteToDeploymentIntOrBiggerWL(fxpBlockProperties* aBlock, fxpDataTypeProp* aType)
{
    const int before = aType->wordLength;
    if (clientOrNullClient(aBlock).getProductionHardware() != nullptr) fxpPromoteToDeploymentInt(aBlock, aType);
    // An unchanged length, which is also what an ASIC or a client without production hardware
    // gives, means no bit was gained. A signed fixed-point type then gives up its sign.
    if (aType->wordLength == before) fxpChangeFixptSigned2Unsigned(aType);
    return nullptr;
}

tssvDiagnosticImpl* fxpPromoteDataTypeToHalfLongLimitMaxWL(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                           fxpDataTypeProp const* aInType)
{
    *aOutType = *aInType;
    // As one unsigned bit, a boolean is widened like other integers.
    fxpChangeBooleanToUfix1(aOutType);
    if (!isFixedPointOrScaledDouble(*aOutType)) return nullptr;

    VarnexClientInterface const& client = clientOrNullClient(aBlock);
    fxpProdHardware const& hardware = hardwareOf(client);
    if (!hardware.isHWDeviceTypeMicropcessor()) {
        aOutType->wordLength = std::max(aOutType->wordLength, 32);
        return nullptr;
    }
    HWIntegerWordLengths& model = *hardware.getHWIntegerWordlengths();
    const int half = int(model.getBitsPerLargestInteger() / 2);
    // If the largest integer has 64 bits, an 8-bit word is raised to 32 before its container is
    // looked up. The client's limit comes last, so it wins over the container.
    aOutType->wordLength =
        std::min(containerOf(hardware, std::max(aOutType->wordLength, half)), int(client.getMaxSupportedWordLength()));
    return nullptr;
}

void fxpLimitDataTypeToMax_DropPrecision(fxpDataTypeProp* aType)
{
    // Saved because the change from boolean to an unsigned byte replaces the whole type, its
    // length included.
    const int wordLength = aType->wordLength;
    if (wordLength <= FXP_MAX_BITS) return;
    fhp_DtChangeBooleanToUint8(aType);
    aType->wordLength = wordLength;
    *aType = limitedToMaxBits(*aType);
}

void fhp_DtChangeBooleanToUint8(fxpDataTypeProp* aType)
{
    if (isBoolean(*aType)) *aType = kUint8Type;
}

void fxpChangeFixptSigned2Unsigned(fxpDataTypeProp* aType)
{
    if (isFixedPoint(*aType) && isSigned(*aType)) aType->isSigned = 0;
}

void fxpChangeFixptMantbits(fxpDataTypeProp* aType, unsigned int aWordLength)
{
    if (!isDoubleMode(*aType) && !isSingleMode(*aType)) aType->wordLength = int(aWordLength);
}
