#pragma once

#include "fx1/fxp_util/scalar/NetScalingConstant.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"

/// The constant that is divided by each stored integer: dividend * 2^exponent.
struct PlainReciprocal {
    Uint128 dividend;
    int exponent;
};

/// One divided by values of any type, decided once for many. With fixed-point types a constant, which also holds both
/// slopes, is divided by the stored integer.
class ReciprocalPlan {
public:
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                fxpDataTypeProp const& aInType, int aRounding, int aOverflow);
    tssvDiagnosticImpl* apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const;

    /// Nothing for a plan that does more than that one division, or reports its constant.
    std::optional<PlainReciprocal> plainForm() const;

private:
    fxpBlockProperties* fBlock = nullptr;
    fxpDataTypeProp fOutType = {};
    std::optional<CastPlan> fInCast, fOutCast; ///< of types with a bias
    fxpScalarOversized fConstant = {};
    int fConstantExponent = 0;
    NetScalingConstant fExamined; ///< the same constant, as the client may hear of it
    ProductPlan fDivision{ProductPlan::Operation::divide};
};
