/*
 * Bounds the result of a sum, product, quotient or matrix product by folding the ranges of its
 * inputs together one at a time, each intermediate being computed in the operation type. The first
 * input goes through start() and each later one through step(); matrix products have a loop of
 * their own. All arithmetic reports to the one logger of the object, and the loops stop once it
 * has recorded a failure. Nothing here clears that logger or the underflow flag, so both carry
 * over to later evaluations on the same object.
 */
#include "UnifiedDatatypeRules/RangeEvaluation.h"

#include "UnifiedDatatypeRules/ruleSteps.h"

#include <ktvarnex/Range/FixptRangeUtilities.h>

namespace DatatypeRules::FullPrecisionUtilities {

using namespace FixptRangeMath;

// Both ends move by the difference of the biases: 5 to 15 with bias 5 becomes 0 to 10 with bias 0.
FixptRange withBias(FixptRange const& aRange, double aBias)
{
    fxpDataTypeProp type = aRange.getType().getFxpDataTypeProp();
    type.bias = aBias;
    return rescale(aRange, type);
}

// Needs at least one input, as the first is read without a check.
FixptRange RangeEvaluation::ofInputs(PortProperties const& aInputs)
{
    FixptRange range = start(aInputs[0]);
    bool isComplexSoFar = isComplex(aInputs[0]);
    for (unsigned long index = 1; index < aInputs.size() && !hasFailed(); ++index) {
        range = step(range, isComplexSoFar, aInputs[index]);
        // Updated after the step, which must know whether the value accumulated before this input
        // was complex. Once set, it stays set.
        isComplexSoFar = isComplexSoFar || isComplex(aInputs[index]);
    }
    return range;
}

FixptRange RangeEvaluation::ofElementSum(Signal const& aInput, unsigned long aCount)
{
    return multiplyRangeByCount(start(aInput), aCount);
}

FixptRange RangeEvaluation::ofElementProduct(Signal const& aInput, unsigned long aCount)
{
    FixptRange range = start(aInput);
    // Counting starts at 1 because start() has taken the first element, so counts of 0 and 1 give
    // the same range. For a divide input start() gives 1/x and each step divides by x again.
    for (unsigned long done = 1; done < aCount && !hasFailed(); ++done) range = step(range, isComplex(aInput), aInput);
    return range;
}

FixptRange RangeEvaluation::ofMatrixProduct(PortProperties const& aInputs)
{
    FixptRange range = *aInputs[0].Range();
    for (unsigned long index = 1; index < aInputs.size() && !hasFailed(); ++index) {
        Signal const& input = aInputs[index];
        // An element of a matrix product sums as many products as the right operand has rows. For
        // 2x3 times 3x4 that is 3, so 0 to 2 times 0 to 5 gives 0 to 10 and then 0 to 30.
        range = multiplyRangeByCount(multiply(range, *input.Range(), fType, fLogger), *input.Dimensions().front());
    }
    return range;
}

/// A first input that is added or multiplied stays in its own type.
FixptRange RangeEvaluation::start(Signal const& aInput)
{
    const FixptRange range = withBias(*aInput.Range(), 0.0);
    if (isMinusInput(aInput)) return uminus(cast(range, fType, fLogger), fType, fLogger);
    if (!isDivideInput(aInput)) return range;
    return divide_IgnoreDivByZero({1.0, 1.0, FXP::DataType::unsignedT(1)}, range, fType, fLogger);
}

FixptRange RangeEvaluation::step(FixptRange const& aSoFar, bool aIsComplexSoFar, Signal const& aInput)
{
    FixptRange const& range = *aInput.Range();
    // Only plus and minus convert to a sign; what remains is a product or a division.
    if (aInput.Operator().toOptionalFxpSign())
        return addOrSubtractRanges(aSoFar, withBias(range, 0.0), isMinusInput(aInput));
    if (!isDivideInput(aInput))
        return aIsComplexSoFar && isComplex(aInput) ? complexMultiply(aSoFar, range, fType, fLogger)
                                                    : multiply(aSoFar, range, fType, fLogger);
    // A real divisor scales both parts of a complex value alike, so the plain division serves real
    // and complex dividends.
    if (!isComplex(aInput)) return divide_IgnoreDivByZero(aSoFar, range, fType, fLogger);
    return aIsComplexSoFar ? complexDivide_IgnoreDivByZero(aSoFar, range, fType, fLogger)
                           : realDivideComplex_IgnoreDivByZero(aSoFar, range, fType, fLogger);
}

FixptRange RangeEvaluation::addOrSubtractRanges(FixptRange const& aFirst, FixptRange const& aSecond, bool aSubtracts)
{
    const FixptRange first = cast(aFirst, fType, fLogger), second = cast(aSecond, fType, fLogger);
    // The full range is only a placeholder here; callers must ask hasFailed() before they use it.
    if (hasFailed()) return FixptRangeUtilities::getFullRangeFromType(fType);

    const FixptRange result = aSubtracts ? minus(first, second, fType, fLogger) : add(first, second, fType, fLogger);
    // Adding zero rightly leaves the other operand unchanged, so it must not count as underflow.
    if (!hasFailed() && !isRangeZero(first) && !isRangeZero(second) &&
        (isEqual(result, first) || isEqual(result, second)))
        fHasUnderflowed = true;
    return result;
}

FixptRange RangeEvaluation::multiplyRangeByCount(FixptRange const& aRange, unsigned long aCount)
{
    // The count enters as a range of one value, so an overflow is logged like that of any other
    // step.
    return multiply(aRange, {aCount, aCount}, fType, fLogger);
}

} // namespace DatatypeRules::FullPrecisionUtilities
