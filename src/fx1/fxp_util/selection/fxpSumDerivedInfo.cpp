/*
 * Works out the types in which a sum or difference of two inputs is computed. The constructor
 * sends floating cases to one path; for the others it moves the three biases into one net bias,
 * then takes the multiword or the single-word path by the output's length. The paths refine
 * fOperation and fContainer, which start as copies of the output type.
 */
#include <ktvarnex/fx1/fxp_util/selection/fxpSumDerivedInfo.h>

#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/selection/castPredicates.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <algorithm>

fxpSumDerivedInfo::fxpSumDerivedInfo(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                     fxpDataTypeProp const& aOutType, fxpBlockProperties const* aBlock, bool aIsAdd,
                                     bool aSaturates, fxpModeRounding_tag aRounding)
    : fFirst(aFirst), fSecond(aSecond), fOut(aOutType), fOutNetBias(aOutType), fOperation(aOutType),
      fContainer(aOutType), fIsAdd(aIsAdd), fSaturates(aSaturates)
{
    VarnexClientInterface const& client = clientOrNullClient(aBlock);
    if (isFloating(aFirst) || isFloating(aSecond) || isFloating(aOutType)) {
        deriveFloating(client);
        return;
    }

    // Without biases, first ± second equals the output's scaled integer plus this bias. With
    // biases 10 for the output, 3 and 2 for the inputs, an addition gives 10 - 3 - 2 = 5 and a
    // subtraction 10 - 3 + 2 = 9.
    const double rest = aOutType.bias - aFirst.bias, bias = aIsAdd ? rest - aSecond.bias : rest + aSecond.bias;
    // The replacement must come before the bias is written, as it overwrites the whole type.
    if (isBoolean(fOutNetBias) && (rest != 0.0 || bias != 0.0)) fOutNetBias = kUint8Type;
    fOutNetBias.bias = bias;
    fFirst.bias = fSecond.bias = fOperation.bias = fContainer.bias = 0.0;
    if (hardwareOf(client).getHWIntegerWordlengths()->isMultiWord(unsigned(fOut.wordLength)))
        deriveMultiword(client);
    else
        deriveSingleWord(client, aRounding);
}

void fxpSumDerivedInfo::deriveFloating(VarnexClientInterface const& aClient)
{
    using namespace DatatypeRules;
    FloatPromotion promotion = operationPromotionOf(&aClient, fOut);
    for (fxpDataTypeProp const* const input : {&fFirst, &fSecond})
        promotion = combineForOperation(&aClient, promotion, operationPromotionOf(&aClient, *input));
    fContainer = fOperation = floatingType(promotion.priority);
    if (promotion.priority != FloatPriority::Double) return;
    // The last match wins, so a scaled double output takes precedence over the first input, and
    // that over the second. fContainer stays the plain floating type.
    for (fxpDataTypeProp const* const type : {&fSecond, &fFirst, &fOut})
        if (isScaledDouble(*type)) fOperation = *type;
}

void fxpSumDerivedInfo::deriveMultiword(VarnexClientInterface const& aClient)
{
    fIsMultiword = true;
    // A saturating subtraction needs a sign even for unsigned types, because a difference below
    // zero must show before it can be clipped.
    const bool hasSign = isSigned(fOperation) || (fSaturates && !fIsAdd);
    // Saturation asks for one bit more to keep the carry: a 96-bit output looks for a container of
    // 97 bits.
    fContainer = makeFixedPoint(hasSign, containerOf(hardwareOf(aClient), fOut.wordLength + fSaturates));
}

void fxpSumDerivedInfo::deriveSingleWord(VarnexClientInterface const& aClient, fxpModeRounding aRounding)
{
    fxpProdHardware const& hardware = hardwareOf(aClient);
    HWIntegerWordLengths& model = *hardware.getHWIntegerWordlengths();
    const auto integerFor = [&](int aWordLength) { return containerOf(hardware, aWordLength, HW_CONTAINER_FROM_INT); };
    int length = fOperation.wordLength;
    fTestsResult = fSaturates;
    // An unsigned saturating subtraction skips this step and keeps fTestsResult set, since a wider
    // unsigned word would still wrap below zero.
    if (fSaturates && (fIsAdd || isSigned(fOperation))) {
        if (TSFEAT_noPromotionBeyondInt->value() != 0) {
            // If the same container also takes one more bit, the carry fits in it and the flag is
            // cleared.
            fTestsResult = integerFor(length) != integerFor(length + 1);
        } else {
            fTestsResult = model.isMultiWord(unsigned(length + 1));
            length = int(model.getNextLargestSingleWordInteger(unsigned(length), HW_CONTAINER_ANY));
        }
    }
    if (isBoolean(fOperation)) fOperation = kUint8Type;
    fOperation.wordLength = integerFor(length);
    fContainer = fOperation;
    fContainer.fixedExponent = 0;
    fContainer.slopeAdjustmentFactor = 1.0;
    // This comes after the word length is set, because canBeSigned measures the inputs against the
    // final container length.
    fOperation.isSigned = fContainer.isSigned = canBeSigned(aClient, aRounding);
}

bool fxpSumDerivedInfo::canBeSigned(VarnexClientInterface const& aClient, fxpModeRounding aRounding) const
{
    if (isSigned(fOperation)) return true;
    if (!isSigned(fFirst) || !isSigned(fSecond) || fSaturates) return false;
    fxpDataTypeProp type = fOperation;
    type.isSigned = 1;
    int top = type.wordLength + type.fixedExponent - 2;
    for (fxpDataTypeProp const* const input : {&fFirst, &fSecond}) {
        // A slope factor other than 1.0 counts as one more bit. The type's top must lie above both
        // inputs' tops to leave room for the carry: signed 8-bit inputs with exponent 0 have top
        // 6, so a signed 8-bit type fails and a 16-bit one, with top 14, passes.
        const int inputTop = input->wordLength + input->fixedExponent - 2 + (input->slopeAdjustmentFactor != 1.0);
        if (bool(VARNEX::castCanLosePrecision(*input, type)) ||
            bool(VARNEX::signalCastCanBeOutOfBounds(aClient, *input, type, aRounding)) || top <= inputTop)
            return false;
    }
    return true;
}
