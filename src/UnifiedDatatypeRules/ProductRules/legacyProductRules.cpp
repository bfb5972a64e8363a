/*
 * Holds the legacy rules for product types. The Product block rule looks at the operators of its
 * inputs, picks a product, quotient or reciprocal, and applies the data-type override last. The
 * elementwise rules ignore the operators and take the first two input types: one gives the
 * full-precision product, two fit that product into the word length of an output archetype, and
 * one derives the type from the archetype and both factors. An input type that a rule needs but
 * does not know leads to an empty result.
 */
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>

#include "UnifiedDatatypeRules/fiMath.h"
#include "UnifiedDatatypeRules/ruleSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <optional>
#include <utility>

namespace DatatypeRules {
namespace {

/// Two operands; empty while one of their types is unknown.
using Operands = std::optional<std::pair<fxpDataTypeProp, fxpDataTypeProp>>;

// Inputs after the second are not examined, so an unknown type there does no harm.
Operands firstTwoInputTypes(PortProperties const& aInputs)
{
    if (aInputs.size() < 2 || !aInputs[0].isTypeKnown() || !aInputs[1].isTypeKnown()) return {};
    return std::pair(*aInputs[0].DataType(), *aInputs[1].DataType());
}

/// Returns the first two input types that are not boolean-like. If there is only one, the second is a boolean; if there
/// is none, the first two inputs are taken.
Operands firstTwoNumbers(PortProperties const& aInputs)
{
    fxpDataTypeProp const* first = nullptr;
    for (Signal const& input : aInputs) {
        SignalType const& type = input.DataType();
        // The search ends at the second number, so an unknown type matters only if it comes before
        // that. For boolean, int16, int8 the answer is int16 and int8, whatever follows.
        if (!type) return {};
        if (isBooleanLikeType(*type)) continue;
        if (first != nullptr) return std::pair(*first, *type);
        first = &*type;
    }
    return first != nullptr ? std::pair(*first, kBooleanType) : firstTwoInputTypes(aInputs);
}

// Every length must be known and at most 1. An input that lists no dimensions passes too, because
// all_of is true for an empty range.
bool isKnownScalar(Signal const& aInput)
{
    return std::ranges::all_of(aInput.Dimensions(), [](auto const& aLength) { return aLength && *aLength <= 1; });
}

SignalType blockProduct(DatatypeRulesCommonAttributes const& aCommon, Operands const& aFactors)
{
    // Unknown factors return before a client is asked for.
    if (!aFactors) return {};
    const auto client = requiredClient(aCommon);
    fxpDataTypeProp type = makeFixedPoint(true, 16);
    // The rule function receives type by reference and reports through its result, so throwIfAny
    // must look at that result before type is returned.
    throwIfAny(fxpDataTypeRuleMul_ErrorOnExcessBits(client.get(), type, aFactors->first, aFactors->second,
                                                    hardwareOf(*client), false));
    return type;
}

SignalType blockQuotient(DatatypeRulesCommonAttributes const& aCommon, bool aIsReversed)
{
    const Operands operands = firstTwoInputTypes(aCommon.getPortProperties());
    if (!operands) return {};
    auto [dividend, divisor] = *operands;
    // When the first input divides and the second multiplies, the second is the dividend. Without
    // the swap the quotient would be typed upside down.
    if (aIsReversed) std::swap(dividend, divisor);

    const auto client = requiredClient(aCommon);
    fxpDataTypeProp type = makeFixedPoint(true, 16);
    throwIfAny(
        fxpDataTypeRuleDiv(client.get(), type, dividend, divisor, &hardwareOf(*client), FXP_EXCESS_BITS_KEEP_HIGH));
    return type;
}

SignalType blockReciprocal(DatatypeRulesCommonAttributes const& aCommon, fxpDataTypeProp const& aDivisor)
{
    // Here the type starts out as the divisor's own, not as the signed 16 bits used for products
    // and quotients.
    fxpDataTypeProp type = aDivisor;
    throwIfAny(fxpDataTypeRuleRecip(aCommon.getClient().get(), type, aDivisor));
    return type;
}

/// The Product block's type before the override. An unknown operator multiplies at input 0 and divides at input 1.
SignalType blockType(ProductRuleAttributes const& aAttributes, DatatypeRulesCommonAttributes const& aCommon)
{
    PortProperties const& inputs = aCommon.getPortProperties();
    // Everything below dereferences the first type, so it has to be known. The type of the second
    // input is checked later, and only on the paths that use it.
    if (inputs.empty() || !inputs[0].isTypeKnown()) return {};
    fxpDataTypeProp const& first = *inputs[0].DataType();

    // shouldReverseElements is false for fewer than two inputs, so a single dividing input ends as
    // a reciprocal. So do two dividing inputs, unless a reorder was asked for explicitly.
    if (isDivideInput(inputs[0]))
        return aAttributes.shouldReverseElements() ? blockQuotient(aCommon, true) : blockReciprocal(aCommon, first);

    // A single input is multiplied over its own elements.
    if (inputs.size() == 1) {
        if (isDoubleOrSingle(first)) return first;
        // A known scalar with a composite width of at most 1 has nothing to be multiplied with and
        // keeps its type. Half is excluded and goes through the product rule below.
        if (aAttributes.getCompositeWidth() <= 1 && isKnownScalar(inputs[0]) && !isHalf(first)) return first;
        // The elements share one type, so it stands for both factors.
        return blockProduct(aCommon, std::pair(first, first));
    }
    // An unknown operator on the second input also counts as a division here.
    if (inputs[1].Operator() != MulDivOperator::MULTIPLY)
        return blockQuotient(aCommon, aAttributes.shouldReverseElements());
    // Boolean-like inputs are skipped only if no input divides. With boolean, int16 and int8, the
    // factors are int16 and int8 if all multiply, but boolean and int16 if the third divides.
    return blockProduct(aCommon, std::ranges::any_of(inputs, isDivideInput) ? firstTwoInputTypes(inputs)
                                                                            : firstTwoNumbers(inputs));
}

// Starts from the exact product and then fits it to the archetype, keeping the end named by aKept.
// Without an archetype the full-precision type is the answer.
SignalType fiProductKeeping(KeptEnd aKept, ProductRuleAttributes const& aAttributes)
{
    const SignalType full = ProductRuleLegacyFullPrecisionFiElementwiseReal::ComputeType(aAttributes);
    const SignalType archetype = aAttributes.getOutputArchetype();
    return full && archetype ? fiTypeInWordLengthOf(*archetype, *full, aKept) : full;
}

} // namespace

SignalType ProductRuleLegacyProductBlock::getOutputType(ProductRuleAttributes const& aAttributes) const
{
    const auto common = aAttributes.getCommonAttributes();
    const SignalType type = blockType(aAttributes, *common);
    // An empty type is returned as it is, since there is nothing to override.
    return type ? applyOverride(*type, *common) : type;
}

// Adds the word lengths and the exponents of the two factors. Signed 16 bits with exponent -8
// times unsigned 8 bits with exponent -4 gives signed 24 bits with exponent -12. The extreme
// stored product, -32768 * 255 = -8355840, still fits, as 24 signed bits reach down to -8388608.
SignalType ProductRuleLegacyFullPrecisionFiElementwiseReal::ComputeType(ProductRuleAttributes const& aAttributes)
{
    const auto common = aAttributes.getCommonAttributes();
    const Operands factors = firstTwoInputTypes(common->getPortProperties());
    if (!factors) return {};

    auto [first, second] = *factors;
    // Alignment may change both factors, so it comes before they are validated and before any
    // field is read for the product.
    if (isFixedPointOrScaledDouble(first) && isFixedPointOrScaledDouble(second))
        alignFiMathInputModes(common->getFixedOpFloatingYields(), first, second);
    validateFiMathInputs(first, second);
    // For any other kind of type there are no lengths or exponents to add, and the first factor's
    // type is the result.
    if (!isFixedPointOrScaledDouble(first)) return first;

    // Fields that are not set below keep the values of the first factor.
    fxpDataTypeProp product = first;
    // One signed factor is enough to make negative products possible.
    product.isSigned = isSigned(first) || isSigned(second);
    // The sum is formed in 64 bits, where two ints cannot overflow, and is checked when it is
    // narrowed back to int. The exponents are treated alike.
    product.wordLength = checkedInt(std::int64_t{first.wordLength} + second.wordLength);
    product.fixedExponent = checkedInt(std::int64_t{first.fixedExponent} + second.fixedExponent);
    return product;
}

SignalType
ProductRuleLegacyFullPrecisionFiElementwiseReal::getOutputType(ProductRuleAttributes const& aAttributes) const
{
    return ComputeType(aAttributes);
}

SignalType ProductRuleLegacyKeepLSBFiElementwiseReal::getOutputType(ProductRuleAttributes const& aAttributes) const
{
    return fiProductKeeping(KeptEnd::LeastSignificant, aAttributes);
}

SignalType ProductRuleLegacyKeepMSBFiElementwiseReal::getOutputType(ProductRuleAttributes const& aAttributes) const
{
    return fiProductKeeping(KeptEnd::MostSignificant, aAttributes);
}

SignalType
ProductRuleLegacySpecifyPrecisionFiElementwiseReal::getOutputType(ProductRuleAttributes const& aAttributes) const
{
    const auto common = aAttributes.getCommonAttributes();
    const SignalType archetype = aAttributes.getOutputArchetype();
    const Operands factors = firstTwoInputTypes(common->getPortProperties());
    // Unlike the two rules above, this one has no full-precision type to fall back on, so a
    // missing archetype leaves the result empty.
    if (!archetype || !factors) return {};

    auto [first, second] = *factors;
    // The factors are aligned whatever their kind, whereas ComputeType does this only if both are
    // fixed-point or scaled double.
    alignFiMathInputModes(common->getFixedOpFloatingYields(), first, second);
    return specifiedFiType(*archetype, first, second);
}

std::shared_ptr<ProductRuleLegacyProductBlock> ProductRuleLegacyProductBlock::getInstance()
{
    return sharedInstance<ProductRuleLegacyProductBlock>();
}

std::shared_ptr<ProductRuleLegacyFullPrecisionFiElementwiseReal>
ProductRuleLegacyFullPrecisionFiElementwiseReal::getInstance()
{
    return sharedInstance<ProductRuleLegacyFullPrecisionFiElementwiseReal>();
}

std::shared_ptr<ProductRuleLegacyKeepLSBFiElementwiseReal> ProductRuleLegacyKeepLSBFiElementwiseReal::getInstance()
{
    return sharedInstance<ProductRuleLegacyKeepLSBFiElementwiseReal>();
}

std::shared_ptr<ProductRuleLegacyKeepMSBFiElementwiseReal> ProductRuleLegacyKeepMSBFiElementwiseReal::getInstance()
{
    return sharedInstance<ProductRuleLegacyKeepMSBFiElementwiseReal>();
}

std::shared_ptr<ProductRuleLegacySpecifyPrecisionFiElementwiseReal>
ProductRuleLegacySpecifyPrecisionFiElementwiseReal::getInstance()
{
    return sharedInstance<ProductRuleLegacySpecifyPrecisionFiElementwiseReal>();
}

} // namespace DatatypeRules
