#pragma once

#include "fx1/fxp_util/scalar/CastPlan.h"

/// Sums in the type of one of their operands, the accumulator, decided once for many.
///
/// The other operand is cast into the accumulator's scaling first; after that only the range matters. Floating
/// accumulators add in their own precision.
class SumPlan {
public:
    /// Not null when the choice of types met an error; the plan can't be used then.
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                fxpDataTypeProp const& aOperandType, int aRounding, int aOverflow);

    // The accumulator stays as it was when the client stops the operation.

    tssvDiagnosticImpl* add(fxpScalarOversized& aAccumulator, fxpScalarOversized const& aOperand) const
    {
        return apply(aAccumulator, aOperand, false);
    }
    tssvDiagnosticImpl* subtract(fxpScalarOversized& aAccumulator, fxpScalarOversized const& aOperand) const
    {
        return apply(aAccumulator, aOperand, true);
    }
    tssvDiagnosticImpl* apply(fxpScalarOversized& aAccumulator, fxpScalarOversized const& aOperand,
                              bool aIsSubtracted) const;

private:
    template <class Calc>
    tssvDiagnosticImpl* applyFloating(fxpScalarOversized& aAccumulator, fxpScalarOversized const& aOperand,
                                      bool aIsSubtracted) const;

    fxpBlockProperties* fBlock = nullptr;
    fxpDataTypeProp fType = {}, fOperandType = {};
    int fRounding = 0, fOverflow = 0;
    fxpDataTypeProp fCalcType = {}; ///< of a floating accumulator
    CastPlan fCast;                 ///< of any other one: the operand into its scaling, without the bias
};

/// The step after the cast: adds or subtracts a stored integer of the accumulator's type, but for the bias.
tssvDiagnosticImpl* accumulateStored(fxpBlockProperties* aBlock, fxpScalarOversized& aAccumulator,
                                     fxpDataTypeProp const& aType, fxpScalarOversized const& aOperand, int aOverflow,
                                     bool aIsSubtracted);
