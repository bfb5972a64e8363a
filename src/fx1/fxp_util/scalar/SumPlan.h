#pragma once

#include "fx1/fxp_util/scalar/CastPlan.h"

/// A sum in the type of an accumulator, prepared once and applied to any number of values.
///
/// The operand is cast into the accumulator's scaling first; the addition itself is exact but can overflow.
/// Floating-point accumulators add in their own precision.
class SumPlan {
public:
    /// Must be called once, before anything else. If it returns a diagnostic, the plan must not be used.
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
    fxpDataTypeProp fCalcType = {}; ///< only for a floating-point accumulator
    CastPlan fCast;                 ///< otherwise: casts the operand into the accumulator's type, without bias
};

/// Adds or subtracts a stored integer that already has the accumulator's word length and slope.
tssvDiagnosticImpl* accumulateStored(fxpBlockProperties* aBlock, fxpScalarOversized& aAccumulator,
                                     fxpDataTypeProp const& aType, fxpScalarOversized const& aOperand, int aOverflow,
                                     bool aIsSubtracted);
