#include "fx1/fxp_util/relopConstant.h"

#include "dataTypeUtil/commonType.h"
#include "dataTypeUtil/deploymentSize.h"
#include "dataTypeUtil/typeOperations.h"
#include "dataTypeUtil/typeRelations.h"
#include "fx1/fxp_util/CastPlan.h"

#include <optional>

/// Nothing when the conversion failed.
static std::optional<fxpScalarOversized> convert(fxpBlockProperties& aBlock, fxpDataTypeProp const& aOutType,
                                                 fxpScalarOversized const& aValue, fxpDataTypeProp const& aInType)
{
    fxpScalarOversized result = {};
    tssvDiagnosticImpl* diagnostic =
        fhpFsoConvertFat2Fat(&aBlock, &result, &aOutType, aValue, &aInType, FXP_ROUND_SIMPLEST, FXP_OVERFLOW_SATURATE);
    const bool hasFailed = diagnostic != nullptr || holdsError(&aBlock);
    tssvDiscardDiagnostic(diagnostic);
    if (hasFailed) return {};
    return result;
}

int fxpOptimizeRelOpForConstInput(fxpBlockProperties* aBlock, fxpDataTypeProp const* aStoredIntegerType,
                                  fxpScalarOversized* aConstant, fxpDataTypeProp const& aValueType,
                                  fxpDataTypeProp const* aOtherInputType, fxpDataTypeProp* aConstantInputType)
{
    const fxpDataTypeProp other = *aOtherInputType, current = *aConstantInputType;
    if (!isFixedPoint(other) || isBoolean(*aStoredIntegerType) || isBoolean(aValueType) || isBoolean(current)) return 0;
    fxpDataTypeProp deployed = current;
    fxpPromoteToDeploymentSize(aBlock, &deployed, false);
    if (deployed.wordLength > FXP_MAX_BITS) return 0;

    // No integer size of the target may cut anything here.
    fxpBlockProperties block;
    if (aBlock != nullptr) block.copyFrom(*aBlock);
    if (fxpClientProp* const client = block.getFxpClientProp())
        client->setProductionHardware(fxpProdHardware::getASICTypeHardware());

    const auto stored = convert(block, toStoredIntegerType(*aStoredIntegerType), *aConstant, aValueType);
    if (!stored) return 0;
    const auto inCurrent = convert(block, current, *stored, *aStoredIntegerType);
    const auto inOther = inCurrent ? convert(block, other, *stored, *aStoredIntegerType) : std::nullopt;
    if (!inOther) return 0;

    fxpDataTypeProp common;
    const OvercoatOptions options = getStandardOvercoatOptions();
    tssvDiagnosticImpl* diagnostic = fxpSelectRelopDataType(&block, &common, &current, &other, &options, nullptr);
    const bool hasFailed = diagnostic != nullptr || holdsError(&block);
    tssvDiscardDiagnostic(diagnostic);
    if (hasFailed || !fxpDataTypeSupersetsDataType(&common, &current) || !fxpDataTypeSupersetsDataType(&common, &other))
        return 0;
    const auto first = convert(block, common, *inCurrent, current);
    const auto second = first ? convert(block, common, *inOther, other) : std::nullopt;
    if (!second || fxp_FAT_ValueCompareSameDT(&*first, &*second, &common) != 0 ||
        !fxpDataTypeSupersetsDataType(&current, &other))
        return 0;

    *aConstantInputType = other;
    *aConstant = *inOther;
    return 1;
}
