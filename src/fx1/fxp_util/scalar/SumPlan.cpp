/*
 * Adds to or subtracts from an accumulator along one of two paths that prepare selects and apply
 * follows. A fixed-point or boolean accumulator gets the operand cast to its scaling, after which
 * the stored integers are summed exactly and fitted to the word. A floating one gets a sum of
 * real-world values in fCalcType. That field doubles as the switch: the fixed-point path leaves it
 * zero-initialised, which apply must not see as floating. Both paths write the accumulator last,
 * after checking the diagnostic and the block's error.
 */
#include "fx1/fxp_util/scalar/SumPlan.h"

#include "client/clientQueries.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

tssvDiagnosticImpl* SumPlan::prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                     fxpDataTypeProp const& aOperandType, int aRounding, int aOverflow)
{
    fBlock = aBlock;
    fType = aType;
    fOperandType = aOperandType;
    fRounding = aRounding;
    fOverflow = aOverflow;
    // The cast drops the bias because the accumulator's stored integer already accounts for it
    // once. With slope 1 and bias 10, the value 15 is stored as 5; adding 3 must give 8, which
    // reads as 18.
    if (isFixedPointOrBoolean(aType))
        return fCast.prepare(aBlock, withoutBias(aType), aOperandType, aRounding, aOverflow);
    // A half accumulator adds in half only if the client supports strict half. Otherwise the sum
    // is formed in single and rounded to half when it is stored.
    fCalcType = isDoubleOrScaledDouble(aType)                                        ? kDoubleType
                : isSingleMode(aType) || !clientSupportsStrictHalf(clientOf(aBlock)) ? kSingleType
                                                                                     : kHalfType;
    return nullptr;
}

template <class Calc>
tssvDiagnosticImpl* SumPlan::applyFloating(fxpScalarOversized& aAccumulator, fxpScalarOversized const& aOperand,
                                           bool aIsSubtracted) const
{
    const Calc operand = fatToRealWorld<Calc>(aOperand, fOperandType);
    const Calc sum = fatToRealWorld<Calc>(aAccumulator, fType) + (aIsSubtracted ? -operand : operand);
    // The result goes into a temporary, so a store that the client stops leaves the accumulator
    // unchanged.
    fxpScalarOversized stored;
    tssvDiagnosticImpl* const diagnostic = storeRealWorldValue(fBlock, stored, fType, sum, fRounding, fOverflow);
    if (diagnostic == nullptr && !holdsError(fBlock)) aAccumulator = stored;
    return diagnostic;
}

tssvDiagnosticImpl* accumulateStored(fxpBlockProperties* aBlock, fxpScalarOversized& aAccumulator,
                                     fxpDataTypeProp const& aType, fxpScalarOversized const& aOperand, int aOverflow,
                                     bool aIsSubtracted)
{
    tssvDiagnosticImpl* diagnostic = nullptr;
    // Reports the event before writing, so that a refused overflow keeps the old accumulator.
    const auto store = [&](Uint128 aBits, mpr::Event aEvent) {
        if (aEvent != mpr::Event::none) diagnostic = reportEvent(aBlock, aEvent);
        if (diagnostic == nullptr && !holdsError(aBlock)) storeBits(aAccumulator, aType, aBits);
        return diagnostic;
    };
    const fxpModeOverflow overflow = fxpModeOverflow(aOverflow);
    const Int128 first = loadStored(aAccumulator, aType), second = loadStored(aOperand, aType);
    Int128 shortSum;
    const bool isLong = aIsSubtracted ? __builtin_sub_overflow(first, second, &shortSum)
                                      : __builtin_add_overflow(first, second, &shortSum);
    // An unsigned word of FXP_MAX_BITS can have its top bit set, which Int128 takes for a sign, so
    // it needs the wide path even when the short sum doesn't overflow. Narrower words are exact
    // here: 100 + 100 in a signed 8-bit word gives 200, and mpr::fit then applies the overflow
    // mode.
    if (!isLong && (isSigned(aType) || aType.wordLength < FXP_MAX_BITS)) {
        const auto [sum, event] = mpr::fit(shortSum, aType, overflow);
        return store(Uint128(sum), event);
    }
    const Integer left = Integer::ofStored(first, isSigned(aType)), right = Integer::ofStored(second, isSigned(aType));
    const auto [sum, event] = mpr::fit(aIsSubtracted ? left - right : left + right, aType, overflow);
    return store(Uint128(sum.lowBits128()), event);
}

tssvDiagnosticImpl* SumPlan::apply(fxpScalarOversized& aAccumulator, fxpScalarOversized const& aOperand,
                                   bool aIsSubtracted) const
{
    if (isFloating(fCalcType))
        return withCalcType(
            fCalcType, [&]<class Calc>(Calc) { return applyFloating<Calc>(aAccumulator, aOperand, aIsSubtracted); });

    fxpScalarOversized cast;
    tssvDiagnosticImpl* const diagnostic = fCast.apply(cast, aOperand);
    // The block can hold an error although the diagnostic is null, so both are tested before the
    // accumulator is touched.
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    return accumulateStored(fBlock, aAccumulator, fType, cast, fOverflow, aIsSubtracted);
}
