/*
 * Adds to or subtracts from an accumulator through a SumPlan, and forms the difference of two
 * values of one type. The two accumulating functions share a helper and differ only in the flag
 * for subtraction. fhpFsoSubtract takes that route for floating types only and otherwise subtracts
 * the stored bits itself.
 */
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>

#include "fx1/fxp_util/scalar/SumPlan.h"
#include "type_basic/storedBits.h"

static tssvDiagnosticImpl* accumulate(fxpBlockProperties* aBlock, fxpScalarOversized& aAccumulator,
                                      fxpDataTypeProp const& aType, fxpScalarOversized const& aOperand,
                                      fxpDataTypeProp const& aOperandType, int aRounding, int aOverflow,
                                      bool aIsSubtracted)
{
    SumPlan plan;
    tssvDiagnosticImpl* const diagnostic = plan.prepare(aBlock, aType, aOperandType, aRounding, aOverflow);
    // If the preparation returns a diagnostic, the accumulator keeps its value.
    return diagnostic != nullptr ? diagnostic : plan.apply(aAccumulator, aOperand, aIsSubtracted);
}

tssvDiagnosticImpl* fhpFsoAccumPos(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                   fxpDataTypeProp const* aType, fxpScalarOversized const& aOperand,
                                   fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow)
{
    return accumulate(aBlock, *aAccumulator, *aType, aOperand, *aOperandType, aRounding, aOverflow, false);
}

tssvDiagnosticImpl* fhpFsoAccumNeg(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                   fxpDataTypeProp const* aType, fxpScalarOversized const& aOperand,
                                   fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow)
{
    return accumulate(aBlock, *aAccumulator, *aType, aOperand, *aOperandType, aRounding, aOverflow, true);
}

tssvDiagnosticImpl* fhpFsoSubtract(fxpBlockProperties* aBlock, fxpScalarOversized* aResult,
                                   fxpDataTypeProp* aResultType, fxpScalarOversized aFirst,
                                   fxpDataTypeProp const* aType, fxpScalarOversized aSecond)
{
    *aResultType = *aType;
    *aResult = aFirst;
    // *aResult already holds aFirst, so it can serve as the accumulator here.
    if (isFloating(*aType))
        return fhpFsoAccumNeg(aBlock, aResult, aType, aSecond, aType, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);
    // Both operands have the same bias, which cancels out: with slope 0.5 and bias 1, stored 6 and
    // 4 mean 4 and 3, and the stored difference 2 without bias means 1. The result type is
    // unsigned, so a smaller aFirst makes the difference wrap instead of going negative. The type
    // must be changed before storeBits, which stores by it.
    aResultType->isSigned = 0;
    aResultType->bias = 0.0;
    storeBits(*aResult, *aResultType, loadBits(aFirst) - loadBits(aSecond));
    return nullptr;
}
