/*
 * Derives result types by promotion, much as C does for integers, and then adds scaling.
 * fxpBinaryPromotionRulesCr settles mode, sign and length, and fxpBinaryPromotionWithScalingCr
 * builds on it for operands with different exponents. The rules for sums, products, unary
 * operations and conditions start from one of these results and fill in the rest of the scaling.
 * Two separate helpers choose the type for a bit operation and judge whether a dividend can be
 * shifted far enough.
 */
#include <ktvarnex/dataTypeUtil/stateChartTypes.h>

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>

fxpDataTypeProp fxpBinaryPromotionRulesCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aFirst,
                                          fxpDataTypeProp const* aSecond)
{
    HWIntegerWordLengths& model = *aHardware->getHWIntegerWordlengths();
    const int first = magnitudeBits(*aFirst), second = magnitudeBits(*aSecond);
    int length = std::max(aFirst->wordLength, aSecond->wordLength);
    const bool isLong = model.isMultiWord(unsigned(length));
    if (!isLong) length = containerOf(*aHardware, length, HW_CONTAINER_FROM_INT);

    // The result is signed if a bit remains above the larger magnitude. With a 32-bit int, signed
    // 16 and unsigned 16 give a signed 32; signed 32 and unsigned 32 have no bit left and give an
    // unsigned 32.
    bool hasSign = length > std::max(first, second);
    // Long words aren't widened to a container that could supply the spare bit, so mixed signs get
    // one where needed: signed 70 and unsigned 70 bits become signed 71, but signed 80 and
    // unsigned 70 stay at 80. At FXP_MAX_BITS there is no room to grow and the rule above stands.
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
    fxpDataTypeProp const& upper = first > second ? *aFirst : *aSecond;
    const int lowest = std::min(aFirst->fixedExponent, aSecond->fixedExponent);
    // The number of bits by which the word falls short of spanning both operands. For a signed 32
    // with exponent 0 and an unsigned 16 with exponent -8 in a 32-bit word it is 31 + 8 - 32 = 7;
    // the sign takes one more, so the exponent becomes -8 + 8 = 0 and the lowest eight bits are
    // lost.
    const int missing = std::max(first, second) - lowest - type.wordLength;

    // The result is signed if it has a bit to spare; otherwise it takes the sign of the operand with the higher top
    // bit. With equal top bits it is then unsigned, because two signed operands always leave a bit to spare.
    const bool hasSign = missing < 0 || (first != second && isSigned(upper));
    type.isSigned = hasSign;
    type.fixedExponent = lowest + std::max(missing + hasSign, 0);
    type.slopeAdjustmentFactor = first != second
                                     ? upper.slopeAdjustmentFactor
                                     : std::max(aFirst->slopeAdjustmentFactor, aSecond->slopeAdjustmentFactor);
    return type;
}

void fxpDataTypeRuleUnaryOpCr(fxpProdHardware const* aHardware, fxpDataTypeProp const* aType, fxpDataTypeProp* aOutType,
                              bool aNegates)
{
    // The copy keeps the input readable when the output is the same object.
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
    // Read before the output is written, which may be one of the operands.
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
    // The length comes from promotion and not from the sum of the lengths: with a 32-bit int, two
    // 32-bit factors give 32 bits again.
    aOutType = fxpBinaryPromotionRulesCr(&hardwareOf(clientOrNullClient(aBlock)), &aFirst, &aSecond);
    aOutType.slopeAdjustmentFactor = aSlopeAdjustment;
    aOutType.fixedExponent = aFixedExponent;
    discard(fxpSlopeNormalize(aBlock, &aOutType));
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
                           fxpDataTypeProp const* aResult, fxpBlockProperties*, fxpDataTypeProp* aOutType)
{
    const int first = aFirst->wordLength, second = aSecond->wordLength, result = aResult->wordLength;
    const bool areAllSigned = isSigned(*aFirst) && isSigned(*aSecond) && isSigned(*aResult);
    // Exactly one longer operand raises even an unsigned result to the longest length, so 16 and 8
    // bits into 8 work in 16. When both operands have 16, the operation stays at 8.
    const bool isOneLonger = (first > result) != (second > result);
    const auto dtoMode = aResult->dtoMode;
    *aOutType =
        makeFixedPoint(areAllSigned, isSigned(*aResult) || isOneLonger ? std::max({first, second, result}) : result);
    aOutType->dtoMode = dtoMode;
}

bool unassignedDivDTRuleForLUT(fxpProdHardware const& aHardware, fxpDataTypeProp const& aDividend,
                               fxpDataTypeProp const& aDivisor, fxpDataTypeProp const& aQuotient)
{
    const int largest = int(aHardware.getHWIntegerWordlengths()->getBitsPerLargestInteger());
    const int spare = largest - containerOf(aHardware, aDividend.wordLength);
    // The right side is the left shift that gives an integer division the quotient's scaling. With
    // a 64-bit largest integer and a 16-bit dividend 48 bits are spare, so a shift of 50 returns
    // true and one of 48 false.
    return spare < aDividend.fixedExponent - aDivisor.fixedExponent - aQuotient.fixedExponent;
}
