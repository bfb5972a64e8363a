/*
 * Derives the output types of products, quotients, reciprocals and square roots for a block.
 * Products, quotients and the basic reciprocal are left to DatatypeRules, while the roots are
 * worked out here: a floating result is settled first, then a fixed-point type is formed, fitted
 * to the target and corrected. An error can come back as a diagnostic or be held by the block, so
 * corrections that depend on success look at both.
 */
#include <ktvarnex/dataTypeUtil/operationTypes.h>

#include "client/clientQueries.h"
#include "client/raiseEvent.h"
#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/client/events.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataType.h>

// A null holder yields a null client, so the wrappers can be called without a block.
static VarnexClientInterface* clientBehind(fxpInterfaceHolder const* aHolder)
{
    return aHolder == nullptr ? nullptr : aHolder->getVarnexClientInterface();
}

tssvDiagnosticImpl* fxpDataTypePropMulRule(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                           fxpProdHardware const& aHardware, bool aWithBias)
{
    return DatatypeRules::fxpDataTypeRuleMul_ErrorOnExcessBits(clientBehind(aBlock), *aOutType, *aFirst, *aSecond,
                                                               aHardware, aWithBias);
}
// Here the caller chooses what happens to excess bits, where the other overload is bound to an
// error. aHardware is dereferenced and must not be null.
tssvDiagnosticImpl* fxpDataTypePropMulRule(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                           fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess,
                                           bool aWithBias)
{
    return DatatypeRules::fxpDataTypeRuleMul_SpecifyActionOnExcessBits(clientBehind(aBlock), *aOutType, *aFirst,
                                                                       *aSecond, *aHardware, aExcess, aWithBias);
}

tssvDiagnosticImpl* fxpDataTypeRuleDiv(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                       fxpDataTypeProp const* aDividend, fxpDataTypeProp const* aDivisor,
                                       fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess)
{
    return DatatypeRules::fxpDataTypeRuleDiv(clientBehind(aBlock), *aOutType, *aDividend, *aDivisor, aHardware,
                                             aExcess);
}

tssvDiagnosticImpl* fxpDataTypeRuleRecip(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                         fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                         fxpDtRuleExcessBitsMode aExcess)
{
    tssvDiagnosticImpl* const diagnostic =
        DatatypeRules::fxpDataTypeRuleRecip(clientBehind(aBlock), *aOutType, *aInType);
    // A floating type is not widened: a target without short integers would change the word length of a half or single.
    if (diagnostic != nullptr || holdsError(aBlock) || isFloating(*aOutType)) return diagnostic;
    // The reciprocal rule above wasn't given the hardware, so its length is fitted to the target
    // only now.
    return fxpDataTypeRuleApplyDeployHW(aBlock, aOutType, aHardware, aExcess);
}

/// Divides by two, rounding up.
static int halfOf(int aValue) { return (aValue >> 1) + (aValue & 1); }

/// A signed type needs a value bit beside its sign: widens one bit to two.
static void ensureValueBit(fxpDataTypeProp& aType)
{
    if (isSigned(aType) && aType.wordLength == 1) aType.wordLength = 2;
}

tssvDiagnosticImpl* fxpDataTypeRuleSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                        fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                        fxpDtRuleExcessBitsMode aExcess)
{
    fxpDataTypeProp const& in = *aInType;
    // The rule takes two operands, so the only input is passed twice.
    if (DatatypeRules::selectFloatingOutput(clientBehind(aBlock), *aOutType, in, in)) return nullptr;
    // A root needs half the bits and half the integer bits, which are word length plus exponent.
    // An input of 16 bits at exponent -8 has 8 integer bits, so the output gets 8 bits with 4
    // integer bits, hence exponent -4: values below 256 have roots below 16.
    const int length = halfOf(in.wordLength);
    *aOutType = makeFixedPoint(isSigned(in), length, halfOf(in.wordLength + in.fixedExponent) - length);
    tssvDiagnosticImpl* const diagnostic = fxpDataTypeRuleApplyDeployHW(aBlock, aOutType, aHardware, aExcess);
    // A signed input of one or two bits is halved to the sign bit alone. The correction comes
    // after the fitting, which may already have widened the word.
    if (diagnostic == nullptr && !holdsError(aBlock)) ensureValueBit(*aOutType);
    return diagnostic;
}

tssvDiagnosticImpl* fxpDataTypeRuleRcpSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                           fxpDataTypeProp const* aInType, fxpProdHardware const* aHardware,
                                           fxpDtRuleExcessBitsMode aExcess)
{
    fxpDataTypeProp const& in = *aInType;
    // The output type is read before it is written, so the caller has to set it. A scaled double
    // on either side makes the result a double.
    if (isScaledDouble(*aOutType) || isScaledDouble(in)) {
        *aOutType = kDoubleType;
        return nullptr;
    }
    // If this selects no floating type, the length is halved as for a square root, but the
    // exponent falls as the input's integer bits rise. An unsigned input of 16 bits at exponent -8
    // gives 8 bits at exponent 1 - 4 = -3. Four more integer bits lower that by 2, since an input
    // 16 times larger has a result 4 times smaller.
    if (DatatypeRules::selectFloatingOutput(clientBehind(aBlock), *aOutType, in, in)) return nullptr;
    *aOutType = makeFixedPoint(isSigned(in), halfOf(in.wordLength),
                               isSigned(in) + 1 - halfOf(in.wordLength + in.fixedExponent));
    tssvDiagnosticImpl* const diagnostic = fxpDataTypeRuleApplyDeployHW(aBlock, aOutType, aHardware, aExcess);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    // The sum counts the integer bits. Tiny inputs have huge results: 16 unsigned bits at exponent
    // -300 lead to 8 bits at exponent 143, so to 151 integer bits if the fitting keeps the length.
    if (aOutType->wordLength + aOutType->fixedExponent <= FXP_MAX_BITS) {
        ensureValueBit(*aOutType);
        return nullptr;
    }
    VarnexClientInterface* const client = clientBehind(aBlock);
    // The message needs the client for its origin text, so without one the type is returned with
    // no report.
    if (client == nullptr) return nullptr;
    return VARNEX::ReportDiagnosticError(
        client, TessarilFixedPoint::util::IllegalFixedPointDataType_too_many_bits(originTextOf(*client)));
}

// Forms a signed type of twice the first input's length with a fixed number of integer bits. The
// second input matters only for the choice of a floating type.
tssvDiagnosticImpl* fxpIntermDataTypeRuleRcpSqrt(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                 fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                 fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess)
{
    constexpr int kIntegerBits = 5; // with the sign
    if (isScaledDouble(*aFirst) || isScaledDouble(*aSecond)) {
        *aOutType = kDoubleType;
        return nullptr;
    }
    if (DatatypeRules::selectFloatingOutput(clientBehind(aBlock), *aOutType, *aFirst, *aSecond)) return nullptr;
    *aOutType = makeFixedPoint(true, 2 * aFirst->wordLength);
    tssvDiagnosticImpl* const diagnostic = fxpDataTypeRuleApplyDeployHW(aBlock, aOutType, aHardware, aExcess);
    // Set after the fitting because it depends on the final length: 32 bits give exponent -27, so
    // a range from -16 to just below 16.
    aOutType->fixedExponent = kIntegerBits - aOutType->wordLength;
    // A shorter word couldn't hold the integer bits: 4 bits would need exponent 1.
    if (aOutType->wordLength >= kIntegerBits) return diagnostic;
    return FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, "fxpSqrt_invalidIntermediateDtypeWL"});
}

tssvDiagnosticImpl* fxpDataTypeRuleApplyDeployHW(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                                 fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess)
{
    return DatatypeRules::fxpDataTypeRuleApplyDeployHW(clientBehind(aBlock), *aType, aHardware, aExcess);
}

void fxpDataTypeAdjustForDTOverIfNecessary(fxpInterfaceHolder* aHolder, fxpDataTypeProp* aType, int aOverride,
                                           int aScope)
{
    DatatypeRules::fxpDataTypeAdjustForDTOverIfNecessary(
        clientBehind(aHolder), *aType, FixPtDataTypeOverride(aOverride), FixPtDataTypeOverrideAppliesTo(aScope));
}

// Tells whether the net slope from the product to the output can be computed with an integer
// division. *aDivides is set on every path, but aProductType is written only once the early exits
// are passed.
void fxpDataTypePropMulUseIntDivNetSlope(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                         fxpDataTypeProp* aProductType, fxpDataTypeProp const* aFirst,
                                         fxpDataTypeProp const* aSecond, bool* aDivides, int aRounding)
{
    *aDivides = false;
    const double slope = aFirst->slopeAdjustmentFactor * aSecond->slopeAdjustmentFactor;
    // In both cases the net slope is a power of two, which needs no division. Factors of 1.5 and
    // 1.5 make 2.25, twice an output adjustment of 1.125.
    if (slope == aOutType->slopeAdjustmentFactor || slope == 2.0 * aOutType->slopeAdjustmentFactor) return;
    for (fxpDataTypeProp const* const type : {aFirst, aSecond, aOutType})
        if (!isFixedPoint(*type) || type->bias != 0.0) return;

    VarnexClientInterface* const client = clientBehind(aBlock);
    if (client == nullptr) return;
    fxpProdHardware const& hardware = hardwareOf(*client);
    // Two 16-bit factors need 32 bits, which must not exceed the target's largest integer. The
    // lengths aren't looked at for an ASIC.
    if (hardware.isHWDeviceTypeASIC() ||
        aFirst->wordLength + aSecond->wordLength > int(hardware.getHWIntegerWordlengths()->getBitsPerLargestInteger()))
        return;
    // The product fits one integer of the target, so the rule can't fail.
    fxpDataTypePropMulRule(aBlock, aProductType, aFirst, aSecond, &hardware, FXP_EXCESS_BITS_KEEP_HIGH, false);
    *aDivides = !client->getHoldErrorFlag() &&
                findRationalNetSlope(*client, *aOutType, *aProductType, fxpModeRounding(aRounding)).has_value();
}
