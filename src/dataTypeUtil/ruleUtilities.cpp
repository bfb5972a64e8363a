/*
 * Chooses the output types of reciprocals, quotients and products, and swaps types under a data
 * type override. The arithmetic rules first let a floating operand settle the output; otherwise
 * they build a fixed-point type from the operands' word lengths, exponents and slopes. Quotients
 * and products then go through fxpDataTypeRuleApplyDeployHW, which widens them to an integer of
 * the target and deals with bits above FXP_MAX_BITS. Problems come back as diagnostics after being
 * reported to the client.
 */
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>

#include "client/raiseEvent.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/client/events.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>

namespace DatatypeRules {

// The override and scope passed in go to the client, and its net answers decide what happens.
// Without a client, and for booleans, exempt types and Ignore, the type stays as it is.
void fxpDataTypeAdjustForDTOverIfNecessary(VarnexClientInterface const* aClient, fxpDataTypeProp& aType,
                                           FixPtDataTypeOverride aOverride, FixPtDataTypeOverrideAppliesTo aScope)
{
    using Scope = FixPtDataTypeOverrideAppliesTo;
    if (aClient == nullptr || isBoolean(aType) || aType.dtoMode == FXP_DTO_EXEMPT ||
        aOverride == FixPtDataTypeOverride::Ignore)
        return;

    const bool isPlainFloat = hasFloatingPointMode(aType);
    const Scope scope = aClient->getNetDataTypeOverrideAppliesTo(aScope);
    if ((scope == Scope::FloatingPoint && !isPlainFloat) || (scope == Scope::FixedPoint && !isFixedPoint(aType)))
        return;

    switch (aClient->getNetDataTypeOverride(aOverride)) {
    case FixPtDataTypeOverride::TrueDoubles: aType = kDoubleType; break;
    case FixPtDataTypeOverride::TrueSingles: aType = kSingleType; break;
    case FixPtDataTypeOverride::ScaledDoubles:
        // A floating type has no scaling to keep and becomes a double, while another type changes
        // just its mode, so that its length, sign, slope and bias survive.
        if (isPlainFloat)
            aType = kDoubleType;
        else
            aType.mode = FXP_MODE_SCALED_DOUBLE;
        break;
    default:
        if (TSFEAT_ScaledDoubleBusDTO->value() == 0) fxpChangeScaledDoubleToFixpt(&aType);
        break;
    }
}

void expectNoErrorButHandleIfSet(tssvDiagnosticImpl* aDiagnostic, char const*)
{
    tssvThrowIExceptionFromDiagnostic(aDiagnostic, nullptr);
}

// Lengths that fit one word grow to their container, and longer ones keep their length until the
// cap. The hardware must not be null, whereas the client may be.
tssvDiagnosticImpl* fxpDataTypeRuleApplyDeployHW(VarnexClientInterface* aClient, fxpDataTypeProp& aType,
                                                 fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess)
{
    if (!aHardware->getHWIntegerWordlengths()->isMultiWord(unsigned(aType.wordLength)))
        aType.wordLength = containerOf(*aHardware, aType.wordLength);

    const int excess = aType.wordLength - FXP_MAX_BITS;
    if (excess <= 0) return nullptr;
    // In the error case the type keeps its excessive length, so look at the diagnostic before
    // using it.
    if (aExcess != FXP_EXCESS_BITS_KEEP_LOW && aExcess != FXP_EXCESS_BITS_KEEP_HIGH) {
        VarnexClientInterface& client = aClient == nullptr ? getNullClient() : *aClient;
        return VARNEX::ReportDiagnosticError(
            &client, TessarilFixedPoint::util::IllegalFixedPointDataType_too_many_bits(originTextOf(client)));
    }
    aType.wordLength = FXP_MAX_BITS;
    // Raising the exponent by the number of dropped bits keeps the weight of the top bit: 140 bits
    // with exponent -20 become 128 bits with exponent -8, and both end at 2^120. When the low bits
    // are kept instead, the exponent stays and the top 12 bits go.
    if (aExcess == FXP_EXCESS_BITS_KEEP_HIGH) aType.fixedExponent += excess;
    return nullptr;
}

void fxpDataTypeRuleFloatPriority(VarnexClientInterface const* aClient, fxpDataTypeProp& aOutType,
                                  fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                  fxpDtRuleFloatPtStatus* aStatus)
{
    *aStatus = FXP_DTRULE_FLOATPT_UNDECIDED;
    if (aFirst != nullptr && aSecond != nullptr) {
        const FloatPromotion both = combine(promotionOf(aClient, *aFirst), promotionOf(aClient, *aSecond));
        both.toOutputFxpDataType(aOutType, *aStatus);
        return;
    }
    // One operand alone settles the output only if it passes isDoubleMode; otherwise the status
    // stays undecided and the output untouched.
    fxpDataTypeProp const* const only = aFirst != nullptr ? aFirst : aSecond;
    if (only != nullptr && isDoubleMode(*only)) {
        aOutType = *only;
        *aStatus = FXP_DTRULE_FLOATPT_YES;
    }
}

tssvDiagnosticImpl* fxpDataTypeRuleRecip(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                         fxpDataTypeProp const& aInType)
{
    if (selectFloatingOutput(aClient, aOutType, aInType, aInType)) return nullptr;
    // The exponent mirrors the input's top bit, with one more place for a sign. A signed 8-bit
    // input with exponent 0 has top 7 and gives exponent -6, so the output spans -2 to just under
    // 2 and holds the reciprocals of 1 and -1.
    const int top = aInType.wordLength + aInType.fixedExponent - 1;
    aOutType = makeFixedPoint(isSigned(aInType), aInType.wordLength, isSigned(aInType) - top,
                              1.0 / aInType.slopeAdjustmentFactor);
    // The inverse of a slope in [1, 2) can fall below 1: 1 / 1.25 = 0.8 becomes 1.6 with an
    // exponent one lower.
    return slopeNormalizeReportingErrors(aClient, &aOutType);
}

tssvDiagnosticImpl* fxpDataTypeRuleDiv(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                       fxpDataTypeProp const& aDividend, fxpDataTypeProp const& aDivisor,
                                       fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess)
{
    if (selectFloatingOutput(aClient, aOutType, aDividend, aDivisor)) return nullptr;
    // Exponents subtract and slopes divide: 16 bits with exponent -8 over 8 bits with exponent -3
    // give 16 bits with exponent -5. The biases don't enter.
    aOutType =
        makeFixedPoint(isSigned(aDividend) || isSigned(aDivisor), std::max(aDividend.wordLength, aDivisor.wordLength),
                       aDividend.fixedExponent - aDivisor.fixedExponent,
                       aDividend.slopeAdjustmentFactor / aDivisor.slopeAdjustmentFactor);
    if (tssvDiagnosticImpl* const diagnostic = slopeNormalizeReportingErrors(aClient, &aOutType)) return diagnostic;
    if (aClient != nullptr && aClient->getHoldErrorFlag()) return nullptr;
    return fxpDataTypeRuleApplyDeployHW(aClient, aOutType, aHardware, aExcess);
}

tssvDiagnosticImpl*
fxpDataTypeRuleMul_SpecifyActionOnExcessBits(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                             fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                             fxpProdHardware const& aHardware, fxpDtRuleExcessBitsMode const& aExcess,
                                             bool const& aWithBias)
{
    // A number times a boolean is the number or 0, so the product keeps the number's type.
    const bool firstIsBoolean = isBooleanLikeType(aFirst);
    if (!isHalf(aFirst) && !isHalf(aSecond) && firstIsBoolean != isBooleanLikeType(aSecond)) {
        aOutType = firstIsBoolean ? aSecond : aFirst;
        return nullptr;
    }
    if (selectFloatingOutput(aClient, aOutType, aFirst, aSecond)) return nullptr;
    // Two slopes in [1, 2) can multiply to nearly 4, so the scaling is normalised before it goes
    // into the type: 1.5 * 1.5 = 2.25 becomes 1.125 with the exponent raised by one.
    const VARNEX::NormalizedScaling scaling(aFirst.slopeAdjustmentFactor * aSecond.slopeAdjustmentFactor,
                                            aFirst.fixedExponent + aSecond.fixedExponent,
                                            aWithBias ? aFirst.bias * aSecond.bias : 0.0);
    // The sum of both lengths holds the full product of the stored integers, such as 32 bits for
    // 16 by 16.
    aOutType = makeFixedPoint(isSigned(aFirst) || isSigned(aSecond), aFirst.wordLength + aSecond.wordLength,
                              scaling.FixedExponent(), scaling.SlopeAdjustmentFactor(), scaling.Bias());
    return fxpDataTypeRuleApplyDeployHW(aClient, aOutType, &aHardware, aExcess);
}

tssvDiagnosticImpl* fxpDataTypeRuleMul_ErrorOnExcessBits(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                                         fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                                         fxpProdHardware const& aHardware, bool const& aWithBias)
{
    return fxpDataTypeRuleMul_SpecifyActionOnExcessBits(aClient, aOutType, aFirst, aSecond, aHardware,
                                                        FXP_EXCESS_BITS_ERROR, aWithBias);
}

bool isBooleanLikeType(fxpDataTypeProp const& aType)
{
    return isBoolean(aType) || (aType.isSigned == 0 && aType.wordLength == 1 && hasNoScaling(aType));
}

tssvDiagnosticImpl* slopeNormalizeReportingErrors(VarnexClientInterface* aClient, fxpDataTypeProp* aType)
{
    VarnexClientInterface& client = aClient == nullptr ? getNullClient() : *aClient;
    tssvDiagnosticImpl* left = nullptr;
    // A bad slope comes back through the captured variable and a thrown message through the return
    // value; the thrown one wins.
    tssvDiagnosticImpl* const thrown = reportExceptions(client, [&] { left = normalizeOrReportSlope(client, *aType); });
    if (thrown != nullptr) left = thrown;
    if (aClient == nullptr) tssvDiscardDiagnostic(left);
    return left;
}

} // namespace DatatypeRules
