#include "dataTypeUtil/stateChartTypes.h"

#include "dataTypeUtil/typeOperations.h"
#include "type_basic/dataType.h"

#include <algorithm>

static int magnitudeBits(fxpDataTypeProp const& aType) { return aType.wordLength - isSigned(aType); }

fxpDataTypeProp fxpBinaryPromotionRulesCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                          fxpDataTypeProp const* aSecond)
{
    HWIntegerWordLengths& model = *aHardware->getHWIntegerWordlengths();
    const int first = magnitudeBits(*aFirst), second = magnitudeBits(*aSecond);
    int length = std::max(aFirst->wordLength, aSecond->wordLength);
    const bool isLong = model.isMultiWord(unsigned(length));
    if (!isLong) length = int(model.getContainerWordLength(unsigned(length), HW_CONTAINER_FROM_INT));

    bool hasSign = length > std::max(first, second);
    if (isLong && length < FXP_MAX_BITS) {
        hasSign = isSigned(*aFirst) || isSigned(*aSecond);
        const bool isOneSigned = isSigned(*aFirst) != isSigned(*aSecond);
        if (isOneSigned && (isSigned(*aFirst) ? second >= first : first >= second)) ++length;
    }
    const bool isScaled = isScaledDouble(*aFirst) || isScaledDouble(*aSecond);
    return makeType(isScaled ? FXP_MODE_SCALED_DOUBLE : FXP_MODE_FIXPT, hasSign, length);
}

fxpDataTypeProp fxpBinaryPromotionWithScalingCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                                fxpDataTypeProp const* aSecond)
{
    fxpDataTypeProp type = fxpBinaryPromotionRulesCr(aHardware, aFirst, aSecond);
    const int first = magnitudeBits(*aFirst) + aFirst->fixedExponent;
    const int second = magnitudeBits(*aSecond) + aSecond->fixedExponent;
    type.fixedExponent = std::min(aFirst->fixedExponent, aSecond->fixedExponent);
    type.slopeAdjustmentFactor = first > second ? aFirst->slopeAdjustmentFactor
                                 : first < second
                                     ? aSecond->slopeAdjustmentFactor
                                     : std::max(aFirst->slopeAdjustmentFactor, aSecond->slopeAdjustmentFactor);

    const int missing = std::max(first, second) - type.wordLength - type.fixedExponent;
    if (missing < 0) {
        type.isSigned = 1;
        return type;
    }
    // Too short: the operand that reaches further decides.
    type.isSigned = first > second   ? isSigned(*aFirst)
                    : first < second ? isSigned(*aSecond)
                                     : isSigned(*aFirst) && isSigned(*aSecond);
    type.fixedExponent += missing + isSigned(type);
    return type;
}

void fxpDataTypeRuleUnaryOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aType, fxpDataTypeProp* aOutType,
                              bool aNegates)
{
    const fxpDataTypeProp in = *aType;
    *aOutType = fxpBinaryPromotionRulesCr(aHardware, &in, &in);
    aOutType->fixedExponent = in.fixedExponent;
    aOutType->slopeAdjustmentFactor = in.slopeAdjustmentFactor;
    aOutType->bias = aNegates ? -in.bias : in.bias;
}

void fxpDataTypeRuleBinaryBitOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                  fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType)
{
    *aOutType = fxpBinaryPromotionRulesCr(aHardware, aFirst, aSecond);
}

void fxpDataTypeRuleAddSubCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                             fxpDataTypeProp const* aSecond, bool aAdds, fxpDataTypeProp* aOutType)
{
    const double bias = aAdds ? aFirst->bias + aSecond->bias : aFirst->bias - aSecond->bias;
    *aOutType = fxpBinaryPromotionWithScalingCr(aHardware, aFirst, aSecond);
    aOutType->bias = bias;
}

void fxpDataTypeRuleLogCondCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                              fxpDataTypeProp const* aSecond, fxpDataTypeProp* aOutType)
{
    const double bias = aFirst->bias;
    *aOutType = fxpBinaryPromotionWithScalingCr(aHardware, aFirst, aSecond);
    aOutType->bias = bias;
}

static void promoteProduct(fxpBlockProperties* aBlock, fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                           double aSlopeAdjustment, int aFixedExponent, fxpDataTypeProp& aOutType)
{
    aOutType = fxpBinaryPromotionRulesCr(&hardwareOf(clientOrNull(aBlock)), &aFirst, &aSecond);
    aOutType.slopeAdjustmentFactor = aSlopeAdjustment;
    aOutType.fixedExponent = aFixedExponent;
    tssvDiagnosticImpl* diagnostic = fxpSlopeNormalize(aBlock, &aOutType);
    tssvDiscardDiagnostic(diagnostic);
}

void fxpDataTypeRuleMulCr(fxpBlockProperties* aBlock, fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                          fxpDataTypeProp* aOutType)
{
    promoteProduct(aBlock, *aFirst, *aSecond, aFirst->slopeAdjustmentFactor * aSecond->slopeAdjustmentFactor,
                   aFirst->fixedExponent + aSecond->fixedExponent, *aOutType);
}

void fxpDataTypeRuleDivCr(fxpBlockProperties* aBlock, fxpDataTypeProp const* aDividend, fxpDataTypeProp const* aDivisor,
                          fxpDataTypeProp* aOutType)
{
    promoteProduct(aBlock, *aDividend, *aDivisor, aDividend->slopeAdjustmentFactor / aDivisor->slopeAdjustmentFactor,
                   aDividend->fixedExponent - aDivisor->fixedExponent, *aOutType);
}

void getBitOpOperationType(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                           fxpDataTypeProp const* aResult, fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType)
{
    const int first = aFirst->wordLength, second = aSecond->wordLength, result = aResult->wordLength;
    const bool areAllSigned = isSigned(*aFirst) && isSigned(*aSecond) && isSigned(*aResult);
    const bool isOneLonger = (first > result) != (second > result);
    const int length = isSigned(*aResult) || isOneLonger ? std::max({first, second, result}) : result;

    *aOutType = *aResult;
    aOutType->mode = FXP_MODE_FIXPT;
    aOutType->exponentBits = 0;
    aOutType->isSigned = areAllSigned;
    aOutType->wordLength = length;
    tssvDiagnosticImpl* diagnostic = fxpDataTypeSetScalingNorm(aBlock, aOutType, 1.0, 0, 0.0);
    tssvDiscardDiagnostic(diagnostic);
}

bool unassignedDivDTRuleForLUT(fxpProdHardware const& aHardware, fxpDataTypeProp const& aQuotient,
                               fxpDataTypeProp const& aDividend, fxpDataTypeProp const& aDivisor)
{
    HWIntegerWordLengths& model = *aHardware.getHWIntegerWordlengths();
    const int spare = int(model.getBitsPerLargestInteger()) -
                      int(model.getContainerWordLength(unsigned(aQuotient.wordLength), HW_CONTAINER_ANY));
    return spare < aQuotient.fixedExponent - aDividend.fixedExponent - aDivisor.fixedExponent;
}
