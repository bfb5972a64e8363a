/*
 * Tries to give the constant of a comparison the type of the other input, so that both sides share
 * one type. It converts the constant to its current type and to the other type, then compares the
 * two results in a common type that holds both. The caller's constant and its type are changed
 * only when the results are equal and no step failed; then the function returns 1, otherwise 0.
 */
#include <ktvarnex/fx1/fxp_util/selection/relopConstant.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/commonType.h>
#include <ktvarnex/dataTypeUtil/deploymentSize.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/dataTypeUtil/typeRelations.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

int fxpOptimizeRelOpForConstInput(fxpBlockProperties* aBlock, fxpDataTypeProp const* aStoredIntegerType,
                                  fxpScalarOversized* aConstant, fxpDataTypeProp const& aValueType,
                                  fxpDataTypeProp const* aOtherInputType, fxpDataTypeProp* aConstantInputType)
{
    const fxpDataTypeProp other = *aOtherInputType, current = *aConstantInputType;
    if (!isFixedPoint(other) || isBoolean(*aStoredIntegerType) || isBoolean(aValueType) || isBoolean(current)) return 0;
    fxpDataTypeProp deployed = current;
    fxpPromoteToDeploymentSize(aBlock, &deployed, false);
    if (deployed.wordLength > FXP_MAX_BITS || !fxpDataTypeSupersetsDataType(&current, &other)) return 0;

    // Work with a copy of the client on ASIC hardware, so that the target's integer sizes don't limit the types.
    fxpBlockProperties block;
    if (aBlock != nullptr) block.copyFrom(*aBlock);
    if (fxpClientProp* const client = block.getFxpClientProp())
        client->setProductionHardware(fxpProdHardware::getASICTypeHardware());

    bool hasFailed = false;
    // A failure stays recorded through later steps, so a run of conversions can be checked once at
    // its end.
    const auto settle = [&](tssvDiagnosticImpl* aDiagnostic) {
        hasFailed = hasFailed || aDiagnostic != nullptr || holdsError(&block);
        tssvDiscardDiagnostic(aDiagnostic);
    };
    fxpDataTypeProp common;
    const OvercoatOptions options = getStandardOvercoatOptions();
    settle(fxpSelectRelopDataType(&block, &common, &current, &other, &options, nullptr));
    if (hasFailed || !fxpDataTypeSupersetsDataType(&common, &current) || !fxpDataTypeSupersetsDataType(&common, &other))
        return 0;

    const auto convert = [&](fxpScalarOversized const& aValue, fxpDataTypeProp const& aFrom,
                             fxpDataTypeProp const& aTo) {
        fxpScalarOversized result = {};
        // Saturation makes a constant that is out of range differ from the original: 300 becomes
        // 255 in an unsigned 8-bit integer type, and the comparison below rejects it.
        settle(fhpFsoConvertFat2Fat(&block, &result, &aTo, aValue, &aFrom, FXP_ROUND_SIMPLEST, FXP_OVERFLOW_SATURATE));
        return result;
    };
    // The value is first made a plain stored integer, then read with the type's own scaling. With
    // a slope of 0.5, a stored 5 means 2.5, which a type with whole steps can't keep, while a
    // stored 4 means 2 and can pass.
    const fxpScalarOversized stored = convert(*aConstant, aValueType, withoutScaling(*aStoredIntegerType));
    const fxpScalarOversized inCurrent = convert(stored, *aStoredIntegerType, current);
    const fxpScalarOversized inOther = convert(stored, *aStoredIntegerType, other);
    const fxpScalarOversized first = convert(inCurrent, current, common), second = convert(inOther, other, common);
    if (hasFailed || fxp_FAT_ValueCompareSameDT(&first, &second, &common) != 0) return 0;

    *aConstantInputType = other;
    *aConstant = inOther;
    return 1;
}
