#include "UnifiedDatatypeRules/FullPrecisionUtilities.h"

#include "UnifiedDatatypeRules/RangeEvaluation.h"
#include "UnifiedDatatypeRules/ruleSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/Range/FixptRangeUtilities.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleFullPrecisionFactory.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/commonScaling.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

using FixptRangeUtilities::getShrunkenTypeFromRange;
using VARNEX::NormalizedScaling;

int DatatypeRules::msbIndexOfSumInput(Signal const& aInput, double aSlopeAdjustment)
{
    fxpDataTypeProp const& type = aInput.DataType().value();
    if (isBoolean(type)) return aSlopeAdjustment < 1.0;
    const bool hasUnusedSignBit = isSigned(type) && !isMinusInput(aInput);
    return type.wordLength + type.fixedExponent - 1 + (type.slopeAdjustmentFactor > aSlopeAdjustment) -
           hasUnusedSignBit;
}

namespace DatatypeRules::FullPrecisionUtilities {

namespace {

// What sums and products share.

fxpDataTypeProp const& typeOf(Signal const& aInput) { return aInput.DataType().value(); }

/// Throws for an exponent so large that adding a few exponents and word lengths could overflow an int.
int checkedExponent(std::int64_t aExponent)
{
    if (std::abs(aExponent) > 1 << 28) refuse("The fixed exponent is too large for a full-precision type.");
    return int(aExponent);
}

/// Empty when no input is floating.
SignalType getFloatingPointResultType(DatatypeRulesCommonAttributes const& aAttributes)
{
    PortProperties const& inputs = aAttributes.getPortProperties();
    const auto client = aAttributes.getClient();
    fxpDataTypeProp soFar = typeOf(inputs[0]);
    fxpDtRuleFloatPtStatus status = FXP_DTRULE_FLOATPT_UNDECIDED;
    for (Signal const& input : inputs) {
        fxpDataTypeProp combined = makeFixedPoint(true, 16); // stands for any result that is not floating
        fxpDataTypeRuleFloatPriority(client.get(), combined, &soFar, &typeOf(input), &status);
        soFar = combined;
    }
    return {status == FXP_DTRULE_FLOATPT_YES, soFar};
}

void checkOperatorsAreKnown(PortProperties const& aInputs)
{
    for (Signal const& input : aInputs)
        if (!input.Operator().isKnown()) refuse("The operator of an input is unknown.");
}

void checkScalings(PortProperties const& aInputs)
{
    for (Signal const& input : aInputs) {
        const double slope = typeOf(input).slopeAdjustmentFactor;
        if (!(slope > 0.0 && std::isfinite(slope))) refuse("The slope of an input is not positive and finite.");
        checkedExponent(typeOf(input).fixedExponent);
    }
}

bool isResultSigned(PortProperties const& aInputs)
{
    bool isComplexSoFar = false;
    for (Signal const& input : aInputs) {
        if (isSigned(typeOf(input)) || isMinusInput(input) || typeOf(input).bias < 0.0) return true;
        if (!isComplex(input)) continue;
        // Complex quotients and products have negative terms even when no part of an operand is negative.
        if (isDivideInput(input) || (isComplexSoFar && input.Operator() == MulDivOperator::MULTIPLY)) return true;
        isComplexSoFar = true;
    }
    return false;
}

fxpDataTypeProp operationType(bool aIsSigned, NormalizedScaling const& aScaling)
{
    return makeFixedPoint(aIsSigned, FXP_MAX_BITS, aScaling.FixedExponent(), aScaling.SlopeAdjustmentFactor());
}

fxpDataTypeProp withWordLength(fxpDataTypeProp const& aType, int aWordLength)
{
    return changeWordLength(aType, aWordLength, KeptEnd::LeastSignificant);
}

SigTypeAndRange shortestTypeOf(FixptRange const& aRange) { return {getShrunkenTypeFromRange(aRange), aRange}; }

/// Returns how many bits a 128-bit stored integer needs, without the sign bit.
int valueBits(FXP::DataValue const& aValue)
{
    const Uint128 bits = loadBits(aValue.getFatVal());
    return topBit(aValue.isSigned() && Int128(bits) < 0 ? ~bits : bits) + 1;
}

/// Drops the most significant bits of a counted type that a range in double never reaches. `aRange` excludes the bias
/// of the type. Only the top 128 bits are examined; where that is impossible, the counted type is returned without a
/// range.
SigTypeAndRange useDblRangeToShrinkType(FixptRange const& aRange, fxpDataTypeProp const& aCounted)
{
    const fxpDataTypeProp window = changeWordLength(aCounted, FXP_MAX_BITS, KeptEnd::MostSignificant);
    const double slope = totalSlope(window);
    if (aCounted.wordLength < FXP_MAX_BITS || !std::isfinite(slope) || !std::isfinite(1.0 / slope))
        return {aCounted, {}};

    // A scaled double carries the bias without rounding: a large one would absorb the ends of a plain double.
    FixptRange range = aRange;
    if (aCounted.bias != 0.0) range.rescale(makeType(FXP_MODE_SCALED_DOUBLE, true, 64, 0, 1.0, aCounted.bias));

    FixptRangeMath::FixptRangeMathLogger ignored; // a range beyond the window becomes the whole window
    const FixptRange cast = FixptRangeMath::cast(range, window, ignored);
    // Zero may be the result of cancellation or underflow in double, so it is not a reliable bound.
    if (loadBits(cast.getMin().getFatVal()) == 0 && loadBits(cast.getMax().getFatVal()) == 0) return {aCounted, {}};

    const int usedBits = std::max(valueBits(cast.getMin()), valueBits(cast.getMax())) + isSigned(aCounted);
    return {withWordLength(aCounted, aCounted.wordLength - (FXP_MAX_BITS - usedBits)), range};
}

/// Returns `aType` in the shortest word that holds the bounds, and their range in the top 128 bits of that word.
SigTypeAndRange shortestTypeOf(ExactBounds const& aBounds, fxpDataTypeProp aType)
{
    // If real inputs have a bias, an imaginary part can lie below every value of an unsigned type.
    if (aBounds.low.value.sign() < 0) aType.isSigned = 1;
    const int exponent = std::max(aType.fixedExponent, aBounds.low.type.fixedExponent); // avoids a long left shift
    const Integer low = mpr::roundTo(aBounds.low, exponent, FXP_ROUND_FLOOR);
    const Integer high = mpr::roundTo(aBounds.high, exponent, FXP_ROUND_CEIL);
    aType.wordLength =
        checkedInt(std::max({~low, high, Integer(1)}).length() + exponent - aType.fixedExponent + isSigned(aType));

    const fxpDataTypeProp window = changeWordLength(aType, FXP_MAX_BITS, KeptEnd::MostSignificant);
    // If rounding up overflows the window, the limiter must add a bit, as it does for a type without a range.
    if (!aBounds.fitIn(window)) return {aType, {}};
    const auto inWindow = [&](mpr::ExactValue const& aEnd, fxpModeRounding aRounding) {
        fxpScalarOversized stored;
        storeBits(stored, window, Uint128(mpr::roundTo(aEnd, window.fixedExponent, aRounding).lowBits128()));
        return FXP::DataValue(window, stored);
    };
    return {aType, FixptRange(inWindow(aBounds.low, FXP_ROUND_FLOOR), inWindow(aBounds.high, FXP_ROUND_CEIL))};
}

/// The range of an operation on several inputs, in double; empty when a step overflowed or lost an operand.
SignalRange evaluateInDouble(PortProperties const& aInputs)
{
    RangeEvaluation evaluation(kDoubleType);
    const FixptRange range = evaluation.ofInputs(aInputs);
    return {!evaluation.hasFailed() && !evaluation.hasUnderflowed(), range};
}

// Sums. A single input stands for `aCopies` addends; with more inputs that number is 1.

fxpDataTypeProp sumOperationType(PortProperties const& aInputs)
{
    const auto scaling =
        VARNEX::getFxpBestPrecisionScaling(FxpClientNull::getInstance(), *aInputs.getKnownSignalTypes_BoolToUint8());
    if (!scaling) refuse("The slopes of the inputs have no common scaling.");
    return operationType(isResultSigned(aInputs), *scaling);
}

int countSumBits(PortProperties const& aInputs, unsigned long aCopies, fxpDataTypeProp const& aOperationType)
{
    int top = std::numeric_limits<int>::min();
    for (Signal const& input : aInputs)
        top = std::max(top, msbIndexOfSumInput(input, aOperationType.slopeAdjustmentFactor));
    return top - aOperationType.fixedExponent + 1 + isSigned(aOperationType) + ceilLog2(aInputs.size() * aCopies);
}

SigTypeAndRange sumOfInputs(PortProperties const& aInputs, unsigned long aCopies)
{
    const bool isSingle = aInputs.size() == 1;
    const double bias = biasOfSum(aInputs, aCopies);
    if (!std::isfinite(bias)) refuse("The bias of the sum is not finite.");
    const fxpDataTypeProp type = sumOperationType(aInputs);
    RangeEvaluation evaluation(type);
    const FixptRange range = isSingle ? evaluation.ofElementSum(aInputs[0], aCopies) : evaluation.ofInputs(aInputs);
    if (!evaluation.hasFailed()) return shortestTypeOf(withBias(range, bias));

    fxpDataTypeProp counted = withWordLength(type, countSumBits(aInputs, aCopies, type));
    counted.bias = bias;
    const SignalRange inDouble =
        isSingle ? RangeEvaluation(kDoubleType).ofElementSum(aInputs[0], aCopies) : evaluateInDouble(aInputs);
    if (!inDouble) return {counted, {}};
    return useDblRangeToShrinkType(*inDouble, counted);
}

// Products.

/// The scaling that an input of type `aType` contributes to a product.
NormalizedScaling factorScaling(Signal const& aInput, fxpDataTypeProp const& aType, QuotientScaling aScaling)
{
    if (!isDivideInput(aInput)) return NormalizedScaling(aType);
    int exponent = -aType.fixedExponent;
    if (isComplex(aInput))
        exponent += isSigned(aType) - 1 - 2 * aType.wordLength; // the divisor is the squared magnitude
    else if (aScaling == QuotientScaling::FullPrecision)
        exponent += isSigned(aType) - aType.wordLength;
    return {1.0 / aType.slopeAdjustmentFactor, exponent, 0.0};
}

fxpDataTypeProp productOperationType(PortProperties const& aInputs, QuotientScaling aScaling)
{
    const std::vector<fxpDataTypeProp> types = *aInputs.getKnownSignalTypes_BoolToUint8();
    NormalizedScaling product(1.0, 0, 0.0);
    for (unsigned long index = 0; index < types.size(); ++index) {
        const NormalizedScaling factor = factorScaling(aInputs[index], types[index], aScaling);
        product = {product.SlopeAdjustmentFactor() * factor.SlopeAdjustmentFactor(),
                   checkedExponent(product.FixedExponent() + factor.FixedExponent()), 0.0};
    }
    return operationType(isResultSigned(aInputs), product);
}

int countProductBits(PortProperties const& aInputs)
{
    int bits = 0;
    unsigned long complexInputs = 0;
    bool hasComplexDivisor = false, areAllUnsigned = true;
    for (Signal const& input : aInputs) {
        const bool isComplexDivisor = isComplex(input) && isDivideInput(input);
        bits += isComplexDivisor ? 2 * typeOf(input).wordLength + 1 : typeOf(input).wordLength;
        complexInputs += isComplex(input);
        hasComplexDivisor = hasComplexDivisor || isComplexDivisor;
        areAllUnsigned = areAllUnsigned && !isSigned(typeOf(input));
    }
    const bool gainsSign = areAllUnsigned && (complexInputs > 1 || hasComplexDivisor);
    bits += ceilLog2(complexInputs) + gainsSign;
    return hasComplexDivisor ? std::max(bits, 255) : bits;
}

/// The product of two or more inputs, element by element.
SigTypeAndRange elementwiseProduct(PortProperties const& aInputs, QuotientScaling aScaling)
{
    const fxpDataTypeProp type = productOperationType(aInputs, aScaling);
    RangeEvaluation evaluation(type);
    const FixptRange range = evaluation.ofInputs(aInputs);
    if (!evaluation.hasFailed()) return shortestTypeOf(range);

    const fxpDataTypeProp counted = withWordLength(type, countProductBits(aInputs));
    const SignalRange inDouble = evaluateInDouble(aInputs);
    if (!inDouble) return {counted, {}};
    if (aInputs.size() == 2 && !isDivideInput(aInputs[0])) return useDblRangeToShrinkType(*inDouble, counted);

    // A zero product without a zero factor has underflowed. Given that range, the limiter would drop every bit in use.
    const auto isZeroInput = [](Signal const& aInput) { return isRangeZero(*aInput.Range()); };
    if (isRangeZero(*inDouble) && std::ranges::none_of(aInputs, isZeroInput)) return {counted, {}};
    return {counted, inDouble};
}

/// An input with one dimension is a column.
void checkMatrixDimensions(PortProperties const& aInputs)
{
    unsigned long columnsBefore = 0; // no input yet
    for (Signal const& input : aInputs) {
        SignalDimensions const& dimensions = input.Dimensions();
        for (auto const& length : dimensions)
            if (length.value_or(0) == 0) refuse("A dimension of a matrix product is unknown or 0.");
        if (dimensions.empty() || dimensions.size() > 2) refuse("An input of a matrix product is not a matrix.");
        if (columnsBefore != 0 && columnsBefore != *dimensions.front())
            refuse("The inner dimensions of a matrix product differ.");
        columnsBefore = dimensions.size() == 2 ? *dimensions.back() : 1;
    }
}

SigTypeAndRange getFullPrecisionType_MatrixMul(PortProperties const& aInputs, QuotientScaling aScaling)
{
    if (aInputs.size() == 1) {
        fxpDataTypeProp type = typeOf(aInputs[0]);
        fxpChangeScaledDoubleToFixpt(&type);
        return {type, {}};
    }
    checkMatrixDimensions(aInputs);
    RangeEvaluation evaluation(productOperationType(aInputs, aScaling));
    const FixptRange range = evaluation.ofMatrixProduct(aInputs);
    if (!evaluation.hasFailed()) return shortestTypeOf(range);

    int bits = 0;
    for (unsigned long index = 0; index < aInputs.size(); ++index) {
        bits += typeOf(aInputs[index]).wordLength;
        if (index + 1 < aInputs.size()) bits += ceilLog2(*aInputs[index].Dimensions().back());
    }
    return useDblRangeToShrinkType(RangeEvaluation(kDoubleType).ofMatrixProduct(aInputs),
                                   withWordLength(productOperationType(aInputs, QuotientScaling::FullPrecision), bits));
}

/// The product of `aCount` elements of a single input.
SigTypeAndRange collapsingProd(PortProperties const& aInputs, unsigned long aCount)
{
    if (aCount >= 1024) refuse("A product of 1024 elements or more has no full-precision type.");
    const int count = std::max(int(aCount), 1);
    Signal const& input = aInputs[0];
    const NormalizedScaling element =
        factorScaling(input, getShrunkenTypeFromRange(*input.Range()), QuotientScaling::FullPrecision);

    // The exact slope is the element's to the power of the count. Where that grows, it is too coarse for the first
    // partial products, and the evaluation takes the exponent or the slope adjustment of a product of two instead.
    const int exponent = checkedExponent(std::int64_t{count} * element.FixedExponent());
    const double adjustment = element.SlopeAdjustmentFactor(), power = fxpPow(adjustment, count);
    const NormalizedScaling exact(power, exponent, 0.0);
    const NormalizedScaling used(power > 2.0 ? adjustment * adjustment : power,
                                 exponent > 0 && count > 1 ? 2 * element.FixedExponent() : exponent, 0.0);

    const bool hasCrossTerms = isComplex(input) && (count > 1 || isDivideInput(input));
    const fxpDataTypeProp type = operationType(isResultSigned(aInputs) || hasCrossTerms, used);
    RangeEvaluation evaluation(type);
    const FixptRange range = evaluation.ofElementProduct(input, aCount);
    if (!evaluation.hasFailed()) return shortestTypeOf(range);

    int bits = typeOf(input).wordLength * count + (isDivideInput(input) && count == 1);
    bits += exact.FixedExponent() - used.FixedExponent();
    bits += exact.SlopeAdjustmentFactor() > used.SlopeAdjustmentFactor();
    if (isComplex(input) && isDivideInput(input)) bits = 2 * bits + count;
    if (hasCrossTerms) bits += ceilLog2(aCount) + !isSigned(typeOf(input));
    return {withWordLength(type, bits), {}};
}

/// Empty for a single input, whose type is kept. Empty also with the inverse of a matrix, whose elements have no
/// bounds.
std::optional<ExactBounds> boundsOfMatrixProduct(PortProperties const& aInputs, fxpDataTypeProp const& aType)
{
    if (aInputs.size() == 1 || std::ranges::any_of(aInputs, isDivideInput)) return {};
    Integer terms = 1;
    for (unsigned long index = 1; index < aInputs.size(); ++index)
        terms = terms * Integer(*aInputs[index].Dimensions().front());
    return boundsOfProduct(aInputs, 1, terms, aType);
}

} // namespace

SigTypeAndRange getFullPrecisionType_Sum(DatatypeRulesCommonAttributes const& aAttributes, unsigned long aAddends)
{
    PortProperties const& inputs = aAttributes.getPortProperties();
    checkOperatorsAreKnown(inputs);
    if (const SignalType floating = getFloatingPointResultType(aAttributes)) return {*floating, {}};
    for (Signal const& input : inputs)
        if (!input.Operator().toOptionalFxpSign()) refuse("An input of a sum is neither added nor subtracted.");
    checkScalings(inputs);

    const unsigned long copies = inputs.size() == 1 ? aAddends : 1;
    SigTypeAndRange sum = sumOfInputs(inputs, copies);
    sum.bounds = boundsOfSum(inputs, copies, sum.type);
    return sum;
}

SigTypeAndRange getProductType(ProductRuleAttributes const& aAttributes, QuotientScaling aScaling)
{
    const auto common = aAttributes.getCommonAttributes();
    PortProperties const& inputs = common->getPortProperties();
    checkOperatorsAreKnown(inputs);
    if (const SignalType floating = getFloatingPointResultType(*common)) return {*floating, {}};
    for (Signal const& input : inputs)
        if (!input.Operator().toOptionalMulDivOperator())
            refuse("An input of a product neither multiplies nor divides.");
    checkScalings(inputs);

    if (aAttributes.isMatrixMultiply()) {
        SigTypeAndRange product = getFullPrecisionType_MatrixMul(inputs, aScaling);
        product.bounds = boundsOfMatrixProduct(inputs, product.type);
        return product;
    }
    const bool isSingle = inputs.size() == 1;
    const unsigned long copies = isSingle ? aAttributes.getCompositeWidth() : 1;
    PortProperties factors = inputs;
    if (!isSingle && aAttributes.shouldReverseElements()) factors.reverse();
    SigTypeAndRange product = isSingle ? collapsingProd(factors, copies) : elementwiseProduct(factors, aScaling);
    product.bounds = boundsOfProduct(factors, std::max(int(copies), 1), 1, product.type);
    return product;
}

fxpDataTypeProp limitAndOverride(SigTypeAndRange const& aExact, WordlengthLimiter const& aLimiter,
                                 std::shared_ptr<DatatypeRulesCommonAttributes> const& aAttributes)
{
    const auto limit = [&](SigTypeAndRange const& aFull) {
        return aLimiter.getLimitedType(aAttributes, aFull.type, aFull.range).value();
    };
    fxpDataTypeProp type = limit(aExact);
    if (aExact.bounds && !aExact.bounds->fitIn(type)) type = limit(shortestTypeOf(*aExact.bounds, aExact.type));
    return applyOverride(type, *aAttributes);
}

} // namespace DatatypeRules::FullPrecisionUtilities
