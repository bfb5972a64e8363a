#pragma once

#include "fx1/fxp_util/scalar/NetScalingConstant.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"

/// The constant that is divided by each stored integer: dividend * 2^exponent.
struct PlainReciprocal {
    Uint128 dividend;
    int exponent;
};

/// The reciprocal of one type into another, prepared once and applied to any number of values. In fixed point, a
/// constant that contains both slopes is divided by the stored integer.
class ReciprocalPlan {
public:
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                fxpDataTypeProp const& aInType, int aRounding, int aOverflow);
    tssvDiagnosticImpl* apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const;

    /// Returns nothing if the plan casts its input or output, or reports an inexact constant.
    std::optional<PlainReciprocal> plainForm() const;

private:
    fxpBlockProperties* fBlock = nullptr;
    fxpDataTypeProp fOutType = {};
    std::optional<CastPlan> fInCast, fOutCast; ///< only for a type with a bias
    fxpScalarOversized fConstant = {};
    int fConstantExponent = 0;
    NetScalingConstant fExamined; ///< how that constant differs from the ideal one
    ProductPlan fDivision{ProductPlan::Operation::divide};
};
